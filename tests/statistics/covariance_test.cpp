// Estimates that are made of covariance matrices: of groups, partial ones, repaired correlations,
// and distances.
#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "support/statistics.h"
#include "support/threaders.h"

namespace {

using test::Data;
using test::normal_numbers;
using test::Statistics;

// Typed fixture: each TYPED_TEST below runs once with T as double and once as float, and reads its
// precision through TypeParam.
template <class T>
class CovarianceEstimates : public testing::Test {
 public:
  // The bound scales with the precision: about 2.2e-12 for double and 1.2e-3 for float.
  static constexpr double tolerance = 1e4 * std::numeric_limits<T>::epsilon();
};
using Precisions = testing::Types<double, float>;
TYPED_TEST_SUITE(CovarianceEstimates, Precisions);

// The tests that loop over this twice, for input and for output, cover nine pairs of storages.
constexpr int64_t storages[] = {RSG_SS_FULL, RSG_SS_PACKED_BY_COLUMNS, RSG_SS_PACKED_BY_ROWS};

/// A symmetric matrix, given in full, in any storage.
template <class T>
std::vector<T> stored(const std::vector<T>& full, int64_t p, int64_t storage) {
  // The packed forms hold p * (p + 1) / 2 numbers. For p = 3, packing by columns gives (0,0),
  // (1,0), (1,1), (2,0), (2,1), (2,2), and packing by rows gives (0,0), (0,1), (0,2), (1,1),
  // (1,2), (2,2). Reading (i, j) with j <= i in place of the column's own (j, i) is right only
  // because the matrix is symmetric.
  if (storage == RSG_SS_FULL) return full;
  std::vector<T> packed;
  for (int64_t i = 0; i < p; ++i)
    for (int64_t j = storage == RSG_SS_PACKED_BY_COLUMNS ? 0 : i;
         j < (storage == RSG_SS_PACKED_BY_COLUMNS ? i + 1 : p); ++j)
      packed.push_back(full[i * p + j]);
  return packed;
}

// The error allowed is tolerance * (1 + |expected|): absolute near zero, relative for large
// values.
template <class T>
void expect_near(const std::vector<T>& got, const std::vector<T>& expected, double tolerance) {
  // A wrong size ends this helper before the loop can index past the shorter vector, but the
  // calling test goes on.
  ASSERT_EQ(got.size(), expected.size());
  for (size_t i = 0; i < got.size(); ++i) {
    // NaN equals nothing, itself included, so an expected NaN needs its own check and is met by a
    // NaN alone.
    if (std::isnan(expected[i]))
      EXPECT_TRUE(std::isnan(got[i])) << i;
    else
      EXPECT_NEAR(got[i], expected[i], tolerance * (1 + std::fabs(expected[i]))) << i;
  }
}

// ---- Groups ----

template <class T>
struct GroupResults {
  // Buffers start at 77, so an entry that the call did not write can be told from a computed one.
  // The sizes are those of full matrices, whatever storage is asked for.
  std::vector<T> pooled_mean, pooled_cov, means, covs;
  int64_t storage;

