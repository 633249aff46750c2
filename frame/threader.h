// What the statistics and data-fitting routines share in using the caller's ThreaderTable.
#pragma once

#include <cstdint>

#include "ozr_types.h"

namespace ozr {

/// The number of threads that the caller offers, at least 1. Only the low 32 bits of the answer
/// count: callers may fill the slot with a routine that returns a 32-bit integer.
inline int64_t offered_threads(const ThreaderTable& threader) {
  const auto offered = static_cast<int32_t>(threader.thread_count());
  return offered < 1 ? 1 : offered;
}

}  // namespace ozr
