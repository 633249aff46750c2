// Statistics for tests that run in both precisions: Statistics<T>::basic(...), and tasks in short.
#pragma once

#include <cstdint>
#include <random>
#include <vector>

#include "ozr_statistics.h"

namespace test {

// Only the two specializations below exist, so other types fail to compile.
template <class T>
struct Statistics;
// P is the precision letter pasted into the names: with d, `basic` is _rsgdSSBasic. Typed tests
// can then call either precision by the same name.
#define OZR_TEST_STATISTICS(P, T)                                             \
  template <>                                                                 \
  struct Statistics<T> {                                                      \
    static constexpr auto new_task = __rsg##P##SSNewTask;                     \
    static constexpr auto edit_stream = __rsg##P##SSEditStreamQuantiles;      \
    static constexpr auto basic = _rsg##P##SSBasic;                           \
    static constexpr auto minmax = _rsg##P##SSMinmax;                         \
    static constexpr auto quantiles = _rsg##P##SSQuantiles;                   \
    static constexpr auto stream_quantiles = _rsg##P##SSStreamQuantiles;      \
    static constexpr auto weighted_median = _rsg##P##SSWMedian;               \
    static constexpr auto absolute_deviations = _rsg##P##SSMAD;               \
    static constexpr auto detect_outliers = _rsg##P##SSOutliersDetection;     \
    static constexpr auto robust_covariance = _rsg##P##SSRobustCovariance;    \
    static constexpr auto missing_values = _rsg##P##SSMissingValues;          \
    static constexpr auto group_covariance = _rsg##P##SSPooledCovariance;     \
    static constexpr auto partial_covariance = _rsg##P##SSPartialCovariance;  \
    static constexpr auto repair_correlation = _rsg##P##SSCorParametrization; \
    static constexpr auto distances = _rsg##P##SSMahDistance;                 \
  };
OZR_TEST_STATISTICS(d, double)
OZR_TEST_STATISTICS(s, float)
#undef OZR_TEST_STATISTICS

/// Observations with a task that describes them; its results are set by hand.
template <class T>
struct Data {
  // The task points to these three, so changing one changes what the next call sees.
  int64_t p, n, storage;
  std::vector<T> x, weights;
  rsgSSTask task{};

  Data(int64_t variables, int64_t observations, int64_t x_storage, std::vector<T> values,
       std::vector<T> observation_weights = {})
      : p(variables), n(observations), storage(x_storage), x(values), weights(observation_weights) {
    // The counts above are 64-bit integers, and the library has to be told to read them so.
    task.wide_integers = 1;
    task.variables = &p, task.observations = &n, task.x_storage = &storage, task.x = x.data();
    // Without weights the pointer stays null, and `weight` answers 1 for each observation.
    if (!weights.empty()) task.weights = weights.data();
  }
  // The task of a copy would still point to the numbers of the original.
  Data(const Data&) = delete;

  T at(int64_t variable, int64_t observation) const {
    // With 2 variables and 3 observations, variable 1 of observation 0 is at 3 when stored by
    // variable and at 1 when stored by observation.
    return x[storage == RSG_SS_BY_VARIABLE ? variable * n + observation
                                           : observation * p + variable];
  }
  T weight(int64_t observation) const { return weights.empty() ? 1 : weights[observation]; }
  /// The same values in the other storage.
  std::vector<T> other_storage() const {
    std::vector<T> other(x.size());
    // Reads through `at` and writes with the opposite formula, so the task itself keeps its
    // storage.
    for (int64_t i = 0; i < n; ++i)
      for (int64_t v = 0; v < p; ++v)
        other[storage == RSG_SS_BY_VARIABLE ? i * p + v : v * n + i] = at(v, i);
    return other;
  }
};

/// The same numbers in every call, of the variance 1.
template <class T>
std::vector<T> normal_numbers(int64_t count, double mean = 0) {
  // Seeded anew in each call, so two samples of one mean are not independent: the shorter is the
  // beginning of the longer. Values may differ between standard libraries, which are free in how
  // they form normal numbers.
  std::mt19937_64 random(3);
  std::normal_distribution<double> normal(mean, 1);
  std::vector<T> numbers(count);
  // Drawn as doubles and then rounded, so floats are the same sample.
  for (T& number : numbers) number = static_cast<T>(normal(random));
  return numbers;
}

}  // namespace test
