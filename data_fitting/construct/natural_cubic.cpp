// Natural cubic splines: first and second derivatives are continuous at every inner breakpoint.
//
// The derivatives d at the breakpoints solve a tridiagonal system. With the widths w and the slopes
// m of the cells, the row of an inner breakpoint i says that the second derivatives agree there:
//
//   w[i] d[i-1] + 2 (w[i-1] + w[i]) d[i] + w[i-1] d[i+1] = 3 (w[i-1] m[i] + w[i] m[i-1])
//
// The rows at the ends follow from the boundary conditions. The matrix depends on the partition
// alone and serves all functions. Its entries are formed from the breakpoints wherever they are
// needed, for reading them from memory would take longer. No rows are exchanged.
//
// Periodic splines have two more entries, in the corners: A = H + u v^T with v = (1, 0, ..., 0, 1,
// 0), and the last row says d = 0. So A d = b is solved as H p = b and H z = u, d = p - z (p[0] +
// p[nx-2]) / (1 + z[0] + z[nx-2]).
#include "data_fitting/construct/spline_ends.h"
#include "frame/scratch.h"

namespace ozr {

/// The way from one end to the middle: direction 1 starts at the left end, -1 at the right one. Row
/// i stands between the cells behind(i) and ahead(i).
template <int direction>
struct Way {
  static int64_t previous(int64_t i) { return i - direction; }
  static int64_t behind(int64_t i) { return direction > 0 ? i - 1 : i; }
  static int64_t ahead(int64_t i) { return direction > 0 ? i : i - 1; }
};

template <class T, class Cells>
struct NaturalCubic {
  const TaskView<T>& task;
  const Cells& cells;
  Ends ends;
  T* inverse_pivots;
  const T* wrap = nullptr;  // z, when periodic
  T wrap_factor = 0;

  int64_t last() const { return task.nx - 1; }
  T slope(const FunctionValues<T>& y, int64_t i) const {
    return (y[i + 1] - y[i]) * cells.inverse(i);
  }

