// Each thread takes a slice of the observations; the first goes on from what there is. What must
// not be folded in one go is cut into runs. A run begins with empty moments, and finished runs and
// slices are merged. With fa = Wa/W, fb = Wb/W, d = mb - ma and h = Wa fb,
//   M2 = M2a + M2b + d^2 h
//   M3 = M3a + M3b + d^3 h (fa - fb) + 3 d (fa M2b - fb M2a)
//   M4 = M4a + M4b + d^4 h (fa^2 - fa fb + fb^2)
//        + 6 d^2 (fa^2 M2b + fb^2 M2a) + 4 d (fa M3b - fb M3a)
//   C  = Ca + Cb + h d d^T
// and averages are fa a + fb b. All this is done in doubles.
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
constexpr int64_t longest_run = std::numeric_limits<int64_t>::max();
template <>
constexpr int64_t longest_run<float> = 4096;

/// Runs of few variables go side by side, as if each had variables of its own: they fill the packs,
/// and none waits for its own sums. More would stand in the same lines of the first cache.
constexpr int64_t most_together = 8, most_columns = 32;

constexpr int64_t least_rows_per_thread = 1000;

/// Adds b to a; an empty a becomes a copy. Means that are given are the same, and stay.
template <class T>
static void merge(int64_t p, Moments<double>& a, const Moments<T>& b, bool given_mean) {
  if (b.weight == 0) return;
  if (a.weight == 0) {
    a.weight = b.weight, a.squared_weight = b.squared_weight;
#pragma GCC unroll 7
    for (int k = 0; k < moment_count; ++k)
      for (int64_t v = 0; v < p; ++v) a.of[k][v] = b.of[k][v];
    if (a.cross != nullptr) std::copy_n(b.cross, p * p, a.cross);
    return;
  }
  const double W = a.weight + b.weight, fa = a.weight / W, fb = b.weight / W, h = a.weight * fb;
  const auto distance = [&](int64_t v) { return b.of[mean][v] - a.of[mean][v]; };
  if (a.cross != nullptr) {
    for (int64_t j = 0; j < p; ++j) {
      const double scaled = h * distance(j);
      for (int64_t k = 0; k <= j; ++k)
        a.cross[j * p + k] += b.cross[j * p + k] + scaled * distance(k);
    }
  }
  for (int64_t v = 0; v < p; ++v) {
    const double d = distance(v), d2 = d * d;
    double &M2 = a.of[central_2][v], &M3 = a.of[central_3][v], &M4 = a.of[central_4][v];
    const double M2b = b.of[central_2][v], M3b = b.of[central_3][v], M4b = b.of[central_4][v];
    if (d == 0) {  // as about a given mean, when an infinite M2 must not spoil M3 and M4
      M2 += M2b, M3 += M3b, M4 += M4b;
      continue;
    }
    M4 += M4b + d2 * d2 * h * (fa * fa - fa * fb + fb * fb) +
          6 * d2 * (fa * fa * M2b + fb * fb * M2) + 4 * d * (fa * M3b - fb * M3);
    M3 += M3b + d2 * d * h * (fa - fb) + 3 * d * (fa * M2b - fb * M2);
    M2 += M2b + d2 * h;
  }
  for (int k = given_mean ? raw_2 : mean; k <= raw_4; ++k)
    for (int64_t v = 0; v < p; ++v) a.of[k][v] = fa * a.of[k][v] + fb * b.of[k][v];
  a.weight = W, a.squared_weight += b.squared_weight;
}

/// What the threads share.
template <class T>
struct Slices {
  const Accumulation<T>& task;
  Moments<double>& total;  // that the first thread adds to
  int64_t threads;
  Moments<double>* others;             // the moments of the other threads
  T* memory;                           // of each thread: a work area, then the moments of runs
  int64_t work_size, size_per_thread;  // in elements
  int64_t run;                         // the most observations that are folded in one go
  int64_t together;                    // the most runs side by side
};

/// Adds the products of `height` columns with two others, which sum up in registers.
template <int height, class T>
static void add_block(int64_t rows, const T* left, const T* right, int64_t p, T* cross) {
  using Pack = PackOf<T>;
  constexpr int lanes = lanes_of<Pack>;
  Pack sums[height][2] = {};
  int64_t i = 0;
  for (; i + lanes <= rows; i += lanes) {
    const Pack a = load<Pack>(right + i), b = load<Pack>(right + rows + i);
#pragma GCC unroll 4
    for (int j = 0; j < height; ++j) {
      const Pack x = load<Pack>(left + j * rows + i);
      sums[j][0] += x * a, sums[j][1] += x * b;
    }
  }
  for (int j = 0; j < height; ++j)
    for (int k = 0; k < 2; ++k) {
      T sum = 0;
      for (int lane = 0; lane < lanes; ++lane) sum += sums[j][k][lane];
      for (int64_t row = i; row < rows; ++row) sum += left[j * rows + row] * right[k * rows + row];
      cross[j * p + k] += sum;
    }
}

