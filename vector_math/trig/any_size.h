// sin x, cos x and tan x of any double and float, whatever its size: what finishes the elements
// that the levels' own formulas leave over, in packs, by steps of a 512th turn. The faster levels
// of doubles add the sine at the step and the rest with fewer terms.
#pragma once

#include "vector_math/trig/reduction.h"

namespace ozr {

/// What periodic functions give for infinities and NaNs.
template <class Real>
inline int32_t finish_not_finite(Real x, Real& r) {
  if (is_nan(x)) return r = quieted(x), EFN_STATUS_OK;
  return r = default_nan<Real>, EFN_STATUS_ERRDOM;
}

/// |x| by steps of a 512th turn, for any finite double.
inline Steps<double> exactly_on_circle(double x) {
  const double a = magnitude(x);
  if (a < 0x1p-8) return {{a, 0}, 0};
  return exact_steps_of<512>(a);
}

// Even and odd powers apart: the sums wait for one another half as long.

/// sin t for |t| up to pi/2, nearly to the last place.
template <class V>
inline V sine_of_rest(V t) {
  const V z = t * t, zz = z * z;
  const V high = (-7.373344533110665e-13 * z + 1.6048095404959637e-10) * zz +
                 (-2.505188027386288e-08 * z + 2.7557316600552628e-06);
  const V low =
      (-0.00019841269825056256 * z + 0.008333333333285542) * zz + (-0.16666666666666186 * z + 1.0);
  return t * (high * (zz * zz) + low);
}

/// cos t for |t| up to pi/4.
template <class V>
inline V cosine_of_rest(V t) {
  const V z = t * t, zz = z * z;
  const V high = 2.087572321298175e-09 * zz + (-2.7557314351390663e-07 * z + 2.480158728947673e-05);
  const V low = (-0.001388888888887411 * z + 0.0416666666666666) * zz + (-0.5 * z + 1.0);
  return high * (zz * zz) + low;
}

/// sin t for |t| up to pi/2, for results that are floats: within 2^-35.
template <class V>
inline V float_sine_of_rest(V t) {
  const V z = t * t, zz = z * z;
  const V high = -2.3889217773452806e-08 * z + 2.752526981229885e-06;
  const V middle = -0.00019840861179319552 * z + 0.008333330974207583;
  const V low = -0.16666666616815567 * z + 0.9999999999829191;
  return t * ((high * zz + middle) * zz + low);
}

/// sin t and cos t for |t| up to pi/4 likewise: within 2^-33.
template <class V>
inline void float_sine_cosine_of_rest(V t, V& sine, V& cosine) {
  const V z = t * t, zz = z * z;
  const V s = 2.7173456841089953e-06 * zz + (-0.000198392022122311 * z + 0.00833332878245888);
  sine = t * (s * zz + (-0.16666666631591165 * z + 0.9999999999956731));
  const V c = 2.4379831251175367e-05 * zz + (-0.0013886617999647076 * z + 0.041666616692532826);
  cosine = c * zz + (-0.4999999961485761 * z + 0.9999999999524894);
}

/// Odd quarters exchange the two; the sine turns negative from half a turn on, the cosine a quarter
/// before.
template <class V>
inline void by_quarter(BitsOf<V> quarters, V st, V ct, V& sine, V& cosine) {
  constexpr int to_sign = sizeof(RealOf<V>) * 8 - 2;
  exchange_where_odd(quarters, st, ct);
  sine = flip_sign(st, quarters << to_sign);
  cosine = flip_sign(ct, (quarters + 1) << to_sign);
}

/// sin x and cos x of the value of a float.
template <class V>
inline void sine_cosine_of_float(V x, V& sine, V& cosine) {
  const V a = magnitude(x);
  const auto [rest, quarters] = steps_of_float<4>(turn_factors(a));
  const V t = select<V>(a < 0x1p-20, a, rest.high);
  by_quarter(quarters, sine_of_rest(t), cosine_of_rest(t), sine, cosine);
  sine = flip_sign(sine, bits(x));
}

// The functions of an x that lies at a step and a rest, and of the magnitudes of floats.

struct Sine {
  static constexpr bool is_odd = true;
  template <class V>
  static V at(V x, const Steps<V>& place) {
    return flip_sign(value_of(sine_at_step(place.j, place.rest)), bits(x));
  }
  template <class V>
  static V short_at(V x, const Steps<V>& place) {
    return flip_sign(short_sine_at_step(place.j, place.rest.high), bits(x));
  }
  template <class V>
  static V of_float(TurnFactors<V> a) {
    const auto [rest, halves] = steps_of_float<2>(a);
    return flip_sign(float_sine_of_rest(rest.high), halves << 63);
  }
};

struct Cosine {
  static constexpr bool is_odd = false;
  template <class V>
  static V at(V, const Steps<V>& place) {
    return value_of(sine_at_step(place.j + 128, place.rest));
  }
  template <class V>
  static V short_at(V, const Steps<V>& place) {
    return short_sine_at_step(place.j + 128, place.rest.high);
  }
  template <class V>
  static V of_float(TurnFactors<V> a) {
    const auto [rest, halves] = steps_of_float<2, true>(a);
    return flip_sign(float_sine_of_rest(rest.high), halves << 63);
  }
};

struct Tangent {
  static constexpr bool is_odd = true;
  template <class V>
  static V at(V x, const Steps<V>& place) {
    const auto sine = sine_at_step(place.j, place.rest),
               cosine = sine_at_step(place.j + 128, place.rest);
    const auto quotient = ordered_sum(sine.high, sine.low) / ordered_sum(cosine.high, cosine.low);
    return flip_sign(value_of(quotient), bits(x));
  }
  template <class V>
  static V short_at(V x, const Steps<V>& place) {
    return Sine::short_at(x, place) / Cosine::short_at(x, place);
  }
  template <class V>
  static V of_float(TurnFactors<V> a) {
    const auto [rest, quarters] = steps_of_float<4>(a);
    const V t = rest.high, z = t * t;
    V p = (-0.095801772300000004 * t) * z + t;
    V q = horner(z, 0.0097168583499999996, -0.429135777, 1.0);
    exchange_where_odd(quarters, p, q);
    return flip_sign(p / q, quarters << 63);
  }
};

/// What is left to single numbers: small arguments and what is not finite, and of doubles one in
/// 1500, next to a step.
template <class V>
inline MaskOf<V> unsure(const Steps<V>& place) {
  return negated(magnitude_from(place.rest.high, 0x1p-18));
}
template <class V>
inline MaskOf<V> unsure_float(V x) {
  return outside(magnitude(x), 0x1p-20f, std::numeric_limits<float>::max());
}

/// What the levels of a function share. The faster ones of doubles take short ways.
template <class Function, class Real, bool accurate = true>
struct AnySize {
  template <class V>
  static MaskOf<V> beyond(V x, V& r) {
    if constexpr (!accurate) {
      const auto place = steps_of<512, false>(magnitude(x));
      return r = Function::short_at(x, place), unsure(place);
    } else if constexpr (std::is_same_v<Real, double>) {
      const auto place = steps_of<512>(magnitude(x));
      return r = Function::at(x, place), unsure(place);
    } else {
      const auto [low, high] = turn_factors(magnitude(x));
      r = narrowed(Function::of_float(low), Function::of_float(high));
      if (Function::is_odd) r = flip_sign(r, bits(x));
      return unsure_float(x);
    }
  }
  static int32_t special(Real x, Real& r) {
    if (!is_finite(x)) return finish_not_finite(x, r);
    r = static_cast<Real>(Function::at(double{x}, exactly_on_circle(x)));
    return EFN_STATUS_OK;
  }
};

}  // namespace ozr
