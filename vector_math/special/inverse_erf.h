// The short formula of the inverse of the error function, which random numbers take too, and what
// its other levels and its relatives share with it. erfinv_cdfnorminv.cpp tells the mathematics.
#pragma once

#include "vector_math/special/row_polynomial.h"

namespace ozr {

/// The factor before P, and y. Only that of the first function is rounded.
template <class V>
struct Split {
  TwoPart<V> factor, y;
};

/// Each function has its domain, the result at the lower end, and its table.
struct ErfInv {
  static constexpr const char* names[2] = {"vsErfInv", "vdErfInv"};
  static constexpr double low = -1, high = 1, at_low = -infinity<double>;
  static constexpr auto& rows = inverse_erf_rows;
  template <class V>
  static Split<V> split(V x) {
    return {{x, V{}}, ordered_sum(all_lanes<V>(1), -magnitude(x))};
  }
};

/// The rows go by the quarters of binades from 1 down; t counts in units of the binade.
template <class Function, class V>
Place<V> place_of(V y) {
  constexpr double below_1 = 1 - 0x1p-53;
  const V inside = larger(smaller(y, all_lanes<V>(below_1)), all_lanes<V>(0x1p-53));
  return {rows_at<V>(Function::rows, (bits(below_1) >> 50) - (bits(inside) >> 50)),
          from_bits<V>((bits(inside) & 0x0003FFFFFFFFFFFF) | bits(1.0)) - 1.125};
}

/// x P(y) by the first coefficients of P.
template <class Function, int degree, class V>
V short_inverse(V x) {
  const auto [factor, y] = Function::split(x);
  return factor.high * short_value<degree>(place_of<Function>(y.high));
}

}  // namespace ozr
