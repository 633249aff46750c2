// The exported tables of one function of one precision: its kernels, and their costs directly
// behind them. One row makes both:
//
//   OZR_VECTOR_FUNCTION(d, Exp, kernel<Low>, kernel<High>, kernel<Fast>, 10.93f, 13.8f, 8.79f)
//
// include/ozr_vector_tables.h declares the tables, and entries.cpp has the functions that call
// through them.
#pragma once

#include <type_traits>

#include "ozr_vector_tables.h"

namespace ozr {

/// The places of low accuracy, high accuracy, and half of the digits.
enum KernelSlot : int { la_slot, ha_slot, ep_slot };

/// Kernels and costs in this order. Two exported names point into one object, since other modules
/// read the costs behind the kernels.
template <class Kernel>
struct FunctionRecord {
  Kernel kernels[3];
  float costs[4];
};
static_assert(sizeof(FunctionRecord<void (*)()>) == 40);

}  // namespace ozr

// C++ has no names for parts of an object. The kernels' name covers the costs too: the linker
// copies as much as a name covers into programs that name the table in code of their own.
#define OZR_NAME_IN_RECORD(NAME, RECORD, OFFSET, SIZE) \
  ".globl " NAME                                       \
  "\n"                                                 \
  ".type " NAME                                        \
  ", @object\n"                                        \
  ".size " NAME ", " SIZE                              \
  "\n"                                                 \
  ".set " NAME ", " RECORD " + " OFFSET "\n"

#define OZR_VECTOR_FUNCTION(P, F, ...)                                                    \
  extern "C" {                                                                            \
  [[gnu::used, gnu::visibility("hidden")]] ozr::FunctionRecord<                           \
      std::remove_extent_t<decltype(ozr_efn_kernel_##P##F##_ttab)>>                       \
      ozr_record_##P##F = {__VA_ARGS__};                                                  \
  }                                                                                       \
  asm(OZR_NAME_IN_RECORD("ozr_efn_kernel_" #P #F "_ttab", "ozr_record_" #P #F, "0", "40") \
          OZR_NAME_IN_RECORD("ozr_efn_kernel_" #P #F "_ctab", "ozr_record_" #P #F, "24", "16"));

// One kernel, and one cost, for all levels.
#define OZR_ONE_KERNEL_FUNCTION(P, F, KERNEL, COST) \
  OZR_VECTOR_FUNCTION(P, F, KERNEL, KERNEL, KERNEL, COST, COST, COST)
