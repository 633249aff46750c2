// ln |Gamma(x)| without reports: poles and overflow give infinity.
#include <cmath>

#include "ozr_random.h"
#include "vector_math/control/kernel_calls.h"

double __rsgdLGamma(double x) {
  constexpr double last_finite = 2.5599833278516383e+305;
  // Infinity comes with the processor's flag of an overflow, or at a pole of a division by zero.
  if (!std::isfinite(x) || x > last_finite) return x * x;
  if (x <= 0 && x == __rsgdFloor(x)) return 1 / std::fabs(x - x);
  return ozr::accurate(ozr_efn_kernel_dLGamma_ttab, x);
}
