// The quantile of order q lies at h = q (n - 1) among the sorted observations s, between its
// neighbours: (1 - f) s[r] + f s[r + 1] with r the integer and f the fraction of h.
#pragma once

#include <algorithm>
#include <limits>
#include <tuple>

#include "frame/scratch.h"
#include "numeric/sorting.h"

namespace ozr {

/// Whether so many numbers are orders of quantiles, from 0 to 1.
template <class T>
bool are_orders(const T* orders, int64_t count) {
  return count >= 0 && std::all_of(orders, orders + count, [](T q) { return q >= 0 && q <= 1; });
}

/// `ranked(r)` is the observation of rank r.
template <class T, class Ranked>
T quantile(T order, int64_t n, Ranked ranked) {
  // In floats, h may be rounded up to n.
  const T h = order * static_cast<T>(n - 1);
  const int64_t r = std::min(static_cast<int64_t>(h), n - 1);
  const T f = h - static_cast<T>(r), below = ranked(r), above = ranked(std::min(r + 1, n - 1));
  return (1 - f) * below + f * above;
}

/// The numbers from x that lie between two of a sample, which enclose the ranks r and r + 1 most
/// likely: copied to `room`, in their order. Their count, and that of the numbers below them; 0
/// where they don't fit, miss the ranks, or where there are NaNs.
template <class T>
std::pair<int64_t, int64_t> enclose(int64_t r, int64_t n, const T* x, T* room, int64_t room_size) {
  constexpr int64_t most = 2048;
  T sample[most];
  const int64_t count = std::min(n / 16, most);
  for (int64_t i = 0; i < count; ++i) sample[i] = x[i * (n / count)];
  quick_sort(Contiguous<T>{sample}, count);
  constexpr T infinity = std::numeric_limits<T>::infinity();
  const double place = static_cast<double>(r) * count / n;
  const double slack = 1.25 * __builtin_sqrt(static_cast<double>(count)) + 2;
  const T low = place < slack ? -infinity : sample[static_cast<int64_t>(place - slack)];
  const T high = place + slack < count ? sample[static_cast<int64_t>(place + slack)] : infinity;

  int64_t taken = 0, below = 0, above = 0;
  for (int64_t i = 0; i < n && taken < room_size; ++i) {
    const T e = x[i];
    room[taken] = e;  // stays if it lies between; no jump depends on that
    below += (e < low), above += (e > high);
    taken += static_cast<int64_t>(e >= low) & static_cast<int64_t>(e <= high);
  }
  const bool found = below <= r && std::min(r + 1, n - 1) < below + taken;
  return {found && below + taken + above == n ? taken : 0, below};
}

/// The same of numbers in any order, which it rearranges. Of many, only those near the rank are
/// ordered.
template <class T>
T quantile_of(T order, int64_t n, T* x) {
  int64_t size = n, below = 0;
  Scratch<T> room;
  if (const int64_t room_size = n / 8 + 512; n >= 1000 && room.allocate(room_size)) {
    const int64_t r = std::min(static_cast<int64_t>(order * static_cast<T>(n - 1)), n - 1);
    std::tie(size, below) = enclose(r, n, x, room.get(), room_size);
    if (size > 0)
      x = room.get();
    else
      size = n, below = 0;
  }
  return quantile(order, n, [=](int64_t rank) {
    select_rank(Contiguous<T>{x}, size, rank - below);
    return x[rank - below];
  });
}

}  // namespace ozr
