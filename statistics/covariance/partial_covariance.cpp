// Covariance and correlation of some variables Y without the influence of others, Z:
//   K = S_YY - S_YZ S_ZZ^(-1) S_ZY.
#include <cmath>

#include "frame/scratch.h"
#include "statistics/task/sample_task.h"
#include "statistics/task/symmetric.h"

namespace ozr {

/// The matrix that the task holds. A correlation matrix has the variances on its diagonal, or 1.
template <class T>
struct GivenCovariance {
  SymmetricMatrix<const T> matrix;
  bool correlations;

  // Takes i and j in any order: the smaller index goes first to matrix.get, so S(4, 1) reads the
  // element (1, 4).
  T operator()(int64_t i, int64_t j) const {
    const T value = i <= j ? matrix.get(i, j) : matrix.get(j, i);
    if (!correlations || i == j) return value;
    // The diagonal scales a correlation back to a covariance: 0.5 between variances 4 and 9 gives
    // 0.5 * 2 * 3 = 3. Where the diagonal holds 1, the value stays a correlation.
    return value * std::sqrt(matrix.get(i, i)) * std::sqrt(matrix.get(j, j));
  }
};

/// K of the variables y, of which there are ny, given nz variables z. All matrices stand by
/// columns.
template <class T>
static int32_t condition(const GivenCovariance<T>& S, const int64_t* y, int64_t ny,
                         const int64_t* z, int64_t nz, T* K) {
  const Scratch<T> memory((nz + ny) * nz);
  if (!memory) return RSG_SS_NO_MEMORY;
  T *const ZZ = memory.get(), *const ZY = ZZ + nz * nz;
  for (int64_t j = 0; j < ny; ++j) {
    // S_YY is filled in full, but syrk below updates only the upper triangle. Below the diagonal K
    // still holds S_YY, so callers must read it with i <= j.
    for (int64_t i = 0; i < ny; ++i) K[i + j * ny] = S(y[i], y[j]);
    for (int64_t i = 0; i < nz; ++i) ZY[i + j * nz] = S(z[i], y[j]);
  }
  // The lower triangle stays unset; the calls below are told "U" and do not read it.
  for (int64_t j = 0; j < nz; ++j)
    for (int64_t i = 0; i <= j; ++i) ZZ[i + j * nz] = S(z[i], z[j]);

  int64_t info = 0;
  // With S_ZZ = U^T U, the product to subtract is B^T B for B = U^(-T) S_ZY. The factorisation
  // fails when S_ZZ is not positive definite, as when one of Z repeats another.
  LinearAlgebra<T>::potrf("U", &nz, ZZ, &nz, &info);
  if (info != 0) return RSG_SS_PARTIAL_FACTOR_FAILED;
  LinearAlgebra<T>::trtri("U", "N", &nz, ZZ, &nz, &info);
  if (info != 0) return RSG_SS_PARTIAL_INVERSE_FAILED;
  const T one = 1, minus_one = -1;
  // ZZ holds U^(-1) by now, so this turns ZY into B in place, and syrk takes B^T B from K.
  LinearAlgebra<T>::trmm("L", "U", "T", "N", &nz, &ny, &one, ZZ, &nz, ZY, &nz);
  LinearAlgebra<T>::syrk("U", "T", &ny, &nz, &minus_one, ZY, &nz, &one, K, &ny);
  return RSG_SS_OK;
}

template <class T>
static int32_t partial_covariance(const rsgSSTask& task, rsgSSEstimateMask estimates,
                                  rsgSSMethod method, const ThreaderTable*) {
  // A covariance matrix goes before a correlation matrix when the task has both.
  const bool correlations = task.cov == nullptr;
  if (correlations && task.cor == nullptr) return RSG_SS_NO_COV;
  const rsgSSIntegers storage = correlations ? task.cor_storage : task.cov_storage;
  if (storage == nullptr) return RSG_SS_NO_COV_STORAGE;
  if (task.partial_indices == nullptr) return RSG_SS_NO_PARTIAL_INDICES;
  const bool wants_cov = (estimates & RSG_SS_PARTIAL_COV) != 0;
  const bool wants_cor = (estimates & RSG_SS_PARTIAL_COR) != 0;
  if (wants_cov && task.partial_cov == nullptr) return RSG_SS_NO_PARTIAL_COV;
  if (wants_cov && task.partial_cov_storage == nullptr) return RSG_SS_NO_PARTIAL_COV_STORAGE;
  if (wants_cor && task.partial_cor == nullptr) return RSG_SS_NO_PARTIAL_COR;
  if (wants_cor && task.partial_cor_storage == nullptr) return RSG_SS_NO_PARTIAL_COR_STORAGE;
  if ((method & RSG_SS_FAST) == 0) return RSG_SS_BAD_METHOD;

  int64_t p = 0;
  if (const int32_t status = read_count(task, task.variables, RSG_SS_BAD_PARTITION, p);
      status != RSG_SS_OK)
    return status;
  const Scratch<int64_t> members(2 * p);
  if (!members) return RSG_SS_NO_MEMORY;
  int64_t *const y = members.get(), *const z = y + p;
  int64_t ny = 0, nz = 0;
  // Indices 1, -1, 0, 1 give y = {0, 3} and z = {1}; variable 2 takes no part. Either list may
  // grow to p entries, hence the 2p.
  for (int64_t v = 0; v < p; ++v) {
    const int64_t index = integer_at(task, task.partial_indices, v);
    if (index == 1) y[ny++] = v;
    if (index == -1) z[nz++] = v;
  }
  if (ny == 0 || nz == 0) return RSG_SS_BAD_PARTITION;

  const Scratch<T> K(ny * ny);
  if (!K) return RSG_SS_NO_MEMORY;
  const GivenCovariance<T> given{
      {static_cast<const T*>(correlations ? task.cor : task.cov), p, integer_at(task, storage)},
      correlations};
  // The results are written only after this succeeds, so a failed factorisation leaves them
  // untouched.
  if (const int32_t status = condition(given, y, ny, z, nz, K.get()); status != RSG_SS_OK)
    return status;

  // The results have the order ny and count positions in y, not variables: with y = {0, 3},
  // variable 3 is row 1.
  const auto write = [&](rsgSSResult result, rsgSSIntegers word, auto value) {
    const SymmetricMatrix<T> matrix{static_cast<T*>(result), ny, integer_at(task, word)};
    for (int64_t j = 0; j < ny; ++j)
      for (int64_t i = 0; i <= j; ++i) matrix.set(i, j, value(i, j));
  };
  const auto cov = [&](int64_t i, int64_t j) { return K[i + j * ny]; };
  if (wants_cov) write(task.partial_cov, task.partial_cov_storage, cov);
  if (wants_cor)
    write(task.partial_cor, task.partial_cor_storage, [&](int64_t i, int64_t j) {
      // The diagonal keeps the variances that are left, in the same form that GivenCovariance
      // reads.
      return i == j ? cov(i, i) : static_cast<T>(cov(i, j) / geometric_mean(cov(i, i), cov(j, j)));
    });
  return RSG_SS_OK;
}

}  // namespace ozr

OZR_DEFINE_ESTIMATE(PartialCovariance, partial_covariance)
