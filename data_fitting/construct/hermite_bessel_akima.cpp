// Cubic splines from derivatives at the breakpoints: given ones (Hermite), those of the parabolas
// through three neighbours (Bessel), or means that lean to the side where the slope changes less
// (Akima). With the widths w and the slopes m of the cells, the derivative at breakpoint i is
//
//   Bessel   (w[i] m[i-1] + w[i-1] m[i]) / (w[i-1] + w[i])
//   Akima    (a m[i-1] + b m[i]) / (a + b),  a = |m[i+1] - m[i]|,  b = |m[i-1] - m[i-2]|
#include <cmath>

#include "data_fitting/construct/spline_ends.h"

namespace ozr {

constexpr int64_t run_length = 64;

/// A run of cells [start, end) and what their derivatives need of the two cells on either side.
template <class T, class Cells>
struct CellRun {
  const TaskView<T>& task;
  const Cells& cells;
  int64_t start, end;
  int64_t first, last;  // with the neighbours, as far as there are any
  T inverses[run_length + 4], slopes[run_length + 4];

  CellRun(const TaskView<T>& task, const Cells& cells, int64_t start, int64_t end)
      : task(task),
        cells(cells),
        start(start),
        end(end),
        first(std::max<int64_t>(start - 2, 0)),
        last(std::min(end + 2, task.nx - 1)) {
    for (int64_t i = first; i < last; ++i) inverses[i - first] = cells.inverse(i);
  }
  void take(const FunctionValues<T>& y) {
    for (int64_t i = first; i < last; ++i) slopes[i - first] = (y[i + 1] - y[i]) * inverse(i);
  }
  T inverse(int64_t i) const { return inverses[i - first]; }
  T slope(int64_t i) const { return slopes[i - first]; }
};

/// The cells at the two sides of the breakpoint where a period closes.
template <class T>
struct Closing {
  T last_slope, first_slope, last_weight, first_weight;
  T last_change, first_change;  // of the slope, to the cell beyond each
};

// ---- The kinds: derivative at an inner breakpoint, and at the ends of a periodic function ----

struct Hermite {
  static constexpr CubicNeeds needs{3, true};
  static constexpr int64_t margin = 1;

  template <class T, class Cells>
  static T derivative(const CellRun<T, Cells>& run, int64_t i, bool) {
    return run.task.ic[i - 1];
  }
  template <class T>
  static T closing(const TaskView<T>& task, const Closing<T>&) {
    return task.bc[0];
  }
};

struct Bessel {
  static constexpr CubicNeeds needs{4};
  static constexpr int64_t margin = 1;

  template <class T, class Cells>
  static T derivative(const CellRun<T, Cells>& run, int64_t i, bool) {
    const Cells& cells = run.cells;
    return (cells.weight(i) * run.slope(i - 1) + cells.weight(i - 1) * run.slope(i)) /
           cells.weight_at(i);
  }
  template <class T>
  static T closing(const TaskView<T>&, const Closing<T>& c) {
    return (c.first_slope * c.last_weight + c.last_slope * c.first_weight) /
           (c.first_weight + c.last_weight);
  }
};

struct Akima {
  static constexpr CubicNeeds needs{5, false, true};
  static constexpr int64_t margin = 2;

  /// Where the slope hardly changes on either side, the plain mean. A sum of changes that is on the
  /// limit or not a number counts as small only when `strict`.
  template <class T>
  static T mean(T before, T after, T change_after, T change_before, bool strict) {
    constexpr double limit = sizeof(T) == sizeof(double) ? 1e-10 : 1e-6;
    const T changes = change_after + change_before;
    if (strict ? !(changes > limit) : changes < limit) return (before + after) * T(0.5);
    return (change_after * before + change_before * after) / changes;
  }

