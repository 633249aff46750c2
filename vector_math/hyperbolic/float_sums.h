// The faster levels of the hyperbolic sine and cosine of floats, which need no table:
//
//   y = k ln 2 + t,  S = (2^k - 2^-k) / 2,  C = (2^k + 2^-k) / 2
//   sinh y = S cosh t + C sinh t,  cosh y = C cosh t + S sinh t
#pragma once

#include "vector_math/exp_log/exp_reduction.h"

namespace ozr {

template <class V>
struct FloatSteps {
  V t, sinh, cosh;
};

/// For 0 <= y < 87.3365.
template <class V>
inline FloatSteps<V> float_steps(V y) {
  const auto [t, k] = reduce<Reduction<float>{0, 0.693115234f, 3.19461833e-05f}>(y);
  const BitsOf<V> shift = k << 23;
  const V up = from_bits<V>(0x3F000000 + shift), down = from_bits<V>(0x3F000000 - shift);
  return {t, up - down, up + down};
}

// own cosh t + other sinh t

struct FastFloatSum {
  template <class V>
  static V of(V t, V own, V other) {
    const V z = t * t;
    return t * (((0.0421481915f * z + 0.499963254f) * own) * t +
                (0.168751448f * z + 0.999935687f) * other) +
           own;
  }
};

struct LowFloatSum {
  template <class V>
  static V of(V t, V own, V other) {
    const V z = t * t;
    const V odd = ((0.00836667512f * z + 0.16666542f) * z) * t + t;
    const V even = horner(z, 0.00139357557f, 0.0416664556f, 0.5f) * z;
    return (other * odd + even * own) + own;
  }
};

}  // namespace ozr
