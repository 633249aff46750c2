// Complex numbers and their polar form: the modulus |z|, the argument of z, and e^ix of real x. The
// formulas are those of the real functions: the hypotenuse, the arc tangent of two arguments, and
// the sine with the cosine. Nothing is reported.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   cAbs: low 1.1 at 0x1.e06fcap+19-0x1.7b265cp+25i, high 0.5 at
//     0x1.faedaap+0-0x1.d34ed2p+1i, fastest 2^-11.9 at -0x1.9f455cp+0+0x1.656416p-1i
//   zAbs: low 1.1 at -0x1.76e51af786c6cp+1+0x1.3585f1945952cp+0i, high 0.5 at
//     -0x1.83a100d8fae82p+0+0x1.32e0ac363176p-2i
//   cArg: low 2.9 at 0x1.8eec8cp+33-0x1.9484dcp+32i, high 0.76 at
//     -0x1.00497ap+1-0x1.960bbcp+1i, fastest 2^-12.1 at 0x1.4bc8c6p+1-0x1.5e5f76p-10i
//   zArg: low 2.5 at 0x1.8fc36e2eb86d2p+1-0x1.90d0053fabc11p+1i, high 0.67 at
//     0x1.7633b7a6a4bf2p+1-0x1.4077a7ad5c196p+0i, fastest 2^-28.6 at
//     0x1.0310a1a2ec8a3p+66-0x1.c14bc74b00eb1p+26i
//   cCIS: low 2.8 at 0x1.146b4p+13, high 0.56 at 0x1.67e04ep+12, fastest 2^-12.1 at
//     0x1.a7965ap+15
//   zCIS: low 2.8 at -0x1.d5502d8ac4605p+15, high 0.53 at -0x1.4de669a9a590dp+12, fastest
//     2^-34.7 at 0x1.92292d48804fcp-5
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
template <class SineCosine>
struct Cis : SineCosine {
  static constexpr Environment environment = {};

  template <class V>
  static void ordinary(V x, V& re, V& im) {
    SineCosine::ordinary(x, im, re);
  }
  template <class V>
  static MaskOf<V> beyond(V x, V& re, V& im) {
    return SineCosine::beyond(x, im, re);
  }
  static void special(auto x, auto& re, auto& im) { SineCosine::special(x, im, re); }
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
