// Quadratic splines, of two types.
//
// Type 0 has its knots on the breakpoints. With v the values, h the widths and u the spline's
// values halfway through the cells, the first derivative is continuous where
//
//   u[i+1] = (r (v[i] + 3 v[i+1]) + (3 v[i+1] + v[i+2])) / 4 - r u[i],  r = h[i+1] / h[i]
//
// and u[0] is the boundary value.
//
// Type 1 has its knots t between the breakpoints: piece k runs from t[k] to t[k + 1], holds
// breakpoint k and is written around it, as v[k] + d[k] s + c[k] s^2. The derivatives d solve one
// tridiagonal system. With a[i] = t[i+1] - x[i] and e[i] = x[i] - t[i], the spline's derivative,
// linear on each piece and continuous at the knots, integrates to the rise of v over either
// interval beside x[i]:
//
//   a[i-1] p d[i-1] + (2 + a[i-1] p + e[i+1] q) d[i] + e[i+1] q d[i+1]
//     = 2 ((v[i] - v[i-1]) p + (v[i+1] - v[i]) q)
//   p = h[i] / ((h[i-1] + h[i]) e[i]),  q = h[i-1] / ((h[i-1] + h[i]) a[i])
#include <cmath>
#include <limits>

#include "data_fitting/construct/spline_ends.h"
#include "frame/bindings.h"
#include "frame/scratch.h"

namespace ozr {

template <class T>
static void build_on_breakpoints(const TaskView<T>& task) {
  with_cells(task, [&](const auto& cells) {
    for (int64_t f = 0; f < task.functions; ++f) {
      const auto y = task.values(f);
      T* c = task.coefficients(f);
      T halfway = task.bc[0];
      for (int64_t i = 0;; ++i, c += 3) {
        const T half_width = cells.width(i) * T(0.5);
        const T bend = (y[i] - 2 * halfway + y[i + 1]) * T(0.5);
        c[0] = y[i];
        c[1] = (halfway - y[i] - bend) / half_width;
        c[2] = bend / (half_width * half_width);
        if (i == task.nx - 2) break;
        const T ratio = cells.weight(i + 1) / cells.weight(i);
        halfway =
            T(0.25) * ((y[i] + 3 * y[i + 1]) * ratio + (3 * y[i + 1] + y[i + 2])) - ratio * halfway;
      }
    }
  });
}

/// Whether the knots lie where they must: the first and the last on the ends, the others strictly
/// between the breakpoints. Halfway between neighbouring numbers there is no place for one. Cells
/// without a width are not looked for, here as in other splines, but no given knot fits into them.
template <class T, class Cells>
static bool fits(const TaskView<T>& task, const Knots<T>& knots, const Cells& cells) {
  const int64_t nx = task.nx;
  const T* const ic = task.ic;
  for (int64_t k = 1; k < nx; ++k) {
    const T left = cells.breakpoint(k - 1), knot = knots[k], right = cells.breakpoint(k);
    const bool has_width = ic != nullptr || left < right;
    if (has_width && (knot <= left || knot >= right)) return false;
  }
  if (ic == nullptr) return true;
  const T first = cells.breakpoint(0), last = cells.breakpoint(nx - 1);
  if ((task.record.ic_type & DF_END_KNOTS) != 0) {
    if (ic[0] <= first || ic[1] >= last) return false;
  } else if constexpr (Cells::uniform) {
    // The last breakpoint is computed: it misses the given end by some units in the last place.
    const T rounding = 8 * std::numeric_limits<T>::epsilon() *
                       std::max(std::fabs(task.x[0]), std::fabs(task.x[1]));
    const T tolerance = std::max(sizeof(T) == sizeof(double) ? T(0x1p-40) : T(0x1p-12), rounding);
    if (std::fabs(ic[0] - first) > tolerance) return false;
    if (std::fabs((ic[nx] - static_cast<T>(nx - 1) * cells.step) - first) > tolerance) return false;
  } else {
    if (!(ic[0] == first && ic[nx] == last)) return false;
  }
  return true;
}

/// The equations of the derivatives: row i reads
/// lower[i - 1] d[i - 1] + diagonal[i] d[i] + upper[i] d[i + 1] = b[i].
template <class T>
struct DerivativeSystem {
  int64_t rows;
  T *lower, *diagonal, *upper;

  /// Replaces the matrix by its factors. False where a pivot is zero.
  bool factor() const {
    int64_t info = 0;
    LinearAlgebra<T>::tridiagonal_factor(&rows, lower, diagonal, upper, &info);
    return info == 0;
  }
  bool solve(T* b) const {
    const int64_t one = 1;
    int64_t info = 0;
    LinearAlgebra<T>::tridiagonal_solve("N", &rows, &one, lower, diagonal, upper, b, &rows, &info);
    return info == 0;
  }
};

template <class T, class Cells>
struct KnotSpline {
  const TaskView<T>& task;
  const Cells& cells;
  const Knots<T>& knots;
  Ends ends;
  const DerivativeSystem<T>& system;

  T to_knot(int64_t i) const { return knots[i + 1] - cells.breakpoint(i); }  // a[i]
  T from_knot(int64_t i) const { return cells.breakpoint(i) - knots[i]; }    // e[i]
  T both_widths(int64_t i) const {
    return Cells::uniform ? cells.width(0) + cells.width(0) : cells.weight_at(i);
  }
  T left_factor(int64_t i) const { return cells.width(i) / both_widths(i) / from_knot(i); }     // p
  T right_factor(int64_t i) const { return cells.width(i - 1) / both_widths(i) / to_knot(i); }  // q

