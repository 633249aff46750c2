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

inline constexpr auto& ozr_blas_dsyr =
    ozr::forwarded<ozr::SyrRoutine<double>, ozr::layer_entry<"ozr_blas_dsyr">>;
inline constexpr auto& ozr_blas_ssyr =
    ozr::forwarded<ozr::SyrRoutine<float>, ozr::layer_entry<"ozr_blas_ssyr">>;
inline constexpr auto& ozr_blas_dsyrk =
    ozr::forwarded<ozr::SyrkRoutine<double>, ozr::layer_entry<"ozr_blas_dsyrk">>;
inline constexpr auto& ozr_blas_ssyrk =
    ozr::forwarded<ozr::SyrkRoutine<float>, ozr::layer_entry<"ozr_blas_ssyrk">>;
inline constexpr auto& ozr_blas_dgemm =
    ozr::forwarded<ozr::GemmRoutine<double>, ozr::layer_entry<"ozr_blas_dgemm">>;
inline constexpr auto& ozr_blas_sgemm =
    ozr::forwarded<ozr::GemmRoutine<float>, ozr::layer_entry<"ozr_blas_sgemm">>;
inline constexpr auto& ozr_blas_dgemv =
    ozr::forwarded<ozr::GemvRoutine<double>, ozr::layer_entry<"ozr_blas_dgemv">>;
inline constexpr auto& ozr_blas_sgemv =
    ozr::forwarded<ozr::GemvRoutine<float>, ozr::layer_entry<"ozr_blas_sgemv">>;
inline constexpr auto& ozr_blas_dtrmm_v =
    ozr::forwarded<ozr::TrmmLongRoutine<double>, ozr::layer_entry<"ozr_blas_dtrmm">>;
inline constexpr auto& ozr_blas_strmm_v =
    ozr::forwarded<ozr::TrmmLongRoutine<float>, ozr::layer_entry<"ozr_blas_strmm">>;
inline constexpr auto& ozr_blas_xdsymm =
    ozr::forwarded<ozr::SymmRoutine<double>, ozr::symm_variant<"d">>;
inline constexpr auto& ozr_blas_xssymm =
    ozr::forwarded<ozr::SymmRoutine<float>, ozr::symm_variant<"s">>;

// The routine takes a length of 1 for each character argument, which the callers leave out.
inline constexpr auto& ozr_lapack_dpotrf =
    ozr::with_lengths<1, ozr::PotrfRoutine<double>, ozr::layer_entry<"ozr_lapack_dpotrf">>;
inline constexpr auto& ozr_lapack_spotrf =
    ozr::with_lengths<1, ozr::PotrfRoutine<float>, ozr::layer_entry<"ozr_lapack_spotrf">>;
inline constexpr auto& ozr_lapack_dtrtri =
    ozr::with_lengths<2, ozr::TrtriRoutine<double>, ozr::core_entry<"ozr_lapack_dtrtri">>;
inline constexpr auto& ozr_lapack_strtri =
    ozr::with_lengths<2, ozr::TrtriRoutine<float>, ozr::core_entry<"ozr_lapack_strtri">>;
inline constexpr auto& ozr_lapack_dsyev =
    ozr::with_lengths<2, ozr::SyevRoutine<double>, ozr::core_entry<"ozr_lapack_dsyev">>;
inline constexpr auto& ozr_lapack_ssyev =
    ozr::with_lengths<2, ozr::SyevRoutine<float>, ozr::core_entry<"ozr_lapack_ssyev">>;
inline constexpr auto& ozr_lapack_dpotri =
    ozr::with_lengths<1, ozr::PotrfRoutine<double>, ozr::core_entry<"ozr_lapack_dpotri">>;
inline constexpr auto& ozr_lapack_spotri =
    ozr::with_lengths<1, ozr::PotrfRoutine<float>, ozr::core_entry<"ozr_lapack_spotri">>;
inline constexpr auto& ozr_lapack_dspevd =
    ozr::with_lengths<2, ozr::SpevdRoutine<double>, ozr::core_entry<"ozr_lapack_dspevd">>;
inline constexpr auto& ozr_lapack_sspevd =
    ozr::with_lengths<2, ozr::SpevdRoutine<float>, ozr::core_entry<"ozr_lapack_sspevd">>;

// The callers hold 32-bit integers, the routines take 64-bit ones.
inline constexpr auto& ozr_blas_dptrmm =
    ozr::widened<ozr::PackedTrmmRoutine<double>, ozr::layer_entry<"ozr_blas_dptrmm">>;
inline constexpr auto& ozr_blas_sptrmm =
    ozr::widened<ozr::PackedTrmmRoutine<float>, ozr::layer_entry<"ozr_blas_sptrmm">>;
