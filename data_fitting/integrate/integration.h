// A call of the integration: what it asks for, and the work on one block of its pairs of limits.
#pragma once

#include <limits>

#include "data_fitting/integrate/sums.h"

namespace ozr {

template <class T>
struct Integration {
  const TaskView<T>& task;
  int64_t functions;
  std::array<Sites<T>, 2> limits;  // left and right
  std::array<const CellSearch<T>*, 2> searches;
  T* r;
  int64_t pair_stride, function_stride;
};

constexpr int64_t block_pairs = 128;

template <class T>
struct PairBlock {
  int64_t first, count;
  std::array<const T*, 2> limit;
  int64_t cell[2][block_pairs];
  T room[2][block_pairs];  // for limits that have to be made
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

/// Whether many pieces lie between the limits of the block's pairs.
template <class T>
bool are_long(const PairBlock<T>& block, int64_t nx) {
  constexpr int64_t many = 24;
  if (nx <= many) return false;
  int64_t pieces = 0;
  for (int64_t i = 0; i < block.count; ++i) pieces += std::abs(block.cell[1][i] - block.cell[0][i]);
  return pieces > many * block.count;
}

/// One function whose whole pieces are added in two sums, which stand in one pack. Four pairs go
/// side by side, since each addition waits for the one before it. The last pair fills up the last
/// four.
template <class Pieces, class Wholes>
void integrate_fours(const PairBlock<double>& block, const Pieces& pieces, const Wholes& wholes,
                     double* r, int64_t stride) {
  const auto two_wholes = [&](int64_t p) {
    if constexpr (std::is_same_v<Wholes, ListedWholes<Pieces>>)
      return load<Double2>(wholes.integral + p);
    else
      return Double2{wholes.whole(p), wholes.whole(p + 1)};
  };
  for (int64_t i = 0; i < block.count; i += 4) {
    Interval<double> pair[4];
    int64_t first[4], end[4], shortest = pieces.last;
    Double2 sums[4];
    for (int k = 0; k < 4; ++k) {
      pair[k] = interval(block, std::min(i + k, block.count - 1));
      const auto& [a, b, cell_a, cell_b, sign] = pair[k];
      first[k] = pieces.piece(a, cell_a) + 1, end[k] = pieces.piece(b, cell_b);
      sums[k] = Double2{pieces.to_end(first[k] - 1, a), 0};
      shortest = std::min(shortest, end[k] - first[k]);
    }
    int64_t done = 0;
    for (; done + 2 <= shortest; done += 2)
#pragma GCC unroll 4  // keeps the sums in registers
      for (int k = 0; k < 4; ++k) sums[k] += two_wholes(first[k] + done);
    for (int k = 0; k < 4; ++k) {
      const auto& [a, b, cell_a, cell_b, sign] = pair[k];
      int64_t p = first[k] + done;
      for (; p + 2 <= end[k]; p += 2) sums[k] += two_wholes(p);
      double value = sums[k][0] + sums[k][1];
      if (p < end[k]) value += wholes.whole(p);
      value = end[k] < first[k] ? 0 + pieces.between(first[k] - 1, a, b)
                                : value + pieces.from_start(end[k], b);
      r[std::min(i + k, block.count - 1) * stride] = sign < 0 ? 0 - value : value;
    }
  }
}

/// Every function, pair by pair. Beyond the partition, the first and the last piece go on.
template <class T, class Pieces>
void integrate_pieces(const Integration<T>& in, const PairBlock<T>& block, Pieces& pieces,
                      const WholePieces<Pieces>& wholes, const Span<T>& span) {
  constexpr bool has_two_sums =
      sizeof(T) == sizeof(double) && Pieces::ordering.sums[plain_run].count == 2;
  const bool fours = has_two_sums && span.empty() && are_long(block, in.task.nx);
  for (int64_t f = 0; f < in.functions; ++f) {
    pieces.choose(f);
    T* const r = in.r + f * in.function_stride + block.first * in.pair_stride;
    if constexpr (has_two_sums) {
      if (fours) {
        if (wholes.taken())
          integrate_fours(block, pieces, wholes.of_function(f, pieces), r, in.pair_stride);
        else
          integrate_fours(block, pieces, pieces, r, in.pair_stride);
        continue;
      }
    }
    const auto each_pair = [&](auto integral) {
      for (int64_t i = 0; i < block.count; ++i) {
        const auto [a, b, cell_a, cell_b, sign] = interval(block, i);
        const T value = integral(a, pieces.piece(a, cell_a), b, pieces.piece(b, cell_b));
        r[i * in.pair_stride] = sign < 0 ? 0 - value : value;
      }
    };
    if (wholes.taken()) {
      const auto listed = wholes.of_function(f, pieces);
      each_pair([&](T a, int64_t pa, T b, int64_t pb) {
        return add_integral<plain_run>(pieces, listed, T(0), a, pa, b, pb);
      });
    } else if (span.empty()) {
      each_pair([&](T a, int64_t pa, T b, int64_t pb) {
        return add_integral<plain_run>(pieces, pieces, T(0), a, pa, b, pb);
      });
    } else {
      each_pair(
          [&](T a, int64_t pa, T b, int64_t pb) { return span.integral(pieces, f, a, pa, b, pb); });
    }
  }
}

/// Pair by pair, the parts left of the partition, right of it and inside, each by the caller's
/// callback or, without one, by the spline. Row 0 is where callbacks write, and row i + 1 gets the
/// integrals of pair i. Returns the first negative status, or that of the last callback; of a block
/// that fails, no result arrives.
template <class T, class Pieces>
int32_t integrate_parts(const Integration<T>& in, const PairBlock<T>& block, Pieces& pieces,
                        const CallersSplines<DFIntegrCallback>& callers, T* rows) {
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
      if (const auto& user = callers[side]; user.callback != nullptr) {
        const int64_t one = 1;
        status = user.callback(&one, &from_cell, &from, &to_cell, &to, rows, user.params);
        for (int64_t f = 0; f < functions; ++f) row[f] += rows[f];
        return status >= 0;
      }
      for (int64_t f = 0; f < functions; ++f) {
        pieces.choose(f);
        row[f] = add_integral<plain_run>(pieces, row[f], from, from_piece, to, to_piece);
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
  for (int64_t i = 0; i < block.count; ++i)
    for (int64_t f = 0; f < functions; ++f)
      in.r[(block.first + i) * in.pair_stride + f * in.function_stride] =
          rows[(i + 1) * functions + f];
  return status;
}

/// The limits of the block's pairs and their cells.
template <class T>
int32_t find_limits(const Integration<T>& in, std::array<SearchState, 2>& state,
                    PairBlock<T>& block) {
  int32_t status = DF_OK;
  for (const int side : {0, 1}) {
    block.limit[side] = in.limits[side].run(block.first, block.count, block.room[side]);
    status = find_cells(*in.searches[side], block.count, block.limit[side], state[side],
                        block.cell[side]);
    if (status < 0) return status;
  }
  return status;
}

/// Calls use(block, status) for the blocks of the pairs from `first` to before `end`, where the
/// status is that of the search. Returns the answer for the last block, or the first negative
/// status.
template <class T, class Use>
int32_t each_block(const Integration<T>& in, int64_t first, int64_t end, const Use& use) {
  std::array<SearchState, 2> state = {};
  PairBlock<T> block;
  int32_t status = DF_OK;
  for (; first < end && status >= 0; first += block_pairs) {
    block.first = first, block.count = std::min(block_pairs, end - first);
    status = find_limits(in, state, block);
    if (status >= 0) status = use(block, status);
  }
  return status;
}

}  // namespace ozr
