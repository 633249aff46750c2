/* Vector elementary functions: each computes over whole arrays. Usable from C and C++.
 *
 *   double a[3] = {0.5, 1, 2}, r[3];
 *   _efndExp(3, a, r);
 *
 * The letter behind _efn tells the elements: s floats, d doubles, c complex floats, z complex
 * doubles. Every function stands at three levels of accuracy:
 *
 *   s, c            d, z
 *   _efnsExp        _efndExp        high accuracy, within about 1 unit in the last place;
 *   _efnsExp_HA     _efndExp_HA       a second name of the same
 *   _efnsExp_21     _efndExp_50     low accuracy, within about 5 units, faster
 *   _efnsExp_11     _efndExp_26     enhanced performance, about half of the digits, fastest */
#ifndef OZR_VECTOR_MATH_H
#define OZR_VECTOR_MATH_H

#include "ozr_types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* ---- Errors ----
 *
 * An element whose result is no number, or out of range, gets the value that the function's line
 * below tells, and is reported with a status; all others are computed as ever. What a report does
 * is up to the mode. Every thread has a mode, a status and an error callback of its own. */

/* The status of the last report stays until it is set or cleared. */
enum {
  EFN_STATUS_OK = 0,
  EFN_STATUS_ERRDOM = 1,    /* the argument lies outside the domain */
  EFN_STATUS_SING = 2,      /* the function has a pole there */
  EFN_STATUS_OVERFLOW = 3,  /* the result is too large */
  EFN_STATUS_UNDERFLOW = 4, /* the result is too small */
  EFN_STATUS_BADSIZE = -1,  /* these two are no answers of the functions below */
  EFN_STATUS_BADMEM = -2
};
OZR_EXPORT int32_t _efnGetErrStatus(void);
OZR_EXPORT int32_t _efnSetErrStatus(int32_t status); /* returns the one before, as all setters */
OZR_EXPORT int32_t _efnClearErrStatus(void);

/* Go by the status, not by the flags of floating-point exceptions: one may rise without a report
 * for NaNs, infinite and subnormal arguments, next to overflow, where a result vanishes, and for
 * complex numbers with a part that is 0, tiny or huge. */

/* The mode joins one value of each group by |. */
enum {
  /* What a report does besides setting the status; these may be joined too. */
  EFN_ERRMODE_IGNORE = 0x100,    /* nothing, where it is the only one */
  EFN_ERRMODE_ERRNO = 0x200,     /* sets errno to EDOM or ERANGE */
  EFN_ERRMODE_STDERR = 0x400,    /* prints a message, to standard output in spite of the name */
  EFN_ERRMODE_EXCEPT = 0x800,    /* raises the floating-point exception */
  EFN_ERRMODE_CALLBACK = 0x1000, /* calls the error callback, where one is set */
  EFN_ERRMODE_DEFAULT = 0x1A00,  /* errno, exception and callback */
  /* Whether the functions take subnormal arguments and results as 0. */
  EFN_FLUSH_ON = 0x280000,
  EFN_FLUSH_OFF = 0x140000,
  EFN_FLUSH_MASK = 0x3C0000,
  /* The accuracy, for programs that choose a function by ozr_vector_tables.h. The functions below
   * have theirs in their names, and ignore it. */
  EFN_LA = 0x1,
  EFN_HA = 0x2,
  EFN_EP = 0x3
};
/* Threads begin with EFN_HA | EFN_ERRMODE_DEFAULT, or with just what the environment variable
 * EFN_MODE lists, as in EFN_HA,EFN_ERRMODE_ERRNO. A list with a flush value is not heeded. */
OZR_EXPORT uint32_t _efnGetMode(void);
/* Sets the groups that mode has a value of, and leaves the others. */
OZR_EXPORT uint32_t _efnSetMode(uint32_t mode);

/* What an error callback learns of an element. */
typedef struct efnErrorContext {
  int32_t status;
  int32_t index; /* of the element, from 0 on */
  double a1, a2; /* its arguments; a2 repeats a1 where there is one */
  double r1, r2; /* its results, which the callback may change */
  char name[64]; /* of the function, as "vdExp"; ends in a zero only when shorter than the array */
  int32_t name_length;
  double a1_im, a2_im; /* the imaginary parts, for complex functions only */
  double r1_im, r2_im;
} efnErrorContext;

/* 0 lets the report go on and stores the record's results; any other answer ends it at once. */
typedef int32_t efnErrorCallBack(efnErrorContext* context);
OZR_EXPORT efnErrorCallBack* _efnGetErrorCallBack(void);
/* Sets EFN_ERRMODE_CALLBACK too, or clears it for null. */
OZR_EXPORT efnErrorCallBack* _efnSetErrorCallBack(efnErrorCallBack* callback);
OZR_EXPORT efnErrorCallBack* _efnClearErrorCallBack(void);

/* For programs that hand over an array piece by piece: reports count their elements from base on,
 * until it is set to null again. Returns base. */
OZR_EXPORT const void* _efnSetInterfInputVectorPointer(const void* base);

/* ---- The forms of the functions ----
 *
 * n is the number of elements: below 1, nothing is done and nothing reported. a and b are
 * arguments, r results. Arrays need no alignment, and r may be one of the arguments' arrays. */

