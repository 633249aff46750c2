// Kernels of vector math for the use of generators and of statistical functions. They keep
// subnormal numbers, whatever the thread's mode says of them.
#pragma once

#include "ozr_vector_math.h"

namespace ozr {

template <class Kernel, class... Arguments>
inline void call(Kernel kernel, Arguments... arguments) {
  const uint32_t mode = _efnSetMode(EFN_FLUSH_OFF);
  kernel(arguments...);
  _efnSetMode(mode);
}

/// The value of a function at one number, by its accurate kernel.
template <class Kernel, class Real, class... More>
inline Real accurate(Kernel (&kernels)[3], Real x, More... more) {
  Real r;
  call(kernels[1], 1, &x, more..., &r);
  return r;
}

}  // namespace ozr
