// Integrals of a task's splines between any limits.
#include "data_fitting/integrate/integration.h"
#include "frame/scratch.h"

namespace ozr {
namespace {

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
                  const CallersSplines<DFIntegrCallback>& user, DFSearchCallback* search_cb,
                  void* search_params, const ThreaderTable* threader) {
  if (task == nullptr) return DF_NO_TASK;
  const SplineKind kind = spline_kind(*task);
  if (kind == SplineKind::none || kind == SplineKind::look_up ||
      (kind == SplineKind::outside && !user.all()))
    return DF_BAD_S_TYPE;
  const TaskView<T> view(*task);
  const auto lsearch = evaluation_search(view, llimhint, ldatahint, search_cb, search_params);
  const auto rsearch = evaluation_search(view, rlimhint, rdatahint, search_cb, search_params);
  if (!lsearch || !rsearch) return DF_BAD_DATA_HINT;
  if (!is_layout(rhint)) return DF_BAD_INTEGRAL_RHINT;
  const bool needs_coefficients = !uses_values(kind) && !user.all() && task->ny > 0;
  const int32_t missing = uses_values(kind)    ? missing_values(*task)
                          : needs_coefficients ? missing_coefficients(*task)
                                               : DF_OK;
  if (missing < 0) return missing;

  n = std::max<int64_t>(n, 0);
  const int64_t functions = std::max<int64_t>(task->ny, 0);
  const bool by_function = rhint == DF_BY_FUNCTION || rhint == DF_SEPARATE_ARRAYS;
  Integration<T> in = {.task = view,
                       .kind = kind,
                       .functions = functions,
                       .limits = {Sites<T>(n, llim, (llimhint & DF_UNIFORM_SITES) != 0),
                                  Sites<T>(n, rlim, (rlimhint & DF_UNIFORM_SITES) != 0)},
                       .searches = {*lsearch, *rsearch},
                       .r = r,
                       .pair_stride = by_function ? 1 : functions,
                       .function_stride = by_function ? n : 1,
                       .user = user};

  NearScratch<T, 32> span_sums;
  if (in.has_polynomials() && !user.any()) {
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
  const int64_t rows_each = user.any() ? (block_pairs + 1) * functions : 0;
  int64_t all_rows;
  if (__builtin_mul_overflow(rows_each, threads, &all_rows)) return DF_NO_MEMORY;
  T* const rows = scratch.take(all_rows);
  if (rows == nullptr) return DF_NO_MEMORY;
  const auto work = [&](int64_t first, int64_t end, int64_t thread) {
    return integrate_blocks(in, first, end, rows + thread * rows_each);
  };
  const int64_t least =
      std::max(least_parallel_pairs(lsearch->method), least_parallel_pairs(rsearch->method));
  return threads > 1 && n >= least ? share_blocks(*threader, threads, n, block_pairs, threads, work)
                                   : work(0, n, 0);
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
                          rhint, {{{{le, le_params}, {i_cb, i_params}, {re, re_params}}}},         \
                          search_cb, search_params, threading);                                    \
  }
DEFINE_INTEGRATION(d, double)
DEFINE_INTEGRATION(s, float)
