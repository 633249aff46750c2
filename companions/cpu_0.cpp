// The library of processor type 0: its variants of two matrix multiplies.
#include "forward.h"

extern "C" OZR_EXPORT int32_t dll_cpu_version() { return 0; }

OZR_FORWARD(ozr_blas_, trmm, _0, TRMM, (Length, Length, Length, Length),
            (side, uplo, transa, diag, m, n, alpha, a, lda, b, ldb, 1, 1, 1, 1))

OZR_FORWARD(ozr_blas_, symm, _0, SYMM, (Length, Length),
            (side, uplo, m, n, alpha, a, lda, b, ldb, beta, c, ldc, 1, 1))
