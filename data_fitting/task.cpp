// Data-fitting tasks: creation, the editors and deletion.
//
// A task keeps the addresses of the caller's arrays. It is one block of memory, with the bin index
// and with lists for the values and the coefficients of one function. Longer lists are blocks of
// their own.
#include "data_fitting/search/bins.h"
#include "data_fitting/spline_task.h"
#include "frame/bindings.h"

namespace ozr {

constexpr uint8_t data_fitting_kind = 4;

static bool is_partition_hint(int64_t hint) {
  return hint == DF_GENERAL || hint == DF_GENERAL_REBUILD || hint == DF_QUASI_UNIFORM ||
         hint == DF_UNIFORM;
}

// The caller's handle points to the task, which has to stay the first member: block_of casts its
// address to that of the block, and delete_task releases the whole block through it.
struct TaskBlock {
  DFTask1D task;
  const void* own_y;
  void* own_scoeff;
  DFCellBins bins;
};
// Holds only for a task that create_task allocated; a DFTask1D standing alone has no block around
// it.
static TaskBlock& block_of(DFTask1D& task) { return reinterpret_cast<TaskBlock&>(task); }

/// A list of addresses, and the place in the block for a single one.
template <class Address>
struct AddressList {
  // References to the task's own fields, so that a change to the list is a change to the task.
  Address*& addresses;
  int64_t& slots;
  Address* own;

