// What the arc tangents of one and of two arguments share, with the angle of complex numbers. For
// the point (b, a), a the ordinate, that is
//
//   arctan(|a|/|b|) where |a| < |b|,   pi/2 + arctan(-|b|/|a|) elsewhere
//
// turned into its quadrant.
#pragma once

#include "numeric/two_part.h"

namespace ozr {

// ---- arctan t = t A(t^2) on [-1, 1] ----

/// t^2 of doubles, but not so small that its powers would be subnormal numbers, which take long:
/// the series are the same below.
template <class V>
inline V square_for_series(V t) {
  return larger(t * t, all_lanes<V>(0x1p-200));
}

/// To a relative error of 2.4e-9, at every magnitude: the constant term is not 1.
template <class V>
inline V short_arc(V t) {
  const V z = square_for_series(t), w = z * z;
  const V odd = horner(w, -0.001744677935340833, -0.030735388968257352, -0.083737221671148637,
                       -0.14261727144416822, -0.33333283021381682);
  const V even = horner(w, 0.010687668252723471, 0.05748661919552888, 0.10940879001422719,
                        0.19998247736726771, 0.99999999759644054);
  return (odd * z + even) * t;
}

/// With t added last, which keeps the errors of the sums small.
template <class V>
inline V long_arc(V t) {
  const V z = square_for_series(t), w = z * z, u = w * w;
  const V q3 = horner(u, -2.0018621834823021e-05, -0.0091303317329101911, -0.040890779973668384,
                      -0.06665825857290697, -0.14285714269196445);
  const V q2 = horner(u, 0.00022068738617221664, 0.016904062013301985, 0.046722881066856257,
                      0.076922076093375993, 0.19999999999696316);
  const V q1 = horner(u, -0.0011535851065971401, -0.025751168869183702, -0.052386340991051356,
                      -0.090909006476844134, -0.33333333333331111);
  const V q0 = horner(u, 0.0038271503181785626, 0.034008742858839917, 0.058771423690440742,
                      0.11111110634359174) *
               u;
  return ((q3 * z + q2) * w + (q1 * z + q0)) * t + t;
}

/// Points c near which high accuracy reduces a ratio: c, arctan c in two parts, and a mask for what
/// stays in t = (y - c x) / (x + c y). The first row stands for infinity, where t = -x / y. c x is
/// exact, and so is y - c x in the interval of c.
inline constexpr double stays = std::bit_cast<double>(~uint64_t{0});
inline constexpr double arc_points[5][4] = {
    {1.0, 1.5707963267948966, 6.123233995736766e-17, 0},
    {2.0, 1.1071487177940904, 9.40447137356638e-17, stays},
    {1.0, 0.78539816339744828, 3.061616997868383e-17, stays},
    {0.5, 0.46364760900080609, 2.2698777452961687e-17, stays},
    {0, 0, 0, stays},
};

/// The angle of (b, a), a the ordinate, for any two doubles. It never fails.
double angle_of(double a, double b);

// ---- The levels of the angle of (b, a) ----

/// The ratio whose arc tangent, counted from `start`, is the angle of the magnitudes. A NaN on
/// either side gets into it.
template <class V>
struct Slope {
  V numerator, denominator, start;
};
template <class V>
inline Slope<V> slope_of(V a, V b) {
  const V up = magnitude(a), out = magnitude(b);
  const MaskOf<V> steep = out <= up;
  const V sign = select<V>(steep, all_lanes<V>(-RealOf<V>(0)), V{});
  return {with_sign_of(sign, smaller(up, out)), larger(out, up),
          select<V>(steep, all_lanes<V>(RealOf<V>(1.5707963267948966)), V{})};
}

/// Whether a magnitude lies outside the range of a level, or is a NaN.
template <class Level, class V>
inline MaskOf<V> outside_angle_range(V a, V b) {
  const V up = magnitude(a), out = magnitude(b);
  return negated(both(Level::lowest <= smaller(up, out), larger(out, up) < Level::end));
}

/// Puts an angle of magnitudes, from 0 to pi/2, into the quadrant of (b, a).
template <class V>
inline V into_quadrant(V angle, V a, V b) {
  const MaskOf<V> left = test_tops([](auto top) { return top < 0; }, b);
  const V pi = select<V>(left, all_lanes<V>(RealOf<V>(3.1415926535897931)), V{});
  return with_sign_of(a, with_sign_of(b, angle) + pi);
}

/// The estimate of 1/x for any positive normal x whose inverse is normal too.
template <class V>
inline V wide_reciprocal_estimate(V x) {
  return reciprocal_estimate(significand(x)) * one_over_binade(x);
}

struct DoubleAngle {
  static constexpr double lowest = 0x1p-125, end = 0x1p125;  // for the powers of the quotient
  template <class V>
  static V near_angle(V a, V b);
  template <class V>
  static V quotient(V a, V b) {
    return a / b;
  }
};

struct FastAngle : DoubleAngle {
  template <class V>
  static V angle(V a, V b) {
    const auto [numerator, denominator, start] = slope_of(a, b);
    const V y = wide_reciprocal_estimate(denominator), e = denominator * y - 1.0;
    const V t = numerator * ((e * e - e) * y + y);
    return into_quadrant(short_arc(t) + start, a, b);
  }
};

struct LowAngle : DoubleAngle {
  template <class V>
  static V angle(V a, V b) {
    const auto [numerator, denominator, start] = slope_of(a, b);
    return into_quadrant(long_arc(numerator / denominator) + start, a, b);
  }
};

struct HighAngle : DoubleAngle {
  template <class V>
  static V angle(V a, V b) {
    return with_sign_of(a, value_of(in_parts(a, b)));
  }

