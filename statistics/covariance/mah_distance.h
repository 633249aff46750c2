// Mahalanobis distances of observations from a mean: d^2 = (x - m)^T A (x - m).
#pragma once

#include <algorithm>

#include "frame/scratch.h"
#include "frame/threader.h"
#include "statistics/task/observations.h"

namespace ozr {

template <class T>
struct Centre {
  const T* mean;
  const T* inverse_cov;  // A, of which the lower triangle by rows counts
};

/// The distances of `count` observations from `first` on. Work needs 2p elements for each.
template <class T>
void block_distances(const Observations<T>& data, const Centre<T>& centre, int64_t first,
                     int64_t count, T* work, T* distances);

/// So many observations at a time that their work stays in the cache.
inline int64_t rows_per_block(int64_t p) { return std::max<int64_t>(16, 16384 / p); }

/// Distances of all observations, on several threads where that is worth it.
template <class T>
class DistancePass {
 public:
  /// False when there is no memory.
  bool prepare(const Observations<T>& data, int64_t n, const ThreaderTable& threader) {
    data_ = data, n_ = n;
    threads_ = n * data.variables < 10000 ? 1 : offered_threads(threader);
    rows_ = rows_per_block(data.variables);
    return work_.allocate(threads_ * work_size());
  }
  int64_t threads() const { return threads_; }

  /// Calls take(thread, first, count, distances) for blocks that cover all observations.
  template <class Take>
  void run(const ThreaderTable& threader, const Centre<T>& centre, Take take) const {
    each_thread(threader, threads_, [&](int64_t thread) {
      T* const distances = work_.get() + thread * work_size();
      const int64_t end = n_ * (thread + 1) / threads_;
      for (int64_t first = n_ * thread / threads_, count; first < end; first += count) {
        count = std::min(rows_, end - first);
        block_distances(data_, centre, first, count, distances + rows_, distances);
        take(thread, first, count, distances);
      }
    });
  }

  /// Writes all distances down.
  void write(const ThreaderTable& threader, const Centre<T>& centre, T* distances) const {
    run(threader, centre, [=](int64_t, int64_t first, int64_t count, const T* block) {
      std::copy_n(block, count, distances + first);
    });
  }

 private:
  int64_t work_size() const { return rows_ * (2 * data_.variables + 1); }

  Observations<T> data_;
  int64_t n_, threads_, rows_;
  Scratch<T> work_;
};

}  // namespace ozr
