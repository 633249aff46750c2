// Integrals of a task's splines between any limits.
#include <atomic>

#include "data_fitting/integrate/integration.h"
#include "frame/scratch.h"
#include "frame/threader.h"

namespace ozr {
namespace {

/// Blocks in an item of the first launch, when there are enough for every thread.
constexpr int64_t item_blocks = 5;

/// From how many pairs on threads are worth their while, by the search of their limits.
int64_t least_parallel_pairs(SearchMethod method) {
  switch (method) {
    case uniform_search:
    case hybrid_search:
      return 256;
    case quasi_uniform_search:
      return 384;
    case peak_search:
      return 512;
    default:
      return 640;
  }
}

/// Block after block. The status is that of the last one, or the first negative one.
template <class T>
int32_t integrate_blocks(const Integration<T>& in, int64_t first, int64_t end, T* rows) {
  std::array<int64_t, 2> sorted_from = {};
  int32_t status = DF_OK;
  for (; first < end && status >= 0; first += block_pairs)
    status = integrate_block(in, first, std::min(block_pairs, end - first), sorted_from, rows);
  return status;
}

template <class T>
int32_t integrate_on_threads(const Integration<T>& in, int64_t n, int64_t threads,
                             const ThreaderTable& threader, T* rows, int64_t rows_each) {
  std::atomic<int32_t> failure = DF_OK;
  const auto launch = [&](int64_t from, int64_t pairs) {
    const int64_t items = (n - from) / pairs;
    each_item(threader, items, std::min(threads, items), [&](int64_t item, int64_t thread) {
      const int64_t first = from + item * pairs;
      const int32_t status = integrate_blocks(in, first, first + pairs, rows + thread * rows_each);
      if (status < 0) failure.store(status, std::memory_order_relaxed);
    });
    return from + items * pairs;
  };
  int64_t done = 0;
  if (threads <= n / (item_blocks * block_pairs)) done = launch(0, item_blocks * block_pairs);
  if (failure < 0 || done == n) return failure;
  done = launch(done, block_pairs);
  return failure < 0 ? failure.load() : integrate_blocks(in, done, n, rows);
}

/// The span between the breakpoints around which, as the data hints say, the limits gather. It pays
/// from four pieces on.
template <class T>
Span<T> span_between(const DFTask1D& task, const T* left_hint, const T* right_hint) {
  if (left_hint == nullptr || right_hint == nullptr || left_hint[1] != 1 || right_hint[1] != 1)
    return {};
  const T low = smaller(left_hint[4], right_hint[4]), high = larger(left_hint[4], right_hint[4]);
  if (!(low >= 0 && high <= static_cast<T>(task.nx) && high - low > 3)) return {};
  const int64_t first = low > 1 ? static_cast<int64_t>(low) : 2;
  const int64_t end = std::min(static_cast<int64_t>(high), task.nx - 2) - 1;
  return end - first > 2 ? Span<T>{first, end} : Span<T>{};
}

template <class T>
void sum_span(const Integration<T>& in, T* sums) {
  const Span<T>& span = in.span;
  with_polynomials<false>(in, [&](auto pieces) {
    const auto sum = [&](int64_t first, int64_t end) {
      return add_integral<Run::plain>(pieces, T(0), pieces.cells.breakpoint(first), first,
                                      pieces.cells.breakpoint(end), end);
    };
    for (int64_t f = 0; f < in.functions; ++f) {
      pieces.choose(f);
      const T inner = sum(span.first, span.end);
      sums[2 * f] = inner;
      sums[2 * f + 1] = sum(span.first - 1, span.first) + sum(span.end, span.end + 1) + inner;
    }
    return DF_OK;
  });
}

template <class T>
int32_t integrate(const DFTask1D* task, int64_t n, const T* llim, int64_t llimhint, const T* rlim,
                  int64_t rlimhint, const T* ldatahint, const T* rdatahint, T* r, int64_t rhint,
                  UserIntegral left, UserIntegral inside, UserIntegral right,
                  DFSearchCallback* search_cb, void* search_params, const ThreaderTable* threader) {
  if (task == nullptr) return DF_NO_TASK;
  const bool all_user = left.callback && inside.callback && right.callback;
  const SplineKind kind = spline_kind(*task);
  if (kind == SplineKind::none || kind == SplineKind::look_up ||
      (kind == SplineKind::outside && !all_user))
    return DF_BAD_S_TYPE;
  const int32_t lmethod = choose_search(*task, llimhint, ldatahint, search_cb);
  if (lmethod < 0) return lmethod;
  const int32_t rmethod = choose_search(*task, rlimhint, rdatahint, search_cb);
  if (rmethod < 0) return rmethod;
  const bool by_function = rhint == DF_BY_FUNCTION || rhint == DF_SEPARATE_ARRAYS;
  if (!by_function && rhint != DF_DEFAULT_LAYOUT && rhint != DF_INTERLEAVED)
    return DF_BAD_INTEGRAL_RHINT;
  int32_t missing = DF_OK;
  if (uses_values(kind))
    missing = missing_values(*task);
  else if (!all_user && task->ny > 0)
    missing = missing_coefficients(*task);
  if (missing < 0) return missing;

  n = std::max<int64_t>(n, 0);
  const int64_t functions = std::max<int64_t>(task->ny, 0);
  const auto limits = [&](const T* limit, int64_t hint, const T* data_hint, int32_t method) {
    return sites_of(*task, static_cast<SearchMethod>(method), n, limit, hint, data_hint, search_cb,
                    search_params);
  };
  Integration<T> in = {.task = *task,
                       .view = TaskView<T>(*task),
                       .kind = kind,
                       .functions = functions,
                       .limits = {limits(llim, llimhint, ldatahint, lmethod),
                                  limits(rlim, rlimhint, rdatahint, rmethod)},
                       .r = r,
                       .pair_stride = by_function ? 1 : functions,
                       .function_stride = by_function ? n : 1,
                       .left = left,
                       .inside = inside,
                       .right = right};

  NearScratch<T, 32> span_sums;
  if (in.has_polynomials() && !in.asks_user()) {
    in.span = span_between(*task, ldatahint, rdatahint);
    if (in.span.end > 0) {
      T* const sums = span_sums.take(2 * functions);
      if (sums == nullptr) return DF_NO_MEMORY;
      sum_span(in, sums);
      in.span.sums = sums;
    }
  }
  const int64_t threads = offered_threads(*threader);
  NearScratch<T, 2048> scratch;
  const int64_t rows_each = in.asks_user() ? (block_pairs + 1) * functions : 0;
  int64_t all_rows;
  if (__builtin_mul_overflow(rows_each, threads, &all_rows)) return DF_NO_MEMORY;
  T* const rows = scratch.take(all_rows);
  if (rows == nullptr) return DF_NO_MEMORY;
  const int64_t least = std::max(least_parallel_pairs(in.limits[0].method),
                                 least_parallel_pairs(in.limits[1].method));
  return threads > 1 && n >= least
             ? integrate_on_threads(in, n, threads, *threader, rows, rows_each)
             : integrate_blocks(in, 0, n, rows);
}

}  // namespace
}  // namespace ozr

#define DEFINE_INTEGRATION(P, T)                                                                   \
  int32_t ozr_df_kernel_##P##DFIntegrate1D(                                                        \
      const DFTask1D* task, int64_t, int64_t nlim, const T* llim, int64_t llimhint, const T* rlim, \
      int64_t rlimhint, const T* ldatahint, const T* rdatahint, T* r, int64_t rhint,               \
      DFIntegrCallback* le, void* le_params, DFIntegrCallback* re, void* re_params,                \
      DFIntegrCallback* i_cb, void* i_params, DFSearchCallback* search_cb, void* search_params,    \
      const ThreaderTable* threading) {                                                            \
    return ozr::integrate(task, nlim, llim, llimhint, rlim, rlimhint, ldatahint, rdatahint, r,     \
                          rhint, {le, le_params}, {i_cb, i_params}, {re, re_params}, search_cb,    \
                          search_params, threading);                                               \
  }
DEFINE_INTEGRATION(d, double)
DEFINE_INTEGRATION(s, float)
