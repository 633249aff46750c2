// Quantiles and order statistics, one variable at a time.
#include <algorithm>

#include "frame/scratch.h"
#include "frame/threader.h"
#include "statistics/order_statistics/quantile.h"
#include "statistics/order_statistics/radix_sort.h"
#include "statistics/task/task_view.h"

namespace ozr {

/// Together, the threads copy no more than this.
constexpr int64_t work_bytes = 10485760;

template <class T>
struct QuantileTask {
  Observations<T> data;
  int64_t n;
  const T* orders;
  int64_t order_count;
  T* quantiles;
  T* order_statistics;  // null when not asked for
  bool sorted_by_variable;
  const int64_t* variables;  // of each item
  T* work;                   // n numbers for each thread
};

template <class T>
static void rank_variable(const QuantileTask<T>& task, int64_t item, int64_t thread) {
  const int64_t n = task.n, m = task.order_count;
  T* const work = task.work + thread * n;
  T* const quantiles = task.quantiles + item * m;
  const T* const x = task.data.at(task.variables[item], 0);
  const int64_t x_stride = task.data.observation_stride;

  if (task.order_statistics == nullptr) {
    for (int64_t i = 0; i < n; ++i) work[i] = x[i * x_stride];
    for (int64_t k = 0; k < m; ++k) quantiles[k] = quantile_of(task.orders[k], n, work);
    return;
  }
  const int64_t stride = task.sorted_by_variable ? 1 : task.data.variables;
  T* const sorted = task.order_statistics + item * (task.sorted_by_variable ? n : 1);
  for (int64_t i = 0; i < n; ++i) sorted[i * stride] = x[i * x_stride];
  if (stride == 1)
    radix_sort(sorted, work, n);
  else
    quick_sort(Strided<T>{sorted, stride}, n);
  for (int64_t k = 0; k < m; ++k)
    quantiles[k] = quantile(task.orders[k], n, [&](int64_t rank) { return sorted[rank * stride]; });
}

template <class T>
static int32_t read_orders(const rsgSSTask& task, QuantileTask<T>& quantile_task) {
  if (task.quantiles == nullptr) return RSG_SS_NO_QUANTILES;
  if (task.quantile_orders == nullptr) return RSG_SS_NO_QUANTILE_ORDERS;
  if (task.quantile_order_count == nullptr) return RSG_SS_NO_QUANTILE_ORDER_COUNT;
  const int64_t count = integer_at(task, task.quantile_order_count);
  const auto orders = static_cast<const T*>(task.quantile_orders);
  const auto is_order = [](T q) { return q >= 0 && q <= 1; };
  if (count < 0 || !std::all_of(orders, orders + count, is_order))
    return RSG_SS_NO_QUANTILE_ORDER_COUNT;
  quantile_task.orders = orders, quantile_task.order_count = count;
  quantile_task.quantiles = static_cast<T*>(task.quantiles);
  return RSG_SS_OK;
}

template <class T>
static int32_t quantiles(const rsgSSTask& task, rsgSSEstimateMask estimates, rsgSSMethod method,
                         const ThreaderTable* threader) {
  QuantileTask<T> work{};
  const int64_t& n = work.n;
  int32_t status = read_observations(task, work.data, work.n);
  if (status == RSG_SS_OK && (estimates & RSG_SS_QUANTILES) != 0) status = read_orders(task, work);
  if (status == RSG_SS_OK && (estimates & RSG_SS_ORDER_STATISTICS) != 0) {
    work.order_statistics = static_cast<T*>(task.order_statistics);
    status = work.order_statistics == nullptr
                 ? RSG_SS_NO_ORDER_STATISTICS
                 : read_storage(task, task.order_statistics_storage, work.sorted_by_variable);
  }
  if (status != RSG_SS_OK) return status;
  if ((method & RSG_SS_FAST) == 0) return RSG_SS_BAD_METHOD;

  const int64_t p = work.data.variables;
  const int64_t room = std::max<int64_t>(1, work_bytes / static_cast<int64_t>(sizeof(T)) / n);
  const int64_t threads = std::min({offered_threads(*threader), p, room});
  const Scratch<T> copies(threads * n);
  const Scratch<int64_t> variables(p);
  if (!copies || !variables) return RSG_SS_NO_MEMORY;
  int64_t items = 0;
  for (int64_t v = 0; v < p; ++v)
    if (is_included(task, v)) variables[items++] = v;
  work.variables = variables.get(), work.work = copies.get();
  each_item(*threader, items, threads,
            [&](int64_t item, int64_t thread) { rank_variable(work, item, thread); });
  return RSG_SS_OK;
}

}  // namespace ozr

OZR_DEFINE_ESTIMATE(Quantiles, quantiles)
