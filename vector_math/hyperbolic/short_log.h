// The short logarithm behind the inverse hyperbolic functions.
#pragma once

#include "vector_math/control/two_part.h"
#include "vector_math/hyperbolic/hyperbolic_tables.h"

namespace ozr {

/// ln x of a positive number by 256 rows; k is counted from the bias.
template <class V>
inline V short_log(V x, double bias) {
  const auto [high, low, inverse] = look_up<V>(ln_rows_256, (bits(x) >> 44) & 255);
  const V m = from_bits<V>((bits(x) & 0x000FFFFFFFFFFFFF) | bits(1.0));
  const V k = from_bits<V>((bits(x) >> 52 & 2047) | bits(0x1p52)) - (0x1p52 + bias);
  const V q = m * inverse - 1.0;
  const V p = horner(q, -0.16498680796251519, 0.19999256013385344, -0.24999998479648164,
                     0.33333333331928383, -0.49999999999999523, 1.0) *
              q;
  return ((p + low) + high) + k * 0.69314718055994529;
}

}  // namespace ozr
