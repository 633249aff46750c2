/*
 * Tests quantiles estimated from a stream of observations, whose ranks may be off by a chosen
 * accuracy. All tests but the last build a `Stream`, feed it blocks with `add` and look at the
 * `quantiles` that the library writes into it. The method passed with a block decides whether the
 * call only takes numbers in or writes estimates as well. Where the input is the numbers from 1 to
 * n in another order, a value is its own rank, so errors can be read off directly. The last test
 * fills the task structure by hand to check statuses.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

#include "support/statistics.h"
#include "support/threaders.h"

namespace {

using test::Statistics;

/// A task for one variable or more, fed block by block.
template <class T>
struct Stream {
  // The task keeps the addresses of these fields, so a new `n` or `p` is seen by the next call
  // without another edit. `one` is the number of accuracies handed over.
  int64_t p, n = 0, storage = RSG_SS_BY_OBSERVATION, order_count, one = 1;
  T accuracy;
  // Must not be resized after construction, as the task holds their data pointers.
  std::vector<T> orders, quantiles;
  rsgSSTask* task = nullptr;

  // Every place of `quantiles` begins as 77, so that tests can tell written places from untouched
  // ones. There is one for each variable and order: 3 variables and 3 orders make 9.
  Stream(int64_t variables, double eps, std::vector<T> quantile_orders)
      : p(variables),
        order_count(static_cast<int64_t>(quantile_orders.size())),
        accuracy(static_cast<T>(eps)),
        orders(quantile_orders),
        quantiles(variables * quantile_orders.size(), 77) {
    Statistics<T>::new_task(&task, &p, &n, &storage, nullptr, nullptr, nullptr, 1);
    Statistics<T>::edit_stream(task, &order_count, orders.data(), quantiles.data(), &one,
                               &accuracy);
  }
  // A copy's task would still point into the original, and both destructors would delete it.
  Stream(const Stream&) = delete;
  ~Stream() { __rsgSSDeleteTask(&task); }

  // Describes only the new block; what came before lives on in the state of the task. With a count
  // of 0, `x` may be null.
  int32_t add(const T* x, int64_t count, rsgSSMethod method) {
    n = count, task->x = x;
    return Statistics<T>::stream_quantiles(task, 0, method, &test::eight_threads);
  }
};

template <class T>
class StreamQuantiles : public testing::Test {};
using Precisions = testing::Types<double, float>;
TYPED_TEST_SUITE(StreamQuantiles, Precisions);

/// The numbers from 1 to n in another order; n is a multiple of 1000.
template <class T>
std::vector<T> shuffled(int64_t n) {
  std::vector<T> x(n);
  // The remainder is taken before 1 is added: for n = 1000 this gives 1, 618, 235, 852. As 617 is
  // a prime, no number repeats unless n is a multiple of it.
  for (int64_t i = 0; i < n; ++i) x[i] = static_cast<T>(1 + 617 * i % n);
  return x;
}

// Computed by a program of its own from the rules of the summaries.
TEST(StreamQuantileValues, DoNotDependOnTheBlocks) {
  const std::vector<double> x = shuffled<double>(1000);
  const struct {
    double accuracy;
    std::vector<double> expected;
  } cases[] = {{0.1, {1, 103, 252, 506, 760, 903, 988}},
               {0.05, {1, 97, 256, 500, 755, 904, 980}},
               {0.01, {1, 100, 246, 498, 750, 900, 997}}};
  // Expected values are ranks: with accuracy 0.1, order 1 may give 988 instead of 1000, as up to
  // 100 ranks are allowed.
  for (const auto& test : cases) {
    // The second way to cut feeds blocks of 0, 1, 19, 1, 479 and 500 numbers, an empty one first.
    for (const std::vector<int64_t>& cuts :
         {std::vector<int64_t>{0, 1000}, {0, 0, 1, 20, 21, 500, 1000}}) {
      Stream<double> stream(1, test.accuracy, {0, .1, .25, .5, .75, .9, 1});
      for (size_t k = 1; k < cuts.size(); ++k)
        EXPECT_EQ(stream.add(&x[cuts[k - 1]], cuts[k] - cuts[k - 1], RSG_SS_STREAM_ONLY), 0);
      // RSG_SS_STREAM_ONLY has written no estimates yet; the empty call below asks for them.
      EXPECT_EQ(stream.quantiles[0], 77);
      EXPECT_EQ(stream.add(nullptr, 0, RSG_SS_STREAM), 0);
      EXPECT_EQ(stream.quantiles, test.expected);
    }
  }
}

/// Estimates in between change nothing, also where a block has just become full.
TYPED_TEST(StreamQuantiles, MayBeAskedForAtAnyTime) {
  using T = TypeParam;
  const std::vector<T> x = shuffled<T>(1000);
  // Both get the same blocks, but `silent` is asked only once, after the last.
  Stream<T> asked(1, 0.1, {.1, .5, .9}), silent(1, 0.1, {.1, .5, .9});
  const int64_t cuts[] = {0, 10, 20, 40, 60, 300, 1000};
  for (int k = 0; k < 6; ++k) {
    const int64_t count = cuts[k + 1] - cuts[k];
    EXPECT_EQ(asked.add(&x[cuts[k]], count, RSG_SS_STREAM), 0);
    EXPECT_EQ(silent.add(&x[cuts[k]], count, RSG_SS_STREAM_ONLY), 0);
  }
  EXPECT_EQ(silent.add(nullptr, 0, RSG_SS_STREAM), 0);
  EXPECT_EQ(asked.quantiles, silent.quantiles);
}

/// While the first block of 1000 is filled. Of the full block, only every second number counts.
TYPED_TEST(StreamQuantiles, OfTheFirstBlockAreItsOwnNumbers) {
  using T = TypeParam;
  const std::vector<T> x = shuffled<T>(1000);
  // The median of 50 numbers is the 25th, at place 24; 499.5 is rounded down, to place 498 of 999.
  // A full block keeps the even places, so order 1 finds place 998 of 1000, not 999.
  const struct {
    int64_t n, places[3];  // among the sorted numbers
  } cases[] = {{1, {0, 0, 0}}, {50, {0, 24, 49}}, {999, {0, 498, 998}}, {1000, {0, 498, 998}}};
  for (const auto& test : cases) {
    Stream<T> stream(1, 0.001, {0, 0.5, 1});
    EXPECT_EQ(stream.add(x.data(), test.n, RSG_SS_STREAM), 0);
    // The first n shuffled numbers are not 1 to n, so their ranks need a sort of their own.
    std::vector<T> sorted(x.begin(), x.begin() + test.n);
    std::sort(sorted.begin(), sorted.end());
    for (int k = 0; k < 3; ++k) EXPECT_EQ(stream.quantiles[k], sorted[test.places[k]]) << test.n;
  }

  // -0 comes before +0.
  std::vector<T> zeros(500);
  for (size_t i = 0; i < zeros.size(); i += 2) zeros[i] = -T{0};
  Stream<T> stream(1, 0.001, {0, 1});
  EXPECT_EQ(stream.add(zeros.data(), 500, RSG_SS_STREAM), 0);
  // The two zeros compare equal, so only the sign bit shows which one was found.
  EXPECT_TRUE(std::signbit(stream.quantiles[0]));
  EXPECT_FALSE(std::signbit(stream.quantiles[1]));
}

/// Few are found without merging all lists, but where NaNs stand in them, or where there are more
/// than 64: coarse accuracies have many.
TYPED_TEST(StreamQuantiles, DoNotDependOnHowManyAreWanted) {
  using T = TypeParam;
  std::vector<T> orders(1001);
  for (int k = 0; k <= 1000; ++k) orders[k] = static_cast<T>(k) / 1000;
  const struct {
    const char* name;
    double accuracy;
    int64_t n;
    T step;
    int64_t nan_every;
  } cases[] = {{"all unequal", 0.003, 20000, 1, 0},
               {"equal ones", 0.003, 20000, 3000, 0},
               {"with NaNs", 0.003, 20000, 1, 700},
               {"72 lists", 0.3, 271000, 1, 0}};
  for (const auto& test : cases) {
    std::vector<T> x = shuffled<T>(test.n);
    // A step of 3000 leaves just the seven values 0 to 6; a step of 1 changes nothing.
    for (T& value : x) value = std::floor(value / test.step);
    // Without the check of `nan_every`, a step of 0 would never end the loop.
    for (int64_t i = 5; test.nan_every > 0 && i < test.n; i += test.nan_every) x[i] = std::nan("");
    Stream<T> many(1, test.accuracy, orders);
    EXPECT_EQ(many.add(x.data(), test.n, RSG_SS_STREAM), 0);
    for (int k = 0; k <= 1000; k += 250) {
      Stream<T> few(1, test.accuracy, {orders[k]});
      EXPECT_EQ(few.add(x.data(), test.n, RSG_SS_STREAM), 0);
      // Compares bytes, since a NaN is unequal even to itself.
      EXPECT_EQ(std::memcmp(&few.quantiles[0], &many.quantiles[k], sizeof(T)), 0)
          << test.name << ", " << orders[k];
    }
  }
}

/// Coarse accuracies too, and more than one variable: ranks stay within the accuracy.
TYPED_TEST(StreamQuantiles, AreAsNearAsAsked) {
  using T = TypeParam;
  constexpr int64_t n = 10000;
  const std::vector<T> x = shuffled<T>(n);
  std::vector<T> both(2 * n);
  // The second variable is the first one negated, which turns its order round: its quantile 0.25
  // lies near -7500.
  for (int64_t i = 0; i < n; ++i) both[2 * i] = x[i], both[2 * i + 1] = -x[i];
  for (const double accuracy : {1.0, 0.8, 3. / 7, 0.2, 0.003}) {
    Stream<T> stream(2, accuracy, {0.25, 0.5});
    EXPECT_EQ(stream.add(both.data(), n, RSG_SS_STREAM), 0);
    const double expected[] = {0.25 * n, 0.5 * n, -0.75 * n, -0.5 * n};
    // Results stand variable by variable. The 1 allows for rounding of ranks: the 2500th of the
    // negated numbers is -7501, not -7500.
    for (int k = 0; k < 4; ++k)
      EXPECT_NEAR(stream.quantiles[k], expected[k], accuracy * n + 1) << accuracy;
  }
}

TYPED_TEST(StreamQuantiles, KeepTheVariablesOfTheFirstCall) {
  using T = TypeParam;
  const T x[] = {1, 9, 5, 2, 8, 5, 3, 7, 5, 4, 6, 5, 5, 5, 5};
  // Variable 0 holds 1 to 5, variable 1 holds 9 down to 5, and variable 2 holds only fives.
  const int64_t first[] = {1, 0, 1}, more[] = {1, 1, 1}, none[] = {0, 0, 0};
  Stream<T> stream(3, 0.1, {0, 0.5, 1});
  stream.task->include = first;
  EXPECT_EQ(stream.add(x, 5, RSG_SS_STREAM), 0);
  // Results of the included variables are packed without a gap for variable 1, so the last three
  // places stay untouched.
  EXPECT_EQ(stream.quantiles, (std::vector<T>{1, 2, 5, 5, 5, 5, 77, 77, 77}));
  stream.task->include = more;
  // A variable left out of the first call cannot join later, as its earlier numbers were not kept;
  // leaving out more is accepted.
  EXPECT_EQ(stream.add(x, 5, RSG_SS_STREAM), RSG_SS_NO_INCLUDE);
  stream.task->include = none;
  EXPECT_EQ(stream.add(x, 5, RSG_SS_STREAM), 0);
  // The accuracy stays that of the first call, too, and so does the number of variables.
  stream.accuracy = 1;
  EXPECT_EQ(stream.add(x, 5, RSG_SS_STREAM), 0);
  stream.p = 2;
  EXPECT_EQ(stream.add(x, 5, RSG_SS_STREAM), RSG_SS_NO_VARIABLES);

  Stream<T> empty(3, 0.1, {0.5});
  empty.task->include = none;
  EXPECT_EQ(empty.add(x, 5, RSG_SS_STREAM), 0);
  EXPECT_EQ(empty.quantiles[0], 77);
  // The first call fixed a choice of no variables, so a second one is refused.
  EXPECT_EQ(empty.add(x, 5, RSG_SS_STREAM), RSG_SS_NO_INCLUDE);
}

TYPED_TEST(StreamQuantiles, BeginAnewWhenFreed) {
  using T = TypeParam;
  const T x[] = {1, 2, 3, 4, 5};
  Stream<T> stream(1, 0.1, {1});
  // Rounds feed 5, 4 and 3 numbers. If anything outlived the freeing, the maximum would remain 5.
  for (int round = 0; round < 3; ++round) {
    EXPECT_EQ(stream.add(x, 5 - round, RSG_SS_STREAM), 0);
    EXPECT_EQ(stream.quantiles[0], 5 - round);
    EXPECT_EQ(stream.task->cleanup_count, 1);
    __rsgSQuantilesFreeBuffers(stream.task);
    EXPECT_EQ(stream.task->stream_state, nullptr);
  }
  // There is never enough memory for the first accuracy, but nothing rests on it yet.
  stream.accuracy = T(1e-18);
  EXPECT_EQ(stream.add(x, 0, RSG_SS_STREAM), 0);
  stream.accuracy = T(0.1);
  EXPECT_EQ(stream.add(x, 5, RSG_SS_STREAM), 0);
}

// Each case swaps one pointer of a good task through a pointer to member. `wide_integers` is 0 in
// that task, so its counts are 32-bit.
TEST(StreamQuantileValues, AreRefusedForBadTasks) {
  const int32_t one = 1, two = 2, minus_one = -1, storage = RSG_SS_BY_VARIABLE, neither = 1;
  const double x = 2, accuracy = 0.1, zero = 0, beyond = 1.5, tiny = 1e-300;
  double result = 0;
  rsgSSTask good{};
  good.variables = good.observations = &one, good.x_storage = &storage, good.x = &x;
  good.stream_orders = good.stream_parameters = &accuracy, good.stream_quantiles = &result;
  good.stream_order_count = good.stream_parameter_count = &one;
  const struct {
    const void* rsgSSTask::*input;
    const void* value;
    rsgSSMethod method;
    int32_t status;
  } cases[] = {
      {&rsgSSTask::variables, &minus_one, RSG_SS_STREAM, RSG_SS_NO_VARIABLES},
      {&rsgSSTask::observations, &minus_one, RSG_SS_STREAM, RSG_SS_NO_OBSERVATIONS},
      {&rsgSSTask::x, nullptr, RSG_SS_STREAM, RSG_SS_NO_X},
      {&rsgSSTask::x_storage, nullptr, RSG_SS_STREAM, RSG_SS_NO_X_STORAGE},
      {&rsgSSTask::x_storage, &neither, RSG_SS_STREAM, RSG_SS_BAD_STORAGE},
      {&rsgSSTask::stream_orders, nullptr, RSG_SS_STREAM, RSG_SS_NO_STREAM_ORDERS},
      {&rsgSSTask::stream_orders, &beyond, RSG_SS_STREAM, RSG_SS_NO_STREAM_ORDER_COUNT},
      {&rsgSSTask::stream_order_count, &minus_one, RSG_SS_STREAM, RSG_SS_NO_STREAM_ORDER_COUNT},
      {&rsgSSTask::stream_parameter_count, nullptr, RSG_SS_STREAM, RSG_SS_NO_STREAM_ACCURACY_COUNT},
      {&rsgSSTask::stream_parameter_count, &two, RSG_SS_STREAM, RSG_SS_NO_STREAM_PARAMETER_COUNT},
      {&rsgSSTask::stream_parameters, nullptr, RSG_SS_STREAM, RSG_SS_NO_STREAM_PARAMETERS},
      {&rsgSSTask::stream_parameters, &zero, RSG_SS_STREAM, RSG_SS_BAD_STREAM_ACCURACY},
      {&rsgSSTask::stream_parameters, &beyond, RSG_SS_STREAM, RSG_SS_BAD_STREAM_ACCURACY},
      {&rsgSSTask::stream_parameters, &tiny, RSG_SS_STREAM, RSG_SS_NO_MEMORY},
      {&rsgSSTask::x, &x, RSG_SS_FAST, RSG_SS_BAD_METHOD},
      {&rsgSSTask::x, &x, RSG_SS_STREAM, RSG_SS_OK},
  };
  for (const auto& test : cases) {
    rsgSSTask task = good;
    task.*test.input = test.value;
    EXPECT_EQ(_rsgdSSStreamQuantiles(&task, 0, test.method, &test::serial_threader), test.status);
    // A refused first call must leave no state behind.
    EXPECT_EQ(task.stream_state != nullptr, test.status == RSG_SS_OK);
    __rsgSQuantilesFreeBuffers(&task);
  }
  // The only observation is its own quantile for any order.
  EXPECT_EQ(result, 2);

  // Both read numbers from 0 to 1 here.
  const float halves[] = {0.5, 0.5};
  rsgSSTask task = good;
  task.x = task.stream_orders = task.stream_parameters = halves;
  EXPECT_EQ(_rsgsSSStreamQuantiles(&task, 0, RSG_SS_STREAM, &test::serial_threader), RSG_SS_OK);
  // Read as one double, the two floats make about 2^-15, an accuracy in range by itself. The call
  // is refused because the state was begun in the other precision.
  EXPECT_EQ(_rsgdSSStreamQuantiles(&task, 0, RSG_SS_STREAM, &test::serial_threader),
            RSG_SS_BAD_STREAM_ACCURACY);
  __rsgSQuantilesFreeBuffers(&task);

  // 2^61 doubles would take 2^64 bytes, a size that wraps to 0 in 64 bits, so the multiplication
  // has to be checked before allocating.
  const int64_t most = int64_t{1} << 61, no_observations = 0, one_order = 1;
  task = good, task.wide_integers = 1, task.variables = &most, task.observations = &no_observations;
  task.stream_order_count = task.stream_parameter_count = &one_order;
  EXPECT_EQ(_rsgdSSStreamQuantiles(&task, 0, RSG_SS_STREAM, &test::serial_threader),
            RSG_SS_NO_MEMORY);
}

}  // namespace
