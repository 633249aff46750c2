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
// Rows are eliminated from both ends to the middle, side by side in a pack: each pivot waits for
// the division before it, and two divisions take the time of one.
//
// Periodic splines have two more entries, in the corners: A = H + u v^T with v = (1, 0, ..., 0, 1,
// 0), and the last row says d = 0. So A d = b is solved as H p = b and H z = u, d = p - z (p[0] +
// p[nx-2]) / (1 + z[0] + z[nx-2]).
#include "data_fitting/construct/spline_ends.h"
#include "frame/scratch.h"

namespace ozr {

/// An index on the way from the left end to the middle, and one on the way from the right end. A
/// pack holds the numbers of both, repeated if there is room; a single number is that of the left.
struct Ways {
  int64_t left, right;
};

template <class V>
V both_ways(RealOf<V> left, RealOf<V> right) {
  if constexpr (lanes_of<V> == 1) return left;
  if constexpr (lanes_of<V> == 2) return V{left, right};
  if constexpr (lanes_of<V> == 4) return V{left, right, left, right};
}
template <class V, class Numbers>
V at_ways(const Numbers& numbers, Ways i) {
  return both_ways<V>(numbers[i.left], numbers[lanes_of<V> == 1 ? i.left : i.right]);
}
template <class V>
void set_ways(V x, RealOf<V>* numbers, Ways i) {
  numbers[i.left] = lane_of(x, 0);
  if constexpr (lanes_of<V> != 1) numbers[i.right] = lane_of(x, 1);
}

/// A row stands between the cell behind it and the one ahead, towards the middle.
inline Ways behind(Ways row) { return {row.left - 1, row.right}; }
inline Ways ahead(Ways row) { return {row.left, row.right - 1}; }

template <class T, class Cells>
struct CellsOfWays {
  const T* x;
  const Cells& cells;

  template <class V>
  V width(Ways cell) const {
    return at_ways<V>(x, {cell.left + 1, cell.right + 1}) - at_ways<V>(x, cell);
  }
  template <class V>
  V weight(Ways cell) const {
    if constexpr (Cells::uniform) return all_lanes<V>(1);
    return width<V>(cell);
  }
  template <class V>
  V inverse(Ways cell) const {
    if constexpr (Cells::uniform) return all_lanes<V>(cells.inverse_step);
    return 1 / width<V>(cell);
  }
  template <class V>
  V inverse_square(V inverse) const {
    if constexpr (Cells::uniform) return all_lanes<V>(cells.inverse_step_square);
    return inverse * inverse;
  }
  template <class V>
  V slope(const FunctionValues<T>& y, Ways cell) const {
    return (at_ways<V>(y, {cell.left + 1, cell.right + 1}) - at_ways<V>(y, cell)) *
           inverse<V>(cell);
  }
};

/// The right sides of the inner rows, from the slopes of the cells behind and ahead: of a function,
/// or of a column that is given.
template <class T, class Cells>
struct FunctionSide {
  const CellsOfWays<T, Cells>& on;
  const FunctionValues<T>& y;

  template <class V>
  V slope(Ways cell) const {
    if constexpr (Cells::uniform) return V{};
    return on.template slope<V>(y, cell);
  }
  template <class V>
  V value(Ways row, V slope_behind, V slope_ahead) const {
    if constexpr (Cells::uniform)
      return (at_ways<V>(y, {row.left + 1, row.right + 1}) -
              at_ways<V>(y, {row.left - 1, row.right - 1})) *
             (3 * on.cells.inverse_step);
    return (on.template weight<V>(behind(row)) * slope_ahead +
            on.template weight<V>(ahead(row)) * slope_behind) *
           3;
  }
};
template <class T>
struct ColumnSide {
  const T* column;

  template <class V>
  V slope(Ways) const {
    return V{};
  }
  template <class V>
  V value(Ways row, V, V) const {
    return at_ways<V>(column, row);
  }
};

/// What the elimination of a row needs of the one before.
template <class V>
struct Front {
  V pivot, join;  // join is the entry in the column of the next row
  V inverse_pivot, value;
  V slope;  // of the cell between both rows
};

template <class T, class Cells>
struct NaturalCubic {
  using Both = PackOf<T>;
  const TaskView<T>& task;
  const Cells& cells;
  Ends ends;
  T* inverse_pivots;
  const T* wrap = nullptr;  // z, when periodic
  T wrap_factor = 0;
  CellsOfWays<T, Cells> on{task.x, cells};

  int64_t last() const { return task.nx - 1; }
  int64_t middle() const { return task.nx / 2; }
  T diagonal(int64_t row) const {
    const T inner = cells.weight_at(row) * 2;
    return ends.periodic() && row == last() - 1 ? inner - cells.weight(row - 1) : inner;
  }

