// How the statistics routines read a task.
#pragma once

#include <cstdint>

#include "ozr_statistics.h"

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

/// A count that must be there and at least 1; the status is `missing` otherwise.
inline int32_t read_count(const rsgSSTask& task, rsgSSIntegers address, int32_t missing,
                          int64_t& count) {
  if (address == nullptr || integer_at(task, address) < 1) return missing;
  count = integer_at(task, address);
  return RSG_SS_OK;
}

}  // namespace ozr
