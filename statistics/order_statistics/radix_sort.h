// Sorting in linear time, by the encodings.
#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>
#include <utility>

#include "numeric/packs.h"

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

/// Sorts by one digit of the keys after the other, the lowest first. Digits that all keys share, as
/// the last ones of rounded numbers, take no round.
template <int digit_bits, class T>
void sort_by_digits(T* data, T* temporary, int64_t n) {
  using Key = BitsOf<T>;
  constexpr int digits = (8 * sizeof(T) + digit_bits - 1) / digit_bits, values = 1 << digit_bits;
  const auto digit = [](Key key, int k) {
    return static_cast<size_t>(key >> k * digit_bits) & (values - 1);
  };
  int64_t places[digits][values] = {};
  for (int64_t i = 0; i < n; ++i) {
    const Key key = key_of(data[i]);
    data[i] = from_bits<T>(key);
    for (int k = 0; k < digits; ++k) ++places[k][digit(key, k)];
  }
  const auto is_shared = [&](int k) { return places[k][digit(bits(data[0]), k)] == n; };
  int last = digits - 1;  // in this round keys become numbers again
  while (last > 0 && is_shared(last)) --last;
  T *from = data, *to = temporary;
  for (int k = 0; k <= last; ++k) {
    if (k < last && is_shared(k)) continue;
    int64_t place = 0;
    for (int64_t& count : places[k]) place += std::exchange(count, place);
    for (int64_t i = 0; i < n; ++i) {
      const Key key = bits(from[i]);
      to[places[k][digit(key, k)]++] = k == last ? number_of<T>(key) : from_bits<T>(key);
    }
    std::swap(from, to);
  }
  if (from != data) std::memcpy(data, from, n * sizeof(T));
}

/// Sorts n numbers into ascending order: -0 before +0, NaNs with a sign first and others last.
/// `temporary` has room for n numbers. The status is an error when there is nothing to sort.
template <class T>
int32_t radix_sort(T* data, T* temporary, int64_t n) {
  if (data == nullptr || temporary == nullptr) return radix_no_array;
  if (n < 1) return radix_bad_count;
  // Long digits take fewer rounds, but to clear and add up their counters takes as long as it does
  // to sort some thousand numbers.
  if (n <= 128)
    std::sort(data, data + n, [](T a, T b) { return key_of(a) < key_of(b); });
  else if (n <= 2048)
    sort_by_digits<8>(data, temporary, n);
  else
    sort_by_digits<11>(data, temporary, n);
  return 0;
}

}  // namespace ozr
