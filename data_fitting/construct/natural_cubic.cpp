// Natural cubic splines: first and second derivatives are continuous at every inner breakpoint.
//
// The derivatives d at the breakpoints solve a tridiagonal system. With the widths w and the slopes
// m of the cells, the row of an inner breakpoint i says that the second derivatives agree there:
//
//   w[i] d[i-1] + 2 (w[i-1] + w[i]) d[i] + w[i-1] d[i+1] = 3 (w[i-1] m[i] + w[i] m[i-1])
//
// The matrix depends on the partition alone, and serves all functions. Periodic splines have two
// more entries, in its corners: A = H + u v^T with v = (1, 0, ..., 0, 1, 0). So A d = b is solved
// as H p = b and H z = u, d = p - z (p[0] + p[nx-2]) / (1 + z[0] + z[nx-2]).
#include "data_fitting/construct/spline_ends.h"
#include "data_fitting/construct/tridiagonal.h"
#include "frame/scratch.h"

namespace ozr {

template <class T, class Cells>
struct NaturalCubic {
  const TaskView<T>& task;
  const Cells& cells;
  Ends ends;
  const TridiagonalSystem<T>& system;
  bool factored;            // else the matrix is for one function, and goes with it
  const T* wrap = nullptr;  // z, when periodic
  T wrap_factor = 0;

  T slope(const FunctionValues<T>& y, int64_t i) const {
    return (y[i + 1] - y[i]) * cells.inverse(i);
  }
  EndRow<T> end(End condition, bool right, T own_slope, T next_slope) const {
    return end_row(condition, right, cells, task.nx, own_slope, next_slope, task.bc);
  }

