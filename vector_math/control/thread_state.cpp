#include "vector_math/control/thread_state.h"

#include <atomic>
#include <mutex>
#include <new>

#include "frame/messages.h"
#include "platform/fork.h"
#include "platform/platform.h"

namespace ozr {

constinit thread_local efnThreadState* cached_state = nullptr;

namespace {

using platform::services;

constexpr int32_t out_of_memory_message = 760;
constexpr platform::ThreadSlot no_slot = 0xFFFFFFFF;

std::atomic<platform::ThreadSlot> slot = no_slot;
platform::Heap* heap = nullptr;
// Threads may come to their first use at once, and before the library's own attach.
std::mutex making;

/// Called at the end of a thread too, whose slot is empty by then: code that runs later on the
/// thread gets a new block.
void release_block(void* block) {
  if (block != nullptr) services.free(heap, block);
  cached_state = nullptr;
}

bool make_slot() {
  const std::lock_guard guard(making);
  if (slot != no_slot) return true;
  platform::ThreadSlot made;
  if (!services.allocate_slot(made, release_block)) return false;
  slot = made;
  return true;
}

efnThreadState* make_block() {
  {
    const std::lock_guard guard(making);
    if (heap == nullptr) heap = services.create_heap();
  }
  if (heap == nullptr) return nullptr;
  void* memory = services.allocate(heap, sizeof(efnThreadState));
  if (memory == nullptr) return nullptr;
  if (!services.set_slot_value(slot, memory)) {
    services.free(heap, memory);
    return nullptr;
  }
  return new (memory) efnThreadState{};
}

efnThreadState* existing_block() {
  return slot == no_slot ? nullptr : static_cast<efnThreadState*>(services.slot_value(slot));
}

void detach_thread() {
  if (slot == no_slot) return;
  release_block(existing_block());
  services.set_slot_value(slot, nullptr);
}

void detach_process() {
  detach_thread();
  if (slot != no_slot) services.free_slot(slot);
  slot = no_slot;
  if (heap != nullptr) services.destroy_heap(heap);
  heap = nullptr;
}

/// The loader's call. A constructor cannot refuse the load: after a failure the first use tries
/// again, and ends the process when it fails too.
[[gnu::constructor]] void on_load() { library_entry(EntryReason::process_attach, false); }

/// The loader calls this when the program unloads the library, and at the end of the process: then
/// other threads may still compute.
[[gnu::destructor]] void on_unload() {
  library_entry(EntryReason::process_detach, services.is_exiting());
}

const platform::FreeAfterFork<making> making_after_fork;

}  // namespace

[[gnu::cold]] efnThreadState& find_or_make_state() {
  efnThreadState* state = existing_block();
  if (state == nullptr && make_slot()) {
    services.watch_for_exit();
    state = make_block();
  }
  if (state == nullptr) {
    ozr_PrintMessage(out_of_memory_message);
    services.end_process(1);
  }
  return *(cached_state = state);
}

bool library_entry(EntryReason reason, bool process_ends) {
  switch (reason) {
    case EntryReason::process_attach:
      if (make_slot() && (existing_block() != nullptr || make_block() != nullptr)) return true;
      ozr_PrintMessage(out_of_memory_message);
      return false;
    case EntryReason::thread_attach:
      return true;
    case EntryReason::thread_detach:
      detach_thread();
      return true;
    case EntryReason::process_detach:
      if (!process_ends) detach_process();
      return true;
  }
  return true;
}

}  // namespace ozr
