// The cosine, sine and tangent of complex numbers.
#include "vector_math/control/complex_kernel.h"

namespace ozr {

// Each function is one instance of packs, made of a formula and its complex_ counterpart and given
// to the macro for c and for z; the tangents alone pass no name.
OZR_ONE_KERNEL_FUNCTION(c, Cos, (packs<formulas::Cos, complex_cos, "vcCos">), 545.64f)
OZR_ONE_KERNEL_FUNCTION(z, Cos, (packs<formulas::Cos, complex_cos, "vzCos">), 520.35f)
OZR_ONE_KERNEL_FUNCTION(c, Sin, (packs<formulas::Sin, complex_sin, "vcSin">), 572.72f)
OZR_ONE_KERNEL_FUNCTION(z, Sin, (packs<formulas::Sin, complex_sin, "vzSin">), 543.27f)
OZR_ONE_KERNEL_FUNCTION(c, Tan, (packs<formulas::Tan, complex_tan>), 649.15f)
OZR_ONE_KERNEL_FUNCTION(z, Tan, (packs<formulas::Tan, complex_tan>), 620.36f)

}  // namespace ozr
