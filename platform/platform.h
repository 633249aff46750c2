// What the library asks of the operating system. Everything goes through one table, so that a test
// can put a failing service in a place of its own.
#pragma once

#include <cstddef>
#include <cstdint>

namespace ozr::platform {

using ThreadSlot = uint32_t;
struct Heap;
struct Module;

struct CpuidRegisters {
  uint32_t eax, ebx, ecx, edx;
};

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

  /// Modules go by the package's own names (`ozr_core.dll`); the files here are called after them
  /// (libozr_core.so). A module that the process has loaded already, or null. From then on
  /// it stays, though the program may close it: addresses in it are kept.
  Module* (*loaded_module)(const char* name);
  /// Loads folder + name, or a bare name from beside this library; null when that fails.
  Module* (*load_module)(const char* folder, const char* name);
  /// An entry of this very module, not of one that it needs; null when it has none.
  void* (*entry)(Module* module, const char* name);
  /// The full path of a module, or of the program for null; false when it does not fit.
  bool (*module_path)(Module* module, char* path, size_t size);

  CpuidRegisters (*cpuid)(uint32_t leaf);
  uint64_t (*xgetbv)();

  /// Ends the process at once, without any clean-up.
  void (*end_process)(int code);
};

extern Services services;

}  // namespace ozr::platform