typedef void efnFloats(int32_t n, const float* a, float* r);
typedef void efnDoubles(int32_t n, const double* a, double* r);
typedef void efnComplexFloats(int32_t n, const ozrComplexFloat* a, ozrComplexFloat* r);
typedef void efnComplexDoubles(int32_t n, const ozrComplexDouble* a, ozrComplexDouble* r);

typedef void efnTwoFloats(int32_t n, const float* a, const float* b, float* r);
typedef void efnTwoDoubles(int32_t n, const double* a, const double* b, double* r);
typedef void efnTwoComplexFloats(int32_t n, const ozrComplexFloat* a, const ozrComplexFloat* b,
                                 ozrComplexFloat* r);
typedef void efnTwoComplexDoubles(int32_t n, const ozrComplexDouble* a, const ozrComplexDouble* b,
                                  ozrComplexDouble* r);

/* One b for all elements. */
typedef void efnFloatsAndNumber(int32_t n, const float* a, float b, float* r);
typedef void efnDoublesAndNumber(int32_t n, const double* a, double b, double* r);
typedef void efnComplexFloatsAndNumber(int32_t n, const ozrComplexFloat* a, ozrComplexFloat b,
                                       ozrComplexFloat* r);
typedef void efnComplexDoublesAndNumber(int32_t n, const ozrComplexDouble* a, ozrComplexDouble b,
                                        ozrComplexDouble* r);

/* Two results for each element. */
typedef void efnFloatsToTwo(int32_t n, const float* a, float* r1, float* r2);
typedef void efnDoublesToTwo(int32_t n, const double* a, double* r1, double* r2);

/* Between real and complex numbers. */
typedef void efnComplexOfFloats(int32_t n, const float* a, ozrComplexFloat* r);
typedef void efnComplexOfDoubles(int32_t n, const double* a, ozrComplexDouble* r);
typedef void efnFloatsOfComplex(int32_t n, const ozrComplexFloat* a, float* r);
typedef void efnDoublesOfComplex(int32_t n, const ozrComplexDouble* a, double* r);

typedef void efnFloatFraction(int32_t n, const float* a, const float* b, float scalea, float shifta,
                              float scaleb, float shiftb, float* r);
typedef void efnDoubleFraction(int32_t n, const double* a, const double* b, double scalea,
                               double shifta, double scaleb, double shiftb, double* r);

/* Below, x or z is an element of a, and a and b are elements too. A NaN gives NaN, and an infinity
 * the limit there, both without a status where the line does not say otherwise. Where a line says
 * infinity, its sign is that of the limit. */

/* ---- Exponentials and logarithms ---- */

/* e^x. Above 709.78 (floats 88.72): infinity, status 3. Below -708.40 (-87.34): subnormal or 0,
 * status 4. */
OZR_EXPORT efnFloats _efnsExp, _efnsExp_HA, _efnsExp_21, _efnsExp_11;
OZR_EXPORT efnDoubles _efndExp, _efndExp_HA, _efndExp_50, _efndExp_26;

/* e^x - 1, with all digits near 0 too. Above 709.78 (floats 88.72): infinity, status 3. */
OZR_EXPORT efnFloats _efnsExpm1, _efnsExpm1_HA, _efnsExpm1_21, _efnsExpm1_11;
OZR_EXPORT efnDoubles _efndExpm1, _efndExpm1_HA, _efndExpm1_50, _efndExpm1_26;

/* ln x. 0: -infinity, status 2. Below 0: NaN, status 1. */
OZR_EXPORT efnFloats _efnsLn, _efnsLn_HA, _efnsLn_21, _efnsLn_11;
OZR_EXPORT efnDoubles _efndLn, _efndLn_HA, _efndLn_50, _efndLn_26;

/* The decimal logarithm of x. 0: -infinity, status 2. Below 0: NaN, status 1. */
OZR_EXPORT efnFloats _efnsLog10, _efnsLog10_HA, _efnsLog10_21, _efnsLog10_11;
OZR_EXPORT efnDoubles _efndLog10, _efndLog10_HA, _efndLog10_50, _efndLog10_26;

/* ln(1 + x), with all digits near 0 too. -1: -infinity, status 2. Below -1: NaN, status 1. */
OZR_EXPORT efnFloats _efnsLog1p, _efnsLog1p_HA, _efnsLog1p_21, _efnsLog1p_11;
OZR_EXPORT efnDoubles _efndLog1p, _efndLog1p_HA, _efndLog1p_50, _efndLog1p_26;

/* ---- Powers and roots ---- */

/* a^b. Negative a and no integer b: NaN, status 1. 0 with a negative b: infinity, status 1.
 * Results out of range are infinity or 0, without a status. a^0 and 1^b are 1, even of a NaN. */
OZR_EXPORT efnTwoFloats _efnsPow, _efnsPow_HA, _efnsPow_21, _efnsPow_11;
OZR_EXPORT efnTwoDoubles _efndPow, _efndPow_HA, _efndPow_50, _efndPow_26;

/* a^b with one b for all elements. For b = -1, 1/2, -1/2, 1/3, -1/3, 2/3 and 3/2, what Inv,
 * Sqrt, InvSqrt, Cbrt, InvCbrt, Pow2o3 and Pow3o2 give: the cube root of -8 is -2. */
OZR_EXPORT efnFloatsAndNumber _efnsPowx, _efnsPowx_HA, _efnsPowx_21, _efnsPowx_11;
OZR_EXPORT efnDoublesAndNumber _efndPowx, _efndPowx_HA, _efndPowx_50, _efndPowx_26;

