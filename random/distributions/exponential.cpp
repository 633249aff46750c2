// Exponential numbers and those that are made from -ln u like them, u being uniform in [0, 1):
//
//   exponential   a - beta ln u
//   Laplace       a -+ beta ln u, the sign by a second uniform number
//   Gumbel        a + beta ln(-ln u)
//   Rayleigh      a + beta sqrt(-ln u)
//   Weibull       a + beta (-ln u)^(1/alpha)
#include "random/distributions/frame.h"

namespace ozr {
namespace {

template <class Real>
int32_t draw_logarithms(rsgStreamState* stream, int32_t n, Real* r) {
  using Math = VectorMath<Real>;
  const int32_t status = draw(stream, n, r);
  if (status >= 0) Math::block(Math::ln, n, r, r);
  return status;
}

template <class Real>
int32_t exponential(int32_t, rsgStreamState* stream, int32_t n, Real* r, Real a, Real beta) {
  const ErrorGuard guard(replace_logarithm<Real>);
  const int32_t status = draw_logarithms(stream, n, r);
  if (status < 0) return status;
  transform(n, r, r, [=](auto y) { return at_least(a, a - y * beta); });
  return status;
}

template <class Real>
int32_t laplace(int32_t, rsgStreamState* stream, int32_t n, Real* r, Real a, Real beta) {
  using Math = VectorMath<Real>;
  const ErrorGuard guard(replace_logarithm<Real>);
  Real pairs[2 * block_size], sign[block_size];
  int32_t status;
  do {
    const int32_t count = std::clamp(n, 0, block_size);
    status = draw(stream, 2 * count, pairs);
    if (status < 0) return status;
    split_pairs(count, pairs, r, sign);
    Math::block(Math::ln, count, r, r);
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

template <class Real>
int32_t gumbel(int32_t, rsgStreamState* stream, int32_t n, Real* r, Real a, Real beta) {
  using Math = VectorMath<Real>;
  const ErrorGuard guard(replace_logarithm<Real>);
  const int32_t status = exponential<Real>(0, stream, n, r, 0, 1);
  if (status < 0) return status;
  Math::block(Math::ln, n, r, r);
  transform(n, r, r, [=](auto y) { return y * beta + a; });
  return status;
}

/// a + beta w, where w is a power of -ln u: raise() puts it in the place of that.
template <class Real, class Power>
int32_t power_of_exponential(rsgStreamState* stream, int32_t n, Real* r, Real a, Real beta,
                             Power raise) {
  const ErrorGuard guard(replace_singular_logarithm<Real>);
  const int32_t status = draw_logarithms(stream, n, r);
  if (status < 0) return status;
  transform(n, r, r, [](auto y) { return 0 - y; });
  raise();
  transform(n, r, r, [=](auto w) { return at_least(a, w * beta + a); });
  return status;
}

template <class Real>
int32_t rayleigh(int32_t, rsgStreamState* stream, int32_t n, Real* r, Real a, Real beta) {
  using Math = VectorMath<Real>;
  return power_of_exponential(stream, n, r, a, beta, [=] { Math::block(Math::sqrt, n, r, r); });
}

template <class Real>
int32_t weibull(int32_t, rsgStreamState* stream, int32_t n, Real* r, Real alpha, Real a,
                Real beta) {
  using Math = VectorMath<Real>;
  return power_of_exponential(stream, n, r, a, beta, [=] {
    if (alpha != 1) Math::block(Math::powx, n, r, 1 / alpha, r);
  });
}

}  // namespace
}  // namespace ozr

OZR_ENTRIES(Exponential, ozr::exponential, 2)
OZR_ENTRIES(Laplace, ozr::laplace, 2)
OZR_ENTRIES(Gumbel, ozr::gumbel, 2)
OZR_ENTRIES(Rayleigh, ozr::rayleigh, 2)
OZR_ENTRIES(Weibull, ozr::weibull, 3)
