// The processor's random numbers.
#pragma once

#include <cstdint>

namespace ozr {

/// What the processor offers; tests put answers of their own in its place. A draw is false when no
/// value is ready.
struct RandomSource {
  bool (*exists)();
  bool (*draw_32)(uint32_t& word);
  bool (*draw_64)(uint64_t& word);
};
extern RandomSource processor_source;

}  // namespace ozr
