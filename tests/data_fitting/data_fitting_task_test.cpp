// Data-fitting tasks: creation, the bin index, the editors and their refusals.
#include <gtest/gtest.h>

#include <numeric>
#include <vector>

#include "support/data_fitting.h"

namespace {

// Each test starts with no task and builds its own through create(), once per precision. The
// arrays belong to the fixture because tasks keep addresses into them, as the checks of y and
// scoeff below show.
template <class T>
class DataFittingTask : public testing::Test {
 protected:
  // This body runs before the vectors are destroyed, so the task goes while its arrays still
  // exist. A test that made no task gets DF_NO_TASK here, which is ignored.
  ~DataFittingTask() override { ozr_df_kernel_DeleteTask(&task); }
  // Deletes the previous task first, so a test may call this repeatedly without leaking. With ny
  // of 0 the address of y must be null: new_task answers a non-null one with DF_BAD_NY.
  int32_t create(int64_t nx, int64_t xhint, int64_t ny, int64_t yhint) {
    ozr_df_kernel_DeleteTask(&task);
    return services.new_task(&task, nx, x.data(), xhint, ny, ny == 0 ? nullptr : y.data(), yhint,
                             0);
  }

  test::DataFitting<T> services;
  DFTask1D* task = nullptr;
  // x must cover the largest partition indexed below, 20000 breakpoints. All values start as zero,
  // so a test that needs rising breakpoints fills x itself.
  std::vector<T> x = std::vector<T>(20000), y = std::vector<T>(60000), c = std::vector<T>(1000);
};
using Precisions = testing::Types<double, float>;
TYPED_TEST_SUITE(DataFittingTask, Precisions);

TYPED_TEST(DataFittingTask, IndexesThePartition) {
  std::iota(this->x.begin(), this->x.end(), 0);
  ASSERT_EQ(this->create(40, DF_GENERAL, 0, 0), DF_OK);
  // The 16 bins divide 0 to 39 into widths of 2.4375, and lower and upper are the breakpoints that
  // enclose each bin. Bin 2 runs from 4.875 to 7.3125, which gives 4 and 8. Bin 1 departs from
  // this: its lower is 0, although it starts at 2.4375.
  const uint64_t lower[] = {0, 0, 4, 7, 9, 12, 14, 17, 19, 21, 24, 26, 29, 31, 34, 36};
  const uint64_t upper[] = {3, 5, 8, 10, 13, 15, 18, 20, 22, 25, 27, 30, 32, 35, 37, 39};
  for (int j = 0; j < 16; ++j) {
    EXPECT_EQ(this->task->bins->bin[j].lower, lower[j]) << j;
    EXPECT_EQ(this->task->bins->bin[j].upper, upper[j]) << j;
  }
  // The last bin ends at the last breakpoint.
  const struct {
    int64_t nx;
    int last_bin;
  } sizes[] = {{271, 15}, {272, 16}, {16383, 1022}, {16384, 1023}, {20000, 1023}};
  // The sizes fit one bin per 16 breakpoints, rounded down, with at least 16 and at most 1024
  // bins: 271 / 16 gives 16 bins, 272 / 16 gives 17, and 20000 / 16 would give 1250 but stops at
  // 1024.
  for (const auto& size : sizes) {
    ASSERT_EQ(this->create(size.nx, DF_GENERAL, 0, 0), DF_OK);
    const DFBin* const bin = this->task->bins->bin;
    EXPECT_EQ(bin[size.last_bin].upper, static_cast<uint64_t>(size.nx - 1));
    // Together with the line above this pins the count: with fewer bins, an earlier one would
    // already reach the last breakpoint.
    EXPECT_LT(bin[size.last_bin - 1].upper, static_cast<uint64_t>(size.nx - 1));
  }
  // Only the general hint 1 renews the index.
  this->task->nx = 40;
  // nx was changed behind the editor's back, so the index still describes 20000 breakpoints, and
  // bin 15 ends at 39 only once it has been rebuilt for 40.
  for (const int64_t hint : {DF_QUASI_UNIFORM, DF_GENERAL, DF_UNIFORM}) {
    EXPECT_EQ(ozr_df_kernel_iEditVal(this->task, DF_ATTR_XHINT, hint), DF_OK);
    EXPECT_NE(this->task->bins->bin[15].upper, 39u);
  }
  EXPECT_EQ(ozr_df_kernel_iEditVal(this->task, DF_ATTR_XHINT, DF_GENERAL_REBUILD), DF_OK);
  EXPECT_EQ(this->task->bins->bin[15].upper, 39u);
}

TYPED_TEST(DataFittingTask, RefusesBadArgumentsInOrder) {
  using T = TypeParam;
  DFTask1D* task = nullptr;
  const T* const v = this->x.data();
  // Each row breaks one argument and mostly leaves later ones broken too, so the status shows
  // which check comes first: nx, x, xhint, ny, y, then yhint.
  const struct {
    int64_t nx;
    const T* x;
    int64_t xhint, ny;
    const T* y;
    int64_t yhint;
    int32_t status;
  } cases[] = {
      {1, nullptr, 3, 0, v, 1, DF_BAD_NX}, {2, nullptr, 3, 0, v, 1, DF_BAD_X},
      {2, v, 3, 0, v, 1, DF_BAD_XHINT},    {2, v, 4, 0, v, 1, DF_BAD_NY},
      {2, v, 4, -1, v, 32, DF_BAD_NY},     {2, v, 4, 1, nullptr, 1, DF_BAD_Y},
      {2, v, 4, 1, v, 1, DF_BAD_YHINT},
  };
  for (const auto& test : cases) {
    EXPECT_EQ(
        this->services.new_task(&task, test.nx, test.x, test.xhint, test.ny, test.y, test.yhint, 0),
        test.status);
    // A refused creation must leave the caller's pointer null, otherwise the deletion below would
    // find a task.
    EXPECT_EQ(task, nullptr);
  }
  EXPECT_EQ(ozr_df_kernel_DeleteTask(&task), DF_NO_TASK);
  EXPECT_EQ(ozr_df_kernel_iEditVal(nullptr, DF_ATTR_NX, 2), DF_NO_TASK);
}

/// A task that ran out of memory has no bins yet.
TYPED_TEST(DataFittingTask, LeavesHalfMadeTasksAlone) {
  // One address for each of 2^60 functions would take 2^63 bytes, which no allocation can satisfy.
  // The task itself survives the failure and still has to be deleted.
  EXPECT_EQ(this->create(20, DF_GENERAL, int64_t{1} << 60, 0), DF_NO_MEMORY);
  // The rebuild hint would normally fill the bins; without any it must do nothing and still
  // succeed.
  EXPECT_EQ(ozr_df_kernel_iEditVal(this->task, DF_ATTR_XHINT, DF_GENERAL_REBUILD), DF_OK);
  EXPECT_EQ(this->services.edit_array(this->task, DF_ATTR_X, this->x.data()), DF_OK);
  EXPECT_EQ(ozr_df_kernel_DeleteTask(&this->task), DF_OK);
}

TYPED_TEST(DataFittingTask, AcceptsTheValuesOfEachAttribute) {
  ASSERT_EQ(this->create(3, DF_GENERAL, 2, 0), DF_OK);
  // The rows run in order on one task, so accepted values stay in force for later rows. An empty
  // accepted list marks an attribute that iEditVal refuses whatever the value, such as the address
  // attribute DF_ATTR_SCOEFF. For DF_ATTR_IC_TYPE, 4 is refused alone but accepted together with
  // 8, as 12.
  const struct {
    int64_t attribute;
    std::vector<int64_t> accepted, refused;
    int32_t refusal;
  } cases[] = {
      {DF_ATTR_NY, {1}, {0, -1}, DF_BAD_NY},
      {DF_ATTR_NX, {2, 3}, {1}, DF_BAD_NX},
      {DF_ATTR_XHINT, {0, 1, 2, 4}, {3, -1}, DF_BAD_XHINT},
      {DF_ATTR_YHINT, {0, 16, 32, 128}, {64}, DF_BAD_YHINT},
      {DF_ATTR_S_ORDER, {0, 9}, {-1}, DF_BAD_S_ORDER},
      {DF_ATTR_S_TYPE, {0, 5}, {-1, 6}, DF_BAD_S_TYPE},
      {DF_ATTR_IC_TYPE, {0, 1, 2, 8, 9, 12}, {4, 3, -16}, DF_BAD_IC_TYPE},
      {DF_ATTR_BC_TYPE, {0, 128, 5}, {-1}, DF_BAD_BC_TYPE},
      {DF_ATTR_SCOEFFHINT, {0, 16, 32, 128}, {1}, DF_BAD_SCOEFFHINT},
      {DF_ATTR_23, {0, 1}, {2}, DF_BAD_ATTR23},
      {DF_ATTR_SCOEFF, {}, {0}, DF_BAD_ATTRIBUTE},
      {24, {}, {0}, DF_BAD_ATTRIBUTE},
  };
  for (const auto& test : cases) {
    for (const int64_t value : test.accepted)
      EXPECT_EQ(ozr_df_kernel_iEditVal(this->task, test.attribute, value), DF_OK)
          << test.attribute << " " << value;
    for (const int64_t value : test.refused)
      EXPECT_EQ(ozr_df_kernel_iEditVal(this->task, test.attribute, value), test.refusal)
          << test.attribute << " " << value;
  }
  EXPECT_EQ(this->services.edit_array(this->task, 6, this->x.data()), DF_BAD_ATTRIBUTE);
  // Ordered by attribute number, so attribute 1 finds its refusal at index 0.
  const int32_t refusals[] = {DF_BAD_X, DF_BAD_Y, DF_BAD_IC, DF_BAD_BC, DF_BAD_SCOEFF};
  for (int attribute = 1; attribute <= 5; ++attribute)
    EXPECT_EQ(this->services.edit_array(this->task, attribute, nullptr), refusals[attribute - 1]);
  // Tasks of other dimensions are left alone.
  this->task->dimension = 2;
  // The dimension is looked at before anything else: even an unknown attribute with a null address
  // returns DF_OK.
  EXPECT_EQ(ozr_df_kernel_iEditVal(this->task, 24, 0), DF_OK);
  EXPECT_EQ(this->services.edit_array(this->task, 6, nullptr), DF_OK);
  EXPECT_EQ(this->services.edit_function(this->task, 6, 0, nullptr), DF_OK);
}

TYPED_TEST(DataFittingTask, KeepsAnAddressForEachFunction) {
  const auto* const y = this->y.data();
  auto* const c = this->c.data();
  const auto& edit = this->services.edit_function;
  ASSERT_EQ(this->create(5, DF_GENERAL, 3, DF_BY_FUNCTION), DF_OK);
  // Functions lie one after another, 5 values each, so the third starts at 2 * 5 = 10.
  EXPECT_EQ(this->task->y[2], y + 10);
  EXPECT_EQ(edit(this->task, DF_ATTR_SCOEFF, 0, c), DF_BAD_INDEX) << "not set yet";

  // Coefficients lie by order and type: type 1 has a piece more.
  const auto set = [&](int64_t order, int64_t type, int64_t hint) {
    // Passes no boundary or inner conditions, so only order, type and hint vary between the calls.
    return this->services.edit_spline(this->task, order, type, 0, nullptr, 0, nullptr, c, hint);
  };
  // Five breakpoints bound 4 pieces of 4 coefficients, 16 per function, so the third function
  // starts at 32.
  ASSERT_EQ(set(4, 0, 0), DF_OK);
  EXPECT_EQ(this->task->scoeff[2], c + 32);
  // Here 5 pieces of 3 coefficients make 15 per function, hence 30.
  ASSERT_EQ(set(3, 1, 0), DF_OK);
  EXPECT_EQ(this->task->scoeff[2], c + 30);
  // With this hint c isn't divided among the functions; each address stays null until
  // edit_function supplies it.
  ASSERT_EQ(set(4, 0, DF_SEPARATE_ARRAYS), DF_OK);
  EXPECT_EQ(this->task->scoeff[2], nullptr);
  EXPECT_EQ(edit(this->task, DF_ATTR_SCOEFF, 2, c + 100), DF_OK);
  EXPECT_EQ(this->task->scoeff[2], c + 100);

  // More functions than addresses.
  EXPECT_EQ(ozr_df_kernel_iEditVal(this->task, DF_ATTR_NY, 9), DF_OK);
  // Raising ny doesn't enlarge the table of addresses, which still holds 3. Index 3 is therefore
  // refused, although the task now counts 9 functions.
  EXPECT_EQ(edit(this->task, DF_ATTR_Y, 3, y), DF_BAD_INDEX);
  EXPECT_EQ(edit(this->task, DF_ATTR_Y, -1, y), DF_BAD_INDEX);
  EXPECT_EQ(edit(this->task, DF_ATTR_Y, 2, nullptr), DF_BAD_Y);
  EXPECT_EQ(edit(this->task, DF_ATTR_X, 0, y), DF_BAD_ATTRIBUTE);
  // Setting the whole array renews the table for the current ny, so y[8] exists afterwards, at 8 *
  // 5 = 40.
  EXPECT_EQ(this->services.edit_array(this->task, DF_ATTR_Y, y), DF_OK);
  EXPECT_EQ(this->task->y[8], y + 40);

  // From one function to two, and back.
  ASSERT_EQ(this->create(5, DF_GENERAL, 1, 0), DF_OK);
  ASSERT_EQ(set(4, 0, 0), DF_OK);
  // The first pass grows the tables from one address to two and the second shrinks them again;
  // both times the addresses must be set anew.
  for (const int64_t last : {1, 0}) {
    EXPECT_EQ(ozr_df_kernel_iEditVal(this->task, DF_ATTR_NY, last + 1), DF_OK);
    EXPECT_EQ(this->services.edit_array(this->task, DF_ATTR_Y, y), DF_OK);
    EXPECT_EQ(this->services.edit_array(this->task, DF_ATTR_SCOEFF, c), DF_OK);
    EXPECT_EQ(this->task->y[last], y + 5 * last);
    EXPECT_EQ(this->task->scoeff[last], c + 16 * last);
  }

  ASSERT_EQ(this->create(5, DF_GENERAL, 0, 0), DF_OK);
  EXPECT_EQ(this->services.edit_array(this->task, DF_ATTR_SCOEFF, c), DF_BAD_NY);
}

TYPED_TEST(DataFittingTask, ChecksSplineParametersInOrder) {
  using T = TypeParam;
  ASSERT_EQ(this->create(5, DF_GENERAL, 1, 0), DF_OK);
  // Serves only as a non-null address.
  const T v[2] = {};
  // As above, a row leaves later arguments wrong to show the order of checks. A periodic condition
  // needs no bc array, so that row gets as far as the missing ic. The last row passes with type 9,
  // although iEditVal refuses 6 as a type.
  const struct {
    int64_t order, type, bc_type;
    const T* bc;
    int64_t ic_type;
    const T* ic;
    int32_t status;
  } cases[] = {
      {-1, -1, 12, nullptr, 1, nullptr, DF_BAD_S_ORDER},
      {4, -1, 12, nullptr, 1, nullptr, DF_BAD_S_TYPE},
      {4, 9, 12, nullptr, 1, nullptr, DF_BAD_BC},
      {4, 9, DF_PERIODIC, nullptr, 1, nullptr, DF_BAD_IC},
      {4, 9, 12, v, 0, v, DF_BAD_IC_TYPE},
      {4, 9, 12, v, 77, v, DF_OK},
  };
  for (const auto& test : cases)
    EXPECT_EQ(this->services.edit_spline(this->task, test.order, test.type, test.bc_type, test.bc,
                                         test.ic_type, test.ic, nullptr, 77),
              test.status);
  EXPECT_EQ(this->task->scoeffhint, 77);
  // What precedes the failing step was stored.
  EXPECT_EQ(this->services.edit_spline(this->task, 3, 0, 1, nullptr, 1, nullptr, nullptr, 0),
            DF_BAD_IC);
  // Order and bc_type come from the failed call, while ic_type still holds the 77 of the last
  // accepted row.
  EXPECT_EQ(this->task->s_order, 3);
  EXPECT_EQ(this->task->bc_type, 1);
  EXPECT_EQ(this->task->ic_type, 77);
}

}  // namespace
