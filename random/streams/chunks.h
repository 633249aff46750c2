// The chunks of a stream: data that generators keep with it, in a list from the newest to the
// oldest. They are copied, saved, loaded and deleted with the stream.
#pragma once

#include <cstdint>
#include <cstring>
#include <new>

#include "frame/bindings.h"
#include "ozr_generators.h"
#include "random/streams/shared_data.h"

namespace ozr {

/// Who keeps what, under which id.
enum ChunkId : uint32_t {
  gaussian_pair_single = 1,
  gaussian_pair_double = 2,
  poisson_set_up = 3,
  negative_binomial_set_up = 4,
  binomial_set_up = 5,
  hypergeometric_set_up = 6,
  gamma_candidate_double = 7,
  gamma_candidate_single = 8,
  sobol_directions = 9,  // the only one that copies of a stream share
  niederreiter_sequence = 10,
  pending_words_32 = 11,
  pending_words_64 = 12,
  sobol_point = 13
};

/// Set-ups of distributions steer loops, and what steers them may not come from a damaged file.
constexpr bool is_set_up(uint32_t id) {
  return id >= poisson_set_up && id <= hypergeometric_set_up;
}

/// A node as the library makes it; programs see the chunk alone. A set-up from a file stays as it
/// is, so that it can be saved again, until a distribution wants it: then it is made anew.
struct ChunkNode {
  rsgChunk chunk;
  bool must_be_renewed;
};

/// __rsgAddChunk for either origin.
int32_t add_chunk(rsgStreamState* stream, uint32_t id, const uint64_t* key, void* data,
                  uint32_t size, Origin origin);

/// The newest chunk, or null. Null streams have none.
inline rsgChunk* first_chunk(const rsgStreamState* stream) {
  return stream != nullptr ? stream->chunks : nullptr;
}

/// The newest chunk of that id, or null.
inline const rsgChunk* find_chunk(const rsgStreamState* stream, uint32_t id) {
  const rsgChunk* chunk = first_chunk(stream);
  while (chunk != nullptr && chunk->id != id) chunk = chunk->next;
  return chunk;
}
inline void* find_data(const rsgStreamState* stream, uint32_t id) {
  const rsgChunk* chunk = find_chunk(stream, id);
  return chunk != nullptr ? chunk->data : nullptr;
}

/// A cleared block for a chunk; null without memory.
inline void* new_chunk_data(uint32_t size) {
  void* data = allocate_bytes(size);
  return data == nullptr ? nullptr : std::memset(data, 0, size);
}

/// Hands a block over to the stream. When that fails, the block goes back here.
inline int32_t hand_over(rsgStreamState* stream, ChunkId id, const uint64_t* key, void* data,
                         uint32_t size) {
  if (data == nullptr) return RSG_NO_MEMORY;
  const int32_t status = __rsgAddChunk(stream, id, key, data, size);
  if (status < 0) release(data);
  return status;
}

/// The stream's own chunk of that id; chunks shared with other streams don't count.
inline ChunkNode* find_private_chunk(const rsgStreamState* stream, ChunkId id) {
  rsgChunk* chunk = first_chunk(stream);
  while (chunk != nullptr && (chunk->id != id || (chunk->key0 | chunk->key1) != 0))
    chunk = chunk->next;
  return reinterpret_cast<ChunkNode*>(chunk);
}

/// The data of that chunk, if they may be used and are of a size that answers fits(size).
template <class Fits>
void* find_usable_data(const rsgStreamState* stream, ChunkId id, Fits fits) {
  const ChunkNode* node = find_private_chunk(stream, id);
  const bool is_usable = node != nullptr && !node->must_be_renewed && fits(node->chunk.size);
  return is_usable ? node->chunk.data : nullptr;
}

/// Gives the stream a cleared block in place of its chunk of that id, or as a new chunk. The old
/// block stays when there is no memory. No other chunk moves, so a copy of the stream, whose list
/// runs backwards, finds the same data.
inline int32_t renew_chunk(rsgStreamState* stream, ChunkId id, uint32_t size, void*& data) {
  data = new_chunk_data(size);
  ChunkNode* node = find_private_chunk(stream, id);
  if (data == nullptr || node == nullptr) return hand_over(stream, id, nullptr, data, size);
  release(node->chunk.data);
  node->chunk.data = data;
  node->chunk.size = size;
  node->must_be_renewed = false;
  return 0;
}

/// The record that a generator keeps under an id. On first need it begins as Record{}; so it does
/// when the chunk is too short for it, as a damaged file can bring.
template <class Record>
int32_t find_or_add(rsgStreamState* stream, ChunkId id, Record*& record) {
  const auto fits = [](uint32_t size) { return size >= sizeof(Record); };
  void* data = find_usable_data(stream, id, fits);
  if (data != nullptr) {
    record = static_cast<Record*>(data);
    return 0;
  }
  const int32_t status = renew_chunk(stream, id, sizeof(Record), data);
  if (status >= 0) record = new (data) Record{};
  return status;
}

}  // namespace ozr
