#include "frame/libraries.h"

#include <atomic>
#include <cstdlib>
#include <cstring>

#include "frame/messages.h"

namespace ozr {

using platform::services;

constinit Folders folders{};

void end_with_message(int32_t row, const char* first, const char* second) {
  ozr_PrintMessage(0, row, second == nullptr ? 1 : 2, first, second);
  services.end_process(1);
  std::abort();  // only when a test's service has returned
}

void* entry_or_end(platform::Module* module, const char* name) {
  void* address = services.entry(module, name);
  if (address == nullptr) end_with_message(no_function, name);
  return address;
}

platform::Module* load_from_folders(const char* name) {
  platform::Module* module = services.load_module(folders.core, name);
  if (module == nullptr && std::strcmp(folders.core, folders.program) != 0)
    module = services.load_module(folders.program, name);
  return module;
}

namespace {

// Threads that come here at once find the same module and store the same handle.
std::atomic<platform::Module*> core{nullptr};
std::atomic<platform::Module*> layer{nullptr};

constexpr const char* layer_names[] = {"ozr_torva_thread.dll", "ozr_sequential.dll",
                                       "ozr_pgi_thread.dll"};

platform::Module* find_layer() {
  for (const char* name : layer_names)
    if (platform::Module* module = services.loaded_module(name)) return module;
  platform::Module* module = services.load_module("", "ozr_sequential.dll");
  if (module == nullptr) end_with_message(cannot_load, "<ozr-thread-layer>");
  return module;
}

}  // namespace
}  // namespace ozr

void ozr_LoadCoreLibrary() {
  using namespace ozr;
  if (core != nullptr) return;
  platform::Module* module = services.loaded_module(core_library);
  if (module == nullptr) module = load_from_folders(core_library);
  if (module == nullptr) end_with_message(cannot_load, core_library);
  core = module;
}

void* ozr_CoreSymbol(const char* name) { return ozr::entry_or_end(ozr::core, name); }

void* ozr_ThreadLayerSymbol(const char* name) {
  using namespace ozr;
  if (layer == nullptr) layer = find_layer();
  return entry_or_end(layer, name);
}
