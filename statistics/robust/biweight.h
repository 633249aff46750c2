// The weight function of the robust covariance.
#pragma once

#include <cstdint>

#include "numeric/packs.h"

namespace ozr {

/// Weighs observations by their distance d: 1 up to M, (1 - ((d - M)/c)^2)^2 from there to M + c,
/// and 0 beyond. With c = 0 it is 1 below M and 0 from there on.
template <class T>
struct TranslatedBiweight {
  T M, c;

  template <class V>
  V operator()(V d) const {
    const V t = (d - M) / c, rest = 1 - t * t, none = {};
    const V beyond = c > 0 ? select<V>(d <= M + c, rest * rest, none) : none;
    return select<V>(d < M, all_lanes<V>(1), beyond);
  }
};

/// The function for p normal variables that breaks down at a share b of wrong observations and
/// rejects a share alpha of the right ones.
TranslatedBiweight<double> tune_biweight(int64_t p, double b, double alpha);

}  // namespace ozr
