// Each thread takes a slice of the observations and cuts it into runs. A run begins with empty
// moments, and finished runs are merged. With fa = Wa/W, fb = Wb/W, d = mb - ma and h = Wa fb,
//   M2 = M2a + M2b + d^2 h
//   M3 = M3a + M3b + d^3 h (fa - fb) + 3 d (fa M2b - fb M2a)
//   M4 = M4a + M4b + d^4 h (fa^2 - fa fb + fb^2)
//        + 6 d^2 (fa^2 M2b + fb^2 M2a) + 4 d (fa M3b - fb M3a)
//   C  = Ca + Cb + h d d^T
// and averages are fa a + fb b.
#include "statistics/moments/accumulate.h"

#include <limits>

#include "frame/bindings.h"
#include "frame/scratch.h"
#include "frame/threader.h"
#include "numeric/loops.h"
#include "ozr_statistics.h"

namespace ozr {

/// Sums of floats lose the digits of what is added once they are long: beyond 2^24 observations not
/// even the count would grow.
template <class T>
constexpr int64_t run_length = std::numeric_limits<int64_t>::max();
template <>
constexpr int64_t run_length<float> = 4096;

constexpr int64_t least_rows_per_thread = 1000;

/// Adds b to a. With a given mean both have the same.
template <class T>
static void merge(int64_t p, Moments<T>& a, const Moments<T>& b) {
  const T W = a.weight + b.weight, fa = a.weight / W, fb = b.weight / W, h = a.weight * fb;
  const auto distance = [&](int64_t v) { return b.of[mean][v] - a.of[mean][v]; };
  if (a.cross != nullptr) {
    for (int64_t j = 0; j < p; ++j) {
      const T scaled = h * distance(j);
      for (int64_t k = 0; k <= j; ++k)
        a.cross[j * p + k] += b.cross[j * p + k] + scaled * distance(k);
    }
  }
  for (int64_t v = 0; v < p; ++v) {
    const T d = distance(v), d2 = d * d;
    T &M2 = a.of[central_2][v], &M3 = a.of[central_3][v], &M4 = a.of[central_4][v];
    const T M2b = b.of[central_2][v], M3b = b.of[central_3][v], M4b = b.of[central_4][v];
    if (d == 0) {  // as about a given mean, when M2 may be lost
      M2 += M2b, M3 += M3b, M4 += M4b;
      continue;
    }
    M4 += M4b + d2 * d2 * h * (fa * fa - fa * fb + fb * fb) +
          6 * d2 * (fa * fa * M2b + fb * fb * M2) + 4 * d * (fa * M3b - fb * M3);
    M3 += M3b + d2 * d * h * (fa - fb) + 3 * d * (fa * M2b - fb * M2);
    M2 += M2b + d2 * h;
  }
  for (int k = mean; k <= raw_4; ++k)
    if (a.of[k] != b.of[k])  // a given mean is shared
      for (int64_t v = 0; v < p; ++v) a.of[k][v] = fa * a.of[k][v] + fb * b.of[k][v];
  a.weight = W, a.squared_weight += b.squared_weight;
}

/// Adds b to a; an empty a becomes a copy.
template <class T>
static void add(int64_t p, Moments<T>& a, const Moments<T>& b) {
  if (a.weight != 0) {
    if (b.weight != 0) merge(p, a, b);
    return;
  }
  a.weight = b.weight, a.squared_weight = b.squared_weight;
  for (int k = 0; k < moment_count; ++k)
    if (a.of[k] != b.of[k]) std::copy_n(b.of[k], p, a.of[k]);
  if (a.cross != nullptr) std::copy_n(b.cross, p * p, a.cross);
}

/// What the threads share, and how much memory each takes of it.
template <class T>
struct Slices {
  const Accumulation<T>& task;
  T* given_mean;  // or null
  int64_t threads;
  Moments<T>* parts;  // the moments of each thread
  T* memory;
  int64_t work_size, size_per_thread;
  int64_t block_rows;  // of a matrix multiply
  int64_t run;         // the most observations that are taken about one mean
};

/// Adds sum w (x - s)(x - s)^T over some observations to the cross-products. `centred` has room for
/// copies of the distances, without and with their weights.
template <class T>
static void add_products(const Observations<T>& data, int64_t first, int64_t rows, const T* s,
                         T* centred, T* cross) {
  const int64_t p = data.variables;
  const bool by_observation = data.by_observation();
  T* const weighted = centred + rows * p;
  // The copies have the storage of the data, without gaps.
  const int64_t length = by_observation ? p : rows;
  for (int64_t k = 0; k < (by_observation ? rows : p); ++k) {
    const T* const x = by_observation ? data.at(0, first + k) : data.at(k, first);
    T *const d = centred + k * length, *const wd = weighted + k * length;
    for_elements<T>(length, [&]<class V>(V, int64_t i) {
      const V distance = load<V>(x + i) - (by_observation ? load<V>(s + i) : all_lanes<V>(s[k]));
      store(distance, d + i);
      if (data.weights != nullptr)
        store(V(distance * (by_observation ? all_lanes<V>(data.weights[first + k])
                                           : load<V>(data.weights + first + i))),
              wd + i);
    });
  }

  const char *plain = by_observation ? "N" : "T", *transposed = by_observation ? "T" : "N";
  const T one = 1;
  if (data.weights == nullptr)
    LinearAlgebra<T>::syrk("U", plain, &p, &rows, &one, centred, &length, &one, cross, &p);
  else
    LinearAlgebra<T>::gemm(plain, transposed, &p, &p, &rows, &one, weighted, &length, centred,
                           &length, &one, cross, &p);
}

/// Sums of powers leave the products to the matrix multiply, block by block while the values are in
/// the cache. They are taken about the given mean, or about the mean s of the first block with
///   C = sum w (x - s)(x - s)^T - W (m - s)(m - s)^T,
/// so that a mean far from 0 costs no digits. A single observation would not do for s: one of
/// little weight may be an outlier.
template <class T>
static void fold_and_multiply(const Slices<T>& slices, MomentKernel<T>* fold, int64_t first,
                              int64_t end, T* work, Moments<T>& run) {
  const Observations<T>& data = slices.task.data;
  const int64_t p = data.variables;
  T *const s = work, *const centred = s + p;
  if (data.weights != nullptr)
    while (first < end && data.weights[first] == 0) ++first;
  for (int64_t i = first; i < end; i += slices.block_rows) {
    const int64_t rows = std::min(slices.block_rows, end - i);
    fold(data, i, i + rows, run);
    if (i == first) std::copy_n(run.of[mean], p, s);
    add_products(data, i, rows, s, centred, run.cross);
  }
  if (slices.given_mean != nullptr || first == end) return;
  for (int64_t v = 0; v < p; ++v) s[v] = run.of[mean][v] - s[v];
  const T factor = -run.weight;
  const int64_t step = 1;
  LinearAlgebra<T>::syr("U", &p, &factor, s, &step, run.cross, &p);
}

template <class T>
static void fold_slice(const Slices<T>& slices, int64_t thread) {
  const Accumulation<T>& task = slices.task;
  const int64_t p = task.data.variables, rows = task.n / slices.threads;
  const int64_t first = thread * rows, end = thread == slices.threads - 1 ? task.n : first + rows;
  const bool one_pass = task.method == MomentMethod::one_pass;
  const auto fold =
      moment_kernel(task.method, task.needed, one_pass && task.cross_products, task.data);
  T* const work = slices.memory + thread * slices.size_per_thread;
  T* memory = work + slices.work_size;
  for (int64_t i = first, count; i < end; i += count) {
    count = std::min(end - i, slices.run);
    Moments<T> run = empty_moments(memory, p, task.cross_products);
    if (slices.given_mean != nullptr) run.of[mean] = slices.given_mean;
    if (one_pass) run.distances = work;
    if (one_pass || !task.cross_products)
      fold(task.data, i, i + count, run);
    else
      fold_and_multiply(slices, fold, i, i + count, work, run);
    if (i == first) {
      slices.parts[thread] = run;
      memory += moments_size(p, task.cross_products);
    } else {
      add(p, slices.parts[thread], run);
    }
  }
}

template <class T>
int32_t accumulate(const Accumulation<T>& task, const ThreaderTable& threader, Moments<T>& total) {
  const int64_t p = task.data.variables;
  Slices<T> slices{task, task.method == MomentMethod::known_mean ? total.of[mean] : nullptr};
  slices.threads =
      std::min(offered_threads(threader), std::max<int64_t>(1, task.n / least_rows_per_thread));
  slices.block_rows = std::max<int64_t>(128, 262144 / (static_cast<int64_t>(sizeof(T)) * p));
  if (task.cross_products)
    slices.work_size = task.method == MomentMethod::one_pass
                           ? moment_tile * p
                           : p + slices.block_rows * p * (task.data.weights == nullptr ? 1 : 2);
  slices.run = run_length<T>;
  if (task.cross_products && task.method != MomentMethod::one_pass)
    slices.run = std::min(slices.run, slices.block_rows);
  const bool many_runs = task.n / slices.threads + slices.threads > slices.run;
  slices.size_per_thread =
      slices.work_size + moments_size(p, task.cross_products) * (many_runs ? 2 : 1);

  NearScratch<Moments<T>, 16> parts;
  NearScratch<T, 1024> memory;
  slices.parts = parts.take(slices.threads);
  slices.memory = memory.take(slices.threads * slices.size_per_thread);
  if (slices.parts == nullptr || slices.memory == nullptr) return RSG_SS_NO_MEMORY;
  each_thread(threader, slices.threads, [&](int64_t thread) { fold_slice(slices, thread); });
  for (int64_t t = 0; t < slices.threads; ++t) add(p, total, slices.parts[t]);
  return RSG_SS_OK;
}

template int32_t accumulate(const Accumulation<double>&, const ThreaderTable&, Moments<double>&);
template int32_t accumulate(const Accumulation<float>&, const ThreaderTable&, Moments<float>&);

}  // namespace ozr
