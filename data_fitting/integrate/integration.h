// A call of the integration: what it asks for, and the work on one block of its pairs of limits.
#pragma once

#include <limits>

#include "data_fitting/evaluation.h"
#include "data_fitting/integrate/pieces.h"

namespace ozr {

/// Sums of middle pieces, for pairs that mostly go from around one breakpoint to around another:
/// for each function the inner sum, of the pieces from `first` to before `end`, and the outer one,
/// of one more piece at each end.
template <class T>
struct Span {
  int64_t first = 0, end = 0;
  const T* sums = nullptr;  // null when there is no span
};

template <class T>
struct Integration {
  const TaskView<T>& task;
  SplineKind kind;
  int64_t functions;
  std::array<Sites<T>, 2> limits;  // left and right
  std::array<CellSearch<T>, 2> searches;
  T* r;
  int64_t pair_stride, function_stride;
  const CallersSplines<DFIntegrCallback>& user;
  Span<T> span = {};

  bool has_polynomials() const {
    return !uses_values(kind) && kind != SplineKind::quadratic_with_knots;
  }
};

constexpr int64_t block_pairs = 128;

template <class T>
struct PairBlock {
  int64_t first, count;
  std::array<const T*, 2> limit;
  int64_t cell[2][block_pairs];
  T spread[2][block_pairs];
};

/// A pair of limits from the lower to the upper one.
template <class T>
struct Interval {
  T a, b;
  int64_t cell_a, cell_b;
  T sign;  // -1 where the pair goes down, a NaN where a limit is one
};

template <class T>
Interval<T> interval(const PairBlock<T>& block, int64_t i) {
  const T a = block.limit[0][i], b = block.limit[1][i];
  const int64_t cell_a = block.cell[0][i], cell_b = block.cell[1][i];
  if (b >= a) return {a, b, cell_a, cell_b, 1};
  return {b, a, cell_b, cell_a, b < a ? -1 : std::numeric_limits<T>::quiet_NaN()};
}

/// Adds `count` whole pieces to the value: the first one and those above it or, with a step of -1,
/// below it.
template <Sums sums, class T, class Pieces>
T add_pieces(const Pieces& pieces, T value, int64_t first, int64_t count, int64_t step = 1) {
  int64_t i = 0;
  if (sums.count > 1 && count >= sums.group) {
    T part[sums.count] = {value};
    for (; i + sums.group <= count; i += sums.group)
      for (int k = 0; k < sums.group; ++k) {
        T& sum = part[k % sums.count];
        const int64_t p = first + (i + k) * step;
        sum = sums.count == 2 && k == 0 ? pieces.add_whole(sum, p)
                                        : static_cast<T>(sum + pieces.whole(p));
      }
    for (int half = sums.count / 2; half > 0; half /= 2)
      for (int k = 0; k < half; ++k) part[k] += part[k + half];
    value = part[0];
  }
  for (; i < count; ++i) value = pieces.add_whole(value, first + i * step);
  return value;
}

/// Adds the integral from a in piece pa to b in piece pb. A piece below pa belongs to a limit that
/// is no number, or was found by a search that went wrong.
template <Run run, class T, class Pieces>
T add_integral(const Pieces& pieces, T value, T a, int64_t pa, T b, int64_t pb) {
  if (pa >= pb) return value + pieces.between(pa, a, b);
  value += pieces.to_end(pa, a);
  value = add_pieces<Pieces::sums(run)>(pieces, value, pa + 1, pb - pa - 1);
  return static_cast<T>(value + pieces.from_start(pb, b));
}

/// The integral with the help of the span, where it covers most of the way.
template <class T, class Pieces>
T integral_around_span(const Pieces& pieces, const Span<T>& span, int64_t f, T a, int64_t pa, T b,
                       int64_t pb) {
  const T inner = span.sums[2 * f], outer = span.sums[2 * f + 1];
  constexpr Sums order = Pieces::sums(Run::around_span);
  const auto [first, end] = std::pair(span.first, span.end);
  if (pa >= pb) return pieces.between(pa, a, b);
  if (pa < first - 1 && pb > end) {
    const T before = add_pieces<order>(pieces, pieces.to_end(pa, a), pa + 1, first - pa - 2);
    return add_pieces<order>(pieces, before + outer, end + 1, pb - end - 1) +
           pieces.from_start(pb, b);
  }
  const bool covers = pa < first && pb >= end;
  if (!covers && std::abs(pa - first) + std::abs(pb - end) > end - first)
    return add_integral<Run::beside_span>(pieces, T(0), a, pa, b, pb);

  const T before =
      pa < first ? add_pieces<order>(pieces, pieces.to_end(pa, a), pa + 1, first - pa - 1)
                 : 0 - add_pieces<order>(pieces, pieces.from_start(pa, a), pa - 1, pa - first, -1);
  const T value = before + inner;
  if (pb >= end) return add_pieces<order>(pieces, value, end, pb - end) + pieces.from_start(pb, b);
  return value - add_pieces<order>(pieces, T(0), end - 1, end - pb - 1, -1) - pieces.to_end(pb, b);
}

/// Every function, pair by pair: integral(pieces, f, a, pa, b, pb) goes from a in piece pa up to b
/// in piece pb. Beyond the partition, the first and the last piece go on.
template <class T, class Pieces, class Integral>
void integrate_pieces(const Integration<T>& in, const PairBlock<T>& block, Pieces pieces,
                      Integral integral) {
  for (int64_t f = 0; f < in.functions; ++f) {
    pieces.choose(f);
    T* const r = in.r + f * in.function_stride + block.first * in.pair_stride;
    for (int64_t i = 0; i < block.count; ++i) {
      const auto [a, b, cell_a, cell_b, sign] = interval(block, i);
      const T value = integral(pieces, f, a, pieces.piece(a, cell_a), b, pieces.piece(b, cell_b));
      r[i * in.pair_stride] = sign < 0 ? 0 - value : value;
    }
  }
}

/// Pair by pair, the parts left of the partition, right of it and inside, each by the caller's
/// callback or, without one, by the spline. Row 0 is where callbacks write, and row i + 1 gets the
/// integrals of pair i. Returns the first negative status, or that of the last callback.
template <class T, class Pieces>
int32_t integrate_parts(const Integration<T>& in, const PairBlock<T>& block, Pieces pieces,
                        T* rows) {
  const int64_t nx = in.task.nx, functions = in.functions;
  const T first = pieces.cells.breakpoint(0), last = pieces.cells.breakpoint(nx - 1);
  using enum CallersSplines<DFIntegrCallback>::Side;
  int32_t status = DF_OK;
  std::fill_n(rows, functions, T(0));
  for (int64_t i = 0; i < block.count; ++i) {
    T* const row = rows + (i + 1) * functions;
    std::fill_n(row, functions, T(0));
    const auto [a, b, cell_a, cell_b, sign] = interval(block, i);
    const int64_t pa = pieces.piece(a, cell_a), pb = pieces.piece(b, cell_b);

    const auto add_part = [&](int side, T from, int64_t from_cell, int64_t from_piece, T to,
                              int64_t to_cell, int64_t to_piece) {
      if (const auto& user = in.user[side]; user.callback != nullptr) {
        const int64_t one = 1;
        status = user.callback(&one, &from_cell, &from, &to_cell, &to, rows, user.params);
        for (int64_t f = 0; f < functions; ++f) row[f] += rows[f];
        return status >= 0;
      }
      for (int64_t f = 0; f < functions; ++f) {
        pieces.choose(f);
        row[f] = add_integral<Run::plain>(pieces, row[f], from, from_piece, to, to_piece);
      }
      return true;
    };
    if (cell_a == 0 && !add_part(left, a, 0, 0, smaller(b, first), 0, 0)) return status;
    if (cell_b == nx && !add_part(right, larger(a, last), nx, pieces.last, b, nx, pieces.last))
      return status;
    if (cell_a < nx && cell_b > 0 &&
        !add_part(inside, larger(a, first), cell_a, pa, smaller(b, last), cell_b, pb))
      return status;
    for (int64_t f = 0; f < functions; ++f) row[f] *= sign;
  }
  return status;
}

/// Calls use with the pieces of the task's spline, and returns its answer.
template <bool user, class T, class Use>
int32_t with_polynomials(const Integration<T>& in, Use use) {
  return with_cells(in.task, [&]<class Cells>(const Cells& cells) {
    switch (in.kind) {
      case SplineKind::linear:
        return use(Polynomials<T, Cells, 2, user>(in.task, cells));
      case SplineKind::quadratic:
        return use(Polynomials<T, Cells, 3, user>(in.task, cells));
      case SplineKind::cubic:
        return use(Polynomials<T, Cells, 4, user>(in.task, cells));
      default:
        return use(Polynomials<T, Cells, 0, user>(in.task, cells));
    }
  });
}
template <bool user, class T, class Use>
int32_t with_pieces(const Integration<T>& in, Use use) {
  if (in.has_polynomials()) return with_polynomials<user>(in, use);
  return with_cells(in.task, [&]<class Cells>(const Cells& cells) {
    if (in.kind == SplineKind::quadratic_with_knots)
      return use(KnotPieces<T, Cells, user>(in.task, cells));
    return use(Steps<T, Cells, user>(in.task, cells, in.kind == SplineKind::steps_from_left));
  });
}

/// The pairs from `first` on, at most a block. rows has room for one pair more, and is used only
/// where callbacks are asked; of a block that fails, no result arrives.
template <class T>
int32_t integrate_block(const Integration<T>& in, int64_t first, int64_t count,
                        std::array<int64_t, 2>& sorted_from, T* rows) {
  PairBlock<T> block;
  block.first = first, block.count = count;
  int32_t status = DF_OK;
  for (const int side : {0, 1}) {
    const Sites<T>& limits = in.limits[side];
    block.limit[side] = limits.run(first, count, block.spread[side]);
    status = find_cells(in.searches[side], count, block.limit[side], sorted_from[side],
                        block.cell[side]);
    if (status < 0) return status;
  }
  if (!in.user.any()) {
    if (in.functions == 0) return status;
    if (in.span.sums != nullptr)
      return with_polynomials<false>(in, [&](const auto& polynomials) {
        integrate_pieces(in, block, polynomials,
                         [&](const auto& pieces, int64_t f, T a, int64_t pa, T b, int64_t pb) {
                           return integral_around_span(pieces, in.span, f, a, pa, b, pb);
                         });
        return DF_OK;
      });
    return with_pieces<false>(in, [&](const auto& all) {
      integrate_pieces(in, block, all,
                       [](const auto& pieces, int64_t, T a, int64_t pa, T b, int64_t pb) {
                         return add_integral<Run::plain>(pieces, T(0), a, pa, b, pb);
                       });
      return DF_OK;
    });
  }
  status = with_pieces<true>(
      in, [&](const auto& pieces) { return integrate_parts(in, block, pieces, rows); });
  if (status < 0) return status;
  for (int64_t i = 0; i < count; ++i)
    for (int64_t f = 0; f < in.functions; ++f)
      in.r[(first + i) * in.pair_stride + f * in.function_stride] =
          rows[(i + 1) * in.functions + f];
  return status;
}

}  // namespace ozr
