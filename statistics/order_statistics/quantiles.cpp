// Quantiles and order statistics, one variable at a time.
#include <algorithm>

#include "frame/scratch.h"
#include "frame/threader.h"
#include "statistics/order_statistics/quantile.h"
#include "statistics/order_statistics/radix_sort.h"
#include "statistics/task/sample_task.h"

namespace ozr {

/// Together, the threads copy no more than this.
constexpr int64_t work_bytes = 10485760;

/// What a call is asked for.
template <class T>
struct QuantileRequest {
  const T* orders;
  int64_t order_count;
  T* quantiles;
  T* order_statistics;  // null when not asked for
  bool sorted_by_variable;
};

/// The results of one variable, whose place among them it is. `work` has room for n numbers.
template <class T>
static void rank_variable(const QuantileRequest<T>& request, const Observations<T>& data, int64_t n,
                          int64_t variable, int64_t place, T* work) {
  const int64_t m = request.order_count, x_stride = data.observation_stride;
  const T* const x = data.at(variable, 0);
  T* const quantiles = request.quantiles + place * m;

  if (request.order_statistics == nullptr) {
    for (int64_t i = 0; i < n; ++i) work[i] = x[i * x_stride];
    for (int64_t k = 0; k < m; ++k) quantiles[k] = quantile_of(request.orders[k], n, work);
    return;
  }
  const int64_t stride = request.sorted_by_variable ? 1 : data.variables;
  T* const sorted = request.order_statistics + place * (request.sorted_by_variable ? n : 1);
  for (int64_t i = 0; i < n; ++i) sorted[i * stride] = x[i * x_stride];
  if (stride == 1)
    radix_sort(sorted, work, n);
  else
    quick_sort(Strided<T>{sorted, stride}, n);
  for (int64_t k = 0; k < m; ++k)
    quantiles[k] =
        quantile(request.orders[k], n, [&](int64_t rank) { return sorted[rank * stride]; });
}

template <class T>
static int32_t read_orders(const rsgSSTask& task, QuantileRequest<T>& request) {
  if (task.quantiles == nullptr) return RSG_SS_NO_QUANTILES;
  if (task.quantile_orders == nullptr) return RSG_SS_NO_QUANTILE_ORDERS;
  request.orders = static_cast<const T*>(task.quantile_orders);
  request.order_count = count_at(task, task.quantile_order_count);
  request.quantiles = static_cast<T*>(task.quantiles);
  return task.quantile_order_count != nullptr && are_orders(request.orders, request.order_count)
             ? RSG_SS_OK
             : RSG_SS_NO_QUANTILE_ORDER_COUNT;
}

template <class T>
static int32_t quantiles(const rsgSSTask& task, rsgSSEstimateMask estimates, rsgSSMethod method,
                         const ThreaderTable* threader) {
  Observations<T> data;
  int64_t n = 0;
  QuantileRequest<T> request{};
  int32_t status = read_observations(task, data, n);
  if (status == RSG_SS_OK && (estimates & RSG_SS_QUANTILES) != 0)
    status = read_orders(task, request);
  if (status == RSG_SS_OK && (estimates & RSG_SS_ORDER_STATISTICS) != 0) {
    request.order_statistics = static_cast<T*>(task.order_statistics);
    status = request.order_statistics == nullptr
                 ? RSG_SS_NO_ORDER_STATISTICS
                 : read_storage(task, task.order_statistics_storage, request.sorted_by_variable);
  }
  if (status != RSG_SS_OK) return status;
  if ((method & RSG_SS_FAST) == 0) return RSG_SS_BAD_METHOD;

  const int64_t p = data.variables;
  const int64_t room = std::max<int64_t>(1, work_bytes / static_cast<int64_t>(sizeof(T)) / n);
  const int64_t threads = std::min({offered_threads(*threader), p, room});
  const Scratch<T> work(threads * n);
  const Scratch<int64_t> variables(p);
  if (!work || !variables) return RSG_SS_NO_MEMORY;
  int64_t count = 0;
  for (int64_t v = 0; v < p; ++v)
    if (is_included(task, v)) variables[count++] = v;
  each_item(*threader, count, threads, [&](int64_t place, int64_t thread) {
    rank_variable(request, data, n, variables[place], place, work.get() + thread * n);
  });
  return RSG_SS_OK;
}

}  // namespace ozr

OZR_DEFINE_ESTIMATE(Quantiles, quantiles)
