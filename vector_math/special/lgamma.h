// What the logarithm of the gamma function and the gamma function itself share.
//
//   ln Gamma(x) = (x - 1) (x - 2) F(x) below 4, F(x) from there on
//   |Gamma(-a)| = 1 / (a f Q Gamma(a)),   Q = sin(pi f) / (pi f)
//
// with F a polynomial on each eighth of a binade from 1/2 to 1024, and f the distance from a to the
// nearest integer.
#pragma once

#include "vector_math/special/row_polynomial.h"

namespace ozr {

/// For x from 1/2 to 1024.
template <class V>
inline Place<V> log_gamma_place(V x) {
  return place_by_eighths(log_gamma_rows, x, 0.5, 1023);
}

/// To the precision of the degree, at most 11. Its zeros are positive.
template <int degree, class V>
inline V short_log_gamma(V x) {
  return short_value<degree>(log_gamma_place(x)) *
             select<V>(x < 4.0, (x - 1.0) * (x - 2.0), all_lanes<V>(1)) +
         0.0;
}

/// Of x and a small rest, if one is given.
template <class V, class... Rest>
inline TwoPart<V> log_gamma_in_parts(V x, Rest... rest) {
  Place<V> place = log_gamma_place(x);
  place.t = (place.t + ... + rest);
  const TwoPart<V> value = value_in_parts<11>(place);
  const MaskOf<V> factored = x < 4.0;
  if (!any_lane(factored)) return value;
  const V less_1 = ((x - 1.0) + ... + rest);
  TwoPart<V> less_2 = ordered_sum(all_lanes<V>(-2), x);
  less_2.low = (less_2.low + ... + rest);
  TwoPart<V> factor = exact_product(less_1, less_2.high);
  factor.low += less_1 * less_2.low;
  return select(factored, factor * value, value);
}

/// Q
template <class V>
inline TwoPart<V> sine_quotient(V f) {
  constexpr double c1 = 1.6449340668482264, c1_low = 3.040672350398476e-17;  // pi^2/6
  const TwoPart<V> s = exact_square(f), p = exact_product(s.high, all_lanes<V>(c1)),
                   leading = ordered_sum(all_lanes<V>(1), -p.high);
  const V tail = horner(s.high, -7.135030952883487e-09, 2.530530694344774e-07,
                        -6.975859161888829e-06, 0.00014842879133365868, -0.002346081035347875,
                        0.026147847817651428, -0.19075182412208416, 0.8117424252833536) *
                 (s.high * s.high);
  return ordered_sum(leading.high, leading.low - (p.low + (s.low * c1 + s.high * c1_low)) + tail);
}

/// The same for floats.
template <class V>
inline V short_sine_quotient(V f) {
  const V s = f * f;
  return horner(s, 0.00014328491330811057, -0.0023446422851958774, 0.0261476617953718,
                -0.19075181323710413, 0.8117424250502568, -1.6449340668474173) *
             s +
         1.0;
}

}  // namespace ozr
