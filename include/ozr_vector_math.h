/* Vector elementary functions and their control. Usable from C and C++.
 *
 * For a function F of precision p (s single, d double, c complex single, z complex double):
 *   _efnpF, _efnpF_HA            high accuracy
 *   _efnpF_21 (s, c), _50 (d, z) low accuracy, faster
 *   _efnpF_11 (s, c), _26 (d, z) enhanced performance: about half of the digits
 *   ozr_efn_kernel_pF_ttab       the kernels behind these entries, in the order LA, HA, EP; read at
 *                                every call, so that a program may put its own kernel in a slot
 *   ozr_efn_kernel_pF_ctab       their relative costs per element
 * Every function takes the number of elements, the input arrays and the output arrays; an output
 * array may be an input array. */
#ifndef OZR_VECTOR_MATH_H
#define OZR_VECTOR_MATH_H

#include "ozr_types.h"

/* ---- Control: the mode word, the status and the error callback of the calling thread ---- */

enum {
  /* Accuracy. The entries have theirs in their names and ignore this: it is for programs that take
   * kernels out of the tables, by the slot that ozr_efn_kernel_GetTTableIndex answers. */
  EFN_LA = 0x1,
  EFN_HA = 0x2,
  EFN_EP = 0x3,
  /* What to do with an element error. */
  EFN_ERRMODE_IGNORE = 0x100,
  EFN_ERRMODE_ERRNO = 0x200,
  EFN_ERRMODE_STDERR = 0x400,
  EFN_ERRMODE_EXCEPT = 0x800,
  EFN_ERRMODE_CALLBACK = 0x1000,
  EFN_ERRMODE_DEFAULT = 0x1A00,
  /* Treatment of subnormal arguments and results. */
  EFN_FLUSH_ON = 0x280000,
  EFN_FLUSH_OFF = 0x140000,
  EFN_FLUSH_MASK = 0x3C0000
};

enum {
  EFN_STATUS_OK = 0,
  EFN_STATUS_BADSIZE = -1,
  EFN_STATUS_BADMEM = -2,
  EFN_STATUS_ERRDOM = 1,
  EFN_STATUS_SING = 2,
  EFN_STATUS_OVERFLOW = 3,
  EFN_STATUS_UNDERFLOW = 4
};

/* What an error callback learns of an element; it may change the results. */
typedef struct efnErrorContext {
  int32_t status;
  int32_t index;
  double a1, a2; /* arguments, real parts */
  double r1, r2; /* results, real parts */
  char name[64]; /* ends in a zero only when shorter than 64 characters */
  int32_t name_length;
  double a1_im, a2_im; /* imaginary parts, for complex functions only */
  double r1_im, r2_im;
} efnErrorContext;

/* A nonzero answer ends the report at once; zero lets it go on and stores the record's results. */
typedef int32_t efnErrorCallBack(efnErrorContext* context);

/* Setters return what was set before. Of a mode, only the fields that are not 0 are set: accuracy,
 * errors and subnormal numbers. SetInterfInputVectorPointer returns its argument: from then on
 * reports count elements from that address on; after null, from the first one of the call again. */
#define OZR_DECLARE_CONTROL(PREFIX)                                                  \
  OZR_EXPORT uint32_t PREFIX##GetMode(void);                                         \
  OZR_EXPORT uint32_t PREFIX##SetMode(uint32_t mode);                                \
  OZR_EXPORT int32_t PREFIX##GetErrStatus(void);                                     \
  OZR_EXPORT int32_t PREFIX##SetErrStatus(int32_t status);                           \
  OZR_EXPORT int32_t PREFIX##ClearErrStatus(void);                                   \
  OZR_EXPORT efnErrorCallBack* PREFIX##GetErrorCallBack(void);                       \
  OZR_EXPORT efnErrorCallBack* PREFIX##SetErrorCallBack(efnErrorCallBack* callback); \
  OZR_EXPORT efnErrorCallBack* PREFIX##ClearErrorCallBack(void);                     \
  OZR_EXPORT const void* PREFIX##SetInterfInputVectorPointer(const void* base);

#ifdef __cplusplus
extern "C" {
#endif

OZR_DECLARE_CONTROL(_efn)
OZR_DECLARE_CONTROL(ozr_efn_kernel_)

/* The kernel-table slot of the thread's mode word, and of a given one. */
OZR_EXPORT int32_t ozr_efn_kernel_GetTTableIndex(void);
OZR_EXPORT int32_t ozr_efn_kernel_GetTTableIndexM(int64_t unused, uint32_t mode);

#ifdef __cplusplus
}
#endif

/* ---- The functions: X(precision letter, name, arguments of the entry, of the kernel) ---- */

