// The library of processor type 0. Its matrix multiplies are the common ones of the core library,
// which are found through this one.
#include <cstdint>

#include "ozr_types.h"

extern "C" OZR_EXPORT int32_t dll_cpu_version() { return 0; }