  // The other derivative that may be given at an end is the second.
  bool first_left() const { return ends.left == End::first_derivative; }
  bool first_right() const { return ends.right == End::first_derivative; }

  void write_matrix() const;
  void write_right_side(const FunctionValues<T>& y, T* b) const;
  void write_pieces(const FunctionValues<T>& y, const T* d, T* c) const;
};

/// An end with a given first derivative has the row 1 d = value.
template <class T, class Cells>
void KnotSpline<T, Cells>::write_matrix() const {
  const int64_t last = task.nx - 1;
  for (int64_t i = 1; i < last; ++i) {
    const T lower = to_knot(i - 1) * left_factor(i), upper = from_knot(i + 1) * right_factor(i);
    system.lower[i - 1] = lower;
    system.diagonal[i] = (2 + lower) + upper;
    system.upper[i] = upper;
  }
  const T left = first_left() ? 0 : from_knot(1) / cells.width(0);
  system.diagonal[0] = first_left() ? 1 : 2 - left, system.upper[0] = left;
  const T right = from_knot(last) / cells.width(last - 1);
  system.lower[last - 1] = first_right() ? 0 : 1 - right;
  system.diagonal[last] = first_right() ? 1 : 1 + right;
}

template <class T, class Cells>
void KnotSpline<T, Cells>::write_right_side(const FunctionValues<T>& y, T* b) const {
  const int64_t last = task.nx - 1;
  const auto rise = [&](int64_t i) { return y[i + 1] - y[i]; };
  for (int64_t i = 1; i < last; ++i)
    b[i] = 2 * (rise(i - 1) * left_factor(i) + rise(i) * right_factor(i));
  const T* const bc = task.bc;
  b[0] = first_left() ? bc[0] : 2 * rise(0) / cells.width(0) - bc[0] * to_knot(0);
  b[last] =
      first_right() ? bc[1] : 2 * rise(last - 1) / cells.width(last - 1) + bc[1] * from_knot(last);
}

template <class T, class Cells>
void KnotSpline<T, Cells>::write_pieces(const FunctionValues<T>& y, const T* d, T* c) const {
  T square = 0;
  for (int64_t i = 0; i < task.nx; ++i, c += 3) {
    if (i < task.nx - 2) {
      const T h = cells.width(i), rise = y[i + 1] - y[i];
      square =
          (d[i + 1] - d[i]) / (2 * h) + (2 * rise - h * (d[i] + d[i + 1])) / (2 * h * to_knot(i));
    } else {
      // From the piece before: the last one has nothing to the right of its breakpoint.
      const T h = cells.width(i - 1), e = from_knot(i);
      square += ((y[i] - y[i - 1]) - T(0.5) * h * (d[i - 1] + d[i])) / (e * (e - h));
    }
    c[0] = y[i], c[1] = d[i], c[2] = square;
  }
}

template <class T>
static int32_t build_between_breakpoints(TaskView<T> task) {
  const Knots<T> knots(task);
  // Rounded as the spacing of the knots.
  task.step = (task.x[1] - task.x[0]) * (1 / static_cast<T>(task.nx - 1));
  return with_cells(task, [&](const auto& cells) -> int32_t {
    const int64_t nx = task.nx;
    const Scratch<T> scratch(4 * nx);
    if (!scratch) return DF_NO_MEMORY;
    if (!fits(task, knots, cells)) return DF_BAD_IC;
    T* const derivatives = scratch.get();
    const DerivativeSystem<T> system{nx, derivatives + nx, derivatives + 2 * nx,
                                     derivatives + 3 * nx};
    const KnotSpline spline{task, cells, knots, *find_ends(task.record.bc_type), system};
    spline.write_matrix();
    if (!system.factor()) return DF_SINGULAR;
    for (int64_t f = 0; f < task.functions; ++f) {
      const auto y = task.values(f);
      spline.write_right_side(y, derivatives);
      if (!system.solve(derivatives)) return DF_SINGULAR;
      spline.write_pieces(y, derivatives, task.coefficients(f));
    }
    return DF_OK;
  });
}

template <class T>
static int32_t build_quadratic(const DFTask1D* record, int64_t, const ThreaderTable*) {
  if (record == nullptr) return DF_NO_TASK;
  if (!is_layout(record->yhint)) return DF_BAD_YHINT;
  if (record->s_type != 0 && record->s_type != 1) return DF_BAD_METHOD;
  const bool knots = record->s_type == 1;
  if (knots && (record->ic_type & DF_KNOTS) == 0) return DF_BAD_IC_TYPE;
  const Ends* const ends = find_ends(record->bc_type);
  const bool known = knots ? ends != nullptr && ends->given() : record->bc_type == DF_VALUE;
  if (!known) return DF_BAD_BC_TYPE;
  if (record->bc == nullptr) return DF_BAD_BC;
  if (knots && record->nx < 3) return DF_BAD_NX;
  if (const int32_t status = missing_arrays(*record); status != DF_OK) return status;
  const TaskView<T> task(*record);
  if (knots) return build_between_breakpoints(task);
  build_on_breakpoints(task);
  return DF_OK;
}

}  // namespace ozr

OZR_DEFINE_SPLINE(Quadratic, build_quadratic)
