// The processor library: what depends on the type of the processor is asked of it. The type is
// chosen once, by what the processor can do, unless the environment names one.
#pragma once

#include <cstdint>

namespace ozr {

/// The type that the processor library declares.
int32_t processor_type();

/// Its own variants of two matrix multiplies, for a precision's letter.
void* find_processor_trmm(char precision);
void* find_processor_symm(char precision);

}  // namespace ozr