/* x^(2/3), the cube root of x^2. */
OZR_EXPORT efnFloats _efnsPow2o3, _efnsPow2o3_HA, _efnsPow2o3_21, _efnsPow2o3_11;
OZR_EXPORT efnDoubles _efndPow2o3, _efndPow2o3_HA, _efndPow2o3_50, _efndPow2o3_26;

/* x^(3/2). Below 0: NaN, status 1. */
OZR_EXPORT efnFloats _efnsPow3o2, _efnsPow3o2_HA, _efnsPow3o2_21, _efnsPow3o2_11;
OZR_EXPORT efnDoubles _efndPow3o2, _efndPow3o2_HA, _efndPow3o2_50, _efndPow3o2_26;

/* x^2. */
OZR_EXPORT efnFloats _efnsSqr, _efnsSqr_HA, _efnsSqr_21, _efnsSqr_11;
OZR_EXPORT efnDoubles _efndSqr, _efndSqr_HA, _efndSqr_50, _efndSqr_26;

/* The square root of x. Below 0: NaN, status 1. */
OZR_EXPORT efnFloats _efnsSqrt, _efnsSqrt_HA, _efnsSqrt_21, _efnsSqrt_11;
OZR_EXPORT efnDoubles _efndSqrt, _efndSqrt_HA, _efndSqrt_50, _efndSqrt_26;

/* 1 / sqrt(x). 0: infinity, status 2. Below 0: NaN, status 1. */
OZR_EXPORT efnFloats _efnsInvSqrt, _efnsInvSqrt_HA, _efnsInvSqrt_21, _efnsInvSqrt_11;
OZR_EXPORT efnDoubles _efndInvSqrt, _efndInvSqrt_HA, _efndInvSqrt_50, _efndInvSqrt_26;

/* The cube root of x. */
OZR_EXPORT efnFloats _efnsCbrt, _efnsCbrt_HA, _efnsCbrt_21, _efnsCbrt_11;
OZR_EXPORT efnDoubles _efndCbrt, _efndCbrt_HA, _efndCbrt_50, _efndCbrt_26;

/* 1 / cbrt(x). 0: infinity, status 2. */
OZR_EXPORT efnFloats _efnsInvCbrt, _efnsInvCbrt_HA, _efnsInvCbrt_21, _efnsInvCbrt_11;
OZR_EXPORT efnDoubles _efndInvCbrt, _efndInvCbrt_HA, _efndInvCbrt_50, _efndInvCbrt_26;

/* 1 / x. 0: infinity, status 2. */
OZR_EXPORT efnFloats _efnsInv, _efnsInv_HA, _efnsInv_21, _efnsInv_11;
OZR_EXPORT efnDoubles _efndInv, _efndInv_HA, _efndInv_50, _efndInv_26;

/* sqrt(a^2 + b^2), where the squares may be out of range. */
OZR_EXPORT efnTwoFloats _efnsHypot, _efnsHypot_HA, _efnsHypot_21, _efnsHypot_11;
OZR_EXPORT efnTwoDoubles _efndHypot, _efndHypot_HA, _efndHypot_50, _efndHypot_26;

/* ---- Trigonometric functions, in radians, of numbers of any size ----
 *
 * Sines, cosines and tangents are computed in blocks: within the accuracy of the level, the last
 * digits of an element may depend on its neighbours. Enhanced performance leaves few digits where
 * the result of a large argument comes near 0. */

/* sin x. Infinity: NaN, status 1. */
OZR_EXPORT efnFloats _efnsSin, _efnsSin_HA, _efnsSin_21, _efnsSin_11;
OZR_EXPORT efnDoubles _efndSin, _efndSin_HA, _efndSin_50, _efndSin_26;

/* cos x. Infinity: NaN, status 1. */
OZR_EXPORT efnFloats _efnsCos, _efnsCos_HA, _efnsCos_21, _efnsCos_11;
OZR_EXPORT efnDoubles _efndCos, _efndCos_HA, _efndCos_50, _efndCos_26;

/* r1 = sin x and r2 = cos x. Infinity: NaN, status 1. */
OZR_EXPORT efnFloatsToTwo _efnsSinCos, _efnsSinCos_HA, _efnsSinCos_21, _efnsSinCos_11;
OZR_EXPORT efnDoublesToTwo _efndSinCos, _efndSinCos_HA, _efndSinCos_50, _efndSinCos_26;

/* tan x. Infinity: NaN, status 1. */
OZR_EXPORT efnFloats _efnsTan, _efnsTan_HA, _efnsTan_21, _efnsTan_11;
OZR_EXPORT efnDoubles _efndTan, _efndTan_HA, _efndTan_50, _efndTan_26;

/* The arc sine, from -pi/2 to pi/2. Outside [-1, 1]: NaN, status 1. */
OZR_EXPORT efnFloats _efnsAsin, _efnsAsin_HA, _efnsAsin_21, _efnsAsin_11;
OZR_EXPORT efnDoubles _efndAsin, _efndAsin_HA, _efndAsin_50, _efndAsin_26;

/* The arc cosine, from 0 to pi. Outside [-1, 1]: NaN, status 1. */
OZR_EXPORT efnFloats _efnsAcos, _efnsAcos_HA, _efnsAcos_21, _efnsAcos_11;
OZR_EXPORT efnDoubles _efndAcos, _efndAcos_HA, _efndAcos_50, _efndAcos_26;

