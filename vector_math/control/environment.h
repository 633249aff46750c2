// The floating-point environment of a kernel: what the SSE control register and the x87 control
// word hold while it runs, and the way back to the caller's.
//
// Callers who trap exceptions by feenableexcept meet none but those that a report raises on
// purpose: while a kernel runs, all are masked. That function and fesetround change both registers,
// and the x87 word tells of it, since to read the SSE register takes longer than many a short call.
#pragma once

#include <xmmintrin.h>

#include <cstdint>
#include <type_traits>

#include "numeric/packs.h"
#include "vector_math/control/thread_state.h"

namespace ozr {

enum class SseRegister {
  by_mode,    // flush bits as the thread's mode word asks, rounding to nearest
  plain,      // no flush bits whatever the mode, rounding to nearest
  untouched,  // the caller's
};

struct Environment {
  SseRegister sse = SseRegister::by_mode;
  // Precision and rounding fields of the x87 control word: 0x300 for 64-bit significands rounded
  // to nearest, 0x200 for 53-bit ones, 0 to leave the word alone.
  uint16_t x87 = 0;
};

template <Environment environment>
inline bool wants_flushing() {
  return environment.sse == SseRegister::by_mode && flushing_is_on();
}

inline constexpr uint16_t x87_fields = 0xF00, all_exceptions = 0x3F;

inline uint16_t x87_control() {
  uint16_t word;
  asm volatile("fnstcw %0" : "=m"(word));
  return word;
}

// What sums tell of the SSE register without a read of it. They stand as instructions, or the
// compiler would know the answers.

/// Whether it flushes nothing. Raises no flag where it flushes arguments and results.
inline bool keeps_subnormals() {
  float x = 0x1p-130f;
  asm volatile("addss %0, %0" : "+x"(x));
  return bits(x) != 0;
}
/// Whether it rounds to nearest. Raises the flag for inexact results, and traps nothing else.
inline bool rounds_to_nearest() {
  // Three quarters and one quarter of the last place.
  static constexpr Float4 b = {0x1.8p-24f, 0x1p-25f, 0, 0}, sums = {0x1.000002p0f, 1, 0, 0};
  Float4 a = {1, 1, 0, 0};
  asm volatile("addps %1, %0" : "+x"(a) : "m"(b));
  return lane_bits(bits(a) == bits(sums)) == 0xF;
}

/// Whether the registers hold what the kernel wants, as nearly all callers' do.
template <Environment environment>
inline bool is_in_force() {
  constexpr uint16_t rounding = 0xC00;
  constexpr uint16_t fields = (environment.x87 != 0 ? x87_fields : rounding) | all_exceptions;
  if ((x87_control() & fields) != (environment.x87 | all_exceptions)) return false;
  if constexpr (environment.sse == SseRegister::untouched) return true;
  return !wants_flushing<environment>() && keeps_subnormals() && rounds_to_nearest();
}

/// Exceptions that the caller traps and that are masked for him, as bits of the two status words.
struct Traps {
  uint16_t sse, x87;
};
[[gnu::tls_model("initial-exec")]] extern constinit thread_local Traps held_traps;

/// Loads the control word. Exceptions that it does not mask would trap in the next instruction if
/// their flags were left.
void load_x87_control(uint16_t word);

/// Sets the registers for the length of its scope, and gives them back. Where the flush or rounding
/// bits of the SSE register had to change, it is given back whole, with its status flags; else the
/// flags stay, but for those of trapped exceptions.
template <Environment environment>
class EnvironmentGuard {
 public:
  EnvironmentGuard() : sse_(_mm_getcsr()), x87_(x87_control()), outer_(held_traps) {
    traps_ = {static_cast<uint16_t>(~sse_ >> 7 & all_exceptions),
              static_cast<uint16_t>(~x87_ & all_exceptions)};
    uint32_t sse = sse_ | all_exceptions << 7;
    if constexpr (environment.sse != SseRegister::untouched)
      sse = (sse & ~sse_fields) | (wants_flushing<environment>() ? flush_bits : 0);
    uint16_t x87 = x87_ | all_exceptions;
    if constexpr (environment.x87 != 0) x87 = (x87 & ~x87_fields) | environment.x87;
    if (sse != sse_) _mm_setcsr(sse);
    if (x87 != x87_) load_x87_control(x87);
    sse_changed_ = sse != sse_, x87_changed_ = x87 != x87_;
    if ((traps_.sse | traps_.x87) != 0) held_traps = traps_;
  }
  ~EnvironmentGuard() {
    held_traps = outer_;
    if (x87_changed_) load_x87_control(x87_);
    if (!sse_changed_) return;
    const uint32_t now = _mm_getcsr();
    const bool masks_alone = ((now ^ sse_) & sse_fields) == 0;
    _mm_setcsr(masks_alone ? sse_ | (now & all_exceptions & ~traps_.sse) : sse_);
  }
  EnvironmentGuard(const EnvironmentGuard&) = delete;
  EnvironmentGuard& operator=(const EnvironmentGuard&) = delete;

 private:
  // Flush to zero, denormals are zero; with the rounding.
  static constexpr uint32_t flush_bits = 0x8040, sse_fields = 0xE040;

  uint32_t sse_;
  uint16_t x87_;
  Traps traps_, outer_;
  bool sse_changed_, x87_changed_;
};

/// Gives the caller's traps back for the length of its scope: while his own callback runs, and
/// while an exception is raised on purpose.
class WithTraps {
 public:
  WithTraps() : traps_(held_traps) {
    if (!any()) return;
    held_traps = {};
    _mm_setcsr(_mm_getcsr() & ~(uint32_t{traps_.sse} * 0x81));  // the masks, and their flags
    load_x87_control(x87_control() & ~traps_.x87);
  }
  ~WithTraps() {
    if (!any()) return;
    held_traps = traps_;
    _mm_setcsr(_mm_getcsr() | all_exceptions << 7);
    load_x87_control(x87_control() | all_exceptions);
  }
  WithTraps(const WithTraps&) = delete;
  WithTraps& operator=(const WithTraps&) = delete;

 private:
  bool any() const { return (traps_.sse | traps_.x87) != 0; }
  Traps traps_;
};

template <Environment environment, class... Arguments>
[[gnu::noinline, gnu::cold]] void run_guarded(void (*function)(Arguments...),
                                              Arguments... arguments) {
  const EnvironmentGuard<environment> guard;
  function(arguments...);
}

/// Calls a function in the environment. It must not be inlined: the compiler would move its
/// arithmetic across the writes of the registers.
template <Environment environment, class... Arguments>
inline void run_in(void (*function)(Arguments...), std::type_identity_t<Arguments>... arguments) {
  if (is_in_force<environment>()) [[likely]]
    return function(arguments...);
  run_guarded<environment>(function, arguments...);
}

}  // namespace ozr
