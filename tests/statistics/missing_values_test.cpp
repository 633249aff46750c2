/*
 * Checks the treatment of missing numbers from the mark itself up to whole tasks. The first tests
 * call the inner functions of ozr directly, on models small enough to work out by hand. The later
 * ones fill a Data with numbers, hang the parameters and results of an Imputed on its task and run
 * missing_values, which writes its draws to the simulated values and also into the observations.
 * The number of gaps given to the Imputed has to agree with the observations, or the task is
 * refused. As a run fills the gaps, a further one needs a fresh Data.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <random>
#include <set>

#include "statistics/missing_values/incomplete_data.h"
#include "statistics/missing_values/sweep.h"
#include "support/statistics.h"
#include "support/threaders.h"

namespace {

using test::Data;
using test::Statistics;

constexpr double missing = RSG_SS_MISSING;

template <class T>
class MissingValues : public testing::Test {};
using Precisions = testing::Types<double, float>;
TYPED_TEST_SUITE(MissingValues, Precisions);

// Copies only as many bytes as T has, so for a float the low half of the word counts, which relies
// on a little-endian machine.
template <class T>
T from_word(uint64_t word) {
  T value;
  std::memcpy(&value, &word, sizeof value);
  return value;
}

TEST(MissingMark, IsAQuietNanWithItsSignSet) {
  EXPECT_TRUE(ozr::is_missing(missing));
  EXPECT_TRUE(ozr::is_missing(static_cast<float>(missing)));
  for (const uint64_t word :
       std::initializer_list<uint64_t>{0xFFF8000000000000u, 0xFFFFFFFFFFFFFFFFu})
    EXPECT_TRUE(ozr::is_missing(from_word<double>(word)));
  // The first lacks the sign and the second the quiet bit; the third is minus infinity, whose
  // fraction is zero, so it is no NaN at all.
  for (const uint64_t word : std::initializer_list<uint64_t>{
           0x7FF8000000000000u, 0xFFF0000000000001u, 0xFFF0000000000000u})
    EXPECT_FALSE(ozr::is_missing(from_word<double>(word)));
  for (const uint64_t word : std::initializer_list<uint64_t>{0xFFC00000u, 0xFFFFFFFFu})
    EXPECT_TRUE(ozr::is_missing(from_word<float>(word)));
  for (const uint64_t word : std::initializer_list<uint64_t>{0x7FC00000u, 0xFF800001u, 0xFF800000u})
    EXPECT_FALSE(ozr::is_missing(from_word<float>(word)));
}

TEST(Sweep, GivesTheRegressionAndComesBack) {
  // Means 5 and 7; variances 4 and 9, covariance 2.
  const std::vector<double> model = {-1, 5, 7, 5, 4, 2, 7, 2, 9};
  std::vector<double> swept = model;
  // Sweeping variable 1 gives the regression of variable 2 on it: slope 2 / 4 = 0.5, intercept 7 -
  // 0.5 * 5 = 4.5 and residual variance 9 - 2 * 2 / 4 = 8. The pivot becomes -1 / 4 and the corner
  // -1 - 5 * 5 / 4 = -7.25. Nothing is rounded, so exact equality can be asked for.
  ozr::sweep(3, swept.data(), 1, ozr::sweep_out);
  EXPECT_EQ(swept, (std::vector<double>{-7.25, 1.25, 4.5, 1.25, -.25, .5, 4.5, .5, 8}));
  ozr::sweep(3, swept.data(), 1, ozr::sweep_back);
  EXPECT_EQ(swept, model);
}

// The first variable is complete, with mean 3 and variance 10 / 5 = 2. The three full pairs give
// the regression of the second on it: slope 3 / 2, intercept 2 / 3 and residual variance (1 / 6) /
// 3 = 1 / 18. Hence the second has mean 2 / 3 + 1.5 * 3 = 31 / 6, covariance 1.5 * 2 = 3 and
// variance 1 / 18 + 1.5 * 1.5 * 2 = 41 / 9.
TYPED_TEST(MissingValues, TheMostLikelyModelHasAClosedForm) {
  using T = TypeParam;
  const T gap = static_cast<T>(missing);
  for (const bool by_variable : {true, false}) {
    const std::vector<T> x = by_variable ? std::vector<T>{1, 2, 3, 4, 5, 2, 4, 5, gap, gap}
                                         : std::vector<T>{1, 2, 2, 4, 3, 5, 4, gap, 5, gap};
    const ozr::Observations<T> data{x.data(), by_variable ? 5 : 1, by_variable ? 1 : 2, 2, nullptr};
    ozr::IncompleteData<T> incomplete;
    ASSERT_EQ(ozr::group_observations(data, 5, incomplete), RSG_SS_OK);
    EXPECT_EQ(incomplete.pattern_count, 2);
    std::vector<double> observed(9), model = {-1, 0, 0, 0, 1, 0, 0, 0, 1};
    ASSERT_EQ(ozr::add_observed(incomplete, observed.data()), RSG_SS_OK);
    ASSERT_EQ(ozr::maximise_likelihood(incomplete, observed.data(), 1000, 1e-13, model.data()),
              RSG_SS_OK);
    const double expected[] = {-1, 3, 31. / 6, 3, 2, 3, 31. / 6, 3, 41. / 9};
    // The fitted means are relative to the origin. Each stands in the first row and again in the
    // first column, so both places are shifted back; covariances do not depend on the origin.
    for (int v = 0; v < 2; ++v)
      for (double* const mean : {&model[v + 1], &model[3 * (v + 1)]}) *mean += incomplete.origin[v];
    for (int k = 0; k < 9; ++k) EXPECT_NEAR(model[k], expected[k], 1e-11) << k;
  }
}

/// What a call gives beside the observations.
template <class T>
struct Imputed {
  // The counts come before the vectors because members are initialised in the order of
  // declaration, and two of the vectors take their sizes from them.
  int64_t parameter_count = 5, simulated_count, estimate_count;
  std::vector<T> parameters, simulated, estimates;

  // Each iteration of each copy leaves p means and p * (p + 1) / 2 covariances, together p * (p +
  // 3) / 2 numbers: 14 for p = 4.
  Imputed(rsgSSTask& task, int64_t p, int64_t copies, int64_t iterations, int64_t gaps)
      : simulated_count(copies * gaps),
        estimate_count(copies * iterations * p * (p + 3) / 2),
        parameters{100, T(iterations), T(1e-5), T(copies), T(gaps)},
        simulated(simulated_count),
        estimates(estimate_count) {
    // The task gets pointers into this object, which must therefore outlive the calls. It also
    // means that a count or parameter changed after construction reaches the task.
    task.missing_parameter_count = &parameter_count;
    task.missing_parameters = parameters.data();
    task.simulated_count = &simulated_count, task.simulated_values = simulated.data();
    task.estimate_count = &estimate_count, task.estimates = estimates.data();
  }
  // A copy would leave the task pointing into the original.
  Imputed(const Imputed&) = delete;
};

TYPED_TEST(MissingValues, DrawsManyDifferentOnesOfTheRightSpread) {
  using T = TypeParam;
  const int64_t n = 40000;  // so many that one block does not hold them
  std::mt19937_64 random(1);
  std::normal_distribution<double> normal(10, 2);
  std::vector<T> x(n);
  for (T& value : x) value = static_cast<T>(normal(random));
  for (int64_t i = 0; i < n; i += 2) x[i] = static_cast<T>(missing);
  Data<T> data(1, n, RSG_SS_BY_VARIABLE, x);
  Imputed<T> imputed(data.task, 1, 1, 3, n / 2);
  ASSERT_EQ(Statistics<T>::missing_values(&data.task, 0, RSG_SS_IMPUTE, nullptr), RSG_SS_OK);

  const std::set<T> values(imputed.simulated.begin(), imputed.simulated.end());
  EXPECT_GT(values.size(), 0.9 * n / 2);
  double mean = 0, variance = 0;
  for (const T value : imputed.simulated) mean += value / (n / 2);
  for (const T value : imputed.simulated) variance += (value - mean) * (value - mean) / (n / 2);
  EXPECT_NEAR(mean, 10, 0.1);
  EXPECT_NEAR(variance, 4, 0.2);
  for (int64_t i = 0; i < n; ++i)
    ASSERT_EQ(data.x[i], i % 2 == 0 ? imputed.simulated[i / 2] : x[i]) << i;
  // Nothing is missing any more.
  EXPECT_EQ(Statistics<T>::missing_values(&data.task, 0, RSG_SS_IMPUTE, nullptr),
            RSG_SS_BAD_MISSING_COUNT);
}

/// Variables around a common value; two thirds of the observations miss some of them.
template <class T>
std::vector<T> with_gaps(int64_t p, int64_t n, int64_t& gaps, double mean = 100) {
  std::mt19937_64 random(3);
  std::normal_distribution<double> normal;
  std::vector<T> x(p * n);
  gaps = 0;
  for (int64_t i = 0; i < n; ++i) {
    // The common part has variance 9 and each variable adds 1 of its own, so variances are 10 and
    // covariances 9, as the tests below expect.
    const double common = mean + 3 * normal(random);
    for (int64_t v = 0; v < p; ++v) {
      // Every third observation stays complete. The squares vary which variables are missing
      // together: for i = 1 and four variables these are 0, 2 and 3.
      const bool gap = i % 3 != 0 && (i + v * v) % 5 < 2;
      x[i * p + v] = static_cast<T>(gap ? missing : common + normal(random));
      gaps += gap;
    }
  }
  return x;
}

TYPED_TEST(MissingValues, FitTheOthersInAnyUnits) {
  using T = TypeParam;
  const int64_t p = 4, n = 200;
  int64_t gaps;
  std::vector<T> x = with_gaps<T>(p, n, gaps, 0);
  for (const T unit : {T(1), T(1e-12)}) {
    for (T& value : x) value *= unit;
    Data<T> data(p, n, RSG_SS_BY_OBSERVATION, x);
    Imputed<T> imputed(data.task, p, 1, 10, gaps);
    ASSERT_EQ(Statistics<T>::missing_values(&data.task, 0, RSG_SS_IMPUTE, nullptr), RSG_SS_OK);
    double squares = 0;
    for (const T value : imputed.simulated) squares += value / unit * (value / unit);
    // With means of zero, the mean square of the draws is the variance 9 + 1 = 10 once the unit is
    // divided out. In the small unit variances are about 1e-23, so a fixed threshold for "no
    // variance" would fail here.
    EXPECT_NEAR(squares / gaps, 10, 3);
  }
}

TYPED_TEST(MissingValues, EstimatesAgreeWithTheCompleteData) {
  using T = TypeParam;
  // 70 variables need two words for what is present.
  for (const int64_t p : {4, 70}) {
    const int64_t n = 2000, copies = 2, iterations = 5, record = p * (p + 3) / 2;
    // At 1e8 the squares are near 1e16, where doubles lie 2 apart. Variances of 10 come out only
    // if the moments are taken about an origin near the data.
    const double far = std::is_same_v<T, double> ? 1e8 : 1e3;
    int64_t gaps;
    const std::vector<T> x = with_gaps<T>(p, n, gaps, far);
    Data<T> data(p, n, RSG_SS_BY_OBSERVATION, x);
    Imputed<T> imputed(data.task, p, copies, iterations, gaps);
    ASSERT_EQ(Statistics<T>::missing_values(&data.task, 0, RSG_SS_IMPUTE, nullptr), RSG_SS_OK);
    for (int64_t k = 0; k < copies * iterations; ++k) {
      // A record holds the p means and then the upper triangle of the covariance row by row, so
      // cov[1] joins variables 0 and 1, and cov[p] is the variance of variable 1.
      const T* const mean = &imputed.estimates[k * record];
      const T* const cov = mean + p;
      EXPECT_NEAR(mean[1], far, 0.5);
      EXPECT_NEAR(cov[0], 10, 1.5);
      EXPECT_NEAR(cov[1], 9, 1.5);
      EXPECT_NEAR(cov[p], 10, 1.5);
    }
    // The last copy stands in the observations, in their order.
    int64_t k = (copies - 1) * gaps;
    // The copies lie one behind the other, so k starts at gaps, behind the first copy, and moves
    // on by one for each gap.
    for (int64_t i = 0; i < p * n; ++i)
      ASSERT_EQ(data.x[i], ozr::is_missing(x[i]) ? imputed.simulated[k++] : x[i]);
    EXPECT_EQ(k, copies * gaps);

    Data<T> again(p, n, RSG_SS_BY_OBSERVATION, x);
    Imputed<T> same(again.task, p, copies, iterations, gaps);
    Statistics<T>::missing_values(&again.task, 0, RSG_SS_IMPUTE, nullptr);
    EXPECT_EQ(same.simulated, imputed.simulated);
    EXPECT_EQ(same.estimates, imputed.estimates);
  }
}

TYPED_TEST(MissingValues, APriorOfMuchWeightPrevails) {
  using T = TypeParam;
  int64_t gaps;
  const std::vector<T> x = with_gaps<T>(2, 30, gaps);
  // Mean (7, 8) with the weight of 10^8 observations, and the variance 10^9 / freedom. Above a
  // million degrees of freedom another generator draws.
  for (const T freedom : {T(1e5), T(1e7)}) {
    // A prior for two variables has 2 means, a weight, the degrees of freedom and 3 covariances, 7
    // numbers in all.
    for (const int64_t count : {6, 7}) {
      const bool counts = count == 7;  // one less is no prior
      const double variance = counts ? 1e9 / freedom : 10;
      const std::vector<T> prior = {7, 8, 1e8, freedom, 1e9, 0, 1e9};
      Data<T> data(2, 30, RSG_SS_BY_OBSERVATION, x);
      Imputed<T> imputed(data.task, 2, 1, 1, gaps);
      data.task.prior = prior.data(), data.task.prior_count = &count;
      ASSERT_EQ(Statistics<T>::missing_values(&data.task, 0, RSG_SS_IMPUTE, nullptr), RSG_SS_OK);
      // Under the prior a drawn mean spreads by sqrt(variance / 1e8), which is 0.01 for the
      // variance 10000 and less for 100. Without it, 30 observations with gaps need the wide
      // bounds.
      EXPECT_NEAR(imputed.estimates[0], counts ? 7 : 100, counts ? 0.05 : 5);
      EXPECT_NEAR(imputed.estimates[1], counts ? 8 : 100, counts ? 0.05 : 5);
      EXPECT_NEAR(imputed.estimates[2] / variance, 1, counts ? 0.02 : 0.8);
    }
  }
}

TYPED_TEST(MissingValues, ChecksItsTask) {
  using T = TypeParam;
  constexpr bool doubles = std::is_same_v<T, double>;
  int64_t gaps;
  const std::vector<T> x = with_gaps<T>(3, 30, gaps);
  const struct {
    int32_t status;
    void (*spoil)(Data<T>&, Imputed<T>&);
  } cases[] = {
      {RSG_SS_OK, [](Data<T>&, Imputed<T>&) {}},
      {RSG_SS_OK, [](Data<T>& data, Imputed<T>&) { data.task.estimates = nullptr; }},
      {RSG_SS_NO_VARIABLES, [](Data<T>& data, Imputed<T>&) { data.p = 0; }},
      {RSG_SS_BAD_STORAGE, [](Data<T>& data, Imputed<T>&) { data.storage = 0x30000; }},
      {RSG_SS_NO_X, [](Data<T>& data, Imputed<T>&) { data.task.x = nullptr; }},
      {RSG_SS_NO_MISSING_PARAMETERS,
       [](Data<T>& data, Imputed<T>&) { data.task.missing_parameters = nullptr; }},
      {RSG_SS_BAD_MISSING_PARAMETER_COUNT,
       [](Data<T>&, Imputed<T>& imputed) { imputed.parameter_count = 4; }},
      {RSG_SS_NO_SIMULATED_COUNT,
       [](Data<T>& data, Imputed<T>&) { data.task.simulated_count = nullptr; }},
      {RSG_SS_NO_SIMULATED_VALUES,
       [](Data<T>& data, Imputed<T>&) { data.task.simulated_values = nullptr; }},
      {RSG_SS_NOTHING_TO_ESTIMATE,
       [](Data<T>& data, Imputed<T>&) {
         data.task.simulated_values = nullptr, data.task.simulated_count = nullptr;
         data.task.estimates = nullptr;
       }},
      // Only the estimates are wanted.
      {doubles ? RSG_SS_OK : RSG_SS_BAD_SIMULATED_COUNT,
       [](Data<T>& data, Imputed<T>&) {
         // The precisions differ here: the double routine accepts a task without simulated values,
         // while the float one reports their count.
         data.task.simulated_values = nullptr, data.task.simulated_count = nullptr;
       }},
      {RSG_SS_BAD_MISSING_COUNT, [](Data<T>&, Imputed<T>& imputed) { imputed.parameters[4] = 1; }},
      {RSG_SS_BAD_MISSING_COUNT, [](Data<T>& data, Imputed<T>&) { data.n = 0; }},
      {RSG_SS_BAD_MISSING_PARAMETERS,
       [](Data<T>&, Imputed<T>& imputed) { imputed.parameters[3] = 0; }},
      {RSG_SS_BAD_MISSING_PARAMETERS,
       [](Data<T>& data, Imputed<T>& imputed) {
         // The count of 0 agrees with the observations, and yet a task without any gap is refused.
         std::fill(data.x.begin(), data.x.end(), T{1}), imputed.parameters[4] = 0;
       }},
      {RSG_SS_BAD_SIMULATED_COUNT,
       [](Data<T>&, Imputed<T>& imputed) { ++imputed.simulated_count; }},
      {RSG_SS_BAD_ESTIMATE_COUNT, [](Data<T>&, Imputed<T>& imputed) { --imputed.estimate_count; }},
      // A variable without spread has no distribution.
      {RSG_SS_POSTERIOR_NOT_POSITIVE,
       [](Data<T>& data, Imputed<T>& imputed) {
         // Setting variable 0 to zero also closes its gaps. Both counts are therefore adjusted,
         // the simulated one to 2 * left for two copies, so that the lack of spread is the only
         // thing wrong.
         for (int i = 0; i < 30; ++i) data.x[3 * i] = 0;
         const int64_t left = std::count_if(data.x.begin(), data.x.end(), ozr::is_missing<T>);
         imputed.parameters[4] = static_cast<T>(left), imputed.simulated_count = 2 * left;
       }},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(&test - cases);
    Data<T> data(3, 30, RSG_SS_BY_OBSERVATION, x);
    Imputed<T> imputed(data.task, 3, 2, 2, gaps);
    test.spoil(data, imputed);
    EXPECT_EQ(Statistics<T>::missing_values(&data.task, 0, RSG_SS_IMPUTE, nullptr), test.status);
  }
  Data<T> data(3, 30, RSG_SS_BY_OBSERVATION, x);
  Imputed<T> imputed(data.task, 3, 2, 2, gaps);
  EXPECT_EQ(Statistics<T>::missing_values(&data.task, 0, RSG_SS_FAST, nullptr), RSG_SS_BAD_METHOD);
}

}  // namespace
