// The median and the mean of the distances |x - c| of every variable from its centre.
#include <algorithm>
#include <cmath>

#include "frame/scratch.h"
#include "frame/threader.h"
#include "numeric/loops.h"
#include "statistics/order_statistics/quantile.h"
#include "statistics/task/sample_task.h"

namespace ozr {

/// The mean of what `value` makes of each observation of a variable.
template <class T, class Value>
static T mean_of(const Observations<T>& data, int64_t n, int64_t v, Value value) {
  // Both sums run in double even for float data, and only the quotient is narrowed. Without
  // weights each observation counts as 1; values 1 and 4 with weights 3 and 1 give 7 / 4 = 1.75.
  double sum = 0, weight = 0;
  for (int64_t i = 0; i < n; ++i) {
    const double w = data.weights == nullptr ? 1 : data.weights[i];
    sum += w * value(*data.at(v, i)), weight += w;
  }
  return static_cast<T>(sum / weight);
}

// Selects the median separately for each variable. The weights of the observations do not enter
// here, unlike in mean_of.
template <class T>
static int32_t median_deviations(const rsgSSTask& task, const Observations<T>& data, int64_t n,
                                 const ThreaderTable& threader) {
  // A variable is the unit of work, so more threads than variables would only enlarge the scratch
  // memory.
  const int64_t p = data.variables, threads = std::min(offered_threads(threader), p);
  const int64_t work_size = selection_room<T>(n);
  // One block is taken before the loop and cut into a slice per thread, so that selections running
  // at once don't overwrite each other.
  const Scratch<T> work(threads * work_size);
  if (!work) return RSG_SS_NO_MEMORY;
  const auto medians = static_cast<T*>(task.median_abs_deviation);
  each_item(threader, p, threads, [&](int64_t v, int64_t thread) {
    // Results stay at the variable's own index, and the entry of an excluded variable is left
    // untouched.
    if (!is_included(task, v)) return;
    medians[v] = with_numbers(data.at(v, 0), data.observation_stride, [&](auto values) {
      return median_spread(n, values, work.get() + thread * work_size).deviation;
    });
  });
  return RSG_SS_OK;
}

/// The centres are given, or the means, for which null stands.
template <class T>
static void mean_deviations(const rsgSSTask& task, const Observations<T>& data, int64_t n,
                            const T* centres, const ThreaderTable& threader) {
  const int64_t p = data.variables, threads = std::min(offered_threads(threader), p);
  const auto means = static_cast<T*>(task.mean_abs_deviation);
  each_item(threader, p, threads, [&](int64_t v, int64_t) {
    if (!is_included(task, v)) return;
    // Without given centres this takes a first pass over the variable, under the same weights as
    // the second. Unweighted values 1, 2, 6 have centre 3, distances 2, 1, 3 and the result 2.
    const T centre =
        centres != nullptr ? centres[v] : mean_of(data, n, v, [](double x) { return x; });
    means[v] = mean_of(data, n, v, [=](T x) { return std::fabs(x - centre); });
  });
}

/// What is wrong with the request for medians doesn't keep the means from being computed.
template <class T>
static int32_t absolute_deviations(const rsgSSTask& task, rsgSSEstimateMask estimates,
                                   rsgSSMethod method, const ThreaderTable* threader) {
  Observations<T> data;
  int64_t n = 0;
  int32_t status = read_enough_observations(task, 1, RSG_SS_NO_X_STORAGE, data, n);
  if (status != RSG_SS_OK) return status;
  const bool fast = (method & RSG_SS_FAST) != 0, known_mean = (method & RSG_SS_KNOWN_MEAN) != 0;
  if ((estimates & RSG_SS_MEDIAN_ABS_DEVIATION) != 0) {
    if (task.median_abs_deviation == nullptr) return RSG_SS_NO_MEDIAN_ABS_DEVIATION;
    // The status is kept rather than returned, so that the means below still run; it is handed
    // back at the end.
    status = fast ? median_deviations(task, data, n, *threader) : RSG_SS_BAD_METHOD;
  }
  if ((estimates & RSG_SS_MEAN_ABS_DEVIATION) != 0) {
    if (task.mean_abs_deviation == nullptr) return RSG_SS_NO_MEAN_ABS_DEVIATION;
    // Either method will do for the means. With both bits set, the caller's means are the centres.
    if (!fast && !known_mean) return RSG_SS_BAD_METHOD;
    if (known_mean && task.mean == nullptr) return RSG_SS_NO_MEAN;
    mean_deviations(task, data, n, known_mean ? static_cast<const T*>(task.mean) : nullptr,
                    *threader);
  }
  return status;
}

}  // namespace ozr

// The exported functions pass the address of a completed table, which is why absolute_deviations
// dereferences the threader without a check.
OZR_DEFINE_ESTIMATE(MAD, absolute_deviations)
