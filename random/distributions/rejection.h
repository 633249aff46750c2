// Rejection from a hat function of several parts.
//
// Pairs (u, v) of uniform numbers are drawn in batches. u tells the part of the hat that the pair
// belongs to. Each part turns its pairs into candidates and tests them, all at once, so that every
// kernel runs over a whole list. What is accepted is delivered in the order of the pairs.
//
// A batch never has more pairs than results are missing. So neither the results nor the state of
// the stream behind them depend on how a request is split.
#pragma once

#include "random/distributions/frame.h"

namespace ozr {

inline constexpr int32_t most_pairs = block_size / 2;

/// So many pairs in a row are rejected only where the parameters leave nothing to be accepted.
inline constexpr int32_t most_rejected = 1 << 22;

/// A place under a discrete distribution and a distance from it. Far from 0 floats would leave out
/// whole numbers.
inline double moved(double place, float distance) {
  const double sum = place + distance;
  return sum < 0x1p16 ? static_cast<float>(sum) : sum;
}

/// The pairs of one part, in order, and what its test makes of them.
template <class Real, class Result = Real>
struct Candidates {
  int32_t count;
  Real u[most_pairs], v[most_pairs];
  Result result[most_pairs];
  bool accepted[most_pairs];
};

/// part_of(u) is the index of a pair's part, test(part, candidates) fills its results.
template <int parts, class Real, class Result, class PartOf, class Test>
int32_t reject(rsgStreamState* stream, int32_t n, Result* r, const PartOf& part_of,
               const Test& test) {
  Real uniform[2 * most_pairs];
  uint8_t part[most_pairs];
  Candidates<Real, Result> candidates[parts];
  int32_t status = 0, rejected = 0;
  if (n == 1) {  // nothing to sort
    auto& one = candidates[0];
    for (; rejected <= most_rejected; ++rejected) {
      status = draw(stream, 2, uniform);
      if (status < 0) return status;
      one.count = 1;
      one.u[0] = uniform[0];
      one.v[0] = uniform[1];
      test(part_of(uniform[0]), one);
      if (one.accepted[0]) return *r = one.result[0], status;
    }
    return RSG_BAD_ARGUMENT;
  }
  while (n > 0) {
    if (rejected > most_rejected) return RSG_BAD_ARGUMENT;
    const int32_t pairs = std::min(n, most_pairs);
    status = draw(stream, 2 * pairs, uniform);
    if (status < 0) return status;

    for (auto& list : candidates) list.count = 0;
    for (int32_t i = 0; i < pairs; ++i) {
      const Real u = uniform[2 * i];
      part[i] = static_cast<uint8_t>(part_of(u));
      auto& list = candidates[part[i]];
      list.u[list.count] = u;
      list.v[list.count++] = uniform[2 * i + 1];
    }
    for (int k = 0; k < parts; ++k)
      if (candidates[k].count > 0) test(k, candidates[k]);

    // Not into r at once: should the next draw fail, a rejected number would stay there.
    Result results[most_pairs];
    int32_t next[parts] = {}, produced = 0;
    for (int32_t i = 0; i < pairs; ++i) {
      const auto& list = candidates[part[i]];
      const int32_t k = next[part[i]]++;
      results[produced] = list.result[k];
      produced += list.accepted[k];
    }
    r = std::copy_n(results, produced, r);
    n -= produced;
    rejected = produced > 0 ? 0 : rejected + pairs;
  }
  return status;
}

/// The same for a hat of one part, with test(candidates).
template <class Real, class Test>
int32_t reject(rsgStreamState* stream, int32_t n, Real* r, const Test& test) {
  return reject<1, Real>(
      stream, n, r, [](Real) { return 0; }, [&](int, Candidates<Real>& c) { test(c); });
}

/// Whether v is at most f(y) / f(mode), y being so many steps away from the mode of a discrete f.
/// The table holds the ratio for each number of steps from 1; factor(i) leads from i steps to i
/// + 1.
template <int length, class Factor>
inline bool below_ratio(float v, int32_t steps, const float (&table)[length], Factor factor) {
  if (steps == 0) return true;
  if (steps <= length) return v <= table[steps - 1];
  float ratio = table[length - 1];
  for (int32_t i = length; v <= ratio; ++i) {
    if (i == steps) return true;
    ratio *= factor(i);
  }
  return false;
}

}  // namespace ozr
