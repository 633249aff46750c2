// The hyperbolic functions and their inverses for complex numbers.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   cCosh: 0.5 at -0x1.75dd26p+1-0x1.af090cp+0i
//   zCosh: 0.53 at 0x1.c4481878361cp+1-0x1.8ecce216ae1c4p+1i
//   cSinh: 0.5 at -0x1.4d8124p+1-0x1.5539e6p+1i
//   zSinh: 0.55 at -0x1.b8ccc7193f408p-2-0x1.b1b8cbd48e6e8p+0i
//   cTanh: 0.5 at 0x1.676e7ep+1-0x1.447564p-1i
//   zTanh: 0.54 at 0x1.eff6013248a4p-4-0x1.f9d729e773f98p+1i
//   cAcosh: 0.5 at -0x1.e4511ap+1+0x1.c20f1p+1i
//   zAcosh: 0.74 at 0x1.ffffb8877f096p-1+0x1.8021448ae0261p-62i
//   cAsinh: 0.5 at -0x1.566e78p+1-0x1.9a4e9cp+1i
//   zAsinh: 0.85 at 0x1.b11c63a573278p-62-0x1.ffff2ddf79711p-1i
//   cAtanh: 0.5 at 0x1.04d94p-2+0x1.e902c4p+31i
//   zAtanh: 0.94 at 0x1.178f5d7e41836p-54-0x1.0000430b49e4ap+0i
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
