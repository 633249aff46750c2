#include "data_fitting/task_search/cell_search.h"

#include "data_fitting/task_search/callback_search.h"

namespace ozr {

template <class T>
int32_t choose_search(const DFTask1D& task, int64_t sitehint, const T* data_hint,
                      const DFSearchCallback* callback) {
  if (callback != nullptr)
    return task.xhint == DF_UNIFORM ? uniform_callback_search : callback_search;
  if (task.xhint == DF_UNIFORM) return uniform_search;
  if (task.xhint == DF_QUASI_UNIFORM) return quasi_uniform_search;
  if (sitehint == DF_SORTED_SITES) return sorted_search;
  if (data_hint == nullptr || data_hint[1] == 0) return hybrid_search;
  const bool peak =
      data_hint[1] == 1 && data_hint[4] >= 0 && data_hint[4] <= static_cast<T>(task.nx);
  return peak ? int32_t{peak_search} : int32_t{DF_BAD_DATA_HINT};
}

template <class T>
CellSearch<T> task_search(const DFTask1D& task, SearchMethod method, const T* data_hint,
                          DFSearchCallback* callback, void* callback_params) {
  const auto* const x = static_cast<const T*>(task.x);
  const int64_t cells = task.nx - 1;
  CellSearch<T> search{task.nx, x, 0, task.bins, callback, callback_params};
  switch (method) {
    case uniform_search:
      // Formed as a double for both precisions: a float holds no more than 2^24 cells.
      search.parameter = static_cast<T>(static_cast<double>(cells) / (x[1] - x[0]));
      break;
    case uniform_callback_search:
      search.parameter = static_cast<T>(cells) / (x[1] - x[0]);
      break;
    case quasi_uniform_search:
      search.parameter = static_cast<T>(cells) / (x[cells] - x[0]);
      break;
    case peak_search:
      search.parameter = data_hint[4];
      break;
    case hybrid_search:
      search.parameter = sizeof(T) == sizeof(double) ? task.inv_bin_width.d : task.inv_bin_width.s;
      break;
    case sorted_search:
    case callback_search:
      break;
  }
  return search;
}

template <class T>
int32_t find_cells(SearchMethod method, const CellSearch<T>& search, int64_t n, const T* site,
                   int64_t& sorted_from, int64_t* cell) {
  if (method != callback_search && method != uniform_callback_search) {
    plain_cells(method, search, n, site, sorted_from, cell);
    return DF_OK;
  }
  const int32_t status = callback_cells<128>(method, search, n, site, cell);
  if (status < 0) return status;
  for (int64_t i = 0; i < n; ++i) cell[i] = std::clamp<int64_t>(cell[i], 0, search.nx);
  return status;
}

#define INSTANTIATE(T)                                                                           \
  template int32_t choose_search(const DFTask1D&, int64_t, const T*, const DFSearchCallback*);   \
  template CellSearch<T> task_search(const DFTask1D&, SearchMethod, const T*, DFSearchCallback*, \
                                     void*);                                                     \
  template int32_t find_cells(SearchMethod, const CellSearch<T>&, int64_t, const T*, int64_t&,   \
                              int64_t*);
INSTANTIATE(double)
INSTANTIATE(float)

}  // namespace ozr
