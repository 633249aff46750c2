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

// When the smallest eigenvalue is not above 0, adds a small amount to the whole diagonal, which
// raises every eigenvalue by as much. Otherwise the upper triangle comes back as it was.
template <class T>
static int32_t test_rank(int64_t n, T* A) {
  if (n < 1) return 0;
  if (n == 1) {
    // The negated test turns down a NaN too.
    if (!(A[0] >= -least_variance<T>)) return RSG_COV_NOT_POSITIVE;
    if (A[0] <= 0) A[0] = least_variance<T>;
    return 0;
  }
  const Scratch<T> memory(5 * n);
  if (!memory) return RSG_COV_NO_MEMORY;
  T *const eigenvalues = memory.get(), *const diagonal = eigenvalues + n;
  const int64_t work_size = 3 * n;
  int64_t info = 0;
  // syev overwrites the lower triangle together with the diagonal, so the diagonal is set aside;
  // the elements above it survive.
  for (int64_t i = 0; i < n; ++i) diagonal[i] = A[i * (n + 1)];
  LinearAlgebra<T>::syev("N", "L", &n, A, &n, eigenvalues, diagonal + n, &work_size, &info);
  T shift = 0;
  int32_t status = info == 0 ? 0 : RSG_COV_EIGENVALUES_FAILED;
  if (status == 0 && !(eigenvalues[0] > 0)) {
    T* const end = eigenvalues + n;
    // The eigenvalues ascend, so this is the smallest one that counts as positive. With 0, 0 and 2
    // the shift is 0.02, and they become 0.02, 0.02 and 2.02.
    T* const first = std::find_if(eigenvalues + 1, end, [](T w) { return w >= least_variance<T>; });
    if (first == end) status = RSG_COV_NOT_POSITIVE;
    if (first != end) shift = *first * static_cast<T>(0.01);
  }
  // After a failure the shift is 0, and this just puts the diagonal back.
  for (int64_t i = 0; i < n; ++i) A[i * (n + 1)] = diagonal[i] + shift;
  return status;
}

/// Up to n = 3: cofactors over the determinant. Powers of two bring the variances near 1 first,
/// since products of three may leave the range of doubles.
template <class T>
static int32_t invert_small(int64_t n, T* A) {
  double scale[3], m[3][3], inverse[3][3], determinant;  // [j][i], i <= j
  for (int64_t j = 0; j < n; ++j) {
    int exponent;
    std::frexp(A[j * n + j], &exponent);
    // For 12 = 0.75 * 2^4 the scale is 2^-2, which leaves 12 / 16 = 0.75. Halves of odd exponents
    // are cut towards 0, so positive variances land in [0.25, 2).
    scale[j] = std::ldexp(1.0, -exponent / 2);
    for (int64_t i = 0; i <= j; ++i) m[j][i] = A[j * n + i] * scale[i] * scale[j];
  }
  if (n == 1) {
    determinant = m[0][0];
    inverse[0][0] = 1;
  } else if (n == 2) {
    const double a = m[0][0], b = m[1][0], d = m[1][1];
    determinant = a * d - b * b;
    // 0 - b gives +0 for a zero covariance, where -b would give -0.
    inverse[0][0] = d, inverse[1][0] = 0 - b, inverse[1][1] = a;
  } else {
    const double a = m[0][0], b = m[1][0], d = m[1][1], e = m[2][0], f = m[2][1], g = m[2][2];
    inverse[0][0] = d * g - f * f;
    inverse[1][0] = f * e - g * b, inverse[1][1] = g * a - e * e;
    inverse[2][0] = f * b - d * e, inverse[2][1] = e * b - f * a, inverse[2][2] = d * a - b * b;
    determinant = a * inverse[0][0] + ((2 * e * f - g * b) * b - d * (e * e));
  }
  // Nothing has been written to A yet, so a failure leaves it intact.
  if (determinant == 0 || !std::isfinite(determinant)) return RSG_COV_FACTOR_FAILED;
  // With S the scales, the inverse of A is S (S A S)^-1 S: they are multiplied in again, not
  // divided out. For 12 that is 1 / 0.75 / 16 = 1/12.
  for (int64_t j = 0; j < n; ++j)
    for (int64_t i = 0; i <= j; ++i)
      A[j * n + i] = static_cast<T>(inverse[j][i] / determinant * scale[i] * scale[j]);
  return 0;
}

// From n = 4 on, potrf puts the Cholesky factor in the upper triangle and potri turns it into the
// inverse there. The elements below the diagonal keep their input. After a failure the upper
// triangle no longer holds the input.
template <class T>
static int32_t invert(int64_t n, T* A) {
  if (n < 1) return 0;
  if (n <= 3) return invert_small(n, A);
  int64_t info = 0;
  LinearAlgebra<T>::potrf("U", &n, A, &n, &info);
  if (info != 0) return RSG_COV_FACTOR_FAILED;
  // NaNs are not reported, but every one reaches the diagonal of the factor.
  for (int64_t i = 0; i < n; ++i)
    if (std::isnan(A[i * (n + 1)])) return RSG_COV_FACTOR_FAILED;
  LinearAlgebra<T>::potri("U", &n, A, &n, &info);
  return info == 0 ? 0 : RSG_COV_INVERSE_FAILED;
}

}  // namespace ozr

int32_t __rsgdTestCovRank(int64_t n, double* A) { return ozr::test_rank(n, A); }
int32_t __rsgsTestCovRank(int64_t n, float* A) { return ozr::test_rank(n, A); }
int32_t __rsgdInvCov(int64_t n, double* A) { return ozr::invert(n, A); }
int32_t __rsgsInvCov(int64_t n, float* A) { return ozr::invert(n, A); }