/* The arc tangent, from -pi/2 to pi/2. */
OZR_EXPORT efnFloats _efnsAtan, _efnsAtan_HA, _efnsAtan_21, _efnsAtan_11;
OZR_EXPORT efnDoubles _efndAtan, _efndAtan_HA, _efndAtan_50, _efndAtan_26;

/* The angle of the point (b, a), from -pi to pi: the arc tangent of a/b in the right quadrant. */
OZR_EXPORT efnTwoFloats _efnsAtan2, _efnsAtan2_HA, _efnsAtan2_21, _efnsAtan2_11;
OZR_EXPORT efnTwoDoubles _efndAtan2, _efndAtan2_HA, _efndAtan2_50, _efndAtan2_26;

/* ---- Hyperbolic functions ---- */

/* (e^x - e^-x) / 2. Beyond 710.47 (floats 89.41) on either side: infinity, status 3. */
OZR_EXPORT efnFloats _efnsSinh, _efnsSinh_HA, _efnsSinh_21, _efnsSinh_11;
OZR_EXPORT efnDoubles _efndSinh, _efndSinh_HA, _efndSinh_50, _efndSinh_26;

/* (e^x + e^-x) / 2. Beyond 710.47 (floats 89.41) on either side: infinity, status 3. */
OZR_EXPORT efnFloats _efnsCosh, _efnsCosh_HA, _efnsCosh_21, _efnsCosh_11;
OZR_EXPORT efnDoubles _efndCosh, _efndCosh_HA, _efndCosh_50, _efndCosh_26;

/* sinh x / cosh x. */
OZR_EXPORT efnFloats _efnsTanh, _efnsTanh_HA, _efnsTanh_21, _efnsTanh_11;
OZR_EXPORT efnDoubles _efndTanh, _efndTanh_HA, _efndTanh_50, _efndTanh_26;

/* ln(x + sqrt(x^2 + 1)). */
OZR_EXPORT efnFloats _efnsAsinh, _efnsAsinh_HA, _efnsAsinh_21, _efnsAsinh_11;
OZR_EXPORT efnDoubles _efndAsinh, _efndAsinh_HA, _efndAsinh_50, _efndAsinh_26;

/* ln(x + sqrt(x^2 - 1)). Below 1: NaN, status 1. */
OZR_EXPORT efnFloats _efnsAcosh, _efnsAcosh_HA, _efnsAcosh_21, _efnsAcosh_11;
OZR_EXPORT efnDoubles _efndAcosh, _efndAcosh_HA, _efndAcosh_50, _efndAcosh_26;

/* ln((1 + x) / (1 - x)) / 2. 1 and -1: infinity, status 2. Beyond: NaN, status 1. */
OZR_EXPORT efnFloats _efnsAtanh, _efnsAtanh_HA, _efnsAtanh_21, _efnsAtanh_11;
OZR_EXPORT efnDoubles _efndAtanh, _efndAtanh_HA, _efndAtanh_50, _efndAtanh_26;

/* ---- Error function, normal distribution, gamma function ---- */

/* 2/sqrt(pi) times the integral of e^(-t^2) from 0 to x. */
OZR_EXPORT efnFloats _efnsErf, _efnsErf_HA, _efnsErf_21, _efnsErf_11;
OZR_EXPORT efnDoubles _efndErf, _efndErf_HA, _efndErf_50, _efndErf_26;

/* 1 - erf x, with all digits where it is small. Above 27.22 (floats 10.05): 0, status 4, which
 * subnormal results may have too. */
OZR_EXPORT efnFloats _efnsErfc, _efnsErfc_HA, _efnsErfc_21, _efnsErfc_11;
OZR_EXPORT efnDoubles _efndErfc, _efndErfc_HA, _efndErfc_50, _efndErfc_26;

/* The x with erf x = a. 1 and -1: infinity, status 2. Beyond: NaN, status 1. */
OZR_EXPORT efnFloats _efnsErfInv, _efnsErfInv_HA, _efnsErfInv_21, _efnsErfInv_11;
OZR_EXPORT efnDoubles _efndErfInv, _efndErfInv_HA, _efndErfInv_50, _efndErfInv_26;

/* The x with erfc x = a. 0 and 2: infinity, status 2. Outside [0, 2]: NaN, status 1. */
OZR_EXPORT efnFloats _efnsErfcInv, _efnsErfcInv_HA, _efnsErfcInv_21, _efnsErfcInv_11;
OZR_EXPORT efnDoubles _efndErfcInv, _efndErfcInv_HA, _efndErfcInv_50, _efndErfcInv_26;

/* The probability that a standard normal number is at most x. Below -38.48 (floats -14.17): 0,
 * status 4. */
OZR_EXPORT efnFloats _efnsCdfNorm, _efnsCdfNorm_HA, _efnsCdfNorm_21, _efnsCdfNorm_11;
OZR_EXPORT efnDoubles _efndCdfNorm, _efndCdfNorm_HA, _efndCdfNorm_50, _efndCdfNorm_26;

/* The x that a standard normal number stays below with probability a. 0 and 1: infinity, status
 * 2. Outside [0, 1]: NaN, status 1. */
