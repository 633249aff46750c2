// The moduli of complex numbers. Nothing is reported.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   cAbs: low 1.1 at 0x1.e06fcap+19-0x1.7b265cp+25i, high 0.5 at
//     0x1.faedaap+0-0x1.d34ed2p+1i, fastest 2^-11.9 at -0x1.9f455cp+0+0x1.656416p-1i
//   zAbs: low 1.1 at -0x1.76e51af786c6cp+1+0x1.3585f1945952cp+0i, high 0.5 at
//     -0x1.83a100d8fae82p+0+0x1.32e0ac363176p-2i
#include "vector_math/arithmetic/modulus.h"
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"

namespace ozr {
OZR_VECTOR_FUNCTION(c, Abs, kernel<LowModulus>, kernel<HighFloatModulus>, kernel<FastFloatModulus>,
                    6.27f, 12.6f, 3.32f)
OZR_VECTOR_FUNCTION(z, Abs, kernel<LowModulus>, kernel<HighModulus>, kernel<LowModulus>, 13.57f,
                    25.22f, 13.3f)

}  // namespace ozr