#define OZR_SAME(ARGS) ARGS, ARGS
#define OZR_UNARY(T, R) OZR_SAME((int32_t n, const T* a, R* r))
#define OZR_BINARY(T) OZR_SAME((int32_t n, const T* a, const T* b, T* r))
#define OZR_POWX(T) OZR_SAME((int32_t n, const T* a, T b, T* r))
#define OZR_TWO_RESULTS(T) OZR_SAME((int32_t n, const T* a, T* r1, T* r2))
#define OZR_LINEAR_FRACTION(T) \
  OZR_SAME((int32_t n, const T* a, const T* b, T scalea, T shifta, T scaleb, T shiftb, T* r))
/* The kernels of the packing functions take one more argument, 1 for 32-bit integers and any other
 * value for 64-bit ones; the entries pass 1. */
#define OZR_GATHER_STRIDE(T) \
  (int32_t n, const T* a, int32_t inc, T* y), (int64_t n, const T* a, int64_t inc, T* y, int32_t w)
#define OZR_GATHER(T)                                  \
  (int32_t n, const T* a, const int32_t* which, T* y), \
      (int64_t n, const T* a, const void* which, T* y, int32_t w)
#define OZR_SCATTER_STRIDE(T) \
  (int32_t n, const T* a, T* y, int32_t inc), (int64_t n, const T* a, T* y, int64_t inc, int32_t w)
#define OZR_SCATTER(T)                                 \
  (int32_t n, const T* a, T* y, const int32_t* which), \
      (int64_t n, const T* a, T* y, const void* which, int32_t w)

#define OZR_PACKING_FUNCTIONS(X, P, T) \
  X(P, PackI, OZR_GATHER_STRIDE(T))    \
  X(P, PackV, OZR_GATHER(T))           \
  X(P, PackM, OZR_GATHER(T))           \
  X(P, UnpackI, OZR_SCATTER_STRIDE(T)) \
  X(P, UnpackV, OZR_SCATTER(T))        \
  X(P, UnpackM, OZR_SCATTER(T))

#define OZR_REAL_FUNCTIONS(X, P, T)        \
  /* exponentials and logarithms */        \
  X(P, Exp, OZR_UNARY(T, T))               \
  X(P, Expm1, OZR_UNARY(T, T))             \
  X(P, Ln, OZR_UNARY(T, T))                \
  X(P, Log10, OZR_UNARY(T, T))             \
  X(P, Log1p, OZR_UNARY(T, T))             \
  /* powers and roots */                   \
  X(P, Pow, OZR_BINARY(T))                 \
  X(P, Powx, OZR_POWX(T))                  \
  X(P, Pow2o3, OZR_UNARY(T, T))            \
  X(P, Pow3o2, OZR_UNARY(T, T))            \
  X(P, Sqr, OZR_UNARY(T, T))               \
  X(P, Sqrt, OZR_UNARY(T, T))              \
  X(P, InvSqrt, OZR_UNARY(T, T))           \
  X(P, Cbrt, OZR_UNARY(T, T))              \
  X(P, InvCbrt, OZR_UNARY(T, T))           \
  X(P, Inv, OZR_UNARY(T, T))               \
  X(P, Hypot, OZR_BINARY(T))               \
  /* trigonometric functions */            \
  X(P, Sin, OZR_UNARY(T, T))               \
  X(P, Cos, OZR_UNARY(T, T))               \
  X(P, SinCos, OZR_TWO_RESULTS(T))         \
  X(P, Tan, OZR_UNARY(T, T))               \
  X(P, Asin, OZR_UNARY(T, T))              \
  X(P, Acos, OZR_UNARY(T, T))              \
  X(P, Atan, OZR_UNARY(T, T))              \
  X(P, Atan2, OZR_BINARY(T))               \
  /* hyperbolic functions */               \
  X(P, Sinh, OZR_UNARY(T, T))              \
  X(P, Cosh, OZR_UNARY(T, T))              \
  X(P, Tanh, OZR_UNARY(T, T))              \
  X(P, Asinh, OZR_UNARY(T, T))             \
  X(P, Acosh, OZR_UNARY(T, T))             \
  X(P, Atanh, OZR_UNARY(T, T))             \
  /* special functions */                  \
  X(P, Erf, OZR_UNARY(T, T))               \
  X(P, Erfc, OZR_UNARY(T, T))              \
  X(P, ErfInv, OZR_UNARY(T, T))            \
  X(P, ErfcInv, OZR_UNARY(T, T))           \
  X(P, CdfNorm, OZR_UNARY(T, T))           \
  X(P, CdfNormInv, OZR_UNARY(T, T))        \
  X(P, LGamma, OZR_UNARY(T, T))            \
  X(P, TGamma, OZR_UNARY(T, T))            \
  /* arithmetic and rounding */            \
  X(P, Abs, OZR_UNARY(T, T))               \
  X(P, Add, OZR_BINARY(T))                 \
  X(P, Sub, OZR_BINARY(T))                 \
  X(P, Mul, OZR_BINARY(T))                 \
  X(P, Div, OZR_BINARY(T))                 \
  X(P, LinearFrac, OZR_LINEAR_FRACTION(T)) \
  X(P, Floor, OZR_UNARY(T, T))             \
  X(P, Ceil, OZR_UNARY(T, T))              \
  X(P, Trunc, OZR_UNARY(T, T))             \
  X(P, Round, OZR_UNARY(T, T))             \
  X(P, NearbyInt, OZR_UNARY(T, T))         \
  X(P, Rint, OZR_UNARY(T, T))              \
  X(P, Modf, OZR_TWO_RESULTS(T))           \
  OZR_PACKING_FUNCTIONS(X, P, T)

