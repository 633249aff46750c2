#include <cmath>

#include "vector_function.h"

static const bool registered = [] {
  bench::add<double>("dFloor", ozr_efn_kernel_dFloor_ttab, floor, -20, 20);
  bench::add<float>("sFloor", ozr_efn_kernel_sFloor_ttab, floorf, -20, 20);
  bench::add<double>("dRound", ozr_efn_kernel_dRound_ttab, round, -20, 20);
  bench::add<double>("dModf", ozr_efn_kernel_dModf_ttab, trunc, -20, 20);
  return true;
}();
