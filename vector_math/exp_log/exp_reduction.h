// The reduction that every function with an exponential in it begins with:
//
//   k = the integer nearest to x N / ln 2,   t = x - k ln 2 / N,   |t| <= ln 2 / 2N
//
// Where a level needs the digits, ln 2 / N is split: the high part ends in so many zeros that k
// times it is exact.
#pragma once

#include "vector_math/control/packs.h"

namespace ozr {

template <class Real>
struct Reduction {
  int log2_steps;  // N = 2^log2_steps
  Real steps_per_ln2;
  Real rounding_addend;
  Real high, low;  // ln 2 / N
};

template <class V>
struct Reduced {
  V t;
  BitsOf<V> k;  // two's complement in the low bits
};

template <Reduction split, class V>
Reduced<V> reduce(V x) {
  const Rounded<V> k = round_by_adding(x * split.steps_per_ln2, split.rounding_addend);
  V t = x - k.value * split.high;
  if constexpr (split.low != 0) t = t - k.value * split.low;
  return {t, k.integer};
}

}  // namespace ozr
