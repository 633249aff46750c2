// Tridiagonal systems of equations, factored once and solved for many right-hand sides.
#pragma once

#include <cstdint>

#include "frame/bindings.h"

namespace ozr {

/// Row i reads lower[i - 1] x[i - 1] + diagonal[i] x[i] + upper[i] x[i + 1] = b[i].
template <class T>
struct TridiagonalSystem {
  int64_t rows;
  T *lower, *diagonal, *upper;

  /// Lays the system into a block of size(rows) elements.
  TridiagonalSystem(int64_t rows, T* block)
      : rows(rows), lower(block), diagonal(lower + rows - 1), upper(diagonal + rows) {}
  static int64_t size(int64_t rows) { return 3 * rows - 2; }

  /// Replaces the matrix by its factors; no rows are exchanged. False where a pivot is zero, and
  /// for more rows than the routine counts.
  bool factor() const {
    if (rows > INT32_MAX) return false;
    const auto n = static_cast<int32_t>(rows);
    int32_t info = 0;
    LinearAlgebra<T>::tridiagonal_factor(&n, lower, diagonal, upper, &info);
    return info == 0;
  }
  /// Solves in one go, for a single b; what is left of the matrix has no meaning.
  bool factor_and_solve(T* b) const {
    if (rows > INT32_MAX) return false;
    const auto n = static_cast<int32_t>(rows);
    const int32_t one = 1;
    int32_t info = 0;
    LinearAlgebra<T>::tridiagonal_factor_solve(&n, &one, lower, diagonal, upper, b, &n, &info);
    return info == 0;
  }
  /// Replaces b by the solution. The factors are only read: threads may share them.
  bool solve(T* b) const {
    const auto n = static_cast<int32_t>(rows);
    const int32_t one = 1;
    int32_t info = 0;
    LinearAlgebra<T>::tridiagonal_solve("N", &n, &one, lower, diagonal, upper, b, &n, &info, 1);
    return info == 0;
  }
};

}  // namespace ozr
