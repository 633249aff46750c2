// The Mersenne Twisters MT19937 and MT2203. On words of 32 bits,
//
//   w[t+n] = w[t+m] ^ (high bits of w[t], low bits of w[t+1]) A
//
// where v A is v >> 1, combined with the matrix word a when v is odd; then each word is tempered.
//
// M. Matsumoto and T. Nishimura, Mersenne Twister: a 623-dimensionally equidistributed uniform
// pseudorandom number generator, 1998; Dynamic creation of pseudorandom number generators, 2000.
// The members of the MT2203 family differ in the matrix word and the tempering masks.
#include <array>

#include "random/streams/generators/generator.h"
#include "random/streams/generators/mt2203_parameters.h"
#include "random/streams/loaded_states.h"
#include "random/streams/registry.h"

namespace ozr {
namespace {

struct MT19937State {
  static constexpr int32_t size = 624, middle = 397;
  static constexpr uint32_t high_bits = 0x80000000;
  static constexpr int first_shift = 11;
  static constexpr uint32_t matrix = 0x9908B0DF, b = 0x9D2C5680, c = 0xEFC60000;

  rsgStreamState stream;
  uint32_t x[size];
  int32_t position;
  uint32_t reserved;
};
static_assert(sizeof(MT19937State) == 2520);

struct MT2203State {
  static constexpr int32_t size = 69, middle = 34;
  static constexpr uint32_t high_bits = 0xFFFFFFE0;
  static constexpr int first_shift = 12;

  rsgStreamState stream;
  uint32_t x[size];
  int32_t position;
  uint32_t matrix, b, c;
  uint32_t reserved;
};
static_assert(sizeof(MT2203State) == 312);

/// Replaces the first words of the block by their successors.
template <class State>
[[gnu::noinline]] void renew(State& state, int32_t count) {
  constexpr int32_t size = State::size, middle = State::middle;
  uint32_t* const x = state.x;
  const uint32_t matrix = state.matrix;
  const auto twist = [=](auto high, auto low) {
    const auto v = (high & State::high_bits) | (low & ~State::high_bits);
    return (v >> 1) ^ ((0 - (v & 1)) & matrix);
  };
  const auto renew_from = [=](int32_t begin, int32_t end, const uint32_t* partners) {
    renew_words(x, begin, end, [=](auto at) { return at(partners) ^ twist(at(x), at(x + 1)); });
  };
  renew_from(0, std::min(count, size - middle), x + middle);
  renew_from(size - middle, std::min(count, size - 1), x - (size - middle));
  if (count == size) x[size - 1] = x[middle - 1] ^ twist(x[size - 1], x[0]);
}

template <class State>
[[gnu::always_inline]] inline void next(rsgStreamState* stream, int32_t n, uint32_t* r) {
  auto& state = *reinterpret_cast<State*>(stream);
  const uint32_t b = state.b, c = state.c;
  const auto temper = [&](const uint32_t* words, int32_t count) {
    renew_words(r, 0, count, [=](auto at) {
      auto w = at(words);
      w ^= w >> State::first_shift;
      w ^= w << 7 & b;
      w ^= w << 15 & c;
      return w ^ w >> 18;
    });
    r += count;
  };
  take_from_blocks(
      state.x, state.position, n, [&](int32_t count) { renew(state, count); }, temper);
}

/// What a state holds before the keys are mixed in; a shorter one has the first of these words.
constexpr uint32_t mix(uint32_t before) { return before ^ before >> 30; }
constexpr auto before_keys = [] {
  std::array<uint32_t, MT19937State::size> x = {19650218};
  for (uint32_t i = 1; i < x.size(); ++i) x[i] = 1812433253 * mix(x[i - 1]) + i;
  return x;
}();

/// The published initialisation by an array of keys, for any size of the state.
template <class State>
void seed(State& state, int32_t n, const uint32_t* seeds) {
  constexpr int32_t size = State::size;
  constexpr uint32_t no_seed = 1;
  const uint32_t* keys = n > 0 ? seeds : &no_seed;
  const int32_t key_count = std::max(n, 1);
  uint32_t(&x)[size] = state.x;

  std::copy_n(before_keys.begin(), size, x);
  uint32_t i = 1;
  const auto step = [&] {
    if (++i < size) return;
    x[0] = x[size - 1];
    i = 1;
  };
  for (int32_t k = 0, j = 0; k < std::max(size, key_count); ++k) {
    x[i] = (x[i] ^ mix(x[i - 1]) * 1664525) + keys[j] + static_cast<uint32_t>(j);
    if (++j == key_count) j = 0;
    step();
  }
  for (int32_t k = 1; k < size; ++k) {
    x[i] = (x[i] ^ mix(x[i - 1]) * 1566083941) - i;
    step();
  }
  x[0] = 0x80000000;
  state.position = size;
}

}  // namespace

template <class State>
static bool has_position(rsgStreamState* stream) {
  const int32_t position = reinterpret_cast<State*>(stream)->position;
  return position >= 0 && position <= State::size;
}
bool check_mt19937(rsgStreamState* stream) { return has_position<MT19937State>(stream); }
bool check_mt2203(rsgStreamState* stream) { return has_position<MT2203State>(stream); }

}  // namespace ozr

using ozr::MT19937State;
using ozr::MT2203State;
using ozr::WordAs;

int32_t __rsgBRngMT19937InitStream(int32_t method, rsgStreamState* stream, int32_t n,
                                   const uint32_t* params) {
  if (method != RSG_INIT_SEED) return ozr::refuse_to_move(method);
  ozr::seed(*reinterpret_cast<MT19937State*>(stream), n, params);
  return 0;
}
int32_t __rsgiBRngMT19937(rsgStreamState* stream, int32_t n, uint32_t* r) {
  ozr::next<MT19937State>(stream, n, r);
  return 0;
}
int32_t __rsgdBRngMT19937(rsgStreamState* stream, int32_t n, double* r, double a, double b) {
  return ozr::scaled_numbers<ozr::next<MT19937State>, WordAs::natural>(stream, n, r, a, b, 0x1p-32);
}
int32_t __rsgsBRngMT19937(rsgStreamState* stream, int32_t n, float* r, float a, float b) {
  return ozr::scaled_numbers<ozr::next<MT19937State>, WordAs::centred>(stream, n, r, a, b, 0x1p-32);
}

int32_t __rsgBRngMT2203InitStream(int32_t method, rsgStreamState* stream, int32_t n,
                                  const uint32_t* params) {
  if (method != RSG_INIT_SEED) return ozr::refuse_to_move(method);
  auto& state = *reinterpret_cast<MT2203State*>(stream);
  ozr::seed(state, n, params);
  const auto& [matrix, b, c] = ozr::mt2203_parameters[ozr::member_of(stream)];
  state.matrix = matrix, state.b = b, state.c = c;
  return 0;
}
int32_t __rsgiBRngMT2203(rsgStreamState* stream, int32_t n, uint32_t* r) {
  ozr::next<MT2203State>(stream, n, r);
  return 0;
}
int32_t __rsgdBRngMT2203(rsgStreamState* stream, int32_t n, double* r, double a, double b) {
  return ozr::scaled_numbers<ozr::next<MT2203State>, WordAs::centred>(stream, n, r, a, b, 0x1p-32);
}
int32_t __rsgsBRngMT2203(rsgStreamState* stream, int32_t n, float* r, float a, float b) {
  return ozr::scaled_numbers<ozr::next<MT2203State>, WordAs::centred>(stream, n, r, a, b, 0x1p-32);
}
