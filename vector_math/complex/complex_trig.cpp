// The cosine, sine and tangent of complex numbers.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   cCos: 0.5 at -0x1.c5ea0ep+0+0x1.7e1178p+1i
//   zCos: 0.54 at 0x1.953ad32ed4b5cp+14+0x1.42b815b176d9p-2i
//   cSin: 0.5 at 0x1.60cc16p+26+0x1.2608ecp-2i
//   zSin: 0.53 at 0x1.a0a7000cc667bp-6+0x1.52bffcbf155e4p-35i
//   cTan: 0.5 at -0x1.856dcap+0-0x1.8d3c14p+1i
//   zTan: 0.53 at -0x1.28a72089a66ddp+1-0x1.e11b39d27685p-2i
#include "vector_math/complex/complex_kernel.h"

namespace ozr {

OZR_ONE_KERNEL_FUNCTION(c, Cos, (complex_kernel<formulas::Cos, complex_cos, "vcCos">), 545.64f)
OZR_ONE_KERNEL_FUNCTION(z, Cos, (complex_kernel<formulas::Cos, complex_cos, "vzCos">), 520.35f)
OZR_ONE_KERNEL_FUNCTION(c, Sin, (complex_kernel<formulas::Sin, complex_sin, "vcSin">), 572.72f)
OZR_ONE_KERNEL_FUNCTION(z, Sin, (complex_kernel<formulas::Sin, complex_sin, "vzSin">), 543.27f)
OZR_ONE_KERNEL_FUNCTION(c, Tan, (complex_kernel<formulas::Tan, complex_tan>), 649.15f)
OZR_ONE_KERNEL_FUNCTION(z, Tan, (complex_kernel<formulas::Tan, complex_tan>), 620.36f)

}  // namespace ozr
