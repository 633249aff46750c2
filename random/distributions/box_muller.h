// Box and Muller's transform: two uniform numbers u1 and u2 give two independent normal ones,
//
//   R sin t and R cos t,  R = sqrt(-2 ln u1),  t = 2 pi u2.
#pragma once

#include "random/distributions/frame.h"

namespace ozr {

template <class Real>
inline constexpr Real two_pi = 6.283185307179586;

/// R from ln u1.
template <class V>
V radius_from(V log) {
  return square_root(0 - (log + log));
}

/// The numbers u stay: an error callback knows the logarithm of 0 by its argument.
template <class Real>
void compute_radii(GuardedMath& math, int32_t n, const Real* u, Real* r) {
  using Math = VectorMath<Real>;
  math.block(Math::ln, n, u, r);
  transform(n, r, r, [](auto log) { return radius_from(log); });
}

/// Both normal numbers of each pair, at most half a block of pairs.
template <class Real>
void normal_pairs(GuardedMath& math, int32_t n, const Real* pairs, Real* r) {
  using Math = VectorMath<Real>;
  if (n < 1) return;
  Real u[block_size / 2], radius[block_size / 2], sine[block_size / 2], cosine[block_size / 2];
  split_pairs(n, pairs, u, cosine);
  transform(n, cosine, cosine, [](auto x) { return x * two_pi<Real>; });
  math.block(Math::sin_cos, n, cosine, sine, cosine);
  compute_radii(math, n, u, radius);
  for (int32_t i = 0; i < n; ++i) {
    r[2 * i] = sine[i] * radius[i];
    r[2 * i + 1] = radius[i] * cosine[i];
  }
}

}  // namespace ozr
