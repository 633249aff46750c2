// SFMT19937, the Mersenne Twister on words of 128 bits:
//
//   q[t+156] = q[t] ^ q[t] << 8 ^ (q[t+122] >>32 11 & mask) ^ q[t+154] >> 8 ^ q[t+155] <<32 18
//
// where >>32 and <<32 shift each 32 bits alone.
//
// M. Saito and M. Matsumoto, SIMD-oriented Fast Mersenne Twister: a 128-bit pseudorandom number
// generator, 2008.
//
// Real numbers take 32 bits each, and whole words of 128 bits are taken for them. What is left over
// goes to the next request for real numbers; requests for words pass by it.
#include <bit>
#include <cstddef>

#include "random/streams/generators/generator.h"
#include "random/streams/loaded_states.h"

namespace ozr {
namespace {

constexpr int32_t size = 156, middle = 122;

struct SFMT19937State {
  rsgStreamState stream;
  Words4 q[size];
  int32_t position;  // in units of 32 bits
  uint32_t pending[3];
  int32_t next_pending;
  int32_t pending_count;
};
static_assert(offsetof(SFMT19937State, pending_count) == 2532);

/// Replaces the first words of the block by their successors.
void renew(Words4 (&q)[size], int32_t count) {
  const Words4 mask = {0xDFFFFFEF, 0xDDFECB7F, 0xBFFAFFFF, 0xBFFFFFF6};
  Words4 before_last = q[size - 2], last = q[size - 1];
  const auto renew_from = [&](int32_t begin, int32_t end, int32_t partner) {
    for (int32_t i = begin; i < end; ++i) {
      const Words4 new_word = q[i] ^ Words4(_mm_slli_si128(__m128i(q[i]), 1)) ^
                              (q[i + partner] >> 11 & mask) ^
                              Words4(_mm_srli_si128(__m128i(before_last), 1)) ^ last << 18;
      before_last = last;
      q[i] = last = new_word;
    }
  };
  renew_from(0, std::min(count, size - middle), middle);
  renew_from(size - middle, count, middle - size);
}

/// Hands the next words of 128 bits to take(first, count).
template <class Take>
void next(SFMT19937State& state, int32_t n, Take take) {
  int32_t position = state.position / 4;
  take_from_blocks(
      state.q, position, n, [&](int32_t count) { renew(state.q, count); }, take);
  state.position = position * 4;
}

/// The next n words of 32 bits for real numbers.
void next_for_reals(rsgStreamState* stream, int32_t n, uint32_t* r) {
  auto& state = *reinterpret_cast<SFMT19937State*>(stream);
  for (; n > 0 && state.next_pending < state.pending_count; --n)
    *r++ = state.pending[state.next_pending++];
  if (n <= 0) return;
  next(state, (n + 3) / 4, [&](const Words4* words, int32_t count) {
    const int32_t used = std::min(n, 4 * count);
    std::memcpy(r, words, sizeof *r * static_cast<size_t>(used));
    r += used;
    n -= used;
    const int32_t left = 4 * count - used;
    if (left == 0) return;
    state.next_pending = 0;
    state.pending_count = left;
    for (int32_t i = 0; i < left; ++i) state.pending[i] = words[count - 1][4 - left + i];
  });
}

/// Draws n real numbers by draw(n, r), the pending words by themselves: so the pieces of a long
/// request end with whole words of 128 bits and leave nothing behind that one piece would not.
template <class Real, class Draw>
int32_t reals(const rsgStreamState* stream, int32_t n, Real* r, Draw draw) {
  const auto& state = *reinterpret_cast<const SFMT19937State*>(stream);
  const int32_t pending = std::min(n, state.pending_count - state.next_pending);
  if (pending <= 0) return draw(n, r);
  draw(pending, r);
  return draw(n - pending, r + pending);
}

/// The published initialisation by an array of keys.
void seed(SFMT19937State& state, int32_t n, const uint32_t* seeds) {
  constexpr uint32_t words = 4 * size, lag = 11, half = 306, no_seed = 1;
  const uint32_t* keys = n > 0 ? seeds : &no_seed;
  const auto key_count = static_cast<uint32_t>(std::max(n, 1));
  uint32_t x[words];
  std::fill_n(x, words, 0x8B8B8B8B);

  const auto mix = [](uint32_t v) { return v ^ v >> 27; };
  uint32_t r = mix(x[0] ^ x[half] ^ x[words - 1]) * 1664525;
  x[half] += r;
  r += key_count;
  x[half + lag] += r;
  x[0] = r;
  // r is always the word before x[i]: every step waits for it, and would wait longer for memory.
  uint32_t i = 1;
  const auto at = [&](uint32_t k) -> uint32_t& { return x[k < words ? k : k - words]; };
  const auto next_place = [&] { i = i + 1 < words ? i + 1 : 0; };
  for (uint32_t j = 0; j < std::max(key_count, words - 1); ++j, next_place()) {
    uint32_t& middle_word = at(i + half);
    r = mix(x[i] ^ middle_word ^ r) * 1664525;
    middle_word += r;
    r += i + (j < key_count ? keys[j] : 0);
    at(i + half + lag) += r;
    x[i] = r;
  }
  for (uint32_t j = 0; j < words; ++j, next_place()) {
    uint32_t& middle_word = at(i + half);
    r = mix(x[i] + middle_word + r) * 1566083941;
    middle_word ^= r;
    r -= i;
    at(i + half + lag) ^= r;
    x[i] = r;
  }
  // The period is certain when these bits have odd parity; the lowest of them can mend it.
  const uint32_t checked = (x[0] & 1) ^ (x[3] & 0x13C9E684);
  if (std::popcount(checked) % 2 == 0) x[0] ^= 1;

  std::memcpy(state.q, x, sizeof x);
  state.position = words;
  state.next_pending = state.pending_count = 0;
}

}  // namespace

bool check_sfmt19937(rsgStreamState* stream) {
  const auto& state = *reinterpret_cast<SFMT19937State*>(stream);
  return state.position >= 0 && state.position <= 4 * size && state.position % 4 == 0 &&
         state.next_pending >= 0 && state.next_pending <= state.pending_count &&
         state.pending_count <= 3;
}

}  // namespace ozr

