// Cell search for the library's own use: which method suits, and the cells of a run of sites.
#pragma once

#include <optional>

#include "ozr_data_fitting.h"

namespace ozr {

/// In the order of the exported entries.
enum DFSearchMethod : int32_t {
  uniform_search,
  quasi_uniform_search,
  sorted_search,
  peak_search,
  hybrid_search,
  callback_search,
  uniform_callback_search
};

template <class T>
struct CellSearch {
  DFSearchMethod method;
  int64_t nx;
  const T* x;       // of a uniform partition, only the first breakpoint counts
  T parameter = 0;  // inverse step, inverse mean step, inverse bin width or index of the peak
  const DFCellBins* bins = nullptr;
  DFSearchCallback* callback = nullptr;
  void* callback_params = nullptr;

  bool asks_caller() const {
    return method == callback_search || method == uniform_callback_search;
  }
};

/// The search that suits a task and sites with these hints; none for a data hint that says nothing
/// known.
template <class T>
std::optional<CellSearch<T>> choose_search(const DFTask1D& task, int64_t sitehint,
                                           const T* data_hint, DFSearchCallback* callback,
                                           void* callback_params);

/// The n sites of a call: all of them listed or, when spread, evenly from the first given one to
/// the second.
template <class T>
struct Sites {
  const T* given;
  bool spread;
  T start, spacing;  // of spread sites; results may be written over the given ones

  Sites(int64_t n, const T* given, bool spread)
      : given(given),
        spread(spread),
        start(spread && n > 0 ? given[0] : 0),
        spacing(spread && n > 1 ? (given[1] - given[0]) / static_cast<T>(n - 1) : 0) {}

  T operator[](int64_t i) const { return spread ? static_cast<T>(i) * spacing + start : given[i]; }
  /// Some sites from `first` on: where they stand or, if they have to be made, in `room`.
  const T* run(int64_t first, int64_t count, T* room) const {
    if (!spread) return given + first;
    for (int64_t i = 0; i < count; ++i) room[i] = (*this)[first + i];
    return room;
  }
};

/// The most sites of a run.
constexpr int64_t most_sites = 128;

/// What a search keeps from one run of sites to the next.
struct SearchState {
  int64_t sorted_from = 0;  // the cell where a sorted search goes on
  int64_t misses = 0;       // runs in a row for which guesses were of no use
};

/// Writes the cells of a run of n sites, all in 0 to nx whatever a callback answers. Returns the
/// callback's status, or 0; where it is negative, the cells are as the callback has left them.
template <class T>
int32_t find_cells(const CellSearch<T>& search, int64_t n, const T* site, SearchState& state,
                   int64_t* cell);

}  // namespace ozr
