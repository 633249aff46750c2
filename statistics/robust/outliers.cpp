// Finds outliers by a subset of observations that grows from a few near the centre.
//
// Mean and covariance of the subset give every observation a distance. The next subset are those
// nearer than
//   (1 + (p + 1)/(n - p) + 2/(n - 1 - 3p) + max(0, (h - r)/(h + r))) chi,   h = (n + p + 1)/2,
// where r is the size of the subset and chi^2 a quantile of the chi-square distribution. It ends
// when the size settles; what is not in the last subset is an outlier.
//
// The first few may lie so close together that the subset hardly grows. Where it settles below half
// of all observations, it goes on once from the half that is nearest to it.
#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "frame/scratch.h"
#include "statistics/covariance/mah_distance.h"
#include "statistics/robust/covariance_steps.h"
#include "statistics/task/sample_task.h"

namespace ozr {

struct OutlierParameters {
  bool from_median = true;
  double share = 0.05, change = 0.005;
};

template <class T>
static OutlierParameters read_parameters(const rsgSSTask& task) {
  OutlierParameters result;
  const auto given = static_cast<const T*>(task.outlier_parameters);
  if (given == nullptr || count_at(task, task.outlier_parameter_count) != 3) return result;
  result.from_median = std::trunc(given[0]) != 1;
  if (given[1] >= 0 && given[1] <= 1) result.share = given[1];
  if (given[2] > 0) result.change = given[2];
  return result;
}

template <class T>
struct OutlierSearch {
  const Observations<T>& data;
  int64_t n;
  const ThreaderTable& threader;
  T* weights;  // 0 for outliers
  T* centre;
  T* matrix;  // the covariance of what is no outlier, then its inverse

