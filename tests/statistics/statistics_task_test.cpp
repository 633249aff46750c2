/*
 * Checks how a task is created, filled with addresses, read and deleted. The list
 * OZR_SS_PARAMETERS is expanded into a table of ids and field offsets; for each entry the first
 * test writes an address through an editor and finds it again in the bytes of the task. The other
 * tests cover the grouped editor, the checks on creation, and the conversion of stored parameters
 * to counts, integers and flags.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <cstddef>
#include <cstring>
#include <vector>

#include "ozr_statistics.h"
#include "statistics/task/parameters.h"
#include "statistics/task/sample_task.h"

namespace {

struct Slot {
  bool integers;
  int64_t id;
  size_t offset;
  int32_t missing;
};
// A NAME in the list needs both an RSG_SS_ID_ and an RSG_SS_NO_ constant, or this does not
// compile.
const std::vector<Slot> slots = {
#define PARAMETER(KIND, NAME, FIELD)                                                  \
  {std::strcmp(#KIND, "Integers") == 0, RSG_SS_ID_##NAME, offsetof(rsgSSTask, FIELD), \
   RSG_SS_NO_##NAME},
    OZR_SS_PARAMETERS(PARAMETER)
#undef PARAMETER
};

const void* held(const rsgSSTask& task, const Slot& slot) {
  const void* address;
  // Copying the bytes works whatever pointer type the field has.
  std::memcpy(&address, reinterpret_cast<const char*>(&task) + slot.offset, sizeof address);
  return address;
}

TEST(StatisticsTask, EditorsReachEverySlotByItsId) {
  EXPECT_EQ(slots.size(), 77u);
  const int32_t value = 0;
  for (const Slot& slot : slots) {
    SCOPED_TRACE(slot.id);
    rsgSSTask task{};
    const auto right = slot.integers ? __rsgiSSEditTask : __rsgdSSEditTask;
    const auto wrong = slot.integers ? __rsgsSSEditTask : __rsgiSSEditTask;
    EXPECT_EQ(wrong(&task, slot.id, &value), RSG_SS_BAD_ID);
    EXPECT_EQ(right(&task, slot.id, nullptr), slot.missing);
    // Neither the editor of the wrong type nor the null address may have changed the slot.
    EXPECT_EQ(held(task, slot), nullptr);
    EXPECT_EQ(right(&task, slot.id, &value), RSG_SS_OK);
    EXPECT_EQ(held(task, slot), &value);
  }
  rsgSSTask task{};
  // 78 is one past the last id, and 2^32 would turn into 0 if cut to 32 bits.
  for (const int64_t id : {int64_t{-1}, int64_t{0}, int64_t{78}, int64_t{1} << 32}) {
    EXPECT_EQ(__rsgdSSEditTask(&task, id, &value), RSG_SS_BAD_ID);
    EXPECT_EQ(__rsgiSSEditTask(&task, id, &value), RSG_SS_BAD_ID);
  }
  EXPECT_EQ(__rsgdSSEditTask(nullptr, RSG_SS_ID_X, &value), RSG_SS_NO_TASK);
}

TEST(StatisticsTask, GroupedEditorsSkipNullAddresses) {
  double mean, cov, other;
  const int64_t storage = 0;
  rsgSSTask task{};
  EXPECT_EQ(__rsgdSSEditCovCor(&task, &mean, &cov, &storage, nullptr, nullptr), RSG_SS_OK);
  EXPECT_EQ(__rsgdSSEditCovCor(&task, nullptr, &other, nullptr, nullptr, nullptr), RSG_SS_OK);
  EXPECT_EQ(task.mean, &mean);
  EXPECT_EQ(task.cov, &other);
  EXPECT_EQ(task.cov_storage, &storage);
  EXPECT_EQ(task.cor, nullptr);
  EXPECT_EQ(__rsgdSSEditCovCor(nullptr, &mean, &cov, &storage, nullptr, nullptr), RSG_SS_NO_TASK);
}

TEST(StatisticsTask, CreationChecksWhatComesWithTheObservations) {
  const int32_t one = 1, zero = 0, by_variable = RSG_SS_BY_VARIABLE, both = 0x30000;
  const float x = 0;
  const struct {
    const void *p, *n, *storage;
    const float* x;
    int32_t status;
  } cases[] = {
      {nullptr, &one, &by_variable, &x, RSG_SS_NO_VARIABLES},
      {&zero, &one, &by_variable, &x, RSG_SS_NO_VARIABLES},
      {&one, nullptr, nullptr, &x, RSG_SS_NO_X_STORAGE},
      {&one, nullptr, &both, &x, RSG_SS_BAD_STORAGE},
      {&one, nullptr, &by_variable, &x, RSG_SS_NO_OBSERVATIONS},
      {&one, &zero, &by_variable, &x, RSG_SS_NO_OBSERVATIONS},
      {&one, &one, &by_variable, &x, RSG_SS_OK},
      {&one, &zero, &both, nullptr, RSG_SS_OK},
  };
  for (const auto& test : cases) {
    rsgSSTask* task = nullptr;
    EXPECT_EQ(__rsgsSSNewTask(&task, test.p, test.n, test.storage, test.x, nullptr, nullptr, 0),
              test.status);
    EXPECT_EQ(task != nullptr, test.status == RSG_SS_OK);
    if (task == nullptr) continue;
    EXPECT_EQ(task->x, test.x);
    EXPECT_EQ(__rsgSSDeleteTask(&task), RSG_SS_OK);
    EXPECT_EQ(task, nullptr);
    EXPECT_EQ(__rsgSSDeleteTask(&task), RSG_SS_NO_TASK);
  }
}

TEST(StatisticsTask, CountsAmongRealParametersHaveADefault) {
  // Fractions are cut off before the comparison with least: 0.5 becomes 0, which is below 1 and
  // gives the default 50, while -0.5 becomes 0 and passes where 0 is allowed.
  const struct {
    double value;
    int64_t least, count;
  } cases[] = {
      {3.9, 1, 3},  {0.5, 1, 50},      {-0.5, 0, 0}, {-1, 0, 50},
      {NAN, 1, 50}, {INFINITY, 1, 50}, {1e30, 1, 50}};  // a loop of so many steps would not end
  for (const auto& test : cases)
    EXPECT_EQ(ozr::count_parameter(test.value, test.least, 50), test.count) << test.value;
}

TEST(StatisticsTask, IntegersHaveTheWidthOfTheTask) {
  const int64_t values[] = {(int64_t{1} << 32) + 3, -5};
  rsgSSTask task{};
  // Without wide_integers the same bytes count as 32-bit numbers. On a little-endian machine index
  // 0 is the low half of the first value, 3, and index 2 that of the second, -5.
  EXPECT_EQ(ozr::integer_at(task, values), 3);
  EXPECT_EQ(ozr::integer_at(task, values, 2), -5);
  task.wide_integers = 1;
  EXPECT_EQ(ozr::integer_at(task, values), (int64_t{1} << 32) + 3);
  EXPECT_EQ(ozr::integer_at(task, values, 1), -5);
  // The flag must be false although the task is wide and the whole number is not 0.
  const int64_t low_half_is_zero = int64_t{1} << 32;
  EXPECT_FALSE(ozr::flag_at(task, &low_half_is_zero, 0));
}

}  // namespace
