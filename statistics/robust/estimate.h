// What the robust and multivariate estimates share.
#pragma once

#include <cmath>

#include "statistics/task/task_view.h"

namespace ozr {

/// A count among parameters that are no integers: truncated, or `otherwise` when it is less than
/// `least` or no number.
inline int64_t count_parameter(double value, int64_t least, int64_t otherwise) {
  const double whole = std::trunc(value);
  if (!(whole >= static_cast<double>(least))) return otherwise;
  return whole < 0x1p62 ? static_cast<int64_t>(whole) : int64_t{1} << 62;
}

/// The storage word of the observations must be one of the two, not a set of bits.
inline int32_t check_x_storage(const rsgSSTask& task, int32_t missing) {
  if (task.x_storage == nullptr) return missing;
  const int64_t storage = integer_at(task, task.x_storage);
  return storage == RSG_SS_BY_VARIABLE || storage == RSG_SS_BY_OBSERVATION ? RSG_SS_OK
                                                                           : RSG_SS_BAD_STORAGE;
}

/// The storage word of a symmetric matrix, which must be one of the three.
inline int32_t read_matrix_storage(const rsgSSTask& task, rsgSSIntegers word, int64_t& storage) {
  if (word == nullptr) return RSG_SS_NO_COR_STORAGE;
  storage = integer_at(task, word);
  return storage >= RSG_SS_FULL && storage <= RSG_SS_PACKED_BY_ROWS ? RSG_SS_OK
                                                                    : RSG_SS_BAD_STORAGE;
}

/// The observations of a task: n of them, at least a p + b.
template <class T>
int32_t read_enough_observations(const rsgSSTask& task, int64_t a, int64_t b,
                                 int32_t missing_storage, Observations<T>& data, int64_t& n) {
  int64_t p = 0;
  int32_t status = read_count(task, task.variables, RSG_SS_NO_VARIABLES, p);
  if (status == RSG_SS_OK) status = read_count(task, task.observations, RSG_SS_NO_OBSERVATIONS, n);
  if (status == RSG_SS_OK && n < a * p + b) status = RSG_SS_NO_OBSERVATIONS;
  if (status == RSG_SS_OK) status = check_x_storage(task, missing_storage);
  return status == RSG_SS_OK ? read_observations(task, data, n) : status;
}

}  // namespace ozr
