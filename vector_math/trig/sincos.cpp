// sin x and cos x together, into two arrays.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dSinCos: low 1.8 at 0x1.082b55f7b9p+978, high 0.52 at -0x1.cf317f39e48dcp+5, fastest
//     2^-34.7 at 0x1.855c670be9becp+6
//   sSinCos: low 1.7 at 0x1.838b1p+5, high 0.56 at 0x1.eef0eep+3, fastest 2^-16.1 at
//     0x1.519afp+4
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/trig/sine_cosine.h"

namespace ozr {

OZR_VECTOR_FUNCTION(d, SinCos, kernel<SineCosineLow>, kernel<SineCosineHigh>,
                    kernel<SineCosineFast>, 29.23f, 34.34f, 23.21f)
OZR_VECTOR_FUNCTION(s, SinCos, kernel<FloatSineCosineLow>, kernel<FloatSineCosineHigh>,
                    kernel<FloatSineCosineFast>, 10.65f, 17.79f, 8.91f)

}  // namespace ozr
