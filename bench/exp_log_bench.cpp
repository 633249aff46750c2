/*
 * Registers the exponential and logarithm kernels, double and float, beside the C library's
 * functions.
 */
#include <cmath>

#include "vector_function.h"

static const bool registered = [] {
  bench::add<double>("dExp", ozr_efn_kernel_dExp_ttab, exp, -20, 20);
  bench::add<float>("sExp", ozr_efn_kernel_sExp_ttab, expf, -20, 20);
  bench::add<double>("dExpm1", ozr_efn_kernel_dExpm1_ttab, expm1, -20, 20);
  bench::add<float>("sExpm1", ozr_efn_kernel_sExpm1_ttab, expm1f, -20, 20);
  // The lower bound stays above zero, where the logarithm has its pole.
  bench::add<double>("dLn", ozr_efn_kernel_dLn_ttab, log, 0.1, 1000);
  bench::add<float>("sLn", ozr_efn_kernel_sLn_ttab, logf, 0.1, 1000);
  bench::add<double>("dLog10", ozr_efn_kernel_dLog10_ttab, log10, 0.1, 1000);
  bench::add<float>("sLog10", ozr_efn_kernel_sLog10_ttab, log10f, 0.1, 1000);
  // log1p takes 1 + x, so -0.9 leaves 0.1, still positive.
  bench::add<double>("dLog1p", ozr_efn_kernel_dLog1p_ttab, log1p, -0.9, 1000);
  bench::add<float>("sLog1p", ozr_efn_kernel_sLog1p_ttab, log1pf, -0.9, 1000);
  return true;
}();