  EndRow<T> end(bool right, T own_slope, T next_slope) const;
  template <bool factoring, class V, class Side>
  bool eliminate(Ways row, Front<V>& front, T* b, const Side& side) const;
  template <bool factoring, class Side>
  bool sweep(EndRow<T> first_row, EndRow<T> last_row, Both slope, T* b, const Side& side) const;
  template <class Take>
  void substitute(T* b, Both end_joins, const Take& take) const;
  bool factor(T* column);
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

/// Eliminates a row of either way, or of the left one alone. Whether a pivot is zero.
template <class T, class Cells>
template <bool factoring, class V, class Side>
bool NaturalCubic<T, Cells>::eliminate(Ways row, Front<V>& front, T* b, const Side& side) const {
  const V entry = on.template weight<V>(ahead(row));
  const V slope = side.template slope<V>(ahead(row));
  const V value = side.value(row, front.slope, slope) - entry * front.inverse_pivot * front.value;
  set_ways(value, b, row);
  front.value = value, front.slope = slope;
  if constexpr (!factoring) {
    front.inverse_pivot = at_ways<V>(inverse_pivots, row);
    return false;
  }
  const V diagonals = both_ways<V>(diagonal(row.left), lanes_of<V> == 1 ? 0 : diagonal(row.right));
  front.pivot = diagonals - entry / front.pivot * front.join;
  front.join = on.template weight<V>(behind(row));
  front.inverse_pivot = 1 / front.pivot;
  set_ways(front.inverse_pivot, inverse_pivots, row);
  return any_lane(front.pivot == V{});
}

/// Eliminates from both ends to the middle. Finds the pivots, or uses those found before. False
/// where a pivot is zero.
template <class T, class Cells>
template <bool factoring, class Side>
bool NaturalCubic<T, Cells>::sweep(EndRow<T> first_row, EndRow<T> last_row, Both slope, T* b,
                                   const Side& side) const {
  Ways row{0, last()};
  Front<Both> front{.pivot = both_ways<Both>(first_row.diagonal, last_row.diagonal),
                    .join = both_ways<Both>(first_row.neighbour, last_row.neighbour),
                    .value = both_ways<Both>(first_row.value, last_row.value),
                    .slope = slope};
  if constexpr (factoring) set_ways<Both>(1 / front.pivot, inverse_pivots, row);
  front.inverse_pivot = at_ways<Both>(inverse_pivots, row);
  set_ways(front.value, b, row);
  bool singular = any_lane(front.pivot == Both{});

  const int64_t middle = this->middle();
  while (row.right - 1 > middle) {
    ++row.left, --row.right;
    singular |= eliminate<factoring>(row, front, b, side);
  }
  if (row.left + 1 < middle) {  // of an even number of rows, the left way has one more
    Front<T> left{lane_of(front.pivot, 0), lane_of(front.join, 0), lane_of(front.inverse_pivot, 0),
                  lane_of(front.value, 0), lane_of(front.slope, 0)};
    singular |= eliminate<factoring>({row.left + 1, 0}, left, b, side);
    set_lane(front.pivot, 0, left.pivot), set_lane(front.join, 0, left.join);
    set_lane(front.inverse_pivot, 0, left.inverse_pivot);
    set_lane(front.value, 0, left.value), set_lane(front.slope, 0, left.slope);
  }

  const Both entry = on.template weight<Both>(ahead({middle, middle}));
  const Both taken = entry * front.inverse_pivot * front.value;
  b[middle] =
      side.template value<T>({middle, middle}, lane_of(front.slope, 0), lane_of(front.slope, 1)) -
      lane_of(taken, 0) - lane_of(taken, 1);
  if constexpr (!factoring) return true;
  const Both pivots = entry / front.pivot * front.join;
  const T pivot = diagonal(middle) - lane_of(pivots, 0) - lane_of(pivots, 1);
  inverse_pivots[middle] = 1 / pivot;
  return !(singular || pivot == 0);
}

/// Replaces b by the solution, from the middle outwards, and hands the cells with the derivatives
/// at their left and right ends to take(cells, left, right).
template <class T, class Cells>
template <class Take>
void NaturalCubic<T, Cells>::substitute(T* b, Both end_joins, const Take& take) const {
  const auto solve = [&]<class V>(Ways row, V join, V next) {
    const V inverse = at_ways<V>(inverse_pivots, row);
    const V solution = at_ways<V>(b, row) * inverse - join * inverse * next;
    set_ways(solution, b, row);
    const V left = both_ways<V>(lane_of(solution, 0), lane_of(next, 1));
    const V right = both_ways<V>(lane_of(next, 0), lane_of(solution, 1));
    take(ahead(row), left, right);
    return solution;
  };
  const int64_t middle = this->middle();
  Ways row{middle, middle};
  const T at_middle = b[middle] *= inverse_pivots[middle];
  Both next = all_lanes<Both>(at_middle);
  if (task.nx % 2 == 0) {
    --row.left;
    set_lane(next, 0, solve(row, cells.weight(row.left - 1), at_middle));
  }
  while (row.left > 1) {
    --row.left, ++row.right;
    next = solve(row, on.template weight<Both>(behind(row)), next);
  }
  solve({0, last()}, end_joins, next);
}

/// Finds the pivots for all functions, and z when periodic. The column has room for z or, since a
/// sweep wants a right side, for zeros. False where a pivot is zero. Inlined: a call would add a
/// sixth to the time of small splines.
template <class T, class Cells>
[[gnu::always_inline]] inline bool NaturalCubic<T, Cells>::factor(T* column) {
  std::fill_n(column, task.nx, T{0});
  if (ends.periodic()) column[0] = cells.weight(0), column[last() - 1] = cells.weight(last() - 2);
  EndRow<T> first_row = end(false, 0, 0), last_row = end(true, 0, 0);
  first_row.value = column[0], last_row.value = 0;
  if (!sweep<true>(first_row, last_row, Both{}, column, ColumnSide<T>{column})) return false;
  if (ends.periodic()) {
    substitute(column, both_ways<Both>(first_row.neighbour, last_row.neighbour),
               [](Ways, auto, auto) {});
    wrap = column, wrap_factor = 1 / ((column[last() - 1] + 1) + column[0]);
  }
  return true;
}

/// Builds one function. d has room for its derivatives.
template <class T, class Cells>
[[gnu::flatten]] int32_t NaturalCubic<T, Cells>::build(int64_t f, T* d, bool factored) const {
  const auto y = task.values(f);
  if (ends.periodic() && !(y[0] == y[last()])) return DF_NOT_PERIODIC;

  const Both slope = on.template slope<Both>(y, {0, last() - 1});
  const Both next_slope =
      ends.left == End::not_a_knot ? on.template slope<Both>(y, {1, last() - 2}) : Both{};
  const T first_slope = lane_of(slope, 0), last_slope = lane_of(slope, 1);
  EndRow<T> first_row = end(false, first_slope, lane_of(next_slope, 0));
  const EndRow<T> last_row = end(true, last_slope, lane_of(next_slope, 1));
  if (ends.periodic()) {
    if constexpr (Cells::uniform)
      first_row.value = (y[1] - y[last() - 1]) * (3 * cells.inverse_step);
    else
      first_row.value = (first_slope * cells.weight(last() - 1) + last_slope * cells.weight(0)) * 3;
  }
  const FunctionSide<T, Cells> side{on, y};
  if (!(factored ? sweep<false>(first_row, last_row, slope, d, side)
                 : sweep<true>(first_row, last_row, slope, d, side)))
    return DF_SINGULAR;

  const Both end_joins = both_ways<Both>(first_row.neighbour, last_row.neighbour);
  T* const c = task.coefficients(f);
  const auto write = [&]<class V>(Ways cell, V left, V right) {
    const V inverse = on.template inverse<V>(cell);
    std::array<T*, lanes_of<V>> to;
    for (int lane = 0; lane < lanes_of<V>; ++lane)
      to[lane] = c + 4 * (lane % 2 == 0 ? cell.left : cell.right);
    write_cubics(to, at_ways<V>(y, cell), on.template slope<V>(y, cell), left, right, inverse,
                 on.inverse_square(inverse));
  };
  if (!ends.periodic()) {
    substitute(d, end_joins, write);
    return DF_OK;
  }
  substitute(d, end_joins, [](Ways, auto, auto) {});
  const T excess = (d[last() - 1] + d[0]) * wrap_factor;
  for (int64_t i = 0; i < last(); ++i) d[i] -= wrap[i] * excess;
  d[last()] = d[0];
  for (int64_t i = 0; i < last(); ++i) write(Ways{i, 0}, d[i], d[i + 1]);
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
  T* const derivatives = scratch + nx;

  // Where the pivots serve more than one right side, they are found first.
  const bool factored = functions > 1 || ends.periodic();
  if (factored && !splines.factor(derivatives + (ends.periodic() ? slices * nx : 0)))
    return DF_SINGULAR;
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
  Ends ends;
  if (const int32_t status = check_cubic(record, {3}, ends); status != DF_OK) return status;
  const TaskView<T> task(*record);
  return with_cells(
      task, [&](const auto& cells) { return build_functions(task, cells, ends, *threader); });
}

}  // namespace ozr

OZR_DEFINE_SPLINE(NaturalCubic, build_natural_cubic)
