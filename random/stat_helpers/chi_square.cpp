// The chi-square distribution: with a = df/2 and x half of its argument,
//   P(a, x) = f/a (1 + x/(a+1) + x^2/((a+1)(a+2)) + ...),       f = x^a e^-x / Gamma(a),
//   1 - P(a, x) = f / (x+1-a - 1(1-a)/(x+3-a - 2(2-a)/(x+5-a - ...))),
// each used where it converges fast. The quantile solves for the smaller of the two tails, so that
// it keeps its digits at both ends.
#include <cmath>
#include <limits>

#include "ozr_random.h"
#include "vector_math/control/kernel_calls.h"

namespace ozr {

constexpr double infinity = std::numeric_limits<double>::infinity();
constexpr double precision = 1e-15;

/// f as above, or 0 when it would be subnormal.
static double leading_factor(double a, double x) {
  const double logarithm = accurate(ozr_efn_kernel_dLn_ttab, x) * a - x - __rsgdLGamma(a);
  return logarithm < -708 ? 0 : accurate(ozr_efn_kernel_dExp_ttab, logarithm);
}

struct Tails {
  double lower, upper;
};
static Tails tails(double a, double x) {
  if (x <= 0) return {0, 1};
  if (x == infinity) return {1, 0};
  const double f = leading_factor(a, x);
  if (x <= 1 || x <= a) {
    double term = 1, sum = 1;
    for (double r = a + 1; term > precision * sum; ++r) sum += term *= x / r;
    const double lower = f / a * sum;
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
  double x = guess(a, p), low = 0, high = infinity;
  for (int i = 0; i < 200 && x > 0; ++i) {
    const auto [lower, upper] = tails(a, x);
    const double ratio = p < 0.5 ? lower / p : (1 - p) / upper;
    (ratio < 1 ? low : high) = x;
    double next = x;  // which is a bound now
    if (ratio > 0 && ratio < infinity)
      next -= (p < 0.5 ? lower : upper) * accurate(ozr_efn_kernel_dLn_ttab, ratio) * x /
              leading_factor(a, x);
    if (!(next > low && next < high)) next = high < infinity ? (low + high) / 2 : 2 * x;
    const bool settled = std::fabs(next - x) <= precision * x;
    x = next;
    if (settled) break;
  }
  return x;
}

}  // namespace ozr

double __rsgdChi2CDF(double df, double x) {
  if (std::isnan(df) || std::isnan(x)) return df + x;
  return df <= 0 ? 0 : ozr::tails(df / 2, x / 2).lower;
}

double __rsgdChi2PDF(double df, double x) {
  if (!(x > 0)) return 0;
  const double a = df / 2, ln_x = ozr::accurate(ozr_efn_kernel_dLn_ttab, x);
  const double logarithm = (a - 1) * ln_x - x / 2 - a * 0.6931471805599453 - __rsgdLGamma(a);
  return ozr::accurate(ozr_efn_kernel_dExp_ttab, logarithm);
}

double __rsgdChi2ICDF(double df, double p) {
  if (!(df > 0 && p >= 0 && p <= 1)) return std::numeric_limits<double>::quiet_NaN();
  if (p == 0 || p == 1) return p == 0 ? 0 : ozr::infinity;
  return 2 * ozr::quantile(df / 2, p);
}
