// Geometric numbers: the failures before the first success with probability p. For a uniform u that
// is the whole part of ln u / ln(1 - p).
#include "random/distributions/frame.h"

int32_t _rsgiRngGeometric(int32_t, rsgStreamState* stream, int32_t n, int32_t* r, double p) {
  using Math = ozr::VectorMath<float>;
  const auto scale = static_cast<float>(1 / __rsgdLn(1 - p));
  const ozr::ErrorGuard guard(ozr::replace_logarithm<float>);
  float x[ozr::block_size];
  int32_t status = 0;
  for (int32_t count; n > 0; n -= count, r += count) {
    count = std::min(n, ozr::block_size);
    status = ozr::draw(stream, count, x);
    if (status < 0) return status;
    Math::block(Math::ln, count, x, x);
    ozr::transform_to_integers(count, x, r, [=](auto ln_u) { return ln_u * scale; });
  }
  return status;
}
