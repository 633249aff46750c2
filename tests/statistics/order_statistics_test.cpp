// Minima and maxima, quantiles, sorted observations and weighted medians.
#include <fenv.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>

#include "statistics/order_statistics/radix_sort.h"
#include "support/statistics.h"
#include "support/threaders.h"

namespace {

using test::Data;
using test::normal_numbers;
using test::Statistics;

template <class T>
class OrderStatistics : public testing::Test {};
using Precisions = testing::Types<double, float>;
TYPED_TEST_SUITE(OrderStatistics, Precisions);

template <class T>
constexpr T infinity = std::numeric_limits<T>::infinity();
template <class T>
constexpr T nan = std::numeric_limits<T>::quiet_NaN();

TYPED_TEST(OrderStatistics, OfVariablesAreSortedAndInterpolated) {
  using T = TypeParam;
  constexpr int64_t p = 5, n = 1001;
  const std::vector<T> x = normal_numbers<T>(p * n), orders = {0.5, 0, 1, 0.1234, 0.25};
  // Any value but zero includes a variable, so 5 does as well as 1. The orders are not sorted, and
  // the quantiles come back in the order given.
  const int64_t m = static_cast<int64_t>(orders.size()), include[] = {1, 0, 1, 1, 5};
  for (const int64_t storage : {RSG_SS_BY_VARIABLE, RSG_SS_BY_OBSERVATION}) {
    for (const int64_t sorted_storage : {RSG_SS_BY_VARIABLE, RSG_SS_BY_OBSERVATION}) {
      Data<T> data(p, n, storage, x);
      // 77 marks the places that no call has written.
      std::vector<T> quantiles(p * m, 77), selected(p * m, 77), sorted(p * n, 77);
      rsgSSTask& task = data.task;
      task.include = include, task.quantile_order_count = &m, task.quantile_orders = orders.data();
      task.order_statistics = sorted.data(), task.order_statistics_storage = &sorted_storage;
      task.quantiles = quantiles.data();
      // The quantiles are made once together with the sorted observations on eight threads and
      // once alone without a threader, and both must be exactly equal.
      EXPECT_EQ(Statistics<T>::quantiles(&task, RSG_SS_QUANTILES | RSG_SS_ORDER_STATISTICS,
                                         RSG_SS_FAST, &test::eight_threads),
                0);
      task.quantiles = selected.data();
      EXPECT_EQ(Statistics<T>::quantiles(&task, RSG_SS_QUANTILES, RSG_SS_FAST, nullptr), 0);
      EXPECT_EQ(quantiles, selected);

      // Results are packed: an excluded variable takes no place, so variables 0, 2, 3 and 4 go to
      // the places 0 to 3.
      int64_t place = 0;
      for (int64_t v = 0; v < p; ++v) {
        if (include[v] == 0) continue;
        std::vector<T> expected(n);
        for (int64_t i = 0; i < n; ++i) expected[i] = data.at(v, i);
        std::sort(expected.begin(), expected.end());
        for (int64_t i = 0; i < n; ++i) {
          // By observation, a row of the result stays p numbers wide although only four of them
          // are filled.
          ASSERT_EQ(sorted[sorted_storage == RSG_SS_BY_VARIABLE ? place * n + i : i * p + place],
                    expected[i]);
        }
        // The rank of an order is order * (n - 1). For 0.1234 this is 123.4, so the quantile lies
        // 0.4 of the way from the number of rank 123 to that of rank 124. The other orders meet
        // the ranks 500, 0, 1000 and 250 without a remainder.
        const T h = orders[3] * T{n - 1}, f = h - std::floor(h);
        const auto r = static_cast<size_t>(h);
        const T between = (1 - f) * expected[r] + f * expected[r + 1];
        const std::vector<T> row = {expected[500], expected[0], expected[n - 1], between,
                                    expected[250]};
        EXPECT_EQ(row, std::vector<T>(&quantiles[place * m], &quantiles[place * m] + m));
        ++place;
      }
      // Four variables with five orders each end at 20, where the mark must still stand.
      EXPECT_EQ(quantiles[place * m], 77);
    }
  }
}

TYPED_TEST(OrderStatistics, QuantilesLieBetweenNeighbours) {
  using T = TypeParam;
  // Four numbers at order 0.5 give the rank 1.5, halfway from 2 to 3. A single number has no upper
  // neighbour to read. In the last case the rank is 1 without a remainder, and yet the infinity
  // above it enters with the share 0, which makes a NaN.
  const struct {
    std::vector<T> x;
    T order, expected;
  } cases[] = {{{3, 1, 2, 4}, 0.5, 2.5},
               {{7}, 0.3, 7},
               {{5, 1, 4, 2, 3}, 0.25, 2},
               {{1, infinity<T>, 2}, 0.5, nan<T>}};  // 0 times infinity
  for (const auto& test : cases) {
    Data<T> data(1, static_cast<int64_t>(test.x.size()), RSG_SS_BY_VARIABLE, test.x);
    const int64_t m = 1;
    T quantile = 77;
    data.task.quantile_order_count = &m, data.task.quantile_orders = &test.order;
    data.task.quantiles = &quantile;
    EXPECT_EQ(
        Statistics<T>::quantiles(&data.task, RSG_SS_QUANTILES, RSG_SS_FAST, &test::serial_threader),
        0);
    EXPECT_TRUE(quantile == test.expected || (std::isnan(quantile) && std::isnan(test.expected)))
        << quantile;
  }
}

/// Few quantiles of many numbers are looked for near their ranks, many ones all together. Nothing
/// may matter that a sample doesn't tell: equal numbers, outliers, or a gap where the median is. No
/// trap of the caller may spring.
TYPED_TEST(OrderStatistics, QuantilesOfManyNumbersAreThoseOfTheSortedOnes) {
  using T = TypeParam;
  constexpr int64_t n = 5000;
  std::vector<T> normal = normal_numbers<T>(n), few_kinds = normal, misleading = normal;
  // Rounding leaves few different numbers and so long runs of equal ones.
  for (T& x : few_kinds) x = std::round(2 * x);
  // Every 24th number moves up by 10, so a sample that steps by a multiple of 24 could see nothing
  // but these.
  for (int64_t i = 0; i < n; ++i) misleading[i] = i % 24 == 0 ? 10 + normal[i] : normal[i];
  std::vector<T> far_out = normal, mostly_equal(n, 5), with_gap = normal;
  // 125 outliers of both signs stretch the range so far that an even division of it would put all
  // other numbers into very few cells.
  for (int64_t i = 7; i < n; i += 40) far_out[i] = i % 80 == 7 ? T(1e30) : T(-1e30);
  // Two thirds of the numbers stay at 5, which makes 5 the median whatever the others are.
  for (int64_t i = 0; i < n; i += 3) mostly_equal[i] = normal[i];
  // Half of the numbers move up by 1000. The median has the rank 2499.5 and so falls halfway
  // across the gap, where no number lies.
  for (int64_t i = 0; i < n; i += 2) with_gap[i] += 1000;
  std::vector<T> huge = normal;
  // A number of 4 becomes half of the largest finite one, so sums and differences of such numbers
  // may overflow, which the traps below would catch.
  for (T& x : huge) x *= std::numeric_limits<T>::max() / 8;
  for (const auto& x : {normal, few_kinds, misleading, far_out, mostly_equal, with_gap, huge}) {
    Data<T> data(1, n, RSG_SS_BY_VARIABLE, x);
    std::vector<T> sorted(n);
    data.task.order_statistics = sorted.data(), data.task.order_statistics_storage = &data.storage;
    for (const int64_t m : {3, 101}) {
      std::vector<T> orders(m), of_sorted(m), selected(m);
      // 7 has no factor in common with 3 or 101, so 7 * k % m takes each value from 0 to m - 1
      // once. The orders are 0, 0.5 and 1 for m = 3, and for 101 they begin with 0, 0.07 and 0.14
      // and are not sorted.
      for (int64_t k = 0; k < m; ++k) orders[k] = static_cast<T>(7 * k % m) / static_cast<T>(m - 1);
      data.task.quantile_order_count = &m, data.task.quantile_orders = orders.data();
      const auto run = [&](std::vector<T>& quantiles, rsgSSEstimateMask estimates) {
        data.task.quantiles = quantiles.data();
        // The traps are armed for the call alone, so the checks run without them. An operation
        // that raises one of these exceptions ends the program instead of failing a check.
        feenableexcept(FE_DIVBYZERO | FE_INVALID | FE_OVERFLOW);
        const int32_t status =
            Statistics<T>::quantiles(&data.task, estimates, RSG_SS_FAST, &test::serial_threader);
        fedisableexcept(FE_ALL_EXCEPT);
        EXPECT_EQ(status, 0);
      };
      run(of_sorted, RSG_SS_QUANTILES | RSG_SS_ORDER_STATISTICS);
      run(selected, RSG_SS_QUANTILES);
      EXPECT_EQ(selected, of_sorted) << m;
    }
  }
}

/// (n - 1) is rounded up to n as a float.
TEST(OrderStatistics, StayWithinManyFloats) {
  // Floats between 2^24 and 2^25 lie 2 apart. n - 1 = 16777219 is midway between two of them and
  // goes to 16777220, so order 1 times this gives the rank n, one behind the last number. The
  // result still has to be the greatest number, the single 3.
  constexpr int64_t n = 16777220;
  Data<float> data(1, n, RSG_SS_BY_VARIABLE, std::vector<float>(n, 1));
  data.x[n / 2] = 3;
  const int64_t m = 1;
  const float order = 1;
  float quantile = 0;
  data.task.quantile_order_count = &m, data.task.quantile_orders = &order;
  data.task.quantiles = &quantile;
  EXPECT_EQ(_rsgsSSQuantiles(&data.task, RSG_SS_QUANTILES, RSG_SS_FAST, &test::serial_threader), 0);
  EXPECT_EQ(quantile, 3);
}

TYPED_TEST(OrderStatistics, GoByEncodingsInTheRadixSort) {
  using T = TypeParam;
  // The order goes by sign and magnitude of the encoding: NaNs with their sign set come first and
  // the others last, and -0 stands before 0, although the two compare equal as numbers.
  const std::vector<T> mixed = {nan<T>, 0, -infinity<T>, -T{0}, -nan<T>, infinity<T>, 2, -3, 2};
  const std::vector<T> ordered = {-nan<T>, -infinity<T>, -3, -T{0}, 0, 2, 2, infinity<T>, nan<T>};
  std::vector<T> values, sorted, temporary;
  for (const int64_t copies : {1, 50}) {
    values.clear(), sorted.clear();
    for (int64_t copy = 0; copy < copies; ++copy)
      values.insert(values.end(), mixed.begin(), mixed.end());
    for (const T value : ordered) sorted.insert(sorted.end(), copies, value);
    const auto n = static_cast<int64_t>(values.size());
    temporary.resize(n);
    EXPECT_EQ(ozr::radix_sort(values.data(), temporary.data(), n), 0);
    // Bytes are compared because a NaN is unequal even to itself, and because == would not tell -0
    // from 0.
    EXPECT_EQ(std::memcmp(values.data(), sorted.data(), n * sizeof(T)), 0);
  }
  // With both a missing array and a count of 0, it is the array that is reported.
  EXPECT_EQ(ozr::radix_sort<T>(values.data(), nullptr, 0), ozr::radix_no_array);
  EXPECT_EQ(ozr::radix_sort(values.data(), temporary.data(), 0), ozr::radix_bad_count);

  // Of many numbers, of such that lie close together beside a far one, of small integers, and of
  // one number again and again.
  const std::vector<T> normal = normal_numbers<T>(100000);
  std::vector<T> integers(200), close(5000, -1e9);
  for (int i = 0; i < 200; ++i) integers[i] = static_cast<T>(7 * i % 200 - 50);
  // Beside the far -1e9 at the head, these are 1 plus 1 to 4999 steps of epsilon, each once
  // because 7 and 5000 share no factor. They differ only in the lowest 13 bits of their encodings.
  for (int i = 1; i < 5000; ++i) close[i] = 1 + (7 * i % 5000) * std::numeric_limits<T>::epsilon();
  for (const std::vector<T>& x : {normal, close, integers, std::vector<T>(200, -3)}) {
    // The assignment to temporary serves to give it the right size; its values do not matter.
    values = temporary = x;
    std::vector<T> expected = x;
    std::sort(expected.begin(), expected.end());
    ozr::radix_sort(values.data(), temporary.data(), static_cast<int64_t>(values.size()));
    EXPECT_EQ(values, expected);
  }
}

TYPED_TEST(OrderStatistics, WeightedMediansCrossTheirShareOfTheWeight) {
  using T = TypeParam;
  // The third case weighs 8 in all. Half of it is 4, and the numbers 1 to 3 make up 3 of that, so
  // the result lies (4 - 3) / 5 = 0.2 of the way from 3 to 4. In the sixth, half is 2.25: 0.25 of
  // it falls on the 4 of weight 2.5, and the way starts at 2, since 3 weighs nothing. Where half
  // is met exactly, as by four equal weights, the result is midway to the next number that weighs
  // something.
  const struct {
    std::vector<T> x, weights;
    T order, expected;
  } cases[] = {
      {{5, 1, 3}, {1, 1, 1}, 0.5, 3},
      {{4, 1, 3, 2}, {1, 1, 1, 1}, 0.5, 2.5},
      {{4, 3, 2, 1}, {5, 1, 1, 1}, 0.5, 3.2},
      {{1, 2, 3}, {1, 0, 1}, 0.5, 1},        // an odd number does not look ahead
      {{1, 2, 3, 4}, {1, 0, 1, 0}, 0.5, 2},  // an even one looks past zeros
      {{1, 2, 3, 4}, {1, 1, 0, 2.5}, 0.5, 2 + T{0.25} / T{2.5} * 2},  // back past a zero
      {{1, 2, 3, 4}, {1, 1, 1, 1}, 0, 1},
      {{1, 2, 3, 4}, {0.1, 0.2, 0.3, 0.4}, 1, 4},
      {{1, 2, 3}, {1, 1, 0}, 1, 2},
      {{1, 2, 3, 4}, {1, 1, 0, 0}, 1, 3},
      {{1, 2, 3, 4}, {1, 1, 1, 1}, 7, 4},
      {{1, 2, 3}, {0x1p24, 1, 1}, 1, 3},  // floats would lose the ones
  };
  for (const auto& test : cases) {
    const auto n = static_cast<int64_t>(test.x.size());
    Data<T> data(1, n, RSG_SS_BY_VARIABLE, test.x, test.weights);
    T median = 77;
    // No count of orders is set, as one order serves. Unlike the quantiles, this routine takes an
    // order above 1, as the 7 shows.
    data.task.quantile_orders = &test.order, data.task.quantiles = &median;
    EXPECT_EQ(Statistics<T>::weighted_median(&data.task, 0, 0, nullptr), 0);
    EXPECT_NEAR(median, test.expected, 4 * std::numeric_limits<T>::epsilon() * test.expected)
        << testing::PrintToString(test.x) << " at " << test.order;
  }
}

/// Once every value is another one, once there are few kinds of them, of unequal weight.
TYPED_TEST(OrderStatistics, WeightedMediansOfManyNumbers) {
  using T = TypeParam;
  // With an odd count the median is one of the numbers and not a mixture of two, so it can be
  // compared exactly.
  constexpr int64_t n = 999;
  const std::vector<T> normal = normal_numbers<T>(n);
  std::vector<T> few_kinds = normal, weights(n, 1);
  for (T& x : few_kinds) x = std::round(2 * x);
  for (const std::vector<T>& x : {normal, few_kinds}) {
    std::vector<T> repeated;  // each as often as it weighs
    for (int64_t i = 0; i < n; ++i)
      repeated.insert(repeated.end(), static_cast<int>(weights[i]), x[i]);
    std::sort(repeated.begin(), repeated.end());
    Data<T> data(1, n, RSG_SS_BY_VARIABLE, x, weights);
    const T half = 0.5;
    T median = 77;
    data.task.quantile_orders = &half, data.task.quantiles = &median;
    EXPECT_EQ(Statistics<T>::weighted_median(&data.task, 0, 0, nullptr), 0);
    EXPECT_EQ(median, repeated[repeated.size() / 2]);
    // These weights are for the second pass; the first runs with ones. 1, 2 and 3 in turn make 333
    // * 6 = 1998 repeated numbers.
    for (int64_t i = 0; i < n; ++i) weights[i] = static_cast<T>(1 + i % 3);
  }
}

TYPED_TEST(OrderStatistics, GoOnFromEarlierExtremes) {
  using T = TypeParam;
  constexpr int64_t n = 101;
  for (const int64_t p : {1, 3, 21}) {
    for (const int64_t storage : {RSG_SS_BY_VARIABLE, RSG_SS_BY_OBSERVATION}) {
      std::vector<T> x = normal_numbers<T>(p * n);
      // A NaN is neither less nor greater than anything, so it must not become an extreme. The
      // loop for the expected values passes over it in the same way.
      x[17] = nan<T>;
      Data<T> data(p, n, storage, x);
      std::vector<int64_t> include(p, 1);
      if (p > 1) include[1] = 0;
      std::vector<T> low(p, infinity<T>), high(p, -infinity<T>);
      // Two starting values that have to last: no number lies below -50, and comparisons with a
      // NaN are false, so the last maximum stays a NaN.
      low[0] = -50, high[p - 1] = nan<T>;
      data.task.include = include.data();
      data.task.minimum = low.data(), data.task.maximum = high.data();
      EXPECT_EQ(Statistics<T>::minmax(&data.task, RSG_SS_MINIMUM, RSG_SS_FAST, nullptr), 0);
      // Only the minimum was asked for, so the maxima must be untouched. For p = 1, high[0] is the
      // NaN placed at p - 1 and not minus infinity.
      EXPECT_EQ(high[0] == -infinity<T>, p > 1);
      EXPECT_EQ(Statistics<T>::minmax(&data.task, RSG_SS_MINIMUM | RSG_SS_MAXIMUM, RSG_SS_ONE_PASS,
                                      nullptr),
                0);
      EXPECT_EQ(low[0], -50);
      EXPECT_TRUE(std::isnan(high[p - 1]));
      // The first and the last variable were checked above. Variable 1 is excluded, so its inner
      // loop does not run and the starting infinities are expected to remain.
      for (int64_t v = 1; v < p - 1; ++v) {
        T least = infinity<T>, greatest = -infinity<T>;
        for (int64_t i = 0; i < n && include[v] != 0; ++i) {
          if (data.at(v, i) < least) least = data.at(v, i);
          if (data.at(v, i) > greatest) greatest = data.at(v, i);
        }
        EXPECT_EQ(low[v], least) << v;
        EXPECT_EQ(high[v], greatest) << v;
      }
    }
  }
}

TEST(OrderStatistics, RefuseBadTasks) {
  const int32_t one = 1, minus_one = -1, by_variable = RSG_SS_BY_VARIABLE, neither = 4;
  // The NaN has a case of its own because it would slip through a check of the form order < 0 ||
  // order > 1.
  const double x = 2, order = 0.5, beyond = 1.0000001, not_a_number = nan<double>;
  double result = 0;
  rsgSSTask good{};
  // One observation of one variable, with the fields that the three routines need. The results can
  // share one double, as only the status is looked at.
  good.variables = good.observations = &one, good.x_storage = &by_variable, good.x = &x;
  good.weights = &x, good.quantile_order_count = &one, good.quantile_orders = &order;
  good.quantiles = good.order_statistics = good.minimum = good.maximum = &result;
  good.order_statistics_storage = &by_variable;
  constexpr rsgSSEstimateMask both = RSG_SS_QUANTILES | RSG_SS_ORDER_STATISTICS;
  const void* const none = nullptr;
  // Pointers to members name the field that a case changes: input gets value, and missing_result
  // becomes null. A null pointer to member leaves the good task as it is. Where two things are
  // wrong, the case also fixes which is reported: a bad storage comes before missing quantiles. A
  // result that is not among the estimates may be missing.
  const struct {
    rsgSSRoutine* routine;
    const void* rsgSSTask::*input;
    const void* value;
    void* rsgSSTask::*missing_result;
    rsgSSEstimateMask estimates;
    rsgSSMethod method;
    int32_t status;
  } cases[] = {
      {_rsgdSSQuantiles, nullptr, none, nullptr, both, RSG_SS_FAST, RSG_SS_OK},
      {_rsgdSSQuantiles, nullptr, none, nullptr, both, RSG_SS_ONE_PASS, RSG_SS_BAD_METHOD},
      {_rsgdSSQuantiles, nullptr, none, &rsgSSTask::quantiles, both, 0, RSG_SS_NO_QUANTILES},
      {_rsgdSSQuantiles, nullptr, none, &rsgSSTask::order_statistics, both, RSG_SS_FAST,
       RSG_SS_NO_ORDER_STATISTICS},
      {_rsgdSSQuantiles, &rsgSSTask::quantile_orders, none, nullptr, both, RSG_SS_FAST,
       RSG_SS_NO_QUANTILE_ORDERS},
      {_rsgdSSQuantiles, &rsgSSTask::quantile_orders, &beyond, nullptr, both, RSG_SS_FAST,
       RSG_SS_NO_QUANTILE_ORDER_COUNT},
      {_rsgdSSQuantiles, &rsgSSTask::quantile_orders, &not_a_number, nullptr, both, RSG_SS_FAST,
       RSG_SS_NO_QUANTILE_ORDER_COUNT},
      {_rsgdSSQuantiles, &rsgSSTask::quantile_order_count, &minus_one, nullptr, both, RSG_SS_FAST,
       RSG_SS_NO_QUANTILE_ORDER_COUNT},
      {_rsgdSSQuantiles, &rsgSSTask::order_statistics_storage, none, nullptr, both, RSG_SS_FAST,
       RSG_SS_NO_ORDER_STATISTICS_STORAGE},
      {_rsgdSSQuantiles, &rsgSSTask::order_statistics_storage, &neither, nullptr, both, RSG_SS_FAST,
       RSG_SS_BAD_STORAGE},
      {_rsgdSSQuantiles, &rsgSSTask::x_storage, &neither, &rsgSSTask::quantiles, both, RSG_SS_FAST,
       RSG_SS_BAD_STORAGE},
      {_rsgdSSQuantiles, &rsgSSTask::x, none, nullptr, both, RSG_SS_FAST, RSG_SS_NO_X},
      {_rsgdSSMinmax, nullptr, none, nullptr, RSG_SS_MAXIMUM, RSG_SS_ONE_PASS, RSG_SS_OK},
      {_rsgdSSMinmax, nullptr, none, nullptr, RSG_SS_MAXIMUM, RSG_SS_KNOWN_MEAN, RSG_SS_BAD_METHOD},
      {_rsgdSSMinmax, nullptr, none, &rsgSSTask::maximum, RSG_SS_MAXIMUM, 0, RSG_SS_NO_MAXIMUM},
      {_rsgdSSMinmax, nullptr, none, &rsgSSTask::maximum, RSG_SS_MINIMUM, RSG_SS_FAST, RSG_SS_OK},
      {_rsgdSSMinmax, &rsgSSTask::observations, &minus_one, nullptr, RSG_SS_MINIMUM, RSG_SS_FAST,
       RSG_SS_NO_OBSERVATIONS},
      {_rsgdSSWMedian, &rsgSSTask::x_storage, &neither, nullptr, 0, 0, RSG_SS_OK},
      {_rsgdSSWMedian, &rsgSSTask::weights, none, nullptr, 0, 0, RSG_SS_NO_WEIGHTS},
      {_rsgdSSWMedian, nullptr, none, &rsgSSTask::quantiles, 0, 0, RSG_SS_NO_QUANTILES},
  };
  for (const auto& test : cases) {
    // A fresh copy, so that no case sees the change made for another.
    rsgSSTask task = good;
    if (test.input != nullptr) task.*test.input = test.value;
    if (test.missing_result != nullptr) task.*test.missing_result = nullptr;
    EXPECT_EQ(test.routine(&task, test.estimates, test.method, &test::serial_threader), test.status)
        << "case " << &test - cases;
  }
  for (const auto routine : {_rsgdSSQuantiles, _rsgsSSMinmax, _rsgdSSWMedian})
    EXPECT_EQ(routine(nullptr, both, RSG_SS_FAST, &test::serial_threader), RSG_SS_NO_TASK);
}

}  // namespace
