// The reductions of large arguments and the table step behind them, for all trigonometric
// functions.
#pragma once

#include <cstdint>

#include "ozr_vector_math.h"
#include "vector_math/control/two_part.h"
#include "vector_math/trig/trig_tables.h"

namespace ozr {

/// x = quarters pi/2 + rest, modulo whole turns, |rest| <= pi/4.
struct QuarterTurns {
  TwoPart<double> rest;
  int32_t quarters;  // 0 to 3
};

/// For finite |x| >= pi/4. The relative error of the rest is below 2^-100 up to 2^30, and 2^-75
/// beyond.
QuarterTurns quarter_turns(double x);

/// x = 2 pi j/512 + rest, modulo whole turns, |rest| <= pi/512, exact but for the last roundings.
struct Steps512 {
  TwoPart<double> rest;
  uint32_t j;
};
Steps512 steps_of_512(double x);

/// sin t - t and cos t - 1.
template <class V>
struct SineTerms {
  V sine, cosine;
};

/// sin(A + rest) for the angle A of a row of the sine tables and a small rest:
///
///   sin A cos t + cos A sin t,   t = rest.high, and rest.low to the first order
///
/// The leading terms are added with the errors of their sums.
template <class V>
inline TwoPart<V> sine_beyond(Quad<V> row, TwoPart<V> rest, SineTerms<V> terms) {
  const auto [slope_low, sine_high, sine_low, slope_high] = row;
  const V t = rest.high, slope = slope_low + slope_high;
  const V leading = t * slope_high, trailing = slope_low * t;
  const V q = sine_high + leading, sum = trailing + q;
  const V errors = ((q - sum) + trailing) + ((sine_high - q) + leading);
  const V correction = rest.low * (slope - t * sine_high) + sine_low;
  return {sum, (terms.cosine * sine_high + (terms.sine * slope + errors)) + correction};
}

template <class V>
struct SineCosineParts {
  TwoPart<V> sine, cosine;
};

/// sin x and cos x for |x| up to 90112, by steps of pi/64.
template <class V>
inline SineCosineParts<V> sine_cosine_in_parts(V x) {
  constexpr double part1 = 0.049087385210441425, part2 = 1.8990939082199894e-12,
                   part3 = 6.319582027487346e-23;  // of pi/64
  const V v = magnitude(x);
  const Rounded<V> k = nearest_integer(v * 20.371832715762604);
  const V u = v - k.value * part1;  // exact
  const V t = u - k.value * part2;
  const TwoPart<V> rest = {t, ((u - t) - k.value * part2) - k.value * part3};
  const V z = t * t;
  const SineTerms<V> terms = {horner(z, -one_over(5040.0), one_over(120.0), -one_over(6.0)) * z * t,
                              horner(z, -one_over(720.0), one_over(24.0), -0.5) * z};
  const auto sine_from = [&](BitsOf<V> row) {
    return sine_beyond<V>(look_up<V>(sine_rows_128, row & 127), rest, terms);
  };
  const TwoPart<V> sine = sine_from(k.integer);
  return {{flip_sign(sine.high, bits(x)), flip_sign(sine.low, bits(x))}, sine_from(k.integer + 32)};
}

/// What periodic functions give for infinities and NaNs.
template <class Real>
inline int32_t finish_not_finite(Real x, Real& r) {
  if (is_nan(x)) return r = quieted(x), EFN_STATUS_OK;
  return r = default_nan<Real>, EFN_STATUS_ERRDOM;
}

}  // namespace ozr
