// Cell search for a task: chooses the method and shares the sites among the caller's threads.
#include "data_fitting/search/callback_search.h"
#include "frame/scratch.h"
#include "frame/threader.h"

namespace ozr {

/// How the sites are shared out. Without items the calling thread takes all of them, otherwise what
/// is left behind the last item.
struct Shares {
  int64_t items = 0;
  int64_t sites = 0;  // in each item
};

// Decides by limits that differ with the method whether n sites are worth sharing, and how many
// each item gets. An even split drops the remainder: 1000 sites of a quasi-uniform search on 3
// threads give 3 items of 333, and search_sites finds the last one on the calling thread.
template <class T>
static Shares share_sites(const CellSearch<T>& search, int64_t n, int64_t threads) {
  const int64_t nx = search.nx;
  if (threads == 1) return {};
  const Shares even{threads, n / threads};
  switch (search.method) {
    case uniform_search:
      return n > 1000 ? even : Shares{};
    case quasi_uniform_search:
      return n > 300 || (n > 150 && (nx >= 600 || (nx >= 40 && threads >= 4))) ? even : Shares{};
    case sorted_search:
      return n > 3000 ? even : Shares{};
    case peak_search:
      return n > 1200 || nx > 1200 ? even : Shares{};
    default: {
      constexpr bool wide = sizeof(T) == sizeof(double);
      constexpr int64_t block = wide ? 128 : 32, small_partition = wide ? 8 : 32;
      const int64_t least = threads == 2 ? 300 : threads <= 4 ? 600 : 1200;
      if (n <= least || nx <= small_partition) return {};
      // Only whole blocks are divided. 1000 doubles on 4 threads make 7 blocks, so 4 items of 7 /
      // 4 = 1 block or 128 sites each, and the other 488 stay with the calling thread. As n is
      // above 300 here, blocks is at least 2 and cannot make the divisor 0.
      const int64_t blocks = n / block, items = std::min(threads, blocks);
      return {items, blocks / items * block};
    }
  }
}

template <class T, class Cell>
static int32_t search_sites(const CellSearch<T>& search, int64_t n, const T* site, Cell* cell,
                            const ThreaderTable* threader) {
  if (search.asks_caller()) {
    // Callbacks are called on this thread, whatever the answer, and without sites too.
    offered_threads(completed(threader));
    constexpr int64_t run = 128;
    // A negative count becomes 0, so that site + n below cannot point before the arrays.
    n = std::max<int64_t>(n, 0);
    const int32_t status = callback_cells<run>(search, n, site, cell);
    // A run of fewer sites comes last, if only with none: its status is the one that counts.
    if (status < 0 || n == 0 || n % run != 0) return status;
    // Reached with 256 sites, say, which fill two runs exactly; 300 end in a run of 44 and have
    // returned above.
    return callback_cells<run>(search, 0, site + n, cell + n);
  }
  // Each call has a state of its own, so that items on different threads share none.
  const auto find = [&](int64_t first, int64_t count) {
    SearchState state;
    // ascending reads the sites, so it comes last and runs only when the other tests have passed.
    const bool few_in_order = search.method == sorted_search && count > 1 &&
                              !order_helps(search.nx, count) && ascending(count, site + first);
    if (few_in_order)
      hybrid_cells(search, count, site + first, state, cell + first);
    else
      plain_cells(search, count, site + first, state, cell + first);
  };
  Shares shares;
  // With fewer than 32 sites the threader is not even asked for its threads.
  if (n >= 32) shares = share_sites(search, n, offered_threads(completed(threader)));
  if (shares.items > 0)
    each_item(completed(threader), shares.items, shares.items,
              [&](int64_t item, int64_t) { find(item * shares.sites, shares.sites); });
  // Without items done is 0, and the call below takes all sites.
  const int64_t done = shares.items * shares.sites;
  find(done, n - done);
  return DF_OK;
}

template <class T>
static int32_t search_task(const DFTask1D* task, int64_t n, const T* site, int64_t sitehint,
                           const T* data_hint, void* cell, DFSearchCallback* callback,
                           void* callback_params, const ThreaderTable* threader) {
  if (task == nullptr) return DF_NO_TASK;
  const auto search = choose_search(*task, sitehint, data_hint, callback, callback_params);
  if (!search) return DF_BAD_DATA_HINT;

  // Declared outside the branch, because site may point into it until search_sites is done.
  NearScratch<T, 4096> scratch;
  if (sitehint == DF_UNIFORM_SITES) {
    T* const room = scratch.take(n);
    if (room == nullptr) return DF_NO_MEMORY;
    site = Sites<T>(n, site, true).run(0, n, room);
  }
  // The flags given at the task's creation tell the width of the caller's cell numbers: 32 bits
  // for 0, otherwise 64.
  if (task->flags == 0)
    return search_sites(*search, n, site, static_cast<int32_t*>(cell), threader);
  return search_sites(*search, n, site, static_cast<int64_t*>(cell), threader);
}

}  // namespace ozr

#define DEFINE_DRIVER(P, T)                                                                     \
  int32_t ozr_df_kernel_##P##DFSearch1D(const DFTask1D* task, int64_t, int64_t nsite,           \
                                        const T* site, int64_t sitehint, const T* data_hint,    \
                                        void* cell, DFSearchCallback* callback,                 \
                                        void* callback_params, const ThreaderTable* threader) { \
    return ozr::search_task(task, nsite, site, sitehint, data_hint, cell, callback,             \
                            callback_params, threader);                                         \
  }
DEFINE_DRIVER(d, double)
DEFINE_DRIVER(s, float)
