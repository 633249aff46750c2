// The core library: aligned memory and the reproducibility branch. linear_algebra.cpp is part of
// it.
#include <cstdint>
#include <cstdlib>

#include "ozr_types.h"

extern "C" {

/// The content is undefined; null means that there is no memory. A block of 0 bytes is one too.
OZR_EXPORT void* ozr_serv_allocate(int64_t bytes, int32_t alignment) {
  if (bytes < 0) return nullptr;
  const auto size = static_cast<size_t>(bytes), unit = static_cast<size_t>(alignment);
  if (size > SIZE_MAX - unit) return nullptr;
  return std::aligned_alloc(unit, (size / unit + 1) * unit);
}

OZR_EXPORT void ozr_serv_deallocate(void* block) { std::free(block); }

/// Branch 1: the processor's own type decides.
OZR_EXPORT int32_t ozr_serv_cbwr_get(int32_t) { return 1; }
OZR_EXPORT int32_t ozr_serv_cbwr_get_nolock(int32_t) { return 1; }
}
