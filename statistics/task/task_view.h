// What the statistics routines share: how they read a task, and how they are exported.
#pragma once

#include <cstdint>

#include "ozr_statistics.h"
#include "statistics/kernels/moment_kernels.h"

namespace ozr {

/// Element i of an array of the caller's integers.
inline int64_t integer_at(const rsgSSTask& task, rsgSSIntegers array, int64_t i = 0) {
  if (task.wide_integers != 0) return static_cast<const int64_t*>(array)[i];
  return static_cast<const int32_t*>(array)[i];
}

/// Element i of an array of flags, whose low 32 bits count.
inline bool flag_at(const rsgSSTask& task, rsgSSIntegers array, int64_t i) {
  return static_cast<int32_t>(integer_at(task, array, i)) != 0;
}

inline bool is_included(const rsgSSTask& task, int64_t variable) {
  return task.include == nullptr || flag_at(task, task.include, variable);
}

/// A count that must be there and at least 1, or the status is `missing`.
inline int32_t read_count(const rsgSSTask& task, rsgSSIntegers address, int32_t missing,
                          int64_t& count) {
  if (address == nullptr || integer_at(task, address) < 1) return missing;
  count = integer_at(task, address);
  return RSG_SS_OK;
}

/// Whether the values of one variable stand together, by the storage word of a matrix of
/// observations. The status is an error when the word is missing or unknown.
inline int32_t read_storage(const rsgSSTask& task, rsgSSIntegers word, bool& by_variable) {
  if (word == nullptr) return RSG_SS_NO_X_STORAGE;
  const int64_t storage = integer_at(task, word);
  by_variable = (storage & RSG_SS_BY_VARIABLE) != 0;
  return by_variable || (storage & RSG_SS_BY_OBSERVATION) != 0 ? RSG_SS_OK : RSG_SS_BAD_STORAGE;
}

template <class T>
Observations<T> observations_of(const rsgSSTask& task, bool by_variable, int64_t p, int64_t n) {
  return {static_cast<const T*>(task.x), by_variable ? n : 1, by_variable ? 1 : p, p,
          static_cast<const T*>(task.weights)};
}

/// The observations of a task, n of them.
template <class T>
int32_t read_observations(const rsgSSTask& task, Observations<T>& data, int64_t& n) {
  int64_t p = 0;
  bool by_variable = true;
  int32_t status = read_count(task, task.variables, RSG_SS_NO_VARIABLES, p);
  if (status == RSG_SS_OK) status = read_count(task, task.observations, RSG_SS_NO_OBSERVATIONS, n);
  if (status == RSG_SS_OK && task.x == nullptr) status = RSG_SS_NO_X;
  if (status == RSG_SS_OK) status = read_storage(task, task.x_storage, by_variable);
  data = observations_of<T>(task, by_variable, p, n);
  return status;
}

}  // namespace ozr

/// Defines an exported estimate in both precisions; ESTIMATE is a template over the precision.
#define OZR_DEFINE_ESTIMATE(NAME, ESTIMATE)                                               \
  int32_t _rsgdSS##NAME(rsgSSTask* task, rsgSSEstimateMask estimates, rsgSSMethod method, \
                        const ThreaderTable* threader) {                                  \
    return task == nullptr ? RSG_SS_NO_TASK                                               \
                           : ozr::ESTIMATE<double>(*task, estimates, method, threader);   \
  }                                                                                       \
  int32_t _rsgsSS##NAME(rsgSSTask* task, rsgSSEstimateMask estimates, rsgSSMethod method, \
                        const ThreaderTable* threader) {                                  \
    return task == nullptr ? RSG_SS_NO_TASK                                               \
                           : ozr::ESTIMATE<float>(*task, estimates, method, threader);    \
  }