OZR_EXPORT efnFloats _efnsCdfNormInv, _efnsCdfNormInv_HA, _efnsCdfNormInv_21, _efnsCdfNormInv_11;
OZR_EXPORT efnDoubles _efndCdfNormInv, _efndCdfNormInv_HA, _efndCdfNormInv_50, _efndCdfNormInv_26;

/* ln |gamma(x)|. 0 and negative integers: infinity, status 2. Above 2.55e305 (floats 4.08e36):
 * infinity, status 3. */
OZR_EXPORT efnFloats _efnsLGamma, _efnsLGamma_HA, _efnsLGamma_21, _efnsLGamma_11;
OZR_EXPORT efnDoubles _efndLGamma, _efndLGamma_HA, _efndLGamma_50, _efndLGamma_26;

/* gamma(x), which is (x - 1)! for integers. 0: infinity, status 2. Negative integers: NaN,
 * status 1. Above 171.62 (floats 35.04): infinity, status 3. Floats below -43: 0, status 4. */
OZR_EXPORT efnFloats _efnsTGamma, _efnsTGamma_HA, _efnsTGamma_21, _efnsTGamma_11;
OZR_EXPORT efnDoubles _efndTGamma, _efndTGamma_HA, _efndTGamma_50, _efndTGamma_26;

/* ---- Arithmetic ---- */

/* |x|. */
OZR_EXPORT efnFloats _efnsAbs, _efnsAbs_HA, _efnsAbs_21, _efnsAbs_11;
OZR_EXPORT efnDoubles _efndAbs, _efndAbs_HA, _efndAbs_50, _efndAbs_26;

/* a + b. */
OZR_EXPORT efnTwoFloats _efnsAdd, _efnsAdd_HA, _efnsAdd_21, _efnsAdd_11;
OZR_EXPORT efnTwoDoubles _efndAdd, _efndAdd_HA, _efndAdd_50, _efndAdd_26;

/* a - b. */
OZR_EXPORT efnTwoFloats _efnsSub, _efnsSub_HA, _efnsSub_21, _efnsSub_11;
OZR_EXPORT efnTwoDoubles _efndSub, _efndSub_HA, _efndSub_50, _efndSub_26;

/* a b. */
OZR_EXPORT efnTwoFloats _efnsMul, _efnsMul_HA, _efnsMul_21, _efnsMul_11;
OZR_EXPORT efnTwoDoubles _efndMul, _efndMul_HA, _efndMul_50, _efndMul_26;

/* a / b. Division by 0: infinity or NaN, status 2. */
OZR_EXPORT efnTwoFloats _efnsDiv, _efnsDiv_HA, _efnsDiv_21, _efnsDiv_11;
OZR_EXPORT efnTwoDoubles _efndDiv, _efndDiv_HA, _efndDiv_50, _efndDiv_26;

/* (scalea a + shifta) / (scaleb b + shiftb). With scaleb = 0, b is not read. Without any status;
 * floats give NaN, not infinity, where a denominator is 0, and are off by up to some 3 units in the
 * last place at every level. */
OZR_EXPORT efnFloatFraction _efnsLinearFrac, _efnsLinearFrac_HA, _efnsLinearFrac_21,
    _efnsLinearFrac_11;
OZR_EXPORT efnDoubleFraction _efndLinearFrac, _efndLinearFrac_HA, _efndLinearFrac_50,
    _efndLinearFrac_26;

/* ---- Rounding to integers ---- */

/* The largest integer not above x. */
OZR_EXPORT efnFloats _efnsFloor, _efnsFloor_HA, _efnsFloor_21, _efnsFloor_11;
OZR_EXPORT efnDoubles _efndFloor, _efndFloor_HA, _efndFloor_50, _efndFloor_26;

/* The smallest integer not below x. */
OZR_EXPORT efnFloats _efnsCeil, _efnsCeil_HA, _efnsCeil_21, _efnsCeil_11;
OZR_EXPORT efnDoubles _efndCeil, _efndCeil_HA, _efndCeil_50, _efndCeil_26;

/* x without its fraction. */
OZR_EXPORT efnFloats _efnsTrunc, _efnsTrunc_HA, _efnsTrunc_21, _efnsTrunc_11;
OZR_EXPORT efnDoubles _efndTrunc, _efndTrunc_HA, _efndTrunc_50, _efndTrunc_26;

/* The nearest integer; halves go away from 0. */
OZR_EXPORT efnFloats _efnsRound, _efnsRound_HA, _efnsRound_21, _efnsRound_11;
OZR_EXPORT efnDoubles _efndRound, _efndRound_HA, _efndRound_50, _efndRound_26;

/* The nearest integer; halves go to the even one. Heeds the rounding direction of the thread. */
OZR_EXPORT efnFloats _efnsNearbyInt, _efnsNearbyInt_HA, _efnsNearbyInt_21, _efnsNearbyInt_11;
OZR_EXPORT efnDoubles _efndNearbyInt, _efndNearbyInt_HA, _efndNearbyInt_50, _efndNearbyInt_26;

/* The same as NearbyInt. */
OZR_EXPORT efnFloats _efnsRint, _efnsRint_HA, _efnsRint_21, _efnsRint_11;
OZR_EXPORT efnDoubles _efndRint, _efndRint_HA, _efndRint_50, _efndRint_26;

