// The arc cosine, arc sine and arc tangent of complex numbers. Nothing is reported.
#include "vector_math/control/complex_kernel.h"

namespace ozr {

OZR_ONE_KERNEL_FUNCTION(c, Acos, (packs<formulas::Acos, complex_acos>), 1228.68f)
OZR_ONE_KERNEL_FUNCTION(z, Acos, (packs<formulas::Acos, complex_acos>), 1195.05f)
OZR_ONE_KERNEL_FUNCTION(c, Asin, (packs<formulas::Asin, complex_asin>), 1321.69f)
OZR_ONE_KERNEL_FUNCTION(z, Asin, (packs<formulas::Asin, complex_asin>), 1295.1f)
OZR_ONE_KERNEL_FUNCTION(c, Atan, (packs<formulas::Atan, complex_atan>), 654.77f)
OZR_ONE_KERNEL_FUNCTION(z, Atan, (packs<formulas::Atan, complex_atan>), 633.8f)

}  // namespace ozr
