/*
 * Picks the search for a task and runs it on a run of sites. choose_search packs the method, the
 * breakpoints and the method's one parameter into a CellSearch, which find_cells then takes.
 * Without a callback plain_cells does the work, with a SearchState carried between runs; otherwise
 * the callback is asked once for the whole run.
 */
#include "data_fitting/search/cell_search.h"

#include "data_fitting/search/callback_search.h"

namespace ozr {

template <class T>
std::optional<CellSearch<T>> choose_search(const DFTask1D& task, int64_t sitehint,
                                           const T* data_hint, DFSearchCallback* callback,
                                           void* callback_params) {
  const auto* const x = static_cast<const T*>(task.x);
  const int64_t cells = task.nx - 1;
  const auto with = [&](DFSearchMethod method, T parameter) {
    return CellSearch<T>{method, task.nx, x, parameter, task.bins, callback, callback_params};
  };
  // A callback goes before all hints. For a uniform task x[1] is the far end: 4 cells over x = {0,
  // 2} give 2 cells per unit, so site 0.75 is placed at 1.5 and gets cell 2.
  if (callback != nullptr)
    return task.xhint == DF_UNIFORM
               ? with(uniform_callback_search, static_cast<T>(cells) / (x[1] - x[0]))
               : with(callback_search, 0);
  // Formed as a double for both precisions: a float holds no more than 2^24 cells.
  if (task.xhint == DF_UNIFORM)
    return with(uniform_search, static_cast<T>(static_cast<double>(cells) / (x[1] - x[0])));
  if (task.xhint == DF_QUASI_UNIFORM)
    return with(quasi_uniform_search, static_cast<T>(cells) / (x[cells] - x[0]));
  const T bin = sizeof(T) == sizeof(double) ? task.inv_bin_width.d : task.inv_bin_width.s;
  if (sitehint == DF_SORTED_SITES) return with(sorted_search, bin);
  if (data_hint == nullptr || data_hint[1] == 0) return with(hybrid_search, bin);
  const T peak = data_hint[4];
  if (data_hint[1] == 1 && peak >= 0 && peak <= static_cast<T>(task.nx))
    return with(peak_search, peak);
  return {};
}

template <class T>
int32_t find_cells(const CellSearch<T>& search, int64_t n, const T* site, SearchState& state,
                   int64_t* cell) {
  if (!search.asks_caller()) {
    plain_cells(search, n, site, state, cell);
    return DF_OK;
  }
  // There is room for the marks of most_sites sites, so n must not be greater.
  uint32_t settled[most_sites] = {};
  std::fill_n(cell, n, 0);
  const int32_t status = ask_callback(search, n, site, cell, settled);
  // Cells that the callback declared final come here unchecked: with nx = 5, an answer of 9
  // becomes 5.
  if (status >= 0)
    for (int64_t i = 0; i < n; ++i) cell[i] = std::clamp<int64_t>(cell[i], 0, search.nx);
  return status;
}

#define INSTANTIATE(T)                                                                    \
  template std::optional<CellSearch<T>> choose_search(const DFTask1D&, int64_t, const T*, \
                                                      DFSearchCallback*, void*);          \
  template int32_t find_cells(const CellSearch<T>&, int64_t, const T*, SearchState&, int64_t*);
INSTANTIATE(double)
INSTANTIATE(float)

}  // namespace ozr
