// The core library: aligned memory and the reproducibility branch. linear_algebra.cpp is part of
// it.
#include <atomic>
#include <cstdint>
#include <cstdlib>

#include "ozr_types.h"

namespace {

// A block of this library begins on a border inside a larger one from malloc, the whole. The whole
// begins with its size. Its address, sealed, stands right before the block: programs hand over
// blocks of their own, too, and what stands before those must not pass for it. Nothing may stand
// there at all where a page begins, so no block of this library does.
constexpr uintptr_t page = 4096, seal = 0x9e3779b97f4a7c15;

/// The last large wholes that were given back wait here for the next calls. The heap would return
/// them to the system, and this clears each page again when it is touched: that can take longer
/// than the call itself.
constexpr size_t smallest_spare = size_t{1} << 16, largest_spare = size_t{1} << 24;
std::atomic<size_t*> spares[8];

/// A whole that is hardly larger than it has to be, or null: others fit the calls that left them.
size_t* take_spare(size_t size) {
  if (size < smallest_spare || size > largest_spare) return nullptr;
  for (std::atomic<size_t*>& spare : spares) {
    size_t* const whole = spare.exchange(nullptr);
    if (whole == nullptr) continue;
    if (size <= *whole && *whole / 8 * 7 <= size) return whole;
    size_t* none = nullptr;
    if (!spare.compare_exchange_strong(none, whole)) std::free(whole);
  }
  return nullptr;
}

/// Frees the whole, or the one that waits longest.
void give_back(size_t* whole) {
  if (smallest_spare <= *whole && *whole <= largest_spare)
    for (std::atomic<size_t*>& spare : spares)
      if (whole != nullptr) whole = spare.exchange(whole);
  std::free(whole);
}

}  // namespace

extern "C" {

/// The content is undefined; null means that there is no memory. A block of 0 bytes is one too. The
/// alignment is a power of two from 16 to half a page.
///
/// std::aligned_alloc would cut the piece out of the heap and mend the heap again each time, which
/// takes five times as long.
OZR_EXPORT void* ozr_serv_allocate(int64_t bytes, int32_t alignment) {
  const auto unit = static_cast<size_t>(alignment);
  if (bytes < 0) return nullptr;
  const size_t size = static_cast<size_t>(bytes) + 2 * unit;
  size_t* whole = take_spare(size);
  if (whole == nullptr) {
    whole = static_cast<size_t*>(std::malloc(size));
    if (whole == nullptr) return nullptr;
    *whole = size;
  }
  const auto address = reinterpret_cast<uintptr_t>(whole);
  uintptr_t border = (address + unit) & ~(unit - 1);
  if (border % page == 0) border += unit;
  auto* const block = reinterpret_cast<uintptr_t*>(border);
  block[-1] = address ^ seal;
  return block;
}

/// The seal is broken, since a program's block may begin here next.
OZR_EXPORT [[gnu::no_sanitize_address]] void ozr_serv_deallocate(void* block) {
  const auto border = reinterpret_cast<uintptr_t>(block);
  if (border % page != 0) {
    auto& sealed = static_cast<volatile uintptr_t*>(block)[-1];
    const uintptr_t address = sealed ^ seal;
    if (border - address <= page) {
      sealed = 0;
      return give_back(reinterpret_cast<size_t*>(address));
    }
  }
  std::free(block);
}

/// Branch 1: the processor's own type decides.
OZR_EXPORT int32_t ozr_serv_cbwr_get(int32_t) { return 1; }
OZR_EXPORT int32_t ozr_serv_cbwr_get_nolock(int32_t) { return 1; }
}
