// Gumbel numbers, the distribution of smallest values: a + beta ln e, e being exponential.
#include "random/distributions/exponential.h"

namespace ozr {
namespace {

template <class Real>
int32_t gumbel(int32_t, rsgStreamState* stream, int32_t n, Real* r, Real a, Real beta) {
  using Math = VectorMath<Real>;
  GuardedMath math(replace_logarithm<Real>);
  const int32_t status = draw_logarithms(math, stream, n, r);
  if (status < 0) return status;
  transform(n, r, r, [](auto y) { return at_least(Real(0), 0 - y); });
  math.block(Math::ln, n, r, r);
  transform(n, r, r, [=](auto y) { return y * beta + a; });
  return status;
}

}  // namespace
}  // namespace ozr

OZR_ENTRIES(Gumbel, ozr::gumbel, 2)
