// The angle of the points (b, a), arctan(a/b) in the quadrant of the point, for doubles and floats.
// The formulas stand in arc_tangent.h and float_angle.h, since the arguments of complex numbers
// take them too. Nothing is reported.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dAtan2: low 4.1 at 0x1.61a923ac678cfp+1, 0x1.6150253cdd7a7p+1, high 0.76 at
//     0x0.00000001a28afp-1022, 0x0.00000003d0676p-1022, fastest 2^-28.6 at
//     0x1.c3313d0180874p-2, 0x1.f95f25038d1d4p-1
//   sAtan2: low 3.4 at 0x1.b8c28cp-2, 0x1.b0cfp-1, high 0.84 at -0x1.49e99cp-1,
//     0x1.abd054p-2, fastest 2^-12.1 at -0x1.59621ep-1, 0x1.ee4118p-1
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
    const MaskOf<V> zeros = larger(magnitude(a), magnitude(b)) == 0;
    r = FastFloatAngle::near_angle(spared(zeros, a), b);  // far points are among the fewest here
    return either(zeros, unordered(r, r));
  }
};

}  // namespace

OZR_VECTOR_FUNCTION(d, Atan2, kernel<Angle<LowAngle>>, kernel<Angle<HighAngle>>,
                    kernel<Angle<FastAngle>>, 40.88f, 60.0f, 29.41f)
OZR_VECTOR_FUNCTION(s, Atan2, kernel<Angle<LowFloatAngle>>, kernel<Angle<HighFloatAngle>>,
                    kernel<FloatAtan2Fast>, 12.61f, 31.11f, 11.1f)

}  // namespace ozr
