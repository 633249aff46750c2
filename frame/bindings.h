// Services of the package's other libraries, each bound by name on its first call and kept for the
// life of the process. A library or entry that cannot be had ends the process with a message; the
// linear-algebra routines report through their own info arguments.
#pragma once

#include "frame/binding.h"

namespace ozr {

// Argument lists, all by address, column-major, as the BLAS and LAPACK routines of the same names
// take them. Where a list ends in lengths, the caller passes them: 1 for each character argument.
template <class T>
using SyrRoutine = void(const char* uplo, const int64_t* n, const T* alpha, const T* x,
                        const int64_t* incx, T* a, const int64_t* lda, int32_t uplo_length);
template <class T>
using SyrkRoutine = void(const char* uplo, const char* trans, const int64_t* n, const int64_t* k,
                         const T* alpha, const T* a, const int64_t* lda, const T* beta, T* c,
                         const int64_t* ldc, int32_t uplo_length, int32_t trans_length);
template <class T>
using GemmRoutine = void(const char* transa, const char* transb, const int64_t* m, const int64_t* n,
                         const int64_t* k, const T* alpha, const T* a, const int64_t* lda,
                         const T* b, const int64_t* ldb, const T* beta, T* c, const int64_t* ldc,
                         int32_t transa_length, int32_t transb_length);
template <class T>
using GemvRoutine = void(const char* trans, const int64_t* m, const int64_t* n, const T* alpha,
                         const T* a, const int64_t* lda, const T* x, const int64_t* incx,
                         const T* beta, T* y, const int64_t* incy, int32_t trans_length);
template <class T>
using SymmRoutine = void(const char* side, const char* uplo, const int64_t* m, const int64_t* n,
                         const T* alpha, const T* a, const int64_t* lda, const T* b,
                         const int64_t* ldb, const T* beta, T* c, const int64_t* ldc,
                         int32_t side_length, int32_t uplo_length);
template <class T>
using TrmmLongRoutine = void(const char* side, const char* uplo, const char* transa,
                             const char* diag, const int64_t* m, const int64_t* n, const T* alpha,
                             const T* a, const int64_t* lda, T* b, const int64_t* ldb,
                             int32_t side_length, int32_t uplo_length, int32_t transa_length,
                             int32_t diag_length);

template <class T>
using PotrfRoutine = void(const char* uplo, const int64_t* n, T* a, const int64_t* lda,
                          int64_t* info);
template <class T>
using TrtriRoutine = void(const char* uplo, const char* diag, const int64_t* n, T* a,
                          const int64_t* lda, int64_t* info);
template <class T>
using SyevRoutine = void(const char* jobz, const char* uplo, const int64_t* n, T* a,
                         const int64_t* lda, T* w, T* work, const int64_t* lwork, int64_t* info);
template <class T>
using SpevdRoutine = void(const char* jobz, const char* uplo, const int64_t* n, T* ap, T* w, T* z,
                          const int64_t* ldz, T* work, const int64_t* lwork, int64_t* iwork,
                          const int64_t* liwork, int64_t* info);

// The callers of these hold 32-bit integers; the bindings widen them and narrow info.
template <class T>
using PackedTrmmRoutine = void(const char* side, const char* uplo, const char* transa,
                               const char* diag, const int32_t* m, const int32_t* n, const T* alpha,
                               const T* ap, T* b, const int32_t* ldb);
template <class T>
using TrmmRoutine = void(const char* side, const char* uplo, const char* transa, const char* diag,
                         const int32_t* m, const int32_t* n, const T* alpha, const T* a,
                         const int32_t* lda, T* b, const int32_t* ldb);
// Tridiagonal systems (dl below, d on, du above the diagonal) without pivoting: factorisation in
// place, solution with the factors, and both in one.
template <class T>
using TridiagonalFactorRoutine = void(const int32_t* n, T* dl, T* d, T* du, int32_t* info);
template <class T>
using TridiagonalSolveRoutine = void(const char* trans, const int32_t* n, const int32_t* nrhs,
                                     const T* dl, const T* d, const T* du, T* b, const int32_t* ldb,
                                     int32_t* info, int32_t trans_length);
template <class T>
using TridiagonalFactorSolveRoutine = void(const int32_t* n, const int32_t* nrhs, T* dl, T* d,
                                           T* du, T* b, const int32_t* ldb, int32_t* info);

}  // namespace ozr

