// The sequential threading layer: what no BLAS has, a packed triangular multiply and tridiagonal
// systems without pivoting. BLAS itself is found through this library in the core library.
#include <cstdint>

#include "numeric/loops.h"
#include "ozr_types.h"

using Text = const char*;
using Integer = const int64_t*;

namespace {

bool is(Text option, char upper) { return (*option & ~0x20) == upper; }

/// B := alpha op(A) B or alpha B op(A), A triangular and packed by columns: A or its transpose
/// times every column or row of B. In the right direction one pass over the columns of A works in
/// place.
template <class T>
void multiply_packed(Text side, Text uplo, Text transa, Text diag, int64_t m, int64_t n, T alpha,
                     const T* ap, T* b, int64_t ldb) {
  const bool left = is(side, 'L'), lower = is(uplo, 'L'), unit = is(diag, 'U');
  const bool transposed = left != is(transa, 'N');
  const int64_t order = left ? m : n, vectors = left ? n : m, stride = left ? 1 : ldb;
  for (int64_t vector = 0; vector < vectors; ++vector) {
    T* const x = b + vector * (left ? ldb : 1);
    for (int64_t step = 0; step < order; ++step) {
      const int64_t j = lower != transposed ? order - 1 - step : step;
      const T* const column = ap + (lower ? j * (2 * order - j - 1) / 2 : j * (j + 1) / 2);
      const int64_t first = lower ? j + 1 : 0, end = lower ? order : j;
      const T factor = alpha * x[j * stride];
      T value = unit ? factor : factor * column[j];
      if (transposed)
        for (int64_t i = first; i < end; ++i) value += alpha * x[i * stride] * column[i];
      else if (stride == 1 && end - first >= 16)  // shorter ones are faster in single steps
        ozr::add_multiple(end - first, factor, column + first, x + first);
      else
        for (int64_t i = first; i < end; ++i) x[i * stride] += factor * column[i];
      x[j * stride] = value;
    }
  }
}

/// Factors a tridiagonal matrix into L U without pivoting: dl becomes the multipliers of L. The
/// number of the first zero pivot, or 0.
template <class T>
int64_t factor_tridiagonal(int64_t n, T* dl, T* d, const T* du) {
  for (int64_t i = 0; i < n; ++i) {
    if (d[i] == 0) return i + 1;
    if (i + 1 < n) {
      dl[i] /= d[i];
      d[i + 1] -= dl[i] * du[i];
    }
  }
  return 0;
}

template <class T>
void solve_tridiagonal(bool transposed, int64_t n, int64_t nrhs, const T* dl, const T* d,
                       const T* du, T* b, int64_t ldb) {
  for (T* x = b; nrhs > 0; --nrhs, x += ldb) {
    if (transposed) {
      for (int64_t i = 0; i < n; ++i) x[i] = (i > 0 ? x[i] - du[i - 1] * x[i - 1] : x[i]) / d[i];
      for (int64_t i = n - 2; i >= 0; --i) x[i] -= dl[i] * x[i + 1];
    } else {
      for (int64_t i = 1; i < n; ++i) x[i] -= dl[i - 1] * x[i - 1];
      for (int64_t i = n - 1; i >= 0; --i)
        x[i] = (i + 1 < n ? x[i] - du[i] * x[i + 1] : x[i]) / d[i];
    }
  }
}

}  // namespace

#define OZR_OWN_ROUTINES(LETTER, T)                                                                \
  extern "C" {                                                                                     \
  OZR_EXPORT void ozr_blas_##LETTER##ptrmm(Text side, Text uplo, Text transa, Text diag,           \
                                           Integer m, Integer n, const T* alpha, const T* ap,      \
                                           T* b, Integer ldb) {                                    \
    multiply_packed(side, uplo, transa, diag, *m, *n, *alpha, ap, b, *ldb);                        \
  }                                                                                                \
  OZR_EXPORT void ozr_lapack_ps_##LETTER##dttrfb(Integer n, T* dl, T* d, T* du, int64_t* info) {   \
    *info = factor_tridiagonal(*n, dl, d, du);                                                     \
  }                                                                                                \
  OZR_EXPORT void ozr_lapack_##LETTER##dttrsb(Text trans, Integer n, Integer nrhs, const T* dl,    \
                                              const T* d, const T* du, T* b, Integer ldb,          \
                                              int64_t* info) {                                     \
    solve_tridiagonal(!is(trans, 'N'), *n, *nrhs, dl, d, du, b, *ldb);                             \
    *info = 0;                                                                                     \
  }                                                                                                \
  OZR_EXPORT void ozr_lapack_ps_##LETTER##dtsvb(Integer n, Integer nrhs, T* dl, T* d, T* du, T* b, \
                                                Integer ldb, int64_t* info) {                      \
    *info = factor_tridiagonal(*n, dl, d, du);                                                     \
    if (*info == 0) solve_tridiagonal(false, *n, *nrhs, dl, d, du, b, *ldb);                       \
  }                                                                                                \
  }

OZR_OWN_ROUTINES(d, double)
OZR_OWN_ROUTINES(s, float)
