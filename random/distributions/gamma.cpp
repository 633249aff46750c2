// Gamma numbers with shape alpha, by three kinds of rejection.
//
// alpha > 1: G. Marsaglia and W. W. Tsang, 2000. With d = alpha - 1/3 and c = 1 / sqrt(9 d), the
// variate d V, V = (1 + c x)^3 for a normal x, is accepted for a uniform u when
//   ln u < x^2 / 2 + d (1 - V + ln V);
// mostly the bound 1 - 0.0331 x^4 decides already.
//
// 0.6 <= alpha < 1: from a Weibull number of the same shape.
//
// alpha < 0.6: X^alpha has a density proportional to exp(-y^(1/alpha)); the hat is constant up to
// 1 - alpha and exponential beyond.
#include "random/distributions/box_muller.h"
#include "random/distributions/exponential.h"
#include "random/distributions/prepared.h"
#include "random/distributions/rejection.h"

namespace ozr {
namespace {

/// A normal number x that still waits for its test against u; none when u isn't 0 or more. It
/// serves any shape.
template <class Real>
struct UntestedNormal {
  Real u = -1, x = 0;
};

template <class Real>
int32_t shape_above_1(GuardedMath& math, rsgStreamState* stream, int32_t n, Real* r, Real alpha) {
  UntestedNormal<Real>* saved;
  const ChunkId id =
      sizeof(Real) == sizeof(double) ? gamma_candidate_double : gamma_candidate_single;
  int32_t status = find_or_add(stream, id, saved);
  if (status < 0 || n < 1) return status;

  const Real d = alpha - Real(0.3333333333333333);
  const Real c = 1 / static_cast<Real>(square_root(9.0 * alpha - 3.0));

  // Normal numbers come in pairs. One left over from before begins each list.
  Real uniform[2 * most_pairs], first[most_pairs], u[1 + most_pairs], x[1 + most_pairs];
  u[0] = saved->u;
  x[0] = saved->x;
  bool carried = saved->u >= 0;
  *saved = {};
  int32_t rejected = 0;
  while (n > 0) {
    if (rejected > most_rejected) return RSG_BAD_ARGUMENT;
    const int32_t before = n, tested = std::min(n, most_pairs);
    const int32_t made = (tested - carried + 1) / 2 * 2;
    if (made > 0) {
      status = draw(stream, 2 * made, uniform);
      if (status < 0) return status;
      split_pairs(made, uniform, first, u + carried);
      if (made == 2) {  // for a constant count the formulas stand in place
        normal_pairs(math, 1, first, x + carried);
      } else {
        normal_pairs(math, made / 2, first, x + carried);
      }
    }
    for (int32_t i = 0; i < tested; ++i) {
      const Real t = c * x[i] + 1, V = t * t * t, q = x[i] * x[i];
      const Real squeeze = 1 - Real(0.0331) * q * q;
      if (V > 0 &&
          (squeeze > u[i] || Real(0.5) * q + (1 - V + scalar_ln(V)) * d > scalar_ln(u[i]))) {
        *r++ = V * d;
        --n;
      }
    }
    rejected = n < before ? 0 : rejected + tested;
    carried = carried + made > tested;
    u[0] = u[tested];
    x[0] = x[tested];
  }
  if (carried) *saved = {u[0], x[0]};
  return status;
}

template <class Real>
int32_t shape_near_1(GuardedMath& math, rsgStreamState* stream, int32_t n, Real* r, Real alpha) {
  using Math = VectorMath<Real>;
  // The largest value of x^alpha - x.
  const Real peak = prepared(std::array{alpha}, [&] {
    const Real power =
        math.accurate(Math::exp, alpha / (1 - alpha) * math.accurate(Math::ln, alpha));
    return (1 - alpha) * power;
  });

  const auto test = [=, &math](Candidates<Real>& c) {
    const int32_t k = c.count;
    Real* x = c.result;
    math.block(Math::ln, k, c.u, c.u);
    math.block(Math::ln, k, c.v, c.v);
    transform(k, c.u, x, [](auto l) { return 0 - l; });
    math.block(Math::ln, k, x, x);
    math.power_from_log(k, x, 1 / alpha, x);
    for (int32_t i = 0; i < k; ++i) c.accepted[i] = 0 - (c.u[i] + peak + c.v[i]) >= x[i];
  };
  return reject(stream, n, r, test);
}

template <class Real>
int32_t shape_below_1(GuardedMath& math, rsgStreamState* stream, int32_t n, Real* r, Real alpha) {
  using Math = VectorMath<Real>;
  const Real inverse = 1 / alpha, flat = 1 - alpha;

  const auto test = [=, &math](int part, Candidates<Real>& c) {
    const int32_t k = c.count;
    Real* x = c.result;
    math.block(Math::ln, k, c.v, c.v);
    if (part == 0) {
      math.block(Math::ln, k, c.u, x);
    } else {
      transform(k, c.u, c.u, [=](auto u) { return (1 - u) * inverse; });
      math.block(Math::ln, k, c.u, c.u);
      transform(k, c.u, x, [=](auto y) { return flat - y * alpha; });
      math.block(Math::ln, k, x, x);
    }
    math.power_from_log(k, x, inverse, x);
    for (int32_t i = 0; i < k; ++i)
      c.accepted[i] = 0 >= (part == 0 ? x[i] : x[i] + c.u[i]) + c.v[i];
  };
  return reject<2, Real>(
      stream, n, r, [=](Real u) { return !(flat > u); }, test);
}

template <class Real>
int32_t gamma(int32_t, rsgStreamState* stream, int32_t n, Real* r, Real alpha, Real a, Real beta) {
  GuardedMath math(replace_singular_logarithm<Real>);
  const int32_t status = alpha > 1            ? shape_above_1(math, stream, n, r, alpha)
                         : alpha == 1         ? draw_exponential(stream, n, r, 0, 1)
                         : alpha >= Real(0.6) ? shape_near_1(math, stream, n, r, alpha)
                                              : shape_below_1(math, stream, n, r, alpha);
  if (status < 0) return status;
  transform(n, r, r, [=](auto x) { return at_least(a, x * beta + a); });
  return status;
}

}  // namespace
}  // namespace ozr

OZR_ENTRIES(Gamma, ozr::gamma, 3)
