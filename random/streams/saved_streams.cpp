// Saved streams, in files and in memory:
//
//   header (20 bytes), the state behind the stream's header, then every chunk with its id, key,
//   size and data, the newest first.
//
// What is read may be damaged or forged. Nothing in it is believed that would lead reading, or the
// generator afterwards, out of bounds.
#include <cstdio>
#include <cstring>

#include "random/streams/chunks.h"
#include "random/streams/loaded_states.h"
#include "random/streams/registry.h"

namespace ozr {
namespace {

struct SavedHeader {
  uint8_t version;  // 0: chunks have no keys
  uint8_t reserved[3];
  uint8_t magic[4];
  uint16_t header_size;
  uint16_t state_size;
  uint16_t chunk_count;
  uint16_t reserved2;
  int32_t generator;
};
static_assert(sizeof(SavedHeader) == 20);
constexpr uint8_t magic[] = {'R', 'N', 'G'};
constexpr int32_t chunk_header_size = 24;
constexpr int32_t stream_header_size = sizeof(rsgStreamState);

struct Statuses {
  int32_t bad_header, short_read, not_written;
};
constexpr Statuses in_file = {RSG_BAD_FILE, RSG_READ_FAILED, RSG_WRITE_FAILED},
                   in_memory = {RSG_BAD_MEMORY_IMAGE, RSG_BAD_MEMORY_IMAGE, RSG_BAD_MEMORY_IMAGE};

/// A file, or memory.
struct Medium {
  FILE* file;
  char* memory;
  int64_t left;  // bytes that can be read
  const Statuses& statuses;

  bool write(const void* from, int64_t size) {
    const auto bytes = static_cast<size_t>(size);
    if (file != nullptr) return std::fwrite(from, 1, bytes, file) == bytes;
    if (size > 0) std::memcpy(memory, from, bytes);
    memory += size;
    return true;
  }
  bool read(void* to, int64_t size) {
    if (size > left) return false;
    left -= size;
    const auto bytes = static_cast<size_t>(size);
    if (file != nullptr) return std::fread(to, 1, bytes, file) == bytes;
    if (size > 0) std::memcpy(to, memory, bytes);
    memory += size;
    return true;
  }
  template <class Value>
  bool read(Value& value) {
    return read(&value, sizeof value);
  }
};

/// Whether the sizes fit the fields of the header.
bool can_be_saved(const rsgStreamState* stream) {
  return generator_of(stream).stateSize - stream_header_size <= UINT16_MAX &&
         __rsgGetNumChunks(stream) <= UINT16_MAX;
}

int32_t save(const rsgStreamState* stream, Medium medium) {
  if (is_abstract(stream->brngId) && !remember_abstract(stream)) return RSG_NO_MEMORY;
  const int32_t state_size = generator_of(stream).stateSize - stream_header_size;
  SavedHeader header = {.version = 1,
                        .header_size = sizeof(SavedHeader),
                        .state_size = static_cast<uint16_t>(state_size),
                        .chunk_count = static_cast<uint16_t>(__rsgGetNumChunks(stream)),
                        .generator = stream->brngId};
  std::memcpy(header.magic, magic, sizeof magic);
  bool written = medium.write(&header, sizeof header) && medium.write(stream + 1, state_size);
  for (const rsgChunk* chunk = stream->chunks; written && chunk != nullptr; chunk = chunk->next)
    written = medium.write(&chunk->id, sizeof chunk->id) &&
              medium.write(&chunk->key0, sizeof chunk->key0) &&
              medium.write(&chunk->key1, sizeof chunk->key1) &&
              medium.write(&chunk->size, sizeof chunk->size) &&
              medium.write(chunk->data, chunk->size);
  return written ? 0 : medium.statuses.not_written;
}

/// Whether the chunk is one of the library's; programs have the other ids.
bool is_own(uint32_t id) { return id > 0 && id <= sobol_point; }

/// Whether the generators write to the chunk, so that no other stream may see it.
bool is_written(uint32_t id) { return is_own(id) && id != sobol_directions; }

int32_t load_chunk(rsgStreamState* stream, uint8_t version, Medium& medium) {
  uint32_t id, size;
  uint64_t key[2] = {0, 0};
  if (!medium.read(id)) return medium.statuses.short_read;
  if (version > 1) return in_file.short_read;  // in memory, too
  if ((version == 1 && !medium.read(key)) || !medium.read(size) || size > medium.left)
    return medium.statuses.short_read;
  // The library's own ids stand once: of two, a copy of the stream would find the other one.
  if (is_own(id) && find_chunk(stream, id) != nullptr) return medium.statuses.bad_header;
  void* data = allocate_bytes(size);
  if (data == nullptr) return RSG_NO_MEMORY;
  int32_t status = medium.read(data, size) ? 0 : medium.statuses.short_read;
  if (status == 0) {
    status = add_chunk(stream, id, is_written(id) ? nullptr : key, data, size, Origin::file);
    // Otherwise shared data of the same key and content have taken the place of these.
    if (status == 0 && stream->chunks->data == data) return 0;
  }
  release(data);
  return status;
}

bool has_sound_state(rsgStreamState* stream) {
  static constexpr struct {
    rsgInitEntry* generator;
    StateCheck* check;
  } checks[] = {{__rsgBRngMCG31M1InitStream, check_mcg31m1},
                {__rsgBRngR250InitStream, check_r250},
                {__rsgBRngMRG32K3AInitStream, check_mrg32k3a},
                {__rsgBRngMCG59InitStream, check_mcg59},
                {__rsgBRngWHInitStream, check_wichmann_hill},
                {__rsgBRngSobolInitStream, check_sobol},
                {__rsgBRngNiederrInitStream, check_niederreiter},
                {__rsgBRngMT19937InitStream, check_mt19937},
                {__rsgBRngMT2203InitStream, check_mt2203},
                {__rsgBRngSFMT19937InitStream, check_sfmt19937},
                {__rsgBRngiAbstractInitStream, check_abstract<uint32_t>},
                {__rsgBRngdAbstractInitStream, check_abstract<double>},
                {__rsgBRngsAbstractInitStream, check_abstract<float>}};
  for (const auto& [generator, check] : checks)
    if (generator_of(stream).initEntry == generator) return check(stream);
  return true;  // a generator of the caller
}

int32_t load(rsgStreamState** stream, Medium medium) {
  const Statuses& statuses = medium.statuses;
  SavedHeader header;
  if (!medium.read(header)) return statuses.short_read;
  // Old writers put the magic letters first.
  const bool has_magic = std::memcmp(header.magic, magic, sizeof magic) == 0 ||
                         std::memcmp(&header, magic, sizeof magic) == 0;
  rsgBrngProperties generator;
  if (!has_magic || header.header_size < sizeof header ||
      __rsgGetBrngProperties(header.generator, &generator) < 0 ||
      header.state_size != generator.stateSize - stream_header_size)
    return statuses.bad_header;

  int32_t status = allocate_stream(stream, header.generator);
  if (status == 0 && !medium.read(*stream + 1, header.state_size)) status = statuses.short_read;
  if (status == 0 && generator.initEntry == __rsgBRngTRNGInitStream && !__rsgCPUisRDRAND())
    status = RSG_NO_HARDWARE_GENERATOR;
  for (int32_t i = 0; status == 0 && i < header.chunk_count; ++i)
    status = load_chunk(*stream, header.version, medium);
  if (status == 0 && !has_sound_state(*stream)) status = statuses.bad_header;
  if (status != 0 && *stream != nullptr) __rsgDeleteStream(stream);
  return status;
}

/// Opens the file of that name, lets `use` work on it and closes it again. A negative length means
/// that the name ends with a zero.
template <class Use>
int32_t with_file(const char* name, int32_t length, const char* mode, Use use) {
  if (name == nullptr) return RSG_NULL_POINTER;
  char* copy = nullptr;
  if (length >= 0) {
    copy = allocate<char>(int64_t{length} + 1);
    if (copy == nullptr) return RSG_NO_MEMORY;
    std::memcpy(copy, name, static_cast<size_t>(length));
    copy[length] = 0;
  }
  FILE* file = std::fopen(copy != nullptr ? copy : name, mode);
  int32_t status = RSG_OPEN_FAILED;
  if (file != nullptr) {
    status = use(file);
    if (std::fclose(file) != 0) status = RSG_CLOSE_FAILED;
  }
  release(copy);
  return status;
}

/// How much a file holds from here on. Where that can't be told, reading finds the end.
int64_t bytes_left(FILE* file) {
  const long here = std::ftell(file);
  if (here < 0 || std::fseek(file, 0, SEEK_END) != 0) return INT64_MAX;
  const long end = std::ftell(file);
  std::fseek(file, here, SEEK_SET);
  return end - here;
}

}  // namespace
}  // namespace ozr

