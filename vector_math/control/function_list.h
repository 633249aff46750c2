// All vector functions, for code that treats them alike: X(precision, name, form, types...). The
// form tells the arguments, as entries.cpp spells them out.
#pragma once

// Each row becomes one call of a macro X that the user of the list supplies, so a single list can
// yield definitions, as when entries.cpp passes ENTRIES. The outermost list fixes a precision
// letter and its element types and hands them down through the real or complex list, both of which
// end with these packing rows. A form travels as a bare macro name and expands only once X puts
// the types in parentheses behind it. PackV and PackM share a form, so their entries differ in
// name and kernel table, not in parameters.
#define OZR_PACKING_FUNCTIONS(X, P, T)    \
  X(P, PackI, GATHERED_BY_STRIDE, T)      \
  X(P, PackV, GATHERED_BY_INTEGERS, T)    \
  X(P, PackM, GATHERED_BY_INTEGERS, T)    \
  X(P, UnpackI, SCATTERED_BY_STRIDE, T)   \
  X(P, UnpackV, SCATTERED_BY_INTEGERS, T) \
  X(P, UnpackM, SCATTERED_BY_INTEGERS, T)

// The number of types has to fit the form: OF_ONE takes two, for argument and result, and the
// other forms here take one. With P = s and T = float, the Exp row makes entries.cpp define
// _efnsExp_21, _efnsExp_HA and _efnsExp_11, which call slots 0, 1 and 2 of
// ozr_efn_kernel_sExp_ttab, and the alias _efnsExp for the second. A new row therefore needs a
// table of the matching name.
#define OZR_REAL_FUNCTIONS(X, P, T)    \
  X(P, Exp, OF_ONE, T, T)              \
  X(P, Expm1, OF_ONE, T, T)            \
  X(P, Ln, OF_ONE, T, T)               \
  X(P, Log10, OF_ONE, T, T)            \
  X(P, Log1p, OF_ONE, T, T)            \
  X(P, Pow, OF_TWO, T)                 \
  X(P, Powx, OF_ONE_AND_NUMBER, T)     \
  X(P, Pow2o3, OF_ONE, T, T)           \
  X(P, Pow3o2, OF_ONE, T, T)           \
  X(P, Sqr, OF_ONE, T, T)              \
  X(P, Sqrt, OF_ONE, T, T)             \
  X(P, InvSqrt, OF_ONE, T, T)          \
  X(P, Cbrt, OF_ONE, T, T)             \
  X(P, InvCbrt, OF_ONE, T, T)          \
  X(P, Inv, OF_ONE, T, T)              \
  X(P, Hypot, OF_TWO, T)               \
  X(P, Sin, OF_ONE, T, T)              \
  X(P, Cos, OF_ONE, T, T)              \
  X(P, SinCos, TWO_RESULTS, T)         \
  X(P, Tan, OF_ONE, T, T)              \
  X(P, Asin, OF_ONE, T, T)             \
  X(P, Acos, OF_ONE, T, T)             \
  X(P, Atan, OF_ONE, T, T)             \
  X(P, Atan2, OF_TWO, T)               \
  X(P, Sinh, OF_ONE, T, T)             \
  X(P, Cosh, OF_ONE, T, T)             \
  X(P, Tanh, OF_ONE, T, T)             \
  X(P, Asinh, OF_ONE, T, T)            \
  X(P, Acosh, OF_ONE, T, T)            \
  X(P, Atanh, OF_ONE, T, T)            \
  X(P, Erf, OF_ONE, T, T)              \
  X(P, Erfc, OF_ONE, T, T)             \
  X(P, ErfInv, OF_ONE, T, T)           \
  X(P, ErfcInv, OF_ONE, T, T)          \
  X(P, CdfNorm, OF_ONE, T, T)          \
  X(P, CdfNormInv, OF_ONE, T, T)       \
  X(P, LGamma, OF_ONE, T, T)           \
  X(P, TGamma, OF_ONE, T, T)           \
  X(P, Abs, OF_ONE, T, T)              \
  X(P, Add, OF_TWO, T)                 \
  X(P, Sub, OF_TWO, T)                 \
  X(P, Mul, OF_TWO, T)                 \
  X(P, Div, OF_TWO, T)                 \
  X(P, LinearFrac, LINEAR_FRACTION, T) \
  X(P, Floor, OF_ONE, T, T)            \
  X(P, Ceil, OF_ONE, T, T)             \
  X(P, Trunc, OF_ONE, T, T)            \
  X(P, Round, OF_ONE, T, T)            \
  X(P, NearbyInt, OF_ONE, T, T)        \
  X(P, Rint, OF_ONE, T, T)             \
  X(P, Modf, TWO_RESULTS, T)           \
  OZR_PACKING_FUNCTIONS(X, P, T)

// R is the real type of the complex type T.
#define OZR_COMPLEX_FUNCTIONS(X, P, T, R) \
  X(P, Exp, OF_ONE, T, T)                 \
  X(P, Ln, OF_ONE, T, T)                  \
  X(P, Log10, OF_ONE, T, T)               \
  X(P, Pow, OF_TWO, T)                    \
  X(P, Powx, OF_ONE_AND_NUMBER, T)        \
  X(P, Sqrt, OF_ONE, T, T)                \
  X(P, Sin, OF_ONE, T, T)                 \
  X(P, Cos, OF_ONE, T, T)                 \
  X(P, Tan, OF_ONE, T, T)                 \
  X(P, CIS, OF_ONE, R, T)                 \
  X(P, Asin, OF_ONE, T, T)                \
  X(P, Acos, OF_ONE, T, T)                \
  X(P, Atan, OF_ONE, T, T)                \
  X(P, Sinh, OF_ONE, T, T)                \
  X(P, Cosh, OF_ONE, T, T)                \
  X(P, Tanh, OF_ONE, T, T)                \
  X(P, Asinh, OF_ONE, T, T)               \
  X(P, Acosh, OF_ONE, T, T)               \
  X(P, Atanh, OF_ONE, T, T)               \
  X(P, Abs, OF_ONE, T, R)                 \
  X(P, Arg, OF_ONE, T, R)                 \
  X(P, Add, OF_TWO, T)                    \
  X(P, Sub, OF_TWO, T)                    \
  X(P, Mul, OF_TWO, T)                    \
  X(P, MulByConj, OF_TWO, T)              \
  X(P, Div, OF_TWO, T)                    \
  X(P, Conj, OF_ONE, T, T)                \
  OZR_PACKING_FUNCTIONS(X, P, T)

// The letters are pasted into names and also choose the endings, _21 and _11 for s and c, _50 and
// _26 for d and z. Nothing separates the rows, so X must expand to something complete in itself.
// The complex lists need the real type for rows that change type: with c, CIS reads float and
// writes ozrComplexFloat, while Abs and Arg go the other way.
#define OZR_VECTOR_FUNCTIONS(X)                       \
  OZR_REAL_FUNCTIONS(X, s, float)                     \
  OZR_REAL_FUNCTIONS(X, d, double)                    \
  OZR_COMPLEX_FUNCTIONS(X, c, ozrComplexFloat, float) \
  OZR_COMPLEX_FUNCTIONS(X, z, ozrComplexDouble, double)
