// The formula of e^x, which exp.cpp tells, and the two of its levels that other functions take.
#pragma once

#include "vector_math/exp_log/exp_reduction.h"
#include "vector_math/exp_log/exp_tables.h"

namespace ozr {

// A level of accuracy gives `split`, which holds N and ln 2 / N, and `exp`, which makes
// 2^m 2^(j/N) e^t of t, k and the encoding of 2^m. It multiplies by 2^m last: smaller terms of the
// smallest results would be flushed.

/// 2^shift e^x, where 2^(m + shift) and the result are normal numbers.
template <class Level, int shift = 0, class V>
V shifted_exp(V x) {
  const auto [t, k] = reduce<Level::split>(x);
  const BitsOf<V> m = k >> Level::split.log2_steps;
  return Level::exp(t, k, power_of_two_bits<V>(m + BitsOf<RealOf<V>>(shift)));
}

/// The fastest level of doubles.
struct ExpFast {
  static constexpr Reduction<double> split = {7, 0.0054152123481245725};
  template <class V>
  static V exp(V t, BitsOf<V> k, BitsOf<V> power) {
    const V s = from_bits<V>(look_up<V>(exp2_fraction_128, row_field<7>(k)) | bits(1.0));
    const V p = 0.5 * t * t + t;
    return (s * p + s) * from_bits<V>(power);
  }
};

/// The low-accuracy level of floats.
struct FloatExpLow {
  static constexpr Reduction<float> split = float_split;
  static constexpr float zero_to = -103.97208404541016f;
  template <class V>
  static V exp(V t, BitsOf<V> k, BitsOf<V> power) {
    const V s = from_bits<V>(look_up<V>(exp2_fraction_128f, row_field<7>(k)) | power);
    return ((0.5f * t + 1.0f) * t + 1.0f) * s;
  }
};

}  // namespace ozr
