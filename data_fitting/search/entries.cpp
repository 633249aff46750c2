// The exported search entries: four forms of each method. They find the same cells and differ in
// the width of what they write.
#include "data_fitting/search/callback_search.h"

namespace ozr {

/// The cell that a sorted search keeps from call to call: a 32-bit word, a 64-bit word, or a 64-bit
/// word of which the low half is read.
enum class State { bits_32, bits_64, low_half };

struct EntryForm {
  bool cells_32;
  State state;
};

// 32-bit cells are asked for when the two low bits of flags equal 2: flags of 6 do, 3 do not. No
// cell is greater than nx, so with nx below INT32_MAX the low half of the state can hold it.
static EntryForm form_by_flags(int64_t flags, int64_t nx) {
  const bool cells_32 = (flags & 3) == 2;
  return {cells_32, !cells_32 && nx >= INT32_MAX ? State::bits_64 : State::low_half};
}

// The low half is read with its sign, whatever the high half holds: 0x0000000500000007 gives 7.
static int64_t read_state(State form, const void* state) {
  if (form == State::bits_32) return *static_cast<const int32_t*>(state);
  const int64_t kept = *static_cast<const int64_t*>(state);
  return form == State::low_half ? static_cast<int32_t>(kept) : kept;
}
// Both 64-bit forms write the whole word, so low_half replaces the high half too.
static void write_state(State form, void* state, int64_t cell) {
  if (form == State::bits_32)
    *static_cast<int32_t*>(state) = static_cast<int32_t>(cell);
  else
    *static_cast<int64_t*>(state) = cell;
}

template <class T>
static int32_t search_entry(EntryForm form, const CellSearch<T>& search, int64_t n, const T* site,
                            void* state, void* cells, uint32_t* settled) {
  auto* const cells_32 = static_cast<int32_t*>(cells);
  auto* const cells_64 = static_cast<int64_t*>(cells);
  // A callback writes 64-bit cells, so for 32-bit ones callback_cells gathers them in runs of
  // 1024: 2500 sites take calls of 1024, 1024 and 452. Otherwise one call gets the caller's own
  // arrays. The state is not touched either way.
  if (search.asks_caller())
    return form.cells_32 ? callback_cells<1024>(search, n, site, cells_32, settled)
                         : ask_callback(search, n, site, cells_64, settled);

  // Misses count from 0 in each call. Only a sorted search reads and writes state, so it may be
  // null for the others.
  SearchState kept;
  if (search.method == sorted_search) kept.sorted_from = read_state(form.state, state);
  if (form.cells_32)
    plain_cells(search, n, site, kept, cells_32);
  else
    plain_cells(search, n, site, kept, cells_64);
  if (search.method == sorted_search) write_state(form.state, state, kept.sorted_from);
  return DF_OK;
}

}  // namespace ozr

// FORM is expanded inside the function, where it can use flags and nx, and right after ozr::, so
// only the names within its parentheses need that prefix.
#define DEFINE_ENTRY(P, T, NAME, SUFFIX, METHOD, FORM)                                             \
  int32_t ozr_df_kernel_##P##DF##NAME##Search1D##SUFFIX(                                           \
      int64_t nx, const T* x, int64_t nsite, const T* site, void* state, T parameter, const void*, \
      const DFCellBins* bins, void* cell, [[maybe_unused]] int64_t flags,                          \
      DFSearchCallback* callback, void* callback_params, uint32_t* settled) {                      \
    const ozr::CellSearch<T> search{                                                               \
        ozr::METHOD, nx, x, parameter, bins, callback, callback_params};                           \
    return ozr::search_entry(ozr::FORM, search, nsite, site, state, cell, settled);                \
  }
// The parentheses around each braced form keep its comma from splitting the macro's arguments. d,
// Sorted and 64Pack make ozr_df_kernel_dDFSortedSearch1D64Pack.
#define DEFINE_FORMS(P, T, NAME, METHOD)                                        \
  DEFINE_ENTRY(P, T, NAME, , METHOD, form_by_flags(flags, nx))                  \
  DEFINE_ENTRY(P, T, NAME, 32, METHOD, EntryForm({true, ozr::State::bits_32}))  \
  DEFINE_ENTRY(P, T, NAME, 64, METHOD, EntryForm({false, ozr::State::bits_64})) \
  DEFINE_ENTRY(P, T, NAME, 64Pack, METHOD, EntryForm({false, ozr::State::low_half}))
#define DEFINE_METHODS(P, T)                             \
  DEFINE_FORMS(P, T, Uniform, uniform_search)            \
  DEFINE_FORMS(P, T, QuasiUniform, quasi_uniform_search) \
  DEFINE_FORMS(P, T, Sorted, sorted_search)              \
  DEFINE_FORMS(P, T, Peak, peak_search)                  \
  DEFINE_FORMS(P, T, Hybrid, hybrid_search)              \
  DEFINE_FORMS(P, T, UserDef, callback_search)           \
  DEFINE_FORMS(P, T, UniUserDef, uniform_callback_search)
DEFINE_METHODS(d, double)
DEFINE_METHODS(s, float)
