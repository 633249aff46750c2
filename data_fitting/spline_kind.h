// What kind of function a task's spline settings mean, for those who evaluate it.
#pragma once

#include "ozr_data_fitting.h"

namespace ozr {

enum class SplineKind {
  none,
  linear,
  quadratic,
  quadratic_with_knots,  // its pieces meet at knots between the breakpoints
  cubic,
  polynomial,       // of any order
  steps_from_left,  // continuous from the left
  steps_from_right,
  look_up,  // defined at the breakpoints only
  outside   // everything comes from the caller
};

inline SplineKind spline_kind(const DFTask1D& task) {
  const int64_t order = task.s_order, type = task.s_type;
  if (order == 2) return SplineKind::linear;
  if (order == 3 && type == 0) return SplineKind::quadratic;
  if (order == 3 && type == 1) return SplineKind::quadratic_with_knots;
  if (order == 4 && type >= 0 && type <= 5 && type != 1) return SplineKind::cubic;
  if (order > 4) return SplineKind::polynomial;
  if (order != 0) return SplineKind::none;
  if (type == DF_STEPS_FROM_LEFT) return SplineKind::steps_from_left;
  if (type == DF_STEPS_FROM_RIGHT) return SplineKind::steps_from_right;
  return type == DF_LOOK_UP ? SplineKind::look_up : SplineKind::outside;
}

inline bool uses_values(SplineKind kind) {
  return kind == SplineKind::steps_from_left || kind == SplineKind::steps_from_right ||
         kind == SplineKind::look_up;
}

}  // namespace ozr
