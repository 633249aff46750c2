// The bin index of a partition: its span in equal bins, and for each bin the breakpoints around the
// cells that reach into it.
#pragma once

#include <algorithm>

#include "numeric/loops.h"
#include "ozr_data_fitting.h"

namespace ozr {

inline int64_t bin_count(int64_t nx) { return std::clamp<int64_t>(nx / 16, 16, DF_MAX_BINS); }

/// Fills the bins of ascending breakpoints and returns the inverse of their width.
///
/// lower[j] is the last breakpoint, from 1 on, that lies in bins 1 to j - 1, or 0; upper[j] the
/// first that lies in bins j + 1 to the last, or nx - 1.
template <class T>
T build_bins(int64_t nx, const T* x, DFCellBins& bins) {
  constexpr uint64_t unset = ~uint64_t{0};
  const int64_t count = bin_count(nx);
  DFBin* const bin = bins.bin;
  std::fill_n(bin, count, DFBin{unset, unset});
  const T width = (x[nx - 1] - x[0]) / static_cast<T>(count);
  const T inverse_width = 1 / width;
  bin[0].lower = 0;
  for (int64_t i = 1; i < nx; ++i) {
    const T place = (x[i] - x[0]) * inverse_width;
    if (!(place >= 1 && place < static_cast<T>(count + 1))) continue;
    const auto k = static_cast<int64_t>(place);
    if (bin[k - 1].upper == unset) bin[k - 1].upper = i;
    if (k <= count - 2) bin[k + 1].lower = i;
  }
  bin[count - 1].upper = nx - 1;
  for (int64_t j = 1; j < count; ++j)
    if (bin[j].lower == unset) bin[j].lower = bin[j - 1].lower;
  for (int64_t j = count - 2; j >= 0; --j)
    if (bin[j].upper == unset) bin[j].upper = bin[j + 1].upper;
  return inverse_width;
}

/// The breakpoint before a site, if those of its bin lay evenly; place is how far the site lies
/// from the first breakpoint, in bins. Any number, where the bins belong to another partition.
template <class T>
int64_t guess_by_bins(const DFCellBins& bins, int64_t last_bin, T place) {
  // Cut only when in range: far sites must not raise what a caller may trap.
  place = smaller(larger(place, T(0)), static_cast<T>(last_bin) + T(0.99));
  const int64_t bin = truncate(place);
  const auto [lower, upper] = bins.bin[bin];
  const T width = static_cast<T>(static_cast<int64_t>(upper - lower));
  return static_cast<int64_t>(lower) + truncate((place - static_cast<T>(bin)) * width);
}

}  // namespace ozr
