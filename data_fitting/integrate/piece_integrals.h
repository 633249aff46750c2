// The pieces of splines, as integration sees them. Each kind tells to which piece a limit belongs,
// and integrates one function over parts of a piece and over whole pieces.
//
// Floats lose digits when many pieces are added. Where a function here returns a double, its last
// operations and the addition to a sum of floats are done in double precision, and the sum is
// rounded after every piece.
#pragma once

#include <cmath>

#include "data_fitting/evaluation.h"
#include "data_fitting/integrate/ordering.h"
#include "numeric/formulas.h"

namespace ozr {

/// Integral of c[0] + c[1] t + c[2] t^2:
///   (b - a) (c[0] + c[1]/2 (a + b) + c[2]/3 (a^2 + a b + b^2))
template <class Wide, class T>
Wide parabola_integral(const T* c, T a, T b) {
  const T sum = a + b, level = c[0] + c[1] * T(0.5) * sum, square = sum * sum - a * b;
  return Wide(b - a) * (level + Wide(c[2] * one_over(T(3))) * square);
}

/// Polynomials between breakpoints, of 2, 3 or 4 coefficients or, where terms is 0, of any number.
/// Here and below, `user` says that the caller integrates some parts.
template <class T, class Cells, int terms, bool user>
class Polynomials {
 public:
  Polynomials(const TaskView<T>& task, Cells cells)
      : cells(cells),
        last(task.nx - 2),
        task_(task),
        terms_(terms == 0 ? task.record.s_order : terms) {
    if constexpr (Cells::uniform) {
      const T h = cells.step, square = h * h;
      power_ = {h, square * T(0.5), h * square * one_over(T(3)), square * square * T(0.25)};
    }
  }

  const Cells cells;
  const int64_t last;  // goes on right of the partition

  void choose(int64_t f) { coefficients_ = task_.coefficients(f); }
  int64_t piece(T, int64_t cell) const { return std::clamp<int64_t>(cell - 1, 0, last); }

  T between(int64_t p, T a, T b) const { return integral(p, offset(a, p), offset(b, p)); }
  T to_end(int64_t p, T a) const { return integral(p, offset(a, p), width_from_within(p)); }
  auto from_start(int64_t p, T b) const {
    if constexpr (user && terms == 3)
      return parabola_integral<double>(piece_at(p), T(0), offset(b, p));
    else
      return integral(p, offset(b, p));
  }
  auto whole(int64_t p) const {
    if constexpr (by_powers) {
      T value = piece_at(p)[terms - 1] * power_[terms - 1];
#pragma GCC unroll 4
      for (int i = terms - 2; i >= 0; --i) value += piece_at(p)[i] * power_[i];
      return value;
    } else if constexpr (terms == 3) {
      return parabola_integral<double>(piece_at(p), T(0), cells.width(p));
    } else {
      return integral(p, cells.width(p));
    }
  }
  T add_whole(T sum, int64_t p) const {
    if constexpr (!ordering.power_by_power) return static_cast<T>(sum + whole(p));
#pragma GCC unroll 4
    for (int i = terms - 1; i >= 0; --i) sum += piece_at(p)[i] * power_[i];
    return sum;
  }

  static constexpr Ordering ordering =
      order_polynomials(terms, Cells::uniform, user, sizeof(T) == sizeof(double));

 private:
  /// Whole pieces of equal width h integrate to the sum of c[i] h^(i+1) / (i+1).
  static constexpr bool by_powers = ordering.by_powers;

  const T* piece_at(int64_t p) const { return coefficients_ + p * terms_; }

  T offset(T v, int64_t p) const {
    if constexpr (ordering.first_breakpoint_last)
      return v - static_cast<T>(p) * cells.step - cells.first;
    else
      return cells.offset(v, p);
  }
  /// The width of a piece of which a part is taken off: rounded like the offset of that part.
  T width_from_within(int64_t p) const {
    if constexpr (ordering.first_breakpoint_last)
      return static_cast<T>(p + 1) * cells.step - static_cast<T>(p) * cells.step + cells.first -
             cells.first;
    else
      return cells.width(p);
  }

  /// From the piece's breakpoint to t.
  T integral(int64_t p, T t) const {
    const T* const c = piece_at(p);
    if constexpr (terms == 0) {
      T value = 0;
      for (int64_t i = terms_ - 1; i >= 0; --i) value = (value + c[i] / static_cast<T>(i + 1)) * t;
      return value;
    }
    if constexpr (terms == 2) return (c[1] * T(0.5) * t + c[0]) * t;
    if constexpr (terms == 3) return ((c[2] * one_over(T(3)) * t + c[1] * T(0.5)) * t + c[0]) * t;
    if constexpr (terms == 4)
      return (((c[3] * T(0.25) * t + c[2] * one_over(T(3))) * t + c[1] * T(0.5)) * t + c[0]) * t;
  }
  T integral(int64_t p, T a, T b) const {
    if constexpr (terms == 3) return parabola_integral<T>(piece_at(p), a, b);
    return integral(p, b) - integral(p, a);
  }

