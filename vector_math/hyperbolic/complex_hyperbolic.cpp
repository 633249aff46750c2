// The hyperbolic functions and their inverses for complex numbers.
#include "vector_math/control/complex_kernel.h"

namespace ozr {

// Each function is set up for c and z from the same formula type and complex function, so a change
// to either reaches both. Cosh and Sinh also pass a name, which must fit the prefix of its own
// line. The parentheses keep the commas of packs from splitting the macro's arguments.
OZR_ONE_KERNEL_FUNCTION(c, Cosh, (packs<formulas::Cosh, complex_cosh, "vcCosh">), 503.15f)
OZR_ONE_KERNEL_FUNCTION(z, Cosh, (packs<formulas::Cosh, complex_cosh, "vzCosh">), 473.38f)
OZR_ONE_KERNEL_FUNCTION(c, Sinh, (packs<formulas::Sinh, complex_sinh, "vcSinh">), 502.56f)
OZR_ONE_KERNEL_FUNCTION(z, Sinh, (packs<formulas::Sinh, complex_sinh, "vzSinh">), 474.1f)
OZR_ONE_KERNEL_FUNCTION(c, Tanh, (packs<formulas::Tanh, complex_tanh>), 581.84f)
OZR_ONE_KERNEL_FUNCTION(z, Tanh, (packs<formulas::Tanh, complex_tanh>), 553.69f)
OZR_ONE_KERNEL_FUNCTION(c, Acosh, (packs<formulas::Acosh, complex_acosh>), 1238.17f)
OZR_ONE_KERNEL_FUNCTION(z, Acosh, (packs<formulas::Acosh, complex_acosh>), 1213.18f)
OZR_ONE_KERNEL_FUNCTION(c, Asinh, (packs<formulas::Asinh, complex_asinh>), 1218.69f)
OZR_ONE_KERNEL_FUNCTION(z, Asinh, (packs<formulas::Asinh, complex_asinh>), 1197.5f)
OZR_ONE_KERNEL_FUNCTION(c, Atanh, (packs<formulas::Atanh, complex_atanh>), 594.49f)
OZR_ONE_KERNEL_FUNCTION(z, Atanh, (packs<formulas::Atanh, complex_atanh>), 544.15f)

}  // namespace ozr
