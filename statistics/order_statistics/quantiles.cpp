// Quantiles and order statistics, one variable at a time.
#include <algorithm>

#include "frame/scratch.h"
#include "frame/threader.h"
#include "statistics/order_statistics/quantile.h"
#include "statistics/order_statistics/radix_sort.h"
#include "statistics/task/sample_task.h"

namespace ozr {

/// The work areas of all threads take no more than this, unless one thread alone needs more.
constexpr int64_t work_bytes = 10485760;

/// What a call is asked for.
template <class T>
struct QuantileRequest {
  // Stays empty unless quantiles are asked for, so the loop over the orders then does nothing. The
  // ranks are filled in once n is known.
  QuantileOrders<T> orders;
  T* quantiles;
  T* order_statistics;  // null when not asked for
  // If true, the n sorted numbers of a variable stand side by side. If false, neighbours in rank
  // are as many places apart as there are variables.
  bool sorted_by_variable;
};

/// The results of one variable, whose place among them it is.
template <class T>
static void rank_variable(const QuantileRequest<T>& request, const Observations<T>& data, int64_t n,
                          int64_t variable, int64_t place, T* work) {
  const QuantileOrders<T>& orders = request.orders;
  T* const quantiles = request.quantiles + place * orders.count;
  // Without order statistics nothing has to be sorted in full: the quantiles are taken from the
  // observations as they lie, with the work area for scratch.
  if (request.order_statistics == nullptr)
    return with_numbers(data.at(variable, 0), data.observation_stride,
                        [=](auto values) { take_quantiles(orders, n, values, work, quantiles); });
  // Where the sorted numbers stand together, they are sorted there.
  const bool in_place = request.sorted_by_variable;
  // Otherwise the work area has two halves: the first is the temporary of the sort, the second
  // holds the numbers.
  T* const numbers = in_place ? request.order_statistics + place * n : work + n;
  // A function, because sort_like_quick_sort may need the numbers a second time, when it discards
  // its first result.
  const auto read = [&] {
    for (int64_t i = 0; i < n; ++i) numbers[i] = *data.at(variable, i);
  };
  if (in_place)
    read(), radix_sort(numbers, work, n);
  else
    sort_like_quick_sort(numbers, work, n, read);
  for (int64_t i = 0; !in_place && i < n; ++i)
    request.order_statistics[place + i * data.variables] = numbers[i];
  for (int64_t k = 0; k < orders.count; ++k)
    quantiles[k] = quantile(orders.orders[k], n, [=](int64_t rank) { return numbers[rank]; });
}

template <class T>
static int32_t read_orders(const rsgSSTask& task, QuantileRequest<T>& request) {
  if (task.quantiles == nullptr) return RSG_SS_NO_QUANTILES;
  if (task.quantile_orders == nullptr) return RSG_SS_NO_QUANTILE_ORDERS;
  request.orders = {static_cast<const T*>(task.quantile_orders),
                    count_at(task, task.quantile_order_count)};
  request.quantiles = static_cast<T*>(task.quantiles);
  // A missing count and orders that fail the test give the same status.
  return task.quantile_order_count != nullptr &&
                 are_orders(request.orders.orders, request.orders.count)
             ? RSG_SS_OK
             : RSG_SS_NO_QUANTILE_ORDER_COUNT;
}

// Reads and checks all arguments first, and the first failure decides the status. Results are
// written only once all memory is there.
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
  IncludedVariables included;
  NearScratch<T, 256> work;
  NearScratch<int64_t, 64> ranks;
  // Must agree with how rank_variable divides its work area.
  const int64_t work_size = request.order_statistics == nullptr ? selection_room<T>(n)
                            : request.sorted_by_variable        ? n
                                                                : 2 * n;
  // For 100000 doubles that need two halves, 1310720 / 200000 gives at most 6 threads. Where one
  // area exceeds the limit this is 0, and the next line still grants one thread.
  const int64_t most = work_bytes / static_cast<int64_t>(sizeof(T)) / work_size;
  const int64_t threads = std::min({offered_threads(*threader), p, std::max<int64_t>(1, most)});
  T* const work_areas = work.take(threads * work_size);
  int64_t* const all_ranks = ranks.take(2 * request.orders.count);
  if (work_areas == nullptr || all_ranks == nullptr || !included.read(task, p))
    return RSG_SS_NO_MEMORY;
  // The ranks depend only on the orders and n, so they are computed once and all threads share
  // them.
  take_ranks(request.orders.orders, request.orders.count, n, all_ranks);
  request.orders.ranks = all_ranks;
  // Each thread keeps to its own work area, and each place to its own part of the results, so that
  // no locks are needed.
  each_item(*threader, included.count(), threads, [&](int64_t place, int64_t thread) {
    rank_variable(request, data, n, included[place], place, work_areas + thread * work_size);
  });
  return RSG_SS_OK;
}

}  // namespace ozr

OZR_DEFINE_ESTIMATE(Quantiles, quantiles)
