// The inner loops of the moments: each kernel folds observations into running moments.
#pragma once

#include <cstdint>

#include "statistics/task/observations.h"

namespace ozr {

/// Moments of one variable. mean and raw_2 to raw_4 are weighted averages of x to x^4; central_2 to
/// central_4 are weighted sums of powers of the distances from the mean, not divided by anything.
enum Moment { mean, raw_2, raw_3, raw_4, central_2, central_3, central_4 };
constexpr int moment_count = 7;

/// Running moments of all observations that were folded in. Begins with zeros everywhere.
template <class T>
struct Moments {
  T weight, squared_weight;  // sums over the observations; their number where there are no weights
  T* of[moment_count];       // for each variable; kernels touch those of their level only
  /// p x p, of which the lower triangle by rows holds the weighted sums of products of the
  /// distances from the means. Kernels with cross-products also need room for the distances in
  /// moment_tile observations.
  T* cross;
  T* distances;
};
constexpr int64_t moment_tile = 32;

enum class MomentMethod {
  one_pass,   // means and central sums move along with every observation
  fast,       // sums of powers
  known_mean  // sums about a mean that is given in of[mean] and only read
};

/// Sets of moments, as bits.
template <class... Moments>
constexpr uint8_t set_of(Moments... moments) {
  return (0 | ... | (1 << moments));
}

/// Which moments a kernel of each method keeps: those of the smallest level that has all needed.
constexpr int levels = 4;
constexpr uint8_t kept_moments[][levels] = {
    {set_of(mean), set_of(mean, central_2), set_of(mean, raw_2, central_2),
     set_of(mean, raw_2, raw_3, raw_4, central_2, central_3, central_4)},
    {set_of(mean), set_of(mean, raw_2), set_of(mean, raw_2, raw_3),
     set_of(mean, raw_2, raw_3, raw_4)},
    {set_of(central_2), set_of(central_2, central_3), set_of(central_2, central_3, central_4),
     set_of(raw_2, raw_3, raw_4, central_2, central_3, central_4)}};

/// Folds the observations from first to end - 1, one after another in every moment: the results do
/// not depend on the storage, nor on how often a kernel was called (the averages of `fast` do, in
/// their last bits). Weights of 0 at the beginning are skipped.
template <class T>
using MomentKernel = void(const Observations<T>& observations, int64_t first, int64_t end,
                          Moments<T>& moments);

/// Only one_pass has kernels with cross-products.
template <class T>
MomentKernel<T>* moment_kernel(MomentMethod method, uint8_t needed_moments, bool weighted,
                               bool cross_products);

}  // namespace ozr
