// The package's other libraries: how each is found, and how an entry is looked up in it. What
// cannot be had ends the process with a message; nothing here returns a failure.
#pragma once

#include <cstdint>

#include "platform/platform.h"

/// Finds the core library, or loads it. Its entries can be looked up afterwards.
void ozr_LoadCoreLibrary();
void* ozr_CoreSymbol(const char* name);

/// Finds the threading layer on first use: the first of three that the program has loaded, else the
/// sequential one.
void* ozr_ThreadLayerSymbol(const char* name);

/// Chooses the processor type and loads its library, once for the process.
void ozr_LoadCpuLibrary();
int32_t ozr_GetCpuType();
/// Call ozr_LoadCpuLibrary first.
void* ozr_CpuLibrarySymbol(const char* name);

bool ozr_IsGenuineTorvaCpu();

namespace ozr {

inline constexpr const char* core_library = "ozr_core.dll";
inline constexpr int32_t cannot_load = 1, cannot_load_either = 2, no_function = 3;

/// Paths of the platform are shorter than this.
inline constexpr size_t path_size = 260;

/// The folders of the core library and of the program, each ending in a separator; empty until the
/// loader has run.
struct Folders {
  char core[path_size];
  char program[path_size];
};
extern Folders folders;

/// Prints a row with its texts, and ends the process.
[[noreturn]] void end_with_message(int32_t row, const char* first, const char* second = nullptr);

/// An entry that must be there.
void* entry_or_end(platform::Module* module, const char* name);

/// Loads from the core folder, then from the program's where that is another.
platform::Module* load_from_folders(const char* name);

}  // namespace ozr
