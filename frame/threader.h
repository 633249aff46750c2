// How the statistics and data-fitting routines use the caller's ThreaderTable.
#pragma once

#include <cstdint>

#include "ozr_types.h"

namespace ozr {

/// The caller's table. What it lacks, or all where there is none, the calling thread does.
inline ThreaderTable completed(const ThreaderTable* given) {
  ThreaderTable table = given != nullptr ? *given : ThreaderTable{};
  const auto run_here = [](int64_t items, int64_t, void* arguments, ozrParallelBody* body) {
    for (int64_t item = 0; item < items; ++item) body(item, 0, 1, arguments);
  };
  if (!table.run_items) table.run_items = run_here;
  // One without the other is no use: only a loop's own run_exclusively keeps its bodies apart.
  if (!table.run_loop || !table.run_exclusively) {
    table.run_loop = run_here;
    table.run_exclusively = [](int64_t item, int64_t thread, int64_t count, void* arguments,
                               ozrParallelBody* body) { body(item, thread, count, arguments); };
  }
  if (!table.run_region)
    table.run_region = [](int64_t threads, void* arguments, ozrParallelBody* body) {
      for (int64_t thread = 0; thread < threads; ++thread) body(thread, thread, threads, arguments);
    };
  if (!table.thread_count) table.thread_count = []() -> int64_t { return 1; };
  return table;
}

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
