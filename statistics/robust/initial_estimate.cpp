// The orthogonalised estimate of Gnanadesikan and Kettenring, reweighted.
//
// Every variable x_j is scaled by its robust scale s_j. The robust scales of sums and differences
// of two scaled variables give their covariance,
//   U_jk = (s(y_j + y_k)^2 - s(y_j - y_k)^2) / 4,
// and the eigenvectors of U are directions in which robust locations and scales are taken again.
// With them every observation has a distance, and those that are near give the estimate.
#include "statistics/robust/initial_estimate.h"

#include <algorithm>
#include <cmath>

#include "frame/scratch.h"
#include "frame/threader.h"
#include "numeric/loops.h"
#include "statistics/order_statistics/quantile.h"
#include "statistics/robust/covariance_steps.h"

namespace ozr {

template <class T>
struct RobustScale {
  T location, scale;
  T inverse() const { return scale > 0 ? 1 / scale : 0; }
};

/// The sum of what the formula makes of each value, in doubles but for short stretches.
template <class T, class Formula>
static double sum_of(int64_t n, const T* x, Formula formula) {
  using V = PackOf<T>;
  constexpr int64_t stretch = 256, lanes = lanes_of<V>;
  double sum = 0;
  int64_t i = 0;
  while (i + lanes <= n) {
    V part = {};
    for (const int64_t end = std::min(i + stretch, n); i + lanes <= end; i += lanes)
      part += formula(load<V>(x + i));
    for (int lane = 0; lane < lanes; ++lane) sum += part[lane];
  }
  for (; i < n; ++i) sum += formula(x[i]);
  return sum;
}

/// Location: the mean of values within 4.5 median deviations of the median, the farther the less
/// weight. Scale: the root of the mean square distance from it, distances beyond 3 cut off there.
template <class T>
static RobustScale<T> robust_scale(int64_t n, const T* x, T* work) {
  const T median = quantile_of(T{0.5}, n, x, work);
  transform(n, x, work, [=](auto value) { return magnitude(value - median); });
  const T deviation = quantile_of(T{0.5}, n, work, work),
          inverse = deviation > 0 ? 1 / deviation : 0;

  const auto weight = [=]<class V>(V value) {
    const V u = (value - median) * (inverse / T{4.5}), rest = larger(1 - u * u, all_lanes<V>(0));
    return V(rest * rest);
  };
  const double weight_sum = sum_of(n, x, weight);
  const double sum = sum_of(n, x, [=](auto value) { return weight(value) * value; });
  const T location = static_cast<T>(sum / weight_sum);
  const double squares = sum_of(n, x, [=]<class V>(V value) {
    const V distance = (value - location) * inverse;
    return smaller(V(distance * distance), all_lanes<V>(9));
  });
  return {location, static_cast<T>(deviation * std::sqrt(squares / static_cast<double>(n)))};
}

/// Memory of the threads: three vectors of n elements each.
template <class T>
struct ThreadVectors {
  int64_t n, threads;
  Scratch<T> memory;
  T* of(int64_t thread, int k) const { return memory.get() + (3 * thread + k) * n; }
};

/// The directions, by rows of V, in which the scaled variables are robustly uncorrelated.
template <class T>
static int32_t find_directions(const Observations<T>& data, const ThreadVectors<T>& vectors,
                               const ThreaderTable& threader, T* V) {
  const int64_t p = data.variables, n = vectors.n, work_size = 34 * p;
  const Scratch<T> memory(2 * p + work_size);
  if (!memory) return RSG_SS_NO_MEMORY;
  T *const inverse_scale = memory.get(), *const eigenvalues = inverse_scale + p;
  each_item(threader, p, vectors.threads, [&](int64_t j, int64_t thread) {
    T* const x = vectors.of(thread, 0);
    for (int64_t i = 0; i < n; ++i) x[i] = *data.at(j, i);
    inverse_scale[j] = robust_scale(n, x, vectors.of(thread, 1)).inverse();
  });
  each_item(threader, p * p, vectors.threads, [&](int64_t item, int64_t thread) {
    const int64_t j = item / p, k = item % p;
    if (k == j) V[item] = 1;
    if (k >= j) return;
    T* const y = vectors.of(thread, 0);
    const auto scale_of = [&](T factor_j, T factor_k) {
      for (int64_t i = 0; i < n; ++i) y[i] = factor_j * *data.at(j, i) + factor_k * *data.at(k, i);
      return robust_scale(n, y, vectors.of(thread, 1)).scale;
    };
    const T of_sum = scale_of(inverse_scale[j], inverse_scale[k]);
    const T of_difference = scale_of(inverse_scale[j], -inverse_scale[k]);
    V[item] = (of_sum * of_sum - of_difference * of_difference) / 4;
  });
  int64_t info = 0;
  LinearAlgebra<T>::syev("V", "U", &p, V, &p, eigenvalues, eigenvalues + p, &work_size, &info);
  if (info != 0) return RSG_SS_ROBUST_EIGENVALUES_FAILED;
  for (int64_t k = 0; k < p; ++k)
    for (int64_t j = 0; j < p; ++j) V[k * p + j] *= inverse_scale[j];
  return RSG_SS_OK;
}

/// Adds up the squared distances of the observations in every direction: of(0, 2) gets them.
template <class T>
static void add_distances(const Observations<T>& data, const ThreadVectors<T>& vectors,
                          const ThreaderTable& threader, const T* V) {
  const int64_t p = data.variables, n = vectors.n, threads = vectors.threads;
  each_thread(threader, threads, [&](int64_t thread) {
    T *const z = vectors.of(thread, 0), *const sum = vectors.of(thread, 2);
    std::fill_n(sum, n, T{0});
    for (int64_t k = p * thread / threads; k < p * (thread + 1) / threads; ++k) {
      const T one = 1, zero = 0;
      const int64_t step = 1;
      if (data.by_observation())
        LinearAlgebra<T>::gemv("T", &p, &n, &one, data.x, &p, V + k * p, &step, &zero, z, &step);
      else
        LinearAlgebra<T>::gemv("N", &n, &p, &one, data.x, &n, V + k * p, &step, &zero, z, &step);
      const RobustScale<T> scale = robust_scale(n, z, vectors.of(thread, 1));
      for (int64_t i = 0; i < n; ++i) {
        const T distance = (z[i] - scale.location) * scale.inverse();
        sum[i] += distance * distance;
      }
    }
  });
  T* const total = vectors.of(0, 2);
  for (int64_t thread = 1; thread < threads; ++thread)
    for (int64_t i = 0; i < n; ++i) total[i] += vectors.of(thread, 2)[i];
}

constexpr int64_t most_vector_bytes = 10000000;

template <class T>
int32_t initial_estimate(const Observations<T>& data, int64_t n, const ThreaderTable& threader,
                         T* mean, T* cov) {
  const int64_t p = data.variables;
  const int64_t room = most_vector_bytes / (3 * static_cast<int64_t>(sizeof(T)) * n);
  const int64_t threads = std::min(offered_threads(threader), std::max<int64_t>(1, room));
  ThreadVectors<T> vectors{n, threads, {}};
  if (!vectors.memory.allocate(threads * 3 * n)) return RSG_SS_NO_MEMORY;
  // The covariance has room for the directions until it is known itself.
  if (const int32_t status = find_directions(data, vectors, threader, cov); status != RSG_SS_OK)
    return status;
  add_distances(data, vectors, threader, cov);

  T *const distances = vectors.of(0, 2), *const work = vectors.of(0, 0);
  const auto chi_square = [&](double share) {
    return __rsgdChi2ICDF(static_cast<double>(p), share);
  };
  const T limit =
      static_cast<T>(quantile_of(T{0.5}, n, distances, work) * chi_square(0.9) / chi_square(0.5));
  T* const weights = distances;
  for (int64_t i = 0; i < n; ++i) weights[i] = distances[i] < limit;
  if (std::count(weights, weights + n, T{1}) == 0) return RSG_SS_FEW_INLIERS;
  T sums[2];
  if (const int32_t status =
          weighted_covariance(data, n, weights, RSG_SS_FAST, threader, mean, cov, sums);
      status != RSG_SS_OK)
    return status;
  const T biased = (sums[0] - sums[1] / sums[0]) / sums[0];
  for (int64_t i = 0; i < p * p; ++i) cov[i] *= biased;
  return RSG_SS_OK;
}

template int32_t initial_estimate(const Observations<double>&, int64_t, const ThreaderTable&,
                                  double*, double*);
template int32_t initial_estimate(const Observations<float>&, int64_t, const ThreaderTable&, float*,
                                  float*);

}  // namespace ozr
