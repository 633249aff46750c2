// What the basic generators share: the initialisation entry's methods, the road from words to
// numbers, and sequences that are made block by block.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>

#include "ozr_generators.h"
#include "random/scaling.h"

namespace ozr {

using Wide2 = BitsOf<Double2>;
using Words4 = BitsOf<Float4>;

// ---- Leapfrogging and skipping ahead ----

/// The status of a generator that does neither.
constexpr int32_t refuse_to_move(int32_t method) {
  if (method == RSG_INIT_LEAPFROG) return RSG_NO_LEAPFROG;
  return method == RSG_INIT_SKIP_AHEAD ? RSG_NO_SKIP_AHEAD : RSG_BAD_INIT_METHOD;
}

/// The count of numbers to skip, whose two words need no alignment of their own.
inline uint64_t skipped_numbers(const uint32_t* params) {
  uint64_t count;
  std::memcpy(&count, params, sizeof count);
  return count;
}

/// g^e where multiply(a, b) is the product, by squaring.
template <class T, class Multiply>
T power(T g, uint64_t e, T one, Multiply multiply) {
  T r = one;
  for (; e != 0; e >>= 1) {
    if (e & 1) r = multiply(g, r);
    g = multiply(g, g);
  }
  return r;
}

/// Moves a sequence x, A x, A^2 x ...: for a leapfrog to its element k, from where it goes on in
/// steps of n elements; for a skip past some elements.
template <class Word, class Multiply>
int32_t move_by_powers(int32_t method, int32_t n, const uint32_t* params, Word& x, Word& multiplier,
                       Multiply multiply) {
  if (method != RSG_INIT_LEAPFROG && method != RSG_INIT_SKIP_AHEAD) return RSG_BAD_INIT_METHOD;
  const uint64_t steps = method == RSG_INIT_LEAPFROG ? *params : skipped_numbers(params);
  x = multiply(x, power(multiplier, steps, Word{1}, multiply));
  if (method == RSG_INIT_LEAPFROG)
    multiplier = power(multiplier, static_cast<uint64_t>(n), Word{1}, multiply);
  return 0;
}

// ---- Numbers ----

/// n numbers, piece by piece: next(stream, count, words) makes the generator's next words, and
/// convert(count, words, r) makes numbers from them.
template <auto next, class Real, class Convert>
[[gnu::noinline]] int32_t numbers_by_pieces(rsgStreamState* stream, int32_t n, Real* r,
                                            Convert convert) {
  constexpr int32_t piece = 1024;
  uint32_t words[2 * piece];
  // A generator's block is left differently by requests that are longer than it. So the last piece
  // of a long request must be long, too.
  for (int32_t count; n > 0; n -= count, r += count) {
    count = n <= 2 * piece ? n : piece;
    next(stream, count, words);
    convert(count, words, r);
  }
  return 0;
}

/// The same. Many programs ask for one number at a time, and many distributions make it of two:
/// then hardly more than the generator's own steps are left.
template <auto next, class Real, class Convert>
int32_t numbers_from_words(rsgStreamState* stream, int32_t n, Real* r, Convert convert) {
  uint32_t words[2];
  if (n == 1) {
    next(stream, 1, words);
    convert(1, words, r);
  } else if (n == 2) {
    next(stream, 2, words);
    convert(2, words, r);
  } else {
    return numbers_by_pieces<next>(stream, n, r, convert);
  }
  return 0;
}

/// n numbers between a and b. Each is w * s + a, where s is (b - a) * unit; words with a sign are
/// added to the middle of the interval.
template <auto next, WordAs meaning = WordAs::natural, class Real>
int32_t scaled_numbers(rsgStreamState* stream, int32_t n, Real* r, double a, double b,
                       double unit) {
  const double scale = (b - a) * unit;
  const double origin = meaning == WordAs::natural ? a : (a + b) * 0.5;
  const auto convert = [=](int32_t count, const uint32_t* words, Real* to) {
    scale_words<meaning>(count, words, to, scale, origin);
  };
  return numbers_from_words<next>(stream, n, r, convert);
}

// ---- Blocks ----

/// x[i] = f(at) for the indices from first to last - 1, where at(p) is p[i]: four at once as long
/// as there are so many. What f reads must not change within four indices.
template <class F>
[[gnu::always_inline]] inline void renew_words(uint32_t* x, int32_t first, int32_t last, F f) {
  const auto renew = [=]<class Word>(int32_t i, Word) {
    const Word word = f([i](const uint32_t* p) {
      Word w;
      std::memcpy(&w, p + i, sizeof w);
      return w;
    });
    std::memcpy(x + i, &word, sizeof word);
  };
  int32_t i = first;
  for (; last - i >= 4; i += 4) renew(i, Words4{});
  for (; i < last; ++i) renew(i, uint32_t{});
}

/// Moves the first elements of a block behind the others.
template <class Element, int size>
void rotate(Element (&block)[size], int32_t count) {
  Element first[size];
  std::copy_n(block, count, first);
  std::copy(block + count, block + size, block);
  std::copy_n(first, count, block + size - count);
}

/// Hands the next n elements of a sequence to take(elements, count), run by run. The block holds
/// `size` successive elements, the first `position` of them used up; renew(count) puts the elements
/// that follow the block in place of its first ones. A request for more than a block leaves the
/// last elements that it took.
template <class Element, int size, class Renew, class Take>
[[gnu::always_inline]] inline void take_from_blocks(Element (&block)[size], int32_t& position,
                                                    int32_t n, Renew renew, Take take) {
  if (__builtin_constant_p(n) && n > 0 && position <= size - n) {  // as single numbers and pairs do
    take(block + position, n);
    position += n;
    return;
  }
  const bool is_long = n > size;
  while (n > 0) {
    if (position == size && is_long && n < size) {
      renew(n);
      take(block, n);
      rotate(block, n);
      return;
    }
    if (position == size) {
      renew(size);
      position = 0;
    }
    const int32_t count = std::min(n, size - position);
    take(block + position, count);
    position += count;
    n -= count;
  }
}

}  // namespace ozr