  // The single place lies inside the block and is freed with it, so only a longer list is released
  // here. The caller's arrays behind the addresses are left alone.
  void release() const {
    if (addresses != own) ozr::release(addresses);
    addresses = nullptr, slots = 0;
  }
};
static AddressList<const void*> values_of(DFTask1D& task) {
  return {task.y, task.y_slots, &block_of(task).own_y};
}
static AddressList<void*> coefficients_of(DFTask1D& task) {
  return {task.scoeff, task.scoeff_slots, &block_of(task).own_scoeff};
}

/// Replaces a list of addresses by one of count slots. Of these the first `given` get their
/// address, first, first + stride and so on; the others are to be given one at a time.
template <class Address, class T>
static int32_t replace(const AddressList<Address>& list, int64_t count, int64_t given, T* first,
                       int64_t stride) {
  // The old list goes first. If the allocation then fails, the task is left with no addresses and
  // 0 slots, which edit_function_array and has_gaps both take for an empty list.
  list.release();
  const auto& [addresses, slots, own] = list;
  addresses = count == 1 ? own : allocate<Address>(count);
  if (addresses == nullptr) return DF_NO_MEMORY;
  // With count 3, given 3 and stride 10 the slots hold first, first + 10 and first + 20. With
  // given 1 the last two are null, and has_gaps reports them until they are filled.
  for (int64_t k = 0; k < count; ++k) addresses[k] = k < given ? first + k * stride : nullptr;
  slots = count;
  return DF_OK;
}

// Interleaved values need one address for all functions. Separate arrays get a slot for each
// function, but y is only the first of them. Otherwise the functions follow each other, nx values
// apart, so task.nx must be set before the call.
template <class T>
static int32_t set_values(DFTask1D& task, int64_t ny, int64_t yhint, const T* y) {
  const int64_t count = yhint == DF_INTERLEAVED ? 1 : ny;
  const int64_t given = yhint == DF_SEPARATE_ARRAYS ? 1 : count;
  return replace(values_of(task), count, given, y, task.nx);
}

// Uses the order, type, nx and ny that the task has at this moment; changing them later does not
// move the addresses. Splines of type 1 have nx pieces, the others nx - 1: order 4, type 0 and 10
// breakpoints put the functions 9 * 4 = 36 coefficients apart.
template <class T>
static int32_t set_coefficients(DFTask1D& task, int64_t hint, T* scoeff) {
  if (task.ny == 0) return DF_BAD_NY;
  const int64_t pieces = task.s_type == 1 ? task.nx : task.nx - 1;
  const int64_t given = (hint & DF_SEPARATE_ARRAYS) != 0 ? 1 : task.ny;
  return replace(coefficients_of(task), task.ny, given, scoeff, pieces * task.s_order);
}

// Reads all nx breakpoints in the task's precision, so x, nx, precision and bins have to be set.
// The inverse width goes to the member of that precision, where the hybrid search looks for it.
static void index_partition(DFTask1D& task) {
  if (task.precision == 1)
    task.inv_bin_width.d = build_bins(task.nx, static_cast<const double*>(task.x), *task.bins);
  else
    task.inv_bin_width.s = build_bins(task.nx, static_cast<const float*>(task.x), *task.bins);
}

/// Clears the bins that more breakpoints need. A partition that is uniform now, or smaller, may be
/// searched as a general one later: the search takes no harm from bins that do not fit, as long as
/// they hold something.
static void clear_bins(DFTask1D& task, int64_t old_count, int64_t nx) {
  // Bins below old_count keep their contents; if nx needs no more than those, nothing happens.
  for (int64_t j = old_count; j < bin_count(nx); ++j) task.bins->bin[j] = {};
}

template <class T>
static int32_t create_task(DFTask1D** handle, int64_t nx, const T* x, int64_t xhint, int64_t ny,
                           const T* y, int64_t yhint, uint32_t flags) {
  // These checks come before the allocation, so a refused argument leaves the handle as it was. A
  // task may start without values, but only with ny 0 and y null together.
  if (handle == nullptr) return DF_NO_TASK;
  if (nx < 2) return DF_BAD_NX;
  if (x == nullptr) return DF_BAD_X;
  if (!is_partition_hint(xhint)) return DF_BAD_XHINT;
  if (ny <= 0 && y != nullptr) return DF_BAD_NY;
  if (ny != 0 && y == nullptr) return DF_BAD_Y;
  if (!is_layout(yhint)) return DF_BAD_YHINT;

  // From here on the handle keeps what was built, for the caller to delete.
  auto* const task = reinterpret_cast<DFTask1D*>(allocate<TaskBlock>());
  *handle = task;
  if (task == nullptr) return DF_NO_MEMORY;
  *task = DFTask1D{};
  // nx comes before set_values, which takes it as the distance between functions.
  task->nx = nx, task->x = x, task->xhint = xhint;
  // The record has been cleared above, so the list that set_values releases is a null one and not
  // whatever the memory held.
  if (y != nullptr && set_values(*task, ny, yhint, y) != DF_OK) return DF_NO_MEMORY;
  task->ny = ny, task->yhint = yhint, task->flags = flags;
  task->kind = data_fitting_kind;
  task->precision = sizeof(T) == sizeof(double);
  // The task points into its own block, which therefore must not be copied or moved.
  task->bins = &block_of(*task).bins;
  task->dimension = 1;  // the editors leave other tasks alone
  // A uniform partition lists its two ends only, so there are no nx breakpoints that could be
  // indexed.
  if (xhint == DF_UNIFORM)
    clear_bins(*task, 0, nx);
  else
    index_partition(*task);
  return DF_OK;
}

template <class T>
static int32_t edit_array(DFTask1D* task, int64_t attribute, const void* address) {
  if (task == nullptr) return DF_NO_TASK;
  if (task->dimension != 1) return DF_OK;
  switch (attribute) {
    case DF_ATTR_X:
      if (address == nullptr) return DF_BAD_X;
      // The bins stay as they were built. Setting DF_ATTR_XHINT to DF_GENERAL_REBUILD indexes the
      // new breakpoints.
      task->x = address;
      return DF_OK;
    case DF_ATTR_Y:
      if (address == nullptr) return DF_BAD_Y;
      // Builds the whole list anew from the present ny and yhint, so these are to be edited first.
      // Addresses given one at a time are dropped.
      return set_values(*task, task->ny, task->yhint, static_cast<const T*>(address));
    case DF_ATTR_IC:
      if (address == nullptr) return DF_BAD_IC;
      task->ic = address;
      return DF_OK;
    case DF_ATTR_BC:
      if (address == nullptr) return DF_BAD_BC;
      task->bc = address;
      return DF_OK;
    case DF_ATTR_SCOEFF:
      if (address == nullptr) return DF_BAD_SCOEFF;
      // Here too the list is replaced, after the ny, order, type and hint already in the task.
      return set_coefficients(*task, task->scoeffhint, static_cast<T*>(const_cast<void*>(address)));
    default:
      return DF_BAD_ATTRIBUTE;
  }
}

static int32_t edit_function_array(DFTask1D* task, int64_t attribute, int64_t index,
                                   const void* address) {
  if (task == nullptr) return DF_NO_TASK;
  if (task->dimension != 1) return DF_OK;
  if (attribute != DF_ATTR_Y && attribute != DF_ATTR_SCOEFF) return DF_BAD_ATTRIBUTE;
  const bool values = attribute == DF_ATTR_Y;
  // ny can be edited without the list growing along, so both limit the index. After ny goes from 2
  // to 5 there are still 2 slots, and index 3 is refused until DF_ATTR_Y makes a new list.
  const int64_t slots = std::min(task->ny, values ? task->y_slots : task->scoeff_slots);
  if (index < 0 || index >= slots) return DF_BAD_INDEX;
  if (address == nullptr) return values ? DF_BAD_Y : DF_BAD_SCOEFF;
  if (values)
    task->y[index] = address;
  else
    task->scoeff[index] = const_cast<void*>(address);
  return DF_OK;
}

/// What precedes a failing step stays changed.
template <class T>
static int32_t edit_spline(DFTask1D* task, int64_t s_order, int64_t s_type, int64_t bc_type,
                           const T* bc, int64_t ic_type, const T* ic, T* scoeff,
                           int64_t scoeffhint) {
  if (task == nullptr) return DF_NO_TASK;
  if (s_order < 0) return DF_BAD_S_ORDER;
  if (s_type < 0) return DF_BAD_S_TYPE;
  task->s_order = s_order, task->s_type = s_type;

  // Periodic, free and not-a-knot ends, like no condition at all, are complete without numbers
  // from the caller.
  const bool needs_values = bc_type != DF_NO_CONDITION && bc_type != DF_NOT_A_KNOT &&
                            bc_type != DF_FREE_END && bc_type != DF_PERIODIC;
  if (needs_values && bc == nullptr) return DF_BAD_BC;
  task->bc_type = bc_type, task->bc = bc;

  // Internal conditions need both a type and an array, or neither.
  if (ic_type != 0 && ic == nullptr) return DF_BAD_IC;
  if (ic_type == 0 && ic != nullptr) return DF_BAD_IC_TYPE;
  task->ic_type = ic_type, task->ic = ic;

  // The order and type stored above decide the distance between functions, so this has to follow
  // them. A null scoeff keeps the list that the task has.
  if (scoeff != nullptr) {
    const int32_t status = set_coefficients(*task, scoeffhint, scoeff);
    if (status != DF_OK) return status;
  }
  task->scoeffhint = scoeffhint;
  return DF_OK;
}

static int32_t edit_integer(DFTask1D* task, int64_t attribute, int64_t value) {
  if (task == nullptr) return DF_NO_TASK;
  if (task->dimension != 1) return DF_OK;
  // A refused value leaves the field unchanged.
  const auto set = [value](auto& field, bool accepted, int32_t refusal) {
    if (!accepted) return refusal;
    field = value;
    return int32_t{DF_OK};
  };
  switch (attribute) {
    case DF_ATTR_NX:
      // Must run before nx is overwritten, since the old count tells which bins are already
      // filled. The test keeps a refused value from touching them.
      if (value >= 2) clear_bins(*task, bin_count(task->nx), value);
      return set(task->nx, value >= 2, DF_BAD_NX);
    case DF_ATTR_XHINT: {
      const int32_t status = set(task->xhint, is_partition_hint(value), DF_BAD_XHINT);
      // x and nx should be up to date by now, as all nx breakpoints are read. The other hints
      // leave the bins alone.
      if (status == DF_OK && value == DF_GENERAL_REBUILD) index_partition(*task);
      return status;
    }
    case DF_ATTR_NY:
      // Only the number changes. If it now exceeds the slots, missing_values and
      // missing_coefficients report a gap until the lists are given anew.
      return set(task->ny, value >= 1, DF_BAD_NY);
    case DF_ATTR_YHINT:
      return set(task->yhint, is_layout(value), DF_BAD_YHINT);
    case DF_ATTR_S_ORDER:
      return set(task->s_order, value >= 0, DF_BAD_S_ORDER);
    case DF_ATTR_S_TYPE:
      return set(task->s_type, value >= 0 && value <= 5, DF_BAD_S_TYPE);
    case DF_ATTR_IC_TYPE: {
      const bool known = value >= 0 && value <= DF_SECOND_DERIVATIVES;
      // Values beyond the plain types pass if they contain the bit DF_KNOTS, since Knots looks for
      // DF_END_KNOTS as a further bit beside it.
      return set(task->ic_type, known || (value & DF_KNOTS) != 0, DF_BAD_IC_TYPE);
    }
    case DF_ATTR_BC_TYPE:
      return set(task->bc_type, value >= 0, DF_BAD_BC_TYPE);
    case DF_ATTR_SCOEFFHINT:
      return set(task->scoeffhint, is_layout(value), DF_BAD_SCOEFFHINT);
    case DF_ATTR_23:
      return set(task->attr23, value == 0 || value == 1, DF_BAD_ATTR23);
    default:
      return DF_BAD_ATTRIBUTE;
  }
}

static int32_t delete_task(DFTask1D** handle) {
  if (handle == nullptr || *handle == nullptr) return DF_NO_TASK;
  DFTask1D* const task = *handle;
  // Both lists go before the block, which holds their addresses and their single places. No
  // dimension is asked for, so a task whose creation failed halfway can be deleted too.
  values_of(*task).release();
  coefficients_of(*task).release();
  release(task);
  *handle = nullptr;
  return DF_OK;
}

}  // namespace ozr

