/*
 * Registers benchmarks of sine, cosine, the two together and tangent in both precisions, over
 * [-100, 100], as a side effect of initialising a static variable.
 */
#include <cmath>

#include "vector_function.h"

static const bool registered = [] {
  bench::add<double>("dSin", ozr_efn_kernel_dSin_ttab, sin, -100, 100);
  bench::add<float>("sSin", ozr_efn_kernel_sSin_ttab, sinf, -100, 100);
  bench::add<double>("dCos", ozr_efn_kernel_dCos_ttab, cos, -100, 100);
  bench::add<float>("sCos", ozr_efn_kernel_sCos_ttab, cosf, -100, 100);
  // The loop over the C library stores one value per element, so the sum makes each result depend
  // on both calls.
  const auto both = [](double x) { return sin(x) + cos(x); };
  const auto both_floats = [](float x) { return sinf(x) + cosf(x); };
  bench::add<double>("dSinCos", ozr_efn_kernel_dSinCos_ttab, both, -100, 100);
  bench::add<float>("sSinCos", ozr_efn_kernel_sSinCos_ttab, both_floats, -100, 100);
  bench::add<double>("dTan", ozr_efn_kernel_dTan_ttab, tan, -100, 100);
  bench::add<float>("sTan", ozr_efn_kernel_sTan_ttab, tanf, -100, 100);
  return true;
}();