  T own_weight(int64_t i) const { return data.weights == nullptr ? 1 : data.weights[i]; }
  int32_t take_centre(const T* of_weights) const {
    T sums[2];
    const int32_t status =
        weighted_covariance(data, n, of_weights, RSG_SS_ONE_PASS, threader, centre, matrix, sums);
    return status == RSG_SS_OK ? repair_and_invert(data.variables, matrix) : status;
  }
  int32_t take_medians() const {
    InnerTask<T> task(data, n, data.weights);
    const int64_t one = 1;
    const T half = 0.5;
    task.quantile_order_count = &one, task.quantile_orders = &half, task.quantiles = centre;
    const auto medians = data.weights != nullptr ? service<T>(_rsgdSSWMedian, _rsgsSSWMedian)
                                                 : service<T>(_rsgdSSQuantiles, _rsgsSSQuantiles);
    return medians(&task, RSG_SS_QUANTILES, RSG_SS_FAST, &threader);
  }
  T plain_distance(int64_t i) const {
    T square = 0;
    for (int64_t v = 0; v < data.variables; ++v) {
      const T distance = *data.at(v, i) - centre[v];
      square += distance * distance;
    }
    return std::sqrt(square);
  }
};

/// Of equal distances, the one in the first place counts as the farthest.
struct Candidate {
  double distance;
  int64_t place;  // 0, -1, -2, ...
  int64_t observation;
  auto operator<=>(const Candidate&) const = default;
};

/// Gives the nearest observations their weights, as many as there are candidates. Whoever comes
/// nearer than the farthest candidate takes its place.
template <class T>
static void choose_nearest(const OutlierSearch<T>& search, const T* distances,
                           Candidate* candidates, int64_t size) {
  Candidate* const end = candidates + size;
  for (int64_t i = 0; i < size; ++i) candidates[i] = {distances[i], -i, i};
  std::make_heap(candidates, end);
  for (int64_t i = size; i < search.n; ++i) {
    if (!(distances[i] < candidates->distance)) continue;
    std::pop_heap(candidates, end);
    end[-1].distance = distances[i], end[-1].observation = i;
    std::push_heap(candidates, end);
  }
  for (const Candidate* kept = candidates; kept != end; ++kept)
    search.weights[kept->observation] = search.own_weight(kept->observation);
}

/// The first subset: so many observations near the median or the mean.
template <class T>
static int32_t choose_start(const OutlierSearch<T>& search, bool from_median,
                            const DistancePass<T>& pass, int64_t size) {
  const Scratch<T> distances(search.n);
  const Scratch<Candidate> candidates(size);
  if (!distances || !candidates) return RSG_SS_NO_MEMORY;
  std::fill_n(search.weights, search.n, T{0});
  const int32_t status =
      from_median ? search.take_medians() : search.take_centre(search.data.weights);
  if (status != RSG_SS_OK) return status;
  if (from_median)
    each_thread(search.threader, pass.threads(), [&](int64_t thread) {
      const int64_t end = search.n * (thread + 1) / pass.threads();
      for (int64_t i = search.n * thread / pass.threads(); i < end; ++i)
        distances[i] = search.plain_distance(i);
    });
  else
    pass.write(search.threader, {search.centre, search.matrix}, distances.get());
  choose_nearest(search, distances.get(), candidates.get(), size);
  return RSG_SS_OK;
}

/// Two subsets could follow each other for ever.
constexpr int most_iterations = 1000;

template <class T>
static int32_t search_outliers(const OutlierSearch<T>& search,
                               const OutlierParameters& parameters) {
  const Observations<T>& data = search.data;
  const int64_t n = search.n, start_size = 5 * data.variables;
  DistancePass<T> pass;
  if (!pass.prepare(data, n, search.threader)) return RSG_SS_NO_MEMORY;
  const Scratch<int64_t> counts(pass.threads());
  if (!counts) return RSG_SS_NO_MEMORY;
  int32_t status = choose_start(search, parameters.from_median, pass, start_size);
  if (status != RSG_SS_OK) return status;

  const auto p = static_cast<double>(data.variables), h = (n + p + 1) / 2;
  const double chi = std::sqrt(__rsgdChi2ICDF(p, 1 - parameters.share));
  const double correction = 1 + (p + 1) / (n - p) + 2 / (n - 1 - 3 * p);
  const auto take_nearer = [&](T limit) {
    std::fill_n(counts.get(), pass.threads(), 0);
    pass.run(search.threader, {search.centre, search.matrix},
             [&](int64_t thread, int64_t first, int64_t count, const T* distances) {
               int64_t inside = 0;
               for (int64_t k = 0; k < count; ++k) {
                 const bool is_near = distances[k] < limit;
                 search.weights[first + k] = is_near ? search.own_weight(first + k) : 0;
                 inside += is_near;
               }
               counts[thread] += inside;
             });
    return std::accumulate(counts.get(), counts.get() + pass.threads(), int64_t{0});
  };
  int64_t size = start_size;
  bool had_half = false;
  for (int i = 0; i < most_iterations; ++i) {
    status = search.take_centre(search.weights);
    if (status != RSG_SS_OK) return status;
    const auto r = static_cast<double>(size);
    size = take_nearer(static_cast<T>((correction + std::max(0.0, (h - r) / (h + r))) * chi));
    const bool has_settled = size == 0 || size == n || std::fabs(size - r) / r < parameters.change;
    if (!has_settled) continue;
    if (size == 0 || 2 * size >= n || had_half) break;
    T *const distances = search.weights, *const middle = distances + n / 2;
    pass.write(search.threader, {search.centre, search.matrix}, distances);
    std::nth_element(distances, middle, distances + n);
    // All that are as far come along: there may be many.
    size = take_nearer(std::nextafter(*middle, std::numeric_limits<T>::infinity()));
    had_half = true;
  }
  return size > start_size ? RSG_SS_OK : RSG_SS_FEW_INLIERS;
}

template <class T>
static int32_t detect_outliers(const rsgSSTask& task, rsgSSEstimateMask, rsgSSMethod method,
                               const ThreaderTable* threader) {
  Observations<T> data;
  int64_t n = 0;
  const int32_t status = read_enough_observations(task, 5 * count_at(task, task.variables),
                                                  RSG_SS_BAD_STORAGE, data, n);
  if (status != RSG_SS_OK) return status;
  if (task.outlier_weights == nullptr) return RSG_SS_NO_OUTLIER_WEIGHTS;
  if ((method & RSG_SS_FIND_OUTLIERS) == 0) return RSG_SS_BAD_METHOD;
  const int64_t p = data.variables;
  const Scratch<T> memory(p + p * p);
  if (!memory) return RSG_SS_NO_MEMORY;
  const OutlierSearch<T> search{
      data, n, *threader, static_cast<T*>(task.outlier_weights), memory.get(), memory.get() + p};
  return search_outliers(search, read_parameters<T>(task));
}

}  // namespace ozr

OZR_DEFINE_ESTIMATE(OutliersDetection, detect_outliers)
