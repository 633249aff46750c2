// The arc cosine, arc sine and arc tangent of complex numbers. Nothing is reported.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   cAcos: 0.5 at -0x1.426a16p+1-0x1.07404ep+0i
//   zAcos: 1 at 0x1.6d2219d9e78aep-34+0x1.ff0f8e4b3cefbp-54i
//   cAsin: 0.5 at 0x1.b2f9e6p+1-0x1.635674p-1i
//   zAsin: 1 at 0x1.6d2219d9e78aep-34+0x1.ff0f8e4b3cefbp-54i
//   cAtan: 0.5 at -0x1.4875d6p-4-0x1.07fa4ap+0i
//   zAtan: 0.98 at 0x1.ffffad2dd4897p-1+0x1.06c564a01f80cp-54i
#include "vector_math/complex/complex_kernel.h"

namespace ozr {

OZR_ONE_KERNEL_FUNCTION(c, Acos, (complex_kernel<formulas::Acos, complex_acos>), 1228.68f)
OZR_ONE_KERNEL_FUNCTION(z, Acos, (complex_kernel<formulas::Acos, complex_acos>), 1195.05f)
OZR_ONE_KERNEL_FUNCTION(c, Asin, (complex_kernel<formulas::Asin, complex_asin>), 1321.69f)
OZR_ONE_KERNEL_FUNCTION(z, Asin, (complex_kernel<formulas::Asin, complex_asin>), 1295.1f)
OZR_ONE_KERNEL_FUNCTION(c, Atan, (complex_kernel<formulas::Atan, complex_atan>), 654.77f)
OZR_ONE_KERNEL_FUNCTION(z, Atan, (complex_kernel<formulas::Atan, complex_atan>), 633.8f)

}  // namespace ozr
