// The hyperbolic functions and their inverses for complex numbers.
#include "vector_math/control/complex_kernel.h"

namespace ozr {

OZR_ONE_KERNEL_FUNCTION(c, Cosh, (complex_kernel<complex_cosh, "vcCosh">), 503.15f)
OZR_ONE_KERNEL_FUNCTION(z, Cosh, (complex_kernel<complex_cosh, "vzCosh">), 473.38f)
OZR_ONE_KERNEL_FUNCTION(c, Sinh, (complex_kernel<complex_sinh, "vcSinh">), 502.56f)
OZR_ONE_KERNEL_FUNCTION(z, Sinh, (complex_kernel<complex_sinh, "vzSinh">), 474.1f)
OZR_ONE_KERNEL_FUNCTION(c, Tanh, complex_kernel<complex_tanh>, 581.84f)
OZR_ONE_KERNEL_FUNCTION(z, Tanh, complex_kernel<complex_tanh>, 553.69f)
OZR_ONE_KERNEL_FUNCTION(c, Acosh, complex_kernel<complex_acosh>, 1238.17f)
OZR_ONE_KERNEL_FUNCTION(z, Acosh, complex_kernel<complex_acosh>, 1213.18f)
OZR_ONE_KERNEL_FUNCTION(c, Asinh, complex_kernel<complex_asinh>, 1218.69f)
OZR_ONE_KERNEL_FUNCTION(z, Asinh, complex_kernel<complex_asinh>, 1197.5f)
OZR_ONE_KERNEL_FUNCTION(c, Atanh, complex_kernel<complex_atanh>, 594.49f)
OZR_ONE_KERNEL_FUNCTION(z, Atanh, complex_kernel<complex_atanh>, 544.15f)

}  // namespace ozr
