// The loops of the vector kernels. A family writes its formulas; this file walks the arrays.
//
// A level of a function is a record of static members:
//
//   struct ExpHigh {
//     static constexpr const char* name = "vdExp";              // errors are reported under it
//     template <class V> static MaskOf<V> ordinary(V x, V& r);  // the formula; answers the lanes
//                                                               // that it cannot finish
//     static int32_t special(double x, double& r);              // finishes such an element and
//   };                                                          // answers its status
//
// and kernel<ExpHigh> is its kernel. With more arguments or results these have more parameters,
// arguments first; a complex number counts as two, the real part first. `ordinary` answers nothing
// where the formula finishes every lane; then there is no `special`. Where `special` answers
// nothing, the function reports nothing and needs no name. It may answer LeftOver<V> in place of
// the lanes: then some are finished already, and only their error is to be reported. A level may
// also have
//
//   template <class V> static MaskOf<V> left_over(V x)
//                                             the lanes that the formula cannot finish, where the
//                                             arguments tell them: it finds 1/2 there, which it
//                                             must be able to take, and `ordinary` answers nothing
//   template <class V> static MaskOf<V> beyond(V x, V& r)
//                                             a second formula, for what `ordinary` leaves over;
//                                             only what it leaves over in turn goes to `special`
//   static constexpr Environment environment  where the registers do not just follow the mode word
//   static constexpr int block                where one unfinished lane takes all elements of its
//                                             block along, and the results show it
//   static constexpr bool rest_singly         where all behind the last block are left over anyway
//   using Last                                the level of the last element of an odd number, where
//                                             that has a way of its own
//   static constexpr int packs                the packs side by side, in place of 2: one where the
//                                             formula alone fills the processor
//   static constexpr bool sees_results        `special` finds in its results what `ordinary` gave:
//                                             some elements are left over only to be reported
//   static constexpr int32_t reported_last    the status that is reported behind the others of its
//                                             group of elements
//   static constexpr int32_t failure          the status of the failed lanes in LeftOver, the only
//                                             one that the level has
#pragma once

#include <algorithm>
#include <cstdint>
#include <utility>

#include "numeric/formulas.h"
#include "vector_math/control/elements.h"
#include "vector_math/control/environment.h"
#include "vector_math/control/report.h"

// A constant that nothing asks for is misspelt. The compiler finds those of levels that are no
// templates.
#pragma GCC diagnostic error "-Wunused-const-variable=1"

namespace ozr {

/// A level whose second argument is one number for all elements, given as an array of copies.
template <class Level>
struct WithOneSecond : Level {};
template <class Level>
inline constexpr bool has_one_second = false;
template <class Level>
inline constexpr bool has_one_second<WithOneSecond<Level>> = true;

/// That number in all lanes. It is read before the loop, since the compiler cannot know that no
/// result is written over it.
template <class V, class In>
struct OneSecond {
  V parts[parts_of<In>];
};
template <class Level, class V, class In, class Out, int inputs, int outputs>
inline OneSecond<V, In> one_second(const Arrays<In, Out, inputs, outputs>& arrays) {
  OneSecond<V, In> second{};
  if constexpr (has_one_second<Level>) load_parts(arrays.in[1], second.parts);
  return second;
}

/// Calls f with all parts of the arguments.
template <class F, class V, int inputs>
inline auto spread(F f, const V (&x)[inputs]) {
  return [&]<size_t... i>(std::index_sequence<i...>) { return f(x[i]...); }
  (std::make_index_sequence<inputs>());
}
/// The same, and then of the results.
template <class F, class V, int inputs, int outputs>
inline auto spread(F f, const V (&x)[inputs], V (&r)[outputs]) {
  return [&]<size_t... i, size_t... k>(std::index_sequence<i...>, std::index_sequence<k...>) {
    return f(x[i]..., r[k]...);
  }
  (std::make_index_sequence<inputs>(), std::make_index_sequence<outputs>());
}

// ---- What the formula leaves over ----

template <class V>
struct LeftOver {
  MaskOf<V> unfinished, failed;  // each lane in one of them at most
};

/// The same for a group of packs, a bit for each lane.
struct Marked {
  unsigned unfinished = 0, failed = 0;

