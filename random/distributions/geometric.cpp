// Geometric numbers: the failures before the first success with probability p. For a uniform u that
// is the whole part of ln u / ln(1 - p).
#include "random/distributions/frame.h"
#include "random/distributions/prepared.h"

namespace ozr {
namespace {

int32_t geometric(rsgStreamState* stream, int32_t n, int32_t* r, double p) {
  using Math = VectorMath<float>;
  const auto scale =
      prepared(std::array{p}, [=] { return static_cast<float>(1 / __rsgdLn(1 - p)); });
  GuardedMath math(replace_logarithm<float>);
  return make_from_uniform<float>(stream, n, r, [&](int32_t count, float* u, int32_t* to) {
    math.block(Math::ln, count, u, u);
    transform_to_integers(count, u, to, [=](auto ln_u) { return ln_u * scale; });
  });
}

}  // namespace
}  // namespace ozr

[[gnu::flatten]] int32_t _rsgiRngGeometric(int32_t, rsgStreamState* stream, int32_t n, int32_t* r,
                                           double p) {
  if (n != 1) return ozr::call_apart<ozr::geometric>(stream, n, r, p);
  return ozr::geometric(stream, 1, r, p);
}
