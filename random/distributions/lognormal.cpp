// Lognormal numbers: b + beta e^x, x being Gaussian. Method 0 takes both numbers of each pair of
// the Box-Muller transform, any other one inverts the distribution function.
#include "random/distributions/frame.h"
#include "random/distributions/gaussian.h"

namespace ozr {
namespace {

template <class Real>
int32_t lognormal(int32_t method, rsgStreamState* stream, int32_t n, Real* r, Real a, Real sigma,
                  Real b, Real beta) {
  using Math = VectorMath<Real>;
  const int32_t status = draw_gaussian(
      method == RSG_LOGNORMAL_PAIRS ? RSG_BOX_MULLER_PAIRS : RSG_INVERSION, stream, n, r, a, sigma);
  if (status < 0) return status;
  const SubnormalGuard guard;  // no ErrorGuard: an overflow is the caller's to hear of
  Math::block(Math::exp, n, r, r);
  transform(n, r, r, [=](auto x) { return at_least(b, x * beta + b); });
  return status;
}

}  // namespace
}  // namespace ozr

OZR_ENTRIES(Lognormal, ozr::lognormal, 4)
