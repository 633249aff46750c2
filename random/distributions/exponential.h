// What distributions have in common that are made from exponential numbers -ln u, u being uniform
// in [0, 1).
#pragma once

#include "random/distributions/frame.h"

namespace ozr {

/// a - beta ln u.
inline int32_t draw_exponential(rsgStreamState* stream, int32_t n, double* r, double a,
                                double beta) {
  return _rsgdRngExponential(0, stream, n, r, a, beta);
}
inline int32_t draw_exponential(rsgStreamState* stream, int32_t n, float* r, float a, float beta) {
  return _rsgsRngExponential(0, stream, n, r, a, beta);
}

template <class Real>
int32_t draw_logarithms(GuardedMath& math, rsgStreamState* stream, int32_t n, Real* r) {
  const int32_t status = draw(stream, n, r);
  if (status >= 0) math.block(VectorMath<Real>::ln, n, r, r);
  return status;
}

/// a + beta w, where w is a power of -ln u: raise(math) puts it in the place of that.
template <class Real, class Power>
int32_t power_of_exponential(rsgStreamState* stream, int32_t n, Real* r, Real a, Real beta,
                             Power raise) {
  GuardedMath math(replace_singular_logarithm<Real>);
  const int32_t status = draw_logarithms(math, stream, n, r);
  if (status < 0) return status;
  transform(n, r, r, [](auto y) { return 0 - y; });
  raise(math);
  transform(n, r, r, [=](auto w) { return at_least(a, w * beta + a); });
  return status;
}

}  // namespace ozr
