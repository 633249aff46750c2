// e^y / 2 for the largest arguments of e^y - 1 and of the hyperbolic sine and cosine, where neither
// 1 nor e^-y counts and e^y itself may be beyond the doubles.
#pragma once

#include "vector_math/exp_log/exp_reduction.h"
#include "vector_math/exp_log/exp_tables.h"

namespace ozr {

/// From here on the result is no number of the precision.
template <class Real>
inline constexpr double half_exp_overflow =
    std::is_same_v<Real, double> ? 710.47586007394398 : 89.415992736816406;

/// For 80 <= y < 710.4759.
inline double half_exp(double y) {
  constexpr Reduction<double> split = {6, 0.010830424696223417, 2.5728046223276691e-14};
  const auto [t, k] = reduce<split>(y);
  const double p = horner(t, 0.0013888870459233254, 0.0083333419951404971, 0.041666666666770519,
                          0.16666666666657881, 0.5) *
                       t * t +
                   t;
  const auto [high, low] = look_up<double>(exp2_nearest_64, k & 63);
  const int m = static_cast<int32_t>(k) >> 6;
  // In two steps: at the very end 2^(m - 1) is no double.
  return ((p * high + low) + high) * power_of_two<double>(m - 2) * 2;
}

}  // namespace ozr
