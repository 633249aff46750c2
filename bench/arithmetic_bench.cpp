/*
 * Registers one benchmark row for each arithmetic, complex and rounding kernel while statics are
 * initialised. A row hands bench::add a kernel table, a scalar counterpart to compare it with, and
 * two bounds for the arguments. The scalar lambdas are generic where one body can serve both float
 * and double elements.
 */
#include <cmath>
#include <complex>

#include "vector_function.h"

static const bool registered = [] {
  using c = ozrComplexFloat;
  using z = ozrComplexDouble;
  const auto sum = [](auto a, auto b) { return a + b; };
  const auto product = [](auto a, auto b) { return a * b; };
  bench::add<double>("dAdd", ozr_efn_kernel_dAdd_ttab, sum, -20, 20);
  bench::add<float>("sAdd", ozr_efn_kernel_sAdd_ttab, sum, -20, 20);
  bench::add<double>("dMul", ozr_efn_kernel_dMul_ttab, product, -20, 20);
  bench::add<float>("sMul", ozr_efn_kernel_sMul_ttab, product, -20, 20);
  const auto quotient = [](auto a, auto b) { return a / b; };
  // The bounds 1 and 20 leave out a zero divisor, which -20 to 20 would contain.
  bench::add<double>("dDiv", ozr_efn_kernel_dDiv_ttab, quotient, 1, 20);
  bench::add<float>("sDiv", ozr_efn_kernel_sDiv_ttab, quotient, 1, 20);
  bench::add<double>("dAbs", ozr_efn_kernel_dAbs_ttab, fabs, -20, 20);

  const auto complex_sum = [](auto a, auto b) { return decltype(a){a.re + b.re, a.im + b.im}; };
  const auto conjugate = [](auto a) { return decltype(a){a.re, -a.im}; };
  bench::add<c>("cAdd", ozr_efn_kernel_cAdd_ttab, complex_sum, -20, 20);
  bench::add<z>("zAdd", ozr_efn_kernel_zAdd_ttab, complex_sum, -20, 20);
  // std::complex deduces its value type from a.re, so float elements are multiplied in float. For
  // example (1+2i)(3+4i) gives -5+10i.
  const auto complex_product = [](auto a, auto b) {
    const auto r = std::complex(a.re, a.im) * std::complex(b.re, b.im);
    return decltype(a){r.real(), r.imag()};
  };
  bench::add<c>("cMul", ozr_efn_kernel_cMul_ttab, complex_product, -20, 20);
  bench::add<z>("zMul", ozr_efn_kernel_zMul_ttab, complex_product, -20, 20);
  const auto complex_quotient = [](auto a, auto b) {
    const auto r = std::complex(a.re, a.im) / std::complex(b.re, b.im);
    return decltype(a){r.real(), r.imag()};
  };
  bench::add<c>("cDiv", ozr_efn_kernel_cDiv_ttab, complex_quotient, -20, 20);
  bench::add<z>("zDiv", ozr_efn_kernel_zDiv_ttab, complex_quotient, -20, 20);
  // The second template argument is the result type, since a magnitude is real: 3+4i gives 5.
  bench::add<c, float>(
      "cAbs", ozr_efn_kernel_cAbs_ttab, [](c a) { return hypotf(a.re, a.im); }, -20, 20);
  bench::add<z, double>(
      "zAbs", ozr_efn_kernel_zAbs_ttab, [](z a) { return hypot(a.re, a.im); }, -20, 20);
  // atan2 takes the imaginary part first, so 0+1i gives pi/2.
  bench::add<c, float>(
      "cArg", ozr_efn_kernel_cArg_ttab, [](c a) { return atan2f(a.im, a.re); }, -20, 20);
  bench::add<z, double>(
      "zArg", ozr_efn_kernel_zArg_ttab, [](z a) { return atan2(a.im, a.re); }, -20, 20);
  bench::add<c>("cConj", ozr_efn_kernel_cConj_ttab, conjugate, -20, 20);
  bench::add<z>("zConj", ozr_efn_kernel_zConj_ttab, conjugate, -20, 20);

  bench::add<double>("dFloor", ozr_efn_kernel_dFloor_ttab, floor, -20, 20);
  bench::add<float>("sFloor", ozr_efn_kernel_sFloor_ttab, floorf, -20, 20);
  bench::add<double>("dRound", ozr_efn_kernel_dRound_ttab, round, -20, 20);
  // modf has two results, and their sum makes both of them needed. For -2.75 they are -2 and
  // -0.75, which add up to -2.75 again.
  const auto both_parts = [](double x) {
    double whole;
    const double fraction = modf(x, &whole);
    return whole + fraction;
  };
  bench::add<double>("dModf", ozr_efn_kernel_dModf_ttab, both_parts, -20, 20);
  return true;
}();
