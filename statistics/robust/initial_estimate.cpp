// The orthogonalised estimate of Gnanadesikan and Kettenring, reweighted.
//
// Every variable x_j is scaled by its robust scale s_j. The robust scales of sums and differences
// of two scaled variables give their covariance,
//   U_jk = (s(y_j + y_k)^2 - s(y_j - y_k)^2) / 4,
// and the eigenvectors of U are directions in which robust locations and scales are taken again.
// With them every observation has a distance, and those that are near give the estimate.
#include "statistics/robust/initial_estimate.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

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

/// The sums of what `terms` makes of each place, in doubles but for short stretches. Two stretches
/// at a time are added up side by side: alone, each addition would wait for the one before.
template <int count, class T, class Terms>
static std::array<double, count> sums_of(int64_t n, Terms terms) {
  using V = PackOf<T>;
  using Parts = std::array<V, count>;
  constexpr int64_t stretch = 256, lanes = lanes_of<V>;
  std::array<double, count> sums = {};
  const auto add = [&](const Parts& parts) {
    for (int k = 0; k < count; ++k)
      for (int lane = 0; lane < lanes; ++lane) sums[k] += parts[k][lane];
  };
  const auto grow = [=](Parts& parts, int64_t i) {
    const Parts more = terms(V(), i);
    for (int k = 0; k < count; ++k) parts[k] += more[k];
  };
  int64_t i = 0;
  for (; i + 2 * stretch <= n; i += stretch) {
    Parts first = {}, second = {};
    for (const int64_t end = i + stretch; i < end; i += lanes)
      grow(first, i), grow(second, i + stretch);
    add(first), add(second);
  }
  while (i + lanes <= n) {
    Parts parts = {};
    for (const int64_t end = std::min(i + stretch, n); i + lanes <= end; i += lanes) grow(parts, i);
    add(parts);
  }
  for (; i < n; ++i) {
    const std::array<T, count> last = terms(T(), i);
    for (int k = 0; k < count; ++k) sums[k] += last[k];
  }
  return sums;
}

/// Location: the mean of values within 4.5 median deviations of the median, the farther the less
/// weight. Scale: the root of the mean square distance from it, distances beyond 3 cut off there.
template <class T, class Values>
static RobustScale<T> robust_scale(int64_t n, Values values, const Spread<T>& spread) {
  const T median = spread.median, deviation = spread.deviation;
  const T inverse = deviation > 0 ? 1 / deviation : 0;
  const auto [weight_sum, sum] = sums_of<2, T>(n, [=]<class V>(V pack, int64_t i) {
    const V value = values(pack, i), u = (value - median) * (inverse / T{4.5});
    const V rest = larger(1 - u * u, all_lanes<V>(0)), weight = rest * rest;
    return std::array<V, 2>{weight, weight * value};
  });
  const T location = static_cast<T>(sum / weight_sum);
  const auto [squares] = sums_of<1, T>(n, [=]<class V>(V pack, int64_t i) {
    const V distance = (values(pack, i) - location) * inverse;
    return std::array<V, 1>{smaller(V(distance * distance), all_lanes<V>(9))};
  });
  return {location, static_cast<T>(deviation * std::sqrt(squares / static_cast<double>(n)))};
}

/// Memory of the threads: a vector of n numbers, another, and room to select among them.
template <class T>
struct ThreadVectors {
  int64_t n, threads;
  Scratch<T> memory;

  int64_t size() const { return 2 * n + selection_room<T>(n); }
  T* of(int64_t thread) const { return memory.get() + thread * size(); }
  T* total_of(int64_t thread) const { return of(thread) + n; }
  T* work_of(int64_t thread) const { return of(thread) + 2 * n; }
};

/// The variables, divided by their robust scales. Where no value is farther than 16 from the
/// location, there are steps too: those of sums and differences are sums and differences of steps.
template <class T>
struct ScaledVariables {
  struct Variable {
    T inverse_scale, location;
    bool has_steps;
  };
  static constexpr int steps_per_unit = 1024;

  int64_t p, n;
  Scratch<T> values;
  Scratch<int16_t> steps;
  Scratch<Variable> variables;

  bool allocate() {
    return values.allocate(p * n) && steps.allocate(p * n) && variables.allocate(p);
  }
  void take(const Observations<T>& data, int64_t j, T* work) const {
    T* const z = values.get() + j * n;
    with_numbers(data.at(j, 0), data.observation_stride, [=, n = n](auto values) {
      for_elements<T>(n, [=](auto pack, int64_t i) { store(values(pack, i), z + i); });
    });
    const RobustScale<T> scale =
        robust_scale(n, numbers_at(z), median_spread(n, numbers_at(z), work));
    const T inverse = scale.inverse(), location = scale.location * inverse;
    transform(n, z, z, [=](auto x) { return inverse * x; });

    // Sums have to be as exact as steps.
    constexpr T largest = T{0.1} / (steps_per_unit * std::numeric_limits<T>::epsilon());
    constexpr int last = 16383;
    int16_t* const to = steps.get() + j * n;
    const bool has_steps = n >= many_numbers && std::fabs(location) < largest &&
                           write_steps(n, Stairs<T>{location, steps_per_unit}, numbers_at(z), to) &&
                           count_below(n, to, -last) == 0 && count_below(n, to, last + 1) == n;
    variables[j] = {inverse, location, has_steps};
  }