  /// The angle of (b, |a|), from 0 to pi, turned by a small angle if one is given.
  template <class V, class... Turn>
  static TwoPart<V> in_parts(V a, V b, Turn... turn) {
    const V x = magnitude(b), y = magnitude(a);
    // The row goes by the upper halves alone.
    const BitsOf<V> row =
        4 - count_tops_below<V>(y, 0.4375 * x, 0.6875 * x, 1.1875 * x, 2.4375 * x);
    const auto [c, arc_high, arc_low, mask] = look_up<V>(arc_points, row);

    // t = n / d with n = y - c x, d = x + c y, or -x / y.
    const auto kept = [=](V v) { return from_bits<V>(bits(v) & bits(mask)); };
    const V n = kept(y) - c * x;
    const TwoPart<V> d = exact_sum(kept(x), c * y);
    const V inverse = 1.0 / d.high, t = n * inverse;
    const TwoPart<V> product = exact_product(t, d.high);
    const V t_low = (((n - product.high) - product.low) - t * d.low) * inverse;

    const V z = square_for_series(t), w = z * z;
    const V odd = horner(w, 0.013620346040990536, 0.044291178811409156, 0.058738289164359213,
                         0.07692257854969578, 0.11111111053617004, 0.19999999999992654);
    const V even = horner(w, -0.031836245158999729, -0.051990191991189393, -0.066658806620043712,
                          -0.09090906973094913, -0.14285714284797371, -0.33333333333333315);
    const V low = (odd * z + even) * z * t + ((t_low + arc_low) + ... + flip_sign(turn, bits(b)));
    const TwoPart<V> arc = ordered_sum(arc_high, t);

    // The points on the left have pi less the angle.
    const MaskOf<V> left = b < V{};
    const TwoPart<V> opposite = ordered_sum(all_lanes<V>(3.1415926535897931), -arc.high);
    const V arc_rest = arc.low + low;
    return {select(left, opposite.high, arc.high),
            select(left, (opposite.low + 1.2246467991473532e-16) - arc_rest, arc_rest)};
  }
};

/// By the accurate formula on scaled numbers.
template <class V>
V DoubleAngle::near_angle(V a, V b) {
  const V y = magnitude(a), x = magnitude(b), largest = larger(y, x);
  const BitsOf<V> exponent = bits(larger(largest, all_lanes<V>(0x1p-900))) & bits(infinity<double>);
  const V scale = from_bits<V>(bits(infinity<double>) - exponent);
  return HighAngle::angle(with_sign_of(a, times_power(y, scale)),
                          with_sign_of(b, times_power(x, scale)));
}

/// The kernel of a level, which gives its formula and the range of that, and for points outside the
/// angle where it is neither a quotient nor nearly constant.
template <class Level>
struct Angle {
  template <class V>
  static MaskOf<V> left_over(V a, V b) {
    return outside_angle_range<Level>(a, b);
  }
  template <class V>
  static void ordinary(V a, V b, V& r) {
    r = Level::angle(a, b);
  }
  /// Leaves over two zeros, two infinite numbers, and NaNs.
  template <class V>
  static MaskOf<V> beyond(V a, V b, V& r) {
    using Real = RealOf<V>;
    constexpr BitsOf<Real> far = std::is_same_v<Real, double> ? 60 : 30;
    const V y = magnitude(a), x = magnitude(b), largest = larger(y, x);
    // What is smaller counts for nothing beside the larger one, or the angle is the quotient. For
    // the least numbers this is negative, and does nothing; with a fraction it might be a NaN.
    const BitsOf<V> binade = bits(largest) & exponent_field<V>;
    const V least = from_bits<V>(binade - (far << fraction_bits<V>));
    const MaskOf<V> flat = y < least, steep = x < least, near = negated(either(flat, steep));
    r = with_sign_of(a, select<V>(steep, all_lanes<V>(Real(1.5707963267948966)),
                                  all_lanes<V>(Real(3.1415926535897931))));
    // By the value: subnormal numbers may be read as zeros.
    const MaskOf<V> left =
        either(unordered(a, b), both(near, either(largest == 0, largest == infinity<Real>)));
    if (any_lane(both(near, left_over(a, b)))) {
      const MaskOf<V> other = either(left, negated(near));
      const V angle = Level::near_angle(with_sign_of(a, spared(other, larger(least, y))),
                                        with_sign_of(b, spared(other, larger(least, x))));
      r = select(other, r, angle);
    }
    const MaskOf<V> is_quotient = both(flat, test_tops([](auto top) { return top >= 0; }, b));
    if (any_lane(is_quotient)) {
      const MaskOf<V> other = negated(is_quotient);
      r = select(other, r, Level::quotient(spared(other, a), spared(other, b)));
    }
    return left;
  }
  template <class Real>
  static void special(Real a, Real b, Real& r) {
    r = static_cast<Real>(angle_of(a, b));
  }
};

}  // namespace ozr
