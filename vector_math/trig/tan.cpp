// tan x for doubles and floats.
//
//   |x| = q pi/2 + t,  |t| <= pi/4:   tan x = P(t)/Q(t) for even q, -Q(t)/P(t) for odd q
//
// High accuracy carries t in two parts and forms the leading terms and the quotient with a 64-bit
// significand. Doubles from 128000 on, and floats from 10000 or 2^17, go the way of any_size.h: but
// for floats at the fastest level, with their neighbours.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dTan: low 4.2 at -0x1.4b62001c179c5p+15, high 0.98 at -0x1.4d0222e17c096p+5, fastest
//     2^-35.4 at -0x1.b740bbed8ca28p+4
//   sTan: low 3.9 at 0x1.1a4f48p+13, high 0.94 at 0x1.5ceb7ep+6, fastest 2^-4.4 at
//     0x1.bf3dc6p+16
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/trig/any_size.h"
#include "vector_math/trig/half_turns.h"
#include "vector_math/trig/reduction.h"

namespace ozr {
namespace {

constexpr double p3 = -0.12828347040957438, p5 = 0.002805918241169989, p7 = -7.483634966612065e-06;
constexpr double q2 = -0.46161680374290487, q4 = 0.02334485282206873, q6 = -0.00020844804422038708;

template <class V>
V quotient(V p, V q, BitsOf<V> quarters, V x) {
  exchange_where_odd(quarters, p, q);
  return flip_sign(p / q, (quarters << (sizeof(RealOf<V>) * 8 - 1)) ^ bits(x));
}

/// The level of so many parts of pi/2, and its P and Q.
template <class Level>
struct Rational : AnySize<Tangent, double, false> {
  static constexpr const char* name = "dTan_LA";
  static constexpr int block = 2;

  template <class V>
  static MaskOf<V> left_over(V x) {
    return magnitude_above(x, 128000.0);
  }
  template <class V>
  static void ordinary(V x, V& r) {
    const V v = magnitude(x);
    const Rounded<V> n = nearest_integer(v * 0.6366197723675814);
    const V t = less_multiples(v, n.value, Level::parts);
    const V z = t * t;
    r = quotient(t * Level::numerator(z), Level::denominator(z), n.integer, x);
  }
};

struct Fast {
  static constexpr double parts[] = {1.570796251296997, 7.549789415861596e-08,
                                     5.390302858158119e-15};
  template <class V>
  static V numerator(V z) {
    return horner(z, 0.0012427749419586368, -0.12872306814578047, 1.155903417888681);
  }
  template <class V>
  static V denominator(V z) {
    return horner(z, 0.018463698006558116, -0.5140242055125616, 1.1559034178631502);
  }
};

struct Low {
  static constexpr auto& parts = pi_2_parts;
  template <class V>
  static V numerator(V z) {
    return horner(z, p7, p5, p3, 1.0);
  }
  template <class V>
  static V denominator(V z) {
    return horner(z, q6, q4, q2, 1.0);
  }
};

struct High : AnySize<Tangent, double> {
  static constexpr const char* name = "dTan_HA";
  static constexpr int block = 2;
  static constexpr Environment environment = {.x87 = 0x300};

  template <class V>
  static MaskOf<V> left_over(V x) {
    return magnitude_from(x, 128000.0);
  }
  template <class V>
  static void ordinary(V x, V& r) {
    constexpr double part1 = 1.5707963267341256, part2 = 6.077100506303966e-11,
                     part3 = 2.0222662487959506e-21;  // of pi/2
    const V v = magnitude(x);
    const Rounded<V> n = nearest_integer(v * 0.6366197723675814);
    const V a = v - n.value * part1;  // exact
    const V b = a - n.value * part2;
    const V c = n.value * part3 - ((a - b) - n.value * part2);
    const V high = b - c, low = (b - high) - c;
    const V z = (high + low) * (high + low);
    const V p_tail = (p7 * z + p5) * z, q_tail = (q6 * z + q4) * z;
    for (int lane = 0; lane < lanes_of<V>; ++lane) {
      const long double t = (long double){lane_of(high, lane)} + lane_of(low, lane), u = t * t;
      const long double p = t * (1 + u * (p3 + (long double){lane_of(p_tail, lane)}));
      const long double q = 1 + u * (q2 + (long double){lane_of(q_tail, lane)});
      const bool odd = (lane_of(n.integer, lane) & 1) != 0;
      set_lane(r, lane, static_cast<double>(odd ? q / p : p / q));
    }
    r = flip_sign(r, (n.integer << 63) ^ bits(x));
  }
};

// ---- Floats ----

struct FloatFast : AnySize<Tangent, float> {
  static constexpr const char* name = "sTan_LA";

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    constexpr float end = 0x1p17f;  // up to there n times the first part is exact
    const V v = at_most(end, magnitude(x));
    const Rounded<V> n = nearest_integer(v * 0.636619747f);
    const V t = ((v - n.value * 1.5703125f) - n.value * 4.83751297e-4f) - n.value * 7.54979013e-8f;
    const V z = t * t;
    const V p = (-0.0958017707f * z + 1.0f) * t;
    r = quotient(p, horner(z, 0.00971685816f, -0.42913577f, 1.0f), n.integer, x);
    return magnitude_from(x, end);
  }
};

struct FloatLow : AnySize<Tangent, float> {
  static constexpr const char* name = "sTan_LA";
  static constexpr int block = 4;

  template <class V>
  static MaskOf<V> left_over(V x) {
    return magnitude_above(x, 10000.0f);
  }
  template <class V>
  static void ordinary(V x, V& r) {
    const V v = magnitude(x);
    const Rounded<V> n = nearest_integer(v * 0.636619747f);
    const V t = less_multiples(v, n.value, float_pi_2_parts);
    const V z = t * t;
    const V p = (-0.0958017707f * z) * t + t;
    r = quotient(p, horner(z, 0.00971685816f, -0.42913577f, 1.0f), n.integer, x);
  }
};

struct FloatHigh : FloatLow {
  static constexpr const char* name = "sTan_HA";

  template <class V>
  static void ordinary(V x, V& r) {
    const V v = magnitude(x);
    const Rounded<V> n = nearest_integer(v * 0.636619747f);
    r = in_double(
        [](auto k, auto y, auto odd) {
          const auto t = (y - k * 1.5707963267923333) - k * 2.5633441515945189e-12;
          const auto z = t * t;
          const auto p = (-0.095801772300000004 * t) * z + t;
          const auto q = horner(z, 0.0097168583499999996, -0.429135777, 1.0);
          return select(odd == 1.0, q, p) / select(odd == 1.0, p, q);
        },
        n.value, v, whole_number<V>(n.integer & 1));
    r = flip_sign(r, (n.integer << 31) ^ bits(x));
  }
};

}  // namespace

OZR_VECTOR_FUNCTION(d, Tan, kernel<Rational<Low>>, kernel<High>, kernel<Rational<Fast>>, 30.55f,
                    44.43f, 23.0f)

OZR_VECTOR_FUNCTION(s, Tan, kernel<FloatLow>, kernel<FloatHigh>, kernel<FloatFast>, 10.39f, 19.68f,
                    9.65f)

}  // namespace ozr
