// The piece of one site, for calls that ask for no more. The search branches, unlike that of many
// sites: the next call is often for a site nearby, and the processor foresees the same way.
#pragma once

#include "data_fitting/search/search_methods.h"
#include "data_fitting/spline_task.h"

namespace ozr {

template <class T>
int64_t piece_between_ends(const TaskView<T>& task, T s) {
  const int64_t last = task.nx - 2;
  return s >= task.x[1] ? last : index_within((s - task.x[0]) * (1 / task.step), last);
}

/// Among many breakpoints, the search begins with a guess. Apart, since it would take registers
/// from those who ask for uniform partitions too.
template <class T>
[[gnu::noinline]] int64_t piece_among_listed(const DFTask1D& task, T s) {
  const auto* const x = static_cast<const T*>(task.x);
  const int64_t last = task.nx - 2;
  if (last < 64) return std::upper_bound(x + 1, x + 1 + last, s) - (x + 1);
  const auto& inverse = task.inv_bin_width;
  const T place = (s - x[0]) * (sizeof(T) == sizeof(double) ? inverse.d : inverse.s);
  const int64_t guess = guess_by_bins(*task.bins, bin_count(task.nx) - 1, place);
  return cell_near(last, x + 1, std::clamp<int64_t>(guess, 0, last), s);
}

/// Sites outside the partition belong to the first and the last piece. Not for quasi-uniform
/// partitions, where sites on a breakpoint follow the guess.
template <class T>
int64_t piece_of_site(const TaskView<T>& task, T s) {
  return task.uniform ? piece_between_ends(task, s) : piece_among_listed(task.record, s);
}

}  // namespace ozr
