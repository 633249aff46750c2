// Uniform numbers: doubles and floats as the basic generator delivers them, and integers.
#include "random/distributions/frame.h"

namespace ozr {
namespace {

/// By itself, so that the other calls go straight on to the generator.
template <class Real>
[[gnu::noinline]] int32_t draw_clamped(rsgStreamState* stream, int32_t n, Real* r, Real a, Real b) {
  const int32_t status = draw(stream, n, r, a, b);
  if (status < 0) return status;
  transform(n, r, r, [=](auto x) { return at_most(b, at_least(a, x)); });
  return status;
}

template <class Real>
int32_t draw_uniform(int32_t method, rsgStreamState* stream, int32_t n, Real* r, Real a, Real b) {
  return (method & RSG_METHOD_CLAMP) == 0 ? draw(stream, n, r, a, b)
                                          : draw_clamped(stream, n, r, a, b);
}

int32_t draw_integers(rsgStreamState* stream, int32_t n, int32_t* r, int32_t a, int32_t b) {
  const auto round_down = [=](int32_t count, const double* u, int32_t* to) {
    for (int32_t i = 0; i < count; ++i) {
      const int32_t whole = truncate(u[i]);
      // Rounding can deliver b itself.
      to[i] = whole - (u[i] < whole || (u[i] == b && a < b));
    }
  };
  return make_from_uniform<double>(stream, n, r, round_down, a, b);
}

}  // namespace
}  // namespace ozr

OZR_ENTRIES(Uniform, ozr::draw_uniform, 2)

[[gnu::flatten]] int32_t _rsgiRngUniform(int32_t, rsgStreamState* stream, int32_t n, int32_t* r,
                                         int32_t a, int32_t b) {
  if (n != 1) return ozr::call_apart<ozr::draw_integers>(stream, n, r, a, b);
  return ozr::draw_integers(stream, 1, r, a, b);
}
