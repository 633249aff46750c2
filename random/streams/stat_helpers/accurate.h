#pragma once

#include "ozr_vector_math.h"

namespace ozr {

/// The value of a function at one number, by its accurate kernel. Subnormal numbers are kept
/// whatever the thread's mode says of them.
inline double accurate(void (*const (&kernels)[3])(int32_t, const double*, double*), double x) {
  const uint32_t mode = _efnSetMode(EFN_FLUSH_OFF);
  kernels[1](1, &x, &x);
  _efnSetMode(mode);
  return x;
}

}  // namespace ozr
