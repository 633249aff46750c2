// Normal numbers with given means and covariances.
//
// > status 0
// > means 1.00 and -2.00, deviations 2.00 and 0.50, correlation 0.80
#include <cmath>
#include <cstdio>
#include <vector>

#include "ozr_random.h"

int main() {
  // The library takes the lower triangular factor T of the covariance T T^t, here by rows. For two
  // variables with deviations s and t and correlation c it is (s, 0; c t, sqrt(1 - c^2) t).
  const double mean[] = {1, -2}, factor[] = {2, 0, 0.8 * 0.5, 0.6 * 0.5};
  constexpr int32_t vectors = 1000000;
  std::vector<double> r(2 * vectors);

  rsgStreamState* stream = nullptr;
  int32_t status = __rsgNewStreamEx(&stream, RSG_MT19937, 0, nullptr);
  if (status == 0)
    status = _rsgdRngGaussianMV(RSG_INVERSION, stream, vectors, r.data(), 2, RSG_FACTOR_BY_ROWS,
                                mean, factor);
  __rsgDeleteStream(&stream);
  std::printf("status %d\n", status);

  double a = 0, b = 0, aa = 0, bb = 0, ab = 0;
  for (int32_t i = 0; i < vectors; ++i) {
    const double x = r[2 * i], y = r[2 * i + 1];
    a += x / vectors, b += y / vectors;
    aa += x * x / vectors, bb += y * y / vectors, ab += x * y / vectors;
  }
  const double s = std::sqrt(aa - a * a), t = std::sqrt(bb - b * b);
  std::printf("means %.2f and %.2f, deviations %.2f and %.2f, correlation %.2f\n", a, b, s, t,
              (ab - a * b) / (s * t));
}
