// arctan x for doubles and floats.
//
//   |x| > 1: arctan x = pi/2 + arctan(-1/x)
//
// and a polynomial in what lies between -1 and 1. High accuracy reduces further, by
//
//   arctan x = arctan c + arctan t,   t = (x - c) / (1 + c x)
//
// with a few points c. Every element is finished by its formula, infinite floats at low accuracy
// excepted; nothing is reported.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dAtan: low 3.6 at 0x1.00d541d2cc894p+0, high 0.76 at 0x1.6cd1b9754166cp+1, fastest
//     2^-28.6 at 0x1.39a4bcfb88bp-3
//   sAtan: low 3.6 at -0x1.2d4f6p+0, high 0.94 at 0x1.8a89bep+0, fastest 2^-12.3 at
//     0x1.31efep+0
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/inverse_trig/float_angle.h"

namespace ozr {
namespace {

constexpr double pi_2 = 1.5707963267948966;
constexpr float pi_2_f = 1.57079637f;

struct Fast {
  template <class V>
  static void ordinary(V x, V& r) {
    const V ax = magnitude(x);
    const MaskOf<V> steep = ax > 1.0;
    const V d = at_least(1, at_most(0x1p60, ax));  // beyond, the angle stays
    const V y = reciprocal_estimate(d), e = 1.0 - d * y;
    const V arc = short_arc(select<V>(steep, -((e * e + e) * y + y), ax));
    r = with_sign_of(x, arc + select<V>(steep, all_lanes<V>(pi_2), V{}));
  }
};

struct Low {
  template <class V>
  static void ordinary(V x, V& r) {
    const V ax = magnitude(x);
    const MaskOf<V> steep = ax > 1.0;
    const V arc = long_arc(select<V>(steep, -(1.0 / at_least(1, ax)), ax));
    r = with_sign_of(x, arc + select<V>(steep, all_lanes<V>(pi_2), V{}));
  }
};

struct High {
  template <class V>
  static void ordinary(V x, V& r) {
    const V ax = magnitude(x);
    const auto limit = [](double x) { return all_lanes<V>(x); };
    const BitsOf<V> row =
        4 - count_tops_below<V>(ax, limit(0.4375), limit(0.6875), limit(1.1875), limit(2.4375));
    const auto [c, arc_high, arc_low, mask] = look_up<V>(arc_points, row);
    const auto kept = [=](V v) { return from_bits<V>(bits(v) & bits(mask)); };
    const V t = (kept(ax) - c) / (c * ax + kept(all_lanes<V>(1)));
    const V z = t * t, w = z * z;
    const V odd = horner(w, -0.016235650234303227, -0.049746277587675004, -0.066609874419184312,
                         -0.090908866041291114, -0.1428571427204347, -0.3333333333333291);
    const V even = w * horner(w, 0.03648039840195557, 0.058330121300346816, 0.076918677801244784,
                              0.11111110384890255, 0.19999999999871371);
    r = with_sign_of(x, ((t * (odd * z + even) + arc_low) + t) + arc_high);
  }
};

// ---- Floats ----

/// For magnitudes of at least 1, and only these, the inverse takes the place of the argument.
template <class V>
MaskOf<V> from_one(V ax) {
  return all_lanes<V>(1) <= ax;
}

struct FloatFast {
  template <class V>
  static void ordinary(V x, V& r) {
    const V ax = magnitude(x);
    const MaskOf<V> steep = from_one(ax);
    const V t = select<V>(steep, -reciprocal_estimate(ax), ax);
    const V z = square_beside_1(t), w = z * z;
    const V arc = (horner(w, 0.0232986584f, 0.184680238f, 0.999967813f) +
                   (-0.0909320414f * w + -0.331611365f) * z) *
                  t;
    r = with_sign_of(x, arc + select<V>(steep, all_lanes<V>(pi_2_f), V{}));
  }
};

struct FloatLow {
  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    const V ax = magnitude(x);
    const MaskOf<V> steep = from_one(ax);
    const V y = reciprocal_estimate(at_least(1, ax));
    const V t = select<V>(steep, (y * ax - 2.0f) * y, ax);
    const V z = square_beside_1(t), w = z * z;
    const V even = horner(w, 0.00284988969f, 0.0426915213f, 0.106409341f, 0.199926198f, 1.0f);
    const V odd = horner(w, -0.0160686299f, -0.0750429481f, -0.142036438f, -0.333330721f) * z;
    r = with_sign_of(x, (even + odd) * t + select<V>(steep, all_lanes<V>(pi_2_f), V{}));
    return ax == infinity<float>;
  }
  static void special(float x, float& r) { r = with_sign_of(x, pi_2_f); }
};

struct FloatHigh {
  template <class V>
  static void ordinary(V x, V& r) {
    const V ax = magnitude(x), one = all_lanes<V>(1);
    const MaskOf<V> second = magnitude_above(x, 0.4375f), third = magnitude_above(x, 0.72f),
                    last = magnitude_above(x, 2.29f);
    // The values of the four intervals, lowest first.
    const auto choose = [&](float a, float b, float c, float d) {
      const V low = select<V>(second, all_lanes<V>(b), all_lanes<V>(a));
      return select<V>(last, all_lanes<V>(d), select<V>(third, all_lanes<V>(c), low));
    };
    const V c = choose(0, 0.53125f, 1, 1);
    const V t = (zero_where(last, ax) - c) / (c * ax + zero_where(last, one));
    const V z = square_beside_1(t);
    const V q =
        horner(z, -0.0581799187f, 0.104903415f, -0.142295152f, 0.199977338f, -0.333333045f) * z;
    const V arc_low = choose(0, 0.00395895122f, 0.0353981629f, 0.00829632673f);
    r = with_sign_of(x, ((q * t + arc_low) + t) + choose(0, 0.484375f, 0.75f, 1.5625f));
  }
};

}  // namespace

OZR_VECTOR_FUNCTION(d, Atan, kernel<Low>, kernel<High>, kernel<Fast>, 35.15f, 40.9f, 23.04f)
OZR_VECTOR_FUNCTION(s, Atan, kernel<FloatLow>, kernel<FloatHigh>, kernel<FloatFast>, 8.01f, 15.79f,
                    5.15f)

}  // namespace ozr
