/*
 * Registers the inverse trigonometric kernels, double and float, beside the C library's functions.
 */
#include <cmath>

#include "vector_function.h"

static const bool registered = [] {
  // acos and asin are real only from -1 to 1.
  bench::add<double>("dAcos", ozr_efn_kernel_dAcos_ttab, acos, -1, 1);
  bench::add<float>("sAcos", ozr_efn_kernel_sAcos_ttab, acosf, -1, 1);
  bench::add<double>("dAsin", ozr_efn_kernel_dAsin_ttab, asin, -1, 1);
  bench::add<float>("sAsin", ozr_efn_kernel_sAsin_ttab, asinf, -1, 1);
  bench::add<double>("dAtan", ozr_efn_kernel_dAtan_ttab, atan, -10, 10);
  bench::add<float>("sAtan", ozr_efn_kernel_sAtan_ttab, atanf, -10, 10);
  // atan2 takes two arguments, y before x.
  bench::add<double>("dAtan2", ozr_efn_kernel_dAtan2_ttab, atan2, -1, 1);
  bench::add<float>("sAtan2", ozr_efn_kernel_sAtan2_ttab, atan2f, -1, 1);
  return true;
}();
