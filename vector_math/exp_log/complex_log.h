// The logarithms of complex numbers in packs, as a formula for complex_kernel.h.
#pragma once

#include "vector_math/scalar/complex_formulas.h"

namespace ozr {

/// ln |z| and the angle of z, or both times log10 e.
template <bool decimal>
struct ComplexLog {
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

}  // namespace ozr
