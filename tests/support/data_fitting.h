// The data-fitting services by precision, for tests that run in both: DataFitting<T>::search(...).
#pragma once

#include <cstdint>
#include <type_traits>
#include <vector>

#include "ozr_data_fitting.h"

namespace test {

// A function type, not a pointer, chosen by precision; `search_entries` adds the star.
template <class T>
using SearchEntry =
    std::conditional_t<std::is_same_v<T, double>, DFSearchOfDoubles, DFSearchOfFloats>;

// Left undefined, so that any type but double and float fails to compile.
template <class T>
struct DataFitting;

// One row of `search_entries`. With P = d and NAME = Sorted, the first name becomes
// ozr_df_kernel_dDFSortedSearch1D. The comma at the end lets rows follow one another without
// separators.
#define OZR_TEST_ENTRIES(P, NAME)                                                  \
  {ozr_df_kernel_##P##DF##NAME##Search1D, ozr_df_kernel_##P##DF##NAME##Search1D32, \
   ozr_df_kernel_##P##DF##NAME##Search1D64, ozr_df_kernel_##P##DF##NAME##Search1D64Pack},

// Pastes the precision letter P into each name and stores the address of the function, so a
// misspelt or missing service shows when compiling. Rows of `search_entries` follow the order
// written here: [2][1] is the sorted search with cells of 32 bits.
#define OZR_TEST_SERVICES(P, T)                                                                    \
  template <>                                                                                      \
  struct DataFitting<T> {                                                                          \
    static constexpr auto new_task = ozr_df_kernel_##P##NewTask1D;                                 \
    static constexpr auto edit_array = ozr_df_kernel_##P##EditPtr;                                 \
    static constexpr auto edit_function = ozr_df_kernel_##P##EditIdxPtr;                           \
    static constexpr auto edit_spline = ozr_df_kernel_##P##EditPPSpline1D;                         \
    static constexpr auto search = ozr_df_kernel_##P##DFSearch1D;                                  \
    static constexpr auto linear = ozr_df_kernel_##P##DFLinearSpline1D;                            \
    static constexpr auto quadratic = ozr_df_kernel_##P##DFQuadraticSpline1D;                      \
    static constexpr auto default_cubic = ozr_df_kernel_##P##DFDefaultCubicSpline1D;               \
    static constexpr auto hermite_cubic = ozr_df_kernel_##P##DFHermiteCubicSpline1D;               \
    static constexpr auto bessel_cubic = ozr_df_kernel_##P##DFBesselCubicSpline1D;                 \
    static constexpr auto akima_cubic = ozr_df_kernel_##P##DFAkimaCubicSpline1D;                   \
    static constexpr auto natural_cubic = ozr_df_kernel_##P##DFNaturalCubicSpline1D;               \
    static constexpr auto interpolate = ozr_df_kernel_##P##DFInterpolate1D;                        \
    static constexpr auto integrate = ozr_df_kernel_##P##DFIntegrate1D;                            \
    /* By method: cells as the flags say, of 32 bits, of 64 bits, packed. */                       \
    static constexpr SearchEntry<T>* search_entries[][4] = {                                       \
        OZR_TEST_ENTRIES(P, Uniform) OZR_TEST_ENTRIES(P, QuasiUniform) OZR_TEST_ENTRIES(P, Sorted) \
            OZR_TEST_ENTRIES(P, Peak) OZR_TEST_ENTRIES(P, Hybrid) OZR_TEST_ENTRIES(P, UserDef)     \
                OZR_TEST_ENTRIES(P, UniUserDef)};                                                  \
  };
// Both macros are undefined afterwards, so that files including this header don't inherit them.
OZR_TEST_SERVICES(d, double)
OZR_TEST_SERVICES(s, float)
#undef OZR_TEST_SERVICES
#undef OZR_TEST_ENTRIES

/// A task with given coefficients or function values. With DF_UNIFORM, breakpoints are the two
/// ends.
template <class T>
struct SplineTask {
  using Services = DataFitting<T>;
  // The task points into these vectors, so they must keep their size and outlive it.
  std::vector<T> x, y, c;
  DFTask1D* task = nullptr;

  // Numbers come as doubles and are rounded to T, so one table of cases serves both precisions.
  // The caller must give as many coefficients as the order, cells and functions need.
  SplineTask(std::vector<double> breakpoints, int64_t order, int64_t s_type,
             std::vector<double> coefficients, std::vector<double> values = {}, int64_t xhint = 0,
             int64_t nx = 0, int64_t functions = 1)
      : x(breakpoints.begin(), breakpoints.end()),
        y(values.begin(), values.end()),
        c(coefficients.begin(), coefficients.end()) {
    // With uniform breakpoints `x` has only two numbers, so `nx` has to be given; 0 means as many
    // as `x` holds.
    if (nx == 0) nx = static_cast<int64_t>(x.size());
    Services::new_task(&task, nx, x.data(), xhint, y.empty() ? 0 : functions, y.data(), 0, 0);
    // Without values the task was created with 0 functions, so their number is set here for the
    // coefficients to be read by.
    if (y.empty()) ozr_df_kernel_iEditVal(task, DF_ATTR_NY, functions);
    Services::edit_spline(task, order, s_type, 0, nullptr, 0, nullptr, c.data(), 0);
  }
  ~SplineTask() { ozr_df_kernel_DeleteTask(&task); }
  // A copy would share the task and delete it a second time.
  SplineTask(const SplineTask&) = delete;
};

}  // namespace test
