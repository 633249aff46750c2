// Loops over arrays, in packs and single elements: a formula for every element, and sums.
#pragma once

#include <cstdint>

#include "numeric/formulas.h"

namespace ozr {

/// Calls step(V(), i) for packs V that cover the elements i from 0 to n - 1.
template <class T, class Step>
inline void for_elements(int64_t n, Step step) {
  constexpr int lanes = lanes_of<PackOf<T>>;
  int64_t i = 0;
  for (; i + lanes <= n; i += lanes) step(PackOf<T>(), i);
  for (; i < n; ++i) step(T(), i);
}

/// r[i] = formula(x[i]) for n elements. The formula is a template over its value type.
template <class Real, class Formula>
inline void transform(int64_t n, const Real* x, Real* r, Formula formula) {
  for_elements<Real>(n, [=](auto pack, int64_t i) {
    using V = decltype(pack);
    store<V>(formula(load<V>(x + i)), r + i);
  });
}

/// r[i] = formula(x[i], y[i]).
template <class Real, class Formula>
inline void transform(int64_t n, const Real* x, const Real* y, Real* r, Formula formula) {
  for_elements<Real>(n, [=](auto pack, int64_t i) {
    using V = decltype(pack);
    store<V>(formula(load<V>(x + i), load<V>(y + i)), r + i);
  });
}

/// Cuts toward zero. What no 32-bit integer holds, a NaN too, becomes the least of them.
inline int32_t truncate(double x) { return _mm_cvttsd_si32(_mm_set_sd(x)); }
inline int32_t truncate(float x) { return _mm_cvttss_si32(_mm_set_ss(x)); }

/// r[i] = formula(x[i]), cut toward zero. The floats may stand where the results go.
template <class Formula>
inline void transform_to_integers(int64_t n, const float* x, int32_t* r, Formula formula) {
  int64_t i = 0;
  for (; i + 4 <= n; i += 4) {
    const __m128i four = _mm_cvttps_epi32(formula(load<Float4>(x + i)));
    _mm_storeu_si128(reinterpret_cast<__m128i*>(r + i), four);
  }
  for (; i < n; ++i) r[i] = truncate(formula(load<float>(x + i)));
}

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
