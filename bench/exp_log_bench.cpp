#include <cmath>

#include "vector_function.h"

static const bool registered = [] {
  bench::add<double>("dExp", ozr_efn_kernel_dExp_ttab, exp, -20, 20);
  bench::add<float>("sExp", ozr_efn_kernel_sExp_ttab, expf, -20, 20);
  return true;
}();
