// Sorting and selection in place by comparisons, over elements wherever they stand.
//
// Elements is a small record by value: key(i) is what element i is ordered by, get(i) and set(i, e)
// move it. Where equal keys and NaNs end up follows from the steps.
#pragma once

#include <algorithm>
#include <cstdint>
#include <utility>

namespace ozr {

template <class T>
struct Contiguous {
  T* a;
  T key(int64_t i) const { return a[i]; }
  T get(int64_t i) const { return a[i]; }
  void set(int64_t i, T value) const { a[i] = value; }
};

template <class T>
struct Strided {
  T* a;
  int64_t step;
  T key(int64_t i) const { return a[i * step]; }
  T get(int64_t i) const { return a[i * step]; }
  void set(int64_t i, T value) const { a[i * step] = value; }
};

struct Range {
  int64_t first, last;
};

template <class Elements>
void exchange(Elements e, int64_t i, int64_t j) {
  const auto kept = e.get(i);
  e.set(i, e.get(j)), e.set(j, kept);
}

/// Splits [l, r], at least three elements, about the median of the first, the middle and the last:
/// no key up to `last` of the left part is greater than it, and none from `first` of the right part
/// on is smaller. What lies between equals it.
template <class Elements>
std::pair<Range, Range> split(Elements e, int64_t l, int64_t r) {
  const auto order = [&](int64_t i, int64_t j) {
    if (e.key(i) > e.key(j)) exchange(e, i, j);
  };
  exchange(e, (l + r) >> 1, l + 1);
  order(l, r), order(l + 1, r), order(l, l + 1);
  // The outer two stop the scans.
  const auto pivot = e.key(l + 1);
  int64_t i = l + 1, j = r;
  for (;;) {
    do ++i;
    while (e.key(i) < pivot);
    do --j;
    while (e.key(j) > pivot);
    if (j < i) break;
    exchange(e, i, j);
  }
  exchange(e, l + 1, j);
  return {{l, j - 1}, {i, r}};
}

/// Sorts n elements, but for the order within ranges that are not wanted.
template <class Elements, class Wanted>
void sort_ranges(Elements e, int64_t n, Wanted is_wanted) {
  Range pending[64];  // the larger parts: at most half of the range goes on each time
  int count = 0;
  Range range{0, n - 1};
  for (;;) {
    while (range.last - range.first >= 7 && is_wanted(range)) {
      const auto [left, right] = split(e, range.first, range.last);
      const bool right_is_larger = right.last - right.first >= left.last - left.first;
      pending[count++] = right_is_larger ? right : left;
      range = right_is_larger ? left : right;
    }
    // Here range has fewer than eight elements, or nothing in it is wanted.
    for (int64_t j = range.first + 1; j <= range.last && range.last - range.first < 7; ++j) {
      const auto element = e.get(j);
      const auto key = e.key(j);
      int64_t i = j - 1;
      for (; i >= range.first && e.key(i) > key; --i) e.set(i + 1, e.get(i));
      e.set(i + 1, element);
    }
    if (count == 0) return;
    range = pending[--count];
  }
}

template <class Elements>
void quick_sort(Elements e, int64_t n) {
  sort_ranges(e, n, [](Range) { return true; });
}

/// Puts the elements of some ranks, which ascend from 0, into their places, between smaller and
/// greater ones.
template <class Elements>
void select_ranks(Elements e, int64_t n, const int64_t* ranks, int64_t count) {
  sort_ranges(e, n, [=](Range range) {
    const int64_t* const next = std::lower_bound(ranks, ranks + count, range.first);
    return next != ranks + count && *next <= range.last;
  });
}

/// Puts the element of rank k, counted from 0, into place k, between smaller and greater ones.
template <class Elements>
void select_rank(Elements e, int64_t n, int64_t k) {
  Range range{0, n - 1};
  while (range.last > range.first + 1) {
    const auto [left, right] = split(e, range.first, range.last);
    // Between the parts stands what has its place already.
    if (left.last + 1 >= k) range.last = left.last;
    if (left.last + 1 <= k) range.first = right.first;
  }
  if (range.last == range.first + 1 && e.key(range.first) > e.key(range.last))
    exchange(e, range.first, range.last);
}

constexpr int64_t few_numbers = 32;

/// Sorts up to few_numbers by counting what stands before each. No jump depends on the numbers, so
/// that it takes a third of the time of the others; but there must be no NaNs.
template <class T>
void sort_few(const T* x, int64_t n, T* sorted) {
  int32_t places[few_numbers];
  for (int64_t i = 0; i < n; ++i) {
    int32_t place = 0;
    for (int64_t j = 0; j < i; ++j) {
      const int32_t is_before = x[j] <= x[i];
      place += is_before, places[j] += 1 - is_before;
    }
    places[i] = place;
  }
  for (int64_t i = 0; i < n; ++i) sorted[places[i]] = x[i];
}

}  // namespace ozr
