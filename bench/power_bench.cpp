/*
 * Registers the power and root kernels, each in double and float, through a macro that pastes both
 * names and passes one generic lambda to both.
 */
#include <cmath>

#include "vector_function.h"

static const bool registered = [] {
#define ADD(F, ...)                                                    \
  bench::add<double>("d" #F, ozr_efn_kernel_d##F##_ttab, __VA_ARGS__); \
  bench::add<float>("s" #F, ozr_efn_kernel_s##F##_ttab, __VA_ARGS__)
  ADD(
      Sqr, [](auto x) { return x * x; }, 0.1, 100);
  ADD(
      Inv, [](auto x) { return 1 / x; }, 0.1, 100);
  ADD(
      Sqrt, [](auto x) { return std::sqrt(x); }, 0.1, 100);
  ADD(
      InvSqrt, [](auto x) { return 1 / std::sqrt(x); }, 0.1, 100);
  ADD(
      Cbrt, [](auto x) { return std::cbrt(x); }, 0.1, 100);
  ADD(
      InvCbrt, [](auto x) { return 1 / std::cbrt(x); }, 0.1, 100);
  // The cast keeps the exponent in the type of x; 2 / 3 in integers would be 0.
  ADD(
      Pow2o3, [](auto x) { return std::pow(x, decltype(x)(2) / 3); }, 0.1, 100);
  ADD(
      Pow3o2, [](auto x) { return x * std::sqrt(x); }, 0.1, 100);
  ADD(
      Hypot, [](auto x, auto y) { return std::hypot(x, y); }, 0.1, 100);
  // The bound is lower because 100^100 overflows a float, while 10^10 fits.
  ADD(
      Pow, [](auto x, auto y) { return std::pow(x, y); }, 0.1, 10);
#undef ADD
  return true;
}();
