#include "vector_math/control/environment.h"

namespace ozr {

constinit thread_local Traps held_traps = {};

void load_x87_control(uint16_t word) {
  if ((x87_control() & word & all_exceptions) == all_exceptions) {
    asm volatile("fldcw %0" : : "m"(word));
    return;
  }
  struct {
    uint32_t control, status, others[5];
  } x87;
  asm volatile("fnstenv %0" : "=m"(x87));  // of all ways to the flags the one that traps nothing
  constexpr uint32_t summary = 0x8080;     // set while an exception waits to trap
  x87.control = word;
  x87.status &= ~(summary | (~word & all_exceptions));
  asm volatile("fldenv %0" : : "m"(x87));
}

}  // namespace ozr
