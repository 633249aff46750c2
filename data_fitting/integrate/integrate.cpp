// Integrals of a task's splines between any limits.
#include <cmath>

#include "data_fitting/integrate/integration.h"
#include "data_fitting/search/one_site.h"

namespace ozr {
namespace {

/// From how many pairs on threads are worth their while, by the search of their limits.
int64_t least_parallel_pairs(DFSearchMethod method) {
  // The two limits of a pair may be searched in different ways, and integrate_pairs takes the
  // larger of their two numbers. Uniform left limits with a peak search on the right thus go to
  // threads from 512 pairs on.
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

/// How often the pairs of limits cover the partition, by a sample of them.
template <class T>
T coverage(const TaskView<T>& task, int64_t n, const std::array<Sites<T>, 2>& limits) {
  const T first = task.x[0], last = task.last_breakpoint();
  // Limits beyond the ends are moved onto them, so what lies outside the partition adds no length.
  const auto inside = [=](T limit) { return larger(first, smaller(last, limit)); };
  // The sample is spread evenly over the pairs: 100 of them give a stride of 3 and the pairs 0, 3,
  // up to 93. The number of pairs must be positive, since the sample's size is a divisor below.
  const int64_t sample = std::min<int64_t>(n, 32);
  T length = 0;
  for (int64_t i = 0; i < sample; ++i) {
    const int64_t pair = n / sample * i;
    length += std::fabs(inside(limits[1][pair]) - inside(limits[0][pair]));
  }
  // The sampled length is scaled up to all pairs. If 1000 pairs each span half the partition, 32
  // samples add up to 16 partitions, and 16 * 1000 / 32 gives a coverage of 500.
  return length / (last - first) * (static_cast<T>(n) / static_cast<T>(sample));
}

/// One pair of limits, where nothing but the partition and up to three powers is to be looked at:
/// without a record of the call. False when there is more.
template <class T>
[[gnu::flatten]] bool integrate_plain_pair(const DFTask1D& task, T from, T to, T* r) {
  const DFSplineKind kind = spline_kind(task);
  // Whatever is refused here is refused before r is written, so the caller can start over with
  // integrate_pairs.
  if (!has_short_polynomials(kind) || task.xhint == DF_QUASI_UNIFORM ||
      missing_coefficients(task) < 0)
    return false;
  const TaskView<T> view(task);
  // The integral is taken upwards and its sign turned afterwards. Written as a negation, the test
  // also counts a pair with a NaN as downward.
  const bool down = !(to >= from);
  const T a = down ? to : from, b = down ? from : to;
  const int64_t pa = piece_of_site(view, a);
  // As b is not below a, a comparison with the end of a's piece can spare the second search. A
  // uniform partition stores just its two ends in x, so x[pa + 1] may not be read there.
  const int64_t pb = !view.uniform && b < view.x[pa + 1] ? pa : piece_of_site(view, b);
  with_polynomials<false>(view, kind, [&](auto pieces) {
    for (int64_t f = 0; f < task.ny; ++f) {
      pieces.choose(f);
      const T value = add_integral<plain_run>(pieces, T(0), a, pa, b, pb);
      // Subtracting from zero, unlike a minus sign, keeps a zero integral from becoming -0.
      r[f] = down ? 0 - value : value;
    }
  });
  return true;
}

/// The pairs of a call and the threads that they go to.
struct PairShares {
  // Refers to the table that integrate_pairs holds, which must outlive the shares.
  const ThreaderTable& threader;
  int64_t threads, pairs;
  bool few;  // so that this thread takes them all

  /// Calls work(pieces, first, end, thread) for all pairs. Pieces remember their function: each
  /// share has its own.
  template <class Pieces, class Work>
  int32_t run(Pieces& pieces, const Work& work) const {
    if (few) return work(pieces, 0, pairs, 0);
    // The last argument makes the large items of five blocks depend on there being at least one
    // for each thread. With 8 threads they are used from 40 * block_pairs pairs on.
    return share_blocks(threader, threads, pairs, block_pairs, threads,
                        [&](int64_t first, int64_t end, int64_t thread) {
                          auto own = pieces;
                          return work(own, first, end, thread);
                        });
  }
};

/// By the task's spline alone.
template <class T>
int32_t integrate_spline(const Integration<T>& in, DFSplineKind kind, const Span<T>& span,
                         const PairShares& shares) {
  const int64_t n = shares.pairs;
  return with_pieces<false>(in.task, kind, [&]<class Pieces>(Pieces&& pieces) {
    WholePieces<Pieces> wholes;
    // One thread takes them. That pays where every thread would have taken each of them twice, or
    // eight times where powers are summed one by one all the same. Small calls don't ask.
    const int64_t least_coverage = (Pieces::ordering.power_by_power ? 8 : 2) * shares.threads;
    // The cheap tests come first, because coverage reads limits. They also keep an empty call away
    // from it. The whole pieces must be taken before the shares start, as these get the same
    // object by reference.
    if ((n >= 32 || (n > 0 && in.task.nx >= 128)) && !uses_values(kind) && span.empty() &&
        coverage(in.task, n, in.limits) > static_cast<T>(least_coverage))
      wholes.take(pieces, in.functions);
    return shares.run(pieces, [&](Pieces& own, int64_t first, int64_t end, int64_t) {
      return each_block(in, first, end, [&](const PairBlock<T>& block, int32_t status) {
        integrate_pieces(in, block, own, wholes, span);
        return in.functions > 0 ? DF_OK : status;
      });
    });
  });
}

/// With integrals of the caller's for some parts.
template <class T>
int32_t integrate_with_callbacks(const Integration<T>& in, DFSplineKind kind,
                                 const CallersSplines<DFIntegrCallback>& user,
                                 const PairShares& shares) {
  NearScratch<T, 2048> scratch;
  // Every thread has a stretch of its own in one common block, found by its number. With 3
  // functions, thread 2 begins at 2 * (block_pairs + 1) * 3.
  const int64_t rows_each = (block_pairs + 1) * in.functions;
  int64_t all_rows;
  // A product that overflows would ask for too small a block, into which the threads would then
  // write past its end. It is answered like a failed allocation.
  if (__builtin_mul_overflow(rows_each, shares.threads, &all_rows)) return DF_NO_MEMORY;
  T* const rows = scratch.take(all_rows);
  if (rows == nullptr) return DF_NO_MEMORY;
  return with_pieces<true>(in.task, kind, [&]<class Pieces>(Pieces&& pieces) {
    return shares.run(pieces, [&](Pieces& own, int64_t first, int64_t end, int64_t thread) {
      return each_block(in, first, end, [&](const PairBlock<T>& block, int32_t) {
        return integrate_parts(in, block, own, user, rows + thread * rows_each);
      });
    });
  });
}

// The general path. The checks run in a fixed order and the first that fails gives the status,
// even when there are no pairs. Then the limits, their searches and the layout of r are gathered
// in one Integration, which goes to the task's own spline or, with at least one callback, to the
// mixed way.
template <class T>
int32_t integrate_pairs(const DFTask1D* task, int64_t n, const T* llim, int64_t llimhint,
                        const T* rlim, int64_t rlimhint, const T* ldatahint, const T* rdatahint,
                        T* r, int64_t rhint, const CallersSplines<DFIntegrCallback>& user,
                        DFSearchCallback* search_cb, void* search_params,
                        const ThreaderTable* threader) {
  if (task == nullptr) return DF_NO_TASK;
  const DFSplineKind kind = spline_kind(*task);
  // A spline that comes wholly from the caller needs all three callbacks, since no part can fall
  // back on the task.
  if (kind == DFSplineKind::none || kind == DFSplineKind::look_up ||
      (kind == DFSplineKind::outside && !user.all()))
    return DF_BAD_S_TYPE;
  const TaskView<T> view(*task);
  const auto lsearch = evaluation_search(view, llimhint, ldatahint, search_cb, search_params);
  const auto rsearch = evaluation_search(view, rlimhint, rdatahint, search_cb, search_params);
  if (!lsearch || !rsearch) return DF_BAD_DATA_HINT;
  if (!is_layout(rhint)) return DF_BAD_INTEGRAL_RHINT;
  // Step functions are integrated from the values, which are asked for even if callbacks cover
  // every part. Polynomials need coefficients unless callbacks replace them everywhere or there is
  // no function.
  const bool needs_coefficients = !uses_values(kind) && !user.all() && task->ny > 0;
  const int32_t missing = uses_values(kind)    ? missing_values(*task)
                          : needs_coefficients ? missing_coefficients(*task)
                                               : DF_OK;
  if (missing < 0) return missing;

  n = std::max<int64_t>(n, 0);
  const int64_t functions = std::max<int64_t>(task->ny, 0);
  // Integral p of function f goes to r[f * n + p] by function, otherwise to r[p * functions + f].
  // For 4 pairs and 3 functions, pair 2 of function 1 is element 6 or 7.
  const bool by_function = rhint == DF_BY_FUNCTION || rhint == DF_SEPARATE_ARRAYS;
  Span<T> span;
  // With a callback the span stays unprepared, as integrate_with_callbacks doesn't take one.
  if (has_polynomials(kind) && !user.any() &&
      !span.prepare(view, kind, functions, ldatahint, rdatahint))
    return DF_NO_MEMORY;
  // Holds pointers to the two searches above, so it is valid no longer than this call.
  const Integration<T> in = {.task = view,
                             .functions = functions,
                             .limits = {Sites<T>(n, llim, (llimhint & DF_UNIFORM_SITES) != 0),
                                        Sites<T>(n, rlim, (rlimhint & DF_UNIFORM_SITES) != 0)},
                             .searches = {&*lsearch, &*rsearch},
                             .r = r,
                             .pair_stride = by_function ? 1 : functions,
                             .function_stride = by_function ? n : 1};

  const ThreaderTable table = completed(threader);
  const int64_t threads = offered_threads(table);
  const int64_t least =
      std::max(least_parallel_pairs(lsearch->method), least_parallel_pairs(rsearch->method));
  const PairShares shares = {table, threads, n, threads == 1 || n < least};
  return user.any() ? integrate_with_callbacks(in, kind, user, shares)
                    : integrate_spline(in, kind, span, shares);
}

// Tries the short way for a single pair and falls back on integrate_pairs, which also finds the
// status for faulty arguments. The integration is the last operand, so the limits are read only
// after the other tests have passed. Both layouts of r coincide for one pair: function f goes to
// r[f].
template <class T>
int32_t integrate(const DFTask1D* task, int64_t n, const T* llim, int64_t llimhint, const T* rlim,
                  int64_t rlimhint, const T* ldatahint, const T* rdatahint, T* r, int64_t rhint,
                  const CallersSplines<DFIntegrCallback>& user, DFSearchCallback* search_cb,
                  void* search_params, const ThreaderTable* threader) {
  if (n == 1 && task != nullptr && is_layout(rhint) &&
      ((llimhint | rlimhint) & DF_UNIFORM_SITES) == 0 && ldatahint == nullptr &&
      rdatahint == nullptr && !user.any() && search_cb == nullptr &&
      integrate_plain_pair(*task, *llim, *rlim, r))
    return DF_OK;
  return integrate_pairs(task, n, llim, llimhint, rlim, rlimhint, ldatahint, rdatahint, r, rhint,
                         user, search_cb, search_params, threader);
}

}  // namespace
}  // namespace ozr

// The callbacks arrive as left, right, inside but are stored as left, inside, right, the order of
// CallersSplines::Side. Swapping them would compile without complaint, as their types are the
// same.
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
// The letter becomes part of the name: this one defines ozr_df_kernel_dDFIntegrate1D.
DEFINE_INTEGRATION(d, double)
DEFINE_INTEGRATION(s, float)
