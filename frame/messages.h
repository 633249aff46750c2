// Every text that the library shows: a row of its catalogue, on standard output.
#pragma once

#include <cstdint>

namespace ozr {

/// Prints a row, formatted with the arguments that it asks for, and a newline. errno stays.
void ozr_PrintMessage(int32_t row, ...);

}  // namespace ozr
