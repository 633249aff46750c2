// How the statistics and data-fitting routines use the caller's ThreaderTable.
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

/// Runs body(item, thread) for every item.
template <class Body>
void each_item(const ThreaderTable& threader, int64_t items, int64_t threads, Body body) {
  threader.run_items(items, threads, &body,
                     [](int64_t item, int64_t thread, int64_t, void* shared) {
                       (*static_cast<const Body*>(shared))(item, thread);
                     });
}

/// Runs body(thread) once on every thread.
template <class Body>
void each_thread(const ThreaderTable& threader, int64_t threads, Body body) {
  threader.run_region(threads, &body, [](int64_t, int64_t thread, int64_t, void* shared) {
    (*static_cast<const Body*>(shared))(thread);
  });
}

}  // namespace ozr