  const TaskView<T>& task_;
  int64_t terms_;
  const T* coefficients_ = nullptr;
  std::array<T, 4> power_;
};

/// Quadratics of type 1: piece p lies around breakpoint p, between the knots p and p + 1.
template <class T, class Cells, bool user>
class KnotPieces {
  using Wide = std::conditional_t<user, double, T>;

 public:
  KnotPieces(const TaskView<T>& task, Cells cells)
      : cells(cells), last(task.nx - 1), task_(task), knots_(task) {}

  const Cells cells;
  const int64_t last;

  void choose(int64_t f) { coefficients_ = task_.coefficients(f); }
  int64_t piece(T limit, int64_t cell) const {
    if (cell == 0 || cell > last) return cell == 0 ? 0 : last;
    return limit < knots_[cell] ? cell - 1 : cell;
  }

  T between(int64_t p, T a, T b) const { return integral<T>(p, a, b); }
  T to_end(int64_t p, T a) const { return integral<T>(p, a, knots_[p + 1]); }
  Wide from_start(int64_t p, T b) const { return integral<Wide>(p, knots_[p], b); }
  Wide whole(int64_t p) const { return integral<Wide>(p, knots_[p], knots_[p + 1]); }
  T add_whole(T sum, int64_t p) const { return static_cast<T>(sum + whole(p)); }
  static constexpr Ordering ordering = order_others(Cells::uniform && !user ? 2 : 1);

 private:
  template <class Result>
  Result integral(int64_t p, T a, T b) const {
    return parabola_integral<Result>(coefficients_ + 3 * p, cells.offset(a, p), cells.offset(b, p));
  }

  const TaskView<T>& task_;
  Knots<T> knots_;
  const T* coefficients_ = nullptr;
};

/// Steps. Value p holds from breakpoint p on or, where the steps are continuous from the left, up
/// to breakpoint p.
template <class T, class Cells, bool user>
class Steps {
 public:
  /// Where the caller integrates parts, steps from the right go on with the value of the last cell,
  /// else with that of the last breakpoint.
  Steps(const TaskView<T>& task, Cells cells, bool from_left)
      : cells(cells), last(task.nx - 2 + from_left), from_left_(from_left), task_(task) {}

  const Cells cells;
  const int64_t last;

  void choose(int64_t f) { values_ = task_.values(f); }
  int64_t piece(T limit, int64_t cell) const {
    if (!from_left_) return std::max<int64_t>(cell - 1, 0);
    const bool on_breakpoint =
        cell >= 1 && limit == cells.breakpoint(cell - 1) && limit != cells.breakpoint(last);
    return cell - (cell > last) - on_breakpoint;
  }

  T between(int64_t p, T a, T b) const { return (b - a) * values_[p]; }
  T to_end(int64_t p, T a) const { return -cells.offset(a, start(p) + 1) * values_[p]; }
  auto from_start(int64_t p, T b) const {
    return std::conditional_t<user, double, T>(cells.offset(b, start(p))) * values_[p];
  }
  double whole(int64_t p) const { return double{cells.width(start(p))} * values_[p]; }
  T add_whole(T sum, int64_t p) const { return static_cast<T>(sum + whole(p)); }
  static constexpr Ordering ordering = order_others(1);

 private:
  /// The breakpoint where value p begins to hold.
  int64_t start(int64_t p) const { return p - from_left_; }

  bool from_left_;
  const TaskView<T>& task_;
  FunctionValues<T> values_ = {};
};

/// Calls use with the pieces of the task's spline, and returns its answer.
template <bool user, class T, class Use>
auto with_polynomials(const TaskView<T>& task, DFSplineKind kind, const Use& use) {
  // Powers of a tiny or a huge step leave the range: such pieces go term by term.
  const T square = task.step * task.step;
  if (task.uniform && !std::isnormal(square * square / 4)) kind = DFSplineKind::polynomial;
  return with_cells(task, [&]<class Cells>(const Cells& cells) {
    switch (kind) {
      case DFSplineKind::linear:
        return use(Polynomials<T, Cells, 2, user>(task, cells));
      case DFSplineKind::quadratic:
        return use(Polynomials<T, Cells, 3, user>(task, cells));
      case DFSplineKind::cubic:
        return use(Polynomials<T, Cells, 4, user>(task, cells));
      default:
        return use(Polynomials<T, Cells, 0, user>(task, cells));
    }
  });
}
template <bool user, class T, class Use>
auto with_pieces(const TaskView<T>& task, DFSplineKind kind, const Use& use) {
  if (has_polynomials(kind)) return with_polynomials<user>(task, kind, use);
  return with_cells(task, [&]<class Cells>(const Cells& cells) {
    if (kind == DFSplineKind::quadratic_with_knots)
      return use(KnotPieces<T, Cells, user>(task, cells));
    return use(Steps<T, Cells, user>(task, cells, kind == DFSplineKind::steps_from_left));
  });
}

}  // namespace ozr
