// The angle of the points (b, a), arctan(a/b) in the quadrant of the point, for doubles and floats,
// and the arguments of complex numbers b + ia.
//
// The formulas of the doubles stand in arc_tangent.h, since the arguments of complex numbers take
// them too. What lies outside their range goes through the one accurate routine. Nothing is
// reported.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dAtan2: low 2.3 at -0x1.2f93015b52598p-1, 0x1.25f14c240685p-1, high 0.69 at
//     0x1.8b0637501d9f4p-2, 0x1.c8b78c2bff98ep-1, fastest 2^-28.6 at 0x1.ddd5bec80c42bp-320,
//     0x1.0ff0335af17e5p+358
//   sAtan2: low 2.9 at 0x1.938b44p-117, 0x1.7c96e6p-116, high 0.77 at 0x1.db9c66p-2,
//     0x1.39714p-2, fastest 2^-12.1 at 0x1.0d80d2p-4, 0x1.6ab7c2p-3
//   zArg: low 2.5 at 0x1.8fc36e2eb86d2p+1-0x1.90d0053fabc11p+1i, high 0.67 at
//     0x1.7633b7a6a4bf2p+1-0x1.4077a7ad5c196p+0i, fastest 2^-28.6 at
//     0x1.0310a1a2ec8a3p+66-0x1.c14bc74b00eb1p+26i
//   cArg: low 2.9 at 0x1.8eec8cp+33-0x1.9484dcp+32i, high 0.76 at
//     -0x1.00497ap+1-0x1.960bbcp+1i, fastest 2^-12.1 at 0x1.4bc8c6p+1-0x1.5e5f76p-10i
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/inverse_trig/arc_tangent.h"
#include "vector_math/inverse_trig/float_angle.h"

namespace ozr {
namespace {

template <class Level>
struct DoubleAtan2 {
  template <class V>
  static MaskOf<V> ordinary(V a, V b, V& r) {
    return r = Level::angle(a, b), outside_angle_range<Level>(a, b);
  }
  static void special(double a, double b, double& r) { r = angle_of(a, b); }
};

template <class Level>
struct FloatAtan2 {
  template <class V>
  static MaskOf<V> ordinary(V a, V b, V& r) {
    return r = Level::angle(a, b), outside_float_angle_range<Level>(a, b);
  }
  /// Every float is an ordinary number among the doubles.
  template <class V>
  static MaskOf<V> beyond(V a, V b, V& r) {
    r = in_double([](auto x, auto y) { return LowAngle::angle(x, y); }, a, b);
    const MaskOf<V> on_axis = (a == V{}) | (b == V{});
    return on_axis | magnitude_from(a, infinity<float>) | magnitude_from(b, infinity<float>);
  }
  static void special(float a, float b, float& r) { r = static_cast<float>(angle_of(a, b)); }
};

/// At the fastest level one element outside the range sends its block of 8 to the accurate routine.
struct FloatAtan2Fast : FloatAtan2<FastFloatAngle> {
  static constexpr int block = 8;
};

/// The arguments of complex numbers take the ordinate last.
template <class Atan2>
struct Argument {
  template <class V>
  static MaskOf<V> ordinary(V re, V im, V& r) {
    return Atan2::ordinary(im, re, r);
  }
  template <class V>
  static MaskOf<V> beyond(V re, V im, V& r) requires has_second_formula<Atan2, V> {
    return Atan2::beyond(im, re, r);
  }
  static void special(auto re, auto im, auto& r) { Atan2::special(im, re, r); }
};

}  // namespace

OZR_VECTOR_FUNCTION(d, Atan2, kernel<DoubleAtan2<LowAngle>>, kernel<DoubleAtan2<HighAngle>>,
                    kernel<DoubleAtan2<FastAngle>>, 40.88f, 60.0f, 29.41f)
OZR_VECTOR_FUNCTION(s, Atan2, kernel<FloatAtan2<LowFloatAngle>>, kernel<FloatAtan2<HighFloatAngle>>,
                    kernel<FloatAtan2Fast>, 12.61f, 31.11f, 11.1f)
OZR_VECTOR_FUNCTION(z, Arg, kernel<Argument<DoubleAtan2<LowAngle>>>,
                    kernel<Argument<DoubleAtan2<HighAngle>>>,
                    kernel<Argument<DoubleAtan2<FastAngle>>>, 41.32f, 52.91f, 27.01f)
OZR_VECTOR_FUNCTION(c, Arg, kernel<Argument<FloatAtan2<LowFloatAngle>>>,
                    kernel<Argument<FloatAtan2<HighFloatAngle>>>,
                    kernel<Argument<FloatAtan2<FastFloatAngle>>>, 13.21f, 25.4f, 10.93f)

}  // namespace ozr
