/*
 * Keeps one table per process in which blocks of read-only data are found by a 128-bit key and
 * freed when their last reference goes. Chunks enter or join a block through share_data, and their
 * copies and deletions are counted by add_reference and drop_reference. The functions outside the
 * namespace work on the same entries by bare key. Each of these entry points locks the mutex once,
 * and the helpers above them rely on it being held; they must not lock it again.
 */
#include "random/streams/shared_data.h"

#include <x86intrin.h>

#include <cstring>
#include <mutex>

#include "frame/bindings.h"
#include "platform/fork.h"

namespace ozr {
namespace {

constexpr uint32_t most_entries = 128;
// Chunks leave the last place to those who enter data themselves.
constexpr uint32_t most_entries_of_chunks = 127;

// Stands for entries made by hand, whose length nobody tells. It is large enough for a caller's
// chunk of any size, but equals no chunk's size, so data from a file are never compared with a
// block of unknown length.
constexpr uint64_t unknown_size = UINT64_MAX;

/// The entries in use come first, without holes. All access is under the lock.
struct SharedDataTable {
  rsgGlobRODataEntry entries[most_entries];
  uint64_t sizes[most_entries];  // of the data
  uint32_t count;
  std::mutex mutex;
} table;

bool has_key(const rsgGlobRODataEntry& entry, uint64_t key0, uint64_t key1) {
  return entry.key0 == key0 && entry.key1 == key1;
}

/// The key's entry; null also for the key of two zeros, which is none.
rsgGlobRODataEntry* find(uint64_t key0, uint64_t key1) {
  if ((key0 | key1) == 0) return nullptr;
  for (uint32_t i = 0; i < table.count; ++i)
    if (has_key(table.entries[i], key0, key1)) return &table.entries[i];
  return nullptr;
}
rsgGlobRODataEntry* find(const uint64_t* key) {
  return key == nullptr ? nullptr : find(key[0], key[1]);
}

/// The entry whose data the chunk uses.
rsgGlobRODataEntry* entry_of(const rsgChunk& chunk) {
  rsgGlobRODataEntry* entry = find(chunk.key0, chunk.key1);
  // The key alone isn't enough: a chunk whose data lie elsewhere must not change this entry's
  // count.
  return entry != nullptr && entry->data == chunk.data ? entry : nullptr;
}

// The caller has checked that there is room. The count starts at 1 for whoever enters the data,
// and the table takes them over: drop releases them.
rsgGlobRODataEntry* append(uint64_t key0, uint64_t key1, void* data, uint64_t size) {
  table.sizes[table.count] = size;
  table.entries[table.count] = {key0, key1, 1, data};
  return &table.entries[table.count++];
}

void drop(rsgGlobRODataEntry& entry) {
  if (--entry.refCount != 0) return;
  release(entry.data);
  --table.count;
  // The last entry fills the hole, and its size has to move with it. With three entries, dropping
  // the first puts the third in its place. A pointer to an entry is therefore good only until the
  // next drop.
  entry = table.entries[table.count];
  table.sizes[&entry - table.entries] = table.sizes[table.count];
}

// A forked child has only the thread that called fork, so a mutex held by another thread at that
// moment would stay locked there.
const platform::FreeAfterFork<table.mutex> mutex_after_fork;

}  // namespace

void share_data(rsgChunk& chunk, Origin origin) {
  if ((chunk.key0 | chunk.key1) == 0) return;
  const auto is_fit = [&](const rsgGlobRODataEntry& entry) {
    const uint64_t size = table.sizes[&entry - table.entries];
    // A caller's chunk of 80 bytes may use an entry of 100. For a file the sizes are compared
    // first, which keeps memcmp within both blocks.
    if (origin == Origin::caller) return size >= chunk.size;
    return size == chunk.size && std::memcmp(entry.data, chunk.data, size) == 0;
  };
  const std::lock_guard lock(table.mutex);
  rsgGlobRODataEntry* entry = find(chunk.key0, chunk.key1);
  if (entry == nullptr && table.count < most_entries_of_chunks) {
    append(chunk.key0, chunk.key1, chunk.data, chunk.size);
  } else if (entry != nullptr && is_fit(*entry)) {
    ++entry->refCount;
    // The chunk's former data are not released here. Whoever passed them in has to compare the
    // pointers afterwards, as load_chunk does, and release its own block.
    chunk.data = entry->data;
  } else {
    // Reached when the entry doesn't fit, and also when the key is new but the table has no room
    // for chunks. With its key gone, the chunk goes on owning its data.
    chunk.key0 = chunk.key1 = 0;
  }
}

bool add_reference(const rsgChunk& chunk) {
  const std::lock_guard lock(table.mutex);
  rsgGlobRODataEntry* entry = entry_of(chunk);
  if (entry != nullptr) ++entry->refCount;
  return entry != nullptr;
}

bool drop_reference(const rsgChunk& chunk) {
  const std::lock_guard lock(table.mutex);
  rsgGlobRODataEntry* entry = entry_of(chunk);
  if (entry != nullptr) drop(*entry);
  return entry != nullptr;
}

}  // namespace ozr

using ozr::table;

int32_t __rsgFindGlobRODataTableEntry(rsgGlobRODataEntry** entry, const uint64_t* key) {
  const std::lock_guard lock(table.mutex);
  rsgGlobRODataEntry* found = ozr::find(key);
  if (found == nullptr) return RSG_KEY_NOT_FOUND;
  *entry = found;
  return 0;
}

int32_t __rsgCreateGlobRODataTableEntry(rsgGlobRODataEntry** entry, const uint64_t* key,
                                        void* data) {
  const std::lock_guard lock(table.mutex);
  // Existing keys aren't looked for, so two entries can have the same one; find then returns the
  // earlier.
  if (table.count == ozr::most_entries) return RSG_KEY_TABLE_FULL;
  *entry = ozr::append(key[0], key[1], data, ozr::unknown_size);
  return 0;
}

void __rsgRegisterGlobRODataReference(rsgChunk* chunk, const uint64_t* key) {
  const std::lock_guard lock(table.mutex);
  rsgGlobRODataEntry* entry = ozr::find(key);
  if (entry == nullptr) return;
  ++entry->refCount;
  chunk->data = entry->data;
}

void __rsgUnregisterGlobRODataReference(const uint64_t* key) {
  const std::lock_guard lock(table.mutex);
  // Also ends the call for a null key, which the loop below would read.
  if (ozr::find(key) == nullptr) return;
  // Entries made by hand can have equal keys; each of them loses a reference. An entry that goes is
  // replaced by the last one, which keeps its own.
  for (uint32_t i = 0; i < table.count; ++i)
    if (ozr::has_key(table.entries[i], key[0], key[1])) ozr::drop(table.entries[i]);
}

int32_t __rsgGenerateNewGlobalRODataTableEntryId(uint64_t* key, const void* data) {
  const std::lock_guard lock(table.mutex);
  key[1] = reinterpret_cast<uint64_t>(data);
  // The key is not entered here, only found to be unused at this moment; making the entry is a
  // separate call.
  do { key[0] = __rdtsc(); } while (ozr::find(key) != nullptr);
  return 0;
}
