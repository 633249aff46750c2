// With the loss rho, of which rho'(d)/d is the weight function, and its largest value
//   rho_max = M^2/2 + c (16 M + 5 c)/30,
// the estimate breaks down at the share b = E rho(D) / rho_max, D^2 having the chi-square
// distribution with p degrees of freedom. Rejection fixes M + c = q. Between q, where E rho(D) /
// rho_max is least, and 0 there is one M for b, or none: then observations are rejected at q at
// once.
#include "statistics/robust/biweight.h"

#include <cmath>

#include "ozr_random.h"
#include "vector_math/control/kernel_calls.h"

namespace ozr {

/// The k-th power of D where D is at most t, on average:
///   2^(k/2) Gamma((p + k)/2) / Gamma(p/2) P(chi-square of p + k is at most t^2).
static double moment_up_to(double t, double p, int k) {
  const double logarithm = accurate(ozr_efn_kernel_dLGamma_ttab, (p + k) / 2) -
                           accurate(ozr_efn_kernel_dLGamma_ttab, p / 2);
  const double power = std::sqrt(static_cast<double>(1 << k));
  return power * accurate(ozr_efn_kernel_dExp_ttab, logarithm) * __rsgdChi2CDF(p + k, t * t);
}

/// E rho(D) - b rho_max.
static double excess(double p, double M, double c, double b) {
  const double M2 = M * M, c2 = c * c, c4 = c2 * c2;
  const double largest = M2 / 2 + c * (16 * M + 5 * c) / 30;
  double loss = moment_up_to(M, p, 2) / 2 + largest * (1 - __rsgdChi2CDF(p, (M + c) * (M + c)));
  if (c > 0) {
    // Between M and M + c, rho is a polynomial in d.
    const double coefficients[] = {M2 / 2 - ((M2 - 5 * c2) * M2 + 15 * c4) * M2 / (30 * c4),
                                   0,
                                   M2 * M2 / (2 * c4) + 0.5 - M2 / c2,
                                   4 * M / (3 * c2) - 4 * M2 * M / (3 * c4),
                                   3 * M2 / (2 * c4) - 1 / (2 * c2),
                                   -4 * M / (5 * c4),
                                   1 / (6 * c4)};
    for (int k = 0; k <= 6; ++k)
      loss += coefficients[k] * (moment_up_to(M + c, p, k) - moment_up_to(M, p, k));
  }
  return loss - b * largest;
}

TranslatedBiweight<double> tune_biweight(int64_t variables, double b, double alpha) {
  const auto p = static_cast<double>(variables);
  const double q = std::sqrt(__rsgdChi2ICDF(p, 1 - alpha));
  if (!(excess(p, q, 0, b) < 0 && excess(p, 0, q, b) > 0)) return {q, 0};
  double low = 0, high = q;
  while (high - low > 1e-9 * q) {
    const double M = (low + high) / 2;
    (excess(p, M, q - M, b) > 0 ? low : high) = M;
  }
  return {low, q - low};
}

}  // namespace ozr
