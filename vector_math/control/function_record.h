// What the library exports for one function of one precision: the kernel table, the cost table
// directly behind it, and the four entries. One row declares all of it:
//
//   OZR_VECTOR_FUNCTION(d, Exp, kernel<Low>, kernel<High>, kernel<Fast>, 10.93f, 13.8f, 8.79f)
//
// The argument lists follow from include/ozr_vector_math.h, which must name the function.
#pragma once

#include <type_traits>

#include "ozr_vector_math.h"

namespace ozr {

/// Kernels and costs in the order LA, HA, EP. Two exported names point into one object, since other
/// modules read the costs behind the kernels.
template <class Kernel>
struct FunctionRecord {
  Kernel kernels[3];
  float costs[4];
};

}  // namespace ozr

// clang-format off

// An entry finds its table as any other module does, through the global offset table, and jumps
// with all arguments untouched: a program that puts its own kernel into a slot is heeded.
#define OZR_ENTRY(NAME, P, F, SETUP, OFFSET)                           \
  ".globl " NAME "\n"                                                  \
  ".type " NAME ", @function\n"                                        \
  NAME ":\n"                                                           \
  SETUP                                                                \
  "movq ozr_efn_kernel_" #P #F "_ttab@GOTPCREL(%rip), %r11\n"          \
  "jmp *" OFFSET "(%r11)\n"                                            \
  ".size " NAME ", . - " NAME "\n"

// A name for a part of the function's record.
#define OZR_TABLE(NAME, P, F, SIZE, OFFSET)                            \
  ".globl " NAME "\n"                                                  \
  ".type " NAME ", @object\n"                                          \
  ".size " NAME ", " SIZE "\n"                                         \
  ".set " NAME ", ozr_record_" #P #F " + " OFFSET "\n"

#define OZR_LA_SUFFIX_s "_21"
#define OZR_EP_SUFFIX_s "_11"
#define OZR_LA_SUFFIX_c "_21"
#define OZR_EP_SUFFIX_c "_11"
#define OZR_LA_SUFFIX_d "_50"
#define OZR_EP_SUFFIX_d "_26"
#define OZR_LA_SUFFIX_z "_50"
#define OZR_EP_SUFFIX_z "_26"

// The record's members come in its order: three kernels, three costs.
#define OZR_FUNCTION_RECORD(P, F, SETUP, ...)                          \
  extern "C" {                                                         \
  [[gnu::used, gnu::visibility("hidden")]]                             \
  ozr::FunctionRecord<std::remove_extent_t<decltype(ozr_efn_kernel_##P##F##_ttab)>> \
      ozr_record_##P##F = {__VA_ARGS__};                               \
  }                                                                    \
  asm(OZR_TABLE("ozr_efn_kernel_" #P #F "_ttab", P, F, "24", "0")      \
      OZR_TABLE("ozr_efn_kernel_" #P #F "_ctab", P, F, "16", "24")     \
      ".pushsection .text\n"                                           \
      OZR_ENTRY("_efn" #P #F "_HA", P, F, SETUP, "8")                  \
      OZR_ENTRY("_efn" #P #F OZR_LA_SUFFIX_##P, P, F, SETUP, "0")      \
      OZR_ENTRY("_efn" #P #F OZR_EP_SUFFIX_##P, P, F, SETUP, "16")     \
      ".globl _efn" #P #F "\n"                                         \
      ".set _efn" #P #F ", _efn" #P #F "_HA\n"                         \
      ".popsection\n");

// clang-format on

#define OZR_VECTOR_FUNCTION(P, F, ...) OZR_FUNCTION_RECORD(P, F, "", __VA_ARGS__)

// One kernel, and one cost, for all levels.
#define OZR_ONE_KERNEL_FUNCTION(P, F, KERNEL, COST) \
  OZR_VECTOR_FUNCTION(P, F, KERNEL, KERNEL, KERNEL, COST, COST, COST)

// The entries of the packing functions pass 1 as a fifth argument: the integers have 32 bits.
#define OZR_PACKING_FUNCTION(P, F, ...)                                                        \
  OZR_FUNCTION_RECORD(P, F, "movl $1, %r8d\n", __VA_ARGS__, __VA_ARGS__, __VA_ARGS__, 1111.0f, \
                      1111.0f, 1111.0f)
