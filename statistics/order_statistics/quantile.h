// The quantile of order q lies at h = q (n - 1) among the sorted observations s, between its
// neighbours: (1 - f) s[r] + f s[r + 1] with r the integer and f the fraction of h.
//
// Nothing is sorted for it: only what stands at these ranks is put there, or found by steps where
// there are many numbers.
#pragma once

#include <algorithm>
#include <cstdint>

#include "statistics/order_statistics/radix_sort.h"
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

/// Among so many numbers or more, steps lead to single ones sooner than putting them into place;
/// where more than a few are wanted, they are all put into place together.
constexpr int64_t many_numbers = 300, few_wanted = 8;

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
    return write_steps(n, stairs, values, steps());
  }
  /// The numbers of two ranks that are neighbours or the same, by steps. These may be wrong by less
  /// than half of the margin.
  Pair<T> numbers_on_steps(int64_t rank, int64_t next, const Guess& guess, int margin = 0) const {
    Landing at = find_landing(guess, n, steps(), rank);
    if (next == at.below + at.count) at.end = lowest_from(n, steps(), at.end) + 1;
    const int64_t count = copy_landing(at, margin, n, steps(), values, work);
    const int64_t ranks[] = {rank - at.below, next - at.below};
    if (count > few_numbers) {
      select_ranks(Contiguous<T>{work}, count, ranks, 2);
      return {work[ranks[0]], work[ranks[1]]};
    }
    T sorted[few_numbers];
    sort_few(work, count, sorted);
    return {sorted[ranks[0]], sorted[ranks[1]]};
  }
  T quantile_on_steps(T order, const Guess& guess, int margin = 0) const {
    const int64_t r = rank_below(order, n);
    const auto [lower, upper] = numbers_on_steps(r, std::min(r + 1, n - 1), guess, margin);
    return quantile(order, n, [=](int64_t rank) { return rank == r ? lower : upper; });
  }
  /// Puts the numbers of some ranks into their places in `work`.
  void select(const int64_t* ranks, int64_t count) const {
    // Sorting so few takes less time than the mispredicted branches of a selection.
    constexpr int64_t very_few = 16;
    if (n <= very_few) {
      T few[very_few];
      bool has_nan = false;
      for (int64_t i = 0; i < n; ++i) few[i] = values(T(), i), has_nan |= few[i] != few[i];
      if (!has_nan) return sort_few(few, n, work);
    }
    for_elements<T>(n, [=, this](auto pack, int64_t i) { store(values(pack, i), work + i); });
    select_ranks(Contiguous<T>{work}, n, ranks, count);
  }
};

template <class T, class Values>
void take_quantiles(const QuantileOrders<T>& orders, int64_t n, Values values, T* work,
                    T* quantiles) {
  const Selection<T, Values> selection{n, values, work};
  if (n >= many_numbers && 0 < orders.count && orders.count <= few_wanted) {
    const auto [low, high] = std::minmax_element(orders.orders, orders.orders + orders.count);
    const Stairs<T> stairs = stairs_between(*low, *high, n, values);
    if (selection.write_steps_of(stairs)) {
      for (int64_t k = 0; k < orders.count; ++k)
        quantiles[k] =
            selection.quantile_on_steps(orders.orders[k], stairs.guess(orders.orders[k]));
      return;
    }
  }
  selection.select(orders.ranks, 2 * orders.count);
  for (int64_t k = 0; k < orders.count; ++k)
    quantiles[k] = quantile(orders.orders[k], n, [=](int64_t rank) { return work[rank]; });
}

template <class T, class Values>
T median_of(int64_t n, Values values, T* work) {
  const T half = T{0.5};
  int64_t ranks[2];
  T median;
  take_ranks(&half, 1, n, ranks);
  take_quantiles({&half, 1, ranks}, n, values, work, &median);
  return median;
}