  /// The robust scale of y_j + sign y_k.
  template <int sign>
  T scale_of(int64_t j, int64_t k, T* work) const {
    const T *const x = values.get() + j * n, *const y = values.get() + k * n;
    const auto sum = [=]<class V>(V, int64_t i) {
      return sign > 0 ? load<V>(x + i) + load<V>(y + i) : load<V>(x + i) - load<V>(y + i);
    };
    const Variable &first = variables[j], &second = variables[k];
    if (!first.has_steps || !second.has_steps)
      return robust_scale(n, sum, median_spread(n, sum, work)).scale;
    const Selection<T, decltype(sum)> selection{n, sum, work};
    add_steps<sign>(n, steps.get() + j * n, steps.get() + k * n, selection.steps());
    // As if the variables were normal and independent.
    const Stairs<T> stairs{first.location + sign * second.location, steps_per_unit, 0.5,
                           3.54 * steps_per_unit};
    return robust_scale(n, sum, spread_on_steps(selection, stairs, 5)).scale;
  }
};

/// The directions, by rows of V, in which the scaled variables are robustly uncorrelated.
template <class T>
static int32_t find_directions(const Observations<T>& data, const ThreadVectors<T>& vectors,
                               const ThreaderTable& threader, T* V) {
  const int64_t p = data.variables, work_size = 34 * p;
  const Scratch<T> memory(p + work_size);
  ScaledVariables<T> scaled{p, vectors.n};
  if (!memory || !scaled.allocate()) return RSG_SS_NO_MEMORY;
  each_item(threader, p, vectors.threads,
            [&](int64_t j, int64_t thread) { scaled.take(data, j, vectors.work_of(thread)); });
  each_item(threader, p * p, vectors.threads, [&](int64_t item, int64_t thread) {
    const int64_t j = item / p, k = item % p;
    if (k == j) V[item] = 1;
    if (k >= j) return;
    const T of_sum = scaled.template scale_of<1>(j, k, vectors.work_of(thread));
    const T of_difference = scaled.template scale_of<-1>(j, k, vectors.work_of(thread));
    V[item] = (of_sum * of_sum - of_difference * of_difference) / 4;
  });
  T* const eigenvalues = memory.get();
  int64_t info = 0;
  LinearAlgebra<T>::syev("V", "U", &p, V, &p, eigenvalues, eigenvalues + p, &work_size, &info);
  if (info != 0) return RSG_SS_ROBUST_EIGENVALUES_FAILED;
  // A variable without scale has a direction of its own. What rounding leaves there of the others
  // is no direction in which to measure.
  for (int64_t k = 0; k < p; ++k) {
    T* const direction = V + k * p;
    T measured = 0;
    for (int64_t j = 0; j < p; ++j)
      if (scaled.variables[j].inverse_scale != 0) measured += direction[j] * direction[j];
    const bool is_noise = measured < std::numeric_limits<T>::epsilon();
    for (int64_t j = 0; j < p; ++j)
      direction[j] *= is_noise ? 0 : scaled.variables[j].inverse_scale;
  }
  return RSG_SS_OK;
}

/// Adds up the squared distances of the observations in every direction: total_of(0) gets them.
template <class T>
static void add_distances(const Observations<T>& data, const ThreadVectors<T>& vectors,
                          const ThreaderTable& threader, const T* V) {
  const int64_t p = data.variables, n = vectors.n, threads = vectors.threads;
  each_thread(threader, threads, [&](int64_t thread) {
    T *const z = vectors.of(thread), *const total = vectors.total_of(thread);
    std::fill_n(total, n, T{0});
    for (int64_t k = p * thread / threads; k < p * (thread + 1) / threads; ++k) {
      const T one = 1, zero = 0;
      const int64_t step = 1;
      if (data.by_observation())
        LinearAlgebra<T>::gemv("T", &p, &n, &one, data.x, &p, V + k * p, &step, &zero, z, &step);
      else
        LinearAlgebra<T>::gemv("N", &n, &p, &one, data.x, &n, V + k * p, &step, &zero, z, &step);
      const auto values = numbers_at(z);
      const RobustScale<T> scale =
          robust_scale(n, values, median_spread(n, values, vectors.work_of(thread)));
      transform(n, z, total, total,
                [location = scale.location, inverse = scale.inverse()]<class V>(V value, V sum) {
                  const V distance = (value - location) * inverse;
                  return V(sum + distance * distance);
                });
    }
  });
  T* const total = vectors.total_of(0);
  for (int64_t thread = 1; thread < threads; ++thread)
    for (int64_t i = 0; i < n; ++i) total[i] += vectors.total_of(thread)[i];
}

constexpr int64_t most_vector_bytes = 10000000;

template <class T>
int32_t initial_estimate(const Observations<T>& data, int64_t n, const ThreaderTable& threader,
                         T* mean, T* cov) {
  const int64_t p = data.variables;
  const int64_t room = most_vector_bytes / (3 * static_cast<int64_t>(sizeof(T)) * n);
  const int64_t threads = std::min(offered_threads(threader), std::max<int64_t>(1, room));
  ThreadVectors<T> vectors{n, threads, {}};
  if (!vectors.memory.allocate(threads * vectors.size())) return RSG_SS_NO_MEMORY;
  // The covariance has room for the directions until it is known itself.
  if (const int32_t status = find_directions(data, vectors, threader, cov); status != RSG_SS_OK)
    return status;
  add_distances(data, vectors, threader, cov);

  T* const distances = vectors.total_of(0);
  const auto chi_square = [&](double share) {
    return __rsgdChi2ICDF(static_cast<double>(p), share);
  };
  const T median = median_of(n, numbers_at(distances), vectors.work_of(0));
  const T limit = static_cast<T>(median * chi_square(0.9) / chi_square(0.5));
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
