// Rayleigh numbers: a + beta sqrt(-ln u), u being uniform in [0, 1).
#include "random/distributions/exponential.h"

namespace ozr {
namespace {

template <class Real>
int32_t rayleigh(int32_t, rsgStreamState* stream, int32_t n, Real* r, Real a, Real beta) {
  using Math = VectorMath<Real>;
  return power_of_exponential(stream, n, r, a, beta,
                              [=](auto& math) { math.block(Math::sqrt, n, r, r); });
}

}  // namespace
}  // namespace ozr

OZR_ENTRIES(Rayleigh, ozr::rayleigh, 2)
