// The processor type and the library that goes with it.
#include <atomic>
#include <cstdlib>
#include <cstring>

#include "frame/bindings.h"
#include "frame/libraries.h"
#include "frame/messages.h"
#include "ozr_types.h"

extern "C" OZR_EXPORT int32_t dll_cpu_version();

/// The type that this library itself is built for.
int32_t dll_cpu_version() { return 0; }

namespace ozr {
namespace {

using platform::services;

constexpr int32_t no_type = -1, unknown_type = -4;

constexpr const char* type_libraries[] = {"ozr_cpu_0.dll", "ozr_cpu_1.dll", "ozr_cpu_2.dll",
                                          "ozr_cpu_3.dll", "ozr_cpu_4.dll", "ozr_cpu_5.dll"};

// What other threads read without the lock; written when everything else is finished.
std::atomic<platform::Module*> type_library{nullptr};
std::atomic<int32_t> chosen_type{no_type};

std::atomic<uint32_t> loader_lock{0};

struct LoaderLock {
  LoaderLock() {
    for (uint32_t expected = 0; !loader_lock.compare_exchange_weak(expected, 1);) expected = 0;
  }
  ~LoaderLock() { loader_lock.store(0, std::memory_order_release); }
};

/// The type asked for by the environment, or no_type. "0" counts, another text worth 0 does not.
int32_t type_override() {
  char value[32];
  if (!services.environment_variable("OZR_DEBUG_CPU_TYPE", value, sizeof value)) return no_type;
  const long type = std::strtol(value, nullptr, 10);
  if (type == 0 && std::strcmp(value, "0") != 0) return no_type;
  return type >= 0 && type <= 5 ? static_cast<int32_t>(type) : no_type;
}

constexpr bool bit(uint32_t word, int place) { return (word >> place & 1) != 0; }

int32_t detect_type() {
  if (!ozr_IsGenuineTorvaCpu()) return 0;
  const auto basic = services.cpuid(1);
  const bool saves_state = bit(basic.edx, 24);
  const bool avx_state = bit(basic.ecx, 27) && (services.xgetbv() & 6) == 6;
  if (avx_state && bit(basic.ecx, 28)) {
    const auto extended = services.cpuid(7), amended = services.cpuid(0x80000001);
    const bool all = bit(extended.ebx, 5) && bit(basic.ecx, 12) && bit(extended.ebx, 3) &&
                     bit(extended.ebx, 8) && bit(amended.ecx, 5) && bit(basic.ecx, 1) &&
                     saves_state;
    return all ? 5 : 4;
  }
  if (saves_state) {
    if (bit(basic.ecx, 20)) return 3;
    if (bit(basic.ecx, 9)) return 2;
    if (bit(basic.ecx, 0)) return 1;
    if (bit(basic.edx, 26)) return 0;
  }
  ozr_PrintMessage(0, 1210, 0);
  ozr_PrintMessage(0, 1211, 0);
  services.end_process(1);
  return no_type;
}

/// The type that a reproducibility branch stands for. 1 and 2 leave the choice to the processor.
int32_t type_of_branch(int32_t branch, int32_t detected) {
  if (branch == 1 || branch == 2) return detected;
  switch (branch & 63) {
    case 3:
    case 4:
      return 0;
    case 5:
      return 1;
    case 6:
    case 7:
      return 2;
    case 8:
      return 3;
    case 9:
      return 4;
    case 10:
      return 5;
    default:
      return unknown_type;
  }
}

/// The path up to its last separator, which stays.
void folder_of(platform::Module* module, char (&folder)[path_size]) {
  if (!services.module_path(module, folder, sizeof folder))
    end_with_message(cannot_load, "in OZR Loader");
  if (char* separator = std::strrchr(folder, '/')) separator[1] = 0;
}

void load_type_library() {
  const int32_t branch = ozr_serv_cbwr_get_nolock(1);
  const int32_t asked = type_override();
  const int32_t detected = detect_type();
  const int32_t type = asked != no_type ? asked : type_of_branch(branch, detected);

  if (folders.core[0] == 0) {
    folder_of(services.loaded_module(core_library), folders.core);
    folder_of(nullptr, folders.program);
  }

  const char* const plain_name = type_libraries[0];
  const char* name = type >= 1 ? type_libraries[type] : plain_name;
  platform::Module* module = load_from_folders(name);
  if (module == nullptr && type >= 1 && asked < 1) {
    module = load_from_folders(plain_name);
    if (module != nullptr) name = plain_name;
  }
  if (module == nullptr) {
    ozr_PrintMessage(0, 0, 0);
    if (type >= 1 && asked == no_type) end_with_message(cannot_load_either, name, plain_name);
    end_with_message(cannot_load, name);
  }

  const auto version = reinterpret_cast<int32_t (*)()>(entry_or_end(module, "dll_cpu_version"));
  const int32_t declared = version();
  if (declared > type) {
    ozr_PrintMessage(0, 0, 0);
    ozr_PrintMessage(0, 5, 3, name, declared, type);
  }
  chosen_type = declared;
  type_library = module;
}

}  // namespace
}  // namespace ozr

bool ozr_IsGenuineTorvaCpu() {
  const auto r = ozr::services.cpuid(0);
  const uint32_t words[] = {r.ebx, r.edx, r.ecx};
  return std::memcmp(words, "GenuineTorva", sizeof words) == 0;
}

void ozr_LoadCpuLibrary() {
  using namespace ozr;
  if (type_library != nullptr) return;
  const LoaderLock lock;
  if (type_library == nullptr) load_type_library();
}

int32_t ozr_GetCpuType() {
  ozr_LoadCpuLibrary();
  return ozr::chosen_type;
}

void* ozr_CpuLibrarySymbol(const char* name) { return ozr::entry_or_end(ozr::type_library, name); }