/* r1 = x without its fraction, r2 = the fraction; both have the sign of x. */
OZR_EXPORT efnFloatsToTwo _efnsModf, _efnsModf_HA, _efnsModf_21, _efnsModf_11;
OZR_EXPORT efnDoublesToTwo _efndModf, _efndModf_HA, _efndModf_50, _efndModf_26;

/* ---- Complex numbers ----
 *
 * Principal values: angles go from -pi to pi, and the cuts are those of the C library. Poles and
 * zeros have no status. Nor has an overflow where a part of an argument is 0, but in products, and
 * in quotients of floats. */

/* e^z. Overflow: status 3; for floats at high accuracy only where a part of z is 512 or more. */
OZR_EXPORT efnComplexFloats _efncExp, _efncExp_HA, _efncExp_21, _efncExp_11;
OZR_EXPORT efnComplexDoubles _efnzExp, _efnzExp_HA, _efnzExp_50, _efnzExp_26;

/* ln |z| + i arg z. */
OZR_EXPORT efnComplexFloats _efncLn, _efncLn_HA, _efncLn_21, _efncLn_11;
OZR_EXPORT efnComplexDoubles _efnzLn, _efnzLn_HA, _efnzLn_50, _efnzLn_26;

/* ln z / ln 10. */
OZR_EXPORT efnComplexFloats _efncLog10, _efncLog10_HA, _efncLog10_21, _efncLog10_11;
OZR_EXPORT efnComplexDoubles _efnzLog10, _efnzLog10_HA, _efnzLog10_50, _efnzLog10_26;

/* e^(b ln a). Overflow: status 3. 0 to the power 0 is NaN. Doubles lose digits as b ln a
 * grows: the error is about 2 |b ln a| units in the last place. */
OZR_EXPORT efnTwoComplexFloats _efncPow, _efncPow_HA, _efncPow_21, _efncPow_11;
OZR_EXPORT efnTwoComplexDoubles _efnzPow, _efnzPow_HA, _efnzPow_50, _efnzPow_26;

/* a^b with one b for all elements, as Pow. */
OZR_EXPORT efnComplexFloatsAndNumber _efncPowx, _efncPowx_HA, _efncPowx_21, _efncPowx_11;
OZR_EXPORT efnComplexDoublesAndNumber _efnzPowx, _efnzPowx_HA, _efnzPowx_50, _efnzPowx_26;

/* The root whose real part is not negative. */
OZR_EXPORT efnComplexFloats _efncSqrt, _efncSqrt_HA, _efncSqrt_21, _efncSqrt_11;
OZR_EXPORT efnComplexDoubles _efnzSqrt, _efnzSqrt_HA, _efnzSqrt_50, _efnzSqrt_26;

/* sin z. Overflow: status 3. */
OZR_EXPORT efnComplexFloats _efncSin, _efncSin_HA, _efncSin_21, _efncSin_11;
OZR_EXPORT efnComplexDoubles _efnzSin, _efnzSin_HA, _efnzSin_50, _efnzSin_26;

/* cos z. Overflow: status 3. */
OZR_EXPORT efnComplexFloats _efncCos, _efncCos_HA, _efncCos_21, _efncCos_11;
OZR_EXPORT efnComplexDoubles _efnzCos, _efnzCos_HA, _efnzCos_50, _efnzCos_26;

/* tan z. */
OZR_EXPORT efnComplexFloats _efncTan, _efncTan_HA, _efncTan_21, _efncTan_11;
OZR_EXPORT efnComplexDoubles _efnzTan, _efnzTan_HA, _efnzTan_50, _efnzTan_26;

/* cos x + i sin x of real numbers x. */
OZR_EXPORT efnComplexOfFloats _efncCIS, _efncCIS_HA, _efncCIS_21, _efncCIS_11;
OZR_EXPORT efnComplexOfDoubles _efnzCIS, _efnzCIS_HA, _efnzCIS_50, _efnzCIS_26;

/* The arc sine. */
OZR_EXPORT efnComplexFloats _efncAsin, _efncAsin_HA, _efncAsin_21, _efncAsin_11;
OZR_EXPORT efnComplexDoubles _efnzAsin, _efnzAsin_HA, _efnzAsin_50, _efnzAsin_26;

/* The arc cosine. */
OZR_EXPORT efnComplexFloats _efncAcos, _efncAcos_HA, _efncAcos_21, _efncAcos_11;
OZR_EXPORT efnComplexDoubles _efnzAcos, _efnzAcos_HA, _efnzAcos_50, _efnzAcos_26;

/* The arc tangent. i and -i: infinity. */
OZR_EXPORT efnComplexFloats _efncAtan, _efncAtan_HA, _efncAtan_21, _efncAtan_11;
OZR_EXPORT efnComplexDoubles _efnzAtan, _efnzAtan_HA, _efnzAtan_50, _efnzAtan_26;

/* sinh z. Overflow: status 3. */
OZR_EXPORT efnComplexFloats _efncSinh, _efncSinh_HA, _efncSinh_21, _efncSinh_11;
OZR_EXPORT efnComplexDoubles _efnzSinh, _efnzSinh_HA, _efnzSinh_50, _efnzSinh_26;

/* cosh z. Overflow: status 3. */
OZR_EXPORT efnComplexFloats _efncCosh, _efncCosh_HA, _efncCosh_21, _efncCosh_11;
OZR_EXPORT efnComplexDoubles _efnzCosh, _efnzCosh_HA, _efnzCosh_50, _efnzCosh_26;

