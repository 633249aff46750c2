// Sorting in linear time, by the encodings.
#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>
#include <limits>
#include <type_traits>
#include <utility>

#include "numeric/packs.h"
#include "numeric/sorting.h"

namespace ozr {

constexpr int32_t radix_no_array = -8, radix_bad_count = -6;

/// As unsigned integers, the keys have the order of the numbers.
template <class T>
BitsOf<T> key_of(T x) {
  return (bits(x) & sign_bit<T>) != 0 ? ~bits(x) : bits(x) | sign_bit<T>;
}
template <class T>
T number_of(BitsOf<T> key) {
  return from_bits<T>((key & sign_bit<T>) != 0 ? key ^ sign_bit<T> : ~key);
}

/// What elements are sorted by: a number itself, or that which takes a weight along.
template <class T>
struct WeightedValue {
  T value, weight;
};
template <class T>
T& value_of(T& x) {
  return x;
}
template <class T>
T& value_of(WeightedValue<T>& x) {
  return x.value;
}

/// Sorts keys by their bits from `first` to `end`, one digit after the other, the lowest first.
/// Returns where they stand then: `from` or `to`.
template <int digit_bits, class Element>
Element* sort_keys(Element* from, Element* to, int64_t n, int first, int end) {
  constexpr int values = 1 << digit_bits;
  for (; first < end; first += digit_bits) {
    const auto digit = [=](Element& x) { return bits(value_of(x)) >> first & (values - 1); };
    int64_t places[values] = {}, place = 0;
    for (int64_t i = 0; i < n; ++i) ++places[digit(from[i])];
    for (int64_t& count : places) place += std::exchange(count, place);
    for (int64_t i = 0; i < n; ++i) to[places[digit(from[i])]++] = from[i];
    std::swap(from, to);
  }
  return from;
}

/// Sorts keys of which few stand behind greater ones. Gives up, and returns false, when more than n
/// would have to move.
template <class Element>
bool sort_nearly_sorted_keys(Element* data, int64_t n) {
  const auto key = [=](int64_t i) { return bits(value_of(data[i])); };
  int64_t moves = 0;
  for (int64_t i = 1; i < n; ++i) {
    if (key(i - 1) <= key(i)) continue;
    const Element element = data[i];
    const auto own_key = key(i);
    int64_t k = i;
    for (; k > 0 && key(k - 1) > own_key; --k) data[k] = data[k - 1];
    data[k] = element;
    moves += i - k;
    if (moves > n) return false;
  }
  return true;
}

/// Sorts by the digits of the keys. These begin where the keys begin to differ, and end where they
/// end: rounded numbers have fewer of them. As many bits of the fraction as n has tell nearly all
/// numbers apart, unless most of them lie close together.
template <int digit_bits, class Element>
void sort_by_digits(Element* data, Element* temporary, int64_t n) {
  using T = std::remove_reference_t<decltype(value_of(*data))>;
  using Key = BitsOf<T>;
  Key common = ~Key{0}, any = 0;
  for (int64_t i = 0; i < n; ++i) {
    const Key key = key_of(value_of(data[i]));
    common &= key, any |= key;
    value_of(data[i]) = from_bits<T>(key);
  }
  const Key differing = common ^ any;
  const int end = static_cast<int>(std::bit_width(differing));
  const int lowest = std::min(std::countr_zero(differing), end);
  constexpr int fraction_bits = std::numeric_limits<T>::digits - 1;
  const int telling = std::min(end, fraction_bits) - std::bit_width(static_cast<uint64_t>(n));
  const int digits = (end - telling + digit_bits - 1) / digit_bits;
  const int first = std::max(lowest, end - digits * digit_bits);

  Element* sorted = sort_keys<digit_bits>(data, temporary, n, first, end);
  if (first > lowest && !sort_nearly_sorted_keys(sorted, n))
    sorted = sort_keys<digit_bits>(sorted, sorted == data ? temporary : data, n, lowest, end);
  for (int64_t i = 0; i < n; ++i) {
    Element element = sorted[i];
    value_of(element) = number_of<T>(bits(value_of(element)));
    data[i] = element;
  }
}

template <class Element>
void sort_by_digits(Element* data, Element* temporary, int64_t n) {
  // Long digits take fewer rounds, but their counters are slower to reach and to add up.
  if (n < 4096)
    sort_by_digits<8>(data, temporary, n);
  else
    sort_by_digits<11>(data, temporary, n);
}

/// Sorts n numbers into ascending order: -0 before +0, NaNs with a sign first and others last.
/// `temporary` has room for n numbers. The status is an error when there is nothing to sort.
template <class T>
int32_t radix_sort(T* data, T* temporary, int64_t n) {
  if (data == nullptr || temporary == nullptr) return radix_no_array;
  if (n < 1) return radix_bad_count;
  if (n <= 128)
    std::sort(data, data + n, [](T a, T b) { return key_of(a) < key_of(b); });
  else
    sort_by_digits(data, temporary, n);
  return 0;
}

/// Sorts what read() writes to `data`. NaNs, zeros of both signs and equal values of unequal weight
/// stand where a quick sort leaves them: it is left out only where there are none.
template <class Element, class Read>
void sort_like_quick_sort(Element* data, Element* temporary, int64_t n, Read read) {
  struct ByValue : Contiguous<Element> {
    auto key(int64_t i) const { return value_of(this->a[i]); }
  };
  constexpr int64_t many = 300;
  read();
  if (n >= many) {
    sort_by_digits(data, temporary, n);
    const auto order_matters = [](Element& a, Element& b) {
      return !(value_of(a) < value_of(b)) && std::memcmp(&a, &b, sizeof a) != 0;
    };
    if (std::adjacent_find(data, data + n, order_matters) == data + n) return;
    read();
  }
  quick_sort(ByValue{{data}}, n);
}

}  // namespace ozr
