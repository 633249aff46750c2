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

/// The sites at which a service evaluates splines.
template <class T>
struct Sites {
  const T* given;
  bool spread;  // only the first and the last one are given
  T spacing;
  SearchMethod method;
  CellSearch<T> search;

  T operator[](int64_t i) const {
    return spread ? static_cast<T>(i) * spacing + given[0] : given[i];
  }
  /// n sites from `first` on: where they stand or, if they have to be made, in `room`.
  const T* run(int64_t first, int64_t n, T* room) const {
    if (!spread) return given + first;
    for (int64_t i = 0; i < n; ++i) room[i] = (*this)[first + i];
    return room;
  }
};

template <class T>
Sites<T> sites_of(const DFTask1D& task, SearchMethod method, int64_t n, const T* given,
                  int64_t hint, const T* data_hint, DFSearchCallback* callback,
                  void* callback_params);

/// Writes the cells of n sites, all in 0 to nx whatever a callback answers. sorted_from is the cell
/// where a sorted search goes on; it is 0 for the first sites. Returns a negative callback status
/// at once, 0 or another callback status otherwise.
template <class T>
int32_t find_cells(const Sites<T>& sites, int64_t n, const T* site, int64_t& sorted_from,
                   int64_t* cell);

}  // namespace ozr
