// Services of the package's other libraries, each bound by name on its first call and kept for the
// life of the process. A library or entry that cannot be had ends the process with a message; the
// linear-algebra routines report through their own info arguments.
#pragma once

#include <cstdint>

extern "C" {

// Memory. The callers pass an alignment of 128; null means that there is no memory.
void* ozr_serv_allocate(int64_t bytes, int32_t alignment);
void ozr_serv_deallocate(void* block);

int32_t ozr_serv_cbwr_get(int32_t code);
int32_t ozr_serv_cbwr_get_nolock(int32_t code);
}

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

extern "C" {
extern ozr::SyrRoutine<double> ozr_blas_dsyr;
extern ozr::SyrRoutine<float> ozr_blas_ssyr;
extern ozr::SyrkRoutine<double> ozr_blas_dsyrk;
extern ozr::SyrkRoutine<float> ozr_blas_ssyrk;
extern ozr::GemmRoutine<double> ozr_blas_dgemm;
extern ozr::GemmRoutine<float> ozr_blas_sgemm;
extern ozr::GemvRoutine<double> ozr_blas_dgemv;
extern ozr::GemvRoutine<float> ozr_blas_sgemv;
extern ozr::TrmmLongRoutine<double> ozr_blas_dtrmm_v;
extern ozr::TrmmLongRoutine<float> ozr_blas_strmm_v;
extern ozr::SymmRoutine<double> ozr_blas_xdsymm;
extern ozr::SymmRoutine<float> ozr_blas_xssymm;

extern ozr::PotrfRoutine<double> ozr_lapack_dpotrf;
extern ozr::PotrfRoutine<float> ozr_lapack_spotrf;
extern ozr::TrtriRoutine<double> ozr_lapack_dtrtri;
extern ozr::TrtriRoutine<float> ozr_lapack_strtri;
extern ozr::SyevRoutine<double> ozr_lapack_dsyev;
extern ozr::SyevRoutine<float> ozr_lapack_ssyev;
extern ozr::PotrfRoutine<double> ozr_lapack_dpotri;
extern ozr::PotrfRoutine<float> ozr_lapack_spotri;
extern ozr::SpevdRoutine<double> ozr_lapack_dspevd;
extern ozr::SpevdRoutine<float> ozr_lapack_sspevd;

extern ozr::PackedTrmmRoutine<double> ozr_blas_dptrmm;
extern ozr::PackedTrmmRoutine<float> ozr_blas_sptrmm;
extern ozr::TrmmRoutine<double> ozr_blas_dtrmm;
extern ozr::TrmmRoutine<float> ozr_blas_strmm;
extern ozr::TrmmRoutine<double> ozr_blas_xdtrmm;
extern ozr::TrmmRoutine<float> ozr_blas_xstrmm;
extern ozr::TridiagonalFactorRoutine<double> ozr_lapack_ps_ddttrfb;
extern ozr::TridiagonalFactorRoutine<float> ozr_lapack_ps_sdttrfb;
extern ozr::TridiagonalSolveRoutine<double> ozr_lapack_ddttrsb;
extern ozr::TridiagonalSolveRoutine<float> ozr_lapack_sdttrsb;
extern ozr::TridiagonalFactorSolveRoutine<double> ozr_lapack_ps_ddtsvb;
extern ozr::TridiagonalFactorSolveRoutine<float> ozr_lapack_ps_sdtsvb;
}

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
