// The arc cosine, arc sine and arc tangent of complex numbers. Nothing is reported.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   cAcos: 0.5 at -0x1.e4511ap+1+0x1.c20f1p+1i
//   zAcos: 0.74 at 0x1.ffffb8877f096p-1+0x1.8021448ae0261p-62i
//   cAsin: 0.5 at -0x1.8eff18p+1+0x1.044e3p+1i
//   zAsin: 0.74 at 0x1.ffffb8877f096p-1+0x1.8021448ae0261p-62i
//   cAtan: 0.5 at -0x1.bfc426p+1+0x1.75f5dep-2i
//   zAtan: 0.88 at 0x1.ffffa5ea42867p-1+0x1.2a796d5863e58p-54i
#include "vector_math/complex/complex_kernel.h"

namespace ozr {

OZR_ONE_KERNEL_FUNCTION(c, Acos, (complex_kernel<formulas::Acos, complex_acos>), 1228.68f)
OZR_ONE_KERNEL_FUNCTION(z, Acos, (complex_kernel<formulas::Acos, complex_acos>), 1195.05f)
OZR_ONE_KERNEL_FUNCTION(c, Asin, (complex_kernel<formulas::Asin, complex_asin>), 1321.69f)
OZR_ONE_KERNEL_FUNCTION(z, Asin, (complex_kernel<formulas::Asin, complex_asin>), 1295.1f)
OZR_ONE_KERNEL_FUNCTION(c, Atan, (complex_kernel<formulas::Atan, complex_atan>), 654.77f)
OZR_ONE_KERNEL_FUNCTION(z, Atan, (complex_kernel<formulas::Atan, complex_atan>), 633.8f)

}  // namespace ozr
