#include "frame/bindings.h"

#include <cstdio>

#include "frame/messages.h"

namespace ozr {
namespace {

[[noreturn]] void end_for_type(int32_t type) {
  ozr_PrintMessage(0, 1213, 1, type);
  platform::services.end_process(1);
  __builtin_unreachable();
}

/// Entries of the processor-specific libraries are named after the routine and the type.
void* variant(char precision, const char* routine, int32_t type) {
  char name[32];
  std::snprintf(name, sizeof name, "ozr_blas_%c%s_%d", precision, routine, type);
  return ozr_CpuLibrarySymbol(name);
}

}  // namespace

void* find_trmm_variant(char precision) {
  ozr_LoadCpuLibrary();
  const int32_t type = ozr_GetCpuType();
  if (type < 0 || type > 5) end_for_type(type);
  return variant(precision, "trmm", type);
}

void* find_symm_variant(char precision) {
  ozr_LoadCpuLibrary();
  const int32_t type = ozr_GetCpuType();
  if (type < 0 || type > 5) end_for_type(type);
  // The faster variants are reproducible by themselves.
  if (type <= 2 && ozr_serv_cbwr_get(1) != 1) {
    ozr_LoadCoreLibrary();
    return ozr_CoreSymbol(precision == 'd' ? "ozr_blas_cbwr_dsymm" : "ozr_blas_cbwr_ssymm");
  }
  return variant(precision, "symm", type);
}

}  // namespace ozr
