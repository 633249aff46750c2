// Symmetric matrices in the storage forms of the statistics routines.
#pragma once

#include <cmath>
#include <cstdint>

#include "ozr_statistics.h"

namespace ozr {

template <class T>
struct SymmetricMatrix {
  T* entries;
  int64_t p;
  int64_t storage;  // a storage word, of which the bits count

  bool is_full() const {
    return (storage & (RSG_SS_PACKED_BY_ROWS | RSG_SS_PACKED_BY_COLUMNS)) == 0;
  }

  /// The place of entry (i, j), i <= j.
  int64_t place(int64_t i, int64_t j) const {
    if ((storage & RSG_SS_PACKED_BY_ROWS) != 0) return i * (2 * p - i - 1) / 2 + j;
    if ((storage & RSG_SS_PACKED_BY_COLUMNS) != 0) return j * (j + 1) / 2 + i;
    return i * p + j;
  }
  T get(int64_t i, int64_t j) const { return entries[place(i, j)]; }
  void set(int64_t i, int64_t j, T value) const {
    entries[place(i, j)] = value;
    if (is_full()) entries[j * p + i] = value;
  }
};

/// sqrt(a b), as between the covariance of two variables and their correlation. Where the product
/// leaves the normal range, the roots don't.
inline double geometric_mean(double a, double b) {
  const double product = a * b;
  return std::isnormal(product) ? std::sqrt(product) : std::sqrt(a) * std::sqrt(b);
}

}  // namespace ozr
