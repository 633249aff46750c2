// Linear splines: value and slope of each cell.
#include "data_fitting/construct/construction.h"

namespace ozr {

// Every check comes before the first write, so a refused task keeps its coefficients as they were.
template <class T>
static int32_t build_linear(const DFTask1D* record, int64_t method, const ThreaderTable* threader) {
  if (method != 0) return DF_BAD_METHOD;
  if (record == nullptr) return DF_NO_TASK;
  if (record->nx < 2) return DF_BAD_NX;
  if (!is_layout(record->yhint)) return DF_BAD_YHINT;
  if (const int32_t status = missing_arrays(*record); status != DF_OK) return status;
  const TaskView<T> task(*record);
  if (record->bc_type == DF_PERIODIC && !is_periodic(task)) return DF_NOT_PERIODIC;

  // On a uniform partition x holds only the two ends: 5 breakpoints over [0, 2] give 4 / 2 = 2.
  // Otherwise the value goes unused, and each cell divides by its own width.
  const T inverse_step = static_cast<T>(task.nx - 1) / (task.x[1] - task.x[0]);
  const auto build = [&](int64_t f, int64_t last_f, int64_t first, int64_t last) {
    for (; f < last_f; ++f) {
      const auto y = task.values(f);
      T* const c = task.coefficients(f);
      for (int64_t i = first; i < last; ++i) {
        const T rise = y[i + 1] - y[i];
        c[2 * i] = y[i];
        c[2 * i + 1] = task.uniform ? rise * inverse_step : rise / (task.x[i + 1] - task.x[i]);
      }
    }
  };
  // Four functions or fewer reach five items from 4097 cells on; with up to 1024 cells it takes 17
  // functions. Below that, the calling thread builds everything.
  const CellBlocks blocks{task.functions, task.nx - 1, 0, 1024};
  if (task.nx * task.functions < 128 || blocks.items() < 5)
    build(0, task.functions, 0, task.nx - 1);
  else
    blocks.build_items(offered_threads(*threader), *threader, build);
  return DF_OK;
}

}  // namespace ozr

OZR_DEFINE_SPLINE(Linear, build_linear)
