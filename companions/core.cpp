// The core library: aligned memory and the reproducibility branch. linear_algebra.cpp is part of
// it.
#include <malloc.h>

#include <atomic>
#include <cstdint>
#include <cstdlib>

#include "ozr_types.h"

namespace {

/// The last large blocks that were given back wait here for the next calls. The heap would return
/// them to the system, and this clears each page again when it is touched: that can take longer
/// than the call itself.
constexpr size_t smallest_spare = size_t{1} << 16, largest_spare = size_t{1} << 24;
std::atomic<void*> spares[8];

/// A block that is hardly larger than it has to be, or null: others fit the calls that left them.
void* take_spare(size_t size) {
  if (size < smallest_spare || size > largest_spare) return nullptr;
  for (std::atomic<void*>& spare : spares) {
    void* const block = spare.exchange(nullptr);
    if (block == nullptr) continue;
    const size_t room = malloc_usable_size(block);
    if (size <= room && room / 8 * 7 <= size) return block;
    void* none = nullptr;
    if (!spare.compare_exchange_strong(none, block)) std::free(block);
  }
  return nullptr;
}

/// Frees the block, or the one that waits longest.
void give_back(void* block) {
  const size_t room = malloc_usable_size(block);
  if (smallest_spare <= room && room <= largest_spare)
    for (std::atomic<void*>& spare : spares)
      if (block != nullptr) block = spare.exchange(block);
  std::free(block);
}

}  // namespace

extern "C" {

/// The content is undefined; null means that there is no memory. A block of 0 bytes is one too.
///
/// It begins on the first border behind the beginning of what malloc gives, whose address stands
/// right before it. std::aligned_alloc would cut the piece out of the heap and mend the heap again
/// each time, which takes five times as long.
OZR_EXPORT void* ozr_serv_allocate(int64_t bytes, int32_t alignment) {
  const auto unit = static_cast<size_t>(alignment);
  if (bytes < 0 || static_cast<size_t>(bytes) > SIZE_MAX - unit) return nullptr;
  const size_t size = static_cast<size_t>(bytes) + unit;
  void* whole = take_spare(size);
  if (whole == nullptr) whole = std::malloc(size);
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
  give_back(distance <= largest_unit ? before : block);
}

/// Branch 1: the processor's own type decides.
OZR_EXPORT int32_t ozr_serv_cbwr_get(int32_t) { return 1; }
OZR_EXPORT int32_t ozr_serv_cbwr_get_nolock(int32_t) { return 1; }
}
