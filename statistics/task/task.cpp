// Summary-statistics tasks: creation, the editors and deletion.
//
// A task keeps the addresses of the caller's arrays and nothing else: each compute routine checks
// what it needs when it runs.
#include <array>
#include <cstddef>
#include <initializer_list>

#include "frame/bindings.h"
#include "statistics/task/parameters.h"
#include "statistics/task/sample_task.h"

namespace ozr {

// Makes, edits and frees the record through which callers hand their arrays to the statistics
// routines. Creation fills a local record, checks it and allocates the caller's copy last, so a
// failed check allocates nothing. The editors then store addresses in it, with a table that turns
// a parameter id into a byte offset. A null address is an error in a single edit and means no
// change in a group. The macro at the end stamps out the exported functions for double and float
// over the same code.
constexpr uint8_t statistics_kind = 2;

// Which entry may edit a parameter. What is tested, in edit_by_id, is the line between Integers
// and the other two: Integers belong to __rsgiSSEditTask, Input and Result alike to the entries of
// a precision.
enum class Kind : uint8_t { Integers, Input, Result };

/// Where the parameter of an id stands in the task.
struct Parameter {
  // Compared with the family of the calling entry, so that an array of integers isn't stored as
  // one of floating-point values or the other way round.
  Kind kind;
  // The status that edit_by_id returns for a null address, so that the caller learns which array
  // was missing.
  int32_t missing;
  // Bytes from the start of rsgSSTask to the field, which set adds to the address of the task.
  size_t offset;
};

// The largest id that edit_by_id lets through; the table has one element more. A parameter with a
// larger id must move it. Otherwise the table would be written past its end, which a constant
// expression doesn't permit, and the build stops.
constexpr int64_t last_id = RSG_SS_ID_MEAN_ABS_DEVIATION;

// Indexed by id and filled at compile time. Entry 0 is out of reach, as edit_by_id starts at 1,
// and keeps index and id equal. The ids from 1 to last_id must be in the list: one left out would
// pass for integers at offset 0, and an edit of it would overwrite the start of the task.
constexpr auto parameters = [] {
  std::array<Parameter, last_id + 1> table{};
// NAME is pasted into both the id and the status, so a listed name needs an RSG_SS_ID_ and an
// RSG_SS_NO_ constant. A name listed twice keeps the later entry.
#define PARAMETER(KIND, NAME, FIELD) \
  table[RSG_SS_ID_##NAME] = {Kind::KIND, RSG_SS_NO_##NAME, offsetof(rsgSSTask, FIELD)};
  OZR_SS_PARAMETERS(PARAMETER)
#undef PARAMETER
  return table;
}();

// Writes without a check: the task must not be null and the id must be in range. edit_by_id tests
// both; edit_group tests the task and gets its ids as constants. The offset counts bytes, hence
// the step through char*.
static void set(rsgSSTask& task, int64_t id, const void* address) {
  *reinterpret_cast<const void**>(reinterpret_cast<char*>(&task) + parameters[id].offset) = address;
}

// Stores one address under an id that comes from the caller. `integers` tells which family of
// entries was called. The first check that fails gives the status and leaves the task as it was:
// an id of integers passed to __rsgdSSEditTask gives RSG_SS_BAD_ID, even when the address is null,
// too.
static int32_t edit_by_id(rsgSSTask* task, int64_t id, const void* address, bool integers) {
  if (task == nullptr) return RSG_SS_NO_TASK;
  // The range comes first because the last test reads the table at this id. last_id itself is
  // valid, 0 and last_id + 1 are not.
  if (id < 1 || id > last_id || (parameters[id].kind == Kind::Integers) != integers)
    return RSG_SS_BAD_ID;
  // Null doesn't clear the field: the former address stays in force.
  if (address == nullptr) return parameters[id].missing;
  set(*task, id, address);
  return RSG_SS_OK;
}

// One address of a group and the id it goes to. A null address is allowed and leaves the field
// alone.
struct Edit {
  rsgSSParamId id;
  const void* address;
};

// Stores those addresses of a group that aren't null. The others keep what they had, so a caller
// can fill a group in several calls; a group of nulls changes nothing and still gives RSG_SS_OK.
// Integers and values may be mixed here, as kinds aren't compared.
static int32_t edit_group(rsgSSTask* task, std::initializer_list<Edit> edits) {
  if (task == nullptr) return RSG_SS_NO_TASK;
  for (const Edit& edit : edits)
    if (edit.address != nullptr) set(*task, edit.id, edit.address);
  return RSG_SS_OK;
}

// Makes a task if what is given so far fits together. The number of variables is required. x may
// be left out, and then neither its storage nor the number of observations is looked at: 3
// variables without x make a task, whatever observations points to. With x and 0 observations the
// status is RSG_SS_NO_OBSERVATIONS, provided that the storage passes.
template <class T>
static int32_t create_task(rsgSSTask** handle, const void* variables, const void* observations,
                           const void* x_storage, const T* x, const T* weights, const void* include,
                           int32_t wide_integers) {
  // Without a place for the new task the status is that of a missing task.
  if (handle == nullptr) return RSG_SS_NO_TASK;
  // The braces zero the fields that aren't set below. Parameters not given yet are null, and
  // cleanup_count is 0, so delete_task doesn't call cleanup until something has raised the count.
  rsgSSTask task{};
  // Must be set before the checks below, which get the task and read the caller's integers. This
  // field decides between 32 and 64 bits, as in integer_at of task_view.h.
  task.wide_integers = wide_integers;
  task.kind = statistics_kind;
  // 1 for double, 0 for float.
  task.precision = sizeof(T) == sizeof(double);
  task.variables = variables, task.observations = observations, task.include = include;
  // check_x_storage gets the task and no address, so x_storage has to be in place before it runs.
  task.x = x, task.x_storage = x_storage, task.weights = weights;

  // From here the first failure stands, as the later checks run only while the status is
  // RSG_SS_OK.
  int32_t status = count_at(task, variables) < 1 ? RSG_SS_NO_VARIABLES : RSG_SS_OK;
  if (x != nullptr) {
    // Storage comes before observations: when both are wrong, the caller hears of the storage.
    if (status == RSG_SS_OK) status = check_x_storage(task, RSG_SS_NO_X_STORAGE);
    if (status == RSG_SS_OK && count_at(task, observations) < 1) status = RSG_SS_NO_OBSERVATIONS;
  }
  // Leaves before *handle is touched, so after a failed check it holds what it held before.
  if (status != RSG_SS_OK) return status;
  *handle = allocate<rsgSSTask>();
  // Unlike after a failed check, *handle is null by now, and a later delete through it returns
  // RSG_SS_NO_TASK.
  if (*handle == nullptr) return RSG_SS_NO_MEMORY;
  **handle = task;
  return RSG_SS_OK;
}

// Frees a task and clears the caller's handle. A second delete through the same handle finds null
// and returns RSG_SS_NO_TASK instead of freeing twice.
static int32_t delete_task(rsgSSTask** handle) {
  if (handle == nullptr || *handle == nullptr) return RSG_SS_NO_TASK;
  rsgSSTask* const task = *handle;
  // Has to precede the release, because cleanup is handed the task itself. It is called once,
  // however large the count.
  if (task->cleanup_count > 0) task->cleanup(task);
  // Other copies of the pointer dangle from here on; only the one in *handle is set to null.
  release(task);
  *handle = nullptr;
  return RSG_SS_OK;
}

}  // namespace ozr

// The editors never look at the precision: those of floats are those of doubles under other names.
#define DEFINE_TASK_SERVICES(P, T)                                                                \
  int32_t __rsg##P##SSNewTask(rsgSSTask** task, const void* variables, const void* observations,  \
                              const void* x_storage, const T* x, const T* weights,                \
                              const void* include, int32_t wide_integers) {                       \
    return ozr::create_task(task, variables, observations, x_storage, x, weights, include,        \
                            wide_integers);                                                       \
  }                                                                                               \
  int32_t __rsg##P##SSEditTask(rsgSSTask* task, int64_t id, const void* address) {                \
    return ozr::edit_by_id(task, id, address, false);                                             \
  }                                                                                               \
  int32_t __rsg##P##SSEditMoments(rsgSSTask* task, T* mean, T* raw_2, T* raw_3, T* raw_4,         \
                                  T* central_2, T* central_3, T* central_4) {                     \
    return ozr::edit_group(task, {{RSG_SS_ID_MEAN, mean},                                         \
                                  {RSG_SS_ID_RAW_MOMENT_2, raw_2},                                \
                                  {RSG_SS_ID_RAW_MOMENT_3, raw_3},                                \
                                  {RSG_SS_ID_RAW_MOMENT_4, raw_4},                                \
                                  {RSG_SS_ID_CENTRAL_MOMENT_2, central_2},                        \
                                  {RSG_SS_ID_CENTRAL_MOMENT_3, central_3},                        \
                                  {RSG_SS_ID_CENTRAL_MOMENT_4, central_4}});                      \
  }                                                                                               \
  int32_t __rsg##P##SSEditSums(rsgSSTask* task, T* sum, T* raw_2, T* raw_3, T* raw_4,             \
                               T* central_2, T* central_3, T* central_4) {                        \
    return ozr::edit_group(task, {{RSG_SS_ID_SUM, sum},                                           \
                                  {RSG_SS_ID_RAW_SUM_2, raw_2},                                   \
                                  {RSG_SS_ID_RAW_SUM_3, raw_3},                                   \
                                  {RSG_SS_ID_RAW_SUM_4, raw_4},                                   \
                                  {RSG_SS_ID_CENTRAL_SUM_2, central_2},                           \
                                  {RSG_SS_ID_CENTRAL_SUM_3, central_3},                           \
                                  {RSG_SS_ID_CENTRAL_SUM_4, central_4}});                         \
  }                                                                                               \
  int32_t __rsg##P##SSEditCovCor(rsgSSTask* task, T* mean, T* cov, const void* cov_storage,       \
                                 T* cor, const void* cor_storage) {                               \
    return ozr::edit_group(task, {{RSG_SS_ID_MEAN, mean},                                         \
                                  {RSG_SS_ID_COV, cov},                                           \
                                  {RSG_SS_ID_COV_STORAGE, cov_storage},                           \
                                  {RSG_SS_ID_COR, cor},                                           \
                                  {RSG_SS_ID_COR_STORAGE, cor_storage}});                         \
  }                                                                                               \
  int32_t __rsg##P##SSEditCP(rsgSSTask* task, T* mean, T* sum, T* cross_product,                  \
                             const void* storage) {                                               \
    return ozr::edit_group(task, {{RSG_SS_ID_MEAN, mean},                                         \
                                  {RSG_SS_ID_SUM, sum},                                           \
                                  {RSG_SS_ID_CROSS_PRODUCT, cross_product},                       \
                                  {RSG_SS_ID_CROSS_PRODUCT_STORAGE, storage}});                   \
  }                                                                                               \
  int32_t __rsg##P##SSEditQuantiles(rsgSSTask* task, const void* order_count, const T* orders,    \
                                    T* quantiles, T* order_statistics,                            \
                                    const void* order_statistics_storage) {                       \
    return ozr::edit_group(task,                                                                  \
                           {{RSG_SS_ID_QUANTILE_ORDER_COUNT, order_count},                        \
                            {RSG_SS_ID_QUANTILE_ORDERS, orders},                                  \
                            {RSG_SS_ID_QUANTILES, quantiles},                                     \
                            {RSG_SS_ID_ORDER_STATISTICS, order_statistics},                       \
                            {RSG_SS_ID_ORDER_STATISTICS_STORAGE, order_statistics_storage}});     \
  }                                                                                               \
  int32_t __rsg##P##SSEditStreamQuantiles(rsgSSTask* task, const void* order_count,               \
                                          const T* orders, T* quantiles,                          \
                                          const void* parameter_count, const T* parameters) {     \
    return ozr::edit_group(task, {{RSG_SS_ID_STREAM_ORDER_COUNT, order_count},                    \
                                  {RSG_SS_ID_STREAM_ORDERS, orders},                              \
                                  {RSG_SS_ID_STREAM_QUANTILES, quantiles},                        \
                                  {RSG_SS_ID_STREAM_PARAMETER_COUNT, parameter_count},            \
                                  {RSG_SS_ID_STREAM_PARAMETERS, parameters}});                    \
  }                                                                                               \
  int32_t __rsg##P##SSEditPooledCovariance(                                                       \
      rsgSSTask* task, const void* group_indices, T* pooled_mean, T* pooled_cov,                  \
      const void* requested_groups, T* group_means, T* group_covs) {                              \
    return ozr::edit_group(task, {{RSG_SS_ID_GROUP_INDICES, group_indices},                       \
                                  {RSG_SS_ID_POOLED_MEAN, pooled_mean},                           \
                                  {RSG_SS_ID_POOLED_COV, pooled_cov},                             \
                                  {RSG_SS_ID_REQUESTED_GROUPS, requested_groups},                 \
                                  {RSG_SS_ID_GROUP_MEANS, group_means},                           \
                                  {RSG_SS_ID_GROUP_COVS, group_covs}});                           \
  }                                                                                               \
  int32_t __rsg##P##SSEditPartialCovCor(                                                          \
      rsgSSTask* task, const void* indices, const T* cov, const void* cov_storage, const T* cor,  \
      const void* cor_storage, T* partial_cov, const void* partial_cov_storage, T* partial_cor,   \
      const void* partial_cor_storage) {                                                          \
    return ozr::edit_group(task, {{RSG_SS_ID_PARTIAL_INDICES, indices},                           \
                                  {RSG_SS_ID_COV, cov},                                           \
                                  {RSG_SS_ID_COV_STORAGE, cov_storage},                           \
                                  {RSG_SS_ID_COR, cor},                                           \
                                  {RSG_SS_ID_COR_STORAGE, cor_storage},                           \
                                  {RSG_SS_ID_PARTIAL_COV, partial_cov},                           \
                                  {RSG_SS_ID_PARTIAL_COV_STORAGE, partial_cov_storage},           \
                                  {RSG_SS_ID_PARTIAL_COR, partial_cor},                           \
                                  {RSG_SS_ID_PARTIAL_COR_STORAGE, partial_cor_storage}});         \
  }                                                                                               \
  int32_t __rsg##P##SSEditRCov(rsgSSTask* task, const void* storage, const void* parameter_count, \
                               const T* parameters, T* mean, T* cov) {                            \
    return ozr::edit_group(task, {{RSG_SS_ID_ROBUST_COV_STORAGE, storage},                        \
                                  {RSG_SS_ID_ROBUST_PARAMETER_COUNT, parameter_count},            \
                                  {RSG_SS_ID_ROBUST_PARAMETERS, parameters},                      \
                                  {RSG_SS_ID_ROBUST_MEAN, mean},                                  \
                                  {RSG_SS_ID_ROBUST_COV, cov}});                                  \
  }                                                                                               \
  int32_t __rsg##P##SSEditOutDetect(rsgSSTask* task, const void* parameter_count,                 \
                                    const T* parameters, T* weights) {                            \
    return ozr::edit_group(task, {{RSG_SS_ID_OUTLIER_PARAMETER_COUNT, parameter_count},           \
                                  {RSG_SS_ID_OUTLIER_PARAMETERS, parameters},                     \
                                  {RSG_SS_ID_OUTLIER_WEIGHTS, weights}});                         \
  }                                                                                               \
  int32_t __rsg##P##SSEditMissingVals(                                                            \
      rsgSSTask* task, const void* parameter_count, const T* parameters,                          \
      const void* initial_estimate_count, const T* initial_estimates, const void* prior_count,    \
      const T* prior, const void* simulated_count, T* simulated_values,                           \
      const void* estimate_count, T* estimates) {                                                 \
    return ozr::edit_group(task, {{RSG_SS_ID_MISSING_PARAMETER_COUNT, parameter_count},           \
                                  {RSG_SS_ID_MISSING_PARAMETERS, parameters},                     \
                                  {RSG_SS_ID_INITIAL_ESTIMATE_COUNT, initial_estimate_count},     \
                                  {RSG_SS_ID_INITIAL_ESTIMATES, initial_estimates},               \
                                  {RSG_SS_ID_PRIOR_COUNT, prior_count},                           \
                                  {RSG_SS_ID_PRIOR, prior},                                       \
                                  {RSG_SS_ID_SIMULATED_COUNT, simulated_count},                   \
                                  {RSG_SS_ID_SIMULATED_VALUES, simulated_values},                 \
                                  {RSG_SS_ID_ESTIMATE_COUNT, estimate_count},                     \
                                  {RSG_SS_ID_ESTIMATES, estimates}});                             \
  }                                                                                               \
  int32_t __rsg##P##SSEditMtxParametrz(rsgSSTask* task, const T* cor, const void* cor_storage,    \
                                       T* parametrized_cor,                                       \
                                       const void* parametrized_cor_storage) {                    \
    return ozr::edit_group(task,                                                                  \
                           {{RSG_SS_ID_COR, cor},                                                 \
                            {RSG_SS_ID_COR_STORAGE, cor_storage},                                 \
                            {RSG_SS_ID_PARAMETRIZED_COR, parametrized_cor},                       \
                            {RSG_SS_ID_PARAMETRIZED_COR_STORAGE, parametrized_cor_storage}});     \
  }

// P goes into the names and T into the types: d gives __rsgdSSNewTask. The groups overlap in the
// fields they write. EditMoments, EditCovCor and EditCP share the field of RSG_SS_ID_MEAN, for
// example, so a mean passed to one of them replaces the mean set through another.
DEFINE_TASK_SERVICES(d, double)
DEFINE_TASK_SERVICES(s, float)

int32_t __rsgiSSEditTask(rsgSSTask* task, int64_t id, const void* address) {
  // One entry serves both precisions, since it takes integers alone. Their width isn't checked
  // here: the array must have the width given as wide_integers when the task was made.
  return ozr::edit_by_id(task, id, address, true);
}
// Takes the address of the handle, because a delete sets the handle to null.
int32_t __rsgSSDeleteTask(rsgSSTask** task) { return ozr::delete_task(task); }