// Memory. The callers pass an alignment of 128; null means that there is no memory.
inline constexpr auto& ozr_serv_allocate =
    ozr::forwarded<void*(int64_t bytes, int32_t alignment), ozr::core_entry<"ozr_serv_allocate">>;
inline constexpr auto& ozr_serv_deallocate =
    ozr::forwarded<void(void* block), ozr::core_entry<"ozr_serv_deallocate">>;

// The reproducibility branch, for the code 1.
inline constexpr auto& ozr_serv_cbwr_get =
    ozr::forwarded<int32_t(int32_t code), ozr::core_entry<"ozr_serv_cbwr_get">>;
inline constexpr auto& ozr_serv_cbwr_get_nolock =
    ozr::forwarded<int32_t(int32_t code), ozr::core_entry<"ozr_serv_cbwr_get_nolock">>;

namespace ozr {

/// The linear algebra of doubles or floats, as LinearAlgebra<T>::gemm(...).
template <class T>
struct LinearAlgebra {
  static constexpr auto syr = forwarded<SyrRoutine<T>, layer_entry<named<T>("ozr_blas_?syr")>>;
  static constexpr auto syrk = forwarded<SyrkRoutine<T>, layer_entry<named<T>("ozr_blas_?syrk")>>;
  static constexpr auto gemm = forwarded<GemmRoutine<T>, layer_entry<named<T>("ozr_blas_?gemm")>>;
  static constexpr auto gemv = forwarded<GemvRoutine<T>, layer_entry<named<T>("ozr_blas_?gemv")>>;
  static constexpr auto trmm_long =
      forwarded<TrmmLongRoutine<T>, layer_entry<named<T>("ozr_blas_?trmm")>>;
  static constexpr auto symm = forwarded<SymmRoutine<T>, symm_variant<T>>;

  // The routines take a length of 1 for each character argument, which the callers leave out.
  static constexpr auto potrf =
      with_lengths<1, PotrfRoutine<T>, layer_entry<named<T>("ozr_lapack_?potrf")>>;
  static constexpr auto potri =
      with_lengths<1, PotrfRoutine<T>, core_entry<named<T>("ozr_lapack_?potri")>>;
  static constexpr auto trtri =
      with_lengths<2, TrtriRoutine<T>, core_entry<named<T>("ozr_lapack_?trtri")>>;
  static constexpr auto syev =
      with_lengths<2, SyevRoutine<T>, core_entry<named<T>("ozr_lapack_?syev")>>;
  static constexpr auto spevd =
      with_lengths<2, SpevdRoutine<T>, core_entry<named<T>("ozr_lapack_?spevd")>>;

  // The callers hold 32-bit integers, the routines take 64-bit ones.
  static constexpr auto packed_trmm =
      widened<PackedTrmmRoutine<T>, layer_entry<named<T>("ozr_blas_?ptrmm")>>;
  static constexpr auto trmm = widened<TrmmRoutine<T>, layer_entry<named<T>("ozr_blas_?trmm")>>;
  static constexpr auto trmm_variant = widened<TrmmRoutine<T>, ozr::trmm_variant<T>>;
  static constexpr auto tridiagonal_factor =
      widened<TridiagonalFactorRoutine<T>, layer_entry<named<T>("ozr_lapack_ps_?dttrfb")>>;
  static constexpr auto tridiagonal_solve =
      widened<TridiagonalSolveRoutine<T>, layer_entry<named<T>("ozr_lapack_?dttrsb")>>;
  static constexpr auto tridiagonal_factor_solve =
      widened<TridiagonalFactorSolveRoutine<T>, layer_entry<named<T>("ozr_lapack_ps_?dtsvb")>>;
};

}  // namespace ozr
