// What the search for outliers and the robust covariance share: a covariance under weights, and its
// inverse, from which the next distances are taken.
#pragma once

#include <algorithm>
#include <cmath>
#include <limits>
#include <type_traits>

#include "frame/scratch.h"
#include "ozr_random.h"
#include "ozr_statistics.h"
#include "statistics/task/observations.h"

namespace ozr {

/// Of the two forms of a service, the one for T.
template <class T, class Doubles, class Floats>
constexpr auto service(Doubles* doubles, Floats* floats) {
  if constexpr (std::is_same_v<T, double>)
    return doubles;
  else
    return floats;
}

/// A task over observations that the library holds, for calls of other estimates.
template <class T>
struct InnerTask : rsgSSTask {
  int64_t p, n, storage;

  InnerTask(const Observations<T>& data, int64_t observation_count, const T* observation_weights)
      : rsgSSTask{},
        p(data.variables),
        n(observation_count),
        storage(data.by_observation() ? RSG_SS_BY_OBSERVATION : RSG_SS_BY_VARIABLE) {
    wide_integers = 1;
    variables = &p, observations = &n, x_storage = &storage;
    x = data.x, weights = observation_weights;
  }
  InnerTask(const InnerTask&) = delete;
};

/// The value that a variable has in all observations of weight, or null where they differ.
template <class T>
const T* constant_value(const Observations<T>& data, int64_t n, const T* weights,
                        int64_t variable) {
  const T* value = nullptr;
  for (int64_t i = 0; i < n; ++i) {
    if (weights != nullptr && weights[i] == 0) continue;
    const T* const x = data.at(variable, i);
    if (value == nullptr) value = x;
    if (!(*x == *value)) return nullptr;
  }
  return value;
}

/// The mean and the unbiased covariance, in full, under the given weights or, with null, all 1.
/// `weight_sums` gets the sum of the weights and that of their squares.
template <class T>
int32_t weighted_covariance(const Observations<T>& data, int64_t n, const T* weights,
                            rsgSSMethod method, const ThreaderTable& threader, T* mean, T* cov,
                            T (&weight_sums)[2]) {
  InnerTask<T> task(data, n, weights);
  const int64_t full = RSG_SS_FULL, p = data.variables;
  weight_sums[0] = weight_sums[1] = 0;
  task.weight_sums = weight_sums;
  task.mean = mean, task.cov = cov, task.cov_storage = &full;
  const int32_t status =
      service<T>(_rsgdSSBasic, _rsgsSSBasic)(&task, RSG_SS_COV, method, &threader);
  // Rounding moves the mean of a constant away from it and gives it some variance.
  for (int64_t j = 0; j < p && status == RSG_SS_OK; ++j) {
    const T* const value = constant_value(data, n, weights, j);
    if (value == nullptr) continue;
    mean[j] = *value;
    for (int64_t i = 0; i < p; ++i) cov[j * p + i] = cov[i * p + j] = 0;
  }
  return status;
}

/// Of a variable that follows from others, rounding leaves up to this share of its variance.
template <class T>
constexpr T least_share = 2e-12;
template <>
constexpr float least_share<float> = 1e-5f;

/// Whether a matrix of correlations, which gets lost, is positive definite beyond rounding.
template <class T>
bool is_definite(int64_t p, T* cor) {
  int64_t info = 0;
  LinearAlgebra<T>::potrf("U", &p, cor, &p, &info);
  for (int64_t j = 0; j < p && info == 0; ++j) {
    const T root = cor[j * (p + 1)];
    if (!(root * root > least_share<T>)) return false;
  }
  return info == 0;
}

/// Makes a full covariance matrix positive definite, where it is not, and then its inverse, of
/// which the lower triangle by rows counts.
///
/// It is tested and repaired as a matrix of correlations: among the variances of variables in
/// unequal units, small eigenvalues are lost. A constant takes the smallest unit of the others.
template <class T>
int32_t repair_and_invert(int64_t p, T* cov) {
  NearScratch<T, 72> room;
  T* const cor = room.take(p * (p + 1));
  if (cor == nullptr) return RSG_SS_NO_MEMORY;
  T* const units = cor + p * p;
  T smallest = std::numeric_limits<T>::infinity();
  for (int64_t j = 0; j < p; ++j) {
    units[j] = std::sqrt(cov[j * (p + 1)]);
    if (units[j] > 0) smallest = std::min(smallest, units[j]);
  }
  for (int64_t j = 0; j < p; ++j)
    if (!(units[j] > 0)) units[j] = std::isfinite(smallest) ? smallest : 1;
  const auto take_correlations = [=] {
    for (int64_t j = 0; j < p; ++j)
      for (int64_t i = 0; i < p; ++i) cor[j * p + i] = cov[j * p + i] / units[j] / units[i];
  };
  take_correlations();
  if (!is_definite(p, cor)) {
    take_correlations();
    // Rounding may lift a missing eigenvalue above 0. This takes it down again.
    const T margin = p > 1 ? 2 * p * least_share<T> : 0;
    for (int64_t j = 0; j < p; ++j) cor[j * (p + 1)] -= margin;
    const int32_t status = service<T>(__rsgdTestCovRank, __rsgsTestCovRank)(p, cor);
    if (status != 0) return status;
    for (int64_t j = 0; j < p; ++j)
      cov[j * (p + 1)] = (cor[j * (p + 1)] + margin) * units[j] * units[j];
  }
  return service<T>(__rsgdInvCov, __rsgsInvCov)(p, cov);
}

}  // namespace ozr
