// Boundary conditions of cubic splines, and the checks that all cubic constructions begin with.
#pragma once

#include "data_fitting/construct/cells.h"

namespace ozr {

enum class End { not_a_knot, free, first_derivative, second_derivative, periodic, open };

struct Ends {
  End left, right;
  bool periodic() const { return left == End::periodic; }
};

/// What a construction asks of a task beyond what all of them do.
struct CubicNeeds {
  int64_t breakpoints;
  bool inner_conditions = false;  // and, when periodic, a boundary value
  bool allows_no_condition = false;
};

/// Finds the boundary conditions of a task that can be built, or says what is wrong with it.
inline int32_t check_cubic(const DFTask1D* task, const CubicNeeds& needs, Ends& ends) {
  if (task == nullptr) return DF_NO_TASK;
  if (task->nx < needs.breakpoints) return DF_BAD_NX;
  if (!is_layout(task->yhint)) return DF_BAD_YHINT;
  bool needs_bc = true;
  switch (task->bc_type) {
    case DF_NO_CONDITION:
      if (!needs.allows_no_condition) return DF_BAD_BC_TYPE;
      ends = {End::open, End::open}, needs_bc = false;
      break;
    case DF_NOT_A_KNOT:
      ends = {End::not_a_knot, End::not_a_knot}, needs_bc = false;
      break;
    case DF_FREE_END:
      ends = {End::free, End::free}, needs_bc = false;
      break;
    case DF_FIRST_LEFT + DF_FIRST_RIGHT:
      ends = {End::first_derivative, End::first_derivative};
      break;
    case DF_FIRST_LEFT + DF_SECOND_RIGHT:
      ends = {End::first_derivative, End::second_derivative};
      break;
    case DF_SECOND_LEFT + DF_FIRST_RIGHT:
      ends = {End::second_derivative, End::first_derivative};
      break;
    case DF_SECOND_LEFT + DF_SECOND_RIGHT:
      ends = {End::second_derivative, End::second_derivative};
      break;
    case DF_PERIODIC:
      // Tasks of the default and of the Hermite type (0 and 3) are refused by every construction.
      ends = {End::periodic, End::periodic};
      needs_bc = needs.inner_conditions || task->s_type == 0 || task->s_type == 3;
      break;
    default:
      return DF_BAD_BC_TYPE;
  }
  if (needs_bc && task->bc == nullptr) return DF_BAD_BC;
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
/// cell and in the one beside it. bc is the end's own boundary value.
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
