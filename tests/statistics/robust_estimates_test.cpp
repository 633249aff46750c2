// Estimates that wrong observations do not spoil.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <random>

#include "statistics/robust/biweight.h"
#include "statistics/robust/covariance_steps.h"
#include "support/statistics.h"
#include "support/threaders.h"

namespace {

using test::Data;
using test::normal_numbers;
using test::Statistics;

template <class T>
class RobustEstimates : public testing::Test {};
using Precisions = testing::Types<double, float>;
TYPED_TEST_SUITE(RobustEstimates, Precisions);

// ---- Absolute deviations ----

TYPED_TEST(RobustEstimates, AbsoluteDeviations) {
  using T = TypeParam;
  // Worked by hand: the distances of 1, 2, 3, 4, 100 from the median 3 are 2, 1, 0, 1, 97, whose
  // median is 1. Those from the mean 22 add up to 156, and 156 / 5 = 31.2. With weights 1, 1, 2
  // the mean of 0, 0, 3 is 1.5, while the median expected is 0, as without weights.
  const struct {
    std::vector<T> x, weights;
    rsgSSMethod method;
    double median, mean;
  } cases[] = {
      {{1, 2, 3, 4, 100}, {}, RSG_SS_FAST, 1, 31.2},
      {{4, 1, 3, 2}, {}, RSG_SS_FAST, 1, 1},
      {{0, 0, 3}, {1, 1, 2}, RSG_SS_FAST, 0, 1.5},
      // About the mean that the task holds, which is 0.
      {{1, -3}, {}, RSG_SS_FAST | RSG_SS_KNOWN_MEAN, 2, 2},
  };
  for (const auto& test : cases) {
    // Between two other variables, of which one is left out.
    const int64_t n = test.x.size();
    std::vector<T> x(3 * n, 5);
    std::copy(test.x.begin(), test.x.end(), x.begin() + n);
    Data<T> by_variable(3, n, RSG_SS_BY_VARIABLE, x, test.weights);
    Data<T> by_observation(3, n, RSG_SS_BY_OBSERVATION, by_variable.other_storage(), test.weights);
    for (Data<T>* data : {&by_variable, &by_observation}) {
      // Variable 0 is left out, so its results must keep the 77 they are filled with. The zeros in
      // mean serve the case with RSG_SS_KNOWN_MEAN: 1 and -3 lie 1 and 3 away from 0, on average
      // 2.
      const std::vector<int64_t> include = {0, 1, 1};
      std::vector<T> mean(3), medians(3, 77), means(3, 77);
      data->task.include = include.data(), data->task.mean = mean.data();
      data->task.median_abs_deviation = medians.data();
      data->task.mean_abs_deviation = means.data();
      ASSERT_EQ(Statistics<T>::absolute_deviations(
                    &data->task, RSG_SS_MEDIAN_ABS_DEVIATION | RSG_SS_MEAN_ABS_DEVIATION,
                    test.method, &test::eight_threads),
                RSG_SS_OK);
      EXPECT_EQ(medians[0], 77);
      EXPECT_EQ(means[0], 77);
      EXPECT_EQ(medians[1], T(test.median));
      EXPECT_FLOAT_EQ(means[1], test.mean);
    }
  }
}

TYPED_TEST(RobustEstimates, MedianDeviationOfManyNumbersIsThatOfTheSortedOnes) {
  using T = TypeParam;
  constexpr int64_t p = 2, n = 1000;
  // Sorts a copy. For n = 1000 the middle pair is at 499 and 500; n must stay even for this
  // formula. The results are compared without tolerance, so the library has to round to the same
  // number.
  const auto median = [](std::vector<T> x) {
    std::sort(x.begin(), x.end());
    return T{0.5} * x[n / 2 - 1] + T{0.5} * x[n / 2];
  };
  Data<T> by_variable(p, n, RSG_SS_BY_VARIABLE, normal_numbers<T>(p * n));
  Data<T> by_observation(p, n, RSG_SS_BY_OBSERVATION, by_variable.other_storage());
  for (Data<T>* data : {&by_variable, &by_observation}) {
    std::vector<T> medians(p), x(n);
    data->task.median_abs_deviation = medians.data();
    Statistics<T>::absolute_deviations(&data->task, RSG_SS_MEDIAN_ABS_DEVIATION, RSG_SS_FAST,
                                       &test::serial_threader);
    for (int64_t v = 0; v < p; ++v) {
      for (int64_t i = 0; i < n; ++i) x[i] = data->at(v, i);
      const T centre = median(x);
      for (T& value : x) value = std::fabs(value - centre);
      EXPECT_EQ(medians[v], median(x));
    }
  }
}

TEST(AbsoluteDeviations, ReportFailures) {
  Data<double> data(1, 3, RSG_SS_BY_VARIABLE, {1, 2, 3});
  double median_result = 77, mean_result = 77, centre = 1;
  data.task.median_abs_deviation = &median_result, data.task.mean_abs_deviation = &mean_result;
  const auto status = [&](rsgSSEstimateMask estimates, rsgSSMethod method) {
    return _rsgdSSMAD(&data.task, estimates, method, &test::serial_threader);
  };
  const rsgSSEstimateMask median = RSG_SS_MEDIAN_ABS_DEVIATION, mean = RSG_SS_MEAN_ABS_DEVIATION;
  EXPECT_EQ(status(0, 0), RSG_SS_OK);
  EXPECT_EQ(status(mean, RSG_SS_KNOWN_MEAN), RSG_SS_NO_MEAN);
  // The means are there although the medians can't be had.
  data.task.mean = &centre;
  EXPECT_EQ(status(median | mean, RSG_SS_KNOWN_MEAN), RSG_SS_BAD_METHOD);
  EXPECT_EQ(median_result, 77);
  // The distances of 1, 2, 3 from the given centre 1 are 0, 1, 2 with mean 1. From their own mean
  // 2 it would be 2 / 3, so this shows that the given one was used.
  EXPECT_EQ(mean_result, 1);
  data.task.mean_abs_deviation = nullptr;
  EXPECT_EQ(status(median | mean, RSG_SS_KNOWN_MEAN), RSG_SS_NO_MEAN_ABS_DEVIATION);
  data.task.mean_abs_deviation = &mean_result;
  data.task.median_abs_deviation = nullptr;
  EXPECT_EQ(status(median | mean, RSG_SS_FAST), RSG_SS_NO_MEDIAN_ABS_DEVIATION);
  data.storage = 0x30000;
  EXPECT_EQ(status(mean, RSG_SS_FAST), RSG_SS_BAD_STORAGE);
}

// ---- Outliers and robust covariance ----

/// 25 observations of two variables, the last of which are replaced.
template <class T>
std::vector<T> spoiled_rows(std::vector<T> last) {
  // Row 0 is (0, 0), row 1 is (7, 11) and row 2 is (14, 21). As 7 and 25 have no common factor,
  // the first variable takes each value from 0 to 24 once.
  std::vector<T> x;
  for (int i = 0; i < 25; ++i) x.insert(x.end(), {T(7 * i % 25), T(11 * i * i % 23)});
  // The size of last counts numbers, not rows: four of them overwrite rows 23 and 24. It must be
  // even, or the variables would change places, and at most 50, or the copy would begin before x.
  std::copy(last.begin(), last.end(), x.end() - last.size());
  return x;
}

/// Observations of normal variables that depend on each other; one in ten is wrong.
template <class T>
std::vector<T> contaminated(int64_t p, int64_t n) {
  // The fixed seed gives the same numbers on each call with the same p and n, which tests need
  // that build their data anew in a loop.
  std::mt19937_64 random(5);
  std::normal_distribution<double> normal;
  std::vector<T> x(p * n);
  for (int64_t i = 0; i < n; ++i) {
    // The shared term gives two variables covariance 1, and together with the own term each has
    // variance 2. Rows 0, 10, 20 and so on are moved by 20 + v, at least 14 standard deviations.
    const double common = normal(random);
    for (int64_t v = 0; v < p; ++v)
      x[i * p + v] = static_cast<T>(common + normal(random) + (i % 10 == 0 ? 20 + v : 0));
  }
  return x;
}

TYPED_TEST(RobustEstimates, FindsOutliersFromBothStarts) {
  using T = TypeParam;
  const int64_t count = 3;
  for (const int64_t storage : {RSG_SS_BY_OBSERVATION, RSG_SS_BY_VARIABLE}) {
    for (const T start : {1, 2}) {
      for (const bool weighted : {false, true}) {
        Data<T> data(2, 25, RSG_SS_BY_OBSERVATION, spoiled_rows<T>({100, -50, 120, -60}),
                     weighted ? std::vector<T>(25, 3) : std::vector<T>());
        if (storage == RSG_SS_BY_VARIABLE) data.x = data.other_storage(), data.storage = storage;
        data.task.x = data.x.data();
        const std::vector<T> parameters = {start, T(.05), T(.005)};
        std::vector<T> weights(25), expected(25, weighted ? 3 : 1);
        // Rows 23 and 24 are the replaced ones. Row 0, the point (0, 0), was not replaced but is
        // rejected from both starts as well. The rest keep the weight they came with, 3, or get 1
        // if there was none.
        expected[0] = expected[23] = expected[24] = 0;
        data.task.outlier_parameter_count = &count;
        data.task.outlier_parameters = parameters.data();
        data.task.outlier_weights = weights.data();
        ASSERT_EQ(Statistics<T>::detect_outliers(&data.task, 0, RSG_SS_FIND_OUTLIERS,
                                                 &test::serial_threader),
                  RSG_SS_OK);
        EXPECT_EQ(weights, expected);
      }
    }
  }
}

/// The first few may lie so close together that none of the others comes near them.
TYPED_TEST(RobustEstimates, FindsOutliersAboutACluster) {
  using T = TypeParam;
  const int64_t n = 50;
  std::vector<T> x(n), weights(n), expected(n, 1);
  // Items 22 to 27 become 25 + i / 1024, from about 25.0215 to 25.0264. Of the others 20 lie below
  // and 24 above, so the median falls inside this cluster. From there the search has to reach all
  // the good numbers up to 49, yet leave out 61.
  for (int64_t i = 0; i < n; ++i) x[i] = i >= 22 && i < 28 ? T(25 + 0x1p-10 * i) : T(i);
  x[7] = 1000, x[9] = 61, expected[7] = expected[9] = 0;
  Data<T> data(1, n, RSG_SS_BY_VARIABLE, x);
  data.task.outlier_weights = weights.data();
  EXPECT_EQ(Statistics<T>::detect_outliers(&data.task, 0, RSG_SS_FIND_OUTLIERS, nullptr),
            RSG_SS_OK);
  EXPECT_EQ(weights, expected);
}

// Owns the buffers of one robust estimate and puts their addresses into the task, so it must
// outlive the calls that use them. A later object for the same task replaces the addresses.
// Copying is deleted because the task points into this very object, at storage and count too.
template <class T>
struct RobustResults {
  int64_t storage, count = 4;
  std::vector<T> parameters, mean, cov;

