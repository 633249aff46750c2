/*
 * Checks the basic estimates, from means and moments to covariances, against results computed in
 * long double from their definitions or by hand. A Data object holds the numbers, the weights and
 * the task that describes them; a Results object points the result fields of a task at its own
 * arrays, Statistics<T>::basic fills them, and expect_results compares them with an Exact.
 * Observations may come in blocks: a later call goes on from the weight sums and results that
 * earlier ones left, so one Results serves a whole series, and its weight sums must be 0 before
 * the first block.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "support/statistics.h"
#include "support/threaders.h"

namespace {

using test::Data;
using test::normal_numbers;
using test::Statistics;

template <class T>
class BasicEstimates : public testing::Test {
 public:
  static constexpr double epsilon = std::numeric_limits<T>::epsilon();
};
using Precisions = testing::Types<double, float>;
TYPED_TEST_SUITE(BasicEstimates, Precisions);

// Ties the bit that asks for an estimate to the field of the task that receives it, so loops can
// serve all results alike.
struct Row {
  rsgSSEstimateMask estimate;
  rsgSSResult rsgSSTask::*result;
};
// The order counts: Exact lists its values in the same one, the places below index it, and all
// from sum on are compared as sums.
constexpr Row vectors[] = {{RSG_SS_MEAN, &rsgSSTask::mean},
                           {RSG_SS_RAW_MOMENT_2, &rsgSSTask::raw_moment_2},
                           {RSG_SS_RAW_MOMENT_3, &rsgSSTask::raw_moment_3},
                           {RSG_SS_RAW_MOMENT_4, &rsgSSTask::raw_moment_4},
                           {RSG_SS_CENTRAL_MOMENT_2, &rsgSSTask::central_moment_2},
                           {RSG_SS_CENTRAL_MOMENT_3, &rsgSSTask::central_moment_3},
                           {RSG_SS_CENTRAL_MOMENT_4, &rsgSSTask::central_moment_4},
                           {RSG_SS_KURTOSIS, &rsgSSTask::kurtosis},
                           {RSG_SS_SKEWNESS, &rsgSSTask::skewness},
                           {RSG_SS_VARIATION, &rsgSSTask::variation},
                           {RSG_SS_SUM, &rsgSSTask::sum},
                           {RSG_SS_RAW_SUM_2, &rsgSSTask::raw_sum_2},
                           {RSG_SS_RAW_SUM_3, &rsgSSTask::raw_sum_3},
                           {RSG_SS_RAW_SUM_4, &rsgSSTask::raw_sum_4},
                           {RSG_SS_CENTRAL_SUM_2, &rsgSSTask::central_sum_2},
                           {RSG_SS_CENTRAL_SUM_3, &rsgSSTask::central_sum_3},
                           {RSG_SS_CENTRAL_SUM_4, &rsgSSTask::central_sum_4}};
constexpr int vector_count = std::size(vectors);
constexpr int mean = 0, raw_4 = 3, central_2 = 4, central_3 = 5, central_4 = 6, kurtosis = 7,
              skewness = 8, sum = 10;  // places there
constexpr Row matrices[] = {{RSG_SS_COV, &rsgSSTask::cov},
                            {RSG_SS_COR, &rsgSSTask::cor},
                            {RSG_SS_CROSS_PRODUCT, &rsgSSTask::cross_product}};
constexpr int cov = 0, cor = 1, cross_product = 2;
// One bit for each row of the tables, 17 and 3. The matrices use a bit above the lowest 32, so a
// mask must not pass through a 32-bit integer.
constexpr rsgSSEstimateMask all_vectors = 0xFE0003FF, all_matrices = 0x100003000;

/// Places for all results, in a task.
template <class T>
struct Results {
  // The three matrices point here, so setting it after construction changes the layout of all
  // three for the next call.
  int64_t storage = RSG_SS_FULL;
  std::array<T, 2> weight_sums{};
  std::vector<T> vector[vector_count], matrix[3];

  // The filler 77 shows later which places a call left alone. The task keeps plain pointers into
  // these arrays, so they must not be resized, and this object must live as long as the task is
  // used.
  Results(rsgSSTask& task, int64_t p) {
    for (int k = 0; k < vector_count; ++k) {
      vector[k].assign(p, 77);
      task.*vectors[k].result = vector[k].data();
    }
    for (int k = 0; k < 3; ++k) {
      matrix[k].assign(p * p, 77);
      task.*matrices[k].result = matrix[k].data();
    }
    task.cov_storage = task.cor_storage = task.cross_product_storage = &storage;
    task.weight_sums = weight_sums.data();
  }
  // A copy would leave the task pointing at the original.
  Results(const Results&) = delete;
};

/// The results by their definitions, about the sample means or about given ones.
struct Exact {
  long double weight = 0;
  std::vector<std::array<long double, vector_count>> vectors;  // by variable
  std::vector<long double> matrix[3];

  template <class T>
  Exact(const Data<T>& data, const T* given = nullptr) : vectors(data.p) {
    // W - W2 / W below is the divisor of the unbiased variance. Weights of 1 make it n - n / n = n
    // - 1.
    long double &W = weight, W2 = 0;
    for (int64_t i = 0; i < data.n; ++i) {
      const long double w = data.weight(i);
      W += w, W2 += w * w;
    }
    std::vector<long double> mean(data.p);
    for (int64_t v = 0; v < data.p; ++v) {
      long double raw[4] = {}, central[3] = {};
      for (int64_t i = 0; i < data.n; ++i)
        for (int k = 0; k < 4; ++k)
          raw[k] += data.weight(i) * std::pow<long double>(data.at(v, i), k + 1);
      // A given mean replaces the sample mean as the centre and as the reported mean; the sum
      // follows it too, being mean times weight. The raw moments do not depend on it.
      mean[v] = given != nullptr ? given[v] : raw[0] / W;
      for (int64_t i = 0; i < data.n; ++i)
        for (int k = 0; k < 3; ++k)
          central[k] += data.weight(i) * std::pow<long double>(data.at(v, i) - mean[v], k + 2);
      const long double variance = central[0] / (W - W2 / W);
      // In the order of the table above. The variance alone has the reduced divisor; the third and
      // fourth central moments are divided by W, and kurtosis and skewness combine them with that
      // variance.
      vectors[v] = {mean[v],
                    raw[1] / W,
                    raw[2] / W,
                    raw[3] / W,
                    variance,
                    central[1] / W,
                    central[2] / W,
                    central[2] / W / (variance * variance) - 3,
                    central[1] / W / std::pow(variance, 1.5L),
                    std::sqrt(variance) / mean[v],
                    mean[v] * W,
                    raw[1],
                    raw[2],
                    raw[3],
                    central[0],
                    central[1],
                    central[2]};
    }
    for (auto& entries : matrix) entries.resize(data.p * data.p);
    for (int64_t j = 0; j < data.p; ++j) {
      for (int64_t k = 0; k < data.p; ++k) {
        long double& product = matrix[cross_product][j * data.p + k];
        for (int64_t i = 0; i < data.n; ++i)
          product += data.weight(i) * (data.at(j, i) - mean[j]) * (data.at(k, i) - mean[k]);
        matrix[cov][j * data.p + k] = product / (W - W2 / W);
      }
    }
    // A pass of its own, since an entry needs the variances of both its variables, the later one
    // included. The diagonal holds the variance itself and not 1.
    for (int64_t j = 0; j < data.p; ++j)
      for (int64_t k = 0; k < data.p; ++k)
        matrix[cor][j * data.p + k] =
            j == k ? matrix[cov][j * data.p + j]
                   : matrix[cov][j * data.p + k] /
                         std::sqrt(matrix[cov][j * data.p + j] * matrix[cov][k * data.p + k]);
  }
};

// Compares just the estimates asked for; the others may still hold the filler. Matrices are read
// entry by entry as full p by p ones, so a packed result must not be among the estimates.
template <class T>
void expect_results(const Results<T>& results, const Exact& exact, double tolerance,
                    rsgSSEstimateMask estimates = all_vectors | all_matrices) {
  // Terms of about 1 may cancel in a mean, and as many as the weight in a sum.
  const auto close = [&](long double got, long double expected, bool is_sum) {
    return std::fabs(got - expected) <=
           tolerance * (std::fabs(expected) + (is_sum ? exact.weight : 1));
  };
  for (size_t v = 0; v < exact.vectors.size(); ++v)
    for (int k = 0; k < vector_count; ++k)
      if ((estimates & vectors[k].estimate) != 0) {
        EXPECT_TRUE(close(results.vector[k][v], exact.vectors[v][k], k >= sum))
            << "vector " << k << " of variable " << v << ": " << results.vector[k][v] << ", not "
            << exact.vectors[v][k];
      }
  for (int k = 0; k < 3; ++k)
    for (size_t i = 0; i < exact.matrix[k].size() && (estimates & matrices[k].estimate) != 0; ++i)
      EXPECT_TRUE(close(results.matrix[k][i], exact.matrix[k][i], k == cross_product))
          << "matrix " << k << " at " << i << ": " << results.matrix[k][i] << ", not "
          << exact.matrix[k][i];
}

TYPED_TEST(BasicEstimates, GiveTheWorkedExample) {
  using T = TypeParam;
  for (const rsgSSMethod method : {RSG_SS_FAST, RSG_SS_ONE_PASS}) {
    // The weight is 1 + 2 + 1 + 4 = 8, the squares of the weights sum to 22, and the mean is 24 /
    // 8 = 3. The central sums are 10, -6 and 22. So the variance is 10 / (8 - 22 / 8) = 40 / 21,
    // the third and fourth moments are -6 / 8 and 22 / 8, and the kurtosis is 2.75 / (40 / 21)² -
    // 3.
    Data<T> data(1, 4, RSG_SS_BY_VARIABLE, {1, 2, 3, 4}, {1, 2, 1, 4});
    Results<T> results(data.task, 1);
    EXPECT_EQ(Statistics<T>::basic(&data.task, all_vectors, method, &test::serial_threader), 0);
    EXPECT_EQ(results.weight_sums, (std::array<T, 2>{8, 22}));
    const double tolerance = 20 * this->epsilon;
    EXPECT_NEAR(results.vector[mean][0], 3, tolerance);
    EXPECT_NEAR(results.vector[central_2][0], 40. / 21, tolerance);
    EXPECT_NEAR(results.vector[central_3][0], -0.75, tolerance);
    EXPECT_NEAR(results.vector[central_4][0], 2.75, 5 * tolerance);
    EXPECT_NEAR(results.vector[kurtosis][0], -2.24203125, 5 * tolerance);
    EXPECT_NEAR(results.vector[skewness][0], -0.28529897969, tolerance + 1e-11);
  }
}

TYPED_TEST(BasicEstimates, AgreeWithTheirDefinitions) {
  using T = TypeParam;
  // Few variables, enough for a matrix multiply, and one. The first and the last in several runs.
  for (const auto& [p, n] : {std::pair{5, 10000}, {20, 5000}, {1, 70000}}) {
    const std::vector<T> x = normal_numbers<T>(p * n, 1);
    std::vector<T> weights = normal_numbers<T>(n, 1), given(p, 1);
    for (T& w : weights) w = std::fabs(w);
    for (int v = 1; v < p; v += 2) given[v] = 0.5;
    for (const auto& [storage, weighted] : {std::pair{RSG_SS_BY_VARIABLE, false},
                                            {RSG_SS_BY_VARIABLE, true},
                                            {RSG_SS_BY_OBSERVATION, false},
                                            {RSG_SS_BY_OBSERVATION, true}}) {
      Data<T> data(p, n, storage, x, weighted ? weights : std::vector<T>{});
      const Exact sample(data), about_given(data, given.data());
      for (const auto& threader : {test::serial_threader, test::eight_threads}) {
        for (const rsgSSMethod method : {RSG_SS_FAST, RSG_SS_ONE_PASS, RSG_SS_KNOWN_MEAN}) {
          SCOPED_TRACE(testing::Message()
                       << p << " variables, storage " << storage << ", weighted " << weighted
                       << ", threads " << threader.thread_count() << ", method " << method);
          // New for each run: the weight sums must start at 0, or the call would go on from the
          // run before.
          Results<T> results(data.task, p);
          const bool known = method == RSG_SS_KNOWN_MEAN;
          // For this method the mean is input. The assignment may give the vector other storage,
          // so the pointer in the task is set again afterwards.
          if (known) results.vector[mean] = given;
          data.task.mean = results.vector[mean].data();
          EXPECT_EQ(Statistics<T>::basic(&data.task, all_vectors | all_matrices, method, &threader),
                    0);
          // The mean is among the estimates asked for, yet a given one must come back unchanged.
          if (known) { EXPECT_EQ(results.vector[mean], given); }
          expect_results(results, known ? about_given : sample, 2000 * this->epsilon);
        }
      }
    }
  }
}

TYPED_TEST(BasicEstimates, KeepTheirDigitsFarFromZero) {
  using T = TypeParam;
  constexpr int64_t p = 3, n = 3000;
  // Squares of values near 1e8 are near 1e16, where neighbouring doubles are 2 apart, so a
  // variance from the difference of raw squares would keep no digit.
  Data<T> data(p, n, RSG_SS_BY_OBSERVATION, normal_numbers<T>(p * n, sizeof(T) == 8 ? 1e8 : 1e3));
  const Exact exact(data);
  Results<T> results(data.task, p);
  EXPECT_EQ(Statistics<T>::basic(&data.task, RSG_SS_CENTRAL_MOMENT_2 | all_matrices,
                                 RSG_SS_ONE_PASS, &test::eight_threads),
            0);
  const double tolerance = sizeof(T) == 8 ? 1e-6 : 1e-3;
  expect_results(results, exact, tolerance, RSG_SS_CENTRAL_MOMENT_2 | RSG_SS_COV | RSG_SS_COR);
  Results<T> fast(data.task, p);
  EXPECT_EQ(Statistics<T>::basic(&data.task, all_matrices, RSG_SS_FAST, &test::eight_threads), 0);
  expect_results(fast, exact, tolerance, RSG_SS_COV | RSG_SS_COR);
}

/// Neither without weight nor with very little do outliers cost the others their digits, also where
/// they come first and fill whole blocks.
TYPED_TEST(BasicEstimates, CovarianceBearsOutliersOfLittleWeight) {
  using T = TypeParam;
  constexpr int64_t p = 3;
  for (const int64_t outliers : {2, 12000}) {
    const int64_t n = outliers + 3000;
    for (const T weight : {T{0}, T{1e-20f}}) {
      std::vector<T> x = normal_numbers<T>(p * n, 1), weights(n, 1);
      // Variables 0 and 1 get the outliers, variable 2 none. At weight 1e-20 each adds 1e-20 ·
      // (1e8)² = 1e-4 to a sum of products, so 12000 of them add 1.2, which the result must show
      // beside a total weight of 3000.
      for (int64_t i = 0; i < outliers; ++i) x[i * p] = x[i * p + 1] = 1e8, weights[i] = weight;
      Data<T> data(p, n, RSG_SS_BY_OBSERVATION, x, weights);
      const Exact exact(data);
      for (const auto& threader : {ThreaderTable{}, test::eight_threads}) {
        for (const rsgSSMethod method : {RSG_SS_FAST, RSG_SS_ONE_PASS}) {
          Results<T> results(data.task, p);
          EXPECT_EQ(Statistics<T>::basic(&data.task, all_matrices, method, &threader), 0);
          expect_results(results, exact, 200 * this->epsilon, all_matrices);
        }
      }
    }
  }
}

/// A first block of one observation has no variance, and none of a constant variable has one.
TYPED_TEST(BasicEstimates, GoOnFromBlockToBlock) {
  using T = TypeParam;
  constexpr int64_t p = 3, n = 1000;
  std::vector<T> x = normal_numbers<T>(p * n, 1);
  // Variable 1 is constant for 100 observations, so with the second list of cuts its first block
  // has variance 0 and correlations of 0 / 0.
  for (int i = 0; i < 100; ++i) x[i * p + 1] = 5;
  Data<T> whole(p, n, RSG_SS_BY_OBSERVATION, x);
  const Exact exact(whole);
  // The small sets ask for an estimate without those it is built from. The places of the others
  // remain attached, and the comparison covers only what was asked for.
  const rsgSSEstimateMask sets[] = {all_vectors | all_matrices,
                                    RSG_SS_COV,
                                    RSG_SS_COR,
                                    RSG_SS_CENTRAL_MOMENT_4,
                                    RSG_SS_KURTOSIS,
                                    RSG_SS_SKEWNESS | RSG_SS_COR,
                                    RSG_SS_CENTRAL_SUM_2,
                                    RSG_SS_RAW_SUM_4 | RSG_SS_CROSS_PRODUCT};
  for (const rsgSSMethod method : {RSG_SS_FAST, RSG_SS_ONE_PASS}) {
    for (const rsgSSEstimateMask estimates : sets) {
      for (const std::vector<int64_t>& cuts :
           {std::vector<int64_t>{0, 1, 2, n}, std::vector<int64_t>{0, 100, n}}) {
        SCOPED_TRACE(testing::Message() << "method " << method << ", estimates " << estimates);
        rsgSSTask task = whole.task;
        Results<T> results(task, p);
        for (size_t k = 1; k < cuts.size(); ++k) {
          const int64_t count = cuts[k] - cuts[k - 1];
          // By observation, p values lie together for each one, so a block starts at its first
          // observation times p. The pointer to count holds for this round only.
          task.observations = &count, task.x = x.data() + cuts[k - 1] * p;
          ASSERT_EQ(Statistics<T>::basic(&task, estimates, method, &test::serial_threader), 0);
        }
        EXPECT_EQ(results.weight_sums, (std::array<T, 2>{n, n}));
        expect_results(results, exact, 500 * this->epsilon, estimates);
      }
    }
  }
  // The third central sum needs the second, which this caller has no room for.
  rsgSSTask task = whole.task;
  Results<T> results(task, p);
  task.central_sum_2 = task.central_moment_2 = nullptr;
  // The first call finds weight sums of 0 and has nothing to go on from, so it succeeds; the same
  // call again must join two blocks.
  EXPECT_EQ(
      Statistics<T>::basic(&task, RSG_SS_CENTRAL_SUM_3, RSG_SS_ONE_PASS, &test::serial_threader),
      0);
  EXPECT_EQ(
      Statistics<T>::basic(&task, RSG_SS_CENTRAL_SUM_3, RSG_SS_ONE_PASS, &test::serial_threader),
      RSG_SS_NO_CENTRAL_SUM_2);
}

/// The kurtosis of later blocks needs a third central sum that averages of powers do not tell here,
/// but for constants.
TYPED_TEST(BasicEstimates, GoOnFarFromZero) {
  using T = TypeParam;
  constexpr int64_t n = 1000;
  std::vector<T> x = normal_numbers<T>(n, 5);
  for (T& value : x) value += sizeof(T) == 8 ? 1e7 : 1e3;
  Data<T> data(1, n, RSG_SS_BY_VARIABLE, x);
  const Exact exact(data);
  Results<T> results(data.task, 1);
  for (const int64_t first : {0, 300}) {
    const int64_t count = first == 0 ? 300 : n - 300;
    data.task.observations = &count, data.task.x = &data.x[first];
    EXPECT_EQ(
        Statistics<T>::basic(&data.task, RSG_SS_KURTOSIS, RSG_SS_ONE_PASS, &test::serial_threader),
        0);
  }
  EXPECT_NEAR(results.vector[kurtosis][0], exact.vectors[0][kurtosis], 1e-3);

  // The task now reads its count from data.n, so later changes of data.n reach it. Its x still
  // points at observation 300, which makes the next call a third block.
  data.n = 700, data.task.observations = &data.n;
  data.task.central_moment_3 = data.task.central_sum_3 = nullptr;
  const auto go_on = [&] {
    return Statistics<T>::basic(&data.task, RSG_SS_KURTOSIS, RSG_SS_ONE_PASS,
                                &test::serial_threader);
  };
  // Moving the numbers gives the new block another mean than the blocks before it. Joining fourth
  // central sums across a difference of means takes the third ones.
  for (T& value : data.x) value += 3;
  const T before = results.vector[kurtosis][0];
  // A refusal must come before anything is stored: the kurtosis and the weight sum of 1000 stay.
  EXPECT_EQ(go_on(), RSG_SS_NO_CENTRAL_MOMENT_3);
  EXPECT_EQ(results.vector[kurtosis][0], before);
  EXPECT_EQ(results.weight_sums[0], n);

  // What few observations leave open, those that follow outweigh.
  results.weight_sums = {}, data.task.x = data.x.data();
  for (const int64_t count : {int64_t{1}, int64_t{3}, n - 4}) {
    data.n = count;
    EXPECT_EQ(go_on(), RSG_SS_OK);
    data.task.x = static_cast<const T*>(data.task.x) + count;
  }
  // The exact value was taken before 3 was added, which does not matter, as the kurtosis does not
  // depend on where the numbers lie. The tolerance is wider since the third sums of the first
  // blocks had no place to be kept.
  EXPECT_NEAR(results.vector[kurtosis][0], exact.vectors[0][kurtosis], 0.02);

  // Constants have no third moment, also where averages of powers tell their variance.
  data.task.x = data.x.data(), data.n = 700;
  for (const auto& [estimate, constant] :
       {std::pair{RSG_SS_KURTOSIS, 1e6 / 3}, {RSG_SS_CENTRAL_MOMENT_4, 0.1}}) {
    std::fill(data.x.begin(), data.x.end(), static_cast<T>(constant));
    results.weight_sums = {};
    for (int block = 0; block < 3; ++block)
      EXPECT_EQ(Statistics<T>::basic(&data.task, estimate, RSG_SS_ONE_PASS, &test::serial_threader),
                RSG_SS_OK);
    // From here on the second central moment has no place either, so the fourth moment goes on
    // without a stored variance.
    data.task.central_moment_2 = data.task.central_sum_2 = nullptr;
  }

  // Rounding brings the fourth moment of these below 0, which must not make a NaN of later ones.
  results.weight_sums = {}, data.x.clear();
  // Four values of 0 and four of 3 have a fourth central moment of 1.5⁴ = 5.0625. Fourth powers
  // near 1e32 for double, or 1e16 for float, are rounded far more coarsely than that.
  for (const int x : {0, 3, 3, 3, 0, 0, 0, 3})
    data.x.push_back(static_cast<T>((sizeof(T) == 8 ? 1e8 : 1e4) + x));
  data.task.x = data.x.data();
  for (const int64_t count : {2, 2, 3, 1}) {
    data.n = count;
    EXPECT_EQ(Statistics<T>::basic(&data.task, RSG_SS_CENTRAL_MOMENT_4, RSG_SS_ONE_PASS,
                                   &test::serial_threader),
              RSG_SS_OK);
    data.task.x = static_cast<const T*>(data.task.x) + count;
  }
  EXPECT_TRUE(std::isfinite(results.vector[central_4][0]));
}

/// Here averages of powers just tell the variance, which the third moment of later blocks needs.
TYPED_TEST(BasicEstimates, GoOnWithAThirdMomentAlone) {
  using T = TypeParam;
  constexpr int64_t n = 1000;
  Data<T> data(1, n, RSG_SS_BY_VARIABLE, normal_numbers<T>(n, sizeof(T) == 8 ? 4e6 : 170));
  // Sorted, the smaller half comes first, so the two blocks have different means and the term with
  // the variance weighs in the joined third moment.
  std::sort(data.x.begin(), data.x.end());
  const Exact exact(data);
  Results<T> results(data.task, 1);
  data.task.central_moment_2 = data.task.central_sum_2 = nullptr;
  // Exact reads data.n, so it had to be built before n is cut to the size of one block.
  data.n = n / 2;
  for (const int64_t first : {int64_t{0}, data.n}) {
    data.task.x = &data.x[first];
    EXPECT_EQ(Statistics<T>::basic(&data.task, RSG_SS_CENTRAL_MOMENT_3, RSG_SS_ONE_PASS,
                                   &test::serial_threader),
              0);
  }
  EXPECT_NEAR(results.vector[central_3][0], exact.vectors[0][central_3], 0.1);
}

/// Also from one observation, whose variance is 0 / 0 about its own mean.
TYPED_TEST(BasicEstimates, GoOnAboutAGivenMean) {
  using T = TypeParam;
  for (const rsgSSEstimateMask sums : {0u, RSG_SS_CENTRAL_SUM_2}) {
    Data<T> data(1, 1, RSG_SS_BY_VARIABLE, {3, 5, 6});
    Results<T> results(data.task, 1);
    // About the known mean 2, the values 3, 5 and 6 have the squares 1 + 9 + 16 = 26 and the cubes
    // 1 + 27 + 64 = 92. The variance divides by 3 - 3 / 3 = 2 and gives 13, the third moment
    // divides by 3.
    results.vector[mean][0] = 2;
    // After the first observation the divisor 1 - 1 / 1 is 0, so its sum of squares cannot be won
    // back from the variance by multiplying.
    for (const int64_t count : {1, 2}) {
      data.n = count;
      EXPECT_EQ(
          Statistics<T>::basic(&data.task, RSG_SS_CENTRAL_MOMENT_2 | RSG_SS_CENTRAL_MOMENT_3 | sums,
                               RSG_SS_KNOWN_MEAN, &test::serial_threader),
          0);
      data.task.x = &data.x[1];
    }
    EXPECT_EQ(results.vector[central_2][0], 13);
    EXPECT_NEAR(results.vector[central_3][0], 92 / 3.0, 20 * this->epsilon);
  }
  // The second weight is nearly lost in the sum of the first two.
  Data<T> data(1, 4, RSG_SS_BY_VARIABLE, {3, 1, 0.5, 0.25}, {T(0.7), T(2e-7), 1, 1});
  Results<T> results(data.task, 1);
  results.vector[mean][0] = 0;
  const Exact exact(data, results.vector[mean].data());
  // For the first two weights W - W2 / W is 2 · 0.7 · 2e-7 / 0.7000002, about 4e-7. That is a
  // small difference of two numbers near 0.7, of which a plain subtraction in float would keep
  // hardly a digit.
  data.n = 2;
  for (const int first : {0, 2}) {
    data.task.x = &data.x[first], data.task.weights = &data.weights[first];
    EXPECT_EQ(Statistics<T>::basic(&data.task, RSG_SS_CENTRAL_MOMENT_2, RSG_SS_KNOWN_MEAN,
                                   &test::serial_threader),
              0);
  }
  expect_results(results, exact, 20 * this->epsilon, RSG_SS_CENTRAL_MOMENT_2);
}

TYPED_TEST(BasicEstimates, LeaveExcludedVariablesAlone) {
  using T = TypeParam;
  constexpr int64_t p = 3, n = 50;
  Data<T> data(p, n, RSG_SS_BY_VARIABLE, normal_numbers<T>(p * n, 1));
  const Exact exact(data);
  // Both 1 and -1 include a variable; the 0 leaves variable 1 out.
  const int64_t include[] = {1, 0, -1};
  data.task.include = include;
  // Each pair names the two variables of the matrix entry at that place in memory. The packed
  // layouts use 6 of the 9 places, and the number 3 behaves like packing by rows.
  const struct {
    int64_t storage;
    std::vector<std::array<int, 2>> entries;  // in the order of the storage
  } cases[] = {
      {RSG_SS_FULL, {{0, 0}, {0, 1}, {0, 2}, {1, 0}, {1, 1}, {1, 2}, {2, 0}, {2, 1}, {2, 2}}},
      {RSG_SS_PACKED_BY_COLUMNS, {{0, 0}, {0, 1}, {1, 1}, {0, 2}, {1, 2}, {2, 2}}},
      {RSG_SS_PACKED_BY_ROWS, {{0, 0}, {0, 1}, {0, 2}, {1, 1}, {1, 2}, {2, 2}}},
      {3, {{0, 0}, {0, 1}, {0, 2}, {1, 1}, {1, 2}, {2, 2}}}};
  for (const auto& test : cases) {
    Results<T> results(data.task, p);
    results.storage = test.storage;
    for (int half = 0; half < 2; ++half) {
      const int64_t count = n / 2;
      rsgSSTask task = data.task;
      // By variable, all values of one variable lie together, so half of the observations is no
      // contiguous piece and is gathered here. Only the numbers of this object are used, not its
      // task.
      Data<T> block(p, count, RSG_SS_BY_VARIABLE, {});
      for (int64_t v = 0; v < p; ++v)
        for (int64_t i = 0; i < count; ++i) block.x.push_back(data.at(v, half * count + i));
      task.observations = &count, task.x = block.x.data();
      EXPECT_EQ(Statistics<T>::basic(&task, all_vectors | all_matrices, RSG_SS_ONE_PASS,
                                     &test::serial_threader),
                0);
    }
    for (int k = 0; k < vector_count; ++k) {
      EXPECT_EQ(results.vector[k][1], 77);
      EXPECT_NEAR(results.vector[k][2], exact.vectors[2][k],
                  1e3 * this->epsilon * (1 + std::fabs(exact.vectors[2][k])));
    }
    for (int k = 0; k < 3; ++k)
      for (size_t place = 0; place < p * p; ++place) {
        // An entry is used if neither of its variables is the excluded 1. That variable has its
        // places in the packed layouts too, and they and the places past the end must still hold
        // 77.
        const bool used = place < test.entries.size() && test.entries[place][0] != 1 &&
                          test.entries[place][1] != 1;
        const double expected =
            used ? exact.matrix[k][test.entries[place][0] * p + test.entries[place][1]] : 77;
        EXPECT_NEAR(results.matrix[k][place], expected, 1e3 * this->epsilon * (1 + expected))
            << "storage " << test.storage << ", matrix " << k << " at " << place;
      }
  }
}

TEST(BasicEstimates, OfNoVariableCountTheObservationsOnly) {
  constexpr int64_t p = 2, n = 5;
  const int64_t none[p] = {};
  for (const int64_t storage : {RSG_SS_BY_VARIABLE, RSG_SS_BY_OBSERVATION}) {
    for (const rsgSSMethod method : {RSG_SS_FAST, RSG_SS_ONE_PASS}) {
      Data<double> data(p, n, storage, normal_numbers<double>(p * n));
      data.task.include = none;
      Results<double> results(data.task, p);
      EXPECT_EQ(_rsgdSSBasic(&data.task, all_vectors | all_matrices, method, &test::eight_threads),
                0);
      EXPECT_EQ(results.weight_sums, (std::array<double, 2>{n, n}));
      EXPECT_EQ(results.vector[mean], std::vector<double>(p, 77));
    }
  }
}

TYPED_TEST(BasicEstimates, ConvertSums) {
  using T = TypeParam;
  constexpr int64_t p = 3, n = 200;
  std::vector<T> weights(n, 2);
  weights[7] = 5;
  Data<T> data(p, n, RSG_SS_BY_VARIABLE, normal_numbers<T>(p * n, 1), weights);
  const Exact exact(data);
  Results<T> sums(data.task, p);
  // The cross products are stored packed, while covariances and correlations go to full matrices
  // below, so the conversion has to read one layout and write another.
  sums.storage = RSG_SS_PACKED_BY_ROWS;
  constexpr rsgSSEstimateMask all_sums = 0x1FE000000;
  EXPECT_EQ(Statistics<T>::basic(&data.task, all_sums, RSG_SS_ONE_PASS, &test::serial_threader), 0);
  const auto kept = sums.vector[sum];
  // A conversion works from the stored sums, so it must do without the numbers and their count.
  data.task.x = nullptr, data.task.observations = nullptr;
  int64_t full = RSG_SS_FULL;
  data.task.cov_storage = data.task.cor_storage = &full;
  for (const rsgSSMethod method : {RSG_SS_SUM_TO_MOMENTS, RSG_SS_CROSS_PRODUCT_TO_COV}) {
    constexpr rsgSSEstimateMask moments = 0x3FF | RSG_SS_COV | RSG_SS_COR;
    EXPECT_EQ(Statistics<T>::basic(&data.task, moments, method, &test::serial_threader), 0);
    expect_results(sums, exact, 200 * this->epsilon, moments);
    EXPECT_EQ(sums.vector[sum], kept);
  }
  // A sum is no possible result of this conversion, with a place for it or without.
  for (rsgSSResult const sum : {data.task.sum, rsgSSResult{nullptr}}) {
    rsgSSTask task = data.task;
    task.sum = sum;
    EXPECT_EQ(Statistics<T>::basic(&task, RSG_SS_SUM, RSG_SS_SUM_TO_MOMENTS, nullptr),
              RSG_SS_BAD_METHOD);
  }
  data.task.weight_sums = nullptr;
  EXPECT_EQ(Statistics<T>::basic(&data.task, RSG_SS_MEAN, RSG_SS_SUM_TO_MOMENTS, nullptr),
            RSG_SS_NO_WEIGHT_SUMS);
  data.task.weights = nullptr;
  EXPECT_EQ(Statistics<T>::basic(&data.task, RSG_SS_MEAN, RSG_SS_SUM_TO_MOMENTS, nullptr),
            RSG_SS_NO_WEIGHT_SUMS);
  // With no weights the number of observations is taken for the total weight. 199 weights of 2 and
  // one of 5 make 403, so the sum gives the same mean as before.
  const int64_t total_weight = 403;
  data.task.observations = &total_weight;
  EXPECT_EQ(Statistics<T>::basic(&data.task, RSG_SS_MEAN, RSG_SS_SUM_TO_MOMENTS, nullptr), 0);
  EXPECT_NEAR(sums.vector[mean][0], exact.vectors[0][mean], 20 * this->epsilon);
  data.task.central_sum_2 = nullptr;
  EXPECT_EQ(Statistics<T>::basic(&data.task, RSG_SS_VARIATION, RSG_SS_SUM_TO_MOMENTS, nullptr),
            RSG_SS_NO_CENTRAL_SUM_2);
}

TEST(BasicEstimates, RefuseBadTasks) {
  const int32_t one = 1, zero = 0, both = 0x30000, neither = 0x40000;
  const double x = 2;
  double result = 0;
  rsgSSTask good{};
  good.variables = good.observations = &one, good.x_storage = &both, good.x = &x;
  good.mean = good.cov = &result;
  const auto with = [&](auto rsgSSTask::*field, auto value) {
    rsgSSTask task = good;
    task.*field = value;
    return task;
  };
  const void* const none = nullptr;
  // Some cases lack more than one thing and so fix the order of the checks. Without a mean the
  // kurtosis fails on the mean, though there is no place for raw moments either, and a covariance
  // without x fails on x, though its storage is not set.
  const struct {
    rsgSSTask task;
    rsgSSEstimateMask estimates;
    rsgSSMethod method;
    int32_t status;
  } cases[] = {
      {good, RSG_SS_MEAN, RSG_SS_FAST, RSG_SS_OK},
      {good, RSG_SS_MEAN, RSG_SS_FAST | RSG_SS_ONE_PASS, RSG_SS_BAD_METHOD},
      {good, RSG_SS_MEAN, 0, RSG_SS_BAD_METHOD},
      {with(&rsgSSTask::kurtosis, &result), RSG_SS_KURTOSIS, RSG_SS_ONE_PASS,
       RSG_SS_NO_RAW_MOMENT_2},
      {with(&rsgSSTask::mean, nullptr), RSG_SS_KURTOSIS, RSG_SS_ONE_PASS, RSG_SS_NO_MEAN},
      {with(&rsgSSTask::mean, nullptr), 0, RSG_SS_KNOWN_MEAN, RSG_SS_NO_MEAN},
      {good, RSG_SS_COV, RSG_SS_FAST, RSG_SS_NO_COV_STORAGE},
      {good, RSG_SS_COR, RSG_SS_FAST, RSG_SS_NO_COR},
      {with(&rsgSSTask::cross_product, &result), RSG_SS_CROSS_PRODUCT, RSG_SS_FAST,
       RSG_SS_NO_COV_STORAGE},
      {with(&rsgSSTask::x, none), RSG_SS_COV, RSG_SS_FAST, RSG_SS_NO_X},
      {with(&rsgSSTask::variables, &zero), RSG_SS_MEAN, RSG_SS_FAST, RSG_SS_NO_VARIABLES},
      {with(&rsgSSTask::observations, &zero), RSG_SS_MEAN, RSG_SS_FAST, RSG_SS_NO_OBSERVATIONS},
      {with(&rsgSSTask::observations, none), RSG_SS_MEAN, RSG_SS_FAST, RSG_SS_NO_OBSERVATIONS},
      {with(&rsgSSTask::x, none), RSG_SS_MEAN, RSG_SS_FAST, RSG_SS_NO_X},
      {with(&rsgSSTask::x_storage, none), RSG_SS_MEAN, RSG_SS_FAST, RSG_SS_NO_X_STORAGE},
      {with(&rsgSSTask::x_storage, &neither), RSG_SS_MEAN, RSG_SS_FAST, RSG_SS_BAD_STORAGE},
  };
  for (const auto& test : cases) {
    rsgSSTask task = test.task;
    EXPECT_EQ(_rsgdSSBasic(&task, test.estimates, test.method, &test::serial_threader),
              test.status);
  }
  // Only the first case succeeds, and it stored the mean of the single 2. The refused cases must
  // not have written to this place.
  EXPECT_EQ(result, 2);
  EXPECT_EQ(_rsgdSSBasic(nullptr, RSG_SS_MEAN, RSG_SS_FAST, &test::serial_threader),
            RSG_SS_NO_TASK);
}

TEST(BasicEstimates, GiveEveryThreadAThousandRows) {
  // One thread for each full 1000 rows, at most those offered and at least one: 2500 rows make 2,
  // 999 rows 1, and 5000 rows with 3 on offer 3.
  const struct {
    int64_t rows, offered, threads;
  } cases[] = {{2500, 8, 2}, {999, 8, 1}, {8000, 8, 8}, {5000, 3, 3}, {5000, 0, 1}};
  for (const auto& test : cases) {
    Data<double> data(1, test.rows, RSG_SS_BY_VARIABLE, normal_numbers<double>(test.rows, 0));
    double mean;
    data.task.mean = &mean;
    test::threader_record = {test.offered};
    EXPECT_EQ(_rsgdSSBasic(&data.task, RSG_SS_MEAN, RSG_SS_FAST, &test::recording_threader), 0);
    EXPECT_EQ(test::threader_record.threads, test.threads) << test.rows;
  }
}

/// The count of floats ends at 2^24, and their sums lose digits long before.
TEST(BasicEstimates, CountMoreObservationsThanFloatsCan) {
  constexpr int64_t n = 20000000;
  std::vector<float> x(n);
  // The product stays below 5.4e16 and so within 64 bits. The remainder has at most 20 bits, which
  // a float holds exactly, and the factor 2^-20 brings the value between 0 and 1.
  for (int64_t i = 0; i < n; ++i) x[i] = static_cast<float>(i * 2654435761 % (1 << 20)) * 0x1p-20f;
  long double sum = 0;
  for (const float value : x) sum += value;
  Data<float> data(1, n, RSG_SS_BY_VARIABLE, x);
  for (const rsgSSMethod method : {RSG_SS_FAST, RSG_SS_ONE_PASS}) {
    float mean, weight_sums[2] = {0, 0};
    data.task.mean = &mean, data.task.weight_sums = weight_sums;
    EXPECT_EQ(_rsgsSSBasic(&data.task, RSG_SS_MEAN, method, &test::serial_threader), 0);
    EXPECT_NEAR(mean, sum / n, 3e-6);
    // A float that counts by ones stops at 16777216, which is 3222784 short of n, while the
    // tolerance here is 20.
    EXPECT_NEAR(weight_sums[0], n, n * 1e-6);
  }
}

/// Floats are summed up in runs, which go side by side in one of the storages.
TEST(BasicEstimates, OfManyFloatsDoNotDependOnTheStorage) {
  constexpr int64_t n = 40000;
  for (const int64_t p : {2, 5, 11, 17}) {
    const std::vector<float> x = normal_numbers<float>(p * n, 1);
    std::vector<float> turned(p * n);
    for (int64_t v = 0; v < p; ++v)
      for (int64_t i = 0; i < n; ++i) turned[v * n + i] = x[i * p + v];
    Data<float> rows(p, n, RSG_SS_BY_OBSERVATION, x), columns(p, n, RSG_SS_BY_VARIABLE, turned);
    std::vector<int64_t> include(p, 1);
    for (const int64_t first_included : {1, 0}) {
      include[0] = first_included;
      rows.task.include = columns.task.include = include.data();
      for (const rsgSSMethod method : {RSG_SS_FAST, RSG_SS_ONE_PASS, RSG_SS_KNOWN_MEAN}) {
        // Nothing sets the means for RSG_SS_KNOWN_MEAN, so that method takes the filler 77 for
        // them. Both tasks do, which is enough for comparing them with each other.
        Results<float> by_rows(rows.task, p), by_columns(columns.task, p);
        for (rsgSSTask* const task : {&rows.task, &columns.task})
          EXPECT_EQ(_rsgsSSBasic(task, all_vectors, method, &test::serial_threader), 0);
        // Compared without a tolerance: both storages must round alike to the last bit.
        for (int k = 0; k < vector_count; ++k)
          EXPECT_EQ(by_columns.vector[k], by_rows.vector[k]) << p << " " << method << " " << k;
      }
    }
  }
}

TEST(BasicEstimates, InOnePassDoNotDependOnTheBlocks) {
  constexpr int64_t p = 3, n = 300;
  // 0.7 has no exact binary form, so weighted sums round, and another order of adding at the edge
  // of a block could show in the last bits.
  Data<double> data(p, n, RSG_SS_BY_OBSERVATION, normal_numbers<double>(p * n, 1),
                    std::vector<double>(n, 0.7));
  Results<double> whole(data.task, p);
  constexpr rsgSSEstimateMask estimates =
      RSG_SS_MEAN | RSG_SS_RAW_MOMENT_4 | RSG_SS_CENTRAL_SUM_4 | RSG_SS_CROSS_PRODUCT;
  EXPECT_EQ(_rsgdSSBasic(&data.task, estimates, RSG_SS_ONE_PASS, &test::serial_threader), 0);
  Results<double> blocks(data.task, p);
  for (const int64_t first : {0, 100, 101}) {
    const int64_t end = first == 0 ? 100 : first == 100 ? 101 : n, count = end - first;
    rsgSSTask task = data.task;
    task.observations = &count, task.x = &data.x[first * p], task.weights = &data.weights[first];
    EXPECT_EQ(_rsgdSSBasic(&task, estimates, RSG_SS_ONE_PASS, &test::serial_threader), 0);
  }
  for (int k = 0; k < vector_count; ++k) EXPECT_EQ(blocks.vector[k], whole.vector[k]) << k;
  EXPECT_EQ(blocks.matrix[cross_product], whole.matrix[cross_product]);
}

/// Weights count by their ratios, and results that are numbers themselves by no power on the way.
TYPED_TEST(BasicEstimates, HoldForValuesAndWeightsOfAnySize) {
  using T = TypeParam;
  constexpr bool wide = std::is_same_v<T, double>;
  constexpr int64_t p = 2, n = 1000;
  const std::vector<T> x = normal_numbers<T>(p * n);
  // At 1e77 the variances of numbers near 1 become about 1e154 and the product of two about 1e308,
  // next to the largest double. At 1e-82 that product is 1e-328, below the smallest one.
  const struct {
    double value_scale, weight_step;  // every weight is greater than the one before it
  } cases[] = {{1, 0.1},
               {1, wide ? 0.7 : 0.1},
               {wide ? 1e52 : 1e8, 0},
               {wide ? 1e-52 : 1e-8, 0},
               {wide ? 1e77 : 1e9, 0},
               {wide ? 1e-82 : 1e-9, 0}};
  for (const auto& test : cases) {
    SCOPED_TRACE(&test - cases);
    std::vector<T> scaled = x, weights(n);
    for (T& value : scaled) value *= static_cast<T>(test.value_scale);
    // The last weight is 1. With steps of 0.7 the first is exp(-699.3), about 2e-304, still a
    // normal double; with steps of 0 all are 1.
    for (int64_t i = 0; i < n; ++i)
      weights[i] = static_cast<T>(std::exp((i - n + 1) * test.weight_step));
    Data<T> data(p, n, RSG_SS_BY_OBSERVATION, x, weights);
    const Exact exact(data);
    // Correlation and skewness do not change with the scale, so the exact ones come from the
    // numbers before scaling, where their powers stay in range. The task has to be pointed at the
    // scaled numbers afterwards.
    data.x = scaled, data.task.x = data.x.data();
    Results<T> results(data.task, p);
    EXPECT_EQ(Statistics<T>::basic(&data.task, RSG_SS_COR | RSG_SS_SKEWNESS, RSG_SS_ONE_PASS,
                                   &test::serial_threader),
              0);
    EXPECT_NEAR(results.matrix[cor][1], exact.matrix[cor][1], 1e4 * this->epsilon);
    // The third central moments of the largest values are no numbers any more.
    if (std::fabs(std::log10(test.value_scale)) < (wide ? 60 : 9)) {
      EXPECT_NEAR(results.vector[skewness][0], exact.vectors[0][skewness], 1e4 * this->epsilon);
    }
  }
}

/// Neither tiny or huge weights nor a negative sum of the first ones take a fourth power out of the
/// range, and they have a variance.
TYPED_TEST(BasicEstimates, InOnePassHoldForFourthPowersOfAnyWeight) {
  using T = TypeParam;
  constexpr bool wide = std::is_same_v<T, double>;
  constexpr T scale = wide ? 0x1p235 : 0x1p24;
  // Squares of these weights leave the range of T, at 2^-1200 and 2^1060 for double, and so does
  // the largest weight times a fourth power of the values, 2^530 · 2^940.
  constexpr T least = wide ? 0x1p-600 : 0x1p-80, most = wide ? 0x1p530 : 0x1p70;
  // In units of the scale the values are 2, 3 and 1. Weights -1, 3 and 1 sum to 3 and the weighted
  // fourth powers to -16 + 243 + 1 = 228, so the raw moment is 76. The squares about the mean 8 /
  // 3 sum to 8 / 3, and the divisor 3 - 11 / 3 = -2 / 3 makes the variance -4. Weights of ratio 1
  // : 3 : 1 give 260 / 5 = 52 and 3.2 / 2.8 = 8 / 7.
  const struct {
    std::vector<T> weights;
    T raw_moment_4, variance;
  } cases[] = {{{-1, 3, 1}, 76, -4},
               {{least, 3 * least, least}, 52, T(8. / 7)},
               {{most, 3 * most, most}, 52, T(8. / 7)}};
  for (const auto& test : cases) {
    Data<T> data(1, 3, RSG_SS_BY_VARIABLE, {2 * scale, 3 * scale, scale}, test.weights);
    Results<T> results(data.task, 1);
    data.task.weight_sums = nullptr;
    EXPECT_EQ(Statistics<T>::basic(&data.task, RSG_SS_RAW_MOMENT_4 | RSG_SS_CENTRAL_MOMENT_2,
                                   RSG_SS_ONE_PASS, &test::serial_threader),
              0);
    const T square = scale * scale;
    EXPECT_NEAR(results.vector[raw_4][0] / (square * square), test.raw_moment_4,
                500 * this->epsilon);
    EXPECT_NEAR(results.vector[central_2][0] / square, test.variance, 50 * this->epsilon);
  }
}

TYPED_TEST(BasicEstimates, GoOnFromASingleWeightedObservation) {
  using T = TypeParam;
  for (const rsgSSMethod method : {RSG_SS_FAST, RSG_SS_ONE_PASS}) {
    Data<T> data(1, 4, RSG_SS_BY_VARIABLE, {2, 3, 5, 4}, {T(0.3), 1, 1, 1});
    const Exact exact(data);
    Results<T> results(data.task, 1);
    // The first block is one observation of weight 0.3. Its divisor 0.3 - 0.09 / 0.3 is 0 on paper
    // but may come out as a tiny remainder, and whatever variance that leaves must not spoil the
    // joined one.
    for (const int64_t first : {0, 1}) {
      const int64_t count = first == 0 ? 1 : 3;
      rsgSSTask task = data.task;
      task.observations = &count, task.x = &data.x[first], task.weights = &data.weights[first];
      EXPECT_EQ(Statistics<T>::basic(&task, RSG_SS_CENTRAL_MOMENT_2 | RSG_SS_COV, method,
                                     &test::serial_threader),
                0);
    }
    expect_results(results, exact, 50 * this->epsilon, RSG_SS_CENTRAL_MOMENT_2 | RSG_SS_COV);
  }
}

}  // namespace
