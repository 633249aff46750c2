// MCG59: x[t+1] = A x[t] mod 2^59 with A = 13^13. The first number is the seed itself.
//
// The eight elements x, A x ... A^7 x move on together, each by A^8, so that no product waits for
// the one before.
#include "random/streams/generators/generator.h"
#include "random/streams/loaded_states.h"

namespace ozr {
namespace {

constexpr uint64_t mask = (uint64_t{1} << 59) - 1;

struct MCG59State {
  rsgStreamState stream;
  uint64_t x;  // from 1 to 2^59 - 1
  uint64_t multiplier;
};
static_assert(sizeof(MCG59State) == 32);

uint64_t multiply(uint64_t a, uint64_t b) { return a * b & mask; }

/// Hands the next n elements one by one to put(i, x).
template <class Put>
int32_t next(rsgStreamState* stream, int32_t n, Put put) {
  auto& state = *reinterpret_cast<MCG59State*>(stream);
  uint64_t x = state.x;
  const uint64_t a = state.multiplier;
  int32_t i = 0;
  if (n >= 16) {
    uint64_t eight[8];
    for (uint64_t& element : eight) element = x, x = multiply(x, a);
    const uint64_t a2 = a * a, a4 = a2 * a2, a8 = a4 * a4;
    for (; n - i >= 8; i += 8) {
#pragma GCC unroll 8
      for (int k = 0; k < 8; ++k) {
        put(i + k, eight[k]);
        eight[k] = multiply(eight[k], a8);
      }
    }
    x = eight[0];
  }
  for (; i < n; ++i) put(i, x), x = multiply(x, a);
  state.x = x;
  return 0;
}

template <class Real>
int32_t numbers(rsgStreamState* stream, int32_t n, Real* r, double a, double b) {
  const double scale = (b - a) * 0x1p-59;
  // The processor converts signed words faster, and 59 bits have no sign.
  return next(stream, n, [=](int32_t i, uint64_t x) {
    store(static_cast<Real>(static_cast<double>(static_cast<int64_t>(x)) * scale + a), r + i);
  });
}

}  // namespace

bool check_mcg59(rsgStreamState* stream) {
  const auto& [header, x, multiplier] = *reinterpret_cast<MCG59State*>(stream);
  return x > 0 && x <= mask && multiplier % 2 == 1 && multiplier <= mask;
}

}  // namespace ozr

int32_t __rsgBRngMCG59InitStream(int32_t method, rsgStreamState* stream, int32_t n,
                                 const uint32_t* params) {
  auto& [header, x, multiplier] = *reinterpret_cast<ozr::MCG59State*>(stream);
  if (method != RSG_INIT_SEED)
    return ozr::move_by_powers(method, n, params, x, multiplier, ozr::multiply);
  x = n > 0 ? params[0] : 1;
  if (n > 1) x |= uint64_t{params[1]} << 32 & ozr::mask;
  if (x == 0) x = 1;
  multiplier = 302875106592253;
  return 0;
}

int32_t __rsgiBRngMCG59(rsgStreamState* stream, int32_t n, uint32_t* r) {
  return ozr::next(stream, n, [=](int64_t i, uint64_t x) { std::memcpy(r + 2 * i, &x, sizeof x); });
}
int32_t __rsgdBRngMCG59(rsgStreamState* stream, int32_t n, double* r, double a, double b) {
  return ozr::numbers(stream, n, r, a, b);
}
int32_t __rsgsBRngMCG59(rsgStreamState* stream, int32_t n, float* r, float a, float b) {
  return ozr::numbers(stream, n, r, a, b);
}

uint64_t __rsgiPowMod2P59(uint64_t g, uint64_t e) {
  return ozr::power(g, e, uint64_t{1}, ozr::multiply);
}
