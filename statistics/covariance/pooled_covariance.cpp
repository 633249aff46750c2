// Means and covariances of groups of observations, and those pooled over all groups.
//
// With W = sum w, W2 = sum w^2 and m = (sum w x) / W over the observations of a group, its
// covariance is C / D for C = sum w (x - m)(x - m)^T and D = W - W2 / W. The pooled covariance
// divides the sum of all C by the sum of all D. Every group is an item of parallel work.
//
// C is taken about the mean as it comes out rounded, m', so that a mean far from 0 costs no digits:
//   C = sum w (x - m')(x - m')^T - e e^T / W  with  e = sum w (x - m').
// All sums are doubles: those of floats would stop to grow at 2^24 observations.
#include <algorithm>
#include <cmath>

#include "frame/scratch.h"
#include "frame/threader.h"
#include "numeric/loops.h"
#include "numeric/two_part.h"
#include "statistics/task/sample_task.h"
#include "statistics/task/symmetric.h"

namespace ozr {

/// Sums over one group or over all: W, D, p sums of w x, and C, of which the lower triangle by rows
/// counts. They stand together, so that groups are pooled in one loop.
struct GroupSums {
  double* all;
  int64_t p;

  static int64_t size(int64_t p) { return 2 + p + p * p; }
  double& weight() const { return all[0]; }
  double& divisor() const { return all[1]; }
  double* sum() const { return all + 2; }
  double* products() const { return all + 2 + p; }
};

template <class T>
struct Grouping {
  const rsgSSTask& task;
  const ThreaderTable& threader;
  Observations<T> data;
  int64_t n;
  bool wants_groups, wants_pooled;
  Scratch<double> memory;  // for each thread the sums of its group and three vectors
  GroupSums pooled;
  double* pooled_errors;    // of all its sums
  Scratch<int64_t> places;  // of the requested groups among the results

