// sqrt(x^2 + y^2) for doubles and floats: the levels of the modulus of complex numbers and of the
// hypotenuse, which are the same kernels on other arrays.
//
//   low      sqrt(s), s = x^2 + y^2 rounded
//   high     s + rest exactly, and sqrt(s) corrected by what its square leaves over; floats in
//            doubles, where their squares are exact
//   fastest  floats: s times the estimate of 1/sqrt(s)
//
// Where squares leave the range of a pack, all its pairs are scaled: powers of two change no digit.
#pragma once

#include "numeric/two_part.h"

namespace ozr {

/// The larger and the smaller magnitude of two numbers.
template <class V>
struct Sides {
  V far, near;
};
template <class V>
inline Sides<V> sides_of(V x, V y) {
  const V ax = magnitude(x), ay = magnitude(y);
  return {larger(ax, ay), smaller(ay, ax)};
}

/// A magnitude, or a number whose square counts for nothing beside one in the range below, but is
/// normal: smaller ones stop the processor.
template <class V>
inline V squarable(V side) {
  return larger(all_lanes<V>(std::is_same_v<RealOf<V>, double> ? 0x1p-450 : 0x1p-62), side);
}

/// Whether the larger side needs scaled numbers.
template <class V>
inline MaskOf<V> outside_square_range(V far) {
  using Real = RealOf<V>;
  constexpr bool wide = std::is_same_v<Real, double>;
  return outside(far, Real(wide ? 0x1p-400 : 0x1p-40), Real(wide ? 0x1p500 : 0x1p60));
}

/// The sum of the squares with an error near 2^-100, for squarable sides.
template <class V>
inline TwoPart<V> squares_in_parts(V far, V near) {
  const TwoPart<V> a = exact_square(far), b = exact_square(near);
  const auto [high, low] = ordered_sum(a.high, b.high);
  return {high, low + (a.low + b.low)};
}

/// sqrt(x^2 + y^2) with an error near 2^-60, and the rounded sum of the squares.
template <class V>
inline TwoPart<V> modulus_in_parts(V x, V y, V& sum) {
  const auto [far, near] = sides_of(x, y);
  const TwoPart<V> squares = squares_in_parts(squarable(far), squarable(near));
  sum = squares.high;
  return root_in_parts(squares);
}

/// The sides times a power of two that takes the larger one near 1, and its inverse.
template <class V>
struct ScaledSides {
  V far, near, inverse;
  bool tiny;  // whether some are subnormal: their products would stop the processor
};
template <class V>
inline ScaledSides<V> scaled(Sides<V> sides) {
  using Real = RealOf<V>;
  constexpr bool wide = std::is_same_v<Real, double>;
  constexpr BitsOf<Real> binade = BitsOf<Real>{1} << fraction_bits<V>;
  const V far = sides.far;
  const BitsOf<V> exponent =
      bits(larger(far, all_lanes<V>(wide ? 0x1p-900 : 0x1p-100))) & bits(infinity<Real>);
  const V scale = from_bits<V>(bits(infinity<Real>) - exponent);
  const V inverse = from_bits<V>(exponent - binade);
  // What is so much smaller counts for nothing, but would become subnormal. For the least numbers
  // this is negative, and does nothing; with a fraction it might be a NaN, which raises a flag.
  const BitsOf<V> binade_of_far = bits(far) & exponent_field<V>;
  const V least = from_bits<V>(binade_of_far - (wide ? 100 : 40) * binade);
  const V near = larger(least, sides.near);
  if (any_lane(near < std::numeric_limits<Real>::min()))
    return {times_power(far, scale), times_power(near, scale), inverse, true};
  return {far * scale, near * scale, inverse, false};
}

/// For any two numbers. An infinite one counts more than a NaN.
inline double any_modulus(double x, double y) {
  if (is_infinite(x) || is_infinite(y)) return infinity<double>;
  if (is_nan(x) || is_nan(y)) return quieted(is_nan(x) ? x : y);
  if (x == 0 && y == 0) return 0;
  const auto [far, near, inverse, tiny] = scaled(sides_of(x, y));
  return value_of(root_in_parts(squares_in_parts(far, near))) * inverse;
}

struct ModulusOfAnyPair {
  template <class Real>
  static void special(Real x, Real y, Real& r) {
    r = static_cast<Real>(any_modulus(x, y));
  }
};

/// A product that may be subnormal in the marked lanes, where multiplying would stop the processor:
/// floats are narrowed, and doubles counted in units of 2^-1074.
template <class V>
inline V scaled_back(V root, V inverse, MaskOf<V> small) {
  if constexpr (std::is_same_v<RealOf<V>, float>) {
    return in_double([](auto a, auto b) { return a * b; }, root, inverse);
  } else {
    const V places = root * (zero_where(negated(small), inverse) * 0x1p537) * 0x1p537;
    const V normal = from_bits<V>(bits(places) - (uint64_t{1074} << 52));
    const V r = select<V>(places < 0x1p52, subnormal(places), normal);
    return select(small, r, root * select(small, all_lanes<V>(1), inverse));
  }
}

/// A level gives the sum of the squares, in one or two parts, and the root of that.
template <class Level>
struct Modulus : ModulusOfAnyPair {
  template <class V>
  static MaskOf<V> ordinary(V x, V y, V& r) {
    const auto [far, near] = sides_of(x, y);
    const MaskOf<V> beyond = either(outside_square_range(far), unordered(x, y));
    if (any_lane(beyond)) return of_any_size(x, y, r);
    return r = Level::root(Level::squares(far, squarable(near))), beyond;
  }
  template <class V>
  static MaskOf<V> of_any_size(V x, V y, V& r) {
    using Real = RealOf<V>;
    const Sides<V> sides = sides_of(x, y);
    const auto [far, near, inverse, tiny] = scaled(sides);
    const V root = Level::root(Level::squares(far, near));
    r = tiny ? scaled_back(root, inverse, sides.far < std::numeric_limits<Real>::min())
             : root * inverse;
    return either(sides.far == infinity<Real>, unordered(x, y));
  }
};

struct LowModulus : Modulus<LowModulus> {
  template <class V>
  static V squares(V far, V near) {
    return far * far + near * near;
  }
  template <class V>
  static V root(V s) {
    return square_root(s);
  }
};

struct HighModulus : Modulus<HighModulus> {
  static constexpr int packs = 1;
  template <class V>
  static TwoPart<V> squares(V far, V near) {
    return squares_in_parts(far, near);
  }
  template <class V>
  static V root(TwoPart<V> s) {
    return value_of(root_in_parts(s));
  }
};

/// Numbers that are scaled take the accurate root.
struct FastFloatModulus : ModulusOfAnyPair {
  template <class V>
  static MaskOf<V> ordinary(V x, V y, V& r) {
    // No square may overflow or be subnormal. NaNs count as the largest here.
    const auto side = [](V v) {
      return larger(smaller(magnitude(v), all_lanes<V>(0x1p62f)), all_lanes<V>(0x1p-62f));
    };
    const V s = LowModulus::squares(side(x), side(y));
    r = s * inverse_root_estimate(s);
    const MaskOf<V> beyond = outside(s, 0x1p-80f, 0x1p120f);
    if (!any_lane(beyond)) [[likely]]
      return beyond;
    if (every_lane(beyond)) return LowModulus::of_any_size(x, y, r);
    V root;
    const MaskOf<V> other = LowModulus::of_any_size(x, y, root);
    return r = select(beyond, root, r), other;
  }
};

struct HighFloatModulus : ModulusOfAnyPair {
  template <class V>
  static MaskOf<V> ordinary(V x, V y, V& r) {
    r = in_double([](auto a, auto b) { return square_root(a * a + b * b); }, x, y);
    return magnitude_above(r, infinity<float>);
  }
};

}  // namespace ozr
