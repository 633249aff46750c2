// Laplace numbers: a - beta ln u or a + beta ln u, u being uniform in [0, 1). A second uniform
// number s tells the sign: up to 1/2 the result lies above a.
#include "random/distributions/frame.h"

namespace ozr {
namespace {

template <class Real>
int32_t laplace(int32_t, rsgStreamState* stream, int32_t n, Real* r, Real a, Real beta) {
  using Math = VectorMath<Real>;
  GuardedMath math(replace_logarithm<Real>);
  Real pairs[2 * block_size], sign[block_size];
  int32_t status;
  do {
    const int32_t count = std::clamp(n, 0, block_size);
    status = draw(stream, 2 * count, pairs);
    if (status < 0) return status;
    split_pairs(count, pairs, r, sign);
    math.block(Math::ln, count, r, r);
    const auto finish = [=](auto y, auto s) {
      using V = decltype(y);
      return select<V>(s <= Real(0.5), all_lanes<V>(0 - beta), all_lanes<V>(beta)) * y + a;
    };
    transform(count, r, sign, r, finish);
    n -= count;
    r += count;
  } while (n > 0);
  return status;
}

}  // namespace
}  // namespace ozr

OZR_ENTRIES(Laplace, ozr::laplace, 2)
