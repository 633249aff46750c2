// Mean and covariance that wrong observations do not spoil: an S-estimate with the translated
// biweight.
//
// From the initial estimate on, every iteration takes the distances d of the observations, scales
// them so that the middle one is what it should be for normal data, weighs each observation by its
// distance, and takes mean and covariance under these weights w:
//   m = (sum w x) / (sum w),   S = p (sum w (x - m)(x - m)^T) / (sum w d^2).
#include <algorithm>
#include <cmath>

#include "frame/scratch.h"
#include "numeric/loops.h"
#include "ozr_random.h"
#include "statistics/covariance/mah_distance.h"
#include "statistics/order_statistics/quantile.h"
#include "statistics/robust/biweight.h"
#include "statistics/robust/covariance_steps.h"
#include "statistics/robust/initial_estimate.h"
#include "statistics/task/sample_task.h"
#include "statistics/task/symmetric.h"

namespace ozr {

struct RobustParameters {
  double breakdown, rejection = 0.001, accuracy = 0.001;
  int64_t iterations = 100;
};

template <class T>
static RobustParameters read_parameters(const rsgSSTask& task, int64_t p, int64_t n) {
  const double most = static_cast<double>(n - p) * 0.5 / static_cast<double>(n);
  RobustParameters result{most};
  const auto given = static_cast<const T*>(task.robust_parameters);
  if (given == nullptr || count_at(task, task.robust_parameter_count) != 4) return result;
  if (given[0] <= most) result.breakdown = given[0];
  if (given[1] > 0 && given[1] < 1) result.rejection = given[1];
  if (given[2] > 0) result.accuracy = given[2];
  result.iterations = count_parameter(given[3], 0, 100);
  return result;
}

/// Of the distances d and the weights w of the observations.
struct WeightSums {
  double squares = 0;  // sum of w d^2
  double change = 0;   // sum of the squared differences from the weights before
  bool any = false;    // whether a weight isn't 0
};

/// Weighs the observations by their scaled distances. The sums grow in the order of observations.
template <class T>
static WeightSums weigh(int64_t n, const T* distances, T scale,
                        const TranslatedBiweight<T>& biweight, T* weights) {
  double squares = 0, change = 0;
  T largest = 0;
  for_elements<T>(n, [&]<class V>(V, int64_t i) {
    const V d = load<V>(distances + i) * scale, weight = biweight(d), before = load<V>(weights + i);
    store(weight, weights + i);
    for (int lane = 0; lane < lanes_of<V>; ++lane) {
      const T w = lane_of(weight, lane), old = lane_of(before, lane);
      // Distances without weight may be infinite.
      squares += w > 0 ? double{w} * lane_of(d, lane) * lane_of(d, lane) : 0;
      change += (double{w} - old) * (w - old);
      largest = std::max(largest, w);
    }
  });
  return {squares, change, largest > 0};
}

/// Improves a mean and a covariance until the weights settle.
template <class T>
static int32_t iterate(const Observations<T>& data, int64_t n, const RobustParameters& parameters,
                       const ThreaderTable& threader, T* mean, T* S) {
  const int64_t p = data.variables, middle = (n + p + 1) / 2;
  const auto [M, c] = tune_biweight(p, parameters.breakdown, parameters.rejection);
  const TranslatedBiweight<T> biweight{static_cast<T>(M), static_cast<T>(c)};
  const double expected = std::sqrt(__rsgdChi2ICDF(
      static_cast<double>(p), static_cast<double>(middle) / static_cast<double>(n + 1)));

  const Scratch<T> memory(2 * n + selection_room<T>(n));
  DistancePass<T> pass;
  if (!memory || !pass.prepare(data, n, threader)) return RSG_SS_NO_MEMORY;
  T *const distances = memory.get(), *const weights = distances + n, *const work = weights + n;
  std::fill_n(weights, n, T{1});

  // An accuracy so small that its square is 0 leaves the initial estimate as it is.
  const T accuracy = static_cast<T>(parameters.accuracy), least_change = accuracy * accuracy;
  double change = 2.0 * least_change;
  for (int64_t i = 0; i < parameters.iterations && change > least_change; ++i) {
    int32_t status = repair_and_invert(p, S);
    if (status != RSG_SS_OK) return status;
    pass.write(threader, {mean, S}, distances);
    const T scale =
        static_cast<T>(expected / number_of_rank(middle - 1, n, numbers_at(distances), work));

    const WeightSums weighed = weigh(n, distances, scale, biweight, weights);
    change = weighed.change;
    if (!weighed.any) return RSG_SS_FEW_INLIERS;
    T sums[2];
    status = weighted_covariance(data, n, weights, RSG_SS_FAST, threader, mean, S, sums);
    if (status != RSG_SS_OK) return status;
    const double factor = p * (sums[0] - double{sums[1]} / sums[0]) / weighed.squares;
    for (int64_t k = 0; k < p * p; ++k) S[k] = static_cast<T>(S[k] * factor);
  }
  return RSG_SS_OK;
}

template <class T>
static int32_t robust_covariance(const rsgSSTask& task, rsgSSEstimateMask, rsgSSMethod method,
                                 const ThreaderTable* threader) {
  Observations<T> data;
  int64_t n = 0;
  int32_t status = read_enough_observations(task, 2 * count_at(task, task.variables) + 1,
                                            RSG_SS_NO_X_STORAGE, data, n);
  if (status != RSG_SS_OK) return status;
  if (task.robust_mean == nullptr) return RSG_SS_NO_ROBUST_MEAN;
  if (task.robust_cov == nullptr) return RSG_SS_NO_ROBUST_COV;
  int64_t storage = 0;
  status = read_matrix_storage(task, task.robust_cov_storage, storage);
  if (status != RSG_SS_OK) return status;
  if ((method & RSG_SS_ROBUST_COV) == 0) return RSG_SS_BAD_METHOD;

  const int64_t p = data.variables;
  const Scratch<T> memory(p + p * p);
  if (!memory) return RSG_SS_NO_MEMORY;
  T *const mean = memory.get(), *const S = mean + p;
  status = initial_estimate(data, n, *threader, mean, S);
  if (status == RSG_SS_OK)
    status = iterate(data, n, read_parameters<T>(task, p, n), *threader, mean, S);
  if (status != RSG_SS_OK) return status;

  std::copy_n(mean, p, static_cast<T*>(task.robust_mean));
  const SymmetricMatrix<T> cov{static_cast<T*>(task.robust_cov), p, storage};
  for (int64_t j = 0; j < p; ++j)
    for (int64_t i = 0; i <= j; ++i) cov.set(i, j, S[j * p + i]);
  return RSG_SS_OK;
}

}  // namespace ozr

OZR_DEFINE_ESTIMATE(RobustCovariance, robust_covariance)
