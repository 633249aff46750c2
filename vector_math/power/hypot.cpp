// sqrt(a^2 + b^2) for doubles and floats. Nothing is reported.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dHypot: low 1.1 at 0x1.905696bf241cp+408, 0x1.13122043f0404p+401, high 0.5 at
//     -0x1.83a100d8fae82p-2, 0x1.32e0ac363176p-4
//   sHypot: low 0.97 at 0x1.7c9d6cp+3, 0x1.5c1496p-7, high 0.5 at 0x1.09031p+92,
//     0x1.81e346p+100, fastest 2^-12.0 at 0x1.906554p-44, 0x1.e9ef72p-69
#include <cmath>

#include "vector_math/arithmetic/modulus.h"
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"

namespace ozr {
namespace {

/// Of two NaNs, high accuracy passes on the second.
struct HighHypotenuse : HighModulus {
  static void special(double x, double y, double& r) { r = any_modulus(y, x); }
};

/// Floats lose the sign of a NaN, and subnormal ones are read as they are whatever the mode: by the
/// x87 unit, which does not know the other way.
struct HighFloatHypotenuse : HighFloatModulus {
  template <class V>
  static MaskOf<V> ordinary(V x, V y, V& r) {
    HighFloatModulus::ordinary(x, y, r);
    return outside(r, 0x1p-62f, infinity<float>);
  }
  static void special(float x, float y, float& r) {
    const long double a = x, b = y;
    r = is_finite(x) && is_finite(y) ? static_cast<float>(std::sqrt(a * a + b * b))
                                     : static_cast<float>(magnitude(any_modulus(y, x)));
  }
};

}  // namespace

OZR_VECTOR_FUNCTION(d, Hypot, kernel<LowModulus>, kernel<HighHypotenuse>, kernel<LowModulus>, 12.8f,
                    32.22f, 11.47f)
OZR_VECTOR_FUNCTION(s, Hypot, kernel<LowModulus>, kernel<HighFloatHypotenuse>,
                    kernel<FastFloatModulus>, 5.74f, 11.99f, 2.67f)

}  // namespace ozr
