// What the search for outliers and the robust covariance share: a covariance under weights, and its
// inverse, from which the next distances are taken.
#pragma once

#include <algorithm>
#include <cmath>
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

/// Rounding may leave up to this share of a variance, or eigenvalue of correlations, that is 0.
template <class T>
constexpr T least_share = 1e-12;
template <>
constexpr float least_share<float> = 5e-6f;

/// Whether every variable has variance that those before it don't explain. `factor` has room for a
/// matrix.
template <class T>
bool is_definite(int64_t p, const T* cov, T* factor) {
  int64_t info = 0;
  std::copy_n(cov, p * p, factor);
  LinearAlgebra<T>::potrf("U", &p, factor, &p, &info);
  for (int64_t j = 0; j < p && info == 0; ++j) {
    const T root = factor[j * (p + 1)];
    if (!(root * root > least_share<T> * cov[j * (p + 1)])) return false;
  }
  return info == 0;
}

/// Adds a hundredth of the first eigenvalue above 0 to every variance. How many eigenvalues are 0
/// doesn't depend on the units, so the correlations tell. `work` has room for p + 4 rows.
template <class T>
int32_t repair(int64_t p, T* cov, T* work) {
  T *const eigenvalues = work + p * p, *const end = eigenvalues + p;
  const auto variance = [=](int64_t j) -> T& { return cov[j * (p + 1)]; };
  const auto take_eigenvalues = [=](auto unit) {
    for (int64_t j = 0; j < p; ++j)
      for (int64_t i = 0; i < p; ++i) work[j * p + i] = cov[j * p + i] / unit(j) / unit(i);
    const int64_t size = 3 * p;
    int64_t info = 0;
    LinearAlgebra<T>::syev("N", "L", &p, work, &p, eigenvalues, end, &size, &info);
    return info == 0;
  };

  if (!take_eigenvalues([=](int64_t j) { return variance(j) > 0 ? std::sqrt(variance(j)) : 1; }))
    return RSG_COV_EIGENVALUES_FAILED;
  const int64_t missing = std::count_if(eigenvalues, end, [](T w) { return w <= least_share<T>; });
  if (missing == p) return service<T>(__rsgdTestCovRank, __rsgsTestCovRank)(p, cov);
  if (!take_eigenvalues([](int64_t) { return 1; })) return RSG_COV_EIGENVALUES_FAILED;
  T first = eigenvalues[missing];
  // Beside far larger ones it is lost in rounding, but then it is about the smallest variance.
  if (!(first > least_share<T> * end[-1])) {
    first = end[-1];
    for (int64_t j = 0; j < p; ++j)
      if (variance(j) > 0) first = std::min(first, variance(j));
  }
  // What rounding would take back repairs nothing.
  for (int64_t j = 0; j < p; ++j)
    variance(j) += std::max(first / 100, least_share<T> * variance(j));
  return RSG_SS_OK;
}

/// Makes a full covariance matrix positive definite, where it is not, and then its inverse, of
/// which the lower triangle by rows counts.
template <class T>
int32_t repair_and_invert(int64_t p, T* cov) {
  NearScratch<T, 96> memory;
  T* const work = memory.take(p * (p + 4));
  if (work == nullptr) return RSG_SS_NO_MEMORY;
  const int32_t status = is_definite(p, cov, work) ? RSG_SS_OK : repair(p, cov, work);
  return status == RSG_SS_OK ? service<T>(__rsgdInvCov, __rsgsInvCov)(p, cov) : status;
}

}  // namespace ozr
