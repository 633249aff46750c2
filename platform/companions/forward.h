// Entries that hand their arguments on to the routine of BLAS or LAPACK that they are named after.
#pragma once

#include <cstddef>
#include <cstdint>

#include "ozr_types.h"

/// ENTRY and NAME stand for both precisions: d or s is put between PREFIX and NAME. PARAMETERS is a
/// macro that gives the list for a type; ARGUMENTS ends in the lengths of the character arguments,
/// which are taken as 1 here whatever the caller passes: not every caller passes them.
#define OZR_FORWARD(PREFIX, NAME, SUFFIX, PARAMETERS, LENGTHS, ARGUMENTS)                      \
  OZR_FORWARD_ONE(PREFIX##d##NAME##SUFFIX, d##NAME##_, PARAMETERS(double), LENGTHS, ARGUMENTS) \
  OZR_FORWARD_ONE(PREFIX##s##NAME##SUFFIX, s##NAME##_, PARAMETERS(float), LENGTHS, ARGUMENTS)

#define OZR_FORWARD_ONE(ENTRY, ROUTINE, PARAMETERS, LENGTHS, ARGUMENTS) \
  extern "C" void ROUTINE(OZR_LIST PARAMETERS, OZR_LIST LENGTHS);       \
  extern "C" OZR_EXPORT void ENTRY PARAMETERS { ROUTINE ARGUMENTS; }

#define OZR_LIST(...) __VA_ARGS__

using Text = const char*;
using Integer = const int64_t*;
using Length = size_t;
