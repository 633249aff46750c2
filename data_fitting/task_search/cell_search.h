// Cell search for the library's own use: which method suits, and the cells of a run of sites.
#pragma once

#include "ozr_data_fitting.h"

namespace ozr {

/// In the order of the exported entries; -1026 stands in place of a method where a hint is bad.
enum SearchMethod : int32_t {
  uniform_search,
  quasi_uniform_search,
  sorted_search,
  peak_search,
  hybrid_search,
  callback_search,
  uniform_callback_search
};

/// The method for sites with these hints, or -1026 for a data hint that says nothing known.
template <class T>
int32_t choose_search(const DFTask1D& task, int64_t sitehint, const T* data_hint,
                      const DFSearchCallback* callback);

/// What the methods read besides the sites.
template <class T>
struct CellSearch {
  int64_t nx;
  const T* x;       // of a uniform partition, the first breakpoint counts only
  T parameter = 0;  // inverse step, inverse mean step, inverse bin width or index of the peak
  const DFCellBins* bins = nullptr;
  DFSearchCallback* callback = nullptr;
  void* callback_params = nullptr;
};

/// The search of a task's partition, its parameter computed for the method.
template <class T>
CellSearch<T> task_search(const DFTask1D& task, SearchMethod method, const T* data_hint,
                          DFSearchCallback* callback, void* callback_params);

/// Writes the cells of n sites, all in 0 to nx whatever a callback answers. sorted_from is the cell
/// where a sorted search goes on; it is 0 for the first sites. Returns a negative callback status
/// at once, 0 or another callback status otherwise.
template <class T>
int32_t find_cells(SearchMethod method, const CellSearch<T>& search, int64_t n, const T* site,
                   int64_t& sorted_from, int64_t* cell);

}  // namespace ozr