  template <class V>
  void add(const LeftOver<V>& lanes, int first) {
    unfinished |= lane_bits(lanes.unfinished) << first;
    failed |= lane_bits(lanes.failed) << first;
  }
  void add(auto lanes, int first) { unfinished |= lane_bits(lanes) << first; }
  bool any() const { return (unfinished | failed) != 0; }
  void keep(unsigned lanes) { unfinished &= lanes, failed &= lanes; }
};

template <class Level, class V, int inputs, int outputs>
inline auto apply_formula(const V (&x)[inputs], V (&r)[outputs]) {
  return spread([](auto&... all) { return Level::ordinary(all...); }, x, r);
}

/// Whether the formula leaves lanes over.
template <class Level, class V, int inputs, int outputs>
inline constexpr bool leaves_lanes = !std::is_void_v<decltype(apply_formula<Level>(
    std::declval<const V (&)[inputs]>(), std::declval<V (&)[outputs]>()))>;

/// Whether the arguments tell what the formula leaves over.
template <class Level, class V>
inline constexpr bool tells_beforehand = requires {
  &Level::template left_over<V>;
};
template <class Level, class V>
inline constexpr bool has_second_formula = requires {
  &Level::template beyond<V>;
};

/// Applies the second formula to the packs that have marked lanes, and answers what it leaves over.
template <class Level, int parts, int packs, class In, class Out, int inputs, int outputs, class V>
[[gnu::noinline, gnu::flatten]] unsigned finish_in_packs(
    unsigned marked, int32_t i, const Arrays<In, Out, inputs, outputs>& arrays,
    const Group<V, parts, packs>& arguments) {
  constexpr int lanes = lanes_of<V>, out_parts = parts_of<Out>;
  constexpr unsigned all = (1u << lanes) - 1;
  unsigned left = 0;
  for (int p = 0; p < packs; ++p, i += lanes) {
    const unsigned here = marked >> p * lanes & all;
    if (here == 0) continue;
    V r[outputs * out_parts] = {};
    const unsigned unfinished =
        here &
        lane_bits(spread([](auto&... all) { return Level::beyond(all...); }, arguments.pack[p], r));
    left |= unfinished << p * lanes;
    const unsigned finished = here & ~unfinished;
    for (int k = 0; k < outputs; ++k) {
      if (finished == all) {
        store_parts(&r[k * out_parts], arrays.out[k] + i);
        continue;
      }
      for (int lane = 0; lane < lanes; ++lane) {
        if (finished >> lane & 1) store_lane(&r[k * out_parts], lane, arrays.out[k] + i + lane);
      }
    }
  }
  return left;
}

/// The failed lanes of one walk, as masks. Those that nobody watches wait for one report at its
/// end.
struct Failures {
  unsigned met = 0, watched = ~0u;
};

template <class Level, class In, class Out, int inputs, int outputs>
inline void report_element(int32_t status, int32_t i,
                           const Arrays<In, Out, inputs, outputs>& arrays) {
  constexpr int last_input = has_one_second<Level> ? 0 : inputs - 1;
  report_error(status, i, arrays.in[0], arrays.in[last_input], arrays.out[0],
               arrays.out[outputs - 1], Level::name);
}

/// Finishes the marked lanes of a group that begins at element i, and then reports their errors in
/// the order of the lanes: a callback finds all results of the group in place. The other results
/// are stored already; the arguments come along, since the arrays may have been overwritten.
template <class Level, int parts, int packs, class In, class Out, int inputs, int outputs, class V>
[[gnu::noinline]] void finish_lanes(Marked marks, int32_t i,
                                    const Arrays<In, Out, inputs, outputs>& arrays,
                                    const Group<V, parts, packs>& arguments) {
  using Real = RealOf<V>;
  constexpr int lanes = lanes_of<V>, out_parts = parts_of<Out>;
  unsigned marked = marks.unfinished;
  if constexpr (has_second_formula<Level, V>)
    marked = finish_in_packs<Level>(marked, i, arrays, arguments);

  const auto finish = [](auto&... all) { return Level::special(all...); };
  Real x[parts], r[outputs * out_parts];
  constexpr bool reports = !std::is_void_v<decltype(spread(finish, x, r))>;
  [[maybe_unused]] int32_t status[packs * lanes];
  [[maybe_unused]] unsigned failed = marks.failed, late = 0, kinds = 0;
  if constexpr (requires { Level::failure; }) {
    std::fill_n(status, packs * lanes, Level::failure);
    if (failed != 0) kinds = 1u << Level::failure;
  }
  for (; marked != 0; marked &= marked - 1) {
    const int lane = std::countr_zero(marked);
    for (int k = 0; k < parts; ++k) x[k] = arguments.pack[lane / lanes][k][lane % lanes];
    if constexpr (requires { Level::sees_results; }) {
      for (int k = 0; k < outputs; ++k)
        std::memcpy(&r[k * out_parts], arrays.out[k] + i + lane, sizeof(Out));
    }
    if constexpr (!reports) {
      spread(finish, x, r);
    } else {
      status[lane] = spread(finish, x, r);
      if (status[lane] != EFN_STATUS_OK) failed |= 1u << lane, kinds |= 1u << status[lane];
      if constexpr (requires { Level::reported_last; } && packs > 1) {
        if (status[lane] == Level::reported_last) late |= 1u << lane;
      }
    }
    for (int k = 0; k < outputs; ++k)
      std::memcpy(arrays.out[k] + i + lane, &r[k * out_parts], sizeof(Out));
  }
  if constexpr (reports) {
    if (std::has_single_bit(kinds) && report_unseen(std::countr_zero(kinds))) return;
    for (unsigned left : {failed & ~late, late}) {
      for (; left != 0; left &= left - 1) {
        const int lane = std::countr_zero(left);
        report_element<Level>(status[lane], i + lane, arrays);
      }
    }
  }
}

// ---- The walk ----

/// The arguments as they are handed on: single numbers fill a pack.
template <class V, int parts, int packs>
inline auto in_packs(const Group<V, parts, packs>& x) {
  if constexpr (lanes_of<V> != 1) {
    return x;
  } else {
    static_assert(packs == 1);
    Group<PackOf<V>, parts, 1> pack;
    for (int k = 0; k < parts; ++k) pack.pack[0][k] = all_lanes<PackOf<V>>(x.pack[0][k]);
    return pack;
  }
}

enum class Stretch { groups, rest };

/// Computes the elements of one group from i on. Where fewer than a pack are left, so many are
/// present.
template <class Level, Stretch stretch, class V, int packs, class In, class Out, int inputs,
          int outputs>
inline void compute(int64_t i, int present, const Arrays<In, Out, inputs, outputs>& arrays,
                    const OneSecond<V, In>& second, Failures& failures) {
  constexpr int lanes = lanes_of<V>, in_parts = parts_of<In>, out_parts = parts_of<Out>;
  Group<V, inputs * in_parts, packs> x;
  Group<V, outputs * out_parts, packs> r;
#pragma GCC unroll 16
  for (int p = 0; p < packs; ++p) {
#pragma GCC unroll 2
    for (int k = 0; k < inputs; ++k) {
      V* part = &x.pack[p][k * in_parts];
      if (has_one_second<Level> && k == 1)
        std::copy_n(second.parts, in_parts, part);
      else
        load_present(arrays.in[k] + i + p * lanes, present, part);
    }
  }
  constexpr bool told = tells_beforehand<Level, V>;
  constexpr bool leaves = leaves_lanes<Level, V, inputs * in_parts, outputs * out_parts>;
  static_assert(
      told || leaves || !requires { &Level::special; },
      "nothing is left over for special: is left_over misspelt?");
  constexpr unsigned all = ~0u >> (32 - packs * lanes);
  // One unfinished lane sends the whole block the other way.
  constexpr bool whole = stretch == Stretch::groups && requires { Level::block; };
  // Copies, so that the originals can live in registers.
  [[maybe_unused]] const auto finish = [&](auto marked, const auto arguments) {
    const auto pointers = arrays;
    finish_lanes<Level>(marked, static_cast<int32_t>(i), pointers, arguments);
  };
  [[maybe_unused]] Marked marked;
  [[maybe_unused]] decltype(in_packs(x)) given;  // where the formula finds other arguments
  if constexpr (told) {
    const auto tell = [](auto... all) { return Level::left_over(all...); };
#pragma GCC unroll 16
    for (int p = 0; p < packs; ++p) marked.add(spread(tell, x.pack[p]), p * lanes);
    if (marked.any()) [[unlikely]] {
      const unsigned here = present < lanes ? (1u << present) - 1 : all;
      if (marked.unfinished == all || whole) return finish(Marked{here}, in_packs(x));
      marked.keep(here);
      given = in_packs(x);
#pragma GCC unroll 16
      for (int p = 0; p < packs; ++p) {
        const auto left = spread(tell, x.pack[p]);
        for (V& part : x.pack[p]) part = spared(left, part);
      }
    }
  }
#pragma GCC unroll 16
  for (int p = 0; p < packs; ++p) {
    if constexpr (leaves)
      marked.add(apply_formula<Level>(x.pack[p], r.pack[p]), p * lanes);
    else
      apply_formula<Level>(x.pack[p], r.pack[p]);
  }
#pragma GCC unroll 16
  for (int p = 0; p < packs; ++p) {
#pragma GCC unroll 2
    for (int k = 0; k < outputs; ++k) {
      const V* part = &r.pack[p][k * out_parts];
      Out* to = arrays.out[k] + i + p * lanes;
      store_present(part, present, to);
    }
  }
  static_assert(!leaves || !told);
  if constexpr (told) {
    if (marked.any()) [[unlikely]]
      finish(marked, given);
  }
  if constexpr (leaves) {
    if constexpr (stretch == Stretch::rest && requires { Level::rest_singly; })
      marked.unfinished = all;
    if (present < lanes) marked.keep((1u << present) - 1);
    if constexpr (requires { Level::failure; }) {
      failures.met |= marked.failed;
      marked.failed &= failures.watched;
    }
    if (marked.any()) [[unlikely]]
      finish(whole ? Marked{all} : marked, in_packs(x));
  }
}

/// The packs of a group.
template <class Level, class V>
inline constexpr int packs_of = [] {
  if constexpr (requires { Level::packs; }) return Level::packs;
  if constexpr (requires { Level::block; }) return Level::block / lanes_of<V>;
  return 2;
}();

/// What computes the last element of an odd number.
template <class Level>
struct LastOf {
  using type = Level;
};
template <class Level>
requires requires { typename Level::Last; }
struct LastOf<Level> {
  using type = typename Level::Last;
};

/// Computes element i, the only one of its call. This and the next two are not inlined: the
/// compiler moves arithmetic across the writes of the control registers. They take the same
/// arguments, each pointer for itself, so that a call passes them on in the registers in which they
/// came: for a single element the way through memory takes longer than its sum.
template <class Level, class In, class Out, int inputs, int outputs, class... Pointers>
[[gnu::noipa, gnu::flatten]] void walk_one(int32_t, Pointers... pointers, int32_t i) {
  using Real = typename ElementTraits<In>::Real;
  const Arrays<In, Out, inputs, outputs> arrays = {pointers...};
  Failures failures;
  compute<typename LastOf<Level>::type, Stretch::rest, Real, 1>(
      i, 1, arrays, one_second<Level, Real>(arrays), failures);
}

/// Computes the elements from i to n - 1, fewer than a group.
template <class Level, class In, class Out, int inputs, int outputs, class... Pointers>
[[gnu::noipa, gnu::flatten]] void walk_rest(int32_t n, Pointers... pointers, int32_t i) {
  using Real = typename ElementTraits<In>::Real;
  using V = PackOf<Real>;
  constexpr int lanes = lanes_of<V>;
  const Arrays<In, Out, inputs, outputs> arrays = {pointers...};
  constexpr int packs = packs_of<Level, V>;
  const auto second = one_second<Level, V>(arrays);
  Failures failures;
  // The compiler learns that this loop runs less than `packs` times and leaves less than a pack:
  // calls of a few sums or quotients take up to an eighth less time.
  for (int p = 1; p < packs && n - i >= lanes; ++p, i += lanes)
    compute<Level, Stretch::rest, V, 1>(i, lanes, arrays, second, failures);
  const int present = n - i;
  if (present >= lanes) __builtin_unreachable();
  if (present == 1) {
    compute<typename LastOf<Level>::type, Stretch::rest, Real, 1>(
        i, 1, arrays, one_second<Level, Real>(arrays), failures);
  } else if (lanes > 2 && present > 1) {
    compute<Level, Stretch::rest, V, 1>(i, present, arrays, second, failures);
  }
}

/// The same for a group and more.
template <class Level, class In, class Out, int inputs, int outputs, class... Pointers>
[[gnu::noipa, gnu::flatten]] void walk(int32_t n, Pointers... pointers, int32_t first) {
  using V = PackOf<typename ElementTraits<In>::Real>;
  constexpr int packs = packs_of<Level, V>, step = packs * lanes_of<V>;
  const auto second = one_second<Level, V>(Arrays<In, Out, inputs, outputs>{pointers...});
  Failures failures;
  if constexpr (requires { Level::failure; }) failures.watched = errors_are_seen() ? ~0u : 0;
  int64_t i = first;
  for (const int64_t last = int64_t{n} - step; i <= last; i += step) {
    compute<Level, Stretch::groups, V, packs>(
        i, step, Arrays<In, Out, inputs, outputs>{pointers...}, second, failures);
  }
  if constexpr (requires { Level::failure; }) {
    if ((failures.met & ~failures.watched) != 0) report_unseen(Level::failure);
  }
  if (i < n) {
    walk_rest<Level, In, Out, inputs, outputs, Pointers...>(n, pointers...,
                                                            static_cast<int32_t>(i));
  }
}

template <class Level>
constexpr Environment environment_of() {
  if constexpr (requires { Level::environment; }) return Level::environment;
  return {};
}

template <class Level, class In, class Out, int inputs, int outputs, class... Pointers>
inline void run(int32_t i, int32_t n, Pointers... pointers) {
  using V = PackOf<typename ElementTraits<In>::Real>;
  constexpr Environment environment = environment_of<Level>();
  constexpr auto one = walk_one<Level, In, Out, inputs, outputs, Pointers...>;
  constexpr auto few = walk_rest<Level, In, Out, inputs, outputs, Pointers...>;
  constexpr auto many = walk<Level, In, Out, inputs, outputs, Pointers...>;
  if (!is_in_force<environment>()) [[unlikely]]
    return run_guarded<environment>(many, n, pointers..., i);
  if (n - i == 1) return one(n, pointers..., i);
  if (n - i < packs_of<Level, V> * lanes_of<V>) return few(n, pointers..., i);
  many(n, pointers..., i);
}

template <class Level, class In, class Out>
void kernel(int32_t n, const In* a, Out* r) {
  run<Level, In, Out, 1, 1>(0, n, a, r);
}

template <class Level, class In, class Out>
void kernel(int32_t n, const In* a, const In* b, Out* r) {
  run<Level, In, Out, 2, 1>(0, n, a, b, r);
}

template <class Level, class In, class Out>
void kernel(int32_t n, const In* a, Out* r1, Out* r2) {
  run<Level, In, Out, 1, 2>(0, n, a, r1, r2);
}

/// For functions whose second argument is one number for all elements.
template <class Level, class Element>
void kernel_with_one_second(int32_t n, const Element* a, Element b, Element* r) {
  const Element copies[4] = {b, b, b, b};
  run<WithOneSecond<Level>, Element, Element, 2, 1>(0, n, a, copies, r);
}

/// For functions that treat the elements behind the last whole block in their own way.
template <class Level, class RestLevel, int block, class In, class Out>
void kernel_with_own_rest(int32_t n, const In* a, const In* b, Out* r) {
  const int32_t whole = n > 0 ? n - n % block : 0;
  if (whole != 0) run<Level, In, Out, 2, 1>(0, whole, a, b, r);
  if (whole != n) run<RestLevel, In, Out, 2, 1>(whole, n, a, b, r);
}

}  // namespace ozr
