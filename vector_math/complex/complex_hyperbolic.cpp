// The hyperbolic functions and their inverses for complex numbers.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   cCosh: 0.5 at 0x1.eb5262p-2-0x1.30b9c6p+1i
//   zCosh: 0.58 at 0x1.f25fe78bfb1p-2+0x1.2138f9039c0a1p+28i
//   cSinh: 0.5 at -0x1.ea0d2ep-1+0x1.c63b7p+1i
//   zSinh: 0.58 at 0x1.dd03c2bf7423cp-2+0x1.2e70af4eefdd5p-38i
//   cTanh: 0.5 at 0x1.4b9fa6p+1+0x1.e4e01cp-1i
//   zTanh: 0.61 at 0x1.e3df9fbae16f8p-2+0x1.58d92b9237d8bp+35i
//   cAcosh: 0.5 at -0x1.426a16p+1-0x1.07404ep+0i
//   zAcosh: 1 at 0x1.6d2219d9e78aep-34+0x1.ff0f8e4b3cefbp-54i
//   cAsinh: 0.5 at -0x1.1cdcbap+0+0x1.712b64p+0i
//   zAsinh: 0.99 at 0x1.00208e3fa0423p-62-0x1.ffffbf3d00496p-1i
//   cAtanh: 0.5 at -0x1.d30558p+1+0x1.3da2a2p+0i
//   zAtanh: 1 at 0x1.5bf64e121c70dp-1+0x1.2a221ce4f1cc2p+27i
#include "vector_math/complex/complex_kernel.h"

namespace ozr {

OZR_ONE_KERNEL_FUNCTION(c, Cosh, (complex_kernel<formulas::Cosh, complex_cosh, "vcCosh">), 503.15f)
OZR_ONE_KERNEL_FUNCTION(z, Cosh, (complex_kernel<formulas::Cosh, complex_cosh, "vzCosh">), 473.38f)
OZR_ONE_KERNEL_FUNCTION(c, Sinh, (complex_kernel<formulas::Sinh, complex_sinh, "vcSinh">), 502.56f)
OZR_ONE_KERNEL_FUNCTION(z, Sinh, (complex_kernel<formulas::Sinh, complex_sinh, "vzSinh">), 474.1f)
OZR_ONE_KERNEL_FUNCTION(c, Tanh, (complex_kernel<formulas::Tanh, complex_tanh>), 581.84f)
OZR_ONE_KERNEL_FUNCTION(z, Tanh, (complex_kernel<formulas::Tanh, complex_tanh>), 553.69f)
OZR_ONE_KERNEL_FUNCTION(c, Acosh, (complex_kernel<formulas::Acosh, complex_acosh>), 1238.17f)
OZR_ONE_KERNEL_FUNCTION(z, Acosh, (complex_kernel<formulas::Acosh, complex_acosh>), 1213.18f)
OZR_ONE_KERNEL_FUNCTION(c, Asinh, (complex_kernel<formulas::Asinh, complex_asinh>), 1218.69f)
OZR_ONE_KERNEL_FUNCTION(z, Asinh, (complex_kernel<formulas::Asinh, complex_asinh>), 1197.5f)
OZR_ONE_KERNEL_FUNCTION(c, Atanh, (complex_kernel<formulas::Atanh, complex_atanh>), 594.49f)
OZR_ONE_KERNEL_FUNCTION(z, Atanh, (complex_kernel<formulas::Atanh, complex_atanh>), 544.15f)

}  // namespace ozr
