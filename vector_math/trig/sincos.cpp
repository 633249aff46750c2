// sin x and cos x together, into two arrays.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dSinCos: low 2.6 at 0x1.156f71d74dde2p+446, high 0.54 at 0x1.60a7d68184d4p+3, fastest
//     2^-34.7 at 0x1.dd211f179e074p+5
//   sSinCos: low 1.9 at -0x1.3e8bd6p+4, high 0.56 at -0x1.0f2f44p+6, fastest 2^-16.1 at
//     0x1.10e782p+6
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/trig/sine_cosine.h"

namespace ozr {

OZR_VECTOR_FUNCTION(d, SinCos, kernel<SineCosineLow>, kernel<SineCosineHigh>,
                    kernel<SineCosineFast>, 29.23f, 34.34f, 23.21f)
OZR_VECTOR_FUNCTION(s, SinCos, kernel<FloatSineCosineLow>, kernel<FloatSineCosineHigh>,
                    kernel<FloatSineCosineFast>, 10.65f, 17.79f, 8.91f)

}  // namespace ozr
