// ln |Gamma(x)| without reports: poles and overflow give infinity.
#include <cmath>
#include <limits>

#include "ozr_random.h"
#include "random/streams/stat_helpers/accurate.h"

double __rsgdLGamma(double x) {
  constexpr double infinity = std::numeric_limits<double>::infinity();
  constexpr double last_finite = 2.5599833278516383e+305;
  if (!std::isfinite(x)) return x * x;
  if (x > last_finite || (x <= 0 && x == __rsgdFloor(x))) return infinity;
  return ozr::accurate(ozr_efn_kernel_dLGamma_ttab, x);
}
