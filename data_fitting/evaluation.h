// What interpolation and integration share: the kind of a task's spline, the search of cells, the
// parts that the caller computes, and the way blocks of work go to threads.
#pragma once

#include <algorithm>
#include <array>
#include <atomic>

#include "data_fitting/search/cell_search.h"
#include "data_fitting/spline_task.h"
#include "frame/threader.h"

namespace ozr {

enum class DFSplineKind {
  linear,
  quadratic,
  cubic,
  quadratic_with_knots,  // its pieces meet at knots between the breakpoints
  polynomial,            // of any order
  steps_from_left,       // continuous from the left
  steps_from_right,
  look_up,  // defined at the breakpoints only
  outside,  // everything comes from the caller
  none
};

inline DFSplineKind spline_kind(const DFTask1D& task) {
  const int64_t order = task.s_order, type = task.s_type;
  if (order == 2) return DFSplineKind::linear;
  if (order == 3 && type == 0) return DFSplineKind::quadratic;
  if (order == 3 && type == 1) return DFSplineKind::quadratic_with_knots;
  if (order == 4 && type >= 0 && type <= 5 && type != 1) return DFSplineKind::cubic;
  if (order > 4) return DFSplineKind::polynomial;
  if (order != 0) return DFSplineKind::none;
  if (type == DF_STEPS_FROM_LEFT) return DFSplineKind::steps_from_left;
  if (type == DF_STEPS_FROM_RIGHT) return DFSplineKind::steps_from_right;
  return type == DF_LOOK_UP ? DFSplineKind::look_up : DFSplineKind::outside;
}

inline bool uses_values(DFSplineKind kind) {
  return kind == DFSplineKind::steps_from_left || kind == DFSplineKind::steps_from_right ||
         kind == DFSplineKind::look_up;
}

/// Whether a polynomial belongs to every cell.
inline bool has_polynomials(DFSplineKind kind) {
  return !uses_values(kind) && kind != DFSplineKind::quadratic_with_knots;
}

/// Whether a polynomial of two to four terms belongs to every cell.
inline bool has_short_polynomials(DFSplineKind kind) {
  return kind == DFSplineKind::linear || kind == DFSplineKind::quadratic ||
         kind == DFSplineKind::cubic;
}

/// The cells of a uniform partition must agree with the breakpoints that its step gives.
template <class T>
std::optional<CellSearch<T>> evaluation_search(const TaskView<T>& task, int64_t sitehint,
                                               const T* data_hint, DFSearchCallback* callback,
                                               void* callback_params) {
  auto search = choose_search(task.record, sitehint, data_hint, callback, callback_params);
  if (search && task.uniform) search->parameter = 1 / task.step;
  return search;
}

/// The caller's own splines, null where the task's spline serves: left of the partition, inside,
/// and right of it.
template <class Callback>
struct CallersSplines {
  struct Part {
    Callback* callback;
    void* params;
  };
  enum Side { left, inside, right };
  std::array<Part, 3> part;

  const Part& operator[](int side) const { return part[side]; }
  bool any() const { return part[0].callback || part[1].callback || part[2].callback; }
  bool all() const { return part[0].callback && part[1].callback && part[2].callback; }
};

/// Runs work(first, end, thread) for n elements: five blocks at a time, if that makes enough items,
/// then block by block, and what is left on this thread. The status is the last one, or a negative
/// one that any work has answered.
template <class Work>
int32_t share_blocks(const ThreaderTable& threader, int64_t threads, int64_t n, int64_t block,
                     int64_t enough_items, const Work& work) {
  std::atomic<int32_t> failure = DF_OK;
  int64_t done = 0;
  const auto launch = [&](int64_t length) {
    const int64_t items = (n - done) / length;
    threads = std::min(threads, items);
    each_item(threader, items, threads, [&](int64_t item, int64_t thread) {
      const int64_t first = done + item * length;
      const int32_t status = work(first, first + length, thread);
      if (status < 0) failure.store(status, std::memory_order_relaxed);
    });
    done += items * length;
  };
  if (n / (5 * block) >= enough_items) launch(5 * block);
  if (failure < 0 || done == n) return failure;
  launch(block);
  return failure < 0 ? failure.load() : work(done, n, 0);
}

}  // namespace ozr