/* tanh z. */
OZR_EXPORT efnComplexFloats _efncTanh, _efncTanh_HA, _efncTanh_21, _efncTanh_11;
OZR_EXPORT efnComplexDoubles _efnzTanh, _efnzTanh_HA, _efnzTanh_50, _efnzTanh_26;

/* The inverse of sinh. */
OZR_EXPORT efnComplexFloats _efncAsinh, _efncAsinh_HA, _efncAsinh_21, _efncAsinh_11;
OZR_EXPORT efnComplexDoubles _efnzAsinh, _efnzAsinh_HA, _efnzAsinh_50, _efnzAsinh_26;

/* The inverse of cosh, with a real part that is not negative. */
OZR_EXPORT efnComplexFloats _efncAcosh, _efncAcosh_HA, _efncAcosh_21, _efncAcosh_11;
OZR_EXPORT efnComplexDoubles _efnzAcosh, _efnzAcosh_HA, _efnzAcosh_50, _efnzAcosh_26;

/* The inverse of tanh. 1 and -1: infinity. */
OZR_EXPORT efnComplexFloats _efncAtanh, _efncAtanh_HA, _efncAtanh_21, _efncAtanh_11;
OZR_EXPORT efnComplexDoubles _efnzAtanh, _efnzAtanh_HA, _efnzAtanh_50, _efnzAtanh_26;

/* |z|, real. */
OZR_EXPORT efnFloatsOfComplex _efncAbs, _efncAbs_HA, _efncAbs_21, _efncAbs_11;
OZR_EXPORT efnDoublesOfComplex _efnzAbs, _efnzAbs_HA, _efnzAbs_50, _efnzAbs_26;

/* The angle of z, real, from -pi to pi. */
OZR_EXPORT efnFloatsOfComplex _efncArg, _efncArg_HA, _efncArg_21, _efncArg_11;
OZR_EXPORT efnDoublesOfComplex _efnzArg, _efnzArg_HA, _efnzArg_50, _efnzArg_26;

/* a + b. */
OZR_EXPORT efnTwoComplexFloats _efncAdd, _efncAdd_HA, _efncAdd_21, _efncAdd_11;
OZR_EXPORT efnTwoComplexDoubles _efnzAdd, _efnzAdd_HA, _efnzAdd_50, _efnzAdd_26;

/* a - b. */
OZR_EXPORT efnTwoComplexFloats _efncSub, _efncSub_HA, _efncSub_21, _efncSub_11;
OZR_EXPORT efnTwoComplexDoubles _efnzSub, _efnzSub_HA, _efnzSub_50, _efnzSub_26;

/* a b. Overflow: status 3, but not at enhanced performance, which also loses the digits that cancel
 * in a part. */
OZR_EXPORT efnTwoComplexFloats _efncMul, _efncMul_HA, _efncMul_21, _efncMul_11;
OZR_EXPORT efnTwoComplexDoubles _efnzMul, _efnzMul_HA, _efnzMul_50, _efnzMul_26;

/* a times the conjugate of b. Overflow: as Mul. */
OZR_EXPORT efnTwoComplexFloats _efncMulByConj, _efncMulByConj_HA, _efncMulByConj_21,
    _efncMulByConj_11;
OZR_EXPORT efnTwoComplexDoubles _efnzMulByConj, _efnzMulByConj_HA, _efnzMulByConj_50,
    _efnzMulByConj_26;

/* a / b. Overflow: as Mul. Division by 0: infinity or NaN, without a status. At enhanced
 * performance doubles need |b| between 1e-154 and 1e154, and |a b| between 1e-308 and 1e308; floats
 * need |a b| above 1e-38: products of such size are divided by |b|^2. */
OZR_EXPORT efnTwoComplexFloats _efncDiv, _efncDiv_HA, _efncDiv_21, _efncDiv_11;
OZR_EXPORT efnTwoComplexDoubles _efnzDiv, _efnzDiv_HA, _efnzDiv_50, _efnzDiv_26;

/* The conjugate: the imaginary part changes its sign. */
OZR_EXPORT efnComplexFloats _efncConj, _efncConj_HA, _efncConj_21, _efncConj_11;
OZR_EXPORT efnComplexDoubles _efnzConj, _efnzConj_HA, _efnzConj_50, _efnzConj_26;

/* ---- Gathering and scattering ----
 *
 * They copy elements bit for bit. a and y must not overlap. */

typedef void efnFloatsByStride(int32_t n, const float* a, int32_t inc, float* y);
typedef void efnDoublesByStride(int32_t n, const double* a, int32_t inc, double* y);
typedef void efnComplexFloatsByStride(int32_t n, const ozrComplexFloat* a, int32_t inc,
                                      ozrComplexFloat* y);
typedef void efnComplexDoublesByStride(int32_t n, const ozrComplexDouble* a, int32_t inc,
                                       ozrComplexDouble* y);
typedef void efnFloatsByIntegers(int32_t n, const float* a, const int32_t* which, float* y);
typedef void efnDoublesByIntegers(int32_t n, const double* a, const int32_t* which, double* y);
typedef void efnComplexFloatsByIntegers(int32_t n, const ozrComplexFloat* a, const int32_t* which,
                                        ozrComplexFloat* y);