  template <class T, class Cells>
  static T derivative(const CellRun<T, Cells>& run, int64_t i, bool strict) {
    // Beyond the ends the slope is taken to change as much as here.
    const T here = std::fabs(run.slope(i) - run.slope(i - 1));
    const T after = i + 2 < run.task.nx ? std::fabs(run.slope(i + 1) - run.slope(i)) : here;
    const T before = i > 1 ? std::fabs(run.slope(i - 1) - run.slope(i - 2)) : here;
    return mean(run.slope(i - 1), run.slope(i), after, before, strict);
  }
  template <class T>
  static T closing(const TaskView<T>&, const Closing<T>& c) {
    return mean(c.last_slope, c.first_slope, c.first_change, c.last_change, false);
  }
};

// ---- Construction ----

template <class Kind, class T, class Cells>
static T closing_derivative(const CellRun<T, Cells>& run, const FunctionValues<T>& y) {
  const Cells& cells = run.cells;
  const int64_t last = run.task.nx - 2;
  const auto slope = [&](int64_t i) { return (y[i + 1] - y[i]) * cells.inverse(i); };
  return Kind::closing(
      run.task,
      Closing<T>{slope(last), slope(0), cells.weight(last), cells.weight(0),
                 std::fabs(slope(last) - slope(last - 1)), std::fabs(slope(1) - slope(0))});
}

/// The derivative at the first or the last breakpoint, from that at the breakpoint beside it.
template <class Kind, class T, class Cells>
static T end_derivative(const CellRun<T, Cells>& run, const FunctionValues<T>& y, End end,
                        bool right, T next_derivative) {
  if (end == End::periodic) return closing_derivative<Kind>(run, y);
  const int64_t nx = run.task.nx;
  const T own = run.slope(right ? nx - 2 : 0), next = run.slope(right ? nx - 3 : 1);
  if (end == End::open) return (own * 3 - next) * T(0.5);
  return end_row(end, right, run.cells, nx, own, next, run.task.bc).solve(next_derivative);
}

/// Builds the cells [start, end) of the functions [f, last_f).
template <class Kind, class T, class Cells>
static void build_cells(const TaskView<T>& task, const Cells& cells, Ends ends, int64_t f,
                        int64_t last_f, int64_t start, int64_t end, bool strict) {
  const int64_t last_breakpoint = task.nx - 1;
  for (; start < end; start += run_length) {
    CellRun<T, Cells> run(task, cells, start, std::min(start + run_length, end));
    for (int64_t function = f; function < last_f; ++function) {
      const auto y = task.values(function);
      run.take(y);
      T d[run_length + 1];
      const int64_t inner_end = std::min(run.end + 1, last_breakpoint);
      for (int64_t i = std::max<int64_t>(start, 1); i < inner_end; ++i)
        d[i - start] = Kind::derivative(run, i, strict);
      if (start == 0) d[0] = end_derivative<Kind>(run, y, ends.left, false, d[1]);
      if (run.end == last_breakpoint) {
        T* const at_end = d + (run.end - start);
        *at_end = end_derivative<Kind>(run, y, ends.right, true, at_end[-1]);
      }
      T* const c = task.coefficients(function);
      for (int64_t i = start; i < run.end; ++i)
        write_cubics<T>({c + 4 * i}, y[i], run.slope(i), d[i - start], d[i - start + 1],
                        run.inverse(i), run.inverse(i) * run.inverse(i));
    }
  }
}

template <class Kind, class T>
static int32_t build_derivative_cubic(const DFTask1D* record, int64_t,
                                      const ThreaderTable* threader) {
  Ends ends;
  if (const int32_t status = check_cubic(record, Kind::needs, ends); status != DF_OK) return status;
  const TaskView<T> task(*record);
  if (ends.periodic() && !is_periodic(task)) return DF_NOT_PERIODIC;
  const int64_t threads = offered_threads(*threader), cell_count = task.nx - 1;

  with_cells(task, [&](const auto& cells) {
    const auto build = [&](int64_t f, int64_t last_f, int64_t start, int64_t end, bool strict) {
      build_cells<Kind>(task, cells, ends, f, last_f, start, end, strict);
    };
    if (task.nx * task.functions < 512) return build(0, task.functions, 0, cell_count, false);
    const CellBlocks blocks{task.functions, cell_count, Kind::margin, 2048};
    blocks.build_items(threads, *threader,
                       [&](int64_t f, int64_t last_f, int64_t start, int64_t end) {
                         // Akima's limit is strict in whole runs of eight cells away from the ends.
                         const int64_t inner = std::max(start, Kind::margin);
                         const int64_t inner_cells =
                             std::max<int64_t>(std::min(end, cell_count - Kind::margin) - inner, 0);
                         const int64_t runs_end = inner + inner_cells / 8 * 8;
                         build(f, last_f, start, inner, false);
                         build(f, last_f, inner, runs_end, true);
                         build(f, last_f, runs_end, end, false);
                       });
  });
  return DF_OK;
}

template <class T>
constexpr auto build_hermite = build_derivative_cubic<Hermite, T>;
template <class T>
constexpr auto build_bessel = build_derivative_cubic<Bessel, T>;
template <class T>
constexpr auto build_akima = build_derivative_cubic<Akima, T>;

}  // namespace ozr

OZR_DEFINE_SPLINE(HermiteCubic, build_hermite)
OZR_DEFINE_SPLINE(BesselCubic, build_bessel)
OZR_DEFINE_SPLINE(AkimaCubic, build_akima)
