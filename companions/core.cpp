// The core library: aligned memory, the reproducibility branch and the LAPACK routines bound from
// it.
#include <cstdlib>

#include "forward.h"

extern "C" {

/// The content is undefined; null means that there is no memory. A block of 0 bytes is one too.
OZR_EXPORT void* ozr_serv_allocate(int64_t bytes, int32_t alignment) {
  if (bytes < 0) return nullptr;
  const auto size = static_cast<size_t>(bytes), unit = static_cast<size_t>(alignment);
  if (size > SIZE_MAX - unit) return nullptr;
  return std::aligned_alloc(unit, (size / unit + 1) * unit);
}

OZR_EXPORT void ozr_serv_deallocate(void* block) { std::free(block); }

/// Branch 1: the processor's own type decides.
OZR_EXPORT int32_t ozr_serv_cbwr_get(int32_t) { return 1; }
OZR_EXPORT int32_t ozr_serv_cbwr_get_nolock(int32_t) { return 1; }
}

#define TRTRI(T) (Text uplo, Text diag, Integer n, T * a, Integer lda, int64_t * info)
OZR_FORWARD(ozr_lapack_, trtri, , TRTRI, (Length, Length), (uplo, diag, n, a, lda, info, 1, 1))

#define SYEV(T)                                                                         \
  (Text jobz, Text uplo, Integer n, T * a, Integer lda, T * w, T * work, Integer lwork, \
   int64_t * info)
OZR_FORWARD(ozr_lapack_, syev, , SYEV, (Length, Length),
            (jobz, uplo, n, a, lda, w, work, lwork, info, 1, 1))

#define POTRI(T) (Text uplo, Integer n, T * a, Integer lda, int64_t * info)
OZR_FORWARD(ozr_lapack_, potri, , POTRI, (Length), (uplo, n, a, lda, info, 1))

#define SPEVD(T)                                                                                \
  (Text jobz, Text uplo, Integer n, T * ap, T * w, T * z, Integer ldz, T * work, Integer lwork, \
   int64_t * iwork, Integer liwork, int64_t * info)
OZR_FORWARD(ozr_lapack_, spevd, , SPEVD, (Length, Length),
            (jobz, uplo, n, ap, w, z, ldz, work, lwork, iwork, liwork, info, 1, 1))

OZR_FORWARD(ozr_blas_cbwr_, symm, , SYMM, (Length, Length),
            (side, uplo, m, n, alpha, a, lda, b, ldb, beta, c, ldc, 1, 1))
