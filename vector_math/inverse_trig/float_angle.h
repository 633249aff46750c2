// The levels of the angle of (b, a) for floats, shared by the arc tangent of two arguments and the
// arguments of complex numbers, for magnitudes from a level's `lowest` to 2^123.
#pragma once

#include "vector_math/inverse_trig/arc_tangent.h"
#include "vector_math/inverse_trig/inverse_trig_tables.h"

namespace ozr {

/// t^2 of floats, or what counts for nothing beside 1 all the same. The square itself may be
/// subnormal here, which stops the processor.
template <class V>
inline V square_beside_1(V t) {
  const V size = larger(all_lanes<V>(0x1p-20f), magnitude(t));
  return size * size;
}

/// The angle of (b, |a|) to 2^-48 for any floats, in doubles, among which none is subnormal. n and
/// d are the smaller and the larger magnitude:
///
///   arctan(n/d) = arctan c + arctan t,   t = (n - c d) / (d + c n)
///
/// The difference of their encodings tells n/d to a sixteenth, and with that c. `octant` is the
/// first row of the table for that part of the circle; where the angle falls as n/d grows, n and c
/// are negative.
inline Double2 arc_from_octant(Double2 n, Double2 d, BitsOf<Double2> octant) {
  using V = Double2;
  const __m128i quarters_of_binades = _mm_srli_epi64(__m128i(bits(d) - bits(magnitude(n))), 50);
  const __m128i row = _mm_min_epi16(quarters_of_binades, _mm_set1_epi64x(16));
  const auto [c, arc] = look_up<V>(near_arc_points, std::bit_cast<BitsOf<V>>(row) + octant);
  // Numbers next to an infinite one have c = 0, of which there is no multiple.
  const V t = (n - c * smaller(d, all_lanes<V>(std::numeric_limits<double>::max()))) / (d + c * n);
  const V s = t * t;
  const V series = horner(s, 0.11033447053647908, -0.14285506230866278, 0.1999999982147891,
                          -0.33333333333309387);
  return arc + (series * (s * t) + t);
}

struct FloatAngle {
  static constexpr float lowest = 0x1p-125f, end = 0x1p123f;

  /// The angle of any point but those of two zeros, of two infinite numbers and of NaNs.
  static Float4 near_angle(Float4 a, Float4 b) {
    using V = Float4;
    const V up = magnitude(a), out = magnitude(b), n = smaller(up, out), d = larger(out, up);
    const auto steep = std::bit_cast<BitsOf<V>>(out <= up), left = BitsOf<V>{} - (bits(b) >> 31);
    const V signed_n = with_sign_of(from_bits<V>(steep ^ left), n);
    const auto octant = __m128i((steep & 17) + (left & 34)), none = __m128i{};
    const auto low = BitsOf<Double2>(_mm_unpacklo_epi32(octant, none)),
               high = BitsOf<Double2>(_mm_unpackhi_epi32(octant, none));
    return with_sign_of(a,
                        narrowed(arc_from_octant(widened_low(signed_n), widened_low(d), low),
                                 arc_from_octant(widened_high(signed_n), widened_high(d), high)));
  }
  /// Divided as doubles: a subnormal quotient of floats would stop the processor.
  static Float4 quotient(Float4 a, Float4 b) {
    return in_double([](auto a, auto b) { return a / b; }, a, b);
  }
};

struct FastFloatAngle : FloatAngle {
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

struct LowFloatAngle : FloatAngle {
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

struct HighFloatAngle : FloatAngle {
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
    // As a product of doubles, since a subnormal one of floats would stop the processor.
    const V cube = in_double([](auto a, auto b) { return a * b; }, series * z, t);
    const V arc =
        ((cube + low) + t) + choose(0, 0.463647604f, 0.785398006f, 1.10714912f, 1.57079601f);
    return with_sign_of(a, select<V>(left, pi_high - arc, arc));
  }
};

}  // namespace ozr