  // The parameters begin with the breakdown and end with the accuracy and the limit of iterations;
  // the tests pass an empty list for the defaults. Packed storage needs only p * (p + 1) / 2 of
  // the p * p numbers in cov.
  RobustResults(rsgSSTask& task, int64_t p, std::vector<T> robust_parameters,
                int64_t matrix_storage = RSG_SS_FULL)
      : storage(matrix_storage), parameters(robust_parameters), mean(p), cov(p * p) {
    task.robust_mean = mean.data(), task.robust_cov = cov.data();
    task.robust_cov_storage = &storage;
    task.robust_parameter_count = &count, task.robust_parameters = parameters.data();
  }
  RobustResults(const RobustResults&) = delete;
};

TYPED_TEST(RobustEstimates, CovarianceIsNotSpoiled) {
  using T = TypeParam;
  const double tolerance = std::is_same_v<T, double> ? 1e-7 : 1e-3;
  Data<T> data(2, 25, RSG_SS_BY_OBSERVATION,
               spoiled_rows<T>({45, 35, -15, 40, 30, -15, 100, -50, 120, -60}));
  // An accuracy whose square is 0 ends it before the first step.
  const T least = std::is_same_v<T, double> ? T(1e-200) : T(1e-23);
  // Rows 20 to 24 are replaced. Over rows 0 to 19 the variables add up to 230 and 283; dividing by
  // 19 and not 20 means that row 0, which is (0, 0), is left out too. The first two cases stay at
  // this start, one for lack of iterations and one by its accuracy, and the third takes one step
  // away from it.
  const struct {
    T accuracy, iterations;
    double mean[2], cov[3];
  } cases[] = {{T(.001), 0, {230. / 19, 283. / 19}, {49.7783933518, -15.3047091413, 29.2520775623}},
               {least, 100, {230. / 19, 283. / 19}, {49.7783933518, -15.3047091413, 29.2520775623}},
               {T(.001), 1, {12.1011706, 14.8897012}, {93.326639, -28.551216, 54.928986}}};
  for (const auto& test : cases) {
    for (const int64_t storage : {RSG_SS_FULL, RSG_SS_PACKED_BY_COLUMNS, RSG_SS_PACKED_BY_ROWS}) {
      RobustResults<T> results(data.task, 2, {T(.25), T(.01), test.accuracy, test.iterations},
                               storage);
      ASSERT_EQ(Statistics<T>::robust_covariance(&data.task, 0, RSG_SS_ROBUST_COV,
                                                 &test::serial_threader),
                RSG_SS_OK);
      for (int v = 0; v < 2; ++v) EXPECT_NEAR(results.mean[v] / test.mean[v], 1, tolerance);
      // The two halves of a full matrix must agree exactly. Without one of the equal numbers,
      // variance, covariance, variance remain, which for two variables is the layout of either
      // packed storage.
      if (storage == RSG_SS_FULL) {
        EXPECT_EQ(results.cov[1], results.cov[2]);
        results.cov.erase(results.cov.begin() + 1);
      }
      for (int k = 0; k < 3; ++k) EXPECT_NEAR(results.cov[k] / test.cov[k], 1, tolerance);
    }
  }
}

TYPED_TEST(RobustEstimates, CovarianceDependsOnNoOrderOfVariables) {
  using T = TypeParam;
  const int64_t p = 4, n = 100;
  Data<T> data(p, n, RSG_SS_BY_OBSERVATION, contaminated<T>(p, n));
  // More than half of one variable are equal, so that it has no robust scale. It begins as the
  // first and moves on.
  for (int64_t i = 0; i < n; ++i)
    if (i % 5 < 3) data.x[i * p] = 0;
  std::vector<T> first_cov;
  for (int64_t place = 0; place < p; ++place) {
    RobustResults<T> results(data.task, p, {T(.4), T(.001), T(.001), 0});
    ASSERT_EQ(
        Statistics<T>::robust_covariance(&data.task, 0, RSG_SS_ROBUST_COV, &test::serial_threader),
        RSG_SS_OK);
    if (place == 0) first_cov = results.cov;
    // Maps an index of this round to that of the first. At place 2 the variables stand in the
    // order 1, 2, 0, 3, so indices 0 to 3 give 1, 2, 0, 3.
    const auto at_first = [=](int64_t v) { return v == place ? 0 : v < place ? v + 1 : v; };
    for (int64_t i = 0; i < p; ++i)
      for (int64_t j = 0; j < p; ++j)
        EXPECT_NEAR(results.cov[i * p + j], first_cov[at_first(i) * p + at_first(j)], 1e-4);
    // Moves the variable with the zeros one further in each row. The swaps add up over the rounds,
    // as at_first expects, and the second condition keeps the last round from reaching into the
    // next row.
    for (int64_t i = 0; i < n && place + 1 < p; ++i)
      std::swap(data.x[i * p + place], data.x[i * p + place + 1]);
  }
}

TYPED_TEST(RobustEstimates, UnitsOfVariablesDoNotMatter) {
  using T = TypeParam;
  const int64_t p = 6, n = 200, count = 3;
  const std::vector<T> from_mean = {1, T(.05), T(.005)};
  // Next to the variances of the others, that of one variable is less than their rounding.
  const T unit = std::is_same_v<T, double> ? 0x1p35 : 0x1p15;
  std::vector<T> first_weights, first_cov;
  // Round -1 leaves all units at 1 and supplies the reference results, so it has to come first.
  // Each later round enlarges all variables but one.
  for (int64_t small = -1; small < p; ++small) {
    const auto unit_of = [=](int64_t v) { return small < 0 || v == small ? 1 : unit; };
    Data<T> data(p, n, RSG_SS_BY_OBSERVATION, contaminated<T>(p, n));
    for (int64_t k = 0; k < p * n; ++k) data.x[k] *= unit_of(k % p);
    RobustResults<T> results(data.task, p, {});
    std::vector<T> weights(n);
    data.task.outlier_weights = weights.data();
    data.task.outlier_parameter_count = &count;
    data.task.outlier_parameters = from_mean.data();
    Statistics<T>::robust_covariance(&data.task, 0, RSG_SS_ROBUST_COV, &test::serial_threader);
    Statistics<T>::detect_outliers(&data.task, 0, RSG_SS_FIND_OUTLIERS, &test::serial_threader);
    for (int64_t k = 0; k < p * p; ++k) results.cov[k] /= unit_of(k / p) * unit_of(k % p);
    if (small < 0) first_weights = weights, first_cov = results.cov;
    EXPECT_EQ(weights, first_weights);
    for (int64_t k = 0; k < p * p; ++k) EXPECT_NEAR(results.cov[k], first_cov[k], 1e-3) << small;
  }
}

TYPED_TEST(RobustEstimates, OfVariablesThatAddUp) {
  using T = TypeParam;
  const int64_t n = 200;
  for (const int64_t p : {3, 4, 6}) {
    for (const T unit : {T(1), T(0x1p20)}) {
      const auto unit_of = [=](int64_t v) { return v == 0 ? unit : 1; };
      Data<T> data(p, n, RSG_SS_BY_OBSERVATION, contaminated<T>(p, n));
      for (int64_t i = 0; i < n; ++i) {
        T* const row = data.x.data() + i * p;
        // The last variable is computed while row[0] is still in its old unit; in the other order
        // the sum would be wrong. Apart from rounding each row then adds up to 100, the wrong ones
        // too, which makes the covariance matrix singular.
        row[p - 1] = 100 - std::accumulate(row, row + p - 1, T{0});
        row[0] *= unit;
      }
      RobustResults<T> results(data.task, p, {});
      std::vector<T> weights(n);
      data.task.outlier_weights = weights.data();
      ASSERT_EQ(Statistics<T>::robust_covariance(&data.task, 0, RSG_SS_ROBUST_COV,
                                                 &test::serial_threader),
                RSG_SS_OK);
      ASSERT_EQ(Statistics<T>::detect_outliers(&data.task, 0, RSG_SS_FIND_OUTLIERS,
                                               &test::serial_threader),
                RSG_SS_OK);
      for (int64_t i = 0; i < n; i += 10) EXPECT_EQ(weights[i], 0);
      for (int64_t i = 0; i < p; ++i) {
        T sum = 0;
        // Since the variables add up to a constant, each row of their covariance matrix adds up to
        // 0, but only after the units are divided out.
        for (int64_t j = 0; j < p; ++j) sum += results.cov[i * p + j] / unit_of(i) / unit_of(j);
        EXPECT_NEAR(sum, 0, 1e-3);
      }
      // Variable 1 has variance 2. If the wrong rows counted, their shift of 21 in a tenth of all
      // rows would add 0.1 * 0.9 * 21 * 21, about 40.
      EXPECT_LT(results.cov[p + 1], 3);
    }
  }
}

TYPED_TEST(RobustEstimates, ConstantsHaveNoOutliers) {
  using T = TypeParam;
  const int64_t p = 3, n = 3000;
  // Neither constant has an exact binary form, so a mean got by adding and dividing could miss it
  // by rounding. Below, the mean must still equal the constant and its variance must be exactly 0.
  for (const T constant : {T(.3), T(123456.7)}) {
    Data<T> data(p, n, RSG_SS_BY_OBSERVATION, contaminated<T>(p, n));
    for (int64_t i = 0; i < n; ++i) data.x[i * p + 1] = constant;
    RobustResults<T> results(data.task, p, {});
    std::vector<T> weights(n);
    data.task.outlier_weights = weights.data();
    EXPECT_EQ(
        Statistics<T>::detect_outliers(&data.task, 0, RSG_SS_FIND_OUTLIERS, &test::serial_threader),
        RSG_SS_OK);
    for (int64_t i = 0; i < n; i += 10) EXPECT_EQ(weights[i], 0);
    // Of 3000 rows 2700 are good. More than 2430, nine tenths of them, must keep weight 1; a few
    // may be rejected by chance.
    EXPECT_GT(std::count(weights.begin(), weights.end(), T{1}), 0.9 * 0.9 * n);
    EXPECT_EQ(
        Statistics<T>::robust_covariance(&data.task, 0, RSG_SS_ROBUST_COV, &test::serial_threader),
        RSG_SS_OK);
    EXPECT_EQ(results.mean[1], constant);
    EXPECT_EQ(results.cov[p + 1], 0);
    EXPECT_NEAR(results.cov[0], 2, 0.4);
  }
}

TYPED_TEST(RobustEstimates, RepairSingularCovariancesByAHundredthOfTheFirstPositiveEigenvalue) {
  using T = TypeParam;
  // growth is what the diagonal gains. The eigenvalues of 1, 2, 2, 4 are 0 and 5, and 5 / 100 =
  // .05. For three variables the least positive one is about .95961. For four they are 0 twice, 2
  // and 100, so that 2 decides. The first two matrices are positive definite and stay unchanged,
  // even with a variance of 1e-12.
  const struct {
    int64_t p;
    std::vector<T> cov;
    double growth;
  } cases[] = {
      {2, {1, 2, 2, 5}, 0},
      {2, {1, 0, 0, T(1e-12)}, 0},
      {2, {1, 2, 2, 4}, .05},
      {3, {100, 0, 2, 0, 0, 0, 2, 0, 1}, .0095961},
      // Of four variables two follow from others.
      {4, {50, 0, 50, 0, 0, 1, 0, 1, 50, 0, 50, 0, 0, 1, 0, 1}, .02},
  };
  for (const auto& test : cases) {
    const int64_t p = test.p;
    std::vector<T> inverse = test.cov;
    ASSERT_EQ(ozr::repair_and_invert(p, inverse.data()), 0);
    for (int64_t i = 0; i < p; ++i)
      for (int64_t j = 0; j < p; ++j) {
        // Adding cov times the inverse to growth times the inverse gives the repaired matrix times
        // its inverse, which must be the identity. The inverse is read from the lower triangle
        // only, hence max for the row and min for the column.
        double product = test.growth * inverse[std::max(i, j) * p + std::min(i, j)];
        for (int64_t k = 0; k < p; ++k)
          product += double{test.cov[i * p + k]} * inverse[std::max(k, j) * p + std::min(k, j)];
        EXPECT_NEAR(product, i == j, 1e-3) << p;
      }
  }
  // Far larger variances that need it take more, and leave the small one alone.
  const T large = 0x1p60;
  // The eigenvalues are 0, 1 and 2^61. A hundredth of 1 vanishes when added to 2^60, even in
  // double, so the large pair would stay singular with that alone. The last variance becomes 1.01,
  // whose inverse is checked below.
  std::vector<T> inverse = {large, large, 0, large, large, 0, 0, 0, 1};
  ASSERT_EQ(ozr::repair_and_invert(3, inverse.data()), 0);
  EXPECT_GT(inverse[0], 0);
  EXPECT_NEAR(inverse[8], 1 / 1.01, 1e-3);
}

TYPED_TEST(RobustEstimates, SameResultsOnThreadsAndInBothStorages) {
  using T = TypeParam;
  const int64_t p = 5, n = 3000;
  const double tolerance = std::is_same_v<T, double> ? 1e-10 : 1e-3;
  Data<T> data(p, n, RSG_SS_BY_OBSERVATION, contaminated<T>(p, n));
  Data<T> other(p, n, RSG_SS_BY_VARIABLE, data.other_storage());
  RobustResults<T> serial(data.task, p, {});
  std::vector<T> weights(n), other_weights(n);
  data.task.outlier_weights = weights.data(), other.task.outlier_weights = other_weights.data();
  Statistics<T>::robust_covariance(&data.task, 0, RSG_SS_ROBUST_COV, &test::serial_threader);
  Statistics<T>::detect_outliers(&data.task, 0, RSG_SS_FIND_OUTLIERS, &test::serial_threader);

  // What the others follow: variance 2, covariance 1.
  for (int64_t j = 0; j < p; ++j)
    for (int64_t i = 0; i < p; ++i)
      EXPECT_NEAR(serial.cov[i * p + j], i == j ? 2 : 1, 0.3) << i << j;
  for (int64_t i = 0; i < n; i += 10) EXPECT_EQ(weights[i], 0);
  EXPECT_GT(std::count(weights.begin(), weights.end(), T{1}), 0.9 * 0.9 * n);

  std::vector<T> last_cov;
  // Two runs on eight threads must agree bit for bit, so the timing of the threads may not show.
  // Against the serial run in the other storage the covariances have a tolerance, but the weights
  // must be equal.
  for (int repeat = 0; repeat < 2; ++repeat) {
    // The first are the defaults; a breakdown above the possible one counts for none.
    RobustResults<T> threaded(other.task, p, {1, T(.001), T(.001), 100});
    Statistics<T>::robust_covariance(&other.task, 0, RSG_SS_ROBUST_COV, &test::eight_threads);
    Statistics<T>::detect_outliers(&other.task, 0, RSG_SS_FIND_OUTLIERS, &test::eight_threads);
    EXPECT_EQ(other_weights, weights);
    for (int64_t k = 0; k < p * p; ++k) EXPECT_NEAR(threaded.cov[k], serial.cov[k], tolerance);
    if (repeat > 0) { EXPECT_EQ(threaded.cov, last_cov); }
    last_cov = threaded.cov;
  }
}

TYPED_TEST(RobustEstimates, DataWithoutSpreadOrNumbersEndWithAStatus) {
  using T = TypeParam;
  for (const T value : {T{1}, std::numeric_limits<T>::quiet_NaN()}) {
    Data<T> data(2, 20, RSG_SS_BY_VARIABLE, std::vector<T>(40, value));
    RobustResults<T> results(data.task, 2, {});
    std::vector<T> weights(20);
    data.task.outlier_weights = weights.data();
    EXPECT_LT(
        Statistics<T>::robust_covariance(&data.task, 0, RSG_SS_ROBUST_COV, &test::serial_threader),
        0);
    // From the mean, the search fails before there is a first subset.
    const int64_t count = 3;
    std::vector<T> parameters = {2, T(.05), T(.005)};
    data.task.outlier_parameter_count = &count, data.task.outlier_parameters = parameters.data();
    for (const T start : {2, 1}) {
      parameters[0] = start;
      // The sevens reveal whether weights are written: for NaN and a start from the mean all must
      // be 0 afterwards. For equal numbers no status is demanded, only that the call returns.
      weights.assign(20, 7);
      const int32_t status = Statistics<T>::detect_outliers(&data.task, 0, RSG_SS_FIND_OUTLIERS,
                                                            &test::serial_threader);
      if (value != 1) { EXPECT_LT(status, 0); }
      if (value != 1 && start == 1) { EXPECT_EQ(weights, std::vector<T>(20)); }
    }
  }
}

// Each step builds on the fields set before it, so the sequence also fixes which problem is
// reported first. For two variables 9 observations are too few and 10 pass; the buffer has room
// for 10 from the start.
TEST(OutlierDetection, ChecksItsTask) {
  Data<double> data(2, 9, RSG_SS_BY_VARIABLE, std::vector<double>(20));
  for (int i = 0; i < 20; ++i) data.x[i] = i * i % 7 + i;
  double weights[10];
  const auto status = [&](rsgSSMethod method = RSG_SS_FIND_OUTLIERS) {
    return _rsgdSSOutliersDetection(&data.task, 0, method, &test::serial_threader);
  };
  EXPECT_EQ(status(), RSG_SS_NO_OBSERVATIONS);
  data.n = 10;
  data.storage = 0x30000;
  EXPECT_EQ(status(), RSG_SS_BAD_STORAGE);
  data.storage = RSG_SS_BY_VARIABLE;
  EXPECT_EQ(status(0), RSG_SS_NO_OUTLIER_WEIGHTS);
  data.task.outlier_weights = weights;
  EXPECT_EQ(status(RSG_SS_ROBUST_COV), RSG_SS_BAD_METHOD);
  // As many observations as the first subset has: none can be left over.
  EXPECT_EQ(status(), RSG_SS_FEW_INLIERS);
}

// Works up from an empty task, each result address having a status of its own. For two variables 4
// observations are too few and 5 pass. At the end both storage addresses lead to n, and its value
// 5 is refused.
TEST(RobustCovariance, ChecksItsTask) {
  Data<double> data(2, 4, RSG_SS_BY_VARIABLE, std::vector<double>(20));
  const int64_t wrong = 3;
  double mean[2], cov[4];
  const auto status = [&](rsgSSMethod method = RSG_SS_ROBUST_COV) {
    return _rsgdSSRobustCovariance(&data.task, 0, method, &test::serial_threader);
  };
  EXPECT_EQ(status(), RSG_SS_NO_OBSERVATIONS);
  data.n = 5;
  EXPECT_EQ(status(), RSG_SS_NO_ROBUST_MEAN);
  data.task.robust_mean = mean;
  EXPECT_EQ(status(), RSG_SS_NO_ROBUST_COV);
  data.task.robust_cov = cov;
  EXPECT_EQ(status(), RSG_SS_NO_ROBUST_COV_STORAGE);
  data.task.robust_cov_storage = &wrong;
  EXPECT_EQ(status(), RSG_SS_BAD_STORAGE);
  data.task.robust_cov_storage = data.task.x_storage = &data.n;
  EXPECT_EQ(status(), RSG_SS_BAD_STORAGE);
}

TEST(TranslatedBiweight, IsTunedToBreakdownAndRejection) {
  const struct {
    int64_t p;
    double b, alpha, M, c;
  } cases[] = {{2, .25, .01, 2.523865, .510990},
               {10, .495, .001, 3.26070, 2.17881},
               {20, .49, .001, 5.98701, .74461},
               // No M reaches this breakdown.
               {2, .499, .001, 3.716922, 0}};
  for (const auto& test : cases) {
    const auto [M, c] = ozr::tune_biweight(test.p, test.b, test.alpha);
    EXPECT_NEAR(M, test.M, 1e-5);
    EXPECT_NEAR(c, test.c, 1e-5);
  }
}

}  // namespace
