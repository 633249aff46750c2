// Cubic splines from given second derivatives M at the inner breakpoints. Those at the ends follow
// from the boundary condition; then every cell, of width h and slope m, has the coefficients
//
//   y,  m - (M_right / 6 + M_left / 3) h,  M_left / 2,  (M_right - M_left) / (6 h)
#include "data_fitting/construct/spline_ends.h"

namespace ozr {

/// The second derivative at an end, from the one at the breakpoint beside it and, for not-a-knot,
/// the one behind that: the third derivative then goes on unchanged.
template <class T, class Cells>
static T end_curvature(const TaskView<T>& task, const Cells& cells, End end, bool right, T slope) {
  const int64_t nx = task.nx, e = right ? nx - 2 : 0, n = right ? nx - 3 : 1;
  const T* const ic = task.ic;
  const T next = ic[right ? nx - 3 : 0];
  switch (end) {
    case End::not_a_knot: {
      // With one inner breakpoint there is nothing to go on from: the second derivative is
      // constant.
      if (nx == 3) return next;
      const T beyond = ic[right ? nx - 4 : 1];
      return next - (beyond - next) * cells.inverse(n) * cells.width(e);
    }
    case End::first_derivative: {
      const T turn = right ? task.bc[1] - slope : slope - task.bc[0];
      return turn * 3 * cells.inverse(e) - next * T(0.5);
    }
    case End::second_derivative:
      return task.bc[right];
    case End::periodic:
      return task.bc[0];
    default:
      return 0;
  }
}

template <class T>
static int32_t build_default_cubic(const DFTask1D* record, int64_t, const ThreaderTable*) {
  Ends ends;
  if (const int32_t status = check_cubic(record, {3, true}, ends); status != DF_OK) return status;
  const TaskView<T> task(*record);
  const int64_t last = task.nx - 2;

  return with_cells(task, [&](const auto& cells) -> int32_t {
    for (int64_t f = 0; f < task.functions; ++f) {
      const auto y = task.values(f);
      T* const coefficients = task.coefficients(f);
      const auto slope = [&](int64_t i) { return (y[i + 1] - y[i]) * cells.inverse(i); };
      const auto write = [&](int64_t i, T left, T right) {
        T* const c = coefficients + 4 * i;
        c[0] = y[i];
        // The chord and its correction may cancel: floats are combined as doubles.
        c[1] = static_cast<T>(slope(i) - (double{right} / 6 + double{left} / 3) * cells.width(i));
        c[2] = left * T(0.5);
        c[3] = (right - left) * (T(1) / 6) * cells.inverse(i);
      };
      for (int64_t i = 1; i < last; ++i) write(i, task.ic[i - 1], task.ic[i]);
      // What does not depend on the ends: a function that is refused keeps it.
      coefficients[0] = y[0], coefficients[4 * last] = y[last];
      coefficients[4 * last + 2] = task.ic[last - 1] * T(0.5);
      if (ends.periodic() && !(y[0] == y[task.nx - 1])) return DF_NOT_PERIODIC;
      write(0, end_curvature(task, cells, ends.left, false, slope(0)), task.ic[0]);
      write(last, task.ic[last - 1], end_curvature(task, cells, ends.right, true, slope(last)));
      if (ends.left == End::first_derivative) coefficients[1] = task.bc[0];
    }
    return DF_OK;
  });
}

}  // namespace ozr

OZR_DEFINE_SPLINE(DefaultCubic, build_default_cubic)
