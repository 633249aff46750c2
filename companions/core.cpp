// The core library: aligned memory and the reproducibility branch. linear_algebra.cpp is part of
// it.
#include <malloc.h>

#include <atomic>
#include <cstdint>
#include <cstdlib>

#include "ozr_types.h"

namespace {

// Blocks that were given back wait for the next ones of their size. The heap takes longer to cut a
// small aligned piece out, and to mend itself again, than many a call; and large ones it returns to
// the system, which clears each of their pages anew.

constexpr size_t largest_small = size_t{1} << 16, most_waiting = size_t{1} << 25;
std::atomic<void*> small_blocks[64], large_blocks[8];
std::atomic<size_t> waiting;  // bytes of the large ones

std::atomic<void*>& place_of_small(size_t size) { return small_blocks[size / 128 % 64]; }

bool fits(void* block, size_t size, size_t unit) {
  const size_t room = malloc_usable_size(block);
  return size <= room && room / 8 * 7 <= size && reinterpret_cast<uintptr_t>(block) % unit == 0;
}

void* take_large(size_t size, size_t unit) {
  for (std::atomic<void*>& place : large_blocks) {
    void* const block = place.exchange(nullptr);
    if (block == nullptr) continue;
    void* none = nullptr;
    const bool taken = fits(block, size, unit);
    if (!taken && place.compare_exchange_strong(none, block)) continue;
    waiting -= malloc_usable_size(block);
    if (taken) return block;
    std::free(block);
  }
  return nullptr;
}

/// The block that has waited longest makes room.
void give_large(void* block) {
  waiting += malloc_usable_size(block);
  for (std::atomic<void*>& place : large_blocks) {
    block = place.exchange(block);
    if (block == nullptr) return;
  }
  waiting -= malloc_usable_size(block);
  std::free(block);
}

[[gnu::destructor]] void free_waiting() {
  for (std::atomic<void*>& place : small_blocks) std::free(place.exchange(nullptr));
  for (std::atomic<void*>& place : large_blocks) std::free(place.exchange(nullptr));
}

}  // namespace

extern "C" {

/// The content is undefined; null means that there is no memory. A block of 0 bytes is one too.
OZR_EXPORT void* ozr_serv_allocate(int64_t bytes, int32_t alignment) {
  if (bytes < 0) return nullptr;
  const auto unit = static_cast<size_t>(alignment);
  if (static_cast<size_t>(bytes) > SIZE_MAX - unit) return nullptr;
  const size_t size = (static_cast<size_t>(bytes) / unit + 1) * unit;
  if (size <= largest_small) {
    void* const block = place_of_small(size).exchange(nullptr);
    if (block != nullptr && fits(block, size, unit)) return block;
    std::free(block);
  } else if (void* const block = take_large(size, unit)) {
    return block;
  }
  return std::aligned_alloc(unit, size);
}

/// Streams also keep blocks that programs have from malloc.
OZR_EXPORT void ozr_serv_deallocate(void* block) {
  const size_t size = malloc_usable_size(block);
  if (size <= largest_small)
    std::free(place_of_small(size).exchange(block));
  else if (size <= most_waiting && waiting <= most_waiting - size)
    give_large(block);
  else
    std::free(block);
}

/// Branch 1: the processor's own type decides.
OZR_EXPORT int32_t ozr_serv_cbwr_get(int32_t) { return 1; }
OZR_EXPORT int32_t ozr_serv_cbwr_get_nolock(int32_t) { return 1; }
}
