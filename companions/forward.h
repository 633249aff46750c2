// Entries that hand their arguments on to the routine of BLAS or LAPACK that they are named after.
#pragma once

#include <cstddef>
#include <cstdint>
#include <mutex>

#include "ozr_types.h"
#include "platform/fork.h"

/// Says 0 where OpenBLAS was built without threads. Such a build gives callers on different threads
/// the same working memory, and wrong results; they must take turns, in all companions together.
extern "C" __attribute__((weak)) int openblas_get_parallel();
__attribute__((visibility("default"))) inline std::recursive_mutex openblas_in_use;
template const bool ozr::platform::free_after_fork<openblas_in_use>;

inline std::unique_lock<std::recursive_mutex> take_turn() {
  static const bool alone = openblas_get_parallel != nullptr && openblas_get_parallel() == 0;
  return alone ? std::unique_lock(openblas_in_use) : std::unique_lock<std::recursive_mutex>();
}

/// OpenBLAS gives its working memory back when the process ends. The turn that is taken here never
/// ends: threads that still run must not use that memory any more.
[[gnu::destructor]] static void take_last_turn() { take_turn().release(); }

/// ENTRY and NAME stand for both precisions: d or s is put between PREFIX and NAME. PARAMETERS is a
/// macro that gives the list for a type; ARGUMENTS ends in the lengths of the character arguments,
/// which are taken as 1 here whatever the caller passes: not every caller passes them.
#define OZR_FORWARD(PREFIX, NAME, SUFFIX, PARAMETERS, LENGTHS, ARGUMENTS)                      \
  OZR_FORWARD_ONE(PREFIX##d##NAME##SUFFIX, d##NAME##_, PARAMETERS(double), LENGTHS, ARGUMENTS) \
  OZR_FORWARD_ONE(PREFIX##s##NAME##SUFFIX, s##NAME##_, PARAMETERS(float), LENGTHS, ARGUMENTS)

#define OZR_FORWARD_ONE(ENTRY, ROUTINE, PARAMETERS, LENGTHS, ARGUMENTS) \
  extern "C" void ROUTINE(OZR_LIST PARAMETERS, OZR_LIST LENGTHS);       \
  extern "C" OZR_EXPORT void ENTRY PARAMETERS {                         \
    const auto turn = take_turn();                                      \
    ROUTINE ARGUMENTS;                                                  \
  }

#define OZR_LIST(...) __VA_ARGS__

using Text = const char*;
using Integer = const int64_t*;
using Length = size_t;

// Parameters of the multiplies that stand in two libraries.
#define SYMM(T)                                                                         \
  (Text side, Text uplo, Integer m, Integer n, const T* alpha, const T* a, Integer lda, \
   const T* b, Integer ldb, const T* beta, T* c, Integer ldc)
#define TRMM(T)                                                                                    \
  (Text side, Text uplo, Text transa, Text diag, Integer m, Integer n, const T* alpha, const T* a, \
   Integer lda, T* b, Integer ldb)