  EndRow<T> end(bool right, T own_slope, T next_slope) const;
  template <bool factoring>
  bool sweep(T* b) const;
  template <class Take>
  void substitute(T* b, const Take& take) const;
  void write_right_side(const FunctionValues<T>& y, T* b) const;
  int32_t build(int64_t f, T* d, bool factored) const;
};

template <class T, class Cells>
EndRow<T> NaturalCubic<T, Cells>::end(bool right, T own_slope, T next_slope) const {
  if (!ends.periodic())
    return end_row(right ? ends.right : ends.left, right, cells, task.nx, own_slope, next_slope,
                   task.bc);
  if (right) return {1, 0, 0};
  const T closing = cells.weight(last() - 1);
  return {cells.weight(0) + closing * 2, closing, 0};
}

/// Eliminates from both ends to the middle, because each pivot waits for the division before it and
/// two such chains take the time of one. Finds the pivots, or uses those found before; b goes along
/// unless it is null. False where a pivot is zero.
template <class T, class Cells>
template <bool factoring>
bool NaturalCubic<T, Cells>::sweep(T* b) const {
  struct Front {
    T pivot, join;  // of the last row, and its entry in the column of the next one
  };
  const auto first_row = end(false, 0, 0), last_row = end(true, 0, 0);
  Front left{first_row.diagonal, first_row.neighbour}, right{last_row.diagonal, last_row.neighbour};
  const auto subtract = [&](auto way, int64_t i, Front& front, T& pivot) {
    const T entry = cells.weight(way.ahead(i));
    if constexpr (factoring) pivot -= entry / front.pivot * front.join;
    if (b != nullptr) b[i] -= entry * inverse_pivots[way.previous(i)] * b[way.previous(i)];
  };
  const auto diagonal = [&](int64_t i) {
    const T inner = cells.weight_at(i) * 2;
    return ends.periodic() && i == last() - 1 ? inner - cells.weight(i - 1) : inner;
  };
  bool singular = left.pivot == 0 || right.pivot == 0;
  const auto advance = [&](auto way, int64_t i, Front& front) {
    T pivot = factoring ? diagonal(i) : 0;
    subtract(way, i, front, pivot);
    if constexpr (factoring) {
      singular |= pivot == 0;
      inverse_pivots[i] = 1 / pivot;
      front = {pivot, cells.weight(way.behind(i))};
    }
  };
  if constexpr (factoring) {
    inverse_pivots[0] = 1 / left.pivot, inverse_pivots[last()] = 1 / right.pivot;
  }
  const int64_t middle = task.nx / 2;
  for (int64_t i = 1, j = last() - 1; i < middle || j > middle; ++i, --j) {
    if (i < middle) advance(Way<1>(), i, left);
    if (j > middle) advance(Way<-1>(), j, right);
  }
  T pivot = factoring ? diagonal(middle) : 0;
  subtract(Way<1>(), middle, left, pivot);
  subtract(Way<-1>(), middle, right, pivot);
  if constexpr (factoring) inverse_pivots[middle] = 1 / pivot;
  return !factoring || !(singular || pivot == 0);
}

/// Replaces b by the solution, from the middle outwards, and hands every cell with the derivatives
/// at its two ends to take(cell, left, right).
template <class T, class Cells>
template <class Take>
void NaturalCubic<T, Cells>::substitute(T* b, const Take& take) const {
  const int64_t middle = task.nx / 2;
  const T first_join = end(false, 0, 0).neighbour, last_join = end(true, 0, 0).neighbour;
  T left = b[middle] *= inverse_pivots[middle], right = left;
  const auto solve = [&](int64_t i, T join, T next) {
    return b[i] = b[i] * inverse_pivots[i] - join * inverse_pivots[i] * next;
  };
  for (int64_t i = middle - 1; i >= 0; --i) {
    const T next = left;
    left = solve(i, i > 0 ? cells.weight(i - 1) : first_join, next);
    take(i, left, next);
  }
  for (int64_t i = middle + 1; i <= last(); ++i) {
    const T next = right;
    right = solve(i, i < last() ? cells.weight(i) : last_join, next);
    take(i - 1, next, right);
  }
}

template <class T, class Cells>
void NaturalCubic<T, Cells>::write_right_side(const FunctionValues<T>& y, T* b) const {
  const T first_slope = slope(y, 0);
  T m = first_slope, before = 0;
  for (int64_t i = 1; i < last(); ++i) {
    before = m, m = slope(y, i);
    if constexpr (Cells::uniform)
      b[i] = (y[i + 1] - y[i - 1]) * (3 * cells.inverse(i));
    else
      b[i] = (cells.weight(i - 1) * m + cells.weight(i) * before) * 3;
  }
  b[0] = end(false, first_slope, slope(y, 1)).value;
  b[last()] = end(true, m, before).value;
  if (!ends.periodic()) return;
  if constexpr (Cells::uniform)
    b[0] = (y[1] - y[last() - 1]) * (3 * cells.inverse(0));
  else
    b[0] = (first_slope * cells.weight(last() - 1) + m * cells.weight(0)) * 3;
}

/// Builds one function. d has room for its derivatives.
template <class T, class Cells>
int32_t NaturalCubic<T, Cells>::build(int64_t f, T* d, bool factored) const {
  const auto y = task.values(f);
  if (ends.periodic() && !(y[0] == y[last()])) return DF_NOT_PERIODIC;
  write_right_side(y, d);
  if (!(factored ? sweep<false>(d) : sweep<true>(d))) return DF_SINGULAR;

  T* const c = task.coefficients(f);
  const auto write = [&](int64_t i, T left, T right) {
    write_cubic(c + 4 * i, y[i], slope(y, i), left, right, cells.inverse(i),
                cells.inverse_square(i));
  };
  if (!ends.periodic()) {
    substitute(d, write);
    return DF_OK;
  }
  substitute(d, [](int64_t, T, T) {});
  const T excess = (d[last() - 1] + d[0]) * wrap_factor;
  for (int64_t i = 0; i < last(); ++i) d[i] -= wrap[i] * excess;
  d[last()] = d[0];
  for (int64_t i = 0; i < last(); ++i) write(i, d[i], d[i + 1]);
  return DF_OK;
}

template <class T, class Cells>
static int32_t build_functions(const TaskView<T>& task, const Cells& cells, Ends ends,
                               const ThreaderTable& threader) {
  const int64_t nx = task.nx, functions = task.functions;
  const int64_t threads = std::min(offered_threads(threader), functions);
  const bool parallel = threads > 1 && nx >= 300 && (nx >= 600 || threads >= 8);
  const int64_t slices = parallel ? threads : 1;
  NearScratch<T, 128> memory;
  T* const scratch = memory.take((1 + slices + ends.periodic()) * nx);
  if (scratch == nullptr) return DF_NO_MEMORY;
  // Both conditions concern the one inner breakpoint: a singular matrix, which rounding may hide.
  if (ends.left == End::not_a_knot && nx == 3) return DF_SINGULAR;
  NaturalCubic<T, Cells> splines{task, cells, ends, scratch};
  T *const derivatives = scratch + nx, *const z = derivatives + slices * nx;

  const bool factored = functions > 1 || ends.periodic();
  if (factored && !splines.template sweep<true>(nullptr)) return DF_SINGULAR;
  if (ends.periodic()) {
    std::fill_n(z, nx, T{0});
    z[0] = cells.weight(0), z[nx - 2] = cells.weight(nx - 3);
    splines.template sweep<false>(z);
    splines.substitute(z, [](int64_t, T, T) {});
    splines.wrap = z, splines.wrap_factor = 1 / ((z[nx - 2] + 1) + z[0]);
  }
  if (!parallel) {
    // On this thread alone, all functions are built or none.
    if (ends.periodic() && !is_periodic(task)) return DF_NOT_PERIODIC;
    int32_t status = DF_OK;
    for (int64_t f = 0; f < functions && status == DF_OK; ++f)
      status = splines.build(f, derivatives, factored);
    return status;
  }

  // One function that cannot be built does not stop the others.
  const Scratch<int32_t> statuses(functions);
  if (!statuses) return DF_NO_MEMORY;
  each_item(threader, functions, threads, [&](int64_t f, int64_t thread) {
    statuses[f] = splines.build(f, derivatives + thread * nx, true);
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
