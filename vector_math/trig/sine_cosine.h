// The levels of sin x together with cos x, for doubles and floats: the same kernels write them to
// two arrays or as the complex numbers e^ix.
//
//   x = K s + t,   s = pi/32, pi/2 or pi/64 for the fastest level, low and high accuracy
//
// The fastest and the high-accuracy level take sin K s and cos K s from a table and short series in
// t; low accuracy has longer ones and exchanges sine and cosine by the quarter turn. What is too
// large for these reductions, and whole blocks around it, goes the way of any_size.h.
#pragma once

#include "vector_math/control/environment.h"
#include "vector_math/trig/any_size.h"
#include "vector_math/trig/half_turns.h"
#include "vector_math/trig/reduction.h"

namespace ozr {

/// What the levels of a precision share. The faster ones of doubles take short ways.
template <class Real, bool accurate = true>
struct SineCosineLevel {
  template <class V>
  static MaskOf<V> beyond(V x, V& sine, V& cosine) {
    if constexpr (!accurate) {
      const auto place = steps_of<512, false>(magnitude(x));
      sine = Sine::short_at(x, place), cosine = Cosine::short_at(x, place);
      return unsure(place);
    } else if constexpr (std::is_same_v<Real, double>) {
      const auto place = steps_of<512>(magnitude(x));
      sine = Sine::at(x, place), cosine = Cosine::at(x, place);
      return unsure(place);
    } else {
      const auto halves = turn_factors(magnitude(x));
      const auto low = steps_of_float<4>(halves[0]), high = steps_of_float<4>(halves[1]);
      Double2 low_st, low_ct, high_st, high_ct;
      float_sine_cosine_of_rest(low.rest.high, low_st, low_ct);
      float_sine_cosine_of_rest(high.rest.high, high_st, high_ct);
      const V st = narrowed(low_st, high_st), ct = narrowed(low_ct, high_ct);
      const V quarters = _mm_shuffle_ps(__m128(low.j), __m128(high.j), 0x88);  // the lower halves
      by_quarter(bits(quarters), st, ct, sine, cosine);
      return sine = flip_sign(sine, bits(x)), unsure_float(x);
    }
  }
  static int32_t special(Real x, Real& sine, Real& cosine) {
    if (!is_finite(x)) {
      const int32_t status = finish_not_finite(x, sine);
      return cosine = sine, status;
    }
    const auto place = exactly_on_circle(x);
    sine = static_cast<Real>(Sine::at(double{x}, place));
    cosine = static_cast<Real>(Cosine::at(double{x}, place));
    return EFN_STATUS_OK;
  }
};

struct SineCosineFast : SineCosineLevel<double, false> {
  static constexpr const char* name = "dSinCos_LA";
  static constexpr Environment environment = {.sse = SseRegister::plain};

  template <class V>
  static MaskOf<V> left_over(V x) {
    return magnitude_from(x, 128000.0);
  }
  template <class V>
  static void ordinary(V x, V& sine, V& cosine) {
    const V v = magnitude(x);
    const Rounded<V> k = nearest_integer(v * 10.185916357881302);
    const V t = ((v - k.value * 0.09817477042088285) - k.value * 3.798187816439979e-12) -
                k.value * 1.2639164054974691e-22;
    const V z = t * t;
    const V st = ((z * one_over(120.0) - one_over(6.0)) * z + 1.0) * t;
    const V ct = (z * one_over(24.0) + -0.5) * z + 1.0;
    const auto [sa, ca] = look_up<V>(sine_cosine_64, row_field<6>(k.integer));
    sine = flip_sign(sa * ct + ca * st, bits(x));
    cosine = ca * ct - sa * st;
  }
};

struct SineCosineLow : SineCosineLevel<double, false> {
  static constexpr const char* name = "dSinCos_LA";
  static constexpr int block = 4;

