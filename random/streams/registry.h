#pragma once

#include "ozr_random.h"

namespace ozr {

/// The registry's record of an existing stream's generator.
inline const rsgBrngProperties& generator_of(const rsgStreamState* stream) {
  int32_t row, member;
  const rsgBrngProperties* table = __rsgGetBrngBaseOffset(stream->brngId, &row, &member);
  return table[row];
}

}  // namespace ozr
