// The quantile of order q lies at h = q (n - 1) among the sorted observations s, between its
// neighbours: (1 - f) s[r] + f s[r + 1] with r the integer and f the fraction of h.
#pragma once

#include <algorithm>

#include "random/stat_helpers/quick_sort.h"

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

/// The same of numbers in any order, which it rearranges.
template <class T>
T quantile_of(T order, int64_t n, T* x) {
  return quantile(order, n, [=](int64_t rank) {
    select_rank(Contiguous<T>{x}, n, rank);
    return x[rank];
  });
}

}  // namespace ozr
