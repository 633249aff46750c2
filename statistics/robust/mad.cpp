// The median and the mean of the distances |x - c| of every variable from its centre.
#include <algorithm>
#include <cmath>

#include "frame/scratch.h"
#include "frame/threader.h"
#include "statistics/order_statistics/quantile.h"
#include "statistics/task/sample_task.h"

namespace ozr {

/// The median of |x - c|, where c is the median of x. Weights do not count.
template <class T>
static T median_deviation(const Observations<T>& data, int64_t n, int64_t v, T* work) {
  for (int64_t i = 0; i < n; ++i) work[i] = *data.at(v, i);
  const T centre = quantile_of(T{0.5}, n, work);
  for (int64_t i = 0; i < n; ++i) work[i] = std::fabs(work[i] - centre);
  return quantile_of(T{0.5}, n, work);
}

/// The mean of what `value` makes of each observation of a variable.
template <class T, class Value>
static T mean_of(const Observations<T>& data, int64_t n, int64_t v, Value value) {
  double sum = 0, weight = 0;
  for (int64_t i = 0; i < n; ++i) {
    const double w = data.weights == nullptr ? 1 : data.weights[i];
    sum += w * value(*data.at(v, i)), weight += w;
  }
  return static_cast<T>(sum / weight);
}

template <class T>
static int32_t absolute_deviations(const rsgSSTask& task, rsgSSEstimateMask estimates,
                                   rsgSSMethod method, const ThreaderTable* threader) {
  Observations<T> data;
  int64_t n = 0;
  if (const int32_t status = read_enough_observations(task, 1, RSG_SS_NO_X_STORAGE, data, n);
      status != RSG_SS_OK)
    return status;
  const bool wants_median = (estimates & RSG_SS_MEDIAN_ABS_DEVIATION) != 0;
  const bool wants_mean = (estimates & RSG_SS_MEAN_ABS_DEVIATION) != 0;
  const bool fast = (method & RSG_SS_FAST) != 0, known_mean = (method & RSG_SS_KNOWN_MEAN) != 0;
  const auto medians = static_cast<T*>(task.median_abs_deviation);
  const auto means = static_cast<T*>(task.mean_abs_deviation);
  const auto centres = static_cast<const T*>(task.mean);
  if (wants_median && medians == nullptr) return RSG_SS_NO_MEDIAN_ABS_DEVIATION;
  if (wants_median && !fast) return RSG_SS_BAD_METHOD;
  if (wants_mean && means == nullptr) return RSG_SS_NO_MEAN_ABS_DEVIATION;
  if (wants_mean && !fast && !known_mean) return RSG_SS_BAD_METHOD;
  if (wants_mean && known_mean && centres == nullptr) return RSG_SS_NO_MEAN;
  if (!wants_median && !wants_mean) return RSG_SS_OK;

  const int64_t p = data.variables, threads = std::min(offered_threads(*threader), p);
  const Scratch<T> work(wants_median ? threads * n : 0);
  if (!work) return RSG_SS_NO_MEMORY;
  each_item(*threader, p, threads, [&](int64_t v, int64_t thread) {
    if (!is_included(task, v)) return;
    if (wants_median) medians[v] = median_deviation(data, n, v, work.get() + thread * n);
    if (wants_mean) {
      const T centre = known_mean ? centres[v] : mean_of(data, n, v, [](double x) { return x; });
      means[v] = mean_of(data, n, v, [=](T x) { return std::fabs(x - centre); });
    }
  });
  return RSG_SS_OK;
}

}  // namespace ozr

OZR_DEFINE_ESTIMATE(MAD, absolute_deviations)
