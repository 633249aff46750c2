// The error function about the nearest of the nodes c = j/128, for it and its complements:
//
//   erf(c + d) = erf c + B d (1 + p),   B = 2/sqrt(pi) e^(-c^2)
//
// with p a polynomial in u = c d and d^2. From the last node on, 5.99, d is 0: erf is 1 there.
#pragma once

#include "numeric/formulas.h"
#include "vector_math/special/special_tables.h"

namespace ozr {

/// erf c in two parts, B, u, d, and d^2.
template <class V>
struct ErfNode {
  V value, value_low, slope, u, d, dd;
};

constexpr double last_erf_node = 767.0 / 128;

/// The node number j, and d.
template <class V>
inline ErfNode<V> erf_node(BitsOf<V> j, V c, V d) {
  const auto [value, value_low, slope, unused] = look_up<V>(erf_nodes, row_field<10>(j));
  return {value, value_low, slope, c * d, d, d * d};
}

}  // namespace ozr
