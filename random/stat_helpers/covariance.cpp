// Repair and inversion of covariance matrices. They stand by columns, and their upper triangle
// counts.
#include <algorithm>
#include <bit>
#include <cmath>

#include "frame/scratch.h"
#include "numeric/packs.h"
#include "ozr_random.h"

namespace ozr {

/// Below this, a number counts as 0.
template <class T>
constexpr T least_variance = std::bit_cast<T>(BitsOf<T>{1000});

template <class T>
static int32_t test_rank(int64_t n, T* A) {
  if (n == 1) {
    if (!(A[0] >= -least_variance<T>)) return RSG_COV_NOT_POSITIVE;
    if (A[0] <= 0) A[0] = least_variance<T>;
    return 0;
  }
  const Scratch<T> memory(5 * n);
  if (!memory) return RSG_COV_NO_MEMORY;
  T *const eigenvalues = memory.get(), *const diagonal = eigenvalues + n;
  const int64_t work_size = 3 * n;
  int64_t info = 0;
  for (int64_t i = 0; i < n; ++i) diagonal[i] = A[i * (n + 1)];
  LinearAlgebra<T>::syev("N", "L", &n, A, &n, eigenvalues, diagonal + n, &work_size, &info);
  T shift = 0;
  int32_t status = info == 0 ? 0 : RSG_COV_EIGENVALUES_FAILED;
  if (status == 0 && !(eigenvalues[0] > 0)) {
    T* const end = eigenvalues + n;
    T* const first = std::find_if(eigenvalues + 1, end, [](T w) { return w >= least_variance<T>; });
    if (first == end) status = RSG_COV_NOT_POSITIVE;
    if (first != end) shift = *first * static_cast<T>(0.01);
  }
  for (int64_t i = 0; i < n; ++i) A[i * (n + 1)] = diagonal[i] + shift;
  return status;
}

/// Up to n = 3: cofactors over the determinant, in doubles: products of three floats may leave the
/// range of floats.
template <class T>
static int32_t invert_small(int64_t n, T* A) {
  double inverse[3][3], determinant;  // [j][i], i <= j
  if (n == 1) {
    determinant = A[0];
    inverse[0][0] = 1;
  } else if (n == 2) {
    const double a = A[0], b = A[2], d = A[3];
    determinant = a * d - b * b;
    inverse[0][0] = d, inverse[1][0] = 0 - b, inverse[1][1] = a;
  } else {
    const double a = A[0], b = A[3], d = A[4], e = A[6], f = A[7], g = A[8];
    inverse[0][0] = d * g - f * f;
    inverse[1][0] = f * e - g * b, inverse[1][1] = g * a - e * e;
    inverse[2][0] = f * b - d * e, inverse[2][1] = e * b - f * a, inverse[2][2] = d * a - b * b;
    determinant = a * inverse[0][0] + ((2 * e * f - g * b) * b - d * (e * e));
  }
  if (determinant == 0 || !std::isfinite(determinant)) return RSG_COV_FACTOR_FAILED;
  for (int64_t j = 0; j < n; ++j)
    for (int64_t i = 0; i <= j; ++i) A[j * n + i] = static_cast<T>(inverse[j][i] / determinant);
  return 0;
}

template <class T>
static int32_t invert(int64_t n, T* A) {
  if (n <= 3) return invert_small(n, A);
  int64_t info = 0;
  LinearAlgebra<T>::potrf("U", &n, A, &n, &info);
  if (info != 0) return RSG_COV_FACTOR_FAILED;
  LinearAlgebra<T>::potri("U", &n, A, &n, &info);
  return info == 0 ? 0 : RSG_COV_INVERSE_FAILED;
}

}  // namespace ozr

int32_t __rsgdTestCovRank(int64_t n, double* A) { return ozr::test_rank(n, A); }
int32_t __rsgsTestCovRank(int64_t n, float* A) { return ozr::test_rank(n, A); }
int32_t __rsgdInvCov(int64_t n, double* A) { return ozr::invert(n, A); }
int32_t __rsgsInvCov(int64_t n, float* A) { return ozr::invert(n, A); }
