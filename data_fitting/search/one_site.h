// The piece of one site, for calls that ask for no more: with jumps, since the next call is often
// for a site nearby.
#pragma once

#include "data_fitting/search/search_methods.h"
#include "data_fitting/spline_task.h"

namespace ozr {

template <class T>
int64_t piece_between_ends(const TaskView<T>& task, T s) {
  const int64_t last = task.nx - 2;
  return s >= task.x[1] ? last : index_within((s - task.x[0]) * (1 / task.step), last);
}

/// Among many breakpoints, the search begins with the site's bin, if that holds it.
template <class T>
int64_t piece_among_listed(const TaskView<T>& task, T s) {
  const auto [nx, x] = std::pair(task.nx, task.x);
  const T *first = x + 1, *end = x + nx - 1;
  if (nx > 256) {
    const auto& inverse = task.record.inv_bin_width;
    const T place = (s - x[0]) * (sizeof(T) == sizeof(double) ? inverse.d : inverse.s);
    const DFBin bin = task.record.bins->bin[index_within(place, bin_count(nx) - 1)];
    const auto lower = static_cast<int64_t>(std::min<uint64_t>(bin.lower, nx - 2));
    const auto upper = static_cast<int64_t>(std::min<uint64_t>(bin.upper, nx - 1));
    if (lower < upper && x[lower] <= s && s < x[upper]) first = x + lower + 1, end = x + upper;
  }
  return std::upper_bound(first, end, s) - x - 1;
}

/// Sites outside the partition belong to the first and the last piece. Not for quasi-uniform
/// partitions, where sites on a breakpoint follow the guess.
template <class T>
int64_t piece_of_site(const TaskView<T>& task, T s) {
  return task.uniform ? piece_between_ends(task, s) : piece_among_listed(task, s);
}

}  // namespace ozr
