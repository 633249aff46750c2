// a^b for complex numbers, b an array or one number.
#include "vector_math/control/complex_kernel.h"

namespace ozr {

OZR_ONE_KERNEL_FUNCTION(c, Pow, (complex_kernel<complex_power, "vcPow">), 1077.27f)
OZR_ONE_KERNEL_FUNCTION(z, Pow, (complex_kernel<complex_power, "vzPow">), 1049.38f)
OZR_ONE_KERNEL_FUNCTION(c, Powx, (complex_kernel<complex_power, "vcPowx">), 1071.19f)
OZR_ONE_KERNEL_FUNCTION(z, Powx, (complex_kernel<complex_power, "vzPowx">), 1044.89f)

}  // namespace ozr
