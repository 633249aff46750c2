// What the constructions share: the cells of a partition, the cubic between two breakpoints, and
// how functions and cells are shared out.
#pragma once

#include <algorithm>

#include "data_fitting/task_view.h"
#include "frame/threader.h"

namespace ozr {

/// The cells between listed breakpoints; cell i runs from breakpoint i to i + 1. Equations between
/// neighbouring cells take their widths as weights.
template <class T>
struct ListedCells {
  static constexpr bool uniform = false;
  const T* x;

  T breakpoint(int64_t i) const { return x[i]; }
  T width(int64_t i) const { return x[i + 1] - x[i]; }
  T inverse(int64_t i) const { return 1 / width(i); }
  T inverse_square(int64_t i) const { return inverse(i) * inverse(i); }
  T weight(int64_t i) const { return width(i); }
  /// Of the two cells that meet at breakpoint i, taken from the breakpoints: exact where the sum of
  /// the widths is not.
  T weight_at(int64_t i) const { return x[i + 1] - x[i - 1]; }
};

/// Cells of one width. Their equations are divided by it, so that all weights are 1.
template <class T>
struct UniformCells {
  static constexpr bool uniform = true;
  T first, step, inverse_step, inverse_step_square;

  UniformCells(T first, T step)
      : first(first), step(step), inverse_step(1 / step), inverse_step_square(1 / (step * step)) {}

  T breakpoint(int64_t i) const { return static_cast<T>(i) * step + first; }
  T width(int64_t) const { return step; }
  T inverse(int64_t) const { return inverse_step; }
  T inverse_square(int64_t) const { return inverse_step_square; }
  T weight(int64_t) const { return 1; }
  T weight_at(int64_t) const { return 2; }
};

/// Calls use(cells) with the cells of the task's partition, and returns its answer.
template <class T, class Use>
auto with_cells(const TaskView<T>& task, T step, Use use) {
  return task.uniform ? use(UniformCells<T>(task.x[0], step)) : use(ListedCells<T>{task.x});
}
template <class T, class Use>
auto with_cells(const TaskView<T>& task, Use use) {
  return with_cells(task, (task.x[1] - task.x[0]) / static_cast<T>(task.nx - 1), use);
}

/// The cubic with value y and derivative left at the cell's start, derivative right at its end, and
/// the slope m of the chord between. The order of the operations is a promise.
template <class T>
void write_cubic(T* c, T y, T m, T left, T right, T inverse, T inverse_square) {
  c[0] = y;
  c[1] = left;
  c[2] = ((m * 3 - left * 2) - right) * inverse;
  c[3] = ((left + right) - m * 2) * inverse_square;
}

inline int32_t missing_arrays(const DFTask1D& task) {
  const int32_t status = missing_values(task);
  return status != DF_OK ? status : missing_coefficients(task);
}

/// Whether every function ends on the value that it begins with; a NaN is no such value.
template <class T>
bool is_periodic(const TaskView<T>& task) {
  for (int64_t f = 0; f < task.functions; ++f) {
    const auto y = task.values(f);
    if (!(y[0] == y[task.nx - 1])) return false;
  }
  return true;
}

/// Cells in blocks and functions in groups of four; an item is one block for one group. `margin`
/// cells at either end go with the first and the last block and do not count.
struct CellBlocks {
  int64_t functions, cells, margin, length;

  int64_t blocks() const {
    return std::max<int64_t>((cells - 2 * margin + length - 1) / length, 1);
  }
  int64_t items() const { return (functions + 3) / 4 * blocks(); }

  /// Calls build(first function, last, first cell, last) for an item; the last ones lie behind it.
  template <class Build>
  void build_item(int64_t item, const Build& build) const {
    const int64_t f = item / blocks() * 4, block = item % blocks();
    const int64_t start = block == 0 ? 0 : margin + block * length;
    const int64_t end = block == blocks() - 1 ? cells : margin + (block + 1) * length;
    build(f, std::min(f + 4, functions), start, end);
  }

  template <class Build>
  void build_items(int64_t threads, const ThreaderTable& threader, const Build& build) const {
    struct Arguments {
      const CellBlocks& blocks;
      const Build& build;
    } arguments{*this, build};
    threader.run_items(items(), std::min(threads, items()), &arguments,
                       [](int64_t item, int64_t, int64_t, void* address) {
                         const auto& shared = *static_cast<const Arguments*>(address);
                         shared.blocks.build_item(item, shared.build);
                       });
  }
};

}  // namespace ozr

/// Defines an exported construction in both precisions; BUILD is a template over the precision.
#define OZR_DEFINE_SPLINE(NAME, BUILD)                             \
  int32_t ozr_df_kernel_dDF##NAME##Spline1D OZR_SPLINE_ARGUMENTS { \
    return ozr::BUILD<double>(task, method, threader);             \
  }                                                                \
  int32_t ozr_df_kernel_sDF##NAME##Spline1D OZR_SPLINE_ARGUMENTS { \
    return ozr::BUILD<float>(task, method, threader);              \
  }
