// Weibull numbers of the shape alpha: a + beta (-ln u)^(1/alpha), u being uniform in [0, 1).
#include "random/distributions/exponential.h"

namespace ozr {
namespace {

template <class Real>
int32_t weibull(int32_t, rsgStreamState* stream, int32_t n, Real* r, Real alpha, Real a,
                Real beta) {
  using Math = VectorMath<Real>;
  return power_of_exponential(stream, n, r, a, beta, [=](auto& math) {
    if (alpha != 1) math.block(Math::powx, n, r, 1 / alpha, r);
  });
}

}  // namespace
}  // namespace ozr

OZR_ENTRIES(Weibull, ozr::weibull, 3)
