// Minima and maxima, on from those that the results hold already.
//
// An observation takes the place of a result only where it is smaller (greater): a NaN never does,
// and a result that is a NaN stays one.
#include <algorithm>

#include "frame/scratch.h"
#include "numeric/loops.h"
#include "statistics/task/sample_task.h"

namespace ozr {

template <class V>
struct Extremes {
  V low, high;
  void take(V x) { low = smaller(x, low), high = larger(x, high); }
  void join(Extremes other) { low = smaller(other.low, low), high = larger(other.high, high); }
};

/// The extremes of one variable.
template <class T>
static Extremes<T> scan_variable(const T* x, int64_t stride, int64_t n, Extremes<T> seen) {
  int64_t i = 0;
  if (stride == 1) {
    using Pack = PackOf<T>;
    constexpr int lanes = lanes_of<Pack>, packs = 4;
    // All loops over the packs are unrolled, so that these stay in registers.
    Extremes<Pack> part[packs];
#pragma GCC unroll 4
    for (int k = 0; k < packs; ++k)
      part[k] = {all_lanes<Pack>(seen.low), all_lanes<Pack>(seen.high)};
    for (; i + packs * lanes <= n; i += packs * lanes)
#pragma GCC unroll 4
      for (int k = 0; k < packs; ++k) part[k].take(load<Pack>(x + i + k * lanes));
#pragma GCC unroll 4
    for (int k = 1; k < packs; ++k) part[0].join(part[k]);
    for (; i + lanes <= n; i += lanes) part[0].take(load<Pack>(x + i));
#pragma GCC unroll 4
    for (int lane = 0; lane < lanes; ++lane) seen.join({part[0].low[lane], part[0].high[lane]});
  }
  for (; i < n; ++i) seen.take(x[i * stride]);
  return seen;
}

/// Those of some packs of variables, whose values stand together for each observation.
template <int packs, class V, class T>
static inline void scan_packs(const T* x, int64_t stride, int64_t n, T* low, T* high) {
  constexpr int lanes = lanes_of<V>;
  Extremes<V> seen[packs];
#pragma GCC unroll 4
  for (int k = 0; k < packs; ++k) seen[k] = {load<V>(low + k * lanes), load<V>(high + k * lanes)};
  for (int64_t i = 0; i < n; ++i, x += stride)
#pragma GCC unroll 4
    for (int k = 0; k < packs; ++k) seen[k].take(load<V>(x + k * lanes));
#pragma GCC unroll 4
  for (int k = 0; k < packs; ++k)
    store(seen[k].low, low + k * lanes), store(seen[k].high, high + k * lanes);
}

/// The extremes of all variables in that storage.
template <class T>
static void scan_observations(const Observations<T>& data, int64_t n, T* low, T* high) {
  // Short rows stay in the cache while they are read for one pack of variables after the other; of
  // long ones a few are read at once.
  const int64_t p = data.variables, page = 4096 / static_cast<int64_t>(sizeof(T));
  const int64_t tile = std::clamp<int64_t>(page / p, 4, 32);
  for (int64_t first = 0, rows; first < n; first += rows) {
    rows = std::min(tile, n - first);
    const T* const x = data.at(0, first);
    constexpr int64_t width = 4 * lanes_of<PackOf<T>>;
    int64_t v = 0;
    for (; v + width <= p; v += width) {
      for (int k = 0; k < 4; ++k) __builtin_prefetch(x + (rows + k) * p + v);
      scan_packs<4, PackOf<T>>(x + v, p, rows, low + v, high + v);
    }
    for_elements<T>(p - v, [&]<class V>(V, int64_t k) {
      scan_packs<1, V>(x + v + k, p, rows, low + v + k, high + v + k);
    });
  }
}

template <class T>
static int32_t minmax(const rsgSSTask& task, rsgSSEstimateMask estimates, rsgSSMethod method,
                      const ThreaderTable*) {
  Observations<T> data{};
  int64_t n = 0;
  const int32_t status = read_observations(task, data, n);
  if (status != RSG_SS_OK) return status;
  const bool wants_low = (estimates & RSG_SS_MINIMUM) != 0;
  const bool wants_high = (estimates & RSG_SS_MAXIMUM) != 0;
  if (wants_low && task.minimum == nullptr) return RSG_SS_NO_MINIMUM;
  if (wants_high && task.maximum == nullptr) return RSG_SS_NO_MAXIMUM;
  if ((method & (RSG_SS_FAST | RSG_SS_ONE_PASS)) == 0) return RSG_SS_BAD_METHOD;
  if (!wants_low && !wants_high) return RSG_SS_OK;

  const int64_t p = data.variables;
  IncludedVariables included;
  if (!included.read(task, p)) return RSG_SS_NO_MEMORY;
  const auto minimum = static_cast<T*>(task.minimum), maximum = static_cast<T*>(task.maximum);
  // Whole rows are read faster than every eighth value of them.
  if (!data.by_observation() || included.count() <= p / 8) {
    for (int64_t k = 0; k < included.count(); ++k) {
      const int64_t v = included[k];
      const Extremes<T> extremes =
          scan_variable(data.at(v, 0), data.observation_stride, n,
                        {wants_low ? minimum[v] : 0, wants_high ? maximum[v] : 0});
      if (wants_low) minimum[v] = extremes.low;
      if (wants_high) maximum[v] = extremes.high;
    }
    return RSG_SS_OK;
  }
  NearScratch<T, 128> seen;
  T *const low = seen.take(2 * p), *const high = low + p;
  if (low == nullptr) return RSG_SS_NO_MEMORY;
  std::fill_n(low, 2 * p, T{0});
  if (wants_low) std::copy_n(minimum, p, low);
  if (wants_high) std::copy_n(maximum, p, high);
  scan_observations(data, n, low, high);
  for (int64_t k = 0; k < included.count(); ++k) {
    const int64_t v = included[k];
    if (wants_low) minimum[v] = low[v];
    if (wants_high) maximum[v] = high[v];
  }
  return RSG_SS_OK;
}

}  // namespace ozr

OZR_DEFINE_ESTIMATE(Minmax, minmax)
