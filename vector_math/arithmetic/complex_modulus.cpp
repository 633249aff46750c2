// The moduli of complex numbers. Nothing is reported.
#include "vector_math/arithmetic/modulus.h"
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"

namespace ozr {
OZR_VECTOR_FUNCTION(c, Abs, kernel<LowModulus>, kernel<HighFloatModulus>, kernel<FastFloatModulus>,
                    6.27f, 12.6f, 3.32f)
OZR_VECTOR_FUNCTION(z, Abs, kernel<LowModulus>, kernel<HighModulus>, kernel<LowModulus>, 13.57f,
                    25.22f, 13.3f)

}  // namespace ozr