  static int64_t size_per_thread(int64_t p) { return GroupSums::size(p) + 3 * p; }
  GroupSums sums_of(int64_t thread) const {
    const int64_t p = data.variables;
    return {memory.get() + thread * size_per_thread(p), p};
  }
};

/// Of more observations than this, a group begins at its first weight above 0; of fewer, at the
/// first that is not 0.
constexpr int64_t most_observations_to_count_all = 200000;

/// The sums over a group, in two passes: the mean, then the products about it.
template <class T>
static void gather(const Grouping<T>& grouping, int64_t group, const GroupSums& sums) {
  const Observations<T>& data = grouping.data;
  const int64_t p = data.variables, n = grouping.n;
  std::fill_n(sums.all, grouping.size_per_thread(p), 0.0);
  double *const m = sums.all + GroupSums::size(p), *const distance = m + p, *const e = distance + p;
  const auto belongs = [&](int64_t i) {
    return integer_at(grouping.task, grouping.task.group_indices, i) == group;
  };
  const auto weight = [&](int64_t i) { return data.weights == nullptr ? 1.0 : data.weights[i]; };
  const bool only_above_0 = n > most_observations_to_count_all;
  int64_t first = 0;
  while (first < n && !(belongs(first) && (only_above_0 ? weight(first) > 0 : weight(first) != 0)))
    ++first;

  double &W = sums.weight(), W2 = 0;
  for (int64_t i = first; i < n; ++i) {
    if (!belongs(i)) continue;
    const double w = weight(i);
    for (int64_t a = 0; a < p; ++a) sums.sum()[a] += *data.at(a, i) * w;
    W += w, W2 += w * w;
  }
  for (int64_t a = 0; a < p; ++a) m[a] = sums.sum()[a] / W;
  for (int64_t i = first; i < n; ++i) {
    if (!belongs(i)) continue;
    for (int64_t a = 0; a < p; ++a) distance[a] = *data.at(a, i) - m[a];
    add_multiple(p, weight(i), distance, e);
    for (int64_t a = 0; a < p; ++a)
      add_multiple(a + 1, distance[a] * weight(i), distance, sums.products() + a * p);
  }
  for (int64_t a = 0; a < p; ++a) add_multiple(a + 1, -e[a] / W, e, sums.products() + a * p);
  sums.divisor() = W - W2 / W;
}

template <class T>
static void write_estimates(const rsgSSTask& task, int64_t p, const GroupSums& sums, T* mean,
                            T* cov, int64_t storage) {
  SymmetricMatrix<T> matrix{cov, p, storage};
  // Packed matrices have no gaps where variables are left out.
  const bool packed = !matrix.is_full();
  if (packed) {
    matrix.p = 0;
    for (int64_t v = 0; v < p; ++v) matrix.p += is_included(task, v);
  }
  for (int64_t j = 0, column = 0; j < p; ++j) {
    if (!is_included(task, j)) continue;
    mean[j] = static_cast<T>(sums.sum()[j] / sums.weight());
    for (int64_t i = 0, row = 0; i <= j; ++i) {
      if (!is_included(task, i)) continue;
      const T value = static_cast<T>(sums.products()[j * p + i] / sums.divisor());
      packed ? matrix.set(row, column, value) : matrix.set(i, j, value);
      ++row;
    }
    ++column;
  }
}

/// Adds the sums of a thread's group to the pooled ones. The errors are kept, so that the order in
/// which the threads come makes no difference.
template <class T>
static void pool(int64_t, int64_t thread, int64_t, void* shared) {
  auto& grouping = *static_cast<Grouping<T>*>(shared);
  const double* const added = grouping.sums_of(thread).all;
  double *const sums = grouping.pooled.all, *const errors = grouping.pooled_errors;
  for_elements<double>(GroupSums::size(grouping.data.variables), [=](auto pack, int64_t i) {
    using V = decltype(pack);
    const auto [sum, error] = exact_sum(load<V>(sums + i), load<V>(added + i));
    store(sum, sums + i);
    store(load<V>(errors + i) + error, errors + i);
  });
}

template <class T>
static void treat_group(int64_t group, int64_t thread, int64_t count, void* shared) {
  const auto& grouping = *static_cast<const Grouping<T>*>(shared);
  const rsgSSTask& task = grouping.task;
  const int64_t p = grouping.data.variables;
  const GroupSums sums = grouping.sums_of(thread);
  gather(grouping, group, sums);

  if (grouping.wants_groups && flag_at(task, task.requested_groups, group)) {
    const int64_t place = grouping.places[group];
    const int64_t storage = integer_at(task, task.group_cov_storage);
    const bool full = SymmetricMatrix<T>{nullptr, p, storage}.is_full();
    write_estimates(task, p, sums, static_cast<T*>(task.group_means) + place * p,
                    static_cast<T*>(task.group_covs) + place * (full ? p * p : p * (p + 1) / 2),
                    storage);
  }
  if (grouping.wants_pooled)
    grouping.threader.run_exclusively(group, thread, count, shared, pool<T>);
}

/// Every group costs a pass over the observations, also one that has none. Where these are more
/// steps than could ever be awaited, the numbers come from a wrong array.
constexpr double most_steps = 1e12;

/// The number of groups; the status is an error when a group or a request makes no sense.
static int32_t count_groups(const rsgSSTask& task, int64_t n, int64_t& groups) {
  groups = 1;
  for (int64_t i = 0; i < n; ++i) {
    const int64_t group = integer_at(task, task.group_indices, i);
    if (group < 0 || static_cast<double>(group) * n > most_steps) return RSG_SS_BAD_GROUP;
    groups = std::max(groups, group + 1);
  }
  for (int64_t g = 0; g < groups && task.requested_groups != nullptr; ++g) {
    const int64_t request = integer_at(task, task.requested_groups, g);
    if (request != 0 && request != 1) return RSG_SS_BAD_GROUP;
  }
  return RSG_SS_OK;
}

template <class T>
static int32_t group_covariance(const rsgSSTask& task, rsgSSEstimateMask estimates,
                                rsgSSMethod method, const ThreaderTable* threader) {
  bool by_variable = true;
  if (const int32_t status = read_storage(task, task.x_storage, by_variable); status != RSG_SS_OK)
    return status;
  if (task.group_indices == nullptr) return RSG_SS_NO_GROUPS;
  const bool wants_pooled = (estimates & RSG_SS_POOLED_COV) != 0;
  const bool wants_groups = (estimates & RSG_SS_GROUP_COVS) != 0;
  if (wants_pooled) {
    if (task.pooled_cov_storage == nullptr) return RSG_SS_NO_POOLED_COV_STORAGE;
    if (task.pooled_cov == nullptr) return RSG_SS_NO_POOLED_COV;
    if (task.pooled_mean == nullptr) return RSG_SS_NO_POOLED_MEAN;
  }
  if (wants_groups) {
    if (task.group_cov_storage == nullptr) return RSG_SS_NO_GROUP_COV_STORAGE;
    if (task.requested_groups == nullptr) return RSG_SS_NO_GROUPS;
    if (task.group_covs == nullptr) return RSG_SS_NO_GROUP_COVS;
    if (task.group_means == nullptr) return RSG_SS_NO_GROUP_MEANS;
  }
  if ((method & RSG_SS_ONE_PASS) == 0) return RSG_SS_BAD_METHOD;

  Grouping<T> grouping{task, *threader, {}, 0, wants_groups, wants_pooled};
  int32_t status = read_observations(task, grouping.data, grouping.n);
  // No observations make one group, of which there is no mean.
  if (status == RSG_SS_NO_OBSERVATIONS && task.observations != nullptr)
    grouping.n = 0, status = RSG_SS_OK;
  int64_t groups = 0;
  if (status == RSG_SS_OK) status = count_groups(task, grouping.n, groups);
  if (status != RSG_SS_OK) return status;

  const int64_t p = grouping.data.variables, size = GroupSums::size(p);
  const int64_t threads = p <= 10 ? 1 : offered_threads(*threader);
  if (!grouping.memory.allocate(threads * grouping.size_per_thread(p) + 2 * size))
    return RSG_SS_NO_MEMORY;
  if (wants_groups) {
    if (!grouping.places.allocate(groups)) return RSG_SS_NO_MEMORY;
    for (int64_t g = 0, place = 0; g < groups; ++g)
      grouping.places[g] = flag_at(task, task.requested_groups, g) ? place++ : place;
  }
  const GroupSums pooled = grouping.pooled = grouping.sums_of(threads);
  double* const errors = grouping.pooled_errors = pooled.all + size;
  std::fill_n(pooled.all, 2 * size, 0.0);

  threader->run_loop(groups, threads, &grouping, treat_group<T>);
  // Infinite sums have no error.
  for (int64_t i = 0; i < size; ++i)
    if (std::isfinite(errors[i])) pooled.all[i] += errors[i];
  if (wants_pooled)
    write_estimates(task, p, pooled, static_cast<T*>(task.pooled_mean),
                    static_cast<T*>(task.pooled_cov), integer_at(task, task.pooled_cov_storage));
  return RSG_SS_OK;
}

}  // namespace ozr

OZR_DEFINE_ESTIMATE(PooledCovariance, group_covariance)
