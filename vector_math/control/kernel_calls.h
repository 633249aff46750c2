// Kernels of vector math for the use of generators and of statistical functions. They keep
// subnormal numbers, whatever the thread's mode says of them.
#pragma once

#include "vector_math/control/function_record.h"
#include "vector_math/control/thread_state.h"

namespace ozr {

/// While it stands, kernels on the thread keep subnormal numbers. It writes nothing where the mode
/// says so already: for a single number two writes take as long as its logarithm.
class SubnormalGuard {
 public:
  SubnormalGuard() : changes_((efn_GetThreadState().mode & EFN_FLUSH_MASK) != EFN_FLUSH_OFF) {
    if (changes_) mode_ = _efnSetMode(EFN_FLUSH_OFF);
  }
  ~SubnormalGuard() {
    if (changes_) _efnSetMode(mode_);
  }
  SubnormalGuard(const SubnormalGuard&) = delete;
  SubnormalGuard& operator=(const SubnormalGuard&) = delete;

 private:
  bool changes_;
  uint32_t mode_;
};

template <class Kernel, class... Arguments>
inline void call(Kernel kernel, Arguments... arguments) {
  const SubnormalGuard guard;
  kernel(arguments...);
}

/// The value of a function at one number, by its accurate kernel.
template <class Kernel, class Real, class... More>
inline Real accurate(Kernel (&kernels)[3], Real x, More... more) {
  Real r;
  call(kernels[ha_slot], 1, &x, more..., &r);
  return r;
}

}  // namespace ozr
