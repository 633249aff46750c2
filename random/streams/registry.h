// What the id of a stream tells about its generator.
#pragma once

#include "ozr_generators.h"

namespace ozr {

/// The ids of abstract streams, which only their own constructors make.
enum AbstractId : int32_t {
  abstract_integers = 0xA00000,
  abstract_doubles = 0xB00000,
  abstract_floats = 0xC00000
};
constexpr bool is_abstract(int32_t id) {
  return id == abstract_integers || id == abstract_doubles || id == abstract_floats;
}

/// Ids from here on have their row in the upper bits.
inline constexpr int32_t first_new_id = 0x100000;

/// The registry's record of an existing stream's generator. Of the small ids, each has its own.
inline const rsgBrngProperties& generator_of(const rsgStreamState* stream) {
  const int32_t id = stream->brngId;
  if (id < first_new_id) [[unlikely]]
    return __RegBrngs[id];
  return __RegBrngsNew[(id >> 20) - 1];
}

/// Which of its generator's family a stream belongs to.
inline int32_t member_of(const rsgStreamState* stream) {
  int32_t row, member;
  __rsgGetBrngBaseOffset(stream->brngId, &row, &member);
  return member;
}

/// A cleared record for the generator of that id.
inline int32_t allocate_stream(rsgStreamState** stream, int32_t id) {
  int32_t row, member;
  const rsgBrngProperties* table = __rsgGetBrngBaseOffset(id, &row, &member);
  return __rsgAllocateStream(stream, table, id, row, member);
}

}  // namespace ozr
