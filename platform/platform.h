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
  /// (libozr_core.so). A module that the process has loaded already, from wherever, or null. From
  /// then on it stays, though the program may close it: addresses in it are kept.
  Module* (*loaded_module)(const char* name);
  /// Loads a module from beside the package's core library, if the process has loaded that, else
  /// from beside this library; where there is none, from beside the program, from beside this
  /// library in any case, and last from where the platform looks. Null when that fails.
  Module* (*load_module)(const char* name);
  /// An entry of the module or of one that it needs; null when there is none.
  void* (*entry)(Module* module, const char* name);
  /// Where this library lies: absolute, with a slash at its end, or empty when nobody can tell.
  const char* (*library_folder)();

  /// The number of the calling thread's locale, after which folders of messages are called: 1033
  /// for American English and for programs that have chosen none, 0 for what has no number here.
  int32_t (*locale_number)();

  CpuidRegisters (*cpuid)(uint32_t leaf);
  uint64_t (*xgetbv)();

  /// Ends the process at once, without any clean-up.
  void (*end_process)(int code);
  /// Whether the process is on its way out. Before, `watch_for_exit` must have been called, from
  /// main() or later.
  bool (*is_exiting)();
  void (*watch_for_exit)();
};

extern Services services;

}  // namespace ozr::platform
