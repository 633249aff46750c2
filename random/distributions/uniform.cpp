// Uniform numbers: doubles and floats as the basic generator delivers them, and integers.
#include "random/distributions/frame.h"

namespace ozr {
namespace {

template <class Real, class Entry>
int32_t draw_uniform(int32_t method, Entry* entry, rsgStreamState* stream, int32_t n, Real* r,
                     Real a, Real b) {
  if ((method & RSG_METHOD_CLAMP) == 0) return entry(stream, n, r, a, b);
  const int32_t status = entry(stream, n, r, a, b);
  if (status < 0) return status;
  transform(n, r, r, [=](auto x) { return at_most(b, at_least(a, x)); });
  return status;
}

}  // namespace
}  // namespace ozr

using ozr::generator_of;

int32_t _rsgdRngUniform(int32_t method, rsgStreamState* stream, int32_t n, double* r, double a,
                        double b) {
  return ozr::draw_uniform(method, generator_of(stream).dEntry, stream, n, r, a, b);
}

int32_t _rsgsRngUniform(int32_t method, rsgStreamState* stream, int32_t n, float* r, float a,
                        float b) {
  return ozr::draw_uniform(method, generator_of(stream).sEntry, stream, n, r, a, b);
}

int32_t _rsgiRngUniform(int32_t, rsgStreamState* stream, int32_t n, int32_t* r, int32_t a,
                        int32_t b) {
  int32_t status = 0;
  double u[ozr::block_size];
  for (int32_t count; n > 0; n -= count, r += count) {
    count = std::min(n, ozr::block_size);
    status = ozr::draw(stream, count, u, a, b);
    if (status < 0) return status;
    for (int32_t i = 0; i < count; ++i) {
      const int32_t whole = ozr::truncate(u[i]);
      // Rounding can deliver b itself.
      r[i] = whole - (u[i] < whole || (u[i] == b && a < b));
    }
  }
  return status;
}