/// Adds the products of all columns to the lower triangle, and some to the upper one.
template <class T>
static void add_all_products(int64_t rows, const T* left, const T* right, int64_t p, T* cross) {
  for (int64_t j = 0, height; j < p; j += height) {
    height = p - j >= 4 ? 4 : 1;
    for (int64_t k = 0; k < j + height; k += 2) {
      const T *const a = left + j * rows, *const b = right + k * rows;
      T* const corner = cross + j * p + k;
      if (k + 1 == p)
        for (int64_t v = 0; v < height; ++v) corner[v * p] += dot(rows, a + v * rows, b);
      else if (height == 4)
        add_block<4>(rows, a, b, p, corner);
      else
        add_block<1>(rows, a, b, p, corner);
    }
  }
}

/// For few variables, a matrix multiply would take longer to begin than to end.
constexpr int64_t few_variables = 16;

/// Adds sum w (x - m)(x - m)^T over some observations to the cross-products. `centred` has room for
/// copies of the distances by variable, without and with their weights.
template <class T>
static void add_products(const Observations<T>& data, int64_t first, int64_t rows, const T* m,
                         T* centred, T* cross) {
  const int64_t p = data.variables, stride = data.observation_stride;
  const T* const weights = data.weights == nullptr ? nullptr : data.weights + first;
  T* const heavy = weights == nullptr ? centred : centred + rows * p;
  for (int64_t v = 0; v < p; ++v) {
    const T* x = data.at(v, first);
    T *const d = centred + v * rows, *const wd = heavy + v * rows;
    if (stride != 1) {
      for (int64_t i = 0; i < rows; ++i) d[i] = x[i * stride];
      x = d;
    }
    transform(rows, x, d, [=]<class V>(V value) { return V(value - m[v]); });
    if (weights != nullptr)
      transform(rows, d, weights, wd, [](auto distance, auto w) { return distance * w; });
  }
  const T one = 1;
  if (p <= few_variables)
    add_all_products(rows, heavy, centred, p, cross);
  else if (weights == nullptr)
    LinearAlgebra<T>::syrk("U", "T", &p, &rows, &one, centred, &rows, &one, cross, &p);
  else
    LinearAlgebra<T>::gemm("T", "N", &p, &p, &rows, &one, heavy, &rows, centred, &rows, &one, cross,
                           &p);
}

/// The products of a run, about its own mean: one far from 0, or an outlier of little weight
/// elsewhere, costs no digits.
template <class T>
static void add_products_of_run(const Observations<T>& data, int64_t first, int64_t end,
                                const Moments<T>& run, T* work) {
  while (data.weights != nullptr && first < end && data.weights[first] == 0) ++first;
  // Small products are made of what the first cache holds.
  const int64_t tile = data.variables <= few_variables ? 256 : end - first;
  for (; first < end; first += tile)
    add_products(data, first, std::min(tile, end - first), run.of[mean], work, run.cross);
}

/// Some runs of `count` observations from the first on as one, in which each has variables of its
/// own. `columns` has room for the places of them all.
template <class T>
static Observations<T> side_by_side(const Observations<T>& data, int64_t runs, int64_t count,
                                    int64_t* columns) {
  const int64_t p = data.variables;
  for (int64_t k = 0; k < runs * p; ++k) columns[k] = data.at(k % p, k / p * count) - data.x;
  return {data.x, 1, data.observation_stride, runs * p, nullptr, columns};
}

