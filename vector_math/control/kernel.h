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
// nothing, the function reports nothing and needs no name. A level may also have
//
//   template <class V> static MaskOf<V> beyond(V x, V& r)
//                                             a second formula, for what `ordinary` leaves over;
//                                             only what it leaves over in turn goes to `special`
//   static constexpr Environment environment  where the registers do not just follow the mode word
//   static constexpr int block                where one unfinished lane sends all elements of its
//                                             block to `special`, and the results show it
//   static constexpr bool rest_singly         where all elements behind the last block go there too
//   static constexpr int32_t reported_last    the status that is reported behind the others of its
//                                             group of elements
#pragma once

#include <cstdint>
#include <utility>

#include "numeric/formulas.h"
#include "ozr_types.h"
#include "vector_math/control/environment.h"
#include "vector_math/control/report.h"

namespace ozr {

/// Real numbers are one part, complex numbers two.
template <class Element>
struct ElementTraits {
  using Real = Element;
  static constexpr int parts = 1;
};
template <>
struct ElementTraits<ozrComplexFloat> {
  using Real = float;
  static constexpr int parts = 2;
};
template <>
struct ElementTraits<ozrComplexDouble> {
  using Real = double;
  static constexpr int parts = 2;
};
template <class Element>
inline constexpr int parts_of = ElementTraits<Element>::parts;

/// The arrays of one call. An output may be an input.
template <class In, class Out, int inputs, int outputs>
struct Arrays {
  const In* in[inputs];
  Out* out[outputs];
};

/// A group of packs side by side: independent work that hides the latency of the formula.
template <class V, int arrays, int packs>
struct Group {
  V pack[packs][arrays];
};

template <class Element, class V>
inline void load_parts(const Element* from, V* part) {
  using Real = typename ElementTraits<Element>::Real;
  const Real* at = reinterpret_cast<const Real*>(from);
  if constexpr (parts_of<Element> == 1) {
    part[0] = load<V>(at);
  } else {
    V a = load<V>(at), b = load<V>(at + lanes_of<V>);
    if constexpr (lanes_of<V> == 2) {
      asm("" : "+x"(a), "+x"(b));  // or the compiler reads each of them twice
      part[0] = _mm_unpacklo_pd(a, b);
      part[1] = _mm_unpackhi_pd(a, b);
    } else {
      part[0] = _mm_shuffle_ps(a, b, 0x88);
      part[1] = _mm_shuffle_ps(a, b, 0xDD);
    }
  }
}

template <class Element, class V>
inline void store_parts(const V* part, Element* to) {
  using Real = typename ElementTraits<Element>::Real;
  Real* at = reinterpret_cast<Real*>(to);
  if constexpr (parts_of<Element> == 1) {
    store(part[0], at);
  } else if constexpr (lanes_of<V> == 2) {
    store<V>(_mm_unpacklo_pd(part[0], part[1]), at);
    store<V>(_mm_unpackhi_pd(part[0], part[1]), at + 2);
  } else {
    store<V>(_mm_unpacklo_ps(part[0], part[1]), at);
    store<V>(_mm_unpackhi_ps(part[0], part[1]), at + 4);
  }
}

/// The same where fewer elements are present than a pack has lanes; the other lanes repeat the
/// first. The packs are not put together in memory, where reading them whole would have to wait for
/// their parts.
template <class Element, class V>
inline void load_present(const Element* from, int present, V* part) {
  using Real = typename ElementTraits<Element>::Real;
#pragma GCC unroll 2
  for (int k = 0; k < parts_of<Element>; ++k) {
    const auto at = [=](int lane) {
      return load<Real>(reinterpret_cast<const Real*>(from + lane) + k);
    };
    const Real first = at(0);
    part[k] = all_lanes<V>(first);
    if constexpr (lanes_of<V> == 4) {
      if (present > 1) part[k] = V{first, at(1), present > 2 ? at(2) : first, first};
    }
  }
}

template <class Element, class V>
inline void store_present(const V* part, int present, Element* to) {
  using Real = typename ElementTraits<Element>::Real;
#pragma GCC unroll 4
  for (int lane = 0; lane < lanes_of<V> - 1; ++lane) {
    if (lane == present) break;
#pragma GCC unroll 2
    for (int k = 0; k < parts_of<Element>; ++k)
      store<Real>(part[k][lane], reinterpret_cast<Real*>(to + lane) + k);
  }
}

/// A level whose second argument is one number for all elements, given as an array of copies.
template <class Level>
struct WithOneSecond : Level {};
template <class Level>
inline constexpr bool has_one_second = false;
template <class Level>
inline constexpr bool has_one_second<WithOneSecond<Level>> = true;

/// The place of element i in input k.
template <class Level>
constexpr int32_t place_in(int k, int32_t i) {
  return has_one_second<Level> && k == 1 ? 0 : i;
}

/// Calls f with all parts of the arguments, then of the results.
template <class F, class V, int inputs, int outputs>
inline auto spread(F f, const V (&x)[inputs], V (&r)[outputs]) {
  return [&]<size_t... i, size_t... k>(std::index_sequence<i...>, std::index_sequence<k...>) {
    return f(x[i]..., r[k]...);
  }
  (std::make_index_sequence<inputs>(), std::make_index_sequence<outputs>());
}

template <class Level, class In, class Out, int inputs, int outputs>
inline void report_element(int32_t status, int32_t i,
                           const Arrays<In, Out, inputs, outputs>& arrays) {
  constexpr int last_input = has_one_second<Level> ? 0 : inputs - 1;
  report_error(status, i, arrays.in[0], arrays.in[last_input], arrays.out[0],
               arrays.out[outputs - 1], Level::name);
}

template <class Level, class V>
inline constexpr bool has_second_formula = requires {
  &Level::template beyond<V>;
};

/// Finishes the marked lanes of a group that begins at element i, and then reports their errors in
/// the order of the lanes: a callback finds all results of the group in place. The other results
/// are stored already; the arguments come along, since the arrays may have been overwritten.
template <class Level, int parts, int packs, class In, class Out, int inputs, int outputs, class V>
[[gnu::noinline]] void finish_lanes(unsigned marked, int32_t i,
                                    const Arrays<In, Out, inputs, outputs>& arrays,
                                    const Group<V, parts, packs>& arguments) {
  using Real = RealOf<V>;
  constexpr int lanes = lanes_of<V>, result_parts = outputs * parts_of<Out>;
  const auto finish = [](auto&... all) { return Level::special(all...); };
  Real x[parts], r[result_parts];
  constexpr bool reports = !std::is_void_v<decltype(spread(finish, x, r))>;
  [[maybe_unused]] int32_t status[packs * lanes];
  [[maybe_unused]] unsigned failed = 0, late = 0;
  const auto store_lane = [&](int lane, int k, Real value) {
    store(value,
          reinterpret_cast<Real*>(arrays.out[k / parts_of<Out>] + i + lane) + k % parts_of<Out>);
  };
  if constexpr (has_second_formula<Level, V>) {
    for (int p = 0; p < packs; ++p) {
      unsigned here = marked >> p * lanes & ((1u << lanes) - 1);
      if (here == 0) continue;
      V results[result_parts];
      here &= ~lane_bits(
          spread([](auto&... all) { return Level::beyond(all...); }, arguments.pack[p], results));
      marked &= ~(here << p * lanes);
      for (; here != 0; here &= here - 1) {
        const int lane = std::countr_zero(here);
        for (int k = 0; k < result_parts; ++k) store_lane(p * lanes + lane, k, results[k][lane]);
      }
    }
  }
  for (; marked != 0; marked &= marked - 1) {
    const int lane = std::countr_zero(marked);
    for (int k = 0; k < parts; ++k) x[k] = arguments.pack[lane / lanes][k][lane % lanes];
    if constexpr (!reports) {
      spread(finish, x, r);
    } else {
      status[lane] = spread(finish, x, r);
      if (status[lane] != EFN_STATUS_OK) failed |= 1u << lane;
      if constexpr (requires { Level::reported_last; } && packs > 1) {
        if (status[lane] == Level::reported_last) late |= 1u << lane;
      }
    }
    for (int k = 0; k < result_parts; ++k) store_lane(lane, k, r[k]);
  }
  if constexpr (reports) {
    for (unsigned left : {failed & ~late, late}) {
      for (; left != 0; left &= left - 1) {
        const int lane = std::countr_zero(left);
        report_element<Level>(status[lane], i + lane, arrays);
      }
    }
  }
}

template <class Level, class V, int inputs, int outputs>
inline auto apply_formula(const V (&x)[inputs], V (&r)[outputs]) {
  return spread([](auto&... all) { return Level::ordinary(all...); }, x, r);
}

/// Whether the formula leaves lanes to `special`.
template <class Level, class V, int inputs, int outputs>
inline constexpr bool leaves_lanes = !std::is_void_v<decltype(apply_formula<Level>(
    std::declval<const V (&)[inputs]>(), std::declval<V (&)[outputs]>()))>;

/// The lane bits of what the formula could not finish.
template <class Level, class V, int inputs, int outputs>
inline unsigned compute(const V (&x)[inputs], V (&r)[outputs]) {
  if constexpr (leaves_lanes<Level, V, inputs, outputs>)
    return lane_bits(apply_formula<Level>(x, r));
  else
    return apply_formula<Level>(x, r), 0;
}

/// Computes the elements from i to n - 1. Not inlined itself: the compiler moves arithmetic across
/// the writes of the control registers. The pointers come one by one, in registers: for a single
/// element the way through memory takes longer than its sum.
template <class Level, class In, class Out, int inputs, int outputs, class... Pointers>
[[gnu::noipa, gnu::flatten]] void walk(int32_t n, Pointers... pointers, int32_t i) {
  const Arrays<In, Out, inputs, outputs> arrays = {pointers...};
  using Real = typename ElementTraits<In>::Real;
  using V = PackOf<Real>;
  constexpr int lanes = lanes_of<V>, in_parts = parts_of<In>, out_parts = parts_of<Out>;
  constexpr int packs = [] {
    if constexpr (requires { Level::block; }) return Level::block / lanes;
    return 2;
  }();
  constexpr bool whole_blocks = requires { Level::block; };
  constexpr int step = packs * lanes;
  using Arguments = Group<V, inputs * in_parts, packs>;
  using Results = Group<V, outputs * out_parts, packs>;

  for (; n - i >= step; i += step) {
    Arguments x;
    Results r;
    unsigned marked = 0;
#pragma GCC unroll 16
    for (int p = 0; p < packs; ++p) {
#pragma GCC unroll 2
      for (int k = 0; k < inputs; ++k)
        load_parts(arrays.in[k] + place_in<Level>(k, i + p * lanes), &x.pack[p][k * in_parts]);
    }
#pragma GCC unroll 16
    for (int p = 0; p < packs; ++p) marked |= compute<Level>(x.pack[p], r.pack[p]) << p * lanes;
#pragma GCC unroll 16
    for (int p = 0; p < packs; ++p) {
#pragma GCC unroll 2
      for (int k = 0; k < outputs; ++k)
        store_parts(&r.pack[p][k * out_parts], arrays.out[k] + i + p * lanes);
    }
    if constexpr (leaves_lanes<Level, V, inputs * in_parts, outputs * out_parts>) {
      if (marked != 0) [[unlikely]] {
        const auto arguments = x;  // a copy, so that x itself can live in registers
        finish_lanes<Level>(whole_blocks ? ~0u >> (32 - step) : marked, i, arrays, arguments);
      }
    }
  }
  for (; i < n; i += lanes) {
    const int present = n - i;  // or more than a pack
    Group<V, inputs * in_parts, 1> x;
    V r[outputs * out_parts];
#pragma GCC unroll 2
    for (int k = 0; k < inputs; ++k) {
      const In* from = arrays.in[k] + place_in<Level>(k, i);
      V* part = &x.pack[0][k * in_parts];
      present < lanes ? load_present(from, present, part) : load_parts(from, part);
    }
    unsigned marked = compute<Level>(x.pack[0], r);
    if constexpr (requires { Level::rest_singly; }) marked = (1u << lanes) - 1;
    if (present < lanes) marked &= (1u << present) - 1;
#pragma GCC unroll 2
    for (int k = 0; k < outputs; ++k) {
      const V* part = &r[k * out_parts];
      Out* to = arrays.out[k] + i;
      present < lanes ? store_present(part, present, to) : store_parts(part, to);
    }
    if constexpr (leaves_lanes<Level, V, inputs * in_parts, outputs * out_parts>) {
      if (marked != 0) [[unlikely]] {
        const auto arguments = x;
        finish_lanes<Level>(marked, i, arrays, arguments);
      }
    }
  }
}

template <class Level>
constexpr Environment environment_of() {
  if constexpr (requires { Level::environment; }) return Level::environment;
  return {};
}

/// The same in the level's environment.
template <class Level, class In, class Out, int inputs, int outputs, class... Pointers>
inline void run(int32_t i, int32_t n, Pointers... pointers) {
  run_in<environment_of<Level>()>(walk<Level, In, Out, inputs, outputs, Pointers...>, n,
                                  pointers..., i);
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
