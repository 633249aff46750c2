// Every text that the library shows: a row of its catalogue, on standard output.
#pragma once

#include <cstdint>

extern "C" {

/// Prints a row, formatted with its arguments (count of them follow), and a newline.
void ozr_PrintMessage(int32_t kind, int32_t row, int32_t count, ...);
}
