// The exported entries of the vector functions: four names for each function, three slots of its
// kernel table.
//
// An entry reads its slot at every call, so that a program which puts its own kernel there is
// heeded. It compiles to a load and a jump: all arguments stay where the caller has put them.
#include "ozr_vector_tables.h"
#include "vector_math/control/function_list.h"

// The parameters of each form, and how they go on to the kernel.
#define OF_ONE(T, R) (int32_t n, const T* a, R* r), (n, a, r)
#define OF_TWO(T) (int32_t n, const T* a, const T* b, T* r), (n, a, b, r)
#define OF_ONE_AND_NUMBER(T) (int32_t n, const T* a, T b, T* r), (n, a, b, r)
#define TWO_RESULTS(T) (int32_t n, const T* a, T* r1, T* r2), (n, a, r1, r2)
#define LINEAR_FRACTION(T)                                                           \
  (int32_t n, const T* a, const T* b, T scalea, T shifta, T scaleb, T shiftb, T* r), \
      (n, a, b, scalea, shifta, scaleb, shiftb, r)
// Kernels that take integers are told their width in one more argument: 1 for 32 bits.
#define GATHERED_BY_STRIDE(T) (int32_t n, const T* a, int32_t inca, T* y), (n, a, inca, y, 1)
#define GATHERED_BY_INTEGERS(T) (int32_t n, const T* a, const int32_t* i, T* y), (n, a, i, y, 1)
#define SCATTERED_BY_STRIDE(T) (int32_t n, const T* a, T* y, int32_t incy), (n, a, y, incy, 1)
#define SCATTERED_BY_INTEGERS(T) (int32_t n, const T* a, T* y, const int32_t* i), (n, a, y, i, 1)

// The endings of the low-accuracy and the enhanced-performance names.
#define ENDINGS_s _21, _11
#define ENDINGS_c _21, _11
#define ENDINGS_d _50, _26
#define ENDINGS_z _50, _26

#define ENTRIES(P, F, FORM, ...) EXPANDED(P, F, ENDINGS_##P, FORM(__VA_ARGS__))
#define EXPANDED(...) DEFINITIONS(__VA_ARGS__)
#define DEFINITIONS(P, F, LA, EP, PARAMETERS, ARGUMENTS)                         \
  void _efn##P##F##LA PARAMETERS { ozr_efn_kernel_##P##F##_ttab[0] ARGUMENTS; }  \
  void _efn##P##F##_HA PARAMETERS { ozr_efn_kernel_##P##F##_ttab[1] ARGUMENTS; } \
  void _efn##P##F##EP PARAMETERS { ozr_efn_kernel_##P##F##_ttab[2] ARGUMENTS; }  \
  extern "C" [[gnu::alias("_efn" #P #F "_HA")]] decltype(_efn##P##F##_HA) _efn##P##F;

OZR_VECTOR_FUNCTIONS(ENTRIES)
