// Poisson numbers from normal ones.
//
// The Poisson quantile is approximated as a function x(z) of a normal number z; the result is its
// whole part. With m from the mean = (1 + m) 2^e, there is a fit for each e:
//
//   one mean          x = A + B z (C + D z + E z^2 + F z^3)
//   a mean of each    x = 1 + mean + U0 + U1 m
//                         + (sqrt(mean) + U2 + U3 m) z (G0 + G1 z + G2 z^2 + G3 z^3)
//
// where A to F and G0 to G3 are cubic in m. Large means need only a correction of the normal
// number, small ones are inverted by the exponential series.
#include "random/distributions/poisson_v.h"

#include <cmath>

#include "random/distributions/frame.h"
#include "random/distributions/gaussian.h"
#include "random/distributions/poisson_tables.h"

namespace ozr {
namespace {

double cubic(double m, const double* c) { return horner(m, c[3], c[2], c[1], c[0]); }

/// e^x between 0 and 1, as high as the sums of the series below can come.
constexpr double exponential[] = {0.9999999978976929,    1.000000235204182,    0.49999555884885266,
                                  0.16669916415448055,   0.0415487961378904,   0.008565930750590653,
                                  0.0011369805324212754, 0.0003351641595394528};
constexpr int32_t most_terms = 11;

int32_t below_1(rsgStreamState* stream, int32_t n, int32_t* r, double mean) {
  float sums[most_terms];
  double term = 1, sum = 1;
  for (int32_t k = 0; k < most_terms; term *= mean / ++k, sum += term)
    sums[k] = static_cast<float>(sum);
  const double* e = exponential;
  const auto end = static_cast<float>(horner(mean, e[7], e[6], e[5], e[4], e[3], e[2], e[1], e[0]));

  auto* u = reinterpret_cast<float*>(r);
  const int32_t status = draw(stream, n, u, 0, end);
  if (status < 0) return status;
  for (int32_t i = 0; i < n; ++i) {
    const float x = load<float>(u + i);
    int32_t k = 0;
    while (k < most_terms && !(x <= sums[k])) ++k;
    r[i] = k;
  }
  return status;
}

int32_t below_100(rsgStreamState* stream, int32_t n, int32_t* r, double mean) {
  const auto [significand, k] = decompose(mean);
  const double m = static_cast<float>(significand) - 1.0f;
  const double* t = poisson_fits[static_cast<int>(k)];
  const auto A = static_cast<float>(horner(m, t[2], t[1], 1 + t[0]));
  const auto B = static_cast<float>(cubic(m, t + 3)), C = static_cast<float>(cubic(m, t + 7));
  const auto D = static_cast<float>(cubic(m, t + 11)), E = static_cast<float>(cubic(m, t + 15));
  const auto F = static_cast<float>(cubic(m, t + 19));

  auto* z = reinterpret_cast<float*>(r);
  const int32_t status = draw_gaussian(RSG_INVERSION, stream, n, z, 0, 1);
  if (status < 0) return status;
  const auto quantile = [=](auto x) {
    return at_least(0, (((F * x + E) * x + D) * x + C) * (x * B) + A);
  };
  transform_to_integers(n, z, r, quantile);
  return status;
}

int32_t from_100(rsgStreamState* stream, int32_t n, int32_t* r, double mean) {
  const double t = 1 / mean;
  const auto shifted = [=](double start, auto... c) { return mean + start + t * horner(t, c...); };
  const auto correction = [=](auto... c) { return static_cast<float>(t * horner(t, c...)); };
  const auto mu =
      static_cast<float>(shifted(-0.6666957198, 0.001645153709, -0.001288719308, -0.01941020862));
  const auto sigma = static_cast<float>(
      square_root(shifted(-0.05580667628, 0.00519830812, -0.005534854444, -0.000975814817)));
  const float c1 = correction(2.02847035732762, -3.85841212878712, 2.29098262740971,
                              -0.443911391797447, 0.00774710541609);
  const float c2 = correction(-0.185436433294704, 0.358642226989579, -0.228162379800275,
                              0.0472242348292688, 0.168577008904505);
  const float c3 = correction(0.014389264627966, -0.0291113093667918, 0.0232257954288354,
                              -0.0126559989233446, -0.0001145865551857);

  auto* x = reinterpret_cast<float*>(r);
  const int32_t status = draw_gaussian(RSG_INVERSION, stream, n, x, mu, sigma);
  if (status < 0) return status;
  const auto corrected = [=](auto x) {
    const auto d = x - mu;
    return at_least(0, d * ((c3 * d + c2) * d + c1) + (x + 1));
  };
  transform_to_integers(n, x, r, corrected);
  return status;
}

/// Below this mean the numbers of a mean of each come from the exponential series.
constexpr double least_fitted_mean = 0.0625;

int32_t fitted_number(double mean, double z) {
  const auto [significand, k] = decompose(mean);
  const double m = significand - 1;
  const double* u = poisson_fits_each[std::min(static_cast<int>(k) + 4, 17)];
  const double g = horner(z, cubic(m, u + 16), cubic(m, u + 12), cubic(m, u + 8), cubic(m, u + 4));
  const double x = 1 + mean + u[0] + m * u[1] + z * g * (square_root(mean) + u[2] + u[3] * m);
  return truncate(at_least(0, x));
}

/// The share is that of the uniform interval, from 0 to 1.
int32_t small_number(double mean, double share) {
  const double u = cubic(mean, exponential) * share;
  double term = 1, sum = 1;
  int32_t k = 0;
  while (k < most_terms && !(static_cast<float>(sum) >= u)) {
    term *= mean / ++k;
    sum += term;
  }
  return k;
}

/// Turns the normal numbers of the elements with small means into their results.
[[gnu::noinline]] void finish_small_means(int32_t n, int32_t* r, const double* lambda) {
  using Math = VectorMath<float>;
  const SubnormalGuard guard;
  int32_t place[block_size];
  float share[block_size];
  for (int32_t i = 0; i < n;) {
    int32_t count = 0;
    for (; i < n && count < block_size; ++i) {
      if (lambda[i] >= least_fitted_mean) continue;
      place[count] = i;
      share[count++] = load<float>(reinterpret_cast<const float*>(r) + i) * 0.70710677f;
    }
    Math::block(Math::erf, count, share, share);
    for (int32_t k = 0; k < count; ++k)
      r[place[k]] = small_number(lambda[place[k]], std::fabs(share[k]));
  }
}

int32_t poisson_v(rsgStreamState* stream, int32_t n, int32_t* r, const double* lambda) {
  auto* z = reinterpret_cast<float*>(r);
  int32_t status;
  {
    GuardedMath math(replace_inverse_error_function<float>);
    status = draw_by_inversion(math, stream, n, z, 0.0f, 1.0f);
  }
  if (status < 0) return status;
  bool has_small_means = false;
  for (int32_t i = 0; i < n; ++i) {
    if (lambda[i] >= least_fitted_mean)
      r[i] = fitted_number(lambda[i], load<float>(z + i));
    else
      has_small_means = true;
  }
  if (has_small_means) finish_small_means(n, r, lambda);
  return status;
}

}  // namespace

int32_t poisson_from_normal(rsgStreamState* stream, int32_t n, int32_t* r, double mean) {
  if (mean >= 100) return from_100(stream, n, r, mean);
  return mean >= 1 ? below_100(stream, n, r, mean) : below_1(stream, n, r, mean);
}

}  // namespace ozr

[[gnu::flatten]] int32_t _rsgiRngPoissonV(int32_t, rsgStreamState* stream, int32_t n, int32_t* r,
                                          const double* lambda) {
  if (n != 1) return ozr::call_apart<ozr::poisson_v>(stream, n, r, lambda);
  return ozr::poisson_v(stream, 1, r, lambda);
}
