// The complex elementary functions of one number, for any argument: they finish what the kernels
// leave over. Both parts of a result are formed with 64-bit significands and rounded once: they lie
// within 0.501 units in the last place of the exact ones, except where a function says otherwise.
//
// Zeros, infinities and NaNs follow the conventions of the C language except where a function says
// otherwise. Signs are those of the sign bit: the side of a branch cut is chosen by signed zeros.
// Nothing is reported. The x87 unit must round to nearest at 64 bits, and for all but the root
// the SSE unit to nearest too.
#pragma once

#include "ozr_types.h"

namespace ozr {

using Complex = ozrComplexDouble;

/// exp(-inf + i y) with an infinite y keeps the sign of y in its zero imaginary part.
Complex complex_exp(Complex z);
Complex complex_ln(Complex z);
Complex complex_log10(Complex z);
/// exp(b ln a) with ln a and the product rounded to doubles. So 0^0 is a NaN.
Complex complex_power(Complex a, Complex b);
Complex complex_root(Complex z);

Complex complex_cosh(Complex z);
Complex complex_sinh(Complex z);
Complex complex_tanh(Complex z);
Complex complex_cos(Complex z);
Complex complex_sin(Complex z);
Complex complex_tan(Complex z);

Complex complex_acosh(Complex z);
Complex complex_asinh(Complex z);
Complex complex_atanh(Complex z);
Complex complex_acos(Complex z);
Complex complex_asin(Complex z);
Complex complex_atan(Complex z);

}  // namespace ozr
