/*
 * Picks the way to find the cells of sites, computes the number that this way needs, and runs it.
 * The answer of choose_search is either a method or a negative code, so it has to be checked
 * before it goes on as a method to sites_of. That function joins the sites with the search that
 * task_search prepares, and find_cells then takes them run by run. Between runs a sorted search
 * keeps its place in sorted_from, which the caller holds.
 */
#include "data_fitting/task_search/cell_search.h"

#include "data_fitting/task_search/callback_search.h"
#include "data_fitting/task_view.h"

namespace ozr {

// The order of the tests is the order of precedence: a callback beats everything, and the
// partition's hint beats that of the sites. The data hint is read last, so a bad one goes
// unnoticed where an earlier test has decided.
template <class T>
int32_t choose_search(const DFTask1D& task, int64_t sitehint, const T* data_hint,
                      const DFSearchCallback* callback) {
  if (callback != nullptr)
    return task.xhint == DF_UNIFORM ? uniform_callback_search : callback_search;
  if (task.xhint == DF_UNIFORM) return uniform_search;
  if (task.xhint == DF_QUASI_UNIFORM) return quasi_uniform_search;
  if (sitehint == DF_SORTED_SITES) return sorted_search;
  if (data_hint == nullptr || data_hint[1] == 0) return hybrid_search;
  // A NaN fails both comparisons and so ends as a bad hint.
  const bool peak =
      data_hint[1] == 1 && data_hint[4] >= 0 && data_hint[4] <= static_cast<T>(task.nx);
  return peak ? int32_t{peak_search} : int32_t{DF_BAD_DATA_HINT};
}

template <class T>
CellSearch<T> task_search(const DFTask1D& task, SearchMethod method, const T* data_hint,
                          DFSearchCallback* callback, void* callback_params) {
  const auto* const x = static_cast<const T*>(task.x);
  const int64_t cells = task.nx - 1;
  CellSearch<T> search{task.nx, x, 0, task.bins, callback, callback_params};
  switch (method) {
    case uniform_search:
      // Formed as a double for both precisions: a float holds no more than 2^24 cells.
      search.parameter = static_cast<T>(static_cast<double>(cells) / (x[1] - x[0]));
      break;
    case uniform_callback_search:
      search.parameter = static_cast<T>(cells) / (x[1] - x[0]);
      break;
    case quasi_uniform_search:
      // All breakpoints are listed here, so the last is x[cells], not x[1] as above. 5 breakpoints
      // from 0 to 8 give 4 / 8 = 0.5, the inverse of the mean width 2.
      search.parameter = static_cast<T>(cells) / (x[cells] - x[0]);
      break;
    case peak_search:
      // Needs a data hint that is not null, as it is whenever choose_search answers with this
      // method.
      search.parameter = data_hint[4];
      break;
    case hybrid_search:
      // Stored by index_partition when the bins were built, in the member for the task's
      // precision; T must be the same.
      search.parameter = sizeof(T) == sizeof(double) ? task.inv_bin_width.d : task.inv_bin_width.s;
      break;
    case sorted_search:
    case callback_search:
      break;
  }
  return search;
}

template <class T>
Sites<T> sites_of(const DFTask1D& task, SearchMethod method, int64_t n, const T* given,
                  int64_t hint, const T* data_hint, DFSearchCallback* callback,
                  void* callback_params) {
  const bool spread = (hint & DF_UNIFORM_SITES) != 0;
  Sites<T> sites = {given, spread, 0, method,
                    task_search(task, method, data_hint, callback, callback_params)};
  // 5 sites from 0 to 1 lie 1 / 4 = 0.25 apart. A single site would divide by 0, so it keeps
  // spacing 0 and is given[0].
  if (spread && n > 1) sites.spacing = (given[1] - given[0]) / static_cast<T>(n - 1);
  // The search must agree with the breakpoints that the step gives.
  if (method == uniform_search || method == uniform_callback_search)
    sites.search.parameter = 1 / TaskView<T>(task).step();
  return sites;
}

template <class T>
int32_t find_cells(const Sites<T>& sites, int64_t n, const T* site, int64_t& sorted_from,
                   int64_t* cell) {
  const SearchMethod method = sites.method;
  const CellSearch<T>& search = sites.search;
  if (method != callback_search && method != uniform_callback_search) {
    plain_cells(method, search, n, site, sorted_from, cell);
    return DF_OK;
  }
  const int32_t status = callback_cells<128>(method, search, n, site, cell);
  // Leaves before the clamp, so after a negative status the cells may lie outside 0 to nx.
  if (status < 0) return status;
  // With nx 10 an answer of -3 becomes 0 and one of 15 becomes 10.
  for (int64_t i = 0; i < n; ++i) cell[i] = std::clamp<int64_t>(cell[i], 0, search.nx);
  return status;
}

// The templates are defined in this source, so other sources can link to them only for the types
// instantiated here.
#define INSTANTIATE(T)                                                                            \
  template int32_t choose_search(const DFTask1D&, int64_t, const T*, const DFSearchCallback*);    \
  template CellSearch<T> task_search(const DFTask1D&, SearchMethod, const T*, DFSearchCallback*,  \
                                     void*);                                                      \
  template Sites<T> sites_of(const DFTask1D&, SearchMethod, int64_t, const T*, int64_t, const T*, \
                             DFSearchCallback*, void*);                                           \
  template int32_t find_cells(const Sites<T>&, int64_t, const T*, int64_t&, int64_t*);
INSTANTIATE(double)
INSTANTIATE(float)

}  // namespace ozr
