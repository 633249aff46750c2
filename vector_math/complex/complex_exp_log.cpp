// The exponential and the logarithms of complex numbers.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   cExp: 0.5 at 0x1.f4092cp-6-0x1.6308dap+1i
//   zExp: 0.52 at 0x1.e591e34dd1a9p-1019+0x1.2735d942f463ap+0i
//   cLn: 0.5 at -0x1.55a142p+0+0x1.8011b8p+1i
//   zLn: 0.58 at 0x1.ede36867fb636p+1-0x1.75896b992bb8ap+0i
//   cLog10: 0.5 at -0x1.a79a1ep-5-0x1.e2f648p-6i
//   zLog10: 0.6 at 0x1.a9dbfcb107e78p+0-0x1.4995863014db4p-1i
#include "vector_math/complex/complex_kernel.h"

namespace ozr {
namespace {

/// Under the mode's register: small results may be flushed.
struct FloatLn : FloatLevel<formulas::Ln, complex_ln, ReportName{}> {
  static constexpr Environment environment = {.x87 = 0x300};
};

/// At high accuracy callers expect no report of floats that overflow, unless a part of the argument
/// is 512 or more.
struct FloatExpHigh : FloatLevel<formulas::Exp, complex_exp, "vcExp"> {
  static int32_t special(float x, float y, float& re, float& im) {
    const int32_t status = FloatLevel::special(x, y, re, im);
    return magnitude(x) < 512 && magnitude(y) < 512 ? EFN_STATUS_OK : status;
  }
};

}  // namespace

OZR_VECTOR_FUNCTION(c, Exp, (complex_kernel<formulas::Exp, complex_exp, "vcExp">),
                    kernel<FloatExpHigh>, (complex_kernel<formulas::Exp, complex_exp, "vcExp">),
                    20.72f, 60.91f, 20.72f)
OZR_VECTOR_FUNCTION(z, Exp, (complex_kernel<formulas::Exp, complex_exp, "vzExp">),
                    (complex_kernel<formulas::Exp, complex_exp, "vzExp">),
                    (complex_kernel<formulas::Exp, complex_exp, "vzExp">), 56.82f, 83.48f, 56.82f)
OZR_VECTOR_FUNCTION(c, Ln, kernel<FloatLn>, kernel<FloatLn>, kernel<FloatLn>, 35.41f, 47.15f,
                    23.69f)
OZR_VECTOR_FUNCTION(z, Ln, (complex_kernel<formulas::Ln, complex_ln>),
                    (complex_kernel<formulas::Ln, complex_ln>),
                    (complex_kernel<formulas::Ln, complex_ln>), 81.58f, 105.55f, 51.74f)
OZR_ONE_KERNEL_FUNCTION(c, Log10, (complex_kernel<formulas::Log10, complex_log10>), 605.21f)
OZR_ONE_KERNEL_FUNCTION(z, Log10, (complex_kernel<formulas::Log10, complex_log10>), 569.61f)

}  // namespace ozr
