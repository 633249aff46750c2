// Beta numbers X with shapes p and q, by rejection unless a shape is 1.
//
// p, q > 1: R. C. H. Cheng's algorithm BB, 1978.
//
// p, q < 1: below a curve in the plane of p and q, M. D. Joehnk's method, 1964: for two uniform
// numbers with Y1 = u^(1/p), Y2 = v^(1/q) and Y1 + Y2 <= 1, X = Y1 / (Y1 + Y2). Above it, the
// switching method of A. C. Atkinson and J. Whittaker, 1976, whose hat is a power of x left of a
// point t and a power of 1 - x right of it.
//
// p < 1 < q, and the other way round by reflection: A. C. Atkinson's switching method, 1979.
//
// One of them huge: Cheng's algorithm BB by differences, or beside a shape up to 1 a gamma number.
#include "random/distributions/prepared.h"
#include "random/distributions/rejection.h"

namespace ozr {
namespace {

/// u^(1/shape): a beta number whose other shape is 1.
template <class Real>
int32_t power(GuardedMath& math, rsgStreamState* stream, int32_t n, Real* r, Real shape) {
  using Math = VectorMath<Real>;
  const int32_t status = draw(stream, n, r);
  if (status < 0) return status;
  math.block(Math::ln, n, r, r);
  math.power_from_log(n, r, 1 / shape, r);
  return status;
}

template <class Real>
int32_t joehnk(GuardedMath& math, rsgStreamState* stream, int32_t n, Real* r, Real p, Real q) {
  using Math = VectorMath<Real>;
  const auto test = [=, &math](Candidates<Real>& c) {
    const int32_t k = c.count;
    math.block(Math::ln, k, c.u, c.u);
    math.block(Math::ln, k, c.v, c.v);
    math.power_from_log(k, c.u, 1 / p, c.u);
    math.power_from_log(k, c.v, 1 / q, c.v);
    for (int32_t i = 0; i < k; ++i) {
      const Real sum = c.v[i] + c.u[i];
      c.accepted[i] = sum > 0 && 1 >= sum;
      if (c.accepted[i]) c.result[i] = c.u[i] / sum;
    }
  };
  return reject(stream, n, r, test);
}

/// A switching method's hat for the shapes s1 < 1 and s2.
template <class Real>
struct Switch {
  Real s1, s2;
  Real left;                     // probability of the left part
  Real ln_1_t, ln_t;             // of the point t where the parts meet: what the tests subtract
  Real scale_left, scale_right;  // t left^(-1/s1) and (1 - t) (1 - left)^(-1/s2)
};

template <class Real>
Switch<Real> switch_at(GuardedMath& math, Real t, Real s1, Real s2, Real left, Real ln_1_t,
                       Real ln_t) {
  using Math = VectorMath<Real>;
  const auto power = [&](Real x, Real e) {
    return math.accurate(Math::exp, math.accurate(Math::ln, x) * e);
  };
  return {s1,
          s2,
          left,
          ln_1_t,
          ln_t,
          power(left, 0 - 1 / s1) * t,
          power(1 - left, 0 - 1 / s2) * (1 - t)};
}

template <class Real>
int32_t draw_below(const Switch<Real>& hat, GuardedMath& math, rsgStreamState* stream, int32_t n,
                   Real* r) {
  using Math = VectorMath<Real>;
  const auto test = [&](int part, Candidates<Real>& c) {
    const int32_t k = c.count;
    Real* x = c.result;
    const bool is_right = part == 1;
    const Real inverse = 1 / (is_right ? hat.s2 : hat.s1);
    const Real scale = is_right ? hat.scale_right : hat.scale_left;
    const Real slope = 1 - (is_right ? hat.s1 : hat.s2), shift = is_right ? hat.ln_t : hat.ln_1_t;
    math.block(Math::ln, k, c.v, c.v);
    if (is_right) transform(k, c.u, c.u, [](auto u) { return 1 - u; });
    math.block(Math::ln, k, c.u, c.u);
    math.power_from_log(k, c.u, inverse, x);
    // x is the distance from the part's own end, which is 1 for the right one.
    transform(k, x, x, [=](auto e) { return e * scale; });
    transform(k, x, c.u, [](auto distance) { return 1 - distance; });
    if (is_right) std::copy_n(c.u, k, x);
    math.block(Math::ln, k, c.u, c.u);
    for (int32_t i = 0; i < k; ++i) c.accepted[i] = 0 >= (c.u[i] - shift) * slope + c.v[i];
  };
  return reject<2, Real>(
      stream, n, r, [left = hat.left](Real u) { return !(left >= u); }, test);
}

template <class Real>
Switch<Real> atkinson_whittaker(GuardedMath& math, Real p, Real q) {
  using Math = VectorMath<Real>;
  const Real root_p = math.accurate(Math::sqrt, p * (1 - p));
  const Real root_q = math.accurate(Math::sqrt, q * (1 - q));
  const Real t = root_p / (root_q + root_p);
  Real logarithms[2] = {1 - t, t};
  math.block(Math::ln, 2, logarithms, logarithms);
  const Real left = q * t / (p * (1 - t) + q * t);
  return switch_at(math, t, p, q, left, logarithms[0], logarithms[1]);
}

template <class Real>
Switch<Real> atkinson(GuardedMath& math, Real s1, Real s2) {
  using Math = VectorMath<Real>;
  const Real t = (1 - s1) / (s2 + (1 - s1));
  const Real end = math.accurate(Math::exp, math.accurate(Math::ln, 1 - t) * s2);
  const Real left = t * s2 / (end * s1 + t * s2);
  // The numbers of existing streams rest on these two kernels.
  Real ln_t = t;
  if constexpr (sizeof(Real) == sizeof(double)) {
    math.block(Math::ln, 1, &ln_t, &ln_t);
  } else {
    ln_t = math.accurate(Math::ln, t);
  }
  return switch_at(math, t, s1, s2, left, Real(0), ln_t);
}

/// Cheng's constants.
template <class Inner>
struct LogisticHat {
  Inner b, g, level;
};

template <class Inner>
LogisticHat<Inner> logistic_hat(GuardedMath& math, Inner p, Inner q) {
  using Math = VectorMath<Inner>;
  const Inner sum = p + q;
  const Inner b = math.accurate(Math::sqrt, (sum - 2) / ((p + p) * q - sum));
  return {b, 1 / b + p, sum * math.accurate(Math::ln, sum) - Inner(1.3862943611198906)};  // ln 4
}

/// The numbers are computed as Inner. Large multiples of logarithms cancel out in the test, so for
/// large shapes floats would decide by their rounding.
template <class Inner, class Real>
int32_t cheng(GuardedMath& math, rsgStreamState* stream, int32_t n, Real* r, Inner p, Inner q) {
  using Math = VectorMath<Inner>;
  const auto [b, g, level] =
      prepared(std::array{p, q}, [&] { return logistic_hat<Inner>(math, p, q); });
  const Inner sum = p + q;

  const auto test = [=, &math, b = b, g = g, level = level](Candidates<Real>& c) {
    const int32_t k = std::max(c.count, 1);  // never 0, which the compiler cannot know
    Inner u[most_pairs], v[most_pairs], w[most_pairs], y[most_pairs];
    std::copy_n(c.u, k, u);
    std::copy_n(c.v, k, v);
    transform(k, u, w, [](auto u) { return 1 - u; });
    math.block(Math::ln, k, u, u);
    math.block(Math::ln, k, v, v);
    math.block(Math::ln, k, w, w);
    transform(k, u, v, v, [](auto l1, auto l2) { return l1 + l1 + l2; });
    transform(k, u, w, u, [=](auto l1, auto l) { return (l1 - l) * b; });
    math.block(Math::exp, k, u, w);
    transform(k, w, y, [=](auto e) { return e * p + q; });
    math.block(Math::ln, k, y, y);
    for (int32_t i = 0; i < k; ++i) {
      c.accepted[i] = u[i] * g - y[i] * sum - v[i] + level >= 0;
      if (c.accepted[i]) c.result[i] = static_cast<Real>(w[i] * p / (q + w[i] * p));
    }
  };
  return reject(stream, n, r, test);
}

/// Whether a shape is so large that the methods above fail. Cheng's test multiplies logarithms by
/// the sum of the shapes, until their rounding decides; the others subtract what is near 1 from 1,
/// which leaves small numbers few digits.
template <class Real>
bool is_huge(Real shape, Real smaller) {
  const Real most = smaller > 1 ? 0x1p24 : sizeof(Real) == sizeof(double) ? 1e12 : 0x1p12;
  return smaller > 0 && shape >= most && shape < infinity<Real>;
}

/// Cheng's numbers for a huge q >= p > 1: x = p e^y / (q + p e^y) for y = b ln(u / (1 - u)). The
/// test takes (p + q) ln(1 + p (e^y - 1) / (p + q)) from p y. Neither grows faster than the root of
/// p, so that their difference keeps its digits.
template <class Real>
int32_t cheng_of_huge(GuardedMath& math, rsgStreamState* stream, int32_t n, Real* r, double p,
                      double q) {
  const double sum = p + q, mean = p / sum;
  const double b = square_root((sum - 2) / q / (p + p - sum / q));  // p q might overflow
  constexpr double ln_4 = 1.3862943611198906;
  const auto test = [=, &math](Candidates<Real>& c) {
    const int32_t k = std::max(c.count, 1);  // as above
    double y[most_pairs], level[most_pairs], odds[most_pairs], w[most_pairs], ln_w[most_pairs];
    for (int32_t i = 0; i < k; ++i) {
      const double u = c.u[i], ln_u = scalar_ln(u), logit = ln_u - scalar_ln(1 - u);
      y[i] = logit * b;
      level[i] = 2 * ln_u - logit + scalar_ln(double{c.v[i]}) + ln_4;
      odds[i] = w[i] = std::clamp(y[i], -700.0, 700.0);  // beyond, e^y leaves the range of doubles
    }
    math.run([&] {
      ozr_efn_kernel_dExp_ttab[ha_slot](k, odds, odds);
      ozr_efn_kernel_dExpm1_ttab[ha_slot](k, w, w);
      for (int32_t i = 0; i < k; ++i) w[i] *= mean;
      ozr_efn_kernel_dLog1p_ttab[ha_slot](k, w, ln_w);
    });
    for (int32_t i = 0; i < k; ++i) {
      c.accepted[i] = p * y[i] - sum * ln_w[i] >= level[i];
      c.result[i] = static_cast<Real>(mean * odds[i] / (1 + w[i]));
    }
  };
  return reject(stream, n, r, test);
}

/// For p up to 1 and a huge q. With a gamma number g of shape p, 1 - e^-y is a beta number for
/// y = g / (q + (p - 1) / 2), and equals y / (1 + y / 2): both but for a share of about 1 / q^2.
template <class Real>
int32_t from_gamma(rsgStreamState* stream, int32_t n, Real* r, Real p, Real q) {
  int32_t status;
  if constexpr (sizeof(Real) == sizeof(double))
    status = _rsgdRngGamma(0, stream, n, r, p, 0, 1);
  else
    status = _rsgsRngGamma(0, stream, n, r, p, 0, 1);
  if (status >= 0) transform(n, r, r, [=](auto g) { return g / (q + (p - 1 + g) / 2); });
  return status;
}

/// What remains of the distribution when a shape is a NaN.
int32_t uniform(int32_t method, rsgStreamState* stream, int32_t n, double* r, double a, double b) {
  return _rsgdRngUniform(method, stream, n, r, a, b);
}
int32_t uniform(int32_t method, rsgStreamState* stream, int32_t n, float* r, float a, float b) {
  return _rsgsRngUniform(method, stream, n, r, a, b);
}

template <class Real>
int32_t beta(int32_t method, rsgStreamState* stream, int32_t n, Real* r, Real p, Real q, Real a,
             Real beta) {
  GuardedMath math(replace_singular_logarithm<Real>);
  const Real end = a + beta;
  if (p != 1 && q != 1 && unordered(p, q)) return uniform(method, stream, n, r, a, end);

  // Where the shapes change places, so do the ends.
  const bool huge = q != 1 && is_huge(std::max(p, q), std::min(p, q));
  const bool reflected = huge ? p > q : p == 1 || (p > 1 && q < 1);
  const Real s1 = reflected ? q : p, s2 = reflected ? p : q;
  int32_t status;
  if (huge) {
    status = s1 > 1 ? cheng_of_huge(math, stream, n, r, s1, s2) : from_gamma(stream, n, r, s1, s2);
  } else if (s2 == 1) {
    status = power(math, stream, n, r, s1);
  } else if (s1 > 1) {
    const bool is_large = sizeof(Real) == sizeof(float) && s1 + s2 >= 0x1p14f;
    status = is_large ? cheng<double>(math, stream, n, r, s1, s2)
                      : cheng<Real>(math, stream, n, r, s1, s2);
  } else if (s2 < 1 && !(s1 * s1 * Real(0.8522552176537243) + s2 + Real(-0.9562409713408151) > 0)) {
    status = joehnk(math, stream, n, r, s1, s2);
  } else {
    const auto hat_of = s2 < 1 ? atkinson_whittaker<Real> : atkinson<Real>;
    const Switch<Real> hat = prepared(std::array{s1, s2}, [&] { return hat_of(math, s1, s2); });
    status = draw_below(hat, math, stream, n, r);
  }
  if (status < 0) return status;
  if (reflected) transform(n, r, r, [](auto x) { return 1 - x; });
  transform(n, r, r, [=](auto x) { return at_most(end, at_least(a, x * beta + a)); });
  return status;
}

}  // namespace
}  // namespace ozr

OZR_ENTRIES(Beta, ozr::beta, 4)
