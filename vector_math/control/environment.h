// The floating-point environment of a kernel: what the SSE control register and the x87 control
// word hold while it runs, and the way back to the caller's.
#pragma once

#include <xmmintrin.h>

#include <cstdint>

#include "ozr_vector_math.h"

namespace ozr {

enum class SseRegister {
  by_mode,    // flush bits as the thread's mode word asks, rounding as the kernel asks
  plain,      // no flush bits whatever the mode, rounding as the kernel asks
  untouched,  // the caller's
};

enum SseRounding : uint32_t {
  round_nearest = 0,
  round_down = 0x2000,
  round_up = 0x4000,
  round_to_zero = 0x6000
};

struct Environment {
  SseRegister sse = SseRegister::by_mode;
  uint32_t rounding = round_nearest;
  // Precision and rounding fields of the x87 control word: 0x300 for 64-bit significands rounded
  // to nearest, 0x200 for 53-bit ones, 0 to leave the word alone.
  uint16_t x87 = 0;
};

/// The environment of kernels that compute on the x87 unit alone.
inline constexpr Environment extended_environment = {
    .sse = SseRegister::untouched, .rounding = round_nearest, .x87 = 0x300};

/// Sets the registers for the length of its scope. Each is written only when its fields differ from
/// the wanted ones, and then given back whole: the status flags of the SSE register too.
template <Environment environment>
class EnvironmentGuard {
 public:
  EnvironmentGuard() {
    if constexpr (environment.sse != SseRegister::untouched) {
      uint32_t wanted = environment.rounding;
      if constexpr (environment.sse == SseRegister::by_mode) {
        if ((_efnGetMode() & EFN_FLUSH_MASK) == EFN_FLUSH_ON) wanted |= 0x8040;
      }
      constexpr uint32_t fields = 0xE040;  // flush to zero, rounding, denormals are zero
      sse_ = _mm_getcsr();
      sse_changed_ = (sse_ & fields) != wanted;
      if (sse_changed_) _mm_setcsr((sse_ & ~fields) | wanted);
    }
    if constexpr (environment.x87 != 0) {
      constexpr uint16_t fields = 0xF00;
      asm volatile("fnstcw %0" : "=m"(x87_));
      x87_changed_ = (x87_ & fields) != environment.x87;
      if (x87_changed_) load_x87(static_cast<uint16_t>((x87_ & ~fields) | environment.x87));
    }
  }
  ~EnvironmentGuard() {
    if constexpr (environment.x87 != 0) {
      if (x87_changed_) load_x87(x87_);
    }
    if constexpr (environment.sse != SseRegister::untouched) {
      if (sse_changed_) _mm_setcsr(sse_);
    }
  }
  EnvironmentGuard(const EnvironmentGuard&) = delete;
  EnvironmentGuard& operator=(const EnvironmentGuard&) = delete;

 private:
  static void load_x87(uint16_t word) { asm volatile("fldcw %0" : : "m"(word)); }

  [[maybe_unused]] uint32_t sse_;
  [[maybe_unused]] uint16_t x87_;
  [[maybe_unused]] bool sse_changed_;
  [[maybe_unused]] bool x87_changed_;
};

}  // namespace ozr
