// The exponential and the logarithms of complex numbers.
#include "vector_math/control/complex_kernel.h"

namespace ozr {

OZR_VECTOR_FUNCTION(c, Exp, (complex_kernel<complex_exp, "vcExp">),
                    (complex_kernel<complex_exp, "vcExp">), (complex_kernel<complex_exp, "vcExp">),
                    20.72f, 60.91f, 20.72f)
OZR_VECTOR_FUNCTION(z, Exp, (complex_kernel<complex_exp, "vzExp">),
                    (complex_kernel<complex_exp, "vzExp">), (complex_kernel<complex_exp, "vzExp">),
                    56.82f, 83.48f, 56.82f)
OZR_VECTOR_FUNCTION(c, Ln, complex_kernel<complex_ln>, complex_kernel<complex_ln>,
                    complex_kernel<complex_ln>, 35.41f, 47.15f, 23.69f)
OZR_VECTOR_FUNCTION(z, Ln, complex_kernel<complex_ln>, complex_kernel<complex_ln>,
                    complex_kernel<complex_ln>, 81.58f, 105.55f, 51.74f)
OZR_ONE_KERNEL_FUNCTION(c, Log10, complex_kernel<complex_log10>, 605.21f)
OZR_ONE_KERNEL_FUNCTION(z, Log10, complex_kernel<complex_log10>, 569.61f)

}  // namespace ozr
