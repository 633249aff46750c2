// Stream records: made, moved, copied and deleted.
#include <cstring>

#include "frame/bindings.h"
#include "random/streams/registry.h"

using ozr::generator_of;

// An invalid generator leaves *stream untouched, while a failed allocation leaves it null. The id
// is stored as given, so it must be the one that row and member were split from.
int32_t __rsgAllocateStream(rsgStreamState** stream, const rsgBrngProperties* table, int32_t id,
                            int32_t row, int32_t member) {
  if (stream == nullptr) return RSG_NULL_POINTER;
  const int32_t status = __rsgIsBrngValid(table, row, member);
  if (status < 0) return status;
  // Cleared, since everything in a record is saved with it.
  const auto size = static_cast<size_t>(table[row].stateSize);
  *stream = static_cast<rsgStreamState*>(ozr::allocate_bytes(size));
  if (*stream == nullptr) return RSG_NO_MEMORY;
  // The zeros also make the list of chunks empty.
  std::memset(static_cast<void*>(*stream), 0, size);
  (*stream)->brngId = id;
  (*stream)->createdFlag = 1;
  return 0;
}

int32_t __rsgNewStreamEx(rsgStreamState** stream, int32_t id, int32_t n, const uint32_t* params) {
  if (ozr::is_abstract(id)) return RSG_BAD_GENERATOR;
  // From RSG_TRNG on, generators look after their seeds themselves: some don't read them.
  if (n > 0 && params == nullptr && id < RSG_TRNG) return RSG_NULL_POINTER;
  const int32_t status = ozr::allocate_stream(stream, id);
  // The record stays in *stream even when the generator's init function fails, so deleting it is
  // up to the caller.
  return status < 0 ? status : generator_of(*stream).initEntry(RSG_INIT_SEED, *stream, n, params);
}

int32_t __rsgLeapfrogStream(rsgStreamState* stream, uint32_t k, int32_t nstreams) {
  if (stream == nullptr) return RSG_NULL_POINTER;
  if (nstreams < 0) return RSG_BAD_STREAM_COUNT;
  // Here n carries the number of streams, not the length of the parameters, which are the single
  // word k.
  return generator_of(stream).initEntry(RSG_INIT_LEAPFROG, stream, nstreams, &k);
}

int32_t __rsgSkipAheadStream(rsgStreamState* stream, uint64_t nskip) {
  if (stream == nullptr) return RSG_NULL_POINTER;
  uint32_t words[2];
  // The count is handed over as two 32-bit words, the low one first on x86: 2^32 + 5 becomes {5,
  // 1}.
  std::memcpy(words, &nskip, sizeof words);
  return generator_of(stream).initEntry(RSG_INIT_SKIP_AHEAD, stream, 2, words);
}

int32_t __rsgCopyStreamState(rsgStreamState* destination, const rsgStreamState* source) {
  if (destination == nullptr || source == nullptr) return RSG_NULL_POINTER;
  if (destination == source) return 0;
  const rsgBrngProperties& generator = generator_of(source);
  const rsgBrngProperties& other = generator_of(destination);
  // Ids aren't compared, because one generator can have two: 1 and 0x200000 both mean R250. Equal
  // sizes keep the copy below within the destination.
  if (other.initEntry != generator.initEntry || other.stateSize != generator.stateSize)
    return RSG_BAD_GENERATOR;
  // The moduli of this family's members don't stand in the state.
  if (generator.initEntry == __rsgBRngWHInitStream &&
      ozr::member_of(destination) != ozr::member_of(source))
    return RSG_BAD_GENERATOR;
  // Only the state behind the header is copied; the destination keeps its own id and its own list
  // of chunks.
  std::memcpy(static_cast<void*>(destination + 1), source + 1,
              static_cast<size_t>(generator.stateSize) - sizeof *source);
  // The old chunks belong to the state just overwritten, so they go before the source's are
  // copied.
  __rsgDeleteChunks(destination);
  return __rsgCopyChunks(destination, source);
}

int32_t __rsgCopyStream(rsgStreamState** newstream, const rsgStreamState* source) {
  if (newstream == nullptr || source == nullptr) return RSG_NULL_POINTER;
  rsgBrngProperties generator;
  const int32_t status = __rsgGetBrngProperties(source->brngId, &generator);
  if (status < 0) return status;
  const auto size = static_cast<size_t>(generator.stateSize);
  *newstream = static_cast<rsgStreamState*>(ozr::allocate_bytes(generator.stateSize));
  if (*newstream == nullptr) return RSG_NO_MEMORY;
  // This copies the header too, with the pointer to the source's chunks. It has to be cleared
  // before anything else happens, or deleting the copy would free chunks that the source still
  // uses.
  std::memcpy(static_cast<void*>(*newstream), source, size);
  (*newstream)->chunks = nullptr;
  return __rsgCopyChunks(*newstream, source);
}

int32_t __rsgDeleteStream(rsgStreamState** stream) {
  if (stream == nullptr || *stream == nullptr) return RSG_NULL_POINTER;
  // The chunks go first, since their list starts in the record. The caller's pointer is then
  // cleared, so a second call returns RSG_NULL_POINTER.
  __rsgDeleteChunks(*stream);
  ozr::release(*stream);
  *stream = nullptr;
  return 0;
}

int32_t __rsgGetStreamStateBrng(const rsgStreamState* stream) {
  return stream != nullptr ? stream->brngId : RSG_NULL_POINTER;
}
