// The Wichmann-Hill generators: four sequences x_j -> a_j x_j mod m_j, whose fractions add up:
//
//   u = frac(x_1 / m_1 + x_2 / m_2 + x_3 / m_3 + x_4 / m_4)
//
// B. A. Wichmann and I. D. Hill, An efficient and portable pseudo-random number generator, 1982;
// N. M. Maclaren, The generation of multiple independent sequences of pseudorandom numbers, 1989.
// The members of the family differ in multipliers and moduli.
//
// Doubles compute the residues: products stay below 2^48, and for x from 1 to m - 1 the fraction of
// a x / m lies 1/m > 2^-24 or more from any integer, while the quotient x * (a / m), below 2^24, is
// wrong by less than 2^-26. So it may be rounded in any direction before it is cut.
#include "random/streams/generators/generator.h"
#include "random/streams/generators/wichmann_hill_parameters.h"
#include "random/streams/loaded_states.h"
#include "random/streams/registry.h"

namespace ozr {
namespace {

constexpr int components = 4;

struct WichmannHillState {
  rsgStreamState stream;
  uint32_t x[components];
  uint32_t multipliers[components];
};
static_assert(sizeof(WichmannHillState) == 48);

Double2 cut(Double2 x) { return _mm_cvtepi32_pd(_mm_cvttpd_epi32(x)); }
double cut(double x) { return static_cast<int32_t>(x); }

template <class Use>
void each_lane(Double2 x, Use use) {
  use(0, x[0]);
  use(1, x[1]);
}
template <class Use>
void each_lane(double x, Use use) {
  use(0, x);
}

uint32_t multiply(uint32_t a, uint32_t b, uint32_t modulus) {
  return static_cast<uint32_t>(uint64_t{a} * b % modulus);
}

/// Hands the next n elements to put(i, x), where x[j] is component j of element i, or of i and
/// i + 1.
template <class Put>
int32_t next(rsgStreamState* stream, int32_t n, Put put) {
  auto& [header, x, multipliers] = *reinterpret_cast<WichmannHillState*>(stream);
  const uint32_t(&moduli)[components] = wichmann_hill_moduli[member_of(stream)];
  int32_t i = 0;
  if (n >= 8) {
    // Four elements move on together.
    Double2 first[components], second[components];
    double factors[components], quotient_factors[components];
    for (int j = 0; j < components; ++j) {
      const uint32_t m = moduli[j], a = multipliers[j], a2 = multiply(a, a, m);
      first[j] = Double2{double(x[j]), double(multiply(x[j], a, m))};
      second[j] =
          Double2{double(multiply(x[j], a2, m)), double(multiply(x[j], multiply(a2, a, m), m))};
      factors[j] = multiply(a2, a2, m);
      quotient_factors[j] = factors[j] / m;
    }
    for (; n - i >= 4; i += 4) {
      put(i, first);
      put(i + 2, second);
#pragma GCC unroll 4
      for (int j = 0; j < components; ++j) {
        const double modulus = moduli[j];
        const auto step = [&](Double2 v) {
          return v * factors[j] - cut(v * quotient_factors[j]) * modulus;
        };
        first[j] = step(first[j]);
        second[j] = step(second[j]);
      }
    }
    for (int j = 0; j < components; ++j) x[j] = static_cast<uint32_t>(first[j][0]);
  }
  for (; i < n; ++i) {
    const double element[components] = {double(x[0]), double(x[1]), double(x[2]), double(x[3])};
    put(i, element);
    for (int j = 0; j < components; ++j) x[j] = multiply(x[j], multipliers[j], moduli[j]);
  }
  return 0;
}

template <class Real>
int32_t numbers(rsgStreamState* stream, int32_t n, Real* r, double a, double b) {
  const double(&w)[components] = wichmann_hill_inverse_moduli[member_of(stream)];
  const double width = b - a;
  return next(stream, n, [=, &w](int32_t i, const auto& x) {
    const auto sum = x[0] * w[0] + x[1] * w[1] + x[2] * w[2] + x[3] * w[3];
    each_lane(a + width * (sum - cut(sum)),
              [=](int lane, double number) { store(static_cast<Real>(number), r + i + lane); });
  });
}

}  // namespace

bool check_wichmann_hill(rsgStreamState* stream) {
  const auto& [header, x, multipliers] = *reinterpret_cast<WichmannHillState*>(stream);
  for (int j = 0; j < components; ++j) {
    const uint32_t m = wichmann_hill_moduli[member_of(stream)][j];
    if (x[j] == 0 || x[j] >= m || multipliers[j] == 0 || multipliers[j] >= m) return false;
  }
  return true;
}

}  // namespace ozr

int32_t __rsgBRngWHInitStream(int32_t method, rsgStreamState* stream, int32_t n,
                              const uint32_t* params) {
  using namespace ozr;
  if (method < RSG_INIT_SEED || method > RSG_INIT_SKIP_AHEAD) return RSG_BAD_INIT_METHOD;
  auto& [header, x, multipliers] = *reinterpret_cast<WichmannHillState*>(stream);
  const int32_t member = member_of(stream);
  for (int32_t j = 0; j < components; ++j) {
    const uint32_t m = wichmann_hill_moduli[member][j];
    if (method == RSG_INIT_SEED) {
      x[j] = j < n ? params[j] % m : 1;
      if (x[j] == 0) x[j] = 1;
      multipliers[j] = wichmann_hill_multipliers[member] >> 8 * j & 0xFF;
    } else {
      move_by_powers(method, n, params, x[j], multipliers[j],
                     [m](uint32_t a, uint32_t b) { return multiply(a, b, m); });
    }
  }
  return 0;
}

// An element is the four components.
int32_t __rsgiBRngWH(rsgStreamState* stream, int32_t n, uint32_t* r) {
  return ozr::next(stream, n, [r](int64_t i, const auto& x) {
    for (int j = 0; j < ozr::components; ++j)
      ozr::each_lane(x[j], [=](int lane, double component) {
        r[4 * (i + lane) + j] = static_cast<uint32_t>(component);
      });
  });
}
int32_t __rsgdBRngWH(rsgStreamState* stream, int32_t n, double* r, double a, double b) {
  return ozr::numbers(stream, n, r, a, b);
}
int32_t __rsgsBRngWH(rsgStreamState* stream, int32_t n, float* r, float a, float b) {
  return ozr::numbers(stream, n, r, a, b);
}
