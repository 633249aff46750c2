// Threads for the routines that take a ThreaderTable, made of the standard library of C++:
//
//   _rsgdSSBasic(task, RSG_SS_MEAN, RSG_SS_FAST, &ozr_threads::all);
//
// Programs with threads of their own put those behind the same five slots.
#ifndef OZR_THREADS_H
#define OZR_THREADS_H

#include <algorithm>
#include <future>
#include <mutex>
#include <thread>
#include <vector>

#include "ozr_types.h"

namespace ozr_threads {

inline int64_t count() { return std::max(std::thread::hardware_concurrency(), 1u); }

/// Runs work(t) for every thread t, and returns when all are done: the destructors of futures wait.
template <class Work>
void run(int64_t threads, const Work& work) {
  std::vector<std::future<void>> others;
  for (int64_t t = 1; t < threads; ++t) others.push_back(std::async(std::launch::async, work, t));
  work(0);
  for (std::future<void>& other : others) other.get();  // throws what a callback has thrown there
}

/// Runs body(t, t, threads, arguments) on every thread t.
inline void run_region(int64_t threads, void* arguments, ozrParallelBody* body) {
  run(threads, [=](int64_t t) { body(t, t, threads, arguments); });
}

/// Runs body(item, thread, threads, arguments) for every item: thread t takes the items t,
/// t + threads and so on. A number of threads of 0 leaves the choice to this function.
inline void run_items(int64_t items, int64_t threads, void* arguments, ozrParallelBody* body) {
  threads = std::min(threads < 1 ? count() : threads, std::max<int64_t>(items, 1));
  run(threads, [=](int64_t thread) {
    for (int64_t item = thread; item < items; item += threads)
      body(item, thread, threads, arguments);
  });
}

/// Called from within a loop: one call after the other.
inline void run_exclusively(int64_t item, int64_t thread, int64_t threads, void* arguments,
                            ozrParallelBody* body) {
  static std::mutex turn;
  const std::lock_guard<std::mutex> guard(turn);
  body(item, thread, threads, arguments);
}

constexpr ThreaderTable all = {run_items, run_items, run_region, run_exclusively, count};

}  // namespace ozr_threads

#endif
