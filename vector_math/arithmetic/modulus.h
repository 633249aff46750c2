// sqrt(x^2 + y^2) for doubles and floats: the levels of the modulus of complex numbers and of the
// hypotenuse, which are the same kernels on other arrays.
//
//   low      sqrt(s), s = x^2 + y^2 rounded
//   high     s + rest exactly, and sqrt(s) corrected by what its square leaves over; floats in
//            doubles, where their squares are exact
//   fastest  floats: s times the estimate of 1/sqrt(s)
//
// Pairs whose squares leave the range are scaled, one by one.
#pragma once

#include "numeric/two_part.h"

namespace ozr {

/// Between these bounds neither s nor what it leaves over loses digits.
template <class V>
inline MaskOf<V> outside_square_range(V s) {
  using Real = RealOf<V>;
  constexpr bool wide = std::is_same_v<Real, double>;
  return outside(s, Real(wide ? 0x1p-900 : 0x1p-100), Real(wide ? 0x1p1000 : 0x1p120));
}

/// sqrt(x^2 + y^2) with an error near 2^-60, and s.
template <class V>
inline TwoPart<V> modulus_in_parts(V x, V y, V& s) {
  const V ax = magnitude(x), ay = magnitude(y);
  const TwoPart<V> far = exact_square(larger(ax, ay)), near = exact_square(smaller(ay, ax));
  const auto [high, low] = ordered_sum(far.high, near.high);
  s = high;
  return root_in_parts<V>({high, low + (far.low + near.low)});
}

/// For any two numbers. An infinite one counts more than a NaN.
inline double any_modulus(double x, double y) {
  if (is_infinite(x) || is_infinite(y)) return infinity<double>;
  if (is_nan(x) || is_nan(y)) return quieted(is_nan(x) ? x : y);
  const double largest = larger(magnitude(x), magnitude(y));
  const double scale = largest > 0x1p400 ? 0x1p-700 : largest < 0x1p-400 ? 0x1p700 : 1;
  double s;
  const double scaled = value_of(modulus_in_parts(x * scale, y * scale, s));
  return s == 0 ? 0 : scaled * (1 / scale);
}

/// The same for packs, but for infinities and NaNs.
template <class V>
inline V finite_modulus(V x, V y) {
  const V largest = larger(magnitude(x), magnitude(y));
  const auto choose = [=](double down, double up) {
    return select<V>(largest > 0x1p400, all_lanes<V>(down),
                     select<V>(largest < 0x1p-400, all_lanes<V>(up), all_lanes<V>(1)));
  };
  const V scale = choose(0x1p-700, 0x1p700);
  V s;
  const V scaled = value_of(modulus_in_parts<V>(x * scale, y * scale, s));
  return zero_where<V>(s == V{}, scaled * choose(0x1p700, 0x1p-700));
}

struct ModulusOfAnyPair {
  template <class Real>
  static void special(Real x, Real y, Real& r) {
    r = static_cast<Real>(any_modulus(x, y));
  }
};

struct ScaledModulus : ModulusOfAnyPair {
  template <class V>
  static MaskOf<V> beyond(V x, V y, V& r) {
    const MaskOf<V> other =
        magnitude_from(x, infinity<RealOf<V>>) | magnitude_from(y, infinity<RealOf<V>>);
    if (lane_bits(other) != 0) return negated(MaskOf<V>{});  // one by one is faster then
    if constexpr (std::is_same_v<RealOf<V>, double>)
      r = finite_modulus(x, y);
    else
      r = in_double([](auto a, auto b) { return finite_modulus(a, b); }, x, y);
    return other;
  }
};

struct LowModulus : ScaledModulus {
  template <class V>
  static MaskOf<V> ordinary(V x, V y, V& r) {
    const V s = x * x + y * y;
    return r = square_root(s), outside_square_range(s);
  }
};

struct HighModulus : ScaledModulus {
  template <class V>
  static MaskOf<V> ordinary(V x, V y, V& r) {
    V s;
    return r = value_of(modulus_in_parts(x, y, s)), outside_square_range(s);
  }
};

struct HighFloatModulus : ModulusOfAnyPair {
  template <class V>
  static MaskOf<V> ordinary(V x, V y, V& r) {
    r = in_double([](auto a, auto b) { return square_root(a * a + b * b); }, x, y);
    return magnitude_above(r, infinity<float>);
  }
};

struct FastFloatModulus : ScaledModulus {
  template <class V>
  static MaskOf<V> ordinary(V x, V y, V& r) {
    const V s = x * x + y * y;
    return r = s * inverse_root_estimate(s), outside_square_range(s);
  }
};

}  // namespace ozr
