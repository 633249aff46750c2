// Polynomials on intervals, for the special functions. A row of a table holds c0 in two parts, c1
// to c_degree and, behind them, the centre of its interval; t counts from there. t is so small
// beside the interval's place that only the sum with c0 needs two parts.
#pragma once

#include "numeric/two_part.h"
#include "vector_math/special/special_tables.h"

namespace ozr {

template <class V>
struct Place {
  Rows<V> rows;
  V t;
};

/// The place of x in a table of eighths of binades, from that of `first` to that of `last`.
template <int count, class V>
inline Place<V> place_by_eighths(const double (&table)[count][14], V x, double first, double last) {
  const Rows<V> rows = rows_at<V>(table, part_of_binade<3>(x, first, last));
  return {rows, x - columns_from(rows, 12).second};
}

/// The value to the given degree, which may lie below that of the row.
template <int degree, class V>
inline V short_value(Place<V> place) {
  const auto [rows, t] = place;
  return columns_from(rows, 0).first + t * horner<degree + 1, 2>(rows, t);
}

template <int degree, class V>
inline TwoPart<V> value_in_parts(Place<V> place) {
  const auto [rows, t] = place;
  const auto [c0, c0_low] = columns_from(rows, 0);
  return ordered_sum(c0, t * horner<degree + 1, 2>(rows, t) + c0_low);
}

}  // namespace ozr
