// What the constructions share: the cubic between two breakpoints, what they check, and how
// functions and cells are shared out.
#pragma once

#include <algorithm>
#include <array>

#include "data_fitting/spline_task.h"
#include "frame/threader.h"
#include "numeric/packs.h"

namespace ozr {

/// The cubic with value y and derivative left at the cell's start, derivative right at its end, and
/// the slope m of the chord between. Each lane is a cell, whose coefficients go where `to` says.
/// The order of the operations is kept, since it shows in the last digits.
template <class V>
void write_cubics(const std::array<RealOf<V>*, lanes_of<V>>& to, V y, V m, V left, V right,
                  V inverse, V inverse_square) {
  const V second = ((m * 3 - left * 2) - right) * inverse;
  const V third = ((left + right) - m * 2) * inverse_square;
  if constexpr (lanes_of<V> == 1) {
    to[0][0] = y, to[0][1] = left, to[0][2] = second, to[0][3] = third;
  } else if constexpr (lanes_of<V> == 2) {
    store<V>(_mm_unpacklo_pd(y, left), to[0]), store<V>(_mm_unpacklo_pd(second, third), to[0] + 2);
    store<V>(_mm_unpackhi_pd(y, left), to[1]), store<V>(_mm_unpackhi_pd(second, third), to[1] + 2);
  } else {
    __m128 c[4] = {y, left, second, third};
    _MM_TRANSPOSE4_PS(c[0], c[1], c[2], c[3]);
    for (int lane = 0; lane < 4; ++lane) store<V>(c[lane], to[lane]);
  }
}

inline int32_t missing_arrays(const DFTask1D& task) {
  const int32_t status = missing_values(task);
  return status != DF_OK ? status : missing_coefficients(task);
}

/// Whether every function ends on the value that it begins with; a NaN is no such value.
template <class T>
bool is_periodic(const TaskView<T>& task) {
  for (int64_t f = 0; f < task.functions; ++f) {
    const auto y = task.values(f);
    if (!(y[0] == y[task.nx - 1])) return false;
  }
  return true;
}

/// Cells in blocks and functions in groups of four; an item is one block for one group. `margin`
/// cells at either end go with the first and the last block and do not count.
struct CellBlocks {
  int64_t functions, cells, margin, length;

  int64_t blocks() const {
    return std::max<int64_t>((cells - 2 * margin + length - 1) / length, 1);
  }
  int64_t items() const { return (functions + 3) / 4 * blocks(); }

  /// Calls build(f, end_f, i, end_i) for the functions from f and the cells from i of every item;
  /// the ends lie behind the last ones.
  template <class Build>
  void build_items(int64_t threads, const ThreaderTable& threader, const Build& build) const {
    each_item(threader, items(), std::min(threads, items()), [&](int64_t item, int64_t) {
      const int64_t f = item / blocks() * 4, block = item % blocks();
      const int64_t start = block == 0 ? 0 : margin + block * length;
      const int64_t end = block == blocks() - 1 ? cells : margin + (block + 1) * length;
      build(f, std::min(f + 4, functions), start, end);
    });
  }
};

}  // namespace ozr

/// Defines an exported construction in both precisions; BUILD is a template over the precision.
#define OZR_DEFINE_SPLINE(NAME, BUILD)                                                     \
  int32_t ozr_df_kernel_dDF##NAME##Spline1D(const DFTask1D* task, int64_t, int64_t method, \
                                            const ThreaderTable* threader) {               \
    const ThreaderTable table = ozr::completed(threader);                                  \
    return ozr::BUILD<double>(task, method, &table);                                       \
  }                                                                                        \
  int32_t ozr_df_kernel_sDF##NAME##Spline1D(const DFTask1D* task, int64_t, int64_t method, \
                                            const ThreaderTable* threader) {               \
    const ThreaderTable table = ozr::completed(threader);                                  \
    return ozr::BUILD<float>(task, method, &table);                                        \
  }
