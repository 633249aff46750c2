// The reduction of large arguments and the table step behind it, for all trigonometric functions.
#pragma once

#include <cstdint>

#include "numeric/two_part.h"
#include "ozr_vector_math.h"
#include "vector_math/trig/trig_tables.h"

namespace ozr {

/// x = 2 pi j/N + rest, modulo whole turns, |rest| <= pi/N.
template <class V>
struct Steps {
  TwoPart<V> rest;
  BitsOf<V> j;  // 0 to N - 1
};

/// a / 2 pi modulo 1 for finite a > 0, as 128 bits behind the point: the significand times a window
/// of 1 / 2 pi.
struct TurnFraction {
  uint64_t high, low;
};
template <bool for_float>
inline TurnFraction turn_fraction(double a) {
  const auto exponent = static_cast<int32_t>(bits(a) >> 52);
  const uint64_t significand = (bits(a) & 0x000FFFFFFFFFFFFF) | uint64_t{1} << 52;
  const int32_t first = exponent < 883 ? 0 : exponent - 883, shift = first % 64;
  const uint64_t* at = turn_bits + first / 64;
  // In two steps, since a shift by 64 places would be one by none.
  const auto window = [=](int word) {
    return at[word] << shift | at[word + 1] >> 1 >> (63 - shift);
  };
  using Wide = unsigned __int128;
  if constexpr (for_float) {
    const Wide product = (Wide{significand} * window(1) >> 64) + Wide{significand} * window(0);
    return {static_cast<uint64_t>(product), 0};
  }
  Wide product = Wide{significand} * window(2) >> 64;
  product += Wide{significand} * window(1);
  const auto low = static_cast<uint64_t>(product);
  product = (product >> 64) + Wide{significand} * window(0);
  return {static_cast<uint64_t>(product), low};
}

/// For finite |x| above 2^-20, of any size; N is a power of 2 up to 512. The absolute error is
/// below 2^-125, and the relative one below 2^-60 for every double. For the values of floats 64
/// bits are enough.
template <int N, bool for_float = false, class V>
inline Steps<V> steps_of(V x) {
  const V a = magnitude(x);
  BitsOf<V> high, low;
  if constexpr (lanes_of<V> == 1) {
    const TurnFraction f = turn_fraction<for_float>(a);
    high = f.high, low = f.low;
  } else {
    const TurnFraction f = turn_fraction<for_float>(a[0]), g = turn_fraction<for_float>(a[1]);
    high = BitsOf<V>{f.high, g.high}, low = BitsOf<V>{f.low, g.low};
  }
  // 1 + the first 52 bits, the next 52, the last 24; and the nearest step.
  const auto with_sign = [=](V value) { return flip_sign(value, bits(x)); };
  const V f1 = with_sign(from_bits<V>(high >> 12 | bits(1.0)));
  const V f2 = with_sign(whole_number<V>((high & 0xFFF) << 40 | low >> 24) * 0x1p-104);
  const Rounded<V> step = round_by_adding(f1, 0x1.8p52 / N);
  const V d = f1 - step.value;
  if constexpr (for_float) return {{(d + f2) * 6.283185307179586, V{}}, step.integer & (N - 1)};
  const V f3 = with_sign(whole_number<V>(low & 0xFFFFFF) * 0x1p-128);
  const V s_high = d + f2, s_low = (f2 + (d - s_high)) + f3;

  constexpr double two_pi = 6.283185307179586;
  constexpr double two_pi_high = 6.283185303211212, two_pi_low = 3.968374318722162e-09;
  const auto [s_hh, s_hl] = halve(s_high);
  const V rest = (two_pi_high * s_hl + two_pi_low * s_hh) + (two_pi * s_low + two_pi_low * s_hl);
  return {ordered_sum(two_pi_high * s_hh, rest), step.integer & (N - 1)};
}

/// sin t - t and cos t - 1.
template <class V>
struct SineTerms {
  V sine, cosine;
};

/// sin(A + rest) for the angle A of a row of the sine tables and a small rest:
///
///   sin A cos t + cos A sin t,   t = rest.high, and rest.low to the first order
///
/// The leading terms are added with the errors of their sums.
template <class V>
inline TwoPart<V> sine_beyond(Quad<V> row, TwoPart<V> rest, SineTerms<V> terms) {
  const auto [slope_low, sine_high, sine_low, slope_high] = row;
  const V t = rest.high, slope = slope_low + slope_high;
  const V leading = t * slope_high, trailing = slope_low * t;
  const V q = sine_high + leading, sum = trailing + q;
  const V errors = ((q - sum) + trailing) + ((sine_high - q) + leading);
  const V correction = rest.low * (slope - t * sine_high) + sine_low;
  return {sum, (terms.cosine * sine_high + (terms.sine * slope + errors)) + correction};
}

/// The sine of 2 pi j/512 + t for results that are rounded to floats: the error is near 2^-48.
template <class V>
inline V short_sine_beyond(BitsOf<V> j, V t) {
  const V z = t * t;
  const V sine = (one_over(120.0) * z - one_over(6.0)) * z * t + t;
  const V cosine_less_1 = (one_over(24.0) * z - 0.5) * z;
  const auto [slope_low, value, value_low, slope] = look_up<V>(sine_rows_512, j & 511);
  return value + (value * cosine_less_1 + (slope + slope_low) * sine);
}

template <class V>
struct SineCosineParts {
  TwoPart<V> sine, cosine;
};

/// sin x and cos x for |x| up to 90112, by steps of pi/64.
template <class V>
inline SineCosineParts<V> sine_cosine_in_parts(V x) {
  constexpr double part1 = 0.049087385210441425, part2 = 1.8990939082199894e-12,
                   part3 = 6.319582027487346e-23;  // of pi/64
  const V v = magnitude(x);
  const Rounded<V> k = nearest_integer(v * 20.371832715762604);
  const V u = v - k.value * part1;  // exact
  const V t = u - k.value * part2;
  const TwoPart<V> rest = {t, ((u - t) - k.value * part2) - k.value * part3};
  const V z = t * t;
  const SineTerms<V> terms = {horner(z, -one_over(5040.0), one_over(120.0), -one_over(6.0)) * z * t,
                              horner(z, -one_over(720.0), one_over(24.0), -0.5) * z};
  const auto sine_from = [&](BitsOf<V> row) {
    return sine_beyond<V>(look_up<V>(sine_rows_128, row & 127), rest, terms);
  };
  const TwoPart<V> sine = sine_from(k.integer);
  return {{flip_sign(sine.high, bits(x)), flip_sign(sine.low, bits(x))}, sine_from(k.integer + 32)};
}

/// What periodic functions give for infinities and NaNs.
template <class Real>
inline int32_t finish_not_finite(Real x, Real& r) {
  if (is_nan(x)) return r = quieted(x), EFN_STATUS_OK;
  return r = default_nan<Real>, EFN_STATUS_ERRDOM;
}

}  // namespace ozr
