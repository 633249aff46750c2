// The reductions of large arguments and the table step behind them, for all trigonometric
// functions.
#pragma once

#include <cstdint>
#include <limits>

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
inline V sine_beyond(Quad<V> row, TwoPart<V> rest, SineTerms<V> terms) {
  const auto [slope_low, sine_high, sine_low, slope_high] = row;
  const V t = rest.high, slope = slope_low + slope_high;
  const V leading = t * slope_high, trailing = slope_low * t;
  const V q = sine_high + leading, sum = trailing + q;
  const V errors = ((q - sum) + trailing) + ((sine_high - q) + leading);
  const V correction = rest.low * (slope - t * sine_high) + sine_low;
  return sum + ((terms.cosine * sine_high + (terms.sine * slope + errors)) + correction);
}

/// The answer of a periodic function for NaNs and infinities; false for numbers.
template <class Real>
inline bool not_finite(Real x, Real& r, int32_t& status) {
  if (magnitude(x) <= std::numeric_limits<Real>::max()) return false;
  status = is_nan(x) ? EFN_STATUS_OK : EFN_STATUS_ERRDOM;
  r = is_nan(x) ? quieted(x) : default_nan<Real>;
  return true;
}

/// sin x and cos x of any finite double to nearly its last place: one way for every element that a
/// fast path leaves over.
struct SineCosine {
  double sine, cosine;
};
SineCosine sine_cosine(double x);

/// tan x likewise.
double tangent(double x);

}  // namespace ozr
