/*
 * Registers the error function, normal distribution and gamma kernels beside the C library's
 * functions, or beside expressions made from them.
 */
#include <cmath>

#include "vector_function.h"

// The normal distribution function is erfc(-x / sqrt(2)) / 2, so 0 gives 1/2. erfc keeps the
// digits of the lower tail, which 1 + erf would cancel.
static double normal(double x) { return erfc(-0.7071067811865476 * x) / 2; }
static float normalf(float x) { return erfcf(-0.707106781f * x) / 2; }

static const bool registered = [] {
  bench::add<double>("dErf", ozr_efn_kernel_dErf_ttab, erf, -3, 3);
  bench::add<float>("sErf", ozr_efn_kernel_sErf_ttab, erff, -3, 3);
  bench::add<double>("dErfc", ozr_efn_kernel_dErfc_ttab, erfc, -3, 6);
  bench::add<float>("sErfc", ozr_efn_kernel_sErfc_ttab, erfcf, -3, 6);
  bench::add<double>("dCdfNorm", ozr_efn_kernel_dCdfNorm_ttab, normal, -6, 6);
  bench::add<float>("sCdfNorm", ozr_efn_kernel_sCdfNorm_ttab, normalf, -6, 6);
  bench::add<double>("dLGamma", ozr_efn_kernel_dLGamma_ttab, lgamma, 0, 100);
  bench::add<float>("sLGamma", ozr_efn_kernel_sLGamma_ttab, lgammaf, 0, 100);
  bench::add<double>("dTGamma", ozr_efn_kernel_dTGamma_ttab, tgamma, 0, 100);
  // The float bound is lower because gamma overflows a float soon after 35.
  bench::add<float>("sTGamma", ozr_efn_kernel_sTGamma_ttab, tgammaf, 0, 30);
  // The C library has no inverses; its erf stands beside them.
  bench::add<double>("dErfInv", ozr_efn_kernel_dErfInv_ttab, erf, -1, 1);
  bench::add<float>("sErfInv", ozr_efn_kernel_sErfInv_ttab, erff, -1, 1);
  // The argument is a probability, hence 0 to 1.
  bench::add<double>("dCdfNormInv", ozr_efn_kernel_dCdfNormInv_ttab, erf, 0, 1);
  return true;
}();
