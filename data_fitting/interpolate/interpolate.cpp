// Values and derivatives of a task's splines at any sites.
#include <atomic>

#include "data_fitting/interpolate/interpolation.h"
#include "data_fitting/task_search/search_methods.h"
#include "frame/threader.h"

namespace ozr {
namespace {

/// Sites of one parallel item, and how many make threads worth their while.
constexpr int64_t item_sites = 5 * block_sites, least_parallel_sites = 513;

/// The status is that of the last block, or the first negative one.
template <class T>
int32_t interpolate_blocks(const Interpolation<T>& in, int64_t first, int64_t end) {
  int64_t sorted_from = 0;
  int32_t status = DF_OK;
  for (; first < end && status >= 0; first += block_sites)
    status = interpolate_block(in, first, std::min(block_sites, end - first), sorted_from);
  return status;
}

template <class T>
int32_t interpolate_on_threads(const Interpolation<T>& in, int64_t n, int64_t threads,
                               const ThreaderTable& threader) {
  std::atomic<int32_t> failure = DF_OK;
  const auto launch = [&](int64_t from, int64_t sites, int64_t items) {
    threads = std::min(threads, items);
    each_item(threader, items, threads, [&](int64_t item, int64_t) {
      const int64_t first = from + item * sites;
      const int32_t status = interpolate_blocks(in, first, first + sites);
      if (status < 0) failure.store(status, std::memory_order_relaxed);
    });
    return from + items * sites;
  };
  int64_t done = launch(0, item_sites, n / item_sites);
  if (failure < 0 || done == n) return failure;
  done = launch(done, block_sites, (n - done) / block_sites);
  return failure < 0 ? failure.load() : interpolate_blocks(in, done, n);
}

/// One site of one function with up to three powers: nothing is allocated, and no thread asked for.
template <class T, int terms>
int32_t interpolate_site(const Interpolation<T>& in, const void* dorder, int64_t ndorder) {
  const T s = in.sites.given[0];
  const int64_t nx = in.view.nx;
  const int side = s < in.view.x[0] ? 0 : s >= in.last ? 2 : 1;
  int64_t cell = side == 0 ? 0 : nx, sorted_from = 0;
  if (side == 1 && in.sites.method == quasi_uniform_search) {
    // Unlike a run of sites, one on the guessed breakpoint belongs to the cell left of it.
    const int64_t guess = index_within((s - in.view.x[0]) * in.sites.search.parameter, nx - 1);
    cell = correct_cell(nx, in.view.x, guess, s);
  } else if (side == 1) {
    find_cells(in.sites, 1, &s, sorted_from, &cell);
  }
  const int64_t piece = std::clamp<int64_t>(cell - 1, 0, nx - 2);
  if (const auto& [callback, params] = in.user[side]; callback != nullptr) {
    const int64_t one = 1;
    return callback(&one, &piece, &s, in.results.r, params);
  }
  const T* const c = in.view.coefficients(0) + piece * terms;
  const T t = s - in.breakpoint(piece);
  const auto wanted = [&](int64_t k) {
    return k < ndorder && ((in.task.flags & 1) != 0 ? static_cast<const int64_t*>(dorder)[k] == 1
                                                    : static_cast<const int32_t*>(dorder)[k] == 1);
  };
  T* r = in.results.r;
  for (int64_t k = 0; k < 4; ++k)
    if (wanted(k)) with_order(k, [&](auto order) { *r++ = derivative<terms, order, true>(t, c); });
  if (r == in.results.r) *r = derivative<terms, 0, true>(t, c);
  return DF_OK;
}

template <class T>
int32_t interpolate(const DFTask1D* task, int64_t type, int64_t n, const T* site, int64_t sitehint,
                    int64_t ndorder, const void* dorder, const T* datahint, T* r, int64_t rhint,
                    void* cell, const std::array<UserPieces, 3>& user, DFSearchCallback* search_cb,
                    void* search_params, const ThreaderTable* threader) {
  if (task == nullptr) return DF_NO_TASK;
  const bool all_user = user[0].callback && user[1].callback && user[2].callback;
  const SplineKind kind = spline_kind(*task);
  if (kind == SplineKind::none || (kind == SplineKind::outside && !all_user)) return DF_BAD_S_TYPE;
  const int32_t chosen = choose_search(*task, sitehint, datahint, search_cb);
  if (chosen < 0) return chosen;
  if (!all_user) {
    const int32_t missing = uses_values(kind) ? missing_values(*task) : missing_coefficients(*task);
    if (missing < 0) return missing;
  }

  const TaskView<T> view(*task);
  const bool wants_cells = (type & DF_WANT_CELLS) != 0;
  Interpolation<T> in = {.task = *task,
                         .view = view,
                         .kind = kind,
                         .step = view.uniform ? view.step() : 0,
                         .last = view.x[view.uniform ? 1 : view.nx - 1],
                         .sites = sites_of(*task, static_cast<SearchMethod>(chosen), n, site,
                                           sitehint, datahint, search_cb, search_params),
                         .orders = Orders(ndorder, dorder, (task->flags & 1) != 0),
                         .results = {r, 0, 0, 0},
                         .cell = wants_cells ? cell : nullptr,
                         .user = user};

  if (n == 1 && !wants_cells && !in.sites.spread && ndorder <= 4 && task->ny <= 1 &&
      search_cb == nullptr) {
    if (kind == SplineKind::linear) return interpolate_site<T, 2>(in, dorder, ndorder);
    if (kind == SplineKind::quadratic) return interpolate_site<T, 3>(in, dorder, ndorder);
    if (kind == SplineKind::cubic) return interpolate_site<T, 4>(in, dorder, ndorder);
  }

  const int64_t slots = in.orders.count();
  const bool by_site = rhint == DF_BY_FUNCTION || rhint == DF_SEPARATE_ARRAYS;
  if (!by_site && rhint != DF_DEFAULT_LAYOUT && rhint != DF_INTERLEAVED) return DF_BAD_RHINT;
  in.all_or_none = !by_site;
  in.results = by_site ? Results<T>::by_site(r, n, slots) : Results<T>::by_slot(r, n, slots);

  const bool few = n < 32 && view.nx < INT32_MAX && (task->flags & 3) == 0;
  if (few) {
    // Even without sites a search callback is asked, and the orders of a look-up are checked.
    int64_t sorted_from = 0;
    return interpolate_block(in, 0, std::max<int64_t>(n, 0), sorted_from);
  }
  const int64_t threads = offered_threads(*threader);
  return threads > 1 && n >= least_parallel_sites
             ? interpolate_on_threads(in, n, threads, *threader)
             : interpolate_blocks(in, 0, n);
}

}  // namespace
}  // namespace ozr

#define DEFINE_INTERPOLATION(P, T)                                                                 \
  int32_t ozr_df_kernel_##P##DFInterpolate1D(                                                      \
      const DFTask1D* task, int64_t type, int64_t, int64_t nsite, const T* site, int64_t sitehint, \
      int64_t ndorder, const void* dorder, const T* datahint, T* r, int64_t rhint, void* cell,     \
      DFInterpCallback* le, void* le_params, DFInterpCallback* re, void* re_params,                \
      DFInterpCallback* i_cb, void* i_params, DFSearchCallback* search_cb, void* search_params,    \
      const ThreaderTable* threading) {                                                            \
    return ozr::interpolate(task, type, nsite, site, sitehint, ndorder, dorder, datahint, r,       \
                            rhint, cell, {{{le, le_params}, {i_cb, i_params}, {re, re_params}}},   \
                            search_cb, search_params, threading);                                  \
  }
DEFINE_INTERPOLATION(d, double)
DEFINE_INTERPOLATION(s, float)