  // Points the task at this object's buffers. Building a second object on the same task redirects
  // the output to it, while the first keeps the numbers it already received. The object must
  // outlive the calls made with the task, and its vectors must not be resized.
  GroupResults(rsgSSTask& task, int64_t p, int64_t requested, int64_t matrix_storage = RSG_SS_FULL)
      : pooled_mean(p, 77),
        pooled_cov(p * p, 77),
        means(p * requested, 77),
        covs(p * p * requested, 77),
        storage(matrix_storage) {
    task.pooled_mean = pooled_mean.data(), task.pooled_cov = pooled_cov.data();
    task.group_means = means.data(), task.group_covs = covs.data();
    // Both storages are passed by address, so they share the one member.
    task.pooled_cov_storage = task.group_cov_storage = &storage;
  }
  // A copy would have buffers of its own while the task went on writing to those of the original.
  GroupResults(const GroupResults&) = delete;
};
constexpr rsgSSEstimateMask all_groups = RSG_SS_POOLED_COV | RSG_SS_GROUP_COVS;

// Observations are (1,5), (3,1) for group 0 and (10,0), (13,3), (16,9) for group 1. Only group 1
// is requested, so there is room for one mean and one covariance, yet the pooled results cover
// both groups. Group 1 has the mean (13, 4) and deviations -3, 0, 3 and -4, -1, 5, hence 18/2,
// 27/2 and 42/2.
TYPED_TEST(CovarianceEstimates, GroupsAndWhatIsPooledOverThem) {
  using T = TypeParam;
  // Two variables, by observation.
  Data<T> data(2, 5, RSG_SS_BY_OBSERVATION, {1, 5, 3, 1, 10, 0, 13, 3, 16, 9});
  const std::vector<int64_t> group = {0, 0, 1, 1, 1}, requested = {0, 1};
  data.task.group_indices = group.data(), data.task.requested_groups = requested.data();
  GroupResults<T> results(data.task, 2, 1);
  ASSERT_EQ(Statistics<T>::group_covariance(&data.task, all_groups, RSG_SS_ONE_PASS,
                                            &test::serial_threader),
            RSG_SS_OK);
  expect_near(results.means, {13, 4}, this->tolerance);
  expect_near(results.covs, {9, 13.5, 13.5, 21}, this->tolerance);
  expect_near(results.pooled_mean, {T(8.6), T(3.6)}, this->tolerance);
  // Products of the groups: (2, -4, 8) and (18, 27, 42), over 1 + 2.
  expect_near(results.pooled_cov, {T(20) / 3, T(23) / 3, T(23) / 3, T(50) / 3}, this->tolerance);

  // A group without observations has no mean, and spoils the pooled covariance only.
  const std::vector<int64_t> gap = {0, 0, 2, 2, 2}, all = {1, 1, 1};
  // Group 1 has no observations here but is requested, so its slot between those of groups 0 and 2
  // must be filled with NaN. The pooled mean is still 43/5 and 18/5, as it depends on the
  // observations alone.
  data.task.group_indices = gap.data(), data.task.requested_groups = all.data();
  GroupResults<T> of_three(data.task, 2, 3);
  Statistics<T>::group_covariance(&data.task, all_groups, RSG_SS_ONE_PASS, nullptr);
  const T nan = std::numeric_limits<T>::quiet_NaN();
  expect_near(of_three.means, {2, 3, nan, nan, 13, 4}, this->tolerance);
  expect_near(of_three.pooled_mean, results.pooled_mean, this->tolerance);
  expect_near(of_three.pooled_cov, {nan, nan, nan, nan}, this->tolerance);

  // Without observations the call still succeeds. The same buffers are used again: the first two
  // slots turn to NaN, while the third keeps 13, 4 from the call before.
  data.n = 0;
  EXPECT_EQ(Statistics<T>::group_covariance(&data.task, all_groups, RSG_SS_ONE_PASS,
                                            &test::serial_threader),
            RSG_SS_OK);
  expect_near(of_three.means, {nan, nan, nan, nan, 13, 4}, this->tolerance);
  expect_near(of_three.pooled_mean, {nan, nan}, this->tolerance);
}

// The first case has a group number of 1100000 with just two groups in use: 1, 3 give mean 2 and
// variance 2, and 5, 9 give 7 and 8. In the second, the value 1e9 weighs 1e-20. It hardly moves
// the mean from .5, but adds about 1e-20 * 1e18 = .01 to the sum of squares, which is 1 without
// it. The divisor is W - W2 / W = 4 - 4/4 = 3.
TYPED_TEST(CovarianceEstimates, GroupsOfAnyNumberAndWithOutliersOfLittleWeight) {
  using T = TypeParam;
  const struct {
    std::vector<T> x, weights;
    std::vector<int64_t> group;
    std::vector<T> means, covs;
  } cases[] = {{{1, 3, 5, 9}, {}, {0, 0, 1100000, 1100000}, {2, 7}, {2, 8}},
               {{T(1e9), 0, 1, 0, 1},
                {T(1e-20), 1, 1, 1, 1},
                {0, 0, 0, 0, 0},
                {T(.5)},
                {T(1.01 - 1e-11) / 3}}};
  for (const auto& test : cases) {
    // The last observation must carry the highest group number, since the list of requests is
    // sized from it.
    const auto n = static_cast<int64_t>(test.x.size()), last = test.group.back();
    Data<T> data(1, n, RSG_SS_BY_VARIABLE, test.x, test.weights);
    std::vector<int64_t> requested(last + 1);
    // With a single group, front and back are the same entry, so one group is requested. Otherwise
    // the numbers between them stay 0 and take no room in the results.
    requested.front() = requested.back() = 1;
    data.task.group_indices = test.group.data(), data.task.requested_groups = requested.data();
    // There is one variable, so the number of expected means is also the number of requested
    // groups.
    GroupResults<T> results(data.task, 1, test.means.size());
    ASSERT_EQ(Statistics<T>::group_covariance(&data.task, RSG_SS_GROUP_COVS, RSG_SS_ONE_PASS,
                                              &test::serial_threader),
              RSG_SS_OK);
    expect_near(results.means, test.means, this->tolerance);
    expect_near(results.covs, test.covs, this->tolerance);
  }
}

// Leaves out variable 1 of four. The three others give six packed covariances, which must stand at
// the front without holes, while the means stay at the index of their variable.
TYPED_TEST(CovarianceEstimates, PackedGroupCovariancesCloseTheGapsOfVariables) {
  using T = TypeParam;
  Data<T> data(4, 30, RSG_SS_BY_VARIABLE, normal_numbers<T>(120));
  const std::vector<int64_t> group(30, 0), requested = {1};
  data.task.group_indices = group.data(), data.task.requested_groups = requested.data();
  GroupResults<T> full(data.task, 4, 1);
  Statistics<T>::group_covariance(&data.task, all_groups, RSG_SS_ONE_PASS, &test::serial_threader);
  // Reads the full matrix computed with all four variables. It stays valid in the loop, where new
  // results take over the task's pointers.
  const auto v = [&](int i, int j) { return full.covs[i * 4 + j]; };

  const std::vector<int64_t> include = {1, 0, 1, 1};
  data.task.include = include.data();
  for (const int64_t storage : {RSG_SS_PACKED_BY_COLUMNS, RSG_SS_PACKED_BY_ROWS}) {
    GroupResults<T> results(data.task, 4, 1, storage);
    Statistics<T>::group_covariance(&data.task, all_groups, RSG_SS_ONE_PASS,
                                    &test::serial_threader);
    std::vector<T> expected =
        storage == RSG_SS_PACKED_BY_COLUMNS
            ? std::vector<T>{v(0, 0), v(0, 2), v(2, 2), v(0, 3), v(2, 3), v(3, 3)}
            : std::vector<T>{v(0, 0), v(0, 2), v(0, 3), v(2, 2), v(2, 3), v(3, 3)};
    // The remaining 10 of the 16 entries must be untouched. Comparison is exact: leaving out a
    // variable may not change even the last bit of the others' covariances. With one group, the
    // pooled covariance equals that of the group.
    expected.resize(16, 77);
    EXPECT_EQ(results.covs, expected);
    EXPECT_EQ(results.pooled_cov, expected);
    EXPECT_EQ(results.means, (std::vector<T>{full.means[0], 77, full.means[2], full.means[3]}));
  }
}

// Serial work on one storage and eight threads on the other must agree bit for bit, so results may
// not depend on how the work is split or in which order parts are added.
TYPED_TEST(CovarianceEstimates, GroupsOnThreadsAndInBothStorages) {
  using T = TypeParam;
  const int64_t p = 12, n = 3000, groups = 20;
  Data<T> by_variable(p, n, RSG_SS_BY_VARIABLE, normal_numbers<T>(p * n));
  Data<T> by_observation(p, n, RSG_SS_BY_OBSERVATION, by_variable.other_storage());
  std::vector<int64_t> group(n), requested(groups, 1);
  // As 7 and 20 have no common factor, 20 neighbours within a hundred fall into 20 different
  // groups. The term i / 100 shifts the pattern from one hundred to the next. Each group gets 150
  // observations.
  for (int64_t i = 0; i < n; ++i) group[i] = (7 * i + i / 100) % groups;
  for (Data<T>* data : {&by_variable, &by_observation})
    data->task.group_indices = group.data(), data->task.requested_groups = requested.data();

  GroupResults<T> serial(by_variable.task, p, groups), threaded(by_observation.task, p, groups);
  Statistics<T>::group_covariance(&by_variable.task, all_groups, RSG_SS_ONE_PASS,
                                  &test::serial_threader);
  Statistics<T>::group_covariance(&by_observation.task, all_groups, RSG_SS_ONE_PASS,
                                  &test::eight_threads);
  EXPECT_EQ(threaded.means, serial.means);
  EXPECT_EQ(threaded.covs, serial.covs);
  EXPECT_EQ(threaded.pooled_mean, serial.pooled_mean);
  EXPECT_EQ(threaded.pooled_cov, serial.pooled_cov);
}

// The two sizes lie on either side of the limit. With 200000 observations the sums include the
// first two, so the weight -1 counts. With 200001 they start at index 2, the first weight above 0.
// The value 1e20 has weight 0 and must leave no trace in either case.
TYPED_TEST(CovarianceEstimates, GroupsFarFromZeroKeepTheirDigits) {
  using T = TypeParam;
  // Of more than 200000 observations a group begins at its first weight above 0.
  for (const int64_t n : {200000, 200001}) {
    std::vector<T> x = normal_numbers<T>(n, std::is_same_v<T, double> ? 1e8 : 1000), weights(n, 1);
    x[0] = 1e20, weights[0] = 0, weights[1] = -1;
    const std::vector<int64_t> group(n, 0);
    // Reference in long double and two passes, the mean first, so that the squares are taken of
    // small deviations and not of large values.
    long double W = 0, W2 = 0, mean = 0, square = 0;
    for (int64_t i = n == 200000 ? 0 : 2; i < n; ++i)
      W += weights[i], W2 += weights[i] * weights[i], mean += weights[i] * x[i];
    mean /= W;
    for (int64_t i = n == 200000 ? 0 : 2; i < n; ++i)
      square += weights[i] * (x[i] - mean) * (x[i] - mean);

    Data<T> data(1, n, RSG_SS_BY_VARIABLE, x, weights);
    data.task.group_indices = group.data();
    // No group is requested, so the group buffers are empty and only the pooled estimate may be
    // asked for.
    GroupResults<T> results(data.task, 1, 0);
    ASSERT_EQ(Statistics<T>::group_covariance(&data.task, RSG_SS_POOLED_COV, RSG_SS_ONE_PASS,
                                              &test::serial_threader),
              RSG_SS_OK);
    EXPECT_NEAR(results.pooled_mean[0], mean, this->tolerance * 1e-2 * mean);
    // For n weights of 1, the divisor W - W2 / W is n - 1. The bound is absolute, about 1e-12 for
    // double and 1.2e-7 for float, however far the mean is from zero.
    EXPECT_NEAR(results.pooled_cov[0], square / (W - W2 / W), 1e-12 + this->tolerance * 1e-4);
  }
}

TEST(GroupCovariance, RefusesWhatMakesNoSense) {
  Data<double> data(1, 3, RSG_SS_BY_VARIABLE, {1, 2, 3});
  const std::vector<int64_t> good = {0, 1, 1}, negative = {0, -1, 1}, wild = {0, 1, 1LL << 40},
                             requested = {1, 1}, bad_request = {1, 2};
  GroupResults<double> results(data.task, 1, 2);
  // Sets both pointers anew at each call, so the checks do not depend on one another until x is
  // removed near the end.
  const auto status = [&](const std::vector<int64_t>* group, const std::vector<int64_t>* request,
                          rsgSSEstimateMask estimates = all_groups,
                          rsgSSMethod method = RSG_SS_ONE_PASS) {
    data.task.group_indices = group == nullptr ? nullptr : group->data();
    data.task.requested_groups = request == nullptr ? nullptr : request->data();
    return _rsgdSSPooledCovariance(&data.task, estimates, method, &test::serial_threader);
  };
  EXPECT_EQ(status(&good, &requested), RSG_SS_OK);
  EXPECT_EQ(status(nullptr, &requested), RSG_SS_NO_GROUPS);
  EXPECT_EQ(status(&good, nullptr), RSG_SS_NO_GROUPS);
  // The list of requests may be missing as long as no group covariances are asked for.
  EXPECT_EQ(status(&good, nullptr, RSG_SS_POOLED_COV), RSG_SS_OK);
  EXPECT_EQ(status(&negative, &requested), RSG_SS_BAD_GROUP);
  EXPECT_EQ(status(&wild, nullptr, RSG_SS_POOLED_COV), RSG_SS_BAD_GROUP);
  // A request must be 0 or 1. The value 2 is refused even when just the pooled covariance is
  // wanted.
  EXPECT_EQ(status(&good, &bad_request, RSG_SS_POOLED_COV), RSG_SS_BAD_GROUP);
  EXPECT_EQ(status(&good, &requested, all_groups, RSG_SS_FAST), RSG_SS_BAD_METHOD);
  data.task.x = nullptr;
  EXPECT_EQ(status(&good, &requested), RSG_SS_NO_X);
  // The missing task must be reported first, although the estimates and the method are 0 as well.
  EXPECT_EQ(_rsgdSSPooledCovariance(nullptr, 0, 0, &test::serial_threader), RSG_SS_NO_TASK);
}

// ---- Partial covariance ----

TYPED_TEST(CovarianceEstimates, PartialCovarianceFromEveryStorage) {
  using T = TypeParam;
  const int64_t p = 4;
  // The third variable takes no part. Correlations stand with the variances on their diagonal.
  const std::vector<T> cov = {4, 2, 9, 1, 2, 9, 9, 3, 9, 9, 9, 9, 1, 3, 9, 16},
                       cor = {4, T(1) / 3, T(1.5),  T(0.125), T(1) / 3, 9,       1, T(0.25), T(1.5),
                              1, 9,        T(0.75), T(0.125), T(0.25),  T(0.75), 16};
  // 1 marks a variable whose partial covariance is wanted, -1 one that is conditioned on, and 0
  // one that is left out.
  const std::vector<int64_t> index = {1, 1, 0, -1};
  // Conditioning on the last variable, of variance 16, subtracts products of its covariances 1 and
  // 3: 4 - 1/16, 2 - 3/16 and 9 - 9/16.
  const std::vector<T> K = {T(3.9375), T(1.8125), T(1.8125), T(8.4375)};
  std::vector<T> R = K;
  // 1.8125 / sqrt(3.9375 * 8.4375). The diagonal keeps the partial variances, as in the
  // correlation matrices given.
  R[1] = R[2] = T(0.314456690172);
  for (const int64_t from : storages) {
    for (const int64_t to : storages) {
      for (const bool correlations : {false, true}) {
        const std::vector<T> given = stored(correlations ? cor : cov, p, from);
        std::vector<T> partial_cov(to == RSG_SS_FULL ? 4 : 3), partial_cor = partial_cov;
        // Either the covariances or the correlations are set and the other pointer stays null, so
        // both kinds of input must lead to the same results.
        rsgSSTask task{.wide_integers = 1, .variables = &p};
        (correlations ? task.cor : task.cov) = const_cast<T*>(given.data());
        task.cov_storage = task.cor_storage = &from, task.partial_indices = index.data();
        task.partial_cov = partial_cov.data(), task.partial_cor = partial_cor.data();
        task.partial_cov_storage = task.partial_cor_storage = &to;
        ASSERT_EQ(Statistics<T>::partial_covariance(&task, RSG_SS_PARTIAL_COV | RSG_SS_PARTIAL_COR,
                                                    RSG_SS_FAST, nullptr),
                  RSG_SS_OK);
        expect_near(partial_cov, stored(K, 2, to), this->tolerance);
        expect_near(partial_cor, stored(R, 2, to), this->tolerance);
      }
    }
  }
}

// With a = s^2, the variance of the first variable given the three others is 1 + a - 3 / (3 + a) =
// a + a / (3 + a), close to 4a / 3. It is the small difference of two numbers near 1, where
// rounding could swamp it.
TEST(PartialCovariance, OfNearlyEqualVariablesIsNotNegative) {
  // All have the variance 1 in common, and s^2 of their own.
  const int64_t p = 4, full = RSG_SS_FULL, index[] = {1, -1, -1, -1};
  for (const double square : {1e-10, 1e-13, 1e-14}) {
    std::vector<double> cov(p * p, 1);
    for (int64_t v = 0; v < p; ++v) cov[v * (p + 1)] += square;
    double result = 77;
    rsgSSTask task{.wide_integers = 1, .variables = &p};
    task.cov = cov.data(), task.partial_cov = &result, task.partial_indices = index;
    task.cov_storage = task.partial_cov_storage = &full;
    ASSERT_EQ(_rsgdSSPartialCovariance(&task, RSG_SS_PARTIAL_COV, RSG_SS_FAST, nullptr), RSG_SS_OK);
    // For the smallest square the expected value is 1.33e-14, so a bound of 1e-15 still rules out
    // zero and negative results.
    EXPECT_NEAR(result, square * 4 / 3, 1e-15);
  }
}

// The task is completed step by step, and each status names the next thing that is missing or
// wrong. The order of the statements therefore matters: it pins the order in which the function
// checks its input.
TEST(PartialCovariance, RefusesWhatMakesNoSense) {
  const int32_t p = 3, full = RSG_SS_FULL;
  const int32_t index[] = {1, -1, -1}, no_target[] = {0, -1, -1}, no_condition[] = {1, 1, 0};
  // The variables conditioned on, the last two, have the covariance block 1, 1, 1, 1, which is
  // singular and cannot be factored.
  const double singular[] = {1, 0, 0, 0, 1, 1, 0, 1, 1};
  double result[9];
  // Here wide_integers stays 0, so the integers that the task points to are 32 bits wide, unlike
  // in the tests that set it to 1 and pass int64_t.
  rsgSSTask task{.variables = &p};
  const auto status = [&](rsgSSEstimateMask estimates = RSG_SS_PARTIAL_COV) {
    return _rsgdSSPartialCovariance(&task, estimates, RSG_SS_FAST, nullptr);
  };
  EXPECT_EQ(status(), RSG_SS_NO_COV);
  task.cov = const_cast<double*>(singular);
  EXPECT_EQ(status(), RSG_SS_NO_COV_STORAGE);
  task.cov_storage = &full;
  EXPECT_EQ(status(), RSG_SS_NO_PARTIAL_INDICES);
  task.partial_indices = no_target;
  EXPECT_EQ(status(), RSG_SS_NO_PARTIAL_COV);
  EXPECT_EQ(status(RSG_SS_PARTIAL_COR), RSG_SS_NO_PARTIAL_COR);
  task.partial_cov = result, task.partial_cov_storage = &full;
  // The partition needs at least one variable that is wanted and one that is conditioned on. The
  // two index lists tried here lack one or the other.
  EXPECT_EQ(status(), RSG_SS_BAD_PARTITION);
  task.partial_indices = no_condition;
  EXPECT_EQ(status(), RSG_SS_BAD_PARTITION);
  task.partial_indices = index;
  EXPECT_EQ(status(), RSG_SS_PARTIAL_FACTOR_FAILED);
}

// ---- Correlations ----

TYPED_TEST(CovarianceEstimates, RepairsACorrelationMatrixInEveryStorage) {
  using T = TypeParam;
  const bool wide = std::is_same_v<T, double>;
  const int64_t p = 3;
  // The expected values differ between the precisions from the seventh decimal on, so each has its
  // own.
  const T outer = wide ? T(.784633719616) : T(.784633110),
          inner = wide ? T(.231300147916) : T(.231300318);
  // The determinant of the wrong matrix is 1 + 2 * .9 * .9 * .2 - .81 - .81 - .04 = -.336, so it
  // has a negative eigenvalue and cannot be a correlation matrix.
  const std::vector<T> wrong = {1, T(.9), T(.2), T(.9), 1, T(.9), T(.2), T(.9), 1},
                       right = {1, outer, inner, outer, 1, outer, inner, outer, 1};
  for (const int64_t from : storages) {
    for (const int64_t to : storages) {
      const std::vector<T> given = stored(wrong, p, from);
      std::vector<T> result(to == RSG_SS_FULL ? 9 : 6);
      rsgSSTask task{.wide_integers = 1, .variables = &p};
      task.cor = const_cast<T*>(given.data()), task.cor_storage = &from;
      task.parametrized_cor = result.data(), task.parametrized_cor_storage = &to;
      ASSERT_EQ(Statistics<T>::repair_correlation(&task, 0, RSG_SS_PARAMETRIZE_COR, nullptr),
                RSG_SS_OK);
      expect_near(result, stored(right, p, to), wide ? 1e-11 : 5e-7);
      // The first and last entries lie on the diagonal in all three storages, and must be exactly
      // 1, not merely close.
      EXPECT_EQ(result.front(), 1);
      EXPECT_EQ(result.back(), 1);
    }
  }
}

TEST(CorrelationRepair, LeavesGoodMatricesAlone) {
  const int64_t p = 2, full = RSG_SS_FULL, by_columns = RSG_SS_PACKED_BY_COLUMNS,
                by_rows = RSG_SS_PACKED_BY_ROWS;
  // Of a full matrix what stands below the diagonal counts.
  double given[] = {5, 77, .5, 6};
  double result[4];
  rsgSSTask task{.wide_integers = 1, .variables = &p};
  task.cor = given, task.cor_storage = &full;
  task.parametrized_cor = result, task.parametrized_cor_storage = &full;
  const auto status = [&] {
    return _rsgdSSCorParametrization(&task, 0, RSG_SS_PARAMETRIZE_COR, nullptr);
  };
  EXPECT_EQ(status(), RSG_SS_OK);
  EXPECT_EQ(std::vector(result, result + 4), (std::vector<double>{1, .5, .5, 1}));
  // Output over the input in the same storage: a good matrix is left as it stands, even its
  // diagonal and the 77.
  task.parametrized_cor = given;
  EXPECT_EQ(status(), RSG_SS_OK);
  EXPECT_EQ(std::vector(given, given + 4), (std::vector<double>{5, 77, .5, 6}));
  // Full to packed in the same memory is allowed, and the first three entries are overwritten with
  // the packed result.
  task.parametrized_cor_storage = &by_rows;
  EXPECT_EQ(status(), RSG_SS_OK);
  EXPECT_EQ(std::vector(given, given + 3), (std::vector<double>{1, .5, 1}));
  // Input and output still share memory here, and going from packed to full in place is refused.
  task.cor_storage = &by_columns, task.parametrized_cor_storage = &full;
  EXPECT_EQ(status(), RSG_SS_BAD_STORAGE);

  double nothing[3] = {};
  task.cor = nothing, task.cor_storage = &by_rows, task.parametrized_cor = result;
  EXPECT_EQ(status(), RSG_SS_NO_EIGENVALUES);
  EXPECT_EQ(_rsgdSSCorParametrization(&task, 0, RSG_SS_FAST, nullptr), RSG_SS_BAD_METHOD);
}

// ---- Distances ----

TYPED_TEST(CovarianceEstimates, DistancesOfARangeInEveryWay) {
  using T = TypeParam;
  // The sizes run from a single variable, which has no off-diagonal entries, to more than a
  // thousand.
  for (const int64_t p : {1, 3, 10, 1025}) {
    const int64_t n = 40, first = 5, end = 38;
    const std::vector<T> x = normal_numbers<T>(p * n), mean = normal_numbers<T>(p, 3);
    // Only the entries (j, i) with i <= j count.
    std::vector<T> inverse(p * p, std::numeric_limits<T>::quiet_NaN());
    // Off-diagonal entries shrink with p. The entries above the diagonal stay NaN, so reading one
    // of them would turn a distance into NaN.
    for (int64_t j = 0; j < p; ++j)
      for (int64_t i = 0; i <= j; ++i) inverse[j * p + i] = i == j ? 2 : T(.5) / p;
    for (const int64_t storage : {RSG_SS_BY_VARIABLE, RSG_SS_BY_OBSERVATION}) {
      Data<T> data(p, n, storage, x);
      std::vector<T> expected;
      // With c off the diagonal and 2 on it, the quadratic form is 2 * squares + c * (sum^2 -
      // squares), which needs no double loop over the variables. The distance is its root.
      for (int64_t k = first; k < end; ++k) {
        long double sum = 0, squares = 0;
        for (int64_t v = 0; v < p; ++v) {
          const long double y = data.at(v, k) - mean[v];
          sum += y, squares += y * y;
        }
        // Computed in T before it is widened, so it carries the same rounding as the entries of
        // the matrix.
        const long double off_diagonal = T(.5) / p;
        expected.push_back(std::sqrt((2 - off_diagonal) * squares + off_diagonal * sum * sum));
      }
      // Three sizes of work space: none, 2 * p numbers for each of the 33 observations, and as
      // much for seven of them, which does not divide 33 evenly. The distances must come out the
      // same within the tolerance.
      for (const int64_t work_size : {int64_t{0}, 2 * p * (end - first), 2 * p * 7}) {
        // The range is half open, from 5 up to but not including 38, and observation 5 goes to
        // distances[0].
        std::vector<T> work(work_size), distances(end - first);
        data.task.distance_first = &first, data.task.distance_end = &end;
        data.task.distance_mean = mean.data(), data.task.distance_inverse_cov = inverse.data();
        data.task.distances = distances.data();
        data.task.distance_work = work.data(), data.task.distance_work_size = &work_size;
        ASSERT_EQ(Statistics<T>::distances(&data.task, 0, 0, nullptr), RSG_SS_OK);
        expect_near(distances, expected, this->tolerance);
      }
    }
  }
}

}  // namespace
