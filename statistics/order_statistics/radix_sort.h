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

/// Sorts n numbers into ascending order: -0 before +0, NaNs with a sign first and others last.
/// `temporary` has room for n numbers. The status is an error when there is nothing to sort.
template <class T>
int32_t radix_sort(T* data, T* temporary, int64_t n) {
  if (data == nullptr || temporary == nullptr) return radix_no_array;
  if (n < 1) return radix_bad_count;

  // As unsigned integers, the keys have the order of the numbers.
  using Key = BitsOf<T>;
  const auto key_of = [](Key bits) {
    return (bits & sign_bit<T>) != 0 ? ~bits : bits | sign_bit<T>;
  };
  const auto bits_of = [](Key key) { return (key & sign_bit<T>) != 0 ? key ^ sign_bit<T> : ~key; };

  constexpr int64_t few = 128;  // to clear the counters would take longer than to sort them
  if (n <= few) {
    std::sort(data, data + n, [=](T a, T b) {
      return key_of(std::bit_cast<Key>(a)) < key_of(std::bit_cast<Key>(b));
    });
    return 0;
  }

  // Each half of 32 bits has digits of 11, 11 and 10 bits.
  constexpr int digits = 3 * sizeof(T) / 4, buckets = 2048;
  const auto digit = [](Key key, int k) {
    constexpr int shifts[] = {0, 11, 22, 32, 43, 54};
    return static_cast<size_t>(key >> shifts[k]) & (k % 3 == 2 ? buckets / 2 - 1 : buckets - 1);
  };

  int64_t places[digits][buckets] = {};
  for (int64_t i = 0; i < n; ++i) {
    const Key key = key_of(std::bit_cast<Key>(data[i]));
    data[i] = std::bit_cast<T>(key);
    for (int k = 0; k < digits; ++k) ++places[k][digit(key, k)];
  }
  for (auto& digit_places : places) {
    int64_t place = 0;
    for (int64_t& count : digit_places) place += std::exchange(count, place);
  }
  T *from = data, *to = temporary;
  for (int k = 0; k < digits; ++k, std::swap(from, to)) {
    for (int64_t i = 0; i < n; ++i) {
      const Key key = std::bit_cast<Key>(from[i]);
      to[places[k][digit(key, k)]++] = std::bit_cast<T>(k == digits - 1 ? bits_of(key) : key);
    }
  }
  if (from != data) std::memcpy(data, from, n * sizeof(T));
  return 0;
}

}  // namespace ozr