/// One pass has its cross-products from the kernel. Sums of powers leave them to a multiply, run by
/// run while the values are in the cache.
template <class T>
static void fold_slice(const Slices<T>& slices, int64_t thread) {
  const auto& [data, n, method, needed, cross_products] = slices.task;
  const int64_t p = data.variables, last = slices.threads - 1;
  // Small calls are spared the division.
  const int64_t rows = last == 0 ? n : n / slices.threads;
  const int64_t first = thread * rows, end = thread == last ? n : first + rows;
  const bool one_pass = method == MomentMethod::one_pass;
  const bool given_mean = method == MomentMethod::known_mean;
  const bool multiplies = cross_products && !one_pass;
  MomentKernel<T>* const fold =
      moment_kernel<T>(method, needed, data.weights != nullptr, one_pass && cross_products);
  Moments<double>& part = thread == 0 ? slices.total : slices.others[thread - 1];
  T* const work = slices.memory + thread * slices.size_per_thread;
  if constexpr (std::is_same_v<T, double>) {
    if (!multiplies) {
      // The kernel writes its weights again and again: not where other threads read theirs.
      Moments<double> own = part;
      own.distances = work;
      fold(data, first, end, own);
      part = own;
      return;
    }
  }
  for (int64_t i = first; i < end;) {
    const int64_t count = std::min(end - i, slices.run);
    const int64_t together =
        slices.together == 1 ? 1 : std::min((end - i) / count, slices.together);
    int64_t columns[most_columns];
    const Observations<T> runs =
        together == 1 ? data : side_by_side(data, together, count, columns);
    Moments<T> run = empty_moments(work + slices.work_size, runs.variables, cross_products);
    run.distances = work;
    if (given_mean)
      for (int64_t v = 0; v < runs.variables; ++v) run.of[mean][v] = part.of[mean][v % p];
    fold(runs, i, i + count, run);
    for (int64_t k = 0; k < together; ++k, i += count) {
      if (k > 0) {
        for (T*& moment : run.of) moment += p;
        if (cross_products) run.cross += p * p;
      }
      if (multiplies) add_products_of_run(data, i, i + count, run, work);
      merge(p, part, run, given_mean);
    }
  }
}

template <class T>
int32_t accumulate(const Accumulation<T>& task, const ThreaderTable& threader,
                   Moments<double>& total) {
  // Whole cache lines for each thread.
  const int64_t p = task.data.variables;
  const int64_t size = (moments_size(p, task.cross_products) + 15) / 16 * 16;
  const bool given_mean = task.method == MomentMethod::known_mean;
  Slices<T> slices{task, total};
  slices.threads =
      std::min(offered_threads(threader), std::max<int64_t>(1, task.n / least_rows_per_thread));
  slices.run = std::min(longest_run<T>, task.n);
  const bool kernel_multiplies = task.cross_products && task.method == MomentMethod::one_pass;
  if (kernel_multiplies) {
    slices.work_size = moment_tile * p;
  } else if (task.cross_products) {
    const int64_t row_bytes = std::max<int64_t>(p, 1) * static_cast<int64_t>(sizeof(T));
    slices.run = std::min(slices.run, std::max<int64_t>(128, 262144 / row_bytes));
    slices.work_size = slices.run * p * (task.data.weights == nullptr ? 1 : 2);
  }
  // Side by side, runs share their weights, and the kernel would multiply one with the other.
  // Rows of several variables are read as they stand. Runs of doubles would leave the cache before
  // the multiply.
  const bool stay = !task.cross_products || std::is_same_v<T, float>;
  const bool alike = task.data.weights == nullptr && !kernel_multiplies &&
                     (p == 1 || (task.data.observation_stride == 1 && stay));
  slices.together = 1;
  if (task.n >= 2 * slices.run && alike && p > 0)
    slices.together = std::clamp<int64_t>(most_columns / p, 1, most_together);
  slices.size_per_thread =
      slices.work_size + moments_size(slices.together * p, task.cross_products);

  NearScratch<Moments<double>, 16> others;
  NearScratch<double, 64> sums;
  NearScratch<T, 1024> memory;
  slices.memory = memory.take(slices.threads * slices.size_per_thread);
  if (slices.memory == nullptr) return RSG_SS_NO_MEMORY;
  if (slices.threads > 1) {
    double* const sums_of_others = sums.take((slices.threads - 1) * size);
    slices.others = others.take(slices.threads - 1);
    if (slices.others == nullptr || sums_of_others == nullptr) return RSG_SS_NO_MEMORY;
    for (int64_t t = 0; t < slices.threads - 1; ++t) {
      slices.others[t] = empty_moments(sums_of_others + t * size, p, task.cross_products);
      if (given_mean) std::copy_n(total.of[mean], p, slices.others[t].of[mean]);
    }
  }
  each_thread(threader, slices.threads, [&](int64_t thread) { fold_slice(slices, thread); });
  for (int64_t t = 0; t < slices.threads - 1; ++t) merge(p, total, slices.others[t], given_mean);
  return RSG_SS_OK;
}

template int32_t accumulate(const Accumulation<double>&, const ThreaderTable&, Moments<double>&);
template int32_t accumulate(const Accumulation<float>&, const ThreaderTable&, Moments<double>&);

}  // namespace ozr
