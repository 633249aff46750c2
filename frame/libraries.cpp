#include "frame/libraries.h"

#include <cstdlib>
#include <initializer_list>

#include "frame/messages.h"

namespace ozr {

using platform::services;

void end_with_message(int32_t row, const char* first, const char* second) {
  ozr_PrintMessage(row, first, second);
  services.end_process(1);
  std::abort();  // only when a test's service has returned
}

void* entry_or_end(platform::Module* module, const char* name) {
  void* address = services.entry(module, name);
  if (address == nullptr) end_with_message(no_function, name);
  return address;
}

static platform::Module* find_core() {
  if (platform::Module* module = services.loaded_module(core_library)) return module;
  platform::Module* module = services.load_module(core_library);
  if (module == nullptr) end_with_message(cannot_load, core_library);
  return module;
}

static platform::Module* find_layer() {
  constexpr const char* sequential = "ozr_sequential.dll";
  for (const char* name : {"ozr_torva_thread.dll", sequential, "ozr_pgi_thread.dll"})
    if (platform::Module* module = services.loaded_module(name)) return module;
  platform::Module* module = services.load_module(sequential);
  if (module == nullptr) end_with_message(cannot_load, "<ozr-thread-layer>");
  return module;
}

void* find_core_entry(const char* name) {
  static std::atomic<platform::Module*> core = nullptr;
  return entry_or_end(found_once(core, find_core), name);
}

void* find_layer_entry(const char* name) {
  static std::atomic<platform::Module*> layer = nullptr;
  return entry_or_end(found_once(layer, find_layer), name);
}

}  // namespace ozr
