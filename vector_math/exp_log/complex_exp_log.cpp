// The exponential and the logarithms of complex numbers.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   cExp: 0.5 at 0x1.f4092cp-6-0x1.6308dap+1i
//   zExp: 0.51 at -0x1.6ee2502d03b8cp+1-0x1.6f66855d0d4e5p+1i
//   cLn: 0.5 at -0x1.55a142p+0+0x1.8011b8p+1i
//   zLn: 0.58 at 0x1.ede36867fb636p+1-0x1.75896b992bb8ap+0i
//   cLog10: 0.5 at -0x1.a79a1ep-5-0x1.e2f648p-6i
//   zLog10: 0.6 at 0x1.a9dbfcb107e78p+0-0x1.4995863014db4p-1i
#include "vector_math/control/complex_kernel.h"

namespace ozr {
namespace {

/// ln |z| and the angle of z, or both times log10 e.
template <bool decimal>
struct Log {
  static constexpr Reach reach[2] = {Reach::square, Reach::square};

  template <class Numbers, class V = typename Numbers::Value>
  static WidePair<V> of(V x, V y) {
    const TwoPart<V> norm = exact_square(x) + exact_square(y);
    const TwoPart<V> log = scaled(log_in_parts(norm)), angle = scaled(HighAngle::in_parts(y, x));
    // Next to the unit circle the norm has lost too many digits.
    const MaskOf<V> near_circle = magnitude(norm.high - 1.0) < 0x1p-40;
    return {select<V>(near_circle, all_lanes<V>(default_nan<double>), 0.5 * value_of(log)),
            with_sign_of(y, value_of(angle))};
  }

  template <class V>
  static TwoPart<V> scaled(TwoPart<V> x) {
    constexpr double log10_e = 0x1.BCB7B1526E50Ep-2, log10_e_low = 0x1.95355BAAAFAD3p-57;
    if constexpr (!decimal) return x;
    return ordered_sum(x.high, x.low) *
           TwoPart<V>{all_lanes<V>(log10_e), all_lanes<V>(log10_e_low)};
  }
};

}  // namespace

OZR_VECTOR_FUNCTION(c, Exp, (packs<formulas::Exp, complex_exp, "vcExp">),
                    (packs<formulas::Exp, complex_exp, "vcExp">),
                    (packs<formulas::Exp, complex_exp, "vcExp">), 20.72f, 60.91f, 20.72f)
OZR_VECTOR_FUNCTION(z, Exp, (packs<formulas::Exp, complex_exp, "vzExp">),
                    (packs<formulas::Exp, complex_exp, "vzExp">),
                    (packs<formulas::Exp, complex_exp, "vzExp">), 56.82f, 83.48f, 56.82f)
OZR_VECTOR_FUNCTION(c, Ln, (packs<Log<false>, complex_ln>), (packs<Log<false>, complex_ln>),
                    (packs<Log<false>, complex_ln>), 35.41f, 47.15f, 23.69f)
OZR_VECTOR_FUNCTION(z, Ln, (packs<Log<false>, complex_ln>), (packs<Log<false>, complex_ln>),
                    (packs<Log<false>, complex_ln>), 81.58f, 105.55f, 51.74f)
OZR_ONE_KERNEL_FUNCTION(c, Log10, (packs<Log<true>, complex_log10>), 605.21f)
OZR_ONE_KERNEL_FUNCTION(z, Log10, (packs<Log<true>, complex_log10>), 569.61f)

}  // namespace ozr
