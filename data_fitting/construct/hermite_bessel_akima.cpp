// Cubic splines from derivatives at the breakpoints: given ones (Hermite), those of the parabolas
// through three neighbours (Bessel), or means that lean to the side where the slope changes less
// (Akima). With the widths w and the slopes m of the cells, the derivative at breakpoint i is
//
//   Bessel   (w[i] m[i-1] + w[i-1] m[i]) / (w[i-1] + w[i])
//   Akima    (a m[i-1] + b m[i]) / (a + b),  a = |m[i+1] - m[i]|,  b = |m[i-1] - m[i-2]|
#include <cmath>

#include "data_fitting/construct/spline_ends.h"
#include "numeric/loops.h"

namespace ozr {

constexpr int64_t run_length = 256;

/// Fewer cells go one by one: a pack that lies across two that were written just before waits until
/// both are in the memory.
constexpr int64_t few = 12;

/// As for_elements, where there are enough.
template <class T, class Step>
static void each_element(int64_t n, Step step) {
  if (n >= few) return for_elements<T>(n, step);
  for (int64_t i = 0; i < n; ++i) step(T(), i);
}

/// A run of cells [start, end) and what their derivatives need of the two cells on either side.
template <class T, class Cells>
struct CellRun {
  const TaskView<T>& task;
  const Cells& cells;
  int64_t start, end;
  int64_t first, last;  // with the neighbours, as far as there are any
  const T* y;           // from breakpoint `first` on
  T inverses[run_length + 4], slopes[run_length + 4];
  T room[run_length + 5];  // for values that are strewn

  CellRun(const TaskView<T>& task, const Cells& cells, int64_t start, int64_t end)
      : task(task),
        cells(cells),
        start(start),
        end(end),
        first(std::max<int64_t>(start - 2, 0)),
        last(std::min(end + 2, task.nx - 1)) {
    each_element<T>(last - first, [cells, from = first, to = inverses](auto pack, int64_t i) {
      using V = decltype(pack);
      store<V>(cells.template inverse<V>(from + i), to + i);
    });
  }
  void take(const FunctionValues<T>& values) {
    y = values.first + first;
    if (values.stride != 1) {
      for (int64_t i = first; i <= last; ++i) room[i - first] = values[i];
      y = room;
    }
    each_element<T>(last - first, [y = y, this](auto pack, int64_t i) {
      using V = decltype(pack);
      store<V>((load<V>(y + i + 1) - load<V>(y + i)) * load<V>(inverses + i), slopes + i);
    });
  }

  // Of the cells from i on.
  template <class V = T>
  V inverse(int64_t i) const {
    return load<V>(inverses + i - first);
  }
  template <class V = T>
  V slope(int64_t i) const {
    return load<V>(slopes + i - first);
  }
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

  template <class V, class Run>
  static V derivative(const Run& run, int64_t i, bool) {
    return load<V>(run.task.ic + i - 1);
  }
  template <class T>
  static T closing(const TaskView<T>& task, const Closing<T>&) {
    return task.bc[0];
  }
};

struct Bessel {
  static constexpr CubicNeeds needs{4};
  static constexpr int64_t margin = 1;

  template <class V, class Run>
  static V derivative(const Run& run, int64_t i, bool) {
    const auto& cells = run.cells;
    return (cells.template weight<V>(i) * run.template slope<V>(i - 1) +
            cells.template weight<V>(i - 1) * run.template slope<V>(i)) /
           cells.template weight_at<V>(i);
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
  /// limit of doubles, or not a number, counts as small only when `strict`.
  template <class V>
  static V mean(V before, V after, V change_after, V change_before, bool strict) {
    constexpr bool wide = sizeof(RealOf<V>) == sizeof(double);
    constexpr RealOf<V> limit = wide ? 1e-10 : 1e-6;
    const V changes = change_after + change_before;
    // The float next to 1e-6 lies below it, and so is small itself.
    const MaskOf<V> below = wide ? changes < limit : changes <= limit;
    const MaskOf<V> small = strict ? negated(changes > limit) : below;
    const V sum = select(small, all_lanes<V>(1), changes);
    // Floats are divided first: from 1e19 on, a product of two slopes leaves their range.
    const V leaning = wide ? (change_after * before + change_before * after) / sum
                           : change_after / sum * before + change_before / sum * after;
    return select(small, (before + after) * RealOf<V>(0.5), leaning);
  }

  template <class V>
  static V change(V before, V after) {
    if constexpr (lanes_of<V> == 1) return std::fabs(after - before);
    return magnitude(after - before);
  }

  /// Beyond the ends the slope is taken to change as much as at the breakpoint.
  template <class V, class Run>
  static V derivative(const Run& run, int64_t i, bool strict) {
    const V before = run.template slope<V>(i - 1), after = run.template slope<V>(i);
    const V here = change(before, after);
    constexpr bool inner = lanes_of<V> != 1;
    return mean(before, after,
                inner || i + 2 < run.task.nx ? change(after, run.template slope<V>(i + 1)) : here,
                inner || i > 1 ? change(run.template slope<V>(i - 2), before) : here, strict);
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
[[gnu::flatten]] static void build_cells(const TaskView<T>& task, const Cells& cells, Ends ends,
                                         int64_t f, int64_t last_f, int64_t start, int64_t end,
                                         bool strict) {
  const int64_t last_breakpoint = task.nx - 1;
  for (; start < end; start += run_length) {
    CellRun<T, Cells> run(task, cells, start, std::min(start + run_length, end));
    for (int64_t function = f; function < last_f; ++function) {
      const auto y = task.values(function);
      run.take(y);
      T d[run_length + 1];
      const auto derive = [&](auto pack, int64_t i) {
        using V = decltype(pack);
        store<V>(Kind::template derivative<V>(run, i, strict), d + i - start);
      };
      const int64_t inner_end = std::min(run.end + 1, last_breakpoint);
      const int64_t packs_end = std::min(inner_end, task.nx - Kind::margin) - lanes_of<PackOf<T>>;
      for (int64_t i = std::max<int64_t>(start, 1); i < inner_end;) {
        if (run.end - start >= few && i >= Kind::margin && i <= packs_end)
          derive(PackOf<T>(), i), i += lanes_of<PackOf<T>>;
        else
          derive(T(), i), ++i;
      }
      if (start == 0) d[0] = end_derivative<Kind>(run, y, ends.left, false, d[1]);
      if (run.end == last_breakpoint) {
        T* const at_end = d + (run.end - start);
        *at_end = end_derivative<Kind>(run, y, ends.right, true, at_end[-1]);
      }
      T* const c = task.coefficients(function) + 4 * start;
      each_element<T>(run.end - start, [&](auto pack, int64_t i) {
        using V = decltype(pack);
        std::array<T*, lanes_of<V>> to;
        for (int lane = 0; lane < lanes_of<V>; ++lane) to[lane] = c + 4 * (i + lane);
        const V inverse = run.template inverse<V>(start + i);
        write_cubics(to, load<V>(run.y + start - run.first + i), run.template slope<V>(start + i),
                     load<V>(d + i), load<V>(d + i + 1), inverse, inverse * inverse);
      });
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
