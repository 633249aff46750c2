// Threading tables for tests: one that runs everything on the calling thread, one that runs the
// bodies on eight threads, and one that records what it is asked for.
#pragma once

#include <array>
#include <atomic>
#include <mutex>
#include <thread>
#include <vector>

#include "ozr_types.h"

namespace test {

// Ignores the number of threads asked for and tells the body that it is thread 0 of 1.
inline void run_items_here(int64_t items, int64_t, void* arguments, ozrParallelBody* body) {
  for (int64_t item = 0; item < items; ++item) body(item, 0, 1, arguments);
}

inline const ThreaderTable serial_threader = {
    run_items_here,
    run_items_here,
    [](int64_t threads, void* arguments, ozrParallelBody* body) {
      // Threads run one after another, so a body that waits for a later one would never return.
      for (int64_t thread = 0; thread < threads; ++thread) body(thread, thread, threads, arguments);
    },
    [](int64_t item, int64_t thread, int64_t count, void* arguments, ozrParallelBody* body) {
      body(item, thread, count, arguments);
    },
    []() -> int64_t { return 1; },
};

inline void run_items_on_threads(int64_t items, int64_t threads, void* arguments,
                                 ozrParallelBody* body) {
  // A number of 0 or less leaves the choice to the threader.
  if (threads <= 0) threads = 8;
  // Shared by all threads: each takes the next item when it is free, so every item runs once, but
  // in no fixed order or thread.
  std::atomic<int64_t> next{0};
  std::vector<std::thread> pool;
  for (int64_t thread = 0; thread < threads; ++thread) {
    pool.emplace_back([&, thread] {
      // Each thread ends on one number too many: 3 items and 8 threads leave `next` at 11.
      for (int64_t item = next++; item < items; item = next++)
        body(item, thread, threads, arguments);
    });
  }
  // Must come before returning, as the threads refer to local variables.
  for (auto& thread : pool) thread.join();
}

inline const ThreaderTable eight_threads = {
    run_items_on_threads,
    run_items_on_threads,
    [](int64_t threads, void* arguments, ozrParallelBody* body) {
      std::vector<std::thread> pool;
      for (int64_t thread = 0; thread < threads; ++thread)
        pool.emplace_back([=] { body(thread, thread, threads, arguments); });
      for (auto& thread : pool) thread.join();
    },
    [](int64_t item, int64_t thread, int64_t count, void* arguments, ozrParallelBody* body) {
      // Static, so one lock serves all calls and bodies never overlap.
      static std::mutex exclusive;
      const std::lock_guard<std::mutex> guard(exclusive);
      body(item, thread, count, arguments);
    },
    []() -> int64_t { return 8; },
};

/// What recording_threader answered and was asked. It runs items and threads backwards on this
/// thread.
struct ThreaderRecord {
  // `offered` is set by the test and the others are filled in; `items` and `threads` keep only the
  // latest launch.
  int64_t offered, questions, items, threads;
  std::vector<std::array<int64_t, 2>> launches = {};  // items and threads of each
};
inline ThreaderRecord threader_record;

// The null entries must not be reached by the code under test.
inline const ThreaderTable recording_threader = {
    [](int64_t items, int64_t threads, void* arguments, ozrParallelBody* body) {
      threader_record.items = items, threader_record.threads = threads;
      threader_record.launches.push_back({items, threads});
      // Needs a positive number of threads: 5 items on 2 threads run as 4, 3, 2, 1, 0 on threads
      // 0, 1, 0, 1, 0. Results that rely on ascending order show up here.
      for (int64_t item = items - 1; item >= 0; --item)
        body(item, item % threads, threads, arguments);
    },
    nullptr,
    [](int64_t threads, void* arguments, ozrParallelBody* body) {
      // Not added to `launches`, which lists launches by items only.
      threader_record.threads = threads;
      for (int64_t thread = threads - 1; thread >= 0; --thread)
        body(thread, thread, threads, arguments);
    },
    nullptr,
    []() -> int64_t {
      ++threader_record.questions;
      return threader_record.offered;
    }};

}  // namespace test
