// The library starts no threads: it hands its work to functions of the program. These serve every
// routine. Programs with threads of their own put those behind the same five slots.
#pragma once

#include <algorithm>
#include <mutex>
#include <thread>
#include <vector>

#include "ozr_types.h"

namespace threads {

inline int64_t count() { return std::max(std::thread::hardware_concurrency(), 1u); }

/// Runs body(t, t, threads, arguments) on every thread t.
inline void run_region(int64_t threads, void* arguments, ozrParallelBody* body) {
  std::vector<std::jthread> others;
  for (int64_t t = 1; t < threads; ++t) others.emplace_back(body, t, t, threads, arguments);
  body(0, 0, threads, arguments);
}

/// Runs body(item, thread, threads, arguments) for every item: thread t takes the items t,
/// t + threads and so on. A number of threads of 0 leaves the choice to this function.
inline void run_items(int64_t items, int64_t threads, void* arguments, ozrParallelBody* body) {
  threads = std::min(threads < 1 ? count() : threads, std::max<int64_t>(items, 1));
  std::vector<std::jthread> others;
  const auto take = [=](int64_t thread) {
    for (int64_t item = thread; item < items; item += threads)
      body(item, thread, threads, arguments);
  };
  for (int64_t t = 1; t < threads; ++t) others.emplace_back(take, t);
  take(0);
}

/// Called from within a loop: one call after the other.
inline void run_exclusively(int64_t item, int64_t thread, int64_t threads, void* arguments,
                            ozrParallelBody* body) {
  static std::mutex turn;
  const std::lock_guard guard(turn);
  body(item, thread, threads, arguments);
}

inline constexpr ThreaderTable all = {run_items, run_items, run_region, run_exclusively, count};

}  // namespace threads
