// Complex numbers and their polar form: the modulus |z|, the argument of z, and e^ix of real x. The
// formulas are those of the real functions: the hypotenuse, the arc tangent of two arguments, and
// the sine with the cosine. Nothing is reported.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   cAbs: low 1.2 at 0x1.718224p+47-0x1.72099p+41i, high 0.5 at 0x1.be25b2p+0+0x1.8cbdb6p+1i,
//     fastest 2^-11.9 at 0x1.656448p+1-0x1.690f66p+0i
//   zAbs: low 1.2 at 0x1.10a30de19a636p+1-0x1.6acee6c81b183p+1i, high 0.5 at
//     -0x1.37247aa59cebp+1-0x1.957c94daa744cp+0i
//   cArg: low 3.4 at 0x1.6587d2p+1-0x1.5a4ccap+1i, high 0.84 at 0x1.a28ac4p-1+0x1.3daea4p+0i,
//     fastest 2^-12.1 at 0x1.d26f6ep+1+0x1.465e9ap+1i
//   zArg: low 4.1 at 0x1.6150253cdd7a7p+1+0x1.61a923ac678cfp+1i, high 0.75 at
//     0x1.e080471b62624p+1-0x1.8d21045b6c29ap+0i, fastest 2^-28.6 at
//     0x1.51bffaedf902cp+1-0x1.97b505f0d945p-2i
//   cCIS: low 2.8 at 0x1.146b4p+13, high 0.56 at -0x1.498e94p+12, fastest 2^-5.6 at
//     0x1.ff0c7cp+13
//   zCIS: low 2.8 at -0x1.d5502d8ac4605p+15, high 0.54 at 0x1.274e7dccd8aep+11, fastest
//     2^-34.7 at -0x1.03dd94a4572abp+12
#include "vector_math/arithmetic/modulus.h"
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/inverse_trig/float_angle.h"
#include "vector_math/trig/sine_cosine.h"

namespace ozr {
namespace {

/// The formulas take the ordinate first.
template <class Level>
struct Argument {
  template <class V>
  static MaskOf<V> left_over(V re, V im) {
    return Angle<Level>::left_over(im, re);
  }
  template <class V>
  static void ordinary(V re, V im, V& r) {
    Angle<Level>::ordinary(im, re, r);
  }
  template <class V>
  static MaskOf<V> beyond(V re, V im, V& r) {
    return Angle<Level>::beyond(im, re, r);
  }
  static void special(auto re, auto im, auto& r) { Angle<Level>::special(im, re, r); }
};

/// cos x + i sin x. Nothing is reported.
template <class Level>
struct Cis : Level {
  static constexpr Environment environment = {};

  template <class V>
  static void ordinary(V x, V& re, V& im) {
    Level::ordinary(x, im, re);
  }
  template <class V>
  static MaskOf<V> beyond(V x, V& re, V& im) {
    return Level::beyond(x, im, re);
  }
  static void special(auto x, auto& re, auto& im) { Level::special(x, im, re); }
};

/// With the whole range in which the reduction is exact enough.
struct CisLow : Cis<SineCosineLow> {
  template <class V>
  static MaskOf<V> left_over(V x) {
    return magnitude_above(x, 0x1p23);
  }
};

}  // namespace

OZR_VECTOR_FUNCTION(c, Abs, kernel<LowModulus>, kernel<HighFloatModulus>, kernel<FastFloatModulus>,
                    6.27f, 12.6f, 3.32f)
OZR_VECTOR_FUNCTION(z, Abs, kernel<LowModulus>, kernel<HighModulus>, kernel<LowModulus>, 13.57f,
                    25.22f, 13.3f)
OZR_VECTOR_FUNCTION(c, Arg, kernel<Argument<LowFloatAngle>>, kernel<Argument<HighFloatAngle>>,
                    kernel<Argument<FastFloatAngle>>, 13.21f, 25.4f, 10.93f)
OZR_VECTOR_FUNCTION(z, Arg, kernel<Argument<LowAngle>>, kernel<Argument<HighAngle>>,
                    kernel<Argument<FastAngle>>, 41.32f, 52.91f, 27.01f)
OZR_VECTOR_FUNCTION(c, CIS, kernel<Cis<FloatSineCosineLow>>, kernel<Cis<FloatSineCosineHigh>>,
                    kernel<Cis<FloatSineCosineFast>>, 14.99f, 18.83f, 12.37f)
OZR_VECTOR_FUNCTION(z, CIS, kernel<CisLow>, kernel<Cis<SineCosineHigh>>,
                    kernel<Cis<SineCosineFast>>, 34.39f, 35.6f, 25.14f)

}  // namespace ozr
