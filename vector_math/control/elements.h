// How elements lie in arrays, and how they come into packs: part by part, since a complex number
// has two.
#pragma once

#include <cstdint>

#include "numeric/packs.h"
#include "ozr_types.h"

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
  if constexpr (parts_of<Element> == 1 || lanes_of<V> == 1) {
    for (int k = 0; k < parts_of<Element>; ++k) part[k] = load<V>(at + k);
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
  if constexpr (parts_of<Element> == 1 || lanes_of<V> == 1) {
    for (int k = 0; k < parts_of<Element>; ++k) store(part[k], at + k);
  } else if constexpr (lanes_of<V> == 2) {
    store<V>(_mm_unpacklo_pd(part[0], part[1]), at);
    store<V>(_mm_unpackhi_pd(part[0], part[1]), at + 2);
  } else {
    store<V>(_mm_unpacklo_ps(part[0], part[1]), at);
    store<V>(_mm_unpackhi_ps(part[0], part[1]), at + 4);
  }
}

/// The same where only two or three of four lanes may be present; the last ones repeat one of them.
/// The packs are not put together in memory, where reading them whole would have to wait for their
/// parts.
template <class Element, class V>
inline void load_present(const Element* from, int present, V* part) {
  using Real = typename ElementTraits<Element>::Real;
  if constexpr (lanes_of<V> == 4) {
    if (present < 4) {
      if constexpr (parts_of<Element> == 1) {
        const double pair = load<double>(reinterpret_cast<const double*>(from));
        part[0] = std::bit_cast<V>(all_lanes<Double2>(pair));
        if (present == 3) part[0] = _mm_movelh_ps(part[0], all_lanes<V>(load<Real>(from + 2)));
      } else {
#pragma GCC unroll 2
        for (int k = 0; k < parts_of<Element>; ++k) {
          const auto at = [=](int lane) {
            return load<Real>(reinterpret_cast<const Real*>(from + lane) + k);
          };
          part[k] = V{at(0), at(1), present == 3 ? at(2) : at(0), at(0)};
        }
      }
      return;
    }
  }
  load_parts(from, part);
}

/// Stores one lane.
template <class Element, class V>
inline void store_lane(const V* part, int lane, Element* to) {
  using Real = typename ElementTraits<Element>::Real;
#pragma GCC unroll 2
  for (int k = 0; k < parts_of<Element>; ++k)
    store<Real>(part[k][lane], reinterpret_cast<Real*>(to) + k);
}

/// Stores what is present.
template <class Element, class V>
inline void store_present(const V* part, int present, Element* to) {
  if constexpr (lanes_of<V> == 4) {
    if (present < 4) {
      store_lane(part, 0, to);
      store_lane(part, 1, to + 1);
      if (present == 3) store_lane(part, 2, to + 2);
      return;
    }
  }
  store_parts(part, to);
}

}  // namespace ozr
