// Gaussian numbers of either precision, for distributions that are made from them.
#pragma once

#include "random/distributions/frame.h"

namespace ozr {

inline int32_t draw_gaussian(int32_t method, rsgStreamState* stream, int32_t n, double* r, double a,
                             double sigma) {
  return _rsgdRngGaussian(method, stream, n, r, a, sigma);
}
inline int32_t draw_gaussian(int32_t method, rsgStreamState* stream, int32_t n, float* r, float a,
                             float sigma) {
  return _rsgsRngGaussian(method, stream, n, r, a, sigma);
}

/// By inversion, under the caller's guard with replace_inverse_error_function().
template <class Real>
int32_t draw_by_inversion(GuardedMath& math, rsgStreamState* stream, int32_t n, Real* r, Real a,
                          Real sigma) {
  using Math = VectorMath<Real>;
  const int32_t status = draw(stream, n, r, -1, 1);
  if (status < 0) return status;
  math.block(Math::erfinv, n, r, r);
  constexpr Real root_of_two = 1.4142135623730951;
  const Real scale = root_of_two * sigma;
  transform(n, r, r, [=](auto x) { return x * scale + a; });
  return status;
}

}  // namespace ozr
