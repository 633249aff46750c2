// Inversion of a discrete distribution function that is kept in a table.
#pragma once

#include <limits>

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

/// Finds the numbers for u[0], u[1] ... in a table. Those that it doesn't reach are left to
/// finish(count, u, place, r), which finds r[place[i]] for u[place[i]].
template <Tie tie, class Finish>
inline void find_in_table(int32_t count, double* u, int32_t* r, const double* table, int32_t length,
                          int32_t mode, const Finish& finish) {
  int32_t beyond[block_size];
  int32_t missing = 0;
  for (int32_t i = 0; i < count; ++i) {
    u[i] = std::min(u[i], 1 - 0x1p-53);  // rounding can deliver 1, which no sum exceeds
    r[i] = search<tie>(table, length, mode, u[i]);
    if (r[i] == length) beyond[missing++] = i;
  }
  if (missing > 0) finish(missing, u, beyond, r);
}

/// Finds the number for one u without a table, by adding up probabilities from that of 0 on, which
/// may be wrong in the eighth digit; term() is that of walk_on(). Where the error could matter, the
/// answer is -1, and so it is where parameters out of their range leave no probability of 0.
template <class Term>
int32_t find_by_sums(double u, double probability, Term term) {
  constexpr double slack = 1e-6;
  if (u > 1 - slack) return -1;  // the sum might never get there
  if (!(probability >= std::numeric_limits<double>::min() && probability <= 1)) return -1;
  double before = 0, sum = probability;
  int32_t j = 0;
  while (sum <= u) {
    probability = term(probability, ++j);
    before = std::exchange(sum, sum + probability);
  }
  return sum - u > slack && u - before > slack ? j : -1;
}

/// Draws one number by find_one(u), which may answer -1: then find() finds it in a table that
/// set_up() makes.
template <class FindOne, class SetUp, class Find>
int32_t invert_one(rsgStreamState* stream, int32_t* r, const FindOne& find_one, const SetUp& set_up,
                   const Find& find) {
  return make_from_uniform<double>(stream, 1, r, [&](int32_t, double* u, int32_t* number) {
    *number = find_one(*u);
    if (*number >= 0) return;
    set_up();
    find(1, u, number);
  });
}

}  // namespace ozr
