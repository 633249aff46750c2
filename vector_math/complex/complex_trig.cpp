// The cosine, sine and tangent of complex numbers.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   cCos: 0.5 at -0x1.4619cep+1+0x1.a29ee4p-7i
//   zCos: 0.57 at 0x1.2a50d084622fdp+19+0x1.f84ab5ad9d0b2p-2i
//   cSin: 0.5 at 0x1.de02a6p+1-0x1.aeda16p+1i
//   zSin: 0.57 at 0x1.a6c2779e7eae4p+1+0x1.eceedc7997fdp-2i
//   cTan: 0.5 at -0x1.641beap-1+0x1.1551c6p+1i
//   zTan: 0.59 at 0x1.cf452e9cf1884p+0+0x1.df3f818138ddp-2i
#include "vector_math/complex/complex_kernel.h"

namespace ozr {

OZR_ONE_KERNEL_FUNCTION(c, Cos, (complex_kernel<formulas::Cos, complex_cos, "vcCos">), 545.64f)
OZR_ONE_KERNEL_FUNCTION(z, Cos, (complex_kernel<formulas::Cos, complex_cos, "vzCos">), 520.35f)
OZR_ONE_KERNEL_FUNCTION(c, Sin, (complex_kernel<formulas::Sin, complex_sin, "vcSin">), 572.72f)
OZR_ONE_KERNEL_FUNCTION(z, Sin, (complex_kernel<formulas::Sin, complex_sin, "vzSin">), 543.27f)
OZR_ONE_KERNEL_FUNCTION(c, Tan, (complex_kernel<formulas::Tan, complex_tan>), 649.15f)
OZR_ONE_KERNEL_FUNCTION(z, Tan, (complex_kernel<formulas::Tan, complex_tan>), 620.36f)

}  // namespace ozr
