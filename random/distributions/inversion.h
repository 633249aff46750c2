// Inversion of a discrete distribution function that is kept in a table.
#pragma once

#include "random/distributions/frame.h"

namespace ozr {

/// Whether u = table[j] below the start of the search gives j itself or the next value.
enum class Tie { stays, goes_up };

/// The least j with u < table[j], searched from the mode; the length when there is none.
template <Tie tie>
inline int32_t search(const double* table, int32_t length, int32_t mode, double u) {
  int32_t j = mode;
  if (u < table[mode]) {
    while (j > 0 && (u < table[j - 1] || (tie == Tie::stays && u == table[j - 1]))) --j;
  } else {
    while (++j < length && u >= table[j]) {}
  }
  return j;
}

/// For invert(): finds the numbers that the table doesn't reach by adding up probabilities behind
/// its end. term(t, j) leads from the probability t of j - 1 to that of j.
template <class Term>
auto walk_on(const double* table, int32_t length, Term term) {
  return [=](int32_t count, const double* u, int32_t* place, int32_t* r) {
    // Where the tail is long, one walk along it serves the whole block. Rounding can keep the sum
    // below a u for ever; then the first j that adds nothing is the result.
    std::sort(place, place + count, [=](int32_t a, int32_t b) { return u[a] < u[b]; });
    double sum = table[length - 1], t = sum - table[length - 2], before = -1;
    int32_t j = length - 1;
    for (int32_t i = 0; i < count; ++i) {
      while (u[place[i]] >= sum && sum > before && j < INT32_MAX) {
        before = sum;
        t = term(t, ++j);
        sum += t;
      }
      r[place[i]] = j;
    }
  };
}

/// Draws n numbers. Those that the table doesn't reach are left to finish(count, u, place, r),
/// which finds r[place[i]] for u[place[i]].
template <Tie tie, class Finish>
int32_t invert(rsgStreamState* stream, int32_t n, int32_t* r, const double* table, int32_t length,
               int32_t mode, Finish finish) {
  double u[block_size];
  int32_t beyond[block_size];
  int32_t status = 0;
  for (int32_t count; n > 0; n -= count, r += count) {
    count = std::min(n, block_size);
    status = draw(stream, count, u);
    if (status < 0) return status;
    int32_t missing = 0;
    for (int32_t i = 0; i < count; ++i) {
      u[i] = std::min(u[i], 1 - 0x1p-53);  // rounding can deliver 1, which no sum exceeds
      r[i] = search<tie>(table, length, mode, u[i]);
      if (r[i] == length) beyond[missing++] = i;
    }
    if (missing > 0) finish(missing, u, beyond, r);
  }
  return status;
}

}  // namespace ozr