typedef void efnComplexDoublesByIntegers(int32_t n, const ozrComplexDouble* a, const int32_t* which,
                                         ozrComplexDouble* y);
typedef void efnFloatsToStride(int32_t n, const float* a, float* y, int32_t inc);
typedef void efnDoublesToStride(int32_t n, const double* a, double* y, int32_t inc);
typedef void efnComplexFloatsToStride(int32_t n, const ozrComplexFloat* a, ozrComplexFloat* y,
                                      int32_t inc);
typedef void efnComplexDoublesToStride(int32_t n, const ozrComplexDouble* a, ozrComplexDouble* y,
                                       int32_t inc);
typedef void efnFloatsToIntegers(int32_t n, const float* a, float* y, const int32_t* which);
typedef void efnDoublesToIntegers(int32_t n, const double* a, double* y, const int32_t* which);
typedef void efnComplexFloatsToIntegers(int32_t n, const ozrComplexFloat* a, ozrComplexFloat* y,
                                        const int32_t* which);
typedef void efnComplexDoublesToIntegers(int32_t n, const ozrComplexDouble* a, ozrComplexDouble* y,
                                         const int32_t* which);

/* y[i] = a[i inc]: every inc-th element. */
OZR_EXPORT efnFloatsByStride _efnsPackI, _efnsPackI_HA, _efnsPackI_21, _efnsPackI_11;
OZR_EXPORT efnDoublesByStride _efndPackI, _efndPackI_HA, _efndPackI_50, _efndPackI_26;
OZR_EXPORT efnComplexFloatsByStride _efncPackI, _efncPackI_HA, _efncPackI_21, _efncPackI_11;
OZR_EXPORT efnComplexDoublesByStride _efnzPackI, _efnzPackI_HA, _efnzPackI_50, _efnzPackI_26;

/* y[i] = a[which[i]]: the elements with these indices, from 0 on. */
OZR_EXPORT efnFloatsByIntegers _efnsPackV, _efnsPackV_HA, _efnsPackV_21, _efnsPackV_11;
OZR_EXPORT efnDoublesByIntegers _efndPackV, _efndPackV_HA, _efndPackV_50, _efndPackV_26;
OZR_EXPORT efnComplexFloatsByIntegers _efncPackV, _efncPackV_HA, _efncPackV_21, _efncPackV_11;
OZR_EXPORT efnComplexDoublesByIntegers _efnzPackV, _efnzPackV_HA, _efnzPackV_50, _efnzPackV_26;

/* The elements a[i] for which which[i] is not 0, one behind the other. */
OZR_EXPORT efnFloatsByIntegers _efnsPackM, _efnsPackM_HA, _efnsPackM_21, _efnsPackM_11;
OZR_EXPORT efnDoublesByIntegers _efndPackM, _efndPackM_HA, _efndPackM_50, _efndPackM_26;
OZR_EXPORT efnComplexFloatsByIntegers _efncPackM, _efncPackM_HA, _efncPackM_21, _efncPackM_11;
OZR_EXPORT efnComplexDoublesByIntegers _efnzPackM, _efnzPackM_HA, _efnzPackM_50, _efnzPackM_26;

/* y[i inc] = a[i]. */
OZR_EXPORT efnFloatsToStride _efnsUnpackI, _efnsUnpackI_HA, _efnsUnpackI_21, _efnsUnpackI_11;
OZR_EXPORT efnDoublesToStride _efndUnpackI, _efndUnpackI_HA, _efndUnpackI_50, _efndUnpackI_26;
OZR_EXPORT efnComplexFloatsToStride _efncUnpackI, _efncUnpackI_HA, _efncUnpackI_21, _efncUnpackI_11;
OZR_EXPORT efnComplexDoublesToStride _efnzUnpackI, _efnzUnpackI_HA, _efnzUnpackI_50,
    _efnzUnpackI_26;

/* y[which[i]] = a[i]. */
OZR_EXPORT efnFloatsToIntegers _efnsUnpackV, _efnsUnpackV_HA, _efnsUnpackV_21, _efnsUnpackV_11;
OZR_EXPORT efnDoublesToIntegers _efndUnpackV, _efndUnpackV_HA, _efndUnpackV_50, _efndUnpackV_26;
OZR_EXPORT efnComplexFloatsToIntegers _efncUnpackV, _efncUnpackV_HA, _efncUnpackV_21,
    _efncUnpackV_11;
OZR_EXPORT efnComplexDoublesToIntegers _efnzUnpackV, _efnzUnpackV_HA, _efnzUnpackV_50,
    _efnzUnpackV_26;

/* The next element of a to each y[i] for which which[i] is not 0; the others stay. */
OZR_EXPORT efnFloatsToIntegers _efnsUnpackM, _efnsUnpackM_HA, _efnsUnpackM_21, _efnsUnpackM_11;
OZR_EXPORT efnDoublesToIntegers _efndUnpackM, _efndUnpackM_HA, _efndUnpackM_50, _efndUnpackM_26;
OZR_EXPORT efnComplexFloatsToIntegers _efncUnpackM, _efncUnpackM_HA, _efncUnpackM_21,
    _efncUnpackM_11;
OZR_EXPORT efnComplexDoublesToIntegers _efnzUnpackM, _efnzUnpackM_HA, _efnzUnpackM_50,
    _efnzUnpackM_26;

#ifdef __cplusplus
}
#endif

#endif
