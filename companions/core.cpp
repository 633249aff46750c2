// The core library: aligned memory and the reproducibility branch. linear_algebra.cpp is part of
// it.
#include <cstdint>
#include <cstdlib>

#include "ozr_types.h"

extern "C" {

/// The content is undefined; null means that there is no memory. A block of 0 bytes is one too.
///
/// It begins on the first border behind the beginning of what malloc gives, whose address stands
/// right before it. std::aligned_alloc would cut the piece out of the heap and mend the heap again
/// each time, which takes five times as long.
OZR_EXPORT void* ozr_serv_allocate(int64_t bytes, int32_t alignment) {
  const auto unit = static_cast<size_t>(alignment);
  if (bytes < 0 || static_cast<size_t>(bytes) > SIZE_MAX - unit) return nullptr;
  void* const whole = std::malloc(static_cast<size_t>(bytes) + unit);
  if (whole == nullptr) return nullptr;
  const uintptr_t border = (reinterpret_cast<uintptr_t>(whole) + unit) & ~(unit - 1);
  auto* const block = reinterpret_cast<void**>(border);
  block[-1] = whole;
  return block;
}

/// Streams also keep blocks that programs have from malloc. Before those stands their size, which
/// is no address nearby.
OZR_EXPORT void ozr_serv_deallocate(void* block) {
  if (block == nullptr) return;
  constexpr uintptr_t largest_unit = 4096;
  void* const before = static_cast<void**>(block)[-1];
  const uintptr_t distance =
      reinterpret_cast<uintptr_t>(block) - reinterpret_cast<uintptr_t>(before);
  std::free(distance <= largest_unit ? before : block);
}

/// Branch 1: the processor's own type decides.
OZR_EXPORT int32_t ozr_serv_cbwr_get(int32_t) { return 1; }
OZR_EXPORT int32_t ozr_serv_cbwr_get_nolock(int32_t) { return 1; }
}