int32_t __rsgGetStreamSize(const rsgStreamState* stream) {
  if (stream == nullptr) return RSG_NULL_POINTER;
  int64_t size = ozr::generator_of(stream).stateSize - ozr::stream_header_size +
                 static_cast<int64_t>(sizeof(ozr::SavedHeader));
  for (const rsgChunk* chunk = stream->chunks; chunk != nullptr; chunk = chunk->next)
    size += int64_t{chunk->size} + ozr::chunk_header_size;
  return size <= INT32_MAX ? static_cast<int32_t>(size) : ozr::in_memory.not_written;
}

int32_t __rsgSaveStreamM(const rsgStreamState* stream, char* memptr) {
  if (stream == nullptr || memptr == nullptr) return RSG_NULL_POINTER;
  if (!ozr::can_be_saved(stream) || __rsgGetStreamSize(stream) < 0)
    return ozr::in_memory.not_written;
  return ozr::save(stream, {nullptr, memptr, 0, ozr::in_memory});
}

int32_t __rsgLoadStreamM(rsgStreamState** stream, const char* memptr) {
  if (stream == nullptr) return RSG_NULL_POINTER;
  *stream = nullptr;
  if (memptr == nullptr) return RSG_NULL_POINTER;
  return ozr::load(stream, {nullptr, const_cast<char*>(memptr), INT32_MAX, ozr::in_memory});
}

int32_t __rsgSaveStreamF(const rsgStreamState* stream, const char* fname, int32_t fnamelen) {
  if (stream == nullptr) return RSG_NULL_POINTER;
  if (!ozr::can_be_saved(stream)) return ozr::in_file.not_written;
  return ozr::with_file(fname, fnamelen, "wb", [=](FILE* file) {
    return ozr::save(stream, {file, nullptr, 0, ozr::in_file});
  });
}

int32_t __rsgLoadStreamF(rsgStreamState** stream, const char* fname, int32_t fnamelen) {
  if (stream == nullptr) return RSG_NULL_POINTER;
  *stream = nullptr;
  int32_t status = ozr::with_file(fname, fnamelen, "rb", [=](FILE* file) {
    return ozr::load(stream, {file, nullptr, ozr::bytes_left(file), ozr::in_file});
  });
  if (status != 0 && *stream != nullptr) __rsgDeleteStream(stream);
  return status;
}
