// (scalea a + shifta) / (scaleb b + shiftb) for doubles and floats. Nothing is tested or reported.
//
// A scale that is 0 makes its side a constant, and its array is not read. A constant denominator is
// divided by once; otherwise doubles divide, and floats multiply by a refined estimate of the
// inverse, which takes denominators from 2^-126 to 2^126: others give a NaN or 0.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   sLinearFrac: 3.2 at -0x1.41ae52p+30, 0x1.47dfep+5
#include "numeric/formulas.h"
#include "vector_math/control/environment.h"
#include "vector_math/control/function_record.h"

namespace ozr {
namespace {

template <class V>
V quotient(V a, V b) {
  if constexpr (std::is_same_v<RealOf<V>, double>) {
    return a / b;
  } else {
    const V e = reciprocal_estimate(b);
    return a * ((e + e) - (b * e) * e);
  }
}

/// Stores formula(V{}, i), a pack V of values from element i on.
template <class Real, class Formula>
void fill(int32_t n, Real* r, Formula formula) {
  using V = PackOf<Real>;
  constexpr int lanes = lanes_of<V>;
  int32_t i = 0;
  for (; n - i >= 2 * lanes; i += 2 * lanes) {
    const V first = formula(V{}, i), second = formula(V{}, i + lanes);
    store(first, r + i);
    store(second, r + i + lanes);
  }
  for (; i < n; ++i) store<Real>(formula(Real{}, i), r + i);
}

/// Not inlined: the compiler moves arithmetic across the writes of the control register.
template <class Real>
[[gnu::noipa]] void fractions(int32_t n, const Real* a, const Real* b, Real scalea, Real shifta,
                              Real scaleb, Real shiftb, Real* r) {
  const auto numerator = [=]<class V>(V, int32_t i) { return load<V>(a + i) * scalea + shifta; };
  const auto denominator = [=]<class V>(V, int32_t i) { return load<V>(b + i) * scaleb + shiftb; };
  if (scaleb == 0) {
    const Real inverse = 1 / shiftb;
    fill(n, r, [=](auto v, int32_t i) { return numerator(v, i) * inverse; });
  } else if (scalea == 0) {
    fill(n, r, [=]<class V>(V v, int32_t i) {
      return quotient(all_lanes<V>(shifta), denominator(v, i));
    });
  } else {
    fill(n, r, [=](auto v, int32_t i) { return quotient(numerator(v, i), denominator(v, i)); });
  }
}

/// Doubles take no notice of the mode word.
template <class Real>
void linear_fraction(int32_t n, const Real* a, const Real* b, Real scalea, Real shifta, Real scaleb,
                     Real shiftb, Real* r) {
  constexpr Environment environment = {.sse = std::is_same_v<Real, double> ? SseRegister::plain
                                                                           : SseRegister::by_mode};
  run_in<environment>(fractions<Real>, n, a, b, scalea, shifta, scaleb, shiftb, r);
}

}  // namespace

OZR_ONE_KERNEL_FUNCTION(d, LinearFrac, linear_fraction, 12.05f)
OZR_ONE_KERNEL_FUNCTION(s, LinearFrac, linear_fraction, 3.27f)

}  // namespace ozr
