// Laplace numbers: a - beta ln u or a + beta ln u, u being uniform in [0, 1). A second uniform
// number s tells the sign: up to 1/2 the result lies above a.
#include "random/distributions/frame.h"

namespace ozr {
namespace {

template <class Real>
int32_t laplace(int32_t, rsgStreamState* stream, int32_t n, Real* r, Real a, Real beta) {
  using Math = VectorMath<Real>;
  GuardedMath math(replace_logarithm<Real>);
  return by_blocks(std::max(n, 0), [=, &math](int32_t first, int32_t count) {
    Real pairs[2 * block_size], sign[block_size];
    const int32_t status = draw(stream, 2 * count, pairs);
    if (status < 0) return status;
    split_pairs(count, pairs, r + first, sign);
    math.block(Math::ln, count, r + first, r + first);
    // By the bits: a processor guesses the branch for a single number wrong half of the time.
    const auto finish = [=](auto y, auto s) {
      using V = decltype(y);
      const V above = all_lanes<V>(0 - beta), below = all_lanes<V>(beta);
      const BitsOf<V> chosen = BitsOf<V>{} - ones_where<V>(s <= Real(0.5));
      return from_bits<V>((bits(above) & chosen) | (bits(below) & ~chosen)) * y + a;
    };
    transform(count, r + first, sign, r + first, finish);
    return status;
  });
}

}  // namespace
}  // namespace ozr

OZR_ENTRIES(Laplace, ozr::laplace, 2)
