// What the robust and multivariate estimates share.
#pragma once

#include "statistics/task/task_view.h"

namespace ozr {

/// The values of observation i side by side: where they stand, or copied into `row`.
template <class T>
const T* observation(const Observations<T>& data, int64_t i, T* row) {
  if (data.variable_stride == 1) return data.at(0, i);
  for (int64_t v = 0; v < data.variables; ++v) row[v] = *data.at(v, i);
  return row;
}

}  // namespace ozr

/// Defines an exported estimate in both precisions; ESTIMATE is a template over the precision.
#define OZR_DEFINE_ESTIMATE(NAME, ESTIMATE)                                               \
  int32_t _rsgdSS##NAME(rsgSSTask* task, rsgSSEstimateMask estimates, rsgSSMethod method, \
                        const ThreaderTable* threader) {                                  \
    return task == nullptr ? RSG_SS_NO_TASK                                               \
                           : ozr::ESTIMATE<double>(*task, estimates, method, threader);   \
  }                                                                                       \
  int32_t _rsgsSS##NAME(rsgSSTask* task, rsgSSEstimateMask estimates, rsgSSMethod method, \
                        const ThreaderTable* threader) {                                  \
    return task == nullptr ? RSG_SS_NO_TASK                                               \
                           : ozr::ESTIMATE<float>(*task, estimates, method, threader);    \
  }
