// The quantile of order q lies at h = q (n - 1) among the sorted observations s, between its
// neighbours: (1 - f) s[r] + f s[r + 1] with r the integer and f the fraction of h.
//
// Nothing is sorted for it: only what stands at these ranks is put there, or found by steps where
// there are many numbers.
#pragma once

#include <algorithm>
#include <cstdint>

#include "statistics/order_statistics/steps.h"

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

/// Of so many numbers on, single ones are worth looking for by steps.
constexpr int64_t many_numbers = 300;

/// How much memory it takes to select among n numbers, in numbers.
template <class T>
constexpr int64_t selection_room(int64_t n) {
  return n < many_numbers ? n : n + n * int64_t{sizeof(int16_t)} / int64_t{sizeof(T)} + 1;
}

/// Numbers among which ranks are looked for. `values` gives them from place i on, as many as its
/// first argument holds.
template <class T, class Values>
struct Selection {
  int64_t n;
  Values values;
  T* work;  // selection_room<T>(n)

  int16_t* steps() const { return reinterpret_cast<int16_t*>(work + n); }

  /// False where there are NaNs.
  bool write_steps_of(const Stairs<T>& stairs) const {
    return write_steps<false>(n, stairs, values, steps()) ||
           write_steps<true>(n, stairs, values, steps());
  }
  /// The quantile, once the steps are written.
  T quantile_on(const Stairs<T>& stairs, T order) const {
    const int64_t r = rank_below(order, n), next = std::min(r + 1, n - 1);
    Landing at = find_landing(stairs, n, steps(), r);
    if (next == at.below + at.count) at.end = lowest_from(n, steps(), at.end) + 1;
    const int64_t count = copy_from_steps(at.first, at.end, n, steps(), values, work);
    T few[few_numbers];
    T* ranked = work;
    if (count <= few_numbers) {
      sort_few(work, count, ranked = few);
    } else {
      const int64_t ranks[] = {r - at.below, next - at.below};
      select_ranks(Contiguous<T>{work}, count, ranks, 2);
    }
    return quantile(order, n, [=](int64_t rank) { return ranked[rank - at.below]; });
  }
  /// Puts the numbers of some ranks into their places in `work`.
  void select(const int64_t* ranks, int64_t count) const {
    for_elements<T>(n, [=, this](auto pack, int64_t i) { store(values(pack, i), work + i); });
    select_ranks(Contiguous<T>{work}, n, ranks, count);
  }
};

template <class T, class Values>
void take_quantiles(const QuantileOrders<T>& orders, int64_t n, Values values, T* work,
                    T* quantiles) {
  constexpr int64_t few = 8;  // for more orders, everything is looked at together
  const Selection<T, Values> selection{n, values, work};
  if (n >= many_numbers && 0 < orders.count && orders.count <= few) {
    const auto [low, high] = std::minmax_element(orders.orders, orders.orders + orders.count);
    const Stairs<T> stairs = stairs_between(*low, *high, n, values);
    if (selection.write_steps_of(stairs)) {
      for (int64_t k = 0; k < orders.count; ++k)
        quantiles[k] = selection.quantile_on(stairs, orders.orders[k]);
      return;
    }
  }
  selection.select(orders.ranks, 2 * orders.count);
  for (int64_t k = 0; k < orders.count; ++k)
    quantiles[k] = quantile(orders.orders[k], n, [=](int64_t rank) { return work[rank]; });
}

/// For the median. Few numbers need no stairs.
template <class T, class Values>
Stairs<T> stairs_about_median(int64_t n, Values values) {
  return n < many_numbers ? Stairs<T>{} : stairs_between(T{0.5}, T{0.5}, n, values);
}

template <class T, class Values>
T median_of(int64_t n, const Stairs<T>& stairs, Values values, T* work) {
  const T half = T{0.5};
  const Selection<T, Values> selection{n, values, work};
  if (n >= many_numbers && selection.write_steps_of(stairs))
    return selection.quantile_on(stairs, half);
  const int64_t r = rank_below(half, n), ranks[] = {r, std::min(r + 1, n - 1)};
  selection.select(ranks, 2);
  return quantile(half, n, [=](int64_t rank) { return work[rank]; });
}

template <class T, class Values>
T median_of(int64_t n, Values values, T* work) {
  return median_of(n, stairs_about_median<T>(n, values), values, work);
}

template <class T>
struct Spread {
  T median, deviation;
};

/// The median m, and the median of |x - m|.
template <class T, class Values>
Spread<T> median_spread(int64_t n, Values values, T* work) {
  const Stairs<T> stairs = stairs_about_median<T>(n, values);
  const T median = median_of(n, stairs, values, work);
  const auto distances = [=](auto pack, int64_t i) { return magnitude(values(pack, i) - median); };
  return {median, median_of(n, folded(stairs), distances, work)};
}

/// Numbers that stand together in memory, as `values`.
template <class T>
auto numbers_at(const T* x) {
  return [=]<class V>(V, int64_t i) { return load<V>(x + i); };
}

/// Calls use(values) for numbers in memory, each so many places after the last.
template <class T, class Use>
auto with_numbers(const T* x, int64_t stride, Use use) {
  if (stride == 1) return use(numbers_at(x));
  return use([=]<class V>(V, int64_t i) {
    const T* const from = x + i * stride;
    if constexpr (lanes_of<V> == 1) return *from;
    if constexpr (lanes_of<V> == 2) return V{*from, from[stride]};
    if constexpr (lanes_of<V> == 4)
      return V{*from, from[stride], from[2 * stride], from[3 * stride]};
  });
}

}  // namespace ozr
