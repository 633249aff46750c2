// The polynomial pieces of splines and their derivatives at a distance t from the breakpoint that a
// piece belongs to. Coefficients stand lowest power first. t is a number, or a pack of numbers
// within one piece.
#pragma once

#include <cstdint>
#include <type_traits>

#include "numeric/packs.h"

namespace ozr {

/// Derivative k of splines of 2, 3 and 4 coefficients. A single site takes the products of its
/// derivatives in another order: their last digits differ.
template <int terms, int k, bool single_site = false, class V>
inline V derivative(V t, const RealOf<V>* c) {
  using T = RealOf<V>;
  const auto scaled = [&](int factor, T coefficient) {
    return single_site ? T(factor) * t * coefficient : T(factor) * coefficient * t;
  };
  if constexpr (k >= terms) return V{};
  if constexpr (terms == 2) return k == 0 ? t * c[1] + c[0] : all_lanes<V>(c[1]);
  if constexpr (terms == 3) {
    if constexpr (k == 0) return (c[2] * t + c[1]) * t + c[0];
    return k == 1 ? scaled(2, c[2]) + c[1] : all_lanes<V>(2 * c[2]);
  }
  if constexpr (terms == 4) {
    if constexpr (k == 0) return ((c[3] * t + c[2]) * t + c[1]) * t + c[0];
    if constexpr (k == 1) return (scaled(3, c[3]) + 2 * c[2]) * t + c[1];
    return k == 2 ? scaled(6, c[3]) + 2 * c[2] : all_lanes<V>(6 * c[3]);
  }
}

/// Calls use with the order as a constant; all orders from 4 on are 0 here.
template <class Use>
inline void with_order(int64_t k, Use use) {
  switch (k) {
    case 0:
      return use(std::integral_constant<int, 0>());
    case 1:
      return use(std::integral_constant<int, 1>());
    case 2:
      return use(std::integral_constant<int, 2>());
    case 3:
      return use(std::integral_constant<int, 3>());
    default:
      return use(std::integral_constant<int, 4>());
  }
}

/// Splines of any order. Every differentiation multiplies by one factor and rounds.
template <class T>
inline T derivative_of_any(int64_t terms, int64_t k, T t, const T* c) {
  T value = 0;
  for (int64_t m = terms - 1; m >= k; --m) {
    T term = c[m];
    for (int64_t power = m; power > m - k; --power) term *= static_cast<T>(power);
    value = m == terms - 1 ? term : value * t + term;
  }
  return value;
}

}  // namespace ozr
