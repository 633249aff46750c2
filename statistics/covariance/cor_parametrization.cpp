// Repairs correlation matrices that are not positive definite.
//
// With eigenvalues w and eigenvectors V of the matrix, those w below a floor are raised to it. The
// result is R = D^(-1/2) V W V^T D^(-1/2), where D is the diagonal of V W V^T: a correlation matrix
// again. It is the product of B = D^(-1/2) V W^(1/2) and its transpose.
#include <algorithm>
#include <cmath>

#include "frame/scratch.h"
#include "statistics/task/sample_task.h"
#include "statistics/task/symmetric.h"

namespace ozr {

template <class T>
constexpr T least_eigenvalue = 1e-14;
template <>
constexpr float least_eigenvalue<float> = 1e-6f;

/// Makes R, in its lower triangle by rows, from the eigenvalues w and the eigenvectors, which are
/// the rows of V and get lost.
template <class T>
static void rebuild(int64_t p, const T* w, T* V, T* work, T* R) {
  T* const inverse_root = work;
  for (int64_t i = 0; i < p; ++i) {
    T d = 0;
    for (int64_t k = 0; k < p; ++k) d += w[k] * V[k * p + i] * V[k * p + i];
    inverse_root[i] = 1 / std::sqrt(d);
  }
  for (int64_t k = 0; k < p; ++k) {
    const T root = std::sqrt(w[k]);
    for (int64_t i = 0; i < p; ++i) V[k * p + i] *= inverse_root[i] * root;
  }
  const T one = 1, zero = 0;
  LinearAlgebra<T>::syrk("U", "N", &p, &p, &one, V, &p, &zero, R, &p);
}

template <class T>
static int32_t repair_correlation(const rsgSSTask& task, rsgSSEstimateMask, rsgSSMethod method,
                                  const ThreaderTable*) {
  int64_t p = 0;
  SymmetricMatrix<const T> input{static_cast<const T*>(task.cor)};
  SymmetricMatrix<T> output{static_cast<T*>(task.parametrized_cor)};
  int32_t status = read_count(task, task.variables, RSG_SS_NO_VARIABLES, p);
  if (status == RSG_SS_OK && input.entries == nullptr) status = RSG_SS_NO_COR;
  if (status == RSG_SS_OK) status = read_matrix_storage(task, task.cor_storage, input.storage);
  if (status == RSG_SS_OK && output.entries == nullptr) status = RSG_SS_NO_PARAMETRIZED_COR;
  if (status == RSG_SS_OK)
    status = read_matrix_storage(task, task.parametrized_cor_storage, output.storage);
  if (status != RSG_SS_OK) return status;
  input.p = output.p = p;
  const bool in_place = input.entries == output.entries;
  if (in_place && output.is_full() && !input.is_full()) return RSG_SS_BAD_STORAGE;
  if ((method & RSG_SS_PARAMETRIZE_COR) == 0) return RSG_SS_BAD_METHOD;

  const int64_t work_size = 50 * p;
  const Scratch<T> memory(work_size + p + 2 * p * p);
  if (!memory) return RSG_SS_NO_MEMORY;
  T *const work = memory.get(), *const w = work + work_size, *const V = w + p, *const R = V + p * p;

  // Full matrices count below their diagonal. Only those packed by rows have a diagonal of their
  // own; it is 1 for the others.
  for (int64_t j = 0; j < p; ++j) {
    for (int64_t i = 0; i < j; ++i)
      R[j * p + i] = input.is_full() ? input.entries[j * p + i] : input.get(i, j);
    R[j * p + j] = input.storage == RSG_SS_PACKED_BY_ROWS ? input.get(j, j) : 1;
  }
  std::copy_n(R, p * p, V);
  int64_t info = 0;
  LinearAlgebra<T>::syev("V", "U", &p, V, &p, w, work, &work_size, &info);
  if (info != 0) return RSG_SS_COR_EIGENVALUES_FAILED;
  int64_t raised = 0;
  while (raised < p && w[raised] < least_eigenvalue<T>) w[raised++] = least_eigenvalue<T>;
  if (raised == p) return RSG_SS_NO_EIGENVALUES;
  if (raised > 0)
    rebuild(p, w, V, work, R);
  else if (in_place && input.storage == output.storage)
    return RSG_SS_OK;

  for (int64_t j = 0; j < p; ++j) {
    for (int64_t i = 0; i < j; ++i) output.set(i, j, R[j * p + i]);
    output.set(j, j, 1);
  }
  return RSG_SS_OK;
}

}  // namespace ozr

OZR_DEFINE_ESTIMATE(CorParametrization, repair_correlation)
