// Folds all observations of a task into one set of moments, on the caller's threads.
#pragma once

#include <algorithm>

#include "ozr_types.h"
#include "statistics/moments/moment_kernels.h"

namespace ozr {

/// Room for the moments of p variables, in elements.
inline int64_t moments_size(int64_t p, bool cross_products) {
  return moment_count * p + (cross_products ? p * p : 0);
}

/// Empty moments in memory of that size.
template <class T>
Moments<T> empty_moments(T* memory, int64_t p, bool cross_products) {
  std::fill_n(memory, moments_size(p, cross_products), T{0});
  Moments<T> moments;
  moments.weight = moments.squared_weight = 0, moments.distances = nullptr;
#pragma GCC unroll 7
  for (int k = 0; k < moment_count; ++k) moments.of[k] = memory + k * p;
  moments.cross = cross_products ? memory + moment_count * p : nullptr;
  return moments;
}

template <class T>
struct Accumulation {
  const Observations<T>& data;
  int64_t n;
  MomentMethod method;
  uint8_t needed;  // the moments, as bits
  bool cross_products;
};

/// Adds the observations to what `total` holds: with known_mean, also that mean. The status is an
/// error when there is no memory.
template <class T>
int32_t accumulate(const Accumulation<T>& task, const ThreaderTable& threader,
                   Moments<double>& total);

}  // namespace ozr
