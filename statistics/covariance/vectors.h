// Inner loops over the elements of vectors, in packs.
#pragma once

#include "vector_math/control/packs.h"

namespace ozr {

/// y += factor x.
template <class T>
inline void add_multiple(int64_t n, T factor, const T* x, T* y) {
  for_elements<T>(n, [=](auto pack, int64_t i) {
    using V = decltype(pack);
    store(load<V>(y + i) + load<V>(x + i) * factor, y + i);
  });
}

/// The sum of x y, in several partial sums.
template <class T>
inline T dot(int64_t n, const T* x, const T* y) {
  using V = PackOf<T>;
  constexpr int lanes = lanes_of<V>;
  V even = all_lanes<V>(0), odd = even;
  int64_t i = 0;
  for (; i + 2 * lanes <= n; i += 2 * lanes) {
    even += load<V>(x + i) * load<V>(y + i);
    odd += load<V>(x + i + lanes) * load<V>(y + i + lanes);
  }
  const V both = even + odd;
  T sum = 0;
  for (int lane = 0; lane < lanes; ++lane) sum += both[lane];
  for (; i < n; ++i) sum += x[i] * y[i];
  return sum;
}

}  // namespace ozr