using ozr::SFMT19937State;

int32_t __rsgBRngSFMT19937InitStream(int32_t method, rsgStreamState* stream, int32_t n,
                                     const uint32_t* params) {
  if (method != RSG_INIT_SEED) return ozr::refuse_to_move(method);
  ozr::seed(*reinterpret_cast<SFMT19937State*>(stream), n, params);
  return 0;
}

int32_t __rsgiBRngSFMT19937(rsgStreamState* stream, int32_t n, uint32_t* r) {
  ozr::next(*reinterpret_cast<SFMT19937State*>(stream), n,
            [&](const ozr::Words4* words, int32_t count) {
              std::memcpy(r, words, sizeof *words * static_cast<size_t>(count));
              r += 4 * count;
            });
  return 0;
}

int32_t __rsgdBRngSFMT19937(rsgStreamState* stream, int32_t n, double* r, double a, double b) {
  return ozr::reals(stream, n, r, [=](int32_t count, double* to) {
    return ozr::scaled_numbers<ozr::next_for_reals, ozr::WordAs::signed_number>(stream, count, to,
                                                                                a, b, 0x1p-32);
  });
}

// Floats are computed in single precision from the beginning.
int32_t __rsgsBRngSFMT19937(rsgStreamState* stream, int32_t n, float* r, float a, float b) {
  using ozr::Float4;
  const double width = static_cast<double>(b) - a, sum = static_cast<double>(b) + a;
  const auto scale = static_cast<float>(width * 0x1p-32), middle = static_cast<float>(sum * 0.5);
  const auto convert = [=](int32_t count, const uint32_t* words, float* to) {
    int32_t i = 0;
    for (; count - i >= 4; i += 4) {
      const __m128i four = _mm_loadu_si128(reinterpret_cast<const __m128i*>(words + i));
      ozr::store<Float4>(Float4(_mm_cvtepi32_ps(four)) * scale + middle, to + i);
    }
    for (; i < count; ++i)
      ozr::store(static_cast<float>(static_cast<int32_t>(words[i])) * scale + middle, to + i);
  };
  return ozr::reals(stream, n, r, [=](int32_t count, float* to) {
    return ozr::numbers_from_words<ozr::next_for_reals>(stream, count, to, convert);
  });
}
