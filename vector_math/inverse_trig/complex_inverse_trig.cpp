// The arc cosine, arc sine and arc tangent of complex numbers. Nothing is reported.
#include "vector_math/control/complex_kernel.h"

namespace ozr {

OZR_ONE_KERNEL_FUNCTION(c, Acos, complex_kernel<complex_acos>, 1228.68f)
OZR_ONE_KERNEL_FUNCTION(z, Acos, complex_kernel<complex_acos>, 1195.05f)
OZR_ONE_KERNEL_FUNCTION(c, Asin, complex_kernel<complex_asin>, 1321.69f)
OZR_ONE_KERNEL_FUNCTION(z, Asin, complex_kernel<complex_asin>, 1295.1f)
OZR_ONE_KERNEL_FUNCTION(c, Atan, complex_kernel<complex_atan>, 654.77f)
OZR_ONE_KERNEL_FUNCTION(z, Atan, complex_kernel<complex_atan>, 633.8f)

}  // namespace ozr
