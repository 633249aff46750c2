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
    for (int k = 0; k < packs; ++k) {
#pragma GCC unroll 4
      for (int lane = 0; lane < lanes; ++lane) {
        seen.low = smaller(part[k].low[lane], seen.low);
        seen.high = larger(part[k].high[lane], seen.high);
      }
    }
  }
  for (; i < n; ++i) seen.take(x[i * stride]);
  return seen;
}

/// The extremes of all variables, whose values stand together for each observation.
template <class T>
static void scan_observations(const Observations<T>& data, int64_t n, T* low, T* high) {
  // Short rows stay in the cache while they are read for one pack of variables after the other;
  // long ones are best read as they come.
  const int64_t p = data.variables, page = 4096 / static_cast<int64_t>(sizeof(T));
  const int64_t tile = p > page / 2 ? 1 : std::min<int64_t>(page / p, 32);
  for (int64_t first = 0, end; first < n; first = end) {
    end = std::min(first + tile, n);
    for_elements<T>(p, [&]<class V>(V, int64_t v) {
      Extremes<V> seen{load<V>(low + v), load<V>(high + v)};
      const T* x = data.at(v, first);
      seen.take(load<V>(x));
      for (int64_t i = first + 1; i < end; ++i) seen.take(load<V>(x += p));
      store(seen.low, low + v), store(seen.high, high + v);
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
  NearScratch<T, 128> seen;
  T *const low = seen.take(2 * p), *const high = low + p;
  if (low == nullptr || !included.read(task, p)) return RSG_SS_NO_MEMORY;
  const auto minimum = static_cast<T*>(task.minimum), maximum = static_cast<T*>(task.maximum);
  std::fill_n(low, 2 * p, T{0});
  if (wants_low) std::copy_n(minimum, p, low);
  if (wants_high) std::copy_n(maximum, p, high);

  // Whole rows are read faster than every eighth value of them.
  if (!data.by_observation() || included.count() <= p / 8) {
    for (int64_t k = 0; k < included.count(); ++k) {
      const int64_t v = included[k];
      const Extremes<T> extremes =
          scan_variable(data.at(v, 0), data.observation_stride, n, {low[v], high[v]});
      low[v] = extremes.low, high[v] = extremes.high;
    }
  } else {
    scan_observations(data, n, low, high);
  }
  for (int64_t k = 0; k < included.count(); ++k) {
    const int64_t v = included[k];
    if (wants_low) minimum[v] = low[v];
    if (wants_high) maximum[v] = high[v];
  }
  return RSG_SS_OK;
}

}  // namespace ozr

OZR_DEFINE_ESTIMATE(Minmax, minmax)
