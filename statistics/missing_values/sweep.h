// The sweep operator on matrices that describe a normal model.
//
// Such a matrix has order q = p + 1, stands in full and begins with the constant 1 as variable 0.
// It holds sums of products; divided by their number and swept at 0 it holds -1 at (0, 0), the
// means in row 0 and the covariances. Swept at more variables, it holds in their rows the
// coefficients of the others' regression on them, and among the others what covariance is left. The
// diagonal of a swept variable is negative.
#pragma once

#include "numeric/loops.h"

namespace ozr {

enum SweepDirection { sweep_out = -1, sweep_back = 1 };

/// With d = A_kk: A_ij -= A_ik A_kj / d, A_ik becomes A_ik / d, or -A_ik / d on the way back, and d
/// becomes -1/d.
inline void sweep(int64_t q, double* A, int64_t k, SweepDirection direction) {
  double* const row = A + k * q;
  const double d = row[k];
  for (int64_t i = 0; i < q; ++i)
    if (i != k) add_multiple(i + 1, -row[i] / d, row, A + i * q);
  for (int64_t j = 0; j < q; ++j) row[j] *= -direction / d;
  row[k] = -1 / d;
  for (int64_t i = k + 1; i < q; ++i) A[i * q + k] = row[i];
  for (int64_t i = 0; i < q; ++i)
    for (int64_t j = 0; j < i; ++j) A[j * q + i] = A[i * q + j];
}

/// Turns sums over n observations into means and covariances.
inline void sums_to_model(int64_t q, double* A, int64_t n) {
  for (int64_t i = 0; i < q * q; ++i) A[i] /= static_cast<double>(n);
  sweep(q, A, 0, sweep_out);
}

}  // namespace ozr
