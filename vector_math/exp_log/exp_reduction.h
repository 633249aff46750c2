// The reduction that the exponentials of x begin with, here and inside other functions:
//
//   k = the integer nearest to x N / ln 2,   t = x - k ln 2 / N,   |t| <= ln 2 / 2N
#pragma once

#include "numeric/formulas.h"

namespace ozr {

/// N = 2^log2_steps, and ln 2 / N. Where a level needs the digits, it gives this in two parts, of
/// which the high one ends in so many zeros that k times it is exact.
template <class Real>
struct Reduction {
  int log2_steps;
  Real high, low = 0;
};

template <class V>
struct Reduced {
  V t;
  BitsOf<V> k;  // two's complement in the low bits
};

/// k
template <Reduction split, class V>
Rounded<V> nearest_step(V x) {
  return nearest_integer(x * (log2_e<V> * (1 << split.log2_steps)));
}

template <Reduction split, class V>
Reduced<V> reduce(V x) {
  const Rounded<V> k = nearest_step<split>(x);
  V t = x - k.value * split.high;
  if constexpr (split.low != 0) t = t - k.value * split.low;
  return {t, k.integer};
}

/// For floats by steps of ln 2/128.
inline constexpr Reduction<float> float_split = {7, 0.0054168701171875f, -1.6577690757912933e-06f};

}  // namespace ozr
