// The loops of the real vector kernels. A family writes its formulas; this file walks the arrays.
//
// A level of a function is a record of static members:
//
//   struct ExpHigh {
//     using Real = double;
//     static constexpr const char* name = "vdExp";              // errors are reported under it
//     template <class V> static MaskOf<V> ordinary(V x, V& r);  // the formula; answers the lanes
//                                                               // that it cannot finish
//     static int32_t special(double x, double& r);              // finishes such an element and
//   };                                                          // answers its status
//
// and kernel<ExpHigh> is its kernel. With two arguments or two results these have more parameters,
// arguments first. `ordinary` answers nothing where the formula finishes every lane; then there is
// no `special` and no name. A level may also have
//
//   static constexpr Environment environment  where the registers do not just follow the mode word
//   static constexpr int block                where one unfinished lane sends all elements of its
//                                             block to `special`, and the results show it
#pragma once

#include <cstdint>

#include "vector_math/control/environment.h"
#include "vector_math/control/packs.h"
#include "vector_math/control/report.h"

namespace ozr {

/// The arrays of one call. An output may be an input.
template <class Real, int inputs, int outputs>
struct Arrays {
  const Real* in[inputs];
  Real* out[outputs];
};

/// A group of packs side by side: independent work that hides the latency of the formula.
template <class V, int arrays, int packs>
struct Group {
  V pack[packs][arrays];
};

template <class Level, class V>
inline auto apply(const V (&x)[1], V (&r)[1]) {
  return Level::ordinary(x[0], r[0]);
}
template <class Level, class V>
inline auto apply(const V (&x)[2], V (&r)[1]) {
  return Level::ordinary(x[0], x[1], r[0]);
}
template <class Level, class V>
inline auto apply(const V (&x)[1], V (&r)[2]) {
  return Level::ordinary(x[0], r[0], r[1]);
}

template <class Level, class Real>
inline int32_t finish(const Real (&x)[1], Real (&r)[1]) {
  return Level::special(x[0], r[0]);
}
template <class Level, class Real>
inline int32_t finish(const Real (&x)[2], Real (&r)[1]) {
  return Level::special(x[0], x[1], r[0]);
}
template <class Level, class Real>
inline int32_t finish(const Real (&x)[1], Real (&r)[2]) {
  return Level::special(x[0], r[0], r[1]);
}

/// Finishes the marked lanes of a group that begins at element i, in their order. The results of
/// the group are stored already; its arguments come along, since the arrays may have been
/// overwritten.
template <class Level, int inputs, int outputs, int packs, class Real>
[[gnu::noinline, gnu::cold]] void finish_lanes(
    unsigned marked, int32_t i, const Arrays<Real, inputs, outputs>& arrays,
    const Group<PackOf<Real>, inputs, packs>& arguments) {
  constexpr int lanes = lanes_of<PackOf<Real>>;
  for (; marked != 0; marked &= marked - 1) {
    const int lane = std::countr_zero(marked);
    Real x[inputs], r[outputs];
    for (int k = 0; k < inputs; ++k) x[k] = arguments.pack[lane / lanes][k][lane % lanes];
    const int32_t status = finish<Level>(x, r);
    for (int k = 0; k < outputs; ++k) store(r[k], arrays.out[k] + i + lane);
    if (status != EFN_STATUS_OK) {
      report_error(status, i + lane, arrays.in[0], arrays.in[inputs - 1], arrays.out[0],
                   arrays.out[outputs - 1], Level::name);
    }
  }
}

/// The lane bits of what the formula could not finish.
template <class Level, class V, int inputs, int outputs>
inline unsigned compute(const V (&x)[inputs], V (&r)[outputs]) {
  if constexpr (std::is_void_v<decltype(apply<Level>(x, r))>) {
    apply<Level>(x, r);
    return 0;
  } else {
    return lane_bits(apply<Level>(x, r));
  }
}

/// Not inlined itself: the compiler moves arithmetic across the writes of the control registers.
template <class Level, class Real, int inputs, int outputs>
[[gnu::noipa, gnu::flatten]] void walk(int32_t n, Arrays<Real, inputs, outputs> arrays) {
  using V = PackOf<Real>;
  constexpr int lanes = lanes_of<V>;
  constexpr int packs = [] {
    if constexpr (requires { Level::block; }) return Level::block / lanes;
    return 2;
  }();
  constexpr bool whole_blocks = requires { Level::block; };
  constexpr int step = packs * lanes;

  int32_t i = 0;
  for (; i <= n - step; i += step) {
    Group<V, inputs, packs> x;
    Group<V, outputs, packs> r;
    unsigned marked = 0;
#pragma GCC unroll 16
    for (int p = 0; p < packs; ++p) {
#pragma GCC unroll 2
      for (int k = 0; k < inputs; ++k) x.pack[p][k] = load<V>(arrays.in[k] + i + p * lanes);
    }
#pragma GCC unroll 16
    for (int p = 0; p < packs; ++p) marked |= compute<Level>(x.pack[p], r.pack[p]) << p * lanes;
#pragma GCC unroll 16
    for (int p = 0; p < packs; ++p) {
#pragma GCC unroll 2
      for (int k = 0; k < outputs; ++k) store(r.pack[p][k], arrays.out[k] + i + p * lanes);
    }
    if constexpr (requires { Level::name; }) {
      if (marked != 0) [[unlikely]] {
        const auto arguments = x;  // a copy, so that x itself can live in registers
        finish_lanes<Level>(whole_blocks ? ~0u >> (32 - step) : marked, i, arrays, arguments);
      }
    }
  }
  // The absent lanes of the last pack repeat its first element.
  for (; i < n; i += lanes) {
    const int present = n - i < lanes ? n - i : lanes;
    Group<V, inputs, packs> x;
    V r[outputs];
    for (int k = 0; k < inputs; ++k)
      for (int lane = 0; lane < lanes; ++lane)
        x.pack[0][k][lane] = load<Real>(arrays.in[k] + i + (lane < present ? lane : 0));
    const unsigned marked = compute<Level>(x.pack[0], r) & ((1u << present) - 1);
    for (int k = 0; k < outputs; ++k)
      for (int lane = 0; lane < present; ++lane) store<Real>(r[k][lane], arrays.out[k] + i + lane);
    if constexpr (requires { Level::name; }) {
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

template <class Level, class Real = typename Level::Real>
void kernel(int32_t n, const Real* a, Real* r) {
  const EnvironmentGuard<environment_of<Level>()> guard;
  walk<Level>(n, Arrays<Real, 1, 1>{{a}, {r}});
}

template <class Level, class Real = typename Level::Real>
void kernel(int32_t n, const Real* a, const Real* b, Real* r) {
  const EnvironmentGuard<environment_of<Level>()> guard;
  walk<Level>(n, Arrays<Real, 2, 1>{{a, b}, {r}});
}

template <class Level, class Real = typename Level::Real>
void kernel(int32_t n, const Real* a, Real* r1, Real* r2) {
  const EnvironmentGuard<environment_of<Level>()> guard;
  walk<Level>(n, Arrays<Real, 1, 2>{{a}, {r1, r2}});
}

}  // namespace ozr
