// How the statistics routines read a task, and how they are exported.
#pragma once

#include <cmath>
#include <cstdint>

#include "frame/scratch.h"
#include "frame/threader.h"
#include "ozr_statistics.h"
#include "statistics/task/observations.h"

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

/// The variables that a task includes.
class IncludedVariables {
 public:
  /// False when there is no memory.
  bool read(const rsgSSTask& task, int64_t p) {
    count_ = p;
    return task.include == nullptr || choose(task, p);
  }
  int64_t count() const { return count_; }
  /// The places among all variables; null where all are included.
  const int64_t* places() const { return places_; }
  int64_t operator[](int64_t k) const { return places_ == nullptr ? k : places_[k]; }

 private:
  bool choose(const rsgSSTask& task, int64_t p) {
    int64_t* const places = room_.take(p);
    if (places == nullptr) return false;
    count_ = 0;
    for (int64_t v = 0; v < p; ++v)
      if (is_included(task, v)) places[count_++] = v;
    places_ = count_ == p ? nullptr : places;
    return true;
  }

  int64_t count_ = 0;
  const int64_t* places_ = nullptr;
  NearScratch<int64_t, 64> room_;
};

/// A count of the caller, or 0 where there is none.
inline int64_t count_at(const rsgSSTask& task, rsgSSIntegers address) {
  return address == nullptr ? 0 : integer_at(task, address);
}

/// A count that must be there and at least 1, or the status is `missing`.
inline int32_t read_count(const rsgSSTask& task, rsgSSIntegers address, int32_t missing,
                          int64_t& count) {
  count = count_at(task, address);
  return count < 1 ? missing : RSG_SS_OK;
}

/// A count among parameters that are no integers: truncated, or `otherwise` when it is less than
/// `least`, no number or more than can be counted.
inline int64_t count_parameter(double value, int64_t least, int64_t otherwise) {
  const double whole = std::trunc(value);
  return whole >= static_cast<double>(least) && whole < 0x1p62 ? static_cast<int64_t>(whole)
                                                               : otherwise;
}

/// Whether the values of one variable stand together, by the storage word of a matrix of
/// observations. The status is an error when the word is missing or unknown.
inline int32_t read_storage(const rsgSSTask& task, rsgSSIntegers word, bool& by_variable) {
  if (word == nullptr) return RSG_SS_NO_X_STORAGE;
  const int64_t storage = integer_at(task, word);
  by_variable = (storage & RSG_SS_BY_VARIABLE) != 0;
  return by_variable || (storage & RSG_SS_BY_OBSERVATION) != 0 ? RSG_SS_OK : RSG_SS_BAD_STORAGE;
}

/// For routines where the storage word of the observations must be one of the two, not a set of
/// bits.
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

/// The observations of a task, n of them.
template <class T>
int32_t read_observations(const rsgSSTask& task, Observations<T>& data, int64_t& n) {
  int64_t p = 0;
  bool by_variable = true;
  int32_t status = read_count(task, task.variables, RSG_SS_NO_VARIABLES, p);
  if (status == RSG_SS_OK) status = read_count(task, task.observations, RSG_SS_NO_OBSERVATIONS, n);
  if (status == RSG_SS_OK && task.x == nullptr) status = RSG_SS_NO_X;
  if (status == RSG_SS_OK) status = read_storage(task, task.x_storage, by_variable);
  data = {static_cast<const T*>(task.x), by_variable ? n : 1, by_variable ? 1 : p, p,
          static_cast<const T*>(task.weights)};
  return status;
}

/// The same, where every storage word but RSG_SS_BY_VARIABLE stands for storage by observation.
template <class T>
int32_t read_observations_in_any_storage(const rsgSSTask& task, Observations<T>& data, int64_t& n) {
  const int32_t status = read_observations(task, data, n);
  if (status != RSG_SS_OK && status != RSG_SS_BAD_STORAGE) return status;
  if (integer_at(task, task.x_storage) != RSG_SS_BY_VARIABLE)
    data.variable_stride = 1, data.observation_stride = data.variables;
  return RSG_SS_OK;
}

/// The same, where there must be at least so many observations and one of the two storage words.
template <class T>
int32_t read_enough_observations(const rsgSSTask& task, int64_t least, int32_t missing_storage,
                                 Observations<T>& data, int64_t& n) {
  int64_t p = 0;
  int32_t status = read_count(task, task.variables, RSG_SS_NO_VARIABLES, p);
  if (status == RSG_SS_OK) status = read_count(task, task.observations, RSG_SS_NO_OBSERVATIONS, n);
  if (status == RSG_SS_OK && n < least) status = RSG_SS_NO_OBSERVATIONS;
  if (status == RSG_SS_OK) status = check_x_storage(task, missing_storage);
  return status == RSG_SS_OK ? read_observations(task, data, n) : status;
}

}  // namespace ozr

/// Defines an exported estimate in both precisions; ESTIMATE is a template over the precision.
#define OZR_DEFINE_ESTIMATE(NAME, ESTIMATE)                                               \
  int32_t _rsgdSS##NAME(rsgSSTask* task, rsgSSEstimateMask estimates, rsgSSMethod method, \
                        const ThreaderTable* threader) {                                  \
    const ThreaderTable table = ozr::completed(threader);                                 \
    return task == nullptr ? RSG_SS_NO_TASK                                               \
                           : ozr::ESTIMATE<double>(*task, estimates, method, &table);     \
  }                                                                                       \
  int32_t _rsgsSS##NAME(rsgSSTask* task, rsgSSEstimateMask estimates, rsgSSMethod method, \
                        const ThreaderTable* threader) {                                  \
    const ThreaderTable table = ozr::completed(threader);                                 \
    return task == nullptr ? RSG_SS_NO_TASK                                               \
                           : ozr::ESTIMATE<float>(*task, estimates, method, &table);      \
  }
