// What the library asks of the operating system. Everything goes through one table, so that a test
// can put a failing service in a place of its own.
#pragma once

#include <cstddef>
#include <cstdint>

namespace ozr::platform {

using ThreadSlot = uint32_t;
struct Heap;

struct Services {
  /// A slot keeps one address for each thread, null at first. When a thread ends that has another
  /// one, on_thread_end gets it.
  bool (*allocate_slot)(ThreadSlot& slot, void (*on_thread_end)(void* value));
  void (*free_slot)(ThreadSlot slot);
  void* (*slot_value)(ThreadSlot slot);
  bool (*set_slot_value)(ThreadSlot slot, void* value);

  /// A heap may be used by several threads at once; destroying it frees what was left in it.
  Heap* (*create_heap)();
  void* (*allocate)(Heap* heap, size_t size);
  void (*free)(Heap* heap, void* block);
  void (*destroy_heap)(Heap* heap);

  /// False when the variable is absent or empty, or does not fit with its terminating zero.
  bool (*environment_variable)(const char* name, char* value, size_t size);

  /// Ends the process at once, without any clean-up.
  void (*end_process)(int code);
};

extern Services services;

}  // namespace ozr::platform
