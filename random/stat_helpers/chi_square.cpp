// The chi-square distribution: with a = df/2 and x half of its argument,
//   P(a, x) = f/a (1 + x/(a+1) + x^2/((a+1)(a+2)) + ...),       f = x^a e^-x / Gamma(a),
//   1 - P(a, x) = f / (x+1-a - 1(1-a)/(x+3-a - 2(2-a)/(x+5-a - ...))),
// each used where it converges fast. Where a is large both would take sqrt(a) terms, and f would
// lose its digits. There, with t = x/a - 1 and z^2/2 = a (t - ln(1 + t)), z having the sign of t,
//   f = sqrt(a/2pi) e^(-z^2/2) (1 - 1/12a),     P(a, x) = Phi(z) - sqrt(1/2pi a) e^(-z^2/2) C(t),
// where Phi is the normal distribution. Against exact values from a = 10^6 on, P is within 1e-12.
//
// N. M. Temme, The asymptotic expansion of the incomplete gamma functions, 1979.
//
// The quantile solves for the smaller of the two tails, so that it keeps its digits at both ends.
#include <algorithm>
#include <cmath>
#include <limits>

#include "numeric/formulas.h"
#include "ozr_random.h"
#include "vector_math/control/kernel_calls.h"

namespace ozr {

constexpr double precision = 1e-15;

constexpr double large_shape = 1e6;

/// z^2/2 of a large shape. Where it exceeds 745, f is 0 and may have any exponent.
static double normal_exponent(double a, double x) {
  const double t = (x - a) / a;
  if (!(std::fabs(t) < 0.04)) return 1000;
  double sum = 0;  // of the logarithm's series behind its first term, over t^2
  for (int k = 13; k >= 2; --k) sum = 1.0 / k - t * sum;
  return a * t * t * sum;
}

/// sqrt(a/2pi) e^(-z^2/2).
static double normal_factor(double a, double exponent) {
  if (exponent > 708) return 0;
  return square_root(a / 6.283185307179586) * accurate(ozr_efn_kernel_dExp_ttab, -exponent);
}

/// f as above, or 0 when it would be subnormal.
static double leading_factor(double a, double x) {
  if (a >= large_shape) return normal_factor(a, normal_exponent(a, x)) * (1 - 1 / (12 * a));
  const double logarithm = accurate(ozr_efn_kernel_dLn_ttab, x) * a - x - __rsgdLGamma(a);
  return logarithm < -708 ? 0 : accurate(ozr_efn_kernel_dExp_ttab, logarithm);
}

struct Tails {
  double lower, upper;
};
static Tails tails_of_large_shape(double a, double x) {
  const double exponent = normal_exponent(a, x);
  if (exponent > 708) return x > a ? Tails{1, 0} : Tails{0, 1};
  const double z = std::copysign(square_root(2 * exponent), x - a), y = z / square_root(a);
  const double c = horner(y, 1 / 2835.0, 1 / 864.0, -2 / 135.0, 1 / 12.0, -1 / 3.0);
  const double correction = normal_factor(a, exponent) / a * (c - 1 / (540 * a));
  return {accurate(ozr_efn_kernel_dCdfNorm_ttab, z) - correction,
          accurate(ozr_efn_kernel_dCdfNorm_ttab, -z) + correction};
}
static Tails tails(double a, double x) {
  if (x <= 0) return {0, 1};
  if (x == infinity<double>) return {1, 0};
  if (a >= large_shape) return tails_of_large_shape(a, x);
  const double f = leading_factor(a, x);
  if (x <= 1 || x <= a) {
    double term = 1, sum = 1;
    for (double r = a + 1; term > precision * sum; ++r) sum += term *= x / r;
    const double lower = std::min(f / a * sum, 1.0);
    return {lower, 1 - lower};
  }
  // From the outside in, the fraction is a product of quotients c d.
  constexpr double tiny = 1e-300;
  double b = x + 1 - a, c = 1 / tiny, d = 1 / b, fraction = d, change = 2;
  for (double k = 1; std::fabs(change - 1) > precision; ++k) {
    const double numerator = -k * (k - a);
    b += 2;
    d = numerator * d + b, c = b + numerator / c;
    d = 1 / (d == 0 ? tiny : d), c = c == 0 ? tiny : c;
    change = c * d;
    fraction *= change;
  }
  const double upper = f * fraction;
  return {1 - upper, upper};
}

/// A first guess of the x with P(a, x) = p: the cube root of x is nearly normal, and for small x
/// the series is its first term.
static double guess(double a, double p) {
  const double normal = accurate(ozr_efn_kernel_dCdfNormInv_ttab, p);
  const double root = 1 - 1 / (9 * a) + normal / (3 * std::sqrt(a));
  if (root > 0.5) return a * root * root * root;
  const double logarithm = accurate(ozr_efn_kernel_dLn_ttab, p) + __rsgdLGamma(a + 1);
  return accurate(ozr_efn_kernel_dExp_ttab, logarithm / a);
}

/// Newton steps for the logarithm of a tail, which is nearly straight, between bounds that close
/// in.
static double quantile(double a, double p) {
  double x = guess(a, p), low = 0, high = infinity<double>;
  for (int i = 0; i < 200 && x > 0; ++i) {
    const auto [lower, upper] = tails(a, x);
    const double ratio = p < 0.5 ? lower / p : (1 - p) / upper;
    (ratio < 1 ? low : high) = x;
    double next = x;  // which is a bound now
    if (ratio > 0 && ratio < infinity<double>)
      next -= (p < 0.5 ? lower : upper) * accurate(ozr_efn_kernel_dLn_ttab, ratio) * x /
              leading_factor(a, x);
    if (!(next > low && next < high)) next = high < infinity<double> ? (low + high) / 2 : 2 * x;
    const bool settled = std::fabs(next - x) <= precision * x;
    x = next;
    if (settled) break;
  }
  return x;
}

}  // namespace ozr

double __rsgdChi2CDF(double df, double x) {
  if (std::isnan(df) || std::isnan(x)) return df + x;
  const double a = df / 2;
  return a <= 0 ? 0 : ozr::tails(a, x / 2).lower;
}

double __rsgdChi2PDF(double df, double x) {
  if (!(x > 0 && x < ozr::infinity<double>)) return 0;
  const double a = df / 2;
  if (a >= ozr::large_shape) return ozr::leading_factor(a, x / 2) / x;
  const double ln_x = ozr::accurate(ozr_efn_kernel_dLn_ttab, x);
  const double logarithm = (a - 1) * ln_x - x / 2 - a * 0.6931471805599453 - __rsgdLGamma(a);
  return ozr::accurate(ozr_efn_kernel_dExp_ttab, logarithm);
}

double __rsgdChi2ICDF(double df, double p) {
  if (!(df > 0 && p >= 0 && p <= 1)) return std::numeric_limits<double>::quiet_NaN();
  if (p == 0 || p == 1) return p == 0 ? 0 : ozr::infinity<double>;
  return 2 * ozr::quantile(df / 2, p);
}
