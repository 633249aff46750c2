// The angle of the points (b, a), arctan(a/b) in the quadrant of the point, for doubles and floats.
// The formulas stand in arc_tangent.h and float_angle.h, since the arguments of complex numbers
// take them too. Nothing is reported.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dAtan2: low 2.3 at -0x1.2f93015b52598p-1, 0x1.25f14c240685p-1, high 0.69 at
//     0x1.8b0637501d9f4p-2, 0x1.c8b78c2bff98ep-1, fastest 2^-28.6 at -0x1.10d65d175ab38p-4,
//     0x1.bb2e52458d1f4p-2
//   sAtan2: low 2.9 at 0x1.938b44p-117, 0x1.7c96e6p-116, high 0.77 at 0x1.db9c66p-2,
//     0x1.39714p-2, fastest 2^-12.1 at 0x1.0d80d2p-4, 0x1.6ab7c2p-3
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/inverse_trig/float_angle.h"

namespace ozr {
namespace {

/// At the fastest level one element outside the range sends its block of 8 the other way.
struct FloatAtan2Fast : Angle<FastFloatAngle> {
  static constexpr int block = 8;

  template <class V>
  static MaskOf<V> beyond(V a, V b, V& r) {
    r = FastFloatAngle::near_angle(a, b);  // far points are among the fewest here
    return unordered(r, r);
  }
};

}  // namespace

OZR_VECTOR_FUNCTION(d, Atan2, kernel<Angle<LowAngle>>, kernel<Angle<HighAngle>>,
                    kernel<Angle<FastAngle>>, 40.88f, 60.0f, 29.41f)
OZR_VECTOR_FUNCTION(s, Atan2, kernel<Angle<LowFloatAngle>>, kernel<Angle<HighFloatAngle>>,
                    kernel<FloatAtan2Fast>, 12.61f, 31.11f, 11.1f)

}  // namespace ozr
