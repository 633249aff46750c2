// The package's other libraries: how each is found, and how an entry is looked up in it. Each is
// chosen once for the process. What cannot be had ends the process with a message; nothing here
// returns a failure.
#pragma once

#include <atomic>
#include <cstdint>

#include "platform/platform.h"

namespace ozr {

/// The address that find() gives, kept from the first call on. No lock guards it: finding waits for
/// the platform's loader, and that may be waiting for a constructor which calls this library.
/// Threads that come at once find the same.
template <class T, class Find>
T* found_once(std::atomic<T*>& kept, Find find) {
  T* address = kept.load(std::memory_order_acquire);
  if (address == nullptr) [[unlikely]]
    kept.store(address = find(), std::memory_order_release);
  return address;
}

void* find_core_entry(const char* name);

/// In the threading layer: the first of three that the program has loaded, else the sequential one.
void* find_layer_entry(const char* name);

// ---- For those who find them ----

inline constexpr const char* core_library = "ozr_core.dll";
inline constexpr int32_t cannot_load = 1, cannot_load_either = 2, no_function = 3;

/// Prints a row with its texts, and ends the process.
[[noreturn]] void end_with_message(int32_t row, const char* first, const char* second = nullptr);

/// An entry that must be there.
void* entry_or_end(platform::Module* module, const char* name);

}  // namespace ozr
