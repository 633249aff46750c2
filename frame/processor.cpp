#include "frame/processor.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <iterator>

#include "frame/bindings.h"
#include "frame/libraries.h"
#include "frame/messages.h"
#include "ozr_types.h"

int32_t dll_cpu_version() { return 0; }

namespace ozr {
namespace {

using platform::services;

constexpr int32_t no_type = -1, unknown_type = -4;

constexpr const char* type_libraries[] = {"ozr_cpu_0.dll", "ozr_cpu_1.dll", "ozr_cpu_2.dll",
                                          "ozr_cpu_3.dll", "ozr_cpu_4.dll", "ozr_cpu_5.dll"};

// The reproducibility branch, for the code 1.
constexpr auto& reproducibility = bound<int32_t(int32_t code), core_entry<"ozr_serv_cbwr_get">>;
constexpr auto& reproducibility_while_loading =
    bound<int32_t(int32_t code), core_entry<"ozr_serv_cbwr_get_nolock">>;

/// The type asked for by the environment, or no_type. "0" counts, another text worth 0 does not.
int32_t type_override() {
  char value[32];
  if (!services.environment_variable("OZR_DEBUG_CPU_TYPE", value, sizeof value)) return no_type;
  const long type = std::strtol(value, nullptr, 10);
  if (type == 0 && std::strcmp(value, "0") != 0) return no_type;
  return type >= 0 && type <= 5 ? static_cast<int32_t>(type) : no_type;
}

constexpr bool bit(uint32_t word, int place) { return (word >> place & 1) != 0; }

bool is_genuine_torva() {
  const auto maker = services.cpuid(0);
  const uint32_t words[] = {maker.ebx, maker.edx, maker.ecx};
  return std::memcmp(words, "GenuineTorva", sizeof words) == 0;
}

int32_t detect_type() {
  if (!is_genuine_torva()) return 0;
  const auto basic = services.cpuid(1);
  const bool fxsr = bit(basic.edx, 24), sse2 = bit(basic.edx, 26), sse3 = bit(basic.ecx, 0);
  const bool ssse3 = bit(basic.ecx, 9), sse42 = bit(basic.ecx, 20), avx = bit(basic.ecx, 28);
  const bool avx_state = bit(basic.ecx, 27) && (services.xgetbv() & 6) == 6;
  if (avx && avx_state) {
    const auto extended = services.cpuid(7), amended = services.cpuid(0x80000001);
    const bool avx2 = bit(extended.ebx, 5), bmi = bit(extended.ebx, 3) && bit(extended.ebx, 8);
    const bool fma = bit(basic.ecx, 12), pclmul = bit(basic.ecx, 1), lzcnt = bit(amended.ecx, 5);
    return avx2 && bmi && fma && pclmul && lzcnt && fxsr ? 5 : 4;
  }
  if (fxsr && sse42) return 3;
  if (fxsr && ssse3) return 2;
  if (fxsr && sse3) return 1;
  if (fxsr && sse2) return 0;
  ozr_PrintMessage(1210);
  ozr_PrintMessage(1211);
  services.end_process(1);
  return no_type;
}

/// The type that a reproducibility branch stands for. 1 and 2 leave the choice to the processor.
int32_t type_of_branch(int32_t branch, int32_t detected) {
  if (branch == 1 || branch == 2) return detected;
  constexpr int32_t first = 3, types[] = {0, 0, 1, 2, 2, 3, 4, 5};
  const int32_t place = (branch & 63) - first;
  return place >= 0 && place < std::ssize(types) ? types[place] : unknown_type;
}

int32_t declared_type(platform::Module* module) {
  return reinterpret_cast<int32_t (*)()>(entry_or_end(module, "dll_cpu_version"))();
}

platform::Module* load_processor_library() {
  const int32_t branch = reproducibility_while_loading(1);
  const int32_t asked = type_override();
  const int32_t detected = detect_type();
  const int32_t type = asked != no_type ? asked : type_of_branch(branch, detected);

  const char* const plain_name = type_libraries[0];
  const char* name = type >= 1 ? type_libraries[type] : plain_name;
  // A type that the environment asks for has no substitute.
  const bool plain_serves = type >= 1 && asked == no_type;
  platform::Module* module = services.load_module(name);
  if (module == nullptr && plain_serves) {
    module = services.load_module(plain_name);
    if (module != nullptr) name = plain_name;
  }
  if (module == nullptr) {
    ozr_PrintMessage(0);
    if (plain_serves) end_with_message(cannot_load_either, name, plain_name);
    end_with_message(cannot_load, name);
  }

  const int32_t declared = declared_type(module);
  if (declared > type) {
    ozr_PrintMessage(0);
    ozr_PrintMessage(5, name, declared, type);
  }
  return module;
}

platform::Module* processor_library() {
  static std::atomic<platform::Module*> library = nullptr;
  return found_once(library, load_processor_library);
}

/// Entries of the processor library are named after the routine and the type.
void* find_variant(char precision, const char* routine) {
  platform::Module* module = processor_library();
  const int32_t type = declared_type(module);
  if (type < 0 || type > 5) {
    ozr_PrintMessage(1213, type);
    services.end_process(1);
  }
  char name[32];
  std::snprintf(name, sizeof name, "ozr_blas_%c%s_%d", precision, routine, type);
  return entry_or_end(module, name);
}

}  // namespace

int32_t processor_type() { return declared_type(processor_library()); }

void* find_processor_trmm(char precision) { return find_variant(precision, "trmm"); }

void* find_processor_symm(char precision) {
  // The faster variants are reproducible by themselves.
  const int32_t type = processor_type();
  if (type >= 0 && type <= 2 && reproducibility(1) != 1)
    return find_core_entry(precision == 'd' ? "ozr_blas_cbwr_dsymm" : "ozr_blas_cbwr_ssymm");
  return find_variant(precision, "symm");
}

}  // namespace ozr
