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

/// The whole part of a uniform number between a and b. Rounding can deliver b itself.
int32_t whole_part(double u, int32_t a, int32_t b) {
  const int32_t whole = truncate(u);
  return whole - (u < whole || (u == b && a < b));
}

[[gnu::noinline]] int32_t draw_integers(rsgStreamState* stream, int32_t n, int32_t* r, int32_t a,
                                        int32_t b) {
  int32_t status = 0;
  double u[block_size];
  for (int32_t count; n > 0; n -= count, r += count) {
    count = std::min(n, block_size);
    status = draw(stream, count, u, a, b);
    if (status < 0) return status;
    for (int32_t i = 0; i < count; ++i) r[i] = whole_part(u[i], a, b);
  }
  return status;
}

}  // namespace
}  // namespace ozr

OZR_ENTRIES(Uniform, ozr::draw_uniform, 2)

int32_t _rsgiRngUniform(int32_t, rsgStreamState* stream, int32_t n, int32_t* r, int32_t a,
                        int32_t b) {
  if (n != 1) return ozr::draw_integers(stream, n, r, a, b);
  double u;
  const int32_t status = ozr::draw(stream, 1, &u, a, b);
  if (status >= 0) *r = ozr::whole_part(u, a, b);
  return status;
}
