// What the logarithm of the gamma function and the gamma function itself share.
//
//   ln Gamma(x) = (x - 1) (x - 2) F(x) below 4, F(x) from there on
//   |Gamma(-a)| = 1 / (a f Q Gamma(a)),   Q = sin(pi f) / (pi f)
//
// with F a polynomial on each eighth of a binade from 1/8 to 1024, and f the distance from a to the
// nearest integer.
#pragma once

#include "vector_math/special/row_polynomial.h"

namespace ozr {

/// For x from 1/8 to 1024.
template <class V>
inline Place<V> log_gamma_place(V x) {
  return place_by_eighths(log_gamma_rows, x, 0.125, 1023);
}

/// To the precision of the degree, at most 11. Its zeros are positive.
template <int degree, class V>
inline V short_log_gamma(V x) {
  return short_value<degree>(log_gamma_place(x)) *
             select<V>(x < 4.0, (x - 1.0) * (x - 2.0), all_lanes<V>(1)) +
         0.0;
}

template <class V>
inline TwoPart<V> log_gamma_in_parts(V x) {
  const TwoPart<V> value = value_in_parts<11>(log_gamma_place(x));
  const MaskOf<V> factored = x < 4.0;
  if (!any_lane(factored)) return value;
  const TwoPart<V> less_1 = ordered_sum(all_lanes<V>(-1), x),
                   less_2 = ordered_sum(all_lanes<V>(-2), x);
  TwoPart<V> factor = exact_product(less_1.high, less_2.high);
  factor.low += less_1.high * less_2.low + less_1.low * less_2.high;
  return select(factored, factor * value, value);
}

/// Q, by its series in s = f^2. Two short terms of a short s are exact.
template <class V>
inline TwoPart<V> sine_quotient(V f) {
  constexpr double first = 421.0 / 256, second = 13.0 / 16;
  const auto [s, s_low] = exact_square(f);
  const V ss = round_by_adding(s, 0x1.8p40).value;
  const V leading = 1.0 - (first - second * ss) * ss;
  const V rest = ((s - ss) + s_low) * (second * (s + ss) - first);
  return ordered_sum(leading, rest + s * horner(s, 2.459180384815939e-07, -6.972960555564221e-06,
                                                0.00014842817816693618, -0.0023460809634923995,
                                                0.026147847813078808, -0.19075182412194128,
                                                -0.0007575747166480575, -0.00040281684822643317));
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
