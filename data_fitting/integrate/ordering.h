// In which order integrals are put together. Nothing here changes a formula: it shows in the last
// digits alone, which are kept all the same. So the numbers are what they are.
#pragma once

namespace ozr {

/// In which surroundings whole pieces are summed.
enum Run {
  plain_run,
  beside_span,  // the sum of the middle pieces is at hand, but doesn't help
  around_span   // it does
};

/// How many sums whole pieces are spread over. Below a group of pieces, and behind the last one,
/// there is one.
struct Sums {
  int count, group;
};

struct Ordering {
  bool by_powers;              // whole pieces of equal width are made of powers of it
  bool power_by_power;         // and the first sum takes these one by one
  bool first_breakpoint_last;  // distances: i steps are taken off before the first breakpoint is
  Sums sums[3];                // by Run
};

/// Of polynomials with so many terms, 0 standing for any number; `user` says that the caller
/// integrates some parts.
constexpr Ordering order_polynomials(int terms, bool uniform, bool user, bool wide) {
  // By the number of terms from 2 on: of listed partitions, and of uniform ones by run.
  constexpr Sums doubles[][4] = {{{4, 8}, {4, 8}, {8, 8}, {2, 2}},
                                 {{2, 2}, {4, 8}, {4, 8}, {2, 2}},
                                 {{2, 2}, {2, 2}, {4, 8}, {1, 1}}};
  constexpr Sums floats[][4] = {{{8, 8}, {8, 8}, {8, 8}, {2, 2}},
                                {{4, 4}, {1, 1}, {2, 2}, {2, 2}},
                                {{4, 4}, {1, 1}, {1, 1}, {1, 1}}};
  const bool by_powers = uniform && !user && terms != 0;
  Ordering ordering = {by_powers,
                       by_powers && !(terms == 4 && wide),
                       uniform && (user || terms == 0),
                       {{1, 1}, {1, 1}, {1, 1}}};
  if (terms == 0 || (user && (uniform || (terms == 3 && !wide)))) return ordering;
  const auto& row = (wide ? doubles : floats)[terms - 2];
  for (const Run run : {plain_run, beside_span, around_span}) {
    if (uniform)
      ordering.sums[run] = row[1 + run];
    else if (run != around_span)
      ordering.sums[run] = row[0];
  }
  return ordering;
}

/// Of all other kinds of pieces.
constexpr Ordering order_others(int sums) {
  const Sums all = {sums, sums};
  return {false, false, false, {all, all, all}};
}

}  // namespace ozr
