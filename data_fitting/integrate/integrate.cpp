// Integrals of a task's splines between any limits.
#include "data_fitting/integrate/integration.h"
#include "data_fitting/search/one_site.h"

namespace ozr {
namespace {

/// From how many pairs on threads are worth their while, by the search of their limits.
int64_t least_parallel_pairs(DFSearchMethod method) {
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

/// One pair of limits, where nothing but the partition and up to three powers is to be looked at:
/// without a record of the call. False when there is more.
template <class T>
bool integrate_plain_pair(const DFTask1D& task, DFSplineKind kind, T from, T to, T* r) {
  const bool plain = kind == DFSplineKind::linear || kind == DFSplineKind::quadratic ||
                     kind == DFSplineKind::cubic;
  if (!plain || task.xhint == DF_QUASI_UNIFORM || missing_coefficients(task) < 0) return false;
  const TaskView<T> view(task);
  const bool down = !(to >= from);
  const T a = down ? to : from, b = down ? from : to;
  const int64_t pa = piece_of_site(view, a), pb = piece_of_site(view, b);
  with_polynomials<false>(view, kind, [&](auto pieces) {
    for (int64_t f = 0; f < task.ny; ++f) {
      pieces.choose(f);
      const T value = add_integral<plain_run>(pieces, T(0), a, pa, b, pb);
      r[f] = down ? 0 - value : value;
    }
  });
  return true;
}

template <class T>
int32_t integrate(const DFTask1D* task, int64_t n, const T* llim, int64_t llimhint, const T* rlim,
                  int64_t rlimhint, const T* ldatahint, const T* rdatahint, T* r, int64_t rhint,
                  const CallersSplines<DFIntegrCallback>& user, DFSearchCallback* search_cb,
                  void* search_params, const ThreaderTable* threader) {
  if (task == nullptr) return DF_NO_TASK;
  const DFSplineKind kind = spline_kind(*task);
  if (kind == DFSplineKind::none || kind == DFSplineKind::look_up ||
      (kind == DFSplineKind::outside && !user.all()))
    return DF_BAD_S_TYPE;
  if (n == 1 && is_layout(rhint) && ((llimhint | rlimhint) & DF_UNIFORM_SITES) == 0 &&
      ldatahint == nullptr && rdatahint == nullptr && !user.any() && search_cb == nullptr &&
      integrate_plain_pair(*task, kind, *llim, *rlim, r))
    return DF_OK;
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
  Span<T> span;
  if (has_polynomials(kind) && !user.any() &&
      !span.prepare(view, kind, functions, ldatahint, rdatahint))
    return DF_NO_MEMORY;
  const Integration<T> in = {.task = view,
                             .kind = kind,
                             .functions = functions,
                             .limits = {Sites<T>(n, llim, (llimhint & DF_UNIFORM_SITES) != 0),
                                        Sites<T>(n, rlim, (rlimhint & DF_UNIFORM_SITES) != 0)},
                             .searches = {*lsearch, *rsearch},
                             .r = r,
                             .pair_stride = by_function ? 1 : functions,
                             .function_stride = by_function ? n : 1,
                             .user = user,
                             .span = span};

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
