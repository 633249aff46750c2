/*
 * Registers the hyperbolic kernels and their inverses, double and float, beside the C library's
 * functions, with bounds chosen to suit each domain.
 */
#include <cmath>

#include "vector_function.h"

static const bool registered = [] {
  bench::add<double>("dCosh", ozr_efn_kernel_dCosh_ttab, cosh, -20, 20);
  bench::add<float>("sCosh", ozr_efn_kernel_sCosh_ttab, coshf, -20, 20);
  bench::add<double>("dSinh", ozr_efn_kernel_dSinh_ttab, sinh, -20, 20);
  bench::add<float>("sSinh", ozr_efn_kernel_sSinh_ttab, sinhf, -20, 20);
  // At 5 tanh is already 0.9999, so wider bounds would mostly give results near 1.
  bench::add<double>("dTanh", ozr_efn_kernel_dTanh_ttab, tanh, -5, 5);
  bench::add<float>("sTanh", ozr_efn_kernel_sTanh_ttab, tanhf, -5, 5);
  // acosh is real only from 1 upward.
  bench::add<double>("dAcosh", ozr_efn_kernel_dAcosh_ttab, acosh, 1, 100);
  bench::add<float>("sAcosh", ozr_efn_kernel_sAcosh_ttab, acoshf, 1, 100);
  bench::add<double>("dAsinh", ozr_efn_kernel_dAsinh_ttab, asinh, -100, 100);
  bench::add<float>("sAsinh", ozr_efn_kernel_sAsinh_ttab, asinhf, -100, 100);
  bench::add<double>("dAtanh", ozr_efn_kernel_dAtanh_ttab, atanh, -1, 1);
  bench::add<float>("sAtanh", ozr_efn_kernel_sAtanh_ttab, atanhf, -1, 1);
  return true;
}();
