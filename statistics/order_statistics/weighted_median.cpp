// Quantiles of weighted observations, one order for all variables: the weighted median where the
// order is 0.5.
//
// W is the total weight and t = q W the target. Among the n sorted observations, x is the first up
// to which the weight c reaches t, b = c - w the weight before it, and y the last before it that
// has weight. The quantile is
//   (x + z) / 2                  where c = t and n is even, z being the next that has weight;
//   x                            where c = t and n is odd, where nothing stands before x, and where
//                                n is odd and x parts the weight of the others: b = q (W - w);
//   y + (t - b)/(c - b) (x - y)  elsewhere.
// The sums are doubles: those of floats would stop to grow at 2^24 observations.
#include "frame/scratch.h"
#include "statistics/order_statistics/radix_sort.h"
#include "statistics/task/sample_task.h"

namespace ozr {

/// The quantile of sorted observations.
template <class T>
static T weighted_quantile(const WeightedValue<T>* sorted, int64_t n, T order, double W) {
  const double t = order * W;
  const bool odd = n % 2 != 0;
  double c = 0;
  int64_t i = 0;
  for (; i < n; ++i) {
    c += sorted[i].weight;
    if (c >= t) break;
  }
  if (i == n) return sorted[n - 1].value;

  const T x = sorted[i].value;
  if (c == t) {
    if (odd || i == n - 1) return x;
    int64_t k = i + 1;
    while (k < n - 1 && !(sorted[k].weight > 0)) ++k;
    return (x + sorted[k].value) * T{0.5};
  }
  const double b = c - sorted[i].weight;
  if (b <= 0 || (odd && b == (W - sorted[i].weight) * order)) return x;
  int64_t k = i - 1;
  while (k > 0 && !(sorted[k].weight > 0)) --k;
  const T y = sorted[k].value;
  return y + static_cast<T>((t - b) / (c - b)) * (x - y);
}

template <class T>
static int32_t weighted_median(const rsgSSTask& task, rsgSSEstimateMask, rsgSSMethod,
                               const ThreaderTable*) {
  Observations<T> data{};
  int64_t n = 0;
  const int32_t status = read_observations_in_any_storage(task, data, n);
  if (status != RSG_SS_OK) return status;
  if (data.weights == nullptr) return RSG_SS_NO_WEIGHTS;
  if (task.quantile_orders == nullptr) return RSG_SS_NO_QUANTILE_ORDERS;
  if (task.quantiles == nullptr) return RSG_SS_NO_QUANTILES;

  const Scratch<WeightedValue<T>> memory(2 * n);
  if (!memory) return RSG_SS_NO_MEMORY;
  double W = 0;
  for (int64_t i = 0; i < n; ++i) W += data.weights[i];
  const T order = *static_cast<const T*>(task.quantile_orders);
  for (int64_t v = 0; v < data.variables; ++v) {
    WeightedValue<T>* const sorted = memory.get();
    sort_like_quick_sort(sorted, sorted + n, n, [&] {
      for (int64_t i = 0; i < n; ++i) sorted[i] = {*data.at(v, i), data.weights[i]};
    });
    static_cast<T*>(task.quantiles)[v] = weighted_quantile(sorted, n, order, W);
  }
  return RSG_SS_OK;
}

}  // namespace ozr

OZR_DEFINE_ESTIMATE(WMedian, weighted_median)
