// Vectors of Gaussian numbers with a given covariance matrix L L': x = mean + L z.
#include <algorithm>
#include <cmath>

#include "frame/bindings.h"
#include "random/distributions/gaussian.h"

namespace ozr {
namespace {

// One vector x = mean + L x, in the order and with the roundings of the library, which takes up to
// ten times as long to begin. From the last element on, each needs only those that still wait.

template <class Real>
void correlate_by_rows(int64_t d, const Real* rows, const Real* mean, Real* x) {
  for (int64_t j = d - 1; j >= 0; --j) {
    const Real* row = rows + j * d;
    Real sum = 0;
    for (int64_t k = 0; k <= j; ++k)
      sum = std::is_same_v<Real, float> ? std::fma(row[k], x[k], sum) : row[k] * x[k] + sum;
    x[j] = sum + mean[j];
  }
}

template <class Real>
void correlate_packed(int64_t d, const Real* columns, const Real* mean, Real* x) {
  for (int64_t j = d - 1; j >= 0; --j) {
    const Real* entry = columns + j * (2 * d - j + 1) / 2;  // on the diagonal
    Real sum = *entry * x[j];
    for (int64_t k = j - 1; k >= 0; --k) {
      entry -= d - k - 1;
      sum += *entry * x[k];
    }
    x[j] = sum + mean[j];
  }
}

template <class Real>
void correlate(int64_t n, Real* r, int64_t d, int32_t storage, const Real* mean, const Real* t) {
  constexpr Real one = 1;
  const bool is_short = n == 1 && d <= 10;
  if (storage == RSG_FACTOR_BY_ROWS && is_short) return correlate_by_rows(d, t, mean, r);
  if (storage == RSG_FACTOR_PACKED && is_short) return correlate_packed(d, t, mean, r);
  if (storage == RSG_FACTOR_BY_ROWS) {
    // The rows of L are the columns of an upper triangle. Small ones go to the processor's library,
    // which is spared the threading layer.
    const auto multiply = d > 10 ? LinearAlgebra<Real>::trmm : LinearAlgebra<Real>::small_trmm;
    multiply("L", "U", "T", "N", &d, &n, &one, t, &d, r, &d);
  } else if (storage == RSG_FACTOR_PACKED) {
    LinearAlgebra<Real>::packed_trmm("L", "L", "N", "N", &d, &n, &one, t, r, &d);
  } else if (storage != RSG_FACTOR_DIAGONAL) {
    return;
  }
  for (int64_t i = 0; i < n; ++i, r += d)
    for (int64_t j = 0; j < d; ++j)
      r[j] = (storage == RSG_FACTOR_DIAGONAL ? r[j] * t[j] : r[j]) + mean[j];
}

template <class Real>
int32_t gaussian_vectors(int32_t method, rsgStreamState* stream, int32_t n, Real* r, int32_t d,
                         int32_t storage, const Real* mean, const Real* t) {
  if (d == 1) return draw_gaussian(method, stream, n, r, mean[0], t[0]);
  // As many vectors at a time as one call of the Gaussian generator can count.
  const int32_t most = INT32_MAX / std::max(d, 1);
  int32_t status;
  do {
    const int32_t count = std::clamp(n, 0, most);
    status = draw_gaussian(method, stream, count * d, r, 0, 1);
    if (status < 0) return status;
    if (count > 0 && d > 0) correlate(count, r, d, storage, mean, t);
    n -= count;
    r += int64_t{count} * d;
  } while (n > 0);
  return status;
}

}  // namespace
}  // namespace ozr

int32_t _rsgdRngGaussianMV(int32_t method, rsgStreamState* stream, int32_t n, double* r, int32_t d,
                           int32_t storage, const double* mean, const double* t) {
  return ozr::gaussian_vectors(method, stream, n, r, d, storage, mean, t);
}
int32_t _rsgsRngGaussianMV(int32_t method, rsgStreamState* stream, int32_t n, float* r, int32_t d,
                           int32_t storage, const float* mean, const float* t) {
  return ozr::gaussian_vectors(method, stream, n, r, d, storage, mean, t);
}
