// The order into which merging sorted lists one after the other brings their entries, without
// merging them: few places of it are found in far less time.
//
// Of equal values, those of later lists come first. An entry's lowest rank is the sum of its own
// and those of its predecessors in the other lists; its highest rank is its own and what precedes
// its successors there.
#pragma once

#include <algorithm>
#include <cstdint>

#include "statistics/order_statistics/quantile_summary.h"

namespace ozr {

template <class T>
struct MergeOrder {
  static constexpr int most_lists = 64;
  /// A place stands behind so many entries of each list.
  struct Place {
    int64_t before[most_lists];
  };

  RankedList<T> lists[most_lists];
  int list_count = 0;

  /// Whether the order is that of the values: NaNs stand where merging leaves them.
  bool is_by_value() const {
    return std::all_of(lists, lists + list_count, [](const RankedList<T>& list) {
      bool ascends = list.entries[0].value == list.entries[0].value;
      for (int64_t k = 1; k < list.count; ++k)
        ascends &= list.entries[k - 1].value <= list.entries[k].value;
      return ascends;
    });
  }

  Place end() const {
    Place place;
    for (int l = 0; l < list_count; ++l) place.before[l] = lists[l].count;
    return place;
  }
  bool is_begin(const Place& place) const {
    return std::all_of(place.before, place.before + list_count, [](int64_t k) { return k == 0; });
  }
  bool is_end(const Place& place) const { return next_list(place) < 0; }

  /// The list of the entry that follows a place, or -1.
  int next_list(const Place& place) const {
    int next = -1;
    for (int l = list_count - 1; l >= 0; --l)
      if (place.before[l] < lists[l].count &&
          (next < 0 || value(l, place.before[l]) < value(next, place.before[next])))
        next = l;
    return next;
  }
  const RankedValue<T>& entry(const Place& place) const {
    const int l = next_list(place);
    return lists[l].entries[place.before[l]];
  }
  Place previous(Place place) const {
    int previous = -1;
    for (int l = list_count - 1; l >= 0; --l)
      if (place.before[l] > 0 && (previous < 0 || value(l, place.before[l] - 1) >=
                                                      value(previous, place.before[previous] - 1)))
        previous = l;
    --place.before[previous];
    return place;
  }

  /// The middle of the ranks of the entry that follows a place.
  T middle(const Place& place) const { return middle(place, next_list(place)); }

  /// The first place up to `last` where the test of the middle fails; it holds for all before.
  template <class Test>
  Place first_without(Place last, Test holds) const {
    Place first{}, at;
    for (;;) {
      int widest = 0;
      const auto width = [&](int l) { return last.before[l] - first.before[l]; };
      for (int l = 1; l < list_count; ++l)
        if (width(l) > width(widest)) widest = l;
      if (width(widest) == 0) return first;
      at.before[widest] = first.before[widest] + width(widest) / 2;
      const T x = value(widest, at.before[widest]);
      for (int l = 0; l < list_count; ++l)
        if (l != widest) at.before[l] = count_before(x, l, l > widest, first.before[l], width(l));
      const bool goes_on = holds(middle(at, widest));
      std::copy_n(at.before, list_count, goes_on ? first.before : last.before);
      if (goes_on) ++first.before[widest];
    }
  }

 private:
  T value(int l, int64_t k) const { return lists[l].entries[k].value; }

  /// How many entries of list l stand before x: at least `first`, and up to `width` more.
  int64_t count_before(T x, int l, bool equals_too, int64_t first, int64_t width) const {
    const RankedValue<T>* const from = lists[l].entries + first;
    const auto is_before = [=](const RankedValue<T>& entry) {
      return equals_too ? entry.value <= x : entry.value < x;
    };
    return std::partition_point(from, from + width, is_before) - lists[l].entries;
  }

  T middle(const Place& place, int next) const {
    int64_t ranks = 0;
    for (int l = 0; l < list_count; ++l) {
      const RankedValue<T>* const entries = lists[l].entries;
      const int64_t k = place.before[l], count = lists[l].count;
      if (l == next)
        ranks += entries[k].low + entries[k].high;
      else
        ranks += (k > 0 ? entries[k - 1].low : 0) +
                 (k < count ? entries[k].high - 1 : entries[count - 1].high);
    }
    return static_cast<T>(ranks) * T{0.5};
  }
};

}  // namespace ozr
