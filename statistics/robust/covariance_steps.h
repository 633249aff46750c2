// What the estimates that weigh observations by their distances do between two passes.
#pragma once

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

/// The mean and the unbiased covariance, in full, under the given weights or, with null, all 1.
/// `weight_sums` gets the sum of the weights and that of their squares.
template <class T>
int32_t weighted_covariance(const Observations<T>& data, int64_t n, const T* weights,
                            rsgSSMethod method, const ThreaderTable& threader, T* mean, T* cov,
                            T (&weight_sums)[2]) {
  InnerTask<T> task(data, n, weights);
  const int64_t full = RSG_SS_FULL;
  weight_sums[0] = weight_sums[1] = 0;
  task.weight_sums = weight_sums;
  task.mean = mean, task.cov = cov, task.cov_storage = &full;
  return service<T>(_rsgdSSBasic, _rsgsSSBasic)(&task, RSG_SS_COV, method, &threader);
}

/// Whether a covariance matrix, of which the lower triangle by rows counts, is positive definite
/// beyond rounding. Its correlations tell: among the variances of variables in unequal units, small
/// eigenvalues are lost.
template <class T>
bool is_definite(int64_t p, const T* mean, const T* cov) {
  constexpr T rounding = 100 * std::numeric_limits<T>::epsilon();
  const Scratch<T> cor(p * p);
  if (!cor) return false;
  for (int64_t j = 0; j < p; ++j) {
    const T deviation = std::sqrt(cov[j * (p + 1)]);
    if (!(deviation > rounding * std::fabs(mean[j]))) return false;
    for (int64_t i = 0; i <= j; ++i)
      cor[j * p + i] = cov[j * p + i] / deviation / std::sqrt(cov[i * (p + 1)]);
  }
  int64_t info = 0;
  LinearAlgebra<T>::potrf("U", &p, cor.get(), &p, &info);
  if (info != 0) return false;
  for (int64_t j = 0; j < p; ++j) {
    const T root = cor[j * (p + 1)];
    if (!(root * root > rounding)) return false;
  }
  return true;
}

/// Makes a full covariance matrix positive definite, where it is not, and then its inverse, of
/// which the lower triangle by rows counts.
template <class T>
int32_t repair_and_invert(int64_t p, const T* mean, T* cov) {
  const int32_t status = p > 1 && is_definite(p, mean, cov)
                             ? 0
                             : service<T>(__rsgdTestCovRank, __rsgsTestCovRank)(p, cov);
  return status == 0 ? service<T>(__rsgdInvCov, __rsgsInvCov)(p, cov) : status;
}

}  // namespace ozr
