// ln Gamma(x), from which the gamma functions of both precisions are made: in packs, and as an
// 80-bit number under the conditions of extended.h.
#pragma once

#include "vector_math/eighty_bit/eighty_bit.h"
#include "vector_math/special/row_polynomial.h"

namespace ozr {

/// Stirling's series beyond its logarithmic terms: ln(2 pi)/2 + 1/12x - 1/360x^3 + ...
[[gnu::always_inline]] inline Extended stirling_rest(Extended x) {
  const Extended w = 1 / x, ww = w * w;
  return (Extended{0x1.D67F1C864BEB5p-1} + -0x1.65B5A1B7FF5DFp-55) +
         w * series(ww, -0.0019175269175269176, one_over(1188.0), -one_over(1680.0),
                    one_over(1260.0), -one_over(360.0), one_over(12.0));
}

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

/// For x from 1/2 up. The error is relative also next to 1 and 2, where it is 0.
[[gnu::always_inline]] inline Extended extended_log_gamma(Extended x) {
  const auto near = static_cast<double>(x);
  if (near >= 1024) return (x - 0.5) * extended_log(x) - x + stirling_rest(x);
  auto place = log_gamma_place(near);
  place.t += static_cast<double>(x - near);
  const TwoPart<double> value = value_in_parts<11>(place);
  const Extended factor = near < 4 ? (x - 1) * (x - 2) : 1;
  return factor * (Extended{value.high} + value.low);
}

}  // namespace ozr