/* R is the real type of the complex type T. */
#define OZR_COMPLEX_FUNCTIONS(X, P, T, R) \
  X(P, Exp, OZR_UNARY(T, T))              \
  X(P, Ln, OZR_UNARY(T, T))               \
  X(P, Log10, OZR_UNARY(T, T))            \
  X(P, Pow, OZR_BINARY(T))                \
  X(P, Powx, OZR_POWX(T))                 \
  X(P, Sqrt, OZR_UNARY(T, T))             \
  X(P, Sin, OZR_UNARY(T, T))              \
  X(P, Cos, OZR_UNARY(T, T))              \
  X(P, Tan, OZR_UNARY(T, T))              \
  X(P, CIS, OZR_UNARY(R, T))              \
  X(P, Asin, OZR_UNARY(T, T))             \
  X(P, Acos, OZR_UNARY(T, T))             \
  X(P, Atan, OZR_UNARY(T, T))             \
  X(P, Sinh, OZR_UNARY(T, T))             \
  X(P, Cosh, OZR_UNARY(T, T))             \
  X(P, Tanh, OZR_UNARY(T, T))             \
  X(P, Asinh, OZR_UNARY(T, T))            \
  X(P, Acosh, OZR_UNARY(T, T))            \
  X(P, Atanh, OZR_UNARY(T, T))            \
  X(P, Abs, OZR_UNARY(T, R))              \
  X(P, Arg, OZR_UNARY(T, R))              \
  X(P, Add, OZR_BINARY(T))                \
  X(P, Sub, OZR_BINARY(T))                \
  X(P, Mul, OZR_BINARY(T))                \
  X(P, MulByConj, OZR_BINARY(T))          \
  X(P, Div, OZR_BINARY(T))                \
  X(P, Conj, OZR_UNARY(T, T))             \
  OZR_PACKING_FUNCTIONS(X, P, T)

#define OZR_VECTOR_FUNCTIONS(X)                       \
  OZR_REAL_FUNCTIONS(X, s, float)                     \
  OZR_REAL_FUNCTIONS(X, d, double)                    \
  OZR_COMPLEX_FUNCTIONS(X, c, ozrComplexFloat, float) \
  OZR_COMPLEX_FUNCTIONS(X, z, ozrComplexDouble, double)

/* The names of the low-accuracy and the enhanced-performance entries. */
#define OZR_LA_ENTRY_s(F) _efns##F##_21
#define OZR_EP_ENTRY_s(F) _efns##F##_11
#define OZR_LA_ENTRY_c(F) _efnc##F##_21
#define OZR_EP_ENTRY_c(F) _efnc##F##_11
#define OZR_LA_ENTRY_d(F) _efnd##F##_50
#define OZR_EP_ENTRY_d(F) _efnd##F##_26
#define OZR_LA_ENTRY_z(F) _efnz##F##_50
#define OZR_EP_ENTRY_z(F) _efnz##F##_26

/* The two argument lists of a row come out of one macro: this turns them into two arguments. */
#define OZR_DECLARE_FUNCTION(...) OZR_DECLARE_FUNCTION_(__VA_ARGS__)
#define OZR_DECLARE_FUNCTION_(P, F, ENTRY_ARGS, KERNEL_ARGS)            \
  OZR_EXPORT void _efn##P##F ENTRY_ARGS;                                \
  OZR_EXPORT void _efn##P##F##_HA ENTRY_ARGS;                           \
  OZR_EXPORT void OZR_LA_ENTRY_##P(F) ENTRY_ARGS;                       \
  OZR_EXPORT void OZR_EP_ENTRY_##P(F) ENTRY_ARGS;                       \
  OZR_EXPORT extern void(*ozr_efn_kernel_##P##F##_ttab[3]) KERNEL_ARGS; \
  OZR_EXPORT extern float ozr_efn_kernel_##P##F##_ctab[4];

#ifdef __cplusplus
extern "C" {
#endif

OZR_VECTOR_FUNCTIONS(OZR_DECLARE_FUNCTION)

#ifdef __cplusplus
}
#endif

#endif
