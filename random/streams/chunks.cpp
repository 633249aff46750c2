/*
 * Keeps a stream's data blocks in a singly linked list whose head is in the stream. Adding puts a
 * node at the front, and searching and counting walk from there. Deletion and copying ask for each
 * chunk whether its data are shared by reference or belong to the stream alone.
 */
#include "random/streams/chunks.h"

#include <cstring>

#include "frame/bindings.h"

int32_t ozr::add_chunk(rsgStreamState* stream, uint32_t id, const uint64_t* key, void* data,
                       uint32_t size, Origin origin) {
  if (stream == nullptr) return RSG_NULL_POINTER;
  auto* node = allocate<ChunkNode>();
  if (node == nullptr) return RSG_NO_MEMORY;
  *node = {{id, size, data, stream->chunks, 0, 0}, origin == Origin::file && is_set_up(id)};
  if (key != nullptr) {
    node->chunk.key0 = key[0];
    node->chunk.key1 = key[1];
    share_data(node->chunk, origin);
  }
  stream->chunks = &node->chunk;
  return 0;
}

int32_t __rsgAddChunk(rsgStreamState* stream, uint32_t id, const uint64_t* key, void* data,
                      uint32_t size) {
  return ozr::add_chunk(stream, id, key, data, size, ozr::Origin::caller);
}

void* __rsgSearchChunk(const rsgStreamState* stream, uint32_t id) {
  return ozr::find_data(stream, id);
}

uint32_t __rsgGetNumChunks(const rsgStreamState* stream) {
  uint32_t count = 0;
  for (const rsgChunk* chunk = ozr::first_chunk(stream); chunk != nullptr; chunk = chunk->next)
    ++count;
  return count;
}

void __rsgDeleteChunks(rsgStreamState* stream) {
  while (rsgChunk* chunk = ozr::first_chunk(stream)) {
    // The head moves on first, because the node that holds next is released below.
    stream->chunks = chunk->next;
    if (!ozr::drop_reference(*chunk)) ozr::release(chunk->data);
    ozr::release(chunk);
  }
}

int32_t __rsgCopyChunks(rsgStreamState* destination, const rsgStreamState* source) {
  using ozr::ChunkNode;
  if (destination == nullptr || source == nullptr) return RSG_NULL_POINTER;
  for (const rsgChunk* chunk = source->chunks; chunk != nullptr; chunk = chunk->next) {
    auto* node = ozr::allocate<ChunkNode>();
    if (node != nullptr) {
      *node = *reinterpret_cast<const ChunkNode*>(chunk);
      rsgChunk& copy = node->chunk;
      // Shared data gain a reference; other data are duplicated, and zero keys mark the copy as
      // private.
      if (!ozr::add_reference(*chunk)) {
        copy.key0 = copy.key1 = 0;
        copy.data = ozr::allocate_bytes(chunk->size);
        if (copy.data != nullptr) std::memcpy(copy.data, chunk->data, chunk->size);
      }
      // Linked even without data, so that the deletion below also releases this node. Pushing at
      // the front turns the order round: 3, 2, 1 becomes 1, 2, 3.
      copy.next = destination->chunks;
      destination->chunks = &copy;
    }
    if (node == nullptr || node->chunk.data == nullptr) {
      // Takes all of the destination's chunks, also those that it had before the call.
      __rsgDeleteChunks(destination);
      return RSG_NO_MEMORY;
    }
  }
  return 0;
}
