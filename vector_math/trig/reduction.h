// Large arguments, and the table step behind every accurate sine, cosine and tangent: where on the
// circle does x lie?
//
//   x = 2 pi (j/N + rest),   modulo whole turns
//
// x is m 2^k with a whole m of 53 bits. Of 2^k / 2 pi only the fraction counts; a table holds it
// for every k in four parts, so short that their products with the halves of m are exact.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>

#include "numeric/two_part.h"
#include "ozr_vector_math.h"
#include "vector_math/trig/trig_tables.h"

namespace ozr {

/// x = 2 pi j/N + rest, modulo whole turns, |rest| <= pi/N.
template <class V>
struct Steps {
  TwoPart<V> rest;
  BitsOf<V> j;  // its low bits
};

/// Turns as an angle.
template <class V>
inline TwoPart<V> in_radians(V turns, V more) {
  constexpr double two_pi = 6.283185307179586;
  constexpr double two_pi_high = 6.283185303211212, two_pi_low = 3.968374318722162e-09;
  const V high = turns + more, low = more + (turns - high);
  const auto [hh, hl] = halve(high);
  const V rest = (two_pi_high * hl + two_pi_low * hh) + (two_pi * low + two_pi_low * hl);
  return ordered_sum(two_pi_high * hh, rest);
}

/// The row of the table for a >= 0. From below 2^-20 it is the first; infinities and NaNs have one
/// of zeros.
inline uint64_t turn_row(double a) {
  const uint64_t exponent = bits(a) >> 52;
  return exponent < 1003 ? 0 : exponent - 1003;
}
inline BitsOf<Double2> turn_row(Double2 a) {
  const auto exponent = std::bit_cast<__m128i>(bits(a) >> 52);
  return std::bit_cast<BitsOf<Double2>>(_mm_subs_epu16(exponent, _mm_set1_epi64x(1003)));
}

/// The same in the table for floats, whose last row is that of infinities and NaNs.
inline uint64_t float_turn_row(double a) { return std::min<uint64_t>(turn_row(a), 148); }
inline BitsOf<Double2> float_turn_row(Double2 a) {
  const auto row = std::bit_cast<__m128i>(turn_row(a));
  return std::bit_cast<BitsOf<Double2>>(_mm_min_epi16(row, _mm_set1_epi64x(148)));
}

/// For finite a from 2^-20 on, of any size; N is a power of 2 up to 512. The absolute error is
/// below 2^-77, but for one rounding where the rest is not wanted in parts.
template <int N, bool in_parts = true, class V>
inline Steps<V> steps_of(V a) {
  const auto [c0, c1, c2, c3] = look_up<V>(turn_rows, turn_row(a));
  const V m = significand(a, 0x1p52);
  const V high = round_by_adding(m, 0x1.8p79).value, low = m - high;  // high c0 is whole
  // Exact, as are the turns.
  const V p = low * c0 + high * c1, q = low * c1 + high * c2;
  const Rounded<V> step = round_by_adding(p + q, 0x1.8p52 / N);
  const V turns = (p - step.value) + q;
  const V more = low * c2 + m * c3;
  if constexpr (!in_parts) return {{(turns + more) * 6.283185307179586, V{}}, step.integer};
  return {in_radians(turns, more), step.integer};
}

/// The value of a float, m 2^k: its m of 24 bits, and 2^k / 2 pi in two parts.
template <class V>
struct TurnFactors {
  V m;
  Pair<V> turns;
};
template <class V>
inline TurnFactors<V> turn_factors(V a) {
  return {significand(a, 0x1p23), look_up<V>(float_turn_rows, float_turn_row(a))};
}
/// For four floats, which share the work on their exponents.
inline std::array<TurnFactors<Double2>, 2> turn_factors(Float4 a) {
  const __m128i exponents = _mm_srli_epi32(__m128i(bits(a)), 23);
  const __m128i rows = _mm_subs_epu16(exponents, _mm_set1_epi32(107));
  const auto n = row_numbers(std::bit_cast<BitsOf<Float4>>(rows));
  const Float4 m = significand(a, 0x1p23f);
  return {{{widened_low(m), look_up<Double2>(float_turn_rows, std::array{n[0], n[1]})},
           {widened_high(m), look_up<Double2>(float_turn_rows, std::array{n[2], n[3]})}}};
}

/// The same for the values of floats, within 2^-59 of a turn. The circle may begin a quarter turn
/// before a = 0.
template <int N, bool from_quarter = false, class V>
inline Steps<V> steps_of_float(TurnFactors<V> a) {
  const V p = from_quarter ? a.m * a.turns.first + 0.25 : a.m * a.turns.first;  // exact
  const V q = a.m * a.turns.second;
  const Rounded<V> step = round_by_adding(p + q, 0x1.8p52 / N);
  return {{((p - step.value) + q) * 6.283185307179586, V{}}, step.integer};
}

/// Any finite double by all the bits of 1 / 2 pi that matter, for the few that lie next to a step:
/// the error is below 2^-125, and below 2^-60 of the rest for every double.
template <int N>
inline Steps<double> exact_steps_of(double x) {
  const double a = magnitude(x);
  const auto exponent = static_cast<int32_t>(bits(a) >> 52);
  const uint64_t significand = (bits(a) & 0x000FFFFFFFFFFFFF) | uint64_t{1} << 52;
  const int32_t first = exponent < 883 ? 0 : exponent - 883, shift = first % 64;
  const uint64_t* at = turn_bits + first / 64;
  // In two steps, since a shift by 64 places would be one by none.
  const auto window = [=](int word) {
    return at[word] << shift | at[word + 1] >> 1 >> (63 - shift);
  };
  // a / 2 pi modulo 1, as 128 bits behind the point.
  using Wide = unsigned __int128;
  Wide product = Wide{significand} * window(2) >> 64;
  product += Wide{significand} * window(1);
  const auto low = static_cast<uint64_t>(product);
  const auto high = static_cast<uint64_t>((product >> 64) + Wide{significand} * window(0));

  // 1 + the first 52 bits, the next 52, the last 24; and the nearest step.
  const auto with_sign = [=](double value) { return with_sign_of(x, value); };
  const double f1 = with_sign(from_bits<double>(high >> 12 | bits(1.0)));
  const double f2 = with_sign(whole_number<double>((high & 0xFFF) << 40 | low >> 24) * 0x1p-104);
  const double f3 = with_sign(whole_number<double>(low & 0xFFFFFF) * 0x1p-128);
  const Rounded<double> step = round_by_adding(f1, 0x1.8p52 / N);
  const TwoPart<double> turns = ordered_sum(f1 - step.value, f2);
  return {in_radians(turns.high, turns.low + f3), step.integer & (N - 1)};
}

// ---- The sine at a step and beyond ----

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

/// The sine of 2 pi j/512 + rest. The cosine is the sine 128 steps on.
template <class V>
inline TwoPart<V> sine_at_step(BitsOf<V> j, TwoPart<V> rest) {
  const V t = rest.high, z = t * t;
  const SineTerms<V> terms = {horner(z, 0.008333322932609515, -0.1666666666665455) * z * t,
                              horner(z, -0.0013888875887985619, 0.041666666666651524, -0.5) * z};
  return sine_beyond<V>(look_up<V>(sine_rows_512, row_field<9>(j)), rest, terms);
}

/// The same with the rest in one part, for the faster levels: within 2.4 units in the last place,
/// and 0.52 where the sine is not small.
template <class V>
inline V short_sine_at_step(BitsOf<V> j, V t) {
  const V z = t * t;
  const V sine = horner(z, 0.008333322932609515, -0.1666666666665455) * z * t + t;
  const V cosine_less_1 = horner(z, -0.0013888875887985619, 0.041666666666651524, -0.5) * z;
  const auto [slope_low, value, value_low, slope] = look_up<V>(sine_rows_512, row_field<9>(j));
  return value + (value * cosine_less_1 + ((slope + slope_low) * sine + value_low));
}

template <class Wide>
struct SineCosine {
  Wide sine, cosine;
};

/// sin x and cos x for |x| up to 90112, by steps of pi/64.
template <class V>
inline SineCosine<TwoPart<V>> sine_cosine_in_parts(V x) {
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
    return sine_beyond<V>(look_up<V>(sine_rows_128, row_field<7>(row)), rest, terms);
  };
  const TwoPart<V> sine = sine_from(k.integer);
  return {{flip_sign(sine.high, bits(x)), flip_sign(sine.low, bits(x))}, sine_from(k.integer + 32)};
}

}  // namespace ozr
