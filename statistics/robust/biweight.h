// The weight function of the robust covariance.
#pragma once

#include <cstdint>

namespace ozr {

/// Weighs observations by their distance d: 1 up to M, (1 - ((d - M)/c)^2)^2 from there to M + c,
/// and 0 beyond. With c = 0 it is 1 below M and 0 from there on.
template <class T>
struct TranslatedBiweight {
  T M, c;

  T operator()(T d) const {
    if (d < M) return 1;
    if (!(c > 0 && d <= M + c)) return 0;
    const T t = (d - M) / c, rest = 1 - t * t;
    return rest * rest;
  }
};

/// The function for p normal variables that breaks down at a share b of wrong observations and
/// rejects a share alpha of the right ones.
TranslatedBiweight<double> tune_biweight(int64_t p, double b, double alpha);

}  // namespace ozr
