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

/// The averages of powers of D.
struct DistanceMoments {
  double p;
  double of_all[7];  // 2^(k/2) Gamma((p + k)/2) / Gamma(p/2)

  explicit DistanceMoments(double variables) : p(variables) {
    for (int k = 0; k <= 6; ++k) {
      const double logarithm = accurate(ozr_efn_kernel_dLGamma_ttab, (p + k) / 2) -
                               accurate(ozr_efn_kernel_dLGamma_ttab, p / 2);
      of_all[k] =
          std::sqrt(static_cast<double>(1 << k)) * accurate(ozr_efn_kernel_dExp_ttab, logarithm);
    }
  }
  /// The k-th power where D is at most t, 0 elsewhere.
  double up_to(double t, int k) const { return of_all[k] * __rsgdChi2CDF(p + k, t * t); }
};

/// E rho(D) - b rho_max.
static double excess(const DistanceMoments& moment, double M, double c, double b) {
  const double M2 = M * M, c2 = c * c, c4 = c2 * c2;
  const double largest = M2 / 2 + c * (16 * M + 5 * c) / 30;
  double loss = moment.up_to(M, 2) / 2 + largest * (1 - __rsgdChi2CDF(moment.p, (M + c) * (M + c)));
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
      loss += coefficients[k] * (moment.up_to(M + c, k) - moment.up_to(M, k));
  }
  return loss - b * largest;
}

TranslatedBiweight<double> tune_biweight(int64_t variables, double b, double alpha) {
  const auto p = static_cast<double>(variables);
  const double q = std::sqrt(__rsgdChi2ICDF(p, 1 - alpha));
  const DistanceMoments moment(p);
  if (!(excess(moment, q, 0, b) < 0 && excess(moment, 0, q, b) > 0)) return {q, 0};
  double low = 0, high = q;
  while (high - low > 1e-9 * q) {
    const double M = (low + high) / 2;
    (excess(moment, M, q - M, b) > 0 ? low : high) = M;
  }
  return {low, q - low};
}

}  // namespace ozr
