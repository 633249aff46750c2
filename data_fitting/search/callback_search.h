// Cells from the caller's own search, completed by the library.
#pragma once

#include "data_fitting/search/search_methods.h"

namespace ozr {

/// One call for n sites. Returns its status: negative with the cells as the callback left them, 0
/// where it declared all of them final.
template <class T>
int32_t ask_callback(const CellSearch<T>& search, int64_t n, const T* site, int64_t* cell,
                     uint32_t* settled) {
  const int64_t count = n;  // a callback that writes to it changes this copy only
  const int32_t status = search.callback(&count, site, cell, settled, search.callback_params);
  if (status < 0) return status;
  if (status == DF_ALL_CELLS_FINAL) return DF_OK;
  const int64_t nx = search.nx;
  for (int64_t i = 0; i < n; ++i) {
    if (settled[i] != 0) continue;
    cell[i] = search.method == uniform_callback_search
                  ? uniform_cell(search.x[0], search.parameter, nx, site[i])
                  : correct_cell(nx, search.x, std::clamp<int64_t>(cell[i], 0, nx), site[i]);
  }
  return status;
}

/// Calls for run after run of sites, at least once, with cells of its own. The marks are the given
/// ones or, where there are none, marks that are 0 before each call. Returns the first negative
/// status, with the cells of that run and of later ones unwritten, or else that of the last call.
template <int64_t run, class T, class Cell>
int32_t callback_cells(const CellSearch<T>& search, int64_t n, const T* site, Cell* cell,
                       uint32_t* settled = nullptr) {
  int64_t found[run];
  uint32_t marks[run];
  for (int64_t at = 0;; at += run) {
    const int64_t count = std::min(run, n - at);
    std::fill_n(found, count, 0);
    std::fill_n(marks, count, 0);
    const int32_t status =
        ask_callback(search, count, site + at, found, settled == nullptr ? marks : settled + at);
    if (status < 0) return status;
    std::transform(found, found + std::max<int64_t>(count, 0), cell + at,
                   [](int64_t k) { return static_cast<Cell>(k); });
    if (at + run >= n) return status;
  }
}

}  // namespace ozr
