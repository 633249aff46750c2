// The levels of the angle of (b, a) for floats, shared by the arc tangent of two arguments and the
// arguments of complex numbers, for magnitudes from a level's `lowest` to 2^123.
#pragma once

#include "vector_math/inverse_trig/arc_tangent.h"

namespace ozr {

/// t^2, or what counts for nothing beside 1 all the same: powers of smaller numbers would become
/// subnormal, which stops the processor.
template <class V>
inline V square_beside_1(V t) {
  const V size = larger(all_lanes<V>(0x1p-20f), magnitude(t));
  return size * size;
}

template <class Level, class V>
inline MaskOf<V> outside_float_angle_range(V a, V b) {
  return any_magnitude_outside(Level::lowest, 0x1.FFFFFEp122f, a, b);
}

struct FastFloatAngle {
  static constexpr float lowest = 0x1p-125f;
  template <class V>
  static V angle(V a, V b) {
    const auto [numerator, denominator, start] = slope_of(a, b);
    const V y = reciprocal_estimate(denominator);
    const V t = numerator * (y * (2.0f - denominator * y));
    const V z = square_beside_1(t), w = z * z;
    const V arc = ((-0.043525815f * w + -0.325505346f) * z + (0.154571936f * w + 0.999775231f)) * t;
    return into_quadrant(arc + start, a, b);
  }
};

struct LowFloatAngle {
  static constexpr float lowest = 0x1p-125f;
  template <class V>
  static V angle(V a, V b) {
    const auto [numerator, denominator, start] = slope_of(a, b);
    const V t = numerator / denominator;
    const V z = square_beside_1(t), w = z * z;
    const V odd = horner(w, -0.0155730704f, -0.0744441226f, -0.141975284f, -0.333330423f);
    const V even = horner(w, 0.00271873176f, 0.0419345051f, 0.10614863f, 0.199919209f, 1.0f);
    return into_quadrant((odd * z + even) * t + start, a, b);
  }
};

struct HighFloatAngle {
  static constexpr float lowest = 0x1p-100f;  // below, a difference may be flushed
  template <class V>
  static V angle(V a, V b) {
    constexpr float pi_high = 3.14159393f, pi_low = -1.27951569e-06f;
    const V y = magnitude(a), x = magnitude(b);
    const MaskOf<V> first = 0.375f * x <= y, second = 0.720000029f * x <= y, third = 1.75f * x <= y,
                    last = 2.6875f * x < y;
    // The values for the ratios from 0 upward; the last stands for an infinite one.
    const auto choose = [&](float c0, float c1, float c2, float c3, float c4) {
      V c = select<V>(first, all_lanes<V>(c1), all_lanes<V>(c0));
      c = select<V>(second, all_lanes<V>(c2), c);
      c = select<V>(third, all_lanes<V>(c3), c);
      return select<V>(last, all_lanes<V>(c4), c);
    };
    const V c = choose(0, 0.5f, 1, 2, 1);
    const V numerator = zero_where(last, y) - c * x, denominator = c * y + zero_where(last, x);
    // The quotient in double, as a float and the rest.
    const V estimate = reciprocal_estimate(denominator);
    V t, t_low;
    in_double(
        t, t_low,
        [](auto n, auto d, auto r, auto& high, auto& low) {
          constexpr uint64_t float_bits = ~((uint64_t{1} << 29) - 1);
          const auto e = 1.0 - d * r, q = n * ((r * e + r) * (e * e + 1.0));
          high = from_bits<std::decay_t<decltype(q)>>(bits(q) & float_bits);
          low = q - high;
        },
        numerator, denominator, estimate);

    const V z = square_beside_1(t), w = z * z;
    const V series = (0.0849974826f * w + 0.199868128f) * z + (-0.139947146f * w + -0.333331466f);
    const MaskOf<V> left = b < V{};
    const V arc_low = choose(0, 5.0121578e-09f, 1.56958208e-07f, -4.06351319e-07f, 3.13916416e-07f);
    const V low = (arc_low + t_low) + select<V>(left, all_lanes<V>(-pi_low), V{});
    const V arc = ((series * z * t + low) + t) +
                  choose(0, 0.463647604f, 0.785398006f, 1.10714912f, 1.57079601f);
    return with_sign_of(a, select<V>(left, pi_high - arc, arc));
  }
};

/// What lies outside the range of a level is computed in doubles, among which every float is an
/// ordinary number. Only pairs without a quotient are left over.
template <class V>
inline MaskOf<V> any_float_angle(V a, V b, V& r) {
  r = in_double([](auto x, auto y) { return LowAngle::angle(x, y); }, a, b);
  return unordered(r, r);
}

template <class Level>
struct FloatAngle {
  template <class V>
  static MaskOf<V> ordinary(V a, V b, V& r) {
    const MaskOf<V> beyond = outside_float_angle_range<Level>(a, b);
    if (!any_lane(beyond)) return r = Level::angle(a, b), beyond;
    const MaskOf<V> left = any_float_angle(a, b, r);
    if (!every_lane(beyond)) r = select(beyond, r, Level::angle(a, b));
    return left;
  }
  static void special(float a, float b, float& r) { r = static_cast<float>(angle_of(a, b)); }
};

}  // namespace ozr
