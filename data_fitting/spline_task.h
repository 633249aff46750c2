// How construction, integration and interpolation see a task: its functions, whatever the layout of
// their values, its cells, and the knots of quadratic splines.
#pragma once

#include <algorithm>
#include <utility>

#include "numeric/packs.h"
#include "ozr_data_fitting.h"

namespace ozr {

/// The values of one function, breakpoint by breakpoint.
template <class T>
struct FunctionValues {
  const T* first;
  int64_t stride;
  T operator[](int64_t i) const { return first[i * stride]; }
};

template <class T>
struct TaskView {
  const DFTask1D& record;
  int64_t nx;
  int64_t functions;  // at least 1
  const T* x;         // the two ends only, when uniform
  bool uniform;
  T step;  // the width of the cells, when uniform
  const T* ic;
  const T* bc;

  explicit TaskView(const DFTask1D& task)
      : record(task),
        nx(task.nx),
        functions(std::max<int64_t>(task.ny, 1)),
        x(static_cast<const T*>(task.x)),
        uniform((task.xhint & DF_UNIFORM) != 0),
        step(uniform ? (x[1] - x[0]) / static_cast<T>(nx - 1) : 0),
        ic(static_cast<const T*>(task.ic)),
        bc(static_cast<const T*>(task.bc)) {}

  T breakpoint(int64_t i) const { return uniform ? static_cast<T>(i) * step + x[0] : x[i]; }
  T last_breakpoint() const { return x[uniform ? 1 : nx - 1]; }

  FunctionValues<T> values(int64_t f) const {
    if (record.yhint == DF_INTERLEAVED) return {static_cast<const T*>(record.y[0]) + f, functions};
    return {static_cast<const T*>(record.y[f]), 1};
  }
  T* coefficients(int64_t f) const { return static_cast<T*>(record.scoeff[f]); }
};

/// The cells between listed breakpoints; cell i runs from breakpoint i to i + 1. Equations between
/// neighbouring cells take their widths as weights. A pack V holds those of the cells from i on.
template <class T>
struct ListedCells {
  static constexpr bool uniform = false;
  const T* x;

  T breakpoint(int64_t i) const { return x[i]; }
  /// How far v lies right of breakpoint i.
  T offset(T v, int64_t i) const { return v - x[i]; }
  T width(int64_t i) const { return x[i + 1] - x[i]; }
  template <class V = T>
  V weight(int64_t i) const {
    return load<V>(x + i + 1) - load<V>(x + i);
  }
  /// Of the two cells that meet at breakpoint i, taken from the breakpoints: exact where the sum of
  /// the widths is not.
  template <class V = T>
  V weight_at(int64_t i) const {
    return load<V>(x + i + 1) - load<V>(x + i - 1);
  }
  template <class V = T>
  V inverse(int64_t i) const {
    return 1 / weight<V>(i);
  }
};

/// Cells of one width. Their equations are divided by it, so that all weights are 1.
template <class T>
struct UniformCells {
  static constexpr bool uniform = true;
  T first, step, inverse_step, inverse_step_square;

  UniformCells(T first, T step)
      : first(first), step(step), inverse_step(1 / step), inverse_step_square(1 / (step * step)) {}

  T breakpoint(int64_t i) const { return static_cast<T>(i) * step + first; }
  T offset(T v, int64_t i) const { return v - first - static_cast<T>(i) * step; }
  T width(int64_t) const { return step; }
  template <class V = T>
  V weight(int64_t) const {
    return all_lanes<V>(1);
  }
  template <class V = T>
  V weight_at(int64_t) const {
    return all_lanes<V>(2);
  }
  template <class V = T>
  V inverse(int64_t) const {
    return all_lanes<V>(inverse_step);
  }
};

/// Calls use(cells) with the cells of the task's partition, and returns its answer.
template <class T, class Use>
auto with_cells(const TaskView<T>& task, const Use& use) {
  return task.uniform ? use(UniformCells<T>(task.x[0], task.step)) : use(ListedCells<T>{task.x});
}

inline bool is_layout(int64_t hint) {
  return hint == DF_DEFAULT_LAYOUT || hint == DF_BY_FUNCTION || hint == DF_INTERLEAVED ||
         hint == DF_SEPARATE_ARRAYS;
}

/// The editors leave gaps: arrays that were never given, that are given one at a time, or that were
/// given for fewer functions.
template <class Address>
bool has_gaps(Address* addresses, int64_t slots, int64_t needed) {
  if (addresses == nullptr || slots < needed) return true;
  while (needed > 0 && addresses[needed - 1] != nullptr) --needed;
  return needed > 0;
}
/// 0 when there is an address for every function, else the code of what is missing.
inline int32_t missing_values(const DFTask1D& task) {
  const int64_t needed = task.yhint == DF_INTERLEAVED ? 1 : std::max<int64_t>(task.ny, 1);
  return has_gaps(task.y, task.y_slots, needed) ? DF_BAD_Y : DF_OK;
}
inline int32_t missing_coefficients(const DFTask1D& task) {
  const int64_t needed = std::max<int64_t>(task.ny, 1);
  return has_gaps(task.scoeff, task.scoeff_slots, needed) ? DF_BAD_SCOEFF : DF_OK;
}

/// The knots t[0] to t[nx] of quadratic splines of type 1. The first and the last lie on the ends
/// of the partition, and t[k] between the breakpoints k - 1 and k: as the task's internal
/// conditions list them, evenly from the first to the last given, or halfway where none are given.
/// Piece k of the spline runs from t[k] to t[k + 1] and is written in powers of the distance to
/// breakpoint k.
template <class T>
class Knots {
 public:
  explicit Knots(const TaskView<T>& task)
      : task_(task), even_((~task.record.ic_type & (DF_KNOTS | DF_END_KNOTS)) == 0), spacing_(0) {
    if (task.ic == nullptr) {
      if (task.uniform) spacing_ = (task.x[1] - task.x[0]) * (1 / static_cast<T>(task.nx - 1));
    } else if (even_) {
      spacing_ = (task.ic[1] - task.ic[0]) / static_cast<T>(std::max<int64_t>(task.nx - 2, 1));
    }
  }

  T operator[](int64_t k) const {
    const auto& [x, ic] = std::pair(task_.x, task_.ic);
    if (k <= 0) return x[0];
    if (k >= task_.nx) return task_.last_breakpoint();
    if (ic != nullptr) return even_ ? static_cast<T>(k - 1) * spacing_ + ic[0] : ic[k];
    if (task_.uniform) return (static_cast<T>(k) - T(0.5)) * spacing_ + x[0];
    return (x[k - 1] + x[k]) * T(0.5);
  }

 private:
  const TaskView<T>& task_;
  bool even_;
  T spacing_;
};

}  // namespace ozr
