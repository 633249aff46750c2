// Values and derivatives of a task's splines at any sites. A call takes the first way that knows
// all that it asks for:
//
//   interpolate_plain_site   one site without callbacks or hints, in a few nanoseconds
//   interpolate_site         one site of one function
//   interpolate_block        up to 64 sites at a time, on one thread or on several
#include "data_fitting/interpolate/blocks.h"
#include "data_fitting/search/one_site.h"

namespace ozr {
namespace {

/// How many sites make threads worth their while.
constexpr int64_t least_parallel_sites = 513;

/// Block after block. The status is that of the last one, or the first negative one.
template <class T>
int32_t interpolate_blocks(const Interpolation<T>& in, int64_t first, int64_t end) {
  SearchState state;
  int32_t status = DF_OK;
  for (; first < end && status >= 0; first += block_sites)
    status = interpolate_block(in, first, std::min(block_sites, end - first), state);
  return status;
}

/// One site of one function, where callbacks, hints or a quasi-uniform partition have a say: a
/// callback writes to the results themselves. All others go by interpolate_plain_site.
template <class T>
int32_t interpolate_site(const Interpolation<T>& in) {
  const T s = in.sites.given[0];
  const int64_t nx = in.task.nx;
  const int side = s < in.task.x[0] ? 0 : s >= in.task.last_breakpoint() ? 2 : 1;
  int64_t cell = side == 0 ? 0 : nx;
  if (side == 1 && in.search.method == quasi_uniform_search) {
    // Unlike a run of sites, one on the guessed breakpoint belongs to the cell left of it.
    const int64_t guess = index_within((s - in.task.x[0]) * in.search.parameter, nx - 1);
    cell = correct_cell(nx, in.task.x, guess, s);
  } else if (side == 1) {
    SearchState state;
    find_cells(in.search, 1, &s, state, &cell);
  }
  const int64_t piece = std::clamp<int64_t>(cell - 1, 0, nx - 2);
  if (const auto& [callback, params] = in.user[side]; callback != nullptr) {
    const int64_t one = 1;
    return callback(&one, &piece, &s, in.r, params);
  }
  const T t = s - in.task.breakpoint(piece);
  with_terms(in.kind, [&](auto terms) {
    const T* const c = in.task.coefficients(0) + piece * terms;
    in.orders.each([&](int64_t k, int64_t slot) {
      with_order(k, [&](auto order) { in.r[slot] = derivative<terms, order, true>(t, c); });
    });
  });
  return DF_OK;
}

/// Whether a call with one site and no hints or callbacks can do with interpolate_plain_site.
inline bool is_plain_request(const DFTask1D& task, int64_t ndorder, int64_t rhint) {
  return has_short_polynomials(spline_kind(task)) && ndorder <= 4 && task.flags == 0 &&
         task.xhint != DF_QUASI_UNIFORM && (task.ny <= 1 || is_layout(rhint)) &&
         missing_coefficients(task) == DF_OK;
}

/// Several orders or functions at one site, at the distance t from the breakpoint of its piece. It
/// returns nothing: if its answer were that of the exported functions, these would first save all
/// of their parameters.
template <class T>
[[gnu::noinline]] void interpolate_piece(const DFTask1D& task, int64_t piece, T t, int64_t ndorder,
                                         const void* dorder, T* r) {
  const TaskView<T> view(task);
  unsigned wanted = 0;
  for (int64_t k = 0; k < ndorder; ++k)
    wanted |= (static_cast<const int32_t*>(dorder)[k] != 0) << k;
  if (wanted == 0) wanted = 1;
  const auto evaluate = [&](auto terms, auto one_function) {
    for (int64_t f = 0; f < view.functions; ++f) {
      const T* const c = view.coefficients(f) + piece * terms;
      if (wanted & 1) *r++ = derivative<terms, 0, one_function>(t, c);
      if (wanted == 1) continue;
      if (wanted & 2) *r++ = derivative<terms, 1, one_function>(t, c);
      if (wanted & 4) *r++ = derivative<terms, 2, one_function>(t, c);
      if (wanted & 8) *r++ = derivative<terms, 3, one_function>(t, c);
    }
  };
  with_terms(spline_kind(task), [&](auto terms) {
    if (view.functions == 1)
      evaluate(terms, std::true_type());
    else
      evaluate(terms, std::false_type());
  });
}

/// One site, where nothing but the partition and up to four orders are to be looked at: without a
/// record of the call. Inlined, and the value of one function taken here, since a call takes as
/// long as all of the work.
template <class T>
[[gnu::always_inline]] inline int32_t interpolate_plain_site(const DFTask1D& task, T s,
                                                             int64_t ndorder, const void* dorder,
                                                             T* r) {
  const TaskView<T> view(task);
  const int64_t piece = piece_of_site(view, s);
  const T t = s - view.breakpoint(piece);
  // A single order asks for the value, whether it is wanted or none is.
  if (ndorder > 1 || task.ny > 1)
    interpolate_piece(task, piece, t, ndorder, dorder, r);
  else
    with_terms(spline_kind(task), [&](auto terms) {
      *r = derivative<terms, 0>(t, view.coefficients(0) + piece * terms);
    });
  return DF_OK;
}

/// Prepares the search for many sites whose cells nobody asks for. Whether it finds their pieces.
template <class T>
bool narrow_search(CellSearch<T>& search, const TaskView<T>& task, int64_t n, const T* site,
                   int64_t sitehint) {
  if (search.method == uniform_search) return task.nx < most_in_packs<T>;
  if (search.method != sorted_search && search.method != hybrid_search) return false;
  if (order_helps(task.nx, n)) {
    if (sitehint == DF_UNIFORM_SITES && site[0] <= site[1]) search.method = sorted_search;
  } else if (search.method == sorted_search && ascending(n, site)) {
    search.method = hybrid_search;
  }
  // Among the breakpoints between the ends, the cells are the pieces. The bins are one off then,
  // which the search makes good.
  ++search.x, search.nx -= 2;
  return true;
}

/// Any other call.
template <class T>
[[gnu::noinline]] int32_t interpolate_sites(const DFTask1D* task, int64_t type, int64_t n,
                                            const T* site, int64_t sitehint, int64_t ndorder,
                                            const void* dorder, const T* datahint, T* r,
                                            int64_t rhint, void* cell,
                                            const CallersSplines<DFInterpCallback>& user,
                                            DFSearchCallback* search_cb, void* search_params,
                                            const ThreaderTable* threader) {
  const DFSplineKind kind = spline_kind(*task);
  if (kind == DFSplineKind::none || (kind == DFSplineKind::outside && !user.all()))
    return DF_BAD_S_TYPE;
  const TaskView<T> view(*task);
  auto search = evaluation_search(view, sitehint, datahint, search_cb, search_params);
  if (!search) return DF_BAD_DATA_HINT;
  if (!user.all()) {
    const int32_t missing = uses_values(kind) ? missing_values(*task) : missing_coefficients(*task);
    if (missing < 0) return missing;
  }

  const bool wants_cells = (type & DF_WANT_CELLS) != 0;
  const bool finds_pieces = n > 1 && !wants_cells && !user.any() && has_polynomials(kind) &&
                            narrow_search(*search, view, n, site, sitehint);
  const bool by_site = rhint == DF_BY_FUNCTION || rhint == DF_SEPARATE_ARRAYS;
  const Orders orders(ndorder, dorder, (task->flags & 1) != 0);
  const Layout layout =
      by_site ? Layout::by_site(n, orders.count()) : Layout::by_slot(n, orders.count());
  const Interpolation<T> in = {.task = view,
                               .kind = kind,
                               .sites = Sites<T>(n, site, (sitehint & DF_UNIFORM_SITES) != 0),
                               .search = *search,
                               .orders = orders,
                               .r = r,
                               .layout = layout,
                               .cell = wants_cells ? cell : nullptr,
                               .user = user,
                               .all_or_none = !by_site,
                               .finds_pieces = finds_pieces};

  if (n == 1 && !wants_cells && !in.sites.spread && ndorder <= 4 && task->ny <= 1 &&
      search_cb == nullptr && has_short_polynomials(kind))
    return interpolate_site(in);

  if (!is_layout(rhint)) return DF_BAD_RHINT;
  const bool few = n < 32 && view.nx < INT32_MAX && (task->flags & 3) == 0;
  if (few) {
    // Even without sites a search callback is asked, and the orders of a look-up are checked.
    SearchState state;
    return interpolate_block(in, 0, std::max<int64_t>(n, 0), state);
  }
  const ThreaderTable table = completed(threader);
  const int64_t threads = offered_threads(table);
  const auto work = [&](int64_t first, int64_t end, int64_t) {
    return interpolate_blocks(in, first, end);
  };
  return threads > 1 && n >= least_parallel_sites
             ? share_blocks(table, threads, n, block_sites, 1, work)
             : work(0, n, 0);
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
    if (task == nullptr) return DF_NO_TASK;                                                        \
    const bool has_extras = datahint || le || re || i_cb || search_cb;                             \
    if (nsite == 1 && type == 0 && (sitehint & DF_UNIFORM_SITES) == 0 && !has_extras &&            \
        ozr::is_plain_request(*task, ndorder, rhint))                                              \
      return ozr::interpolate_plain_site(*task, *site, ndorder, dorder, r);                        \
    return ozr::interpolate_sites(task, type, nsite, site, sitehint, ndorder, dorder, datahint, r, \
                                  rhint, cell,                                                     \
                                  {{{{le, le_params}, {i_cb, i_params}, {re, re_params}}}},        \
                                  search_cb, search_params, threading);                            \
  }
DEFINE_INTERPOLATION(d, double)
DEFINE_INTERPOLATION(s, float)