template <class T, class Values>
T number_of_rank(int64_t rank, int64_t n, Values values, T* work) {
  const Selection<T, Values> selection{n, values, work};
  if (n >= many_numbers) {
    const T order = static_cast<T>(rank) / static_cast<T>(n);
    const Stairs<T> stairs = stairs_between(order, order, n, values);
    if (selection.write_steps_of(stairs))
      return selection.numbers_on_steps(rank, rank, stairs.guess(order)).first;
  }
  selection.select(&rank, 1);
  return work[rank];
}

template <class T, class Values>
auto distances_from(T centre, Values values) {
  return [=](auto pack, int64_t i) { return magnitude(values(pack, i) - centre); };
}

/// The median m, and the median of |x - m|.
template <class T>
struct Spread {
  T median, deviation;
};

/// The same by steps, which may be wrong by less than half of the margin.
template <class T, class Values>
Spread<T> spread_on_steps(const Selection<T, Values>& selection, const Stairs<T>& stairs,
                          int margin = 0) {
  const auto [n, values, work] = selection;
  const Guess guess = stairs.guess(0.5);
  const T half = T{0.5}, median = selection.quantile_on_steps(half, guess, margin);
  const auto distances = distances_from(median, values);
  // The steps tell distances too, but for what is farther out than they reach.
  constexpr int reach = 16000, margin_of_distances = 5;
  if (const int centre = stairs.step_of(median); centre > -reach && centre < reach) {
    fold_steps(n, selection.steps(), centre);
    const T deviation = Selection<T, decltype(distances)>{n, distances, work}.quantile_on_steps(
        half, guess.of_deviation(), margin + margin_of_distances);
    if (deviation < reach / stairs.steps_per_unit) return {median, deviation};
  }
  return {median, median_of(n, distances, work)};
}

template <class T, class Values>
Spread<T> median_spread(int64_t n, Values values, T* work) {
  if (n >= many_numbers) {
    const Selection<T, Values> selection{n, values, work};
    const Stairs<T> stairs = stairs_between(T{0.5}, T{0.5}, n, values);
    if (selection.write_steps_of(stairs)) return spread_on_steps(selection, stairs);
  }
  const T median = median_of(n, values, work);
  return {median, median_of(n, distances_from(median, values), work)};
}

/// Numbers that stand together in memory, as `values`.
template <class T>
auto numbers_at(const T* x) {
  return [=]<class V>(V, int64_t i) { return load<V>(x + i); };
}

/// What would stand at some places if n numbers came into the order of the radix sort. `places` has
/// room for as many again, `work` for n numbers and their steps.
template <class T>
void numbers_of_places(int64_t count, int64_t* places, int64_t n, const T* x, T* work, T* numbers) {
  if (count == 0) return;
  int64_t* const ascending = places + count;
  std::copy_n(places, count, ascending);
  std::sort(ascending, ascending + count);
  const auto order = [=](int64_t place) { return static_cast<T>(place) / static_cast<T>(n); };
  const auto values = numbers_at(x);
  const Selection<T, decltype(values)> selection{n, values, work};
  if (n >= many_numbers && count <= few_wanted) {
    const Stairs<T> stairs =
        stairs_between(order(ascending[0]), order(ascending[count - 1]), n, values);
    if (selection.write_steps_of(stairs)) {
      bool has_zero = false;
      for (int64_t k = 0; k < count; ++k) {
        const Guess guess = stairs.guess(order(places[k]));
        numbers[k] = selection.numbers_on_steps(places[k], places[k], guess).first;
        has_zero |= numbers[k] == 0;
      }
      if (!has_zero) return;  // or its sign would be in question
    }
  }
  const auto keys = reinterpret_cast<BitsOf<T>*>(work);
  for (int64_t i = 0; i < n; ++i) keys[i] = key_of(x[i]);
  select_ranks(Contiguous<BitsOf<T>>{keys}, n, ascending, count);
  for (int64_t k = 0; k < count; ++k) numbers[k] = number_of<T>(keys[places[k]]);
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