  template <class V>
  static MaskOf<V> left_over(V x) {
    return magnitude_above(x, 128000.0);
  }
  template <class V>
  static void ordinary(V x, V& sine, V& cosine) {
    const V v = magnitude(x);
    const Rounded<V> q = nearest_integer(v * 0.6366197723675814);
    const V t = less_multiples(v, q.value, pi_2_parts);
    const V z = t * t;
    const V st = t * (1.0 + z * horner(z, 1.58969099521155e-10, -2.5050760253406863e-08,
                                       2.7557313707070068e-06, -0.0001984126982985795,
                                       0.00833333333332249, -0.16666666666666632));
    const V ct =
        1.0 + z * horner(z, -1.1359647557788195e-11, 2.087572321298175e-09, -2.7557314351390663e-07,
                         2.480158728947673e-05, -0.001388888888887411, 0.0416666666666666, -0.5);
    by_quarter(q.integer, st, ct, sine, cosine);
    sine = flip_sign(sine, bits(x));
  }
};

struct SineCosineHigh : SineCosineLevel<double> {
  static constexpr const char* name = "dSinCos_HA";
  static constexpr int block = 4;

  template <class V>
  static MaskOf<V> left_over(V x) {
    return magnitude_from(x, 90112.0);
  }
  template <class V>
  static void ordinary(V x, V& sine, V& cosine) {
    const auto both = sine_cosine_in_parts(x);
    sine = value_of(both.sine), cosine = value_of(both.cosine);
  }
};

// ---- Floats ----

template <class V>
inline Rounded<V> float_quarters(V x) {
  return nearest_integer(x * 0.636619747f);
}

struct FloatSineCosineFast : SineCosineLevel<float> {
  static constexpr const char* name = "sSinCos_LA";

  template <class V>
  static MaskOf<V> left_over(V x) {
    return magnitude_from(x, 0x1p17f);  // up to there n times the first part is exact
  }
  template <class V>
  static void ordinary(V x, V& sine, V& cosine) {
    const Rounded<V> n = float_quarters(x);
    const V t = ((x - n.value * 1.5703125f) - n.value * 4.83751297e-4f) - n.value * 7.54979013e-8f;
    const V z = t * t;
    const V st = horner(z, 8.16328172e-3f, -0.166633904f, 1.0f) * t;
    const V ct = horner(z, 0.040458452f, -0.499760568f, 1.0f);
    by_quarter(n.integer, st, ct, sine, cosine);
  }
};

struct FloatSineCosineLow : SineCosineLevel<float> {
  static constexpr const char* name = "sSinCos_LA";
  static constexpr int block = 8;

  template <class V>
  static MaskOf<V> left_over(V x) {
    return magnitude_above(x, 10000.0f);
  }
  template <class V>
  static void ordinary(V x, V& sine, V& cosine) {
    const Rounded<V> n = float_quarters(x);
    const V t = less_multiples(x, n.value, float_pi_2_parts);
    const V z = t * t;
    const V st = horner(z, -1.95152825e-4f, 8.3321603e-3f, -0.166666552f, 1.0f) * t;
    const V ct = horner(z, 2.44331568e-5f, -1.38873165e-3f, 0.0416666456f, -0.5f, 1.0f);
    by_quarter(n.integer, st, ct, sine, cosine);
  }
};

struct FloatSineCosineHigh : FloatSineCosineLow {
  static constexpr const char* name = "sSinCos_HA";

  template <class V>
  static void ordinary(V x, V& sine, V& cosine) {
    const Rounded<V> n = float_quarters(x);
    V st, ct;
    in_double(
        st, ct,
        [](auto k, auto y, auto& sine, auto& cosine) {
          const auto t = (k * -1.5707963267923333 + y) - k * 2.5633441515945189e-12, z = t * t;
          sine =
              horner(z, -1.9515283190447318e-4, 8.3321607615217657e-3, -0.16666654612881793, 1.0) *
              t;
          cosine = horner(z, 2.4433157058349041e-5, -1.3887316254360454e-3, 0.041666645682975567,
                          -0.5, 1.0);
        },
        n.value, x);
    by_quarter(n.integer, st, ct, sine, cosine);
  }
};

}  // namespace ozr
