// Exponential numbers: a - beta ln u, u being uniform in [0, 1).
#include "random/distributions/exponential.h"

namespace ozr {
namespace {

template <class Real>
int32_t exponential(int32_t, rsgStreamState* stream, int32_t n, Real* r, Real a, Real beta) {
  GuardedMath math(replace_logarithm<Real>);
  const int32_t status = draw_logarithms(math, stream, n, r);
  if (status < 0) return status;
  transform(n, r, r, [=](auto y) { return at_least(a, a - y * beta); });
  return status;
}

}  // namespace
}  // namespace ozr

OZR_ENTRIES(Exponential, ozr::exponential, 2)