  void write_matrix() const;
  void write_right_side(const FunctionValues<T>& y, T* b) const;
  int32_t build(int64_t f, T* d) const;
};

template <class T, class Cells>
void NaturalCubic<T, Cells>::write_matrix() const {
  const int64_t last = task.nx - 1;
  T *const lower = system.lower, *const diagonal = system.diagonal, *const upper = system.upper;
  for (int64_t i = 1; i < last; ++i) {
    lower[i - 1] = cells.weight(i);
    diagonal[i] = cells.weight_at(i) * 2;
    upper[i] = cells.weight(i - 1);
  }
  if (!ends.periodic()) {
    const auto left = end(ends.left, false, 0, 0), right = end(ends.right, true, 0, 0);
    diagonal[0] = left.diagonal, upper[0] = left.neighbour;
    lower[last - 1] = right.neighbour, diagonal[last] = right.diagonal;
    return;
  }
  // The last breakpoint is the first one again; its row says 1 d = 0.
  const T closing = cells.weight(last - 1);
  diagonal[0] = cells.weight(0) + closing * 2, upper[0] = closing;
  lower[last - 2] = closing, diagonal[last - 1] = closing * 2 + cells.weight(last - 2);
  upper[last - 1] = 0;
  lower[last - 1] = 0, diagonal[last] = 1;
}

template <class T, class Cells>
void NaturalCubic<T, Cells>::write_right_side(const FunctionValues<T>& y, T* b) const {
  const int64_t last = task.nx - 1;
  const T first_slope = slope(y, 0);
  T m = first_slope, before = 0;
  for (int64_t i = 1; i < last; ++i) {
    before = m, m = slope(y, i);
    if constexpr (Cells::uniform)
      b[i] = (y[i + 1] - y[i - 1]) * (3 * cells.inverse(i));
    else
      b[i] = (cells.weight(i - 1) * m + cells.weight(i) * before) * 3;
  }
  if (!ends.periodic()) {
    b[0] = end(ends.left, false, first_slope, slope(y, 1)).value;
    b[last] = end(ends.right, true, m, before).value;
    return;
  }
  if constexpr (Cells::uniform)
    b[0] = (y[1] - y[last - 1]) * (3 * cells.inverse(0));
  else
    b[0] = (first_slope * cells.weight(last - 1) + m * cells.weight(0)) * 3;
  b[last] = 0;
}

/// Builds one function. d has room for its derivatives.
template <class T, class Cells>
int32_t NaturalCubic<T, Cells>::build(int64_t f, T* d) const {
  const auto y = task.values(f);
  const int64_t last = task.nx - 1;
  if (ends.periodic() && !(y[0] == y[last])) return DF_NOT_PERIODIC;
  write_right_side(y, d);
  if (!(factored ? system.solve(d) : system.factor_and_solve(d))) return DF_SINGULAR;
  if (ends.periodic()) {
    const T excess = (d[last - 1] + d[0]) * wrap_factor;
    for (int64_t i = 0; i < last; ++i) d[i] -= wrap[i] * excess;
    d[last] = d[0];
  }
  T* const c = task.coefficients(f);
  for (int64_t i = 0; i < last; ++i) {
    write_cubic(c + 4 * i, y[i], slope(y, i), d[i], d[i + 1], cells.inverse(i),
                cells.inverse_square(i));
  }
  return DF_OK;
}

template <class T, class Cells>
static int32_t build_functions(const TaskView<T>& task, const Cells& cells, Ends ends,
                               const ThreaderTable& threader) {
  const int64_t nx = task.nx, functions = task.functions;
  // Both conditions concern the one inner breakpoint: a singular matrix, which rounding may hide.
  if (ends.left == End::not_a_knot && nx == 3) return DF_SINGULAR;

  const int64_t threads = std::min(offered_threads(threader), functions);
  const bool parallel = threads > 1 && nx >= 300 && (nx >= 600 || threads >= 8);

  const int64_t slices = parallel ? threads : 1;
  const int64_t matrix_size = TridiagonalSystem<T>::size(nx);
  const Scratch<T> scratch(matrix_size + (slices + ends.periodic()) * nx);
  if (!scratch) return DF_NO_MEMORY;
  T* const derivatives = scratch.get() + matrix_size;
  const TridiagonalSystem<T> system(nx, scratch.get());
  NaturalCubic<T, Cells> splines{task, cells, ends, system, functions > 1 || ends.periodic()};
  splines.write_matrix();
  if (splines.factored && !system.factor()) return DF_SINGULAR;
  // On this thread alone, all functions are built or none.
  if (!parallel && ends.periodic() && !is_periodic(task)) return DF_NOT_PERIODIC;
  if (ends.periodic()) {
    T* const z = derivatives + slices * nx;
    std::fill_n(z, nx, T{0});
    z[0] = cells.weight(0), z[nx - 2] = cells.weight(nx - 3);
    if (!system.solve(z)) return DF_SINGULAR;
    splines.wrap = z, splines.wrap_factor = 1 / ((z[nx - 2] + 1) + z[0]);
  }
  if (!parallel) {
    int32_t status = DF_OK;
    for (int64_t f = 0; f < functions && status == DF_OK; ++f)
      status = splines.build(f, derivatives);
    return status;
  }

  // One function that cannot be built does not stop the others.
  const Scratch<int32_t> statuses(functions);
  if (!statuses) return DF_NO_MEMORY;
  struct Arguments {
    const NaturalCubic<T, Cells>& splines;
    T* derivatives;
    int32_t* statuses;
  } arguments{splines, derivatives, statuses.get()};
  threader.run_items(functions, threads, &arguments,
                     [](int64_t f, int64_t thread, int64_t, void* address) {
                       const auto& shared = *static_cast<const Arguments*>(address);
                       T* const slice = shared.derivatives + thread * shared.splines.task.nx;
                       shared.statuses[f] = shared.splines.build(f, slice);
                     });
  for (int64_t f = 0; f < functions; ++f)
    if (statuses[f] != DF_OK) return statuses[f];
  return DF_OK;
}

template <class T>
static int32_t build_natural_cubic(const DFTask1D* record, int64_t method,
                                   const ThreaderTable* threader) {
  if (method != 0) return DF_BAD_METHOD;
  if (const int32_t status = check_cubic(record, {3}); status != DF_OK) return status;
  const TaskView<T> task(*record);
  const Ends ends = *find_ends(record->bc_type);
  return with_cells(
      task, [&](const auto& cells) { return build_functions(task, cells, ends, *threader); });
}

}  // namespace ozr

OZR_DEFINE_SPLINE(NaturalCubic, build_natural_cubic)
