// Cauchy numbers: a + beta tan v, v being uniform in [-pi/2, pi/2).
#include "random/distributions/frame.h"

namespace ozr {
namespace {

template <class Real>
int32_t cauchy(int32_t, rsgStreamState* stream, int32_t n, Real* r, Real a, Real beta) {
  using Math = VectorMath<Real>;
  constexpr Real half_pi = 1.5707963267948966;
  const int32_t status = draw(stream, n, r, -half_pi, half_pi);
  if (status < 0) return status;
  const SubnormalGuard guard;
  Math::block(Math::tan, n, r, r);
  transform(n, r, r, [=](auto y) { return y * beta + a; });
  return status;
}

}  // namespace
}  // namespace ozr

OZR_ENTRIES(Cauchy, ozr::cauchy, 2)
