// a^b = e^(b ln a) for complex numbers, b an array or one number. ln a and its product with b are
// rounded, so that large powers lose digits.
//
// Overflow is reported where every part of a and b is finite and not 0.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   cPow: 0.5 at 0x1.357532p+1-0x1.056b5ap+1i, -0x1.404fe2p+0+0x1.5fc724p+1i
//   zPow: 2.5 at 0x1.6c14610abdbcp+0+0x1.ce16acd193464p-4i,
//     0x1.ef71109961812p+0+0x1.6fb90e13e42b6p-3i
#include "vector_math/complex/complex_arithmetic.h"
#include "vector_math/complex/complex_kernel.h"

namespace ozr {
namespace {

template <class Real, ReportName report>
struct Power {
  static constexpr const char* name = report.text;
  static constexpr Environment environment = complex_environment<Real>;

  template <class V>
  static MaskOf<V> ordinary(V x, V y, V u, V v, V& re, V& im) {
    const auto power = [](auto x, auto y, auto u, auto v, auto& re, auto& im) {
      using W = std::decay_t<decltype(re)>;
      using Numbers = PairNumbers<W>;
      const auto log = formulas::Ln::of<Numbers>(x, y);
      const W exponent = u * log.re - v * log.im, angle = u * log.im + v * log.re;
      const auto value = formulas::Exp::of<Numbers>(exponent, angle);
      const auto far = beyond<Reach::exponent>(exponent) | beyond<Reach::angle>(angle);
      re = select(far, all_lanes<W>(default_nan<double>), value.re), im = value.im;
    };
    MaskOf<V> left = beyond<Reach::square>(x) | beyond<Reach::square>(y);
    if constexpr (std::is_same_v<Real, double>) {
      power(x, y, u, v, re, im);
    } else {
      in_double(re, im, power, x, y, u, v);
      left |= unless_nearest<V>();
    }
    return left | any_not_finite(re, im);
  }

  static int32_t special(Real x, Real y, Real u, Real v, Real& re, Real& im) {
    using Element =
        std::conditional_t<std::is_same_v<Real, double>, ozrComplexDouble, ozrComplexFloat>;
    const Element r = stored_form<Element>(to_nearest<complex_power>(Complex{x, y}, Complex{u, v}));
    re = r.re, im = r.im;
    const bool all_plain = is_plain(x) && is_plain(y) && is_plain(u) && is_plain(v);
    return all_plain && any_infinite(re, im) ? EFN_STATUS_OVERFLOW : EFN_STATUS_OK;
  }
};

}  // namespace

OZR_ONE_KERNEL_FUNCTION(c, Pow, (kernel<Power<float, "vcPow">>), 1077.27f)
OZR_ONE_KERNEL_FUNCTION(z, Pow, (kernel<Power<double, "vzPow">>), 1049.38f)
OZR_ONE_KERNEL_FUNCTION(c, Powx, (kernel_with_one_second<Power<float, "vcPowx">>), 1071.19f)
OZR_ONE_KERNEL_FUNCTION(z, Powx, (kernel_with_one_second<Power<double, "vzPowx">>), 1044.89f)

}  // namespace ozr
