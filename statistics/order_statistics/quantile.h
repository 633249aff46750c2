// The quantile of order q lies at h = q (n - 1) among the sorted observations s, between its
// neighbours: (1 - f) s[r] + f s[r + 1] with r the integer and f the fraction of h.
//
// Nothing is sorted for it: only what stands at these ranks is put there. Of many numbers, a sample
// tells two between which the ranks lie most likely, and only what lies between them is looked at
// further.
#pragma once

#include <algorithm>
#include <bit>
#include <limits>

#include "frame/scratch.h"
#include "numeric/packs.h"
#include "numeric/sorting.h"

namespace ozr {

/// Whether so many numbers are orders of quantiles, from 0 to 1.
template <class T>
bool are_orders(const T* orders, int64_t count) {
  return count >= 0 && std::all_of(orders, orders + count, [](T q) { return q >= 0 && q <= 1; });
}

/// The rank r. In floats, h may be rounded up to n.
template <class T>
int64_t rank_below(T order, int64_t n) {
  return std::min(static_cast<int64_t>(order * static_cast<T>(n - 1)), n - 1);
}

/// `ranked(r)` is the observation of rank r.
template <class T, class Ranked>
T quantile(T order, int64_t n, Ranked ranked) {
  const int64_t r = rank_below(order, n);
  const T f = order * static_cast<T>(n - 1) - static_cast<T>(r);
  return (1 - f) * ranked(r) + f * ranked(std::min(r + 1, n - 1));
}

/// The orders of some quantiles, and all ranks that they need of n observations, in ascending
/// order.
template <class T>
struct QuantileOrders {
  const T* orders;
  int64_t count;
  const int64_t* ranks;  // two for each order
};

/// Writes the ranks of so many orders, two for each.
template <class T>
void take_ranks(const T* orders, int64_t count, int64_t n, int64_t* ranks) {
  for (int64_t k = 0; k < count; ++k) {
    const int64_t r = rank_below(orders[k], n);
    ranks[2 * k] = r, ranks[2 * k + 1] = std::min(r + 1, n - 1);
  }
  std::sort(ranks, ranks + 2 * count);
}

/// Some of n numbers, and how many lie below them.
struct Neighbours {
  int64_t count, below;
};

/// Copies to `room`, in their order, the numbers between two of a sample that most likely enclose
/// the ranks r and r + 1: each is 2.5 standard deviations off. None where they don't fit, miss the
/// ranks, as about one time in a hundred, or where there are NaNs. The numbers may stand in the
/// room.
template <class T>
Neighbours enclose(int64_t r, int64_t n, const T* x, T* room, int64_t room_size) {
  constexpr int64_t most = 2048;
  constexpr T infinity = std::numeric_limits<T>::infinity();
  T sample[most];
  const double root = __builtin_sqrt(static_cast<double>(n));
  const int64_t size = std::min(static_cast<int64_t>(2 * root), most);
  for (int64_t i = 0; i < size; ++i) sample[i] = x[i * (n / size)];
  const double place = static_cast<double>(r) * size / n;
  const double slack = 1.25 * __builtin_sqrt(static_cast<double>(size)) + 2;
  const int64_t bounds[] = {static_cast<int64_t>(std::max(place - slack, 0.0)),
                            std::min(static_cast<int64_t>(place + slack), size - 1)};
  select_ranks(Contiguous<T>{sample}, size, bounds, 2);
  const T low = place < slack ? -infinity : sample[bounds[0]];
  const T high = place + slack < size ? sample[bounds[1]] : infinity;

  // No jump depends on where a number lies: each is written, and stays if it lies between.
  using V = PackOf<T>;
  constexpr int lanes = lanes_of<V>;
  BitsOf<V> below_of_lane = {}, nans = {};
  int64_t taken = 0, i = 0;
  for (; i + lanes <= n && taken + lanes <= room_size; i += lanes) {
    const V e = load<V>(x + i);
    const auto is_below = std::bit_cast<BitsOf<V>>(e < low);
    const auto is_above = std::bit_cast<BitsOf<V>>(e > high);
    below_of_lane -= is_below, nans |= std::bit_cast<BitsOf<V>>(e != e);
    const unsigned outside = lane_bits(std::bit_cast<MaskOf<V>>(is_below | is_above));
#pragma GCC unroll 4
    for (int lane = 0; lane < lanes; ++lane) room[taken] = e[lane], taken += ~outside >> lane & 1;
  }
  int64_t below = 0;
  bool has_nans = false;
  for (int lane = 0; lane < lanes; ++lane)
    below += static_cast<int64_t>(below_of_lane[lane]), has_nans |= nans[lane] != 0;
  for (; i < n && taken < room_size; ++i) {
    const T e = x[i];
    room[taken] = e, taken += !(e < low || e > high);
    below += e < low, has_nans |= e != e;
  }
  const bool found = i == n && !has_nans && below <= r && std::min(r + 1, n - 1) < below + taken;
  return {found ? taken : 0, below};
}

/// The same again and again, until few are left: those come into order. False where that fails.
template <class T>
bool find_quantile(T order, int64_t n, const T* x, T* room, int64_t room_size, T& result) {
  const int64_t r = rank_below(order, n), next = std::min(r + 1, n - 1);
  Neighbours near{n, 0};
  for (int64_t last = 2 * n; near.count > 200 && near.count < last - last / 4;) {
    last = near.count;
    const auto [count, below] = enclose(r - near.below, near.count, x, room, room_size);
    if (count == 0) return false;
    near = {count, near.below + below}, x = room;
  }
  const int64_t ranks[] = {r - near.below, next - near.below};
  select_ranks(Contiguous<T>{room}, near.count, ranks, 2);
  result = quantile(order, n, [=](int64_t rank) { return room[rank - near.below]; });
  return true;
}

/// The quantiles of n numbers in any order. `work` has room for them, and may be where they stand.
template <class T>
void take_quantiles(const QuantileOrders<T>& orders, int64_t n, const T* x, T* work, T* quantiles) {
  // For more orders than this, everything is looked at together.
  constexpr int64_t few = 8, many_numbers = 500;
  // Some standard deviations more than the numbers that lie near a rank.
  const auto room_size = n / 8 + static_cast<int64_t>(20 * __builtin_sqrt(static_cast<double>(n)));
  int64_t done = 0;
  if (Scratch<T> room; n >= many_numbers && orders.count <= few && room.allocate(room_size))
    while (done < orders.count &&
           find_quantile(orders.orders[done], n, x, room.get(), room_size, quantiles[done]))
      ++done;
  if (done == orders.count) return;
  if (x != work) std::copy_n(x, n, work);
  select_ranks(Contiguous<T>{work}, n, orders.ranks, 2 * orders.count);
  for (; done < orders.count; ++done)
    quantiles[done] = quantile(orders.orders[done], n, [=](int64_t rank) { return work[rank]; });
}

/// The same for a single order.
template <class T>
T quantile_of(T order, int64_t n, const T* x, T* work) {
  int64_t ranks[2];
  take_ranks(&order, 1, n, ranks);
  T result;
  take_quantiles({&order, 1, ranks}, n, x, work, &result);
  return result;
}

}  // namespace ozr
