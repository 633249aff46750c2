// Polynomials on intervals, for the special functions. A row of a table holds c0 in two parts, c1
// to c_degree and, behind them, the centre of its interval; t counts from there. t is so small
// beside the interval's place that only the sum with c0 needs two parts.
#pragma once

#include "vector_math/control/two_part.h"

namespace ozr {

/// The value to the given degree, which may lie below that of the row.
template <int degree, class V>
inline V short_value(Rows<V> rows, V t) {
  return columns_from(rows, 0).first + t * horner<degree + 1, 2>(rows, t);
}

template <int degree, class V>
inline TwoPart<V> value_in_parts(Rows<V> rows, V t) {
  const auto [c0, c0_low] = columns_from(rows, 0);
  return ordered_sum(c0, t * horner<degree + 1, 2>(rows, t) + c0_low);
}

}  // namespace ozr
