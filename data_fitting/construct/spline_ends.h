// Boundary conditions, and the checks that all cubic constructions begin with.
#pragma once

#include <iterator>

#include "data_fitting/construct/construction.h"

namespace ozr {

enum class End { open, not_a_knot, free, first_derivative, second_derivative, periodic };

struct Ends {
  int64_t bc_type;
  End left, right;

  bool periodic() const { return left == End::periodic; }
  /// Whether derivatives are given, the left one as bc[0] and the right one as bc[1].
  bool given() const { return left == End::first_derivative || left == End::second_derivative; }
};

/// The conditions that a task may ask for; null where there is no such type.
inline const Ends* find_ends(int64_t bc_type) {
  static constexpr Ends known[] = {
      {DF_NO_CONDITION, End::open, End::open},
      {DF_NOT_A_KNOT, End::not_a_knot, End::not_a_knot},
      {DF_FREE_END, End::free, End::free},
      {DF_FIRST_LEFT + DF_FIRST_RIGHT, End::first_derivative, End::first_derivative},
      {DF_FIRST_LEFT + DF_SECOND_RIGHT, End::first_derivative, End::second_derivative},
      {DF_SECOND_LEFT + DF_FIRST_RIGHT, End::second_derivative, End::first_derivative},
      {DF_SECOND_LEFT + DF_SECOND_RIGHT, End::second_derivative, End::second_derivative},
      {DF_PERIODIC, End::periodic, End::periodic},
  };
  const Ends* const found = std::find_if(std::begin(known), std::end(known),
                                         [=](const Ends& e) { return e.bc_type == bc_type; });
  return found == std::end(known) ? nullptr : found;
}

/// What a cubic construction asks of a task beyond what all of them do.
struct CubicNeeds {
  int64_t breakpoints;
  bool inner_conditions = false;  // and a boundary value, when periodic
  bool allows_open_ends = false;
};

/// Finds the conditions at the ends, too.
inline int32_t check_cubic(const DFTask1D* task, const CubicNeeds& needs, Ends& found) {
  if (task == nullptr) return DF_NO_TASK;
  if (task->nx < needs.breakpoints) return DF_BAD_NX;
  if (!is_layout(task->yhint)) return DF_BAD_YHINT;
  const Ends* const ends = find_ends(task->bc_type);
  if (ends == nullptr || (ends->left == End::open && !needs.allows_open_ends))
    return DF_BAD_BC_TYPE;
  found = *ends;
  // Periodic splines of the default and the Hermite type (0 and 3) have a boundary value. A task of
  // these types must bring it whatever is built.
  const bool periodic_value = needs.inner_conditions || task->s_type == 0 || task->s_type == 3;
  if (task->bc == nullptr && (ends->given() || (ends->periodic() && periodic_value)))
    return DF_BAD_BC;
  if (const int32_t status = missing_arrays(*task); status != DF_OK) return status;
  return needs.inner_conditions && task->ic == nullptr ? DF_BAD_IC : DF_OK;
}

/// An equation for the derivative at an end: diagonal * d_end + neighbour * d_next = value.
template <class T>
struct EndRow {
  T diagonal, neighbour, value;

  T solve(T next) const { return neighbour == 0 ? value : (value - neighbour * next) / diagonal; }
};

/// The row of every condition but the periodic and the open one, from the chords' slopes in the end
/// cell and in the one beside it.
///
///   free                2 d_e + d_n = 3 m_e
///   second derivative   2 d_e + d_n = 3 m_e -+ h_e bc / 2
///   not-a-knot          w_n d_e + W d_n = (w_e^2 m_n + w_n (w_e + 2 W) m_e) / W,  W = w_e + w_n
///
/// The last is the equality of the third derivatives of both cells, with the derivative behind them
/// eliminated by the row of breakpoint n.
template <class T, class Cells>
EndRow<T> end_row(End end, bool right, const Cells& cells, int64_t nx, T slope, T next_slope,
                  const T* bc) {
  const int64_t e = right ? nx - 2 : 0, n = right ? nx - 3 : 1;
  switch (end) {
    case End::first_derivative:
      return {1, 0, bc[right]};
    case End::second_derivative: {
      const T bend = T(0.5) * cells.width(e) * bc[right];
      return {2, 1, right ? slope * 3 + bend : slope * 3 - bend};
    }
    case End::not_a_knot: {
      const T own = cells.weight(e), next = cells.weight(n), both = cells.weight_at(right ? e : n);
      return {next, both, (own * own * next_slope + slope * next * (own + 2 * both)) / both};
    }
    default:
      return {2, 1, slope * 3};
  }
}

}  // namespace ozr
