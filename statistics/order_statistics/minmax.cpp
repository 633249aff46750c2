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

/// The extremes of one variable whose values stand together.
template <class T>
static Extremes<T> scan_variable(const T* x, int64_t n, Extremes<T> seen) {
  using Pack = PackOf<T>;
  constexpr int lanes = lanes_of<Pack>;
  constexpr int packs = 4;
  Extremes<Pack> part[packs];
  for (auto& e : part) e = {all_lanes<Pack>(seen.low), all_lanes<Pack>(seen.high)};
  int64_t i = 0;
  for (; i + packs * lanes <= n; i += packs * lanes)
#pragma GCC unroll 4
    for (int k = 0; k < packs; ++k) part[k].take(load<Pack>(x + i + k * lanes));
  for (; i < n; ++i) seen.take(x[i]);
  for (const auto& [low, high] : part) {
    for (int lane = 0; lane < lanes; ++lane) {
      seen.low = smaller(low[lane], seen.low);
      seen.high = larger(high[lane], seen.high);
    }
  }
  return seen;
}

/// The extremes of all variables of some observations, whose values stand together.
template <class T>
static void scan_observations(const Observations<T>& data, int64_t first, int64_t end, T* low,
                              T* high) {
  for_elements<T>(data.variables, [&]<class V>(V, int64_t v) {
    Extremes<V> seen{load<V>(low + v), load<V>(high + v)};
    for (int64_t i = first; i < end; ++i) seen.take(load<V>(data.at(v, i)));
    store(seen.low, low + v), store(seen.high, high + v);
  });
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
  const Scratch<T> seen(2 * p);
  if (!seen) return RSG_SS_NO_MEMORY;
  T *const low = seen.get(), *const high = low + p;
  const auto minimum = static_cast<T*>(task.minimum), maximum = static_cast<T*>(task.maximum);
  std::fill_n(low, 2 * p, T{0});
  if (wants_low) std::copy_n(minimum, p, low);
  if (wants_high) std::copy_n(maximum, p, high);

  if (!data.by_observation()) {
    for (int64_t v = 0; v < p; ++v) {
      if (!is_included(task, v)) continue;
      const Extremes<T> extremes = scan_variable(data.at(v, 0), n, {low[v], high[v]});
      low[v] = extremes.low, high[v] = extremes.high;
    }
  } else {
    // Rows that stay in the cache for all variables: a page of them.
    const int64_t tile = std::clamp<int64_t>(4096 / (p * static_cast<int64_t>(sizeof(T))), 4, 32);
    for (int64_t i = 0; i < n; i += tile)
      scan_observations(data, i, std::min(i + tile, n), low, high);
  }
  for (int64_t v = 0; v < p; ++v) {
    if (!is_included(task, v)) continue;
    if (wants_low) minimum[v] = low[v];
    if (wants_high) maximum[v] = high[v];
  }
  return RSG_SS_OK;
}

}  // namespace ozr

OZR_DEFINE_ESTIMATE(Minmax, minmax)