// edit_array sees only untyped addresses and has to be told T; create_task and edit_spline deduce
// it from their arguments.
#define DEFINE_EDITORS(P, T)                                                                      \
  int32_t ozr_df_kernel_##P##NewTask1D(DFTask1D** task, int64_t nx, const T* x, int64_t xhint,    \
                                       int64_t ny, const T* y, int64_t yhint, uint32_t flags) {   \
    return ozr::create_task(task, nx, x, xhint, ny, y, yhint, flags);                             \
  }                                                                                               \
  int32_t ozr_df_kernel_##P##EditPtr(DFTask1D* task, int64_t attribute, const void* address) {    \
    return ozr::edit_array<T>(task, attribute, address);                                          \
  }                                                                                               \
  int32_t ozr_df_kernel_##P##EditIdxPtr(DFTask1D* task, int64_t attribute, int64_t index,         \
                                        const void* address) {                                    \
    return ozr::edit_function_array(task, attribute, index, address);                             \
  }                                                                                               \
  int32_t ozr_df_kernel_##P##EditPPSpline1D(DFTask1D* task, int64_t s_order, int64_t s_type,      \
                                            int64_t bc_type, const T* bc, int64_t ic_type,        \
                                            const T* ic, T* scoeff, int64_t scoeffhint) {         \
    return ozr::edit_spline(task, s_order, s_type, bc_type, bc, ic_type, ic, scoeff, scoeffhint); \
  }
DEFINE_EDITORS(d, double)
DEFINE_EDITORS(s, float)

int32_t ozr_df_kernel_iEditVal(DFTask1D* task, int64_t attribute, int64_t value) {
  return ozr::edit_integer(task, attribute, value);
}
int32_t ozr_df_kernel_DeleteTask(DFTask1D** task) { return ozr::delete_task(task); }
