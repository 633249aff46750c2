// a^b = e^(b ln a) for complex numbers, b an array or one number. ln a and its product with b are
// rounded, so that large powers lose digits.
//
// Overflow is reported where every part of a and b is finite and not 0.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   cPow: 0.5 at -0x1.ca13b8p+0-0x1.98f9fep+0i, 0x1.7adcp+1-0x1.2d0436p+1i
//   zPow: 3.4 at 0x1.5a191088e174fp+0+0x1.85ada24076962p-3i,
//     0x1.cc9df18f00b2ap+0+0x1.0e6fec1bbb81bp-3i
#include "vector_math/complex/complex_arithmetic.h"
#include "vector_math/complex/complex_kernel.h"

namespace ozr {
namespace {

/// Undefined where the exponent of e or the angle goes beyond the ends.
template <class LogNumbers, class ExpNumbers, class V>
void power(V x, V y, V u, V v, double exponent_end, double angle_end, V& re, V& im) {
  const auto log = formulas::Ln::of<LogNumbers>(x, y);
  const V exponent = u * log.re - v * log.im, angle = u * log.im + v * log.re;
  const auto value = formulas::Exp::of<ExpNumbers>(exponent, angle);
  const auto beyond = magnitude_from(exponent, exponent_end) | magnitude_from(angle, angle_end);
  re = select(beyond, all_lanes<V>(default_nan<double>), value.re), im = value.im;
}

/// The logarithm of floats, rounded right: powers that are real numbers show its last digit in
/// their imaginary parts.
template <class V>
struct FloatLogNumbers : FloatNumbers<V> {
  static V angle(V y, V x) { return value_of(HighAngle::in_parts(y, x)); }
};

template <ReportName report>
struct DoublePower {
  static constexpr const char* name = report.text;
  static constexpr Environment environment = double_environment;
  static constexpr int packs = 1;

  template <class V>
  static MaskOf<V> ordinary(V x, V y, V u, V v, V& re, V& im) {
    const MaskOf<V> left = out_of_reach<Reach::square>(x) | out_of_reach<Reach::square>(y);
    if (!spare_lanes(left, x, y, u, v)) return re = im = V{}, left;
    power<PairNumbers<V>, PairNumbers<V>>(x, y, u, v, 300, 90112, re, im);
    // Small results may have lost rounding errors on the way.
    return left | out_of_reach<Reach::any_angle>(re) | out_of_reach<Reach::any_angle>(im);
  }
  static int32_t special(double x, double y, double u, double v, double& re, double& im) {
    const Complex r = complex_power({x, y}, {u, v});
    re = r.re, im = r.im;
    signal_underflow(re, im);
    return overflow_status<report>(re, im, x, y, u, v);
  }
};

template <ReportName report>
struct FloatPower {
  static constexpr const char* name = report.text;
  static constexpr Environment environment = float_environment;
  static constexpr int packs = 1;

  template <class V>
  static MaskOf<V> ordinary(V x, V y, V u, V v, V& re, V& im) {
    const auto formula = [](auto x, auto y, auto u, auto v, auto& re, auto& im) {
      using W = decltype(x);
      power<FloatLogNumbers<W>, PlainNumbers<W>>(x, y, u, v, 700, 65536, re, im);
    };
    in_double(re, im, formula, x, y, u, v);
    return unfinished_floats(re, im) | any_not_finite(x, y) | any_not_finite(u, v);
  }
  static int32_t special(float x, float y, float u, float v, float& re, float& im) {
    const Complex r = to_nearest<complex_power>(Complex{x, y}, Complex{u, v});
    re = static_cast<float>(r.re), im = static_cast<float>(r.im);
    signal_underflow(re, im);
    return overflow_status<report>(re, im, x, y, u, v);
  }
};

}  // namespace

OZR_ONE_KERNEL_FUNCTION(c, Pow, (kernel<FloatPower<"vcPow">>), 1077.27f)
OZR_ONE_KERNEL_FUNCTION(z, Pow, (kernel<DoublePower<"vzPow">>), 1049.38f)
OZR_ONE_KERNEL_FUNCTION(c, Powx, (kernel_with_one_second<FloatPower<"vcPowx">>), 1071.19f)
OZR_ONE_KERNEL_FUNCTION(z, Powx, (kernel_with_one_second<DoublePower<"vzPowx">>), 1044.89f)

}  // namespace ozr
