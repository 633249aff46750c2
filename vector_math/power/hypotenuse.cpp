// sqrt(a^2 + b^2) for doubles and floats. Nothing is reported.
#include "vector_math/arithmetic/modulus.h"
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"

namespace ozr {

OZR_VECTOR_FUNCTION(d, Hypot, kernel<LowModulus>, kernel<HighModulus>, kernel<LowModulus>, 12.8f,
                    32.22f, 11.47f)
OZR_VECTOR_FUNCTION(s, Hypot, kernel<LowModulus>, kernel<HighFloatModulus>,
                    kernel<FastFloatModulus>, 5.74f, 11.99f, 2.67f)

}  // namespace ozr
