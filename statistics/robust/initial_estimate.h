// Where the robust covariance begins.
#pragma once

#include "ozr_statistics.h"
#include "statistics/task/observations.h"

namespace ozr {

/// A mean and a covariance, in full, that wrong observations do not spoil.
template <class T>
int32_t initial_estimate(const Observations<T>& data, int64_t n, const ThreaderTable& threader,
                         T* mean, T* cov);

}  // namespace ozr