inline constexpr auto& ozr_blas_dtrmm =
    ozr::widened<ozr::TrmmRoutine<double>, ozr::layer_entry<"ozr_blas_dtrmm">>;
inline constexpr auto& ozr_blas_strmm =
    ozr::widened<ozr::TrmmRoutine<float>, ozr::layer_entry<"ozr_blas_strmm">>;
inline constexpr auto& ozr_blas_xdtrmm =
    ozr::widened<ozr::TrmmRoutine<double>, ozr::trmm_variant<"d">>;
inline constexpr auto& ozr_blas_xstrmm =
    ozr::widened<ozr::TrmmRoutine<float>, ozr::trmm_variant<"s">>;
inline constexpr auto& ozr_lapack_ps_ddttrfb =
    ozr::widened<ozr::TridiagonalFactorRoutine<double>, ozr::layer_entry<"ozr_lapack_ps_ddttrfb">>;
inline constexpr auto& ozr_lapack_ps_sdttrfb =
    ozr::widened<ozr::TridiagonalFactorRoutine<float>, ozr::layer_entry<"ozr_lapack_ps_sdttrfb">>;
inline constexpr auto& ozr_lapack_ddttrsb =
    ozr::widened<ozr::TridiagonalSolveRoutine<double>, ozr::layer_entry<"ozr_lapack_ddttrsb">>;
inline constexpr auto& ozr_lapack_sdttrsb =
    ozr::widened<ozr::TridiagonalSolveRoutine<float>, ozr::layer_entry<"ozr_lapack_sdttrsb">>;
inline constexpr auto& ozr_lapack_ps_ddtsvb =
    ozr::widened<ozr::TridiagonalFactorSolveRoutine<double>,
                 ozr::layer_entry<"ozr_lapack_ps_ddtsvb">>;
inline constexpr auto& ozr_lapack_ps_sdtsvb =
    ozr::widened<ozr::TridiagonalFactorSolveRoutine<float>,
                 ozr::layer_entry<"ozr_lapack_ps_sdtsvb">>;

namespace ozr {

// The same routines by precision, for code that is a template over it: LinearAlgebra<T>::gemm(...).
template <class T>
struct LinearAlgebra;

template <>
struct LinearAlgebra<double> {
  static constexpr auto syr = ozr_blas_dsyr;
  static constexpr auto syrk = ozr_blas_dsyrk;
  static constexpr auto gemm = ozr_blas_dgemm;
  static constexpr auto gemv = ozr_blas_dgemv;
  static constexpr auto trmm_long = ozr_blas_dtrmm_v;
  static constexpr auto symm = ozr_blas_xdsymm;
  static constexpr auto potrf = ozr_lapack_dpotrf;
  static constexpr auto trtri = ozr_lapack_dtrtri;
  static constexpr auto syev = ozr_lapack_dsyev;
  static constexpr auto potri = ozr_lapack_dpotri;
  static constexpr auto spevd = ozr_lapack_dspevd;
  static constexpr auto packed_trmm = ozr_blas_dptrmm;
  static constexpr auto trmm = ozr_blas_dtrmm;
  static constexpr auto trmm_variant = ozr_blas_xdtrmm;
  static constexpr auto tridiagonal_factor = ozr_lapack_ps_ddttrfb;
  static constexpr auto tridiagonal_solve = ozr_lapack_ddttrsb;
  static constexpr auto tridiagonal_factor_solve = ozr_lapack_ps_ddtsvb;
};

template <>
struct LinearAlgebra<float> {
  static constexpr auto syr = ozr_blas_ssyr;
  static constexpr auto syrk = ozr_blas_ssyrk;
  static constexpr auto gemm = ozr_blas_sgemm;
  static constexpr auto gemv = ozr_blas_sgemv;
  static constexpr auto trmm_long = ozr_blas_strmm_v;
  static constexpr auto symm = ozr_blas_xssymm;
  static constexpr auto potrf = ozr_lapack_spotrf;
  static constexpr auto trtri = ozr_lapack_strtri;
  static constexpr auto syev = ozr_lapack_ssyev;
  static constexpr auto potri = ozr_lapack_spotri;
  static constexpr auto spevd = ozr_lapack_sspevd;
  static constexpr auto packed_trmm = ozr_blas_sptrmm;
  static constexpr auto trmm = ozr_blas_strmm;
  static constexpr auto trmm_variant = ozr_blas_xstrmm;
  static constexpr auto tridiagonal_factor = ozr_lapack_ps_sdttrfb;
  static constexpr auto tridiagonal_solve = ozr_lapack_sdttrsb;
  static constexpr auto tridiagonal_factor_solve = ozr_lapack_ps_sdtsvb;
};

}  // namespace ozr
