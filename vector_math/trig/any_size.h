// sin x, cos x and tan x of any finite double, whatever its size, to nearly their last places: what
// finishes the elements that the fast formulas leave over.
//
// x = A + t,  A = j pi/32,  |t| <= pi/64:
//
//   sin x = sin A cos t + cos A sin t,  cos x = sin(x + pi/2)
#pragma once

#include "vector_math/trig/reduction.h"

namespace ozr {

template <class V>
struct SineCosine {
  V sine, cosine;
};

template <class V>
inline SineCosine<V> sine_cosine(V x) {
  constexpr double part1 = 0.09817477042088285, part2 = 3.798187816439979e-12,
                   part3 = 1.2639164054974691e-22;  // of pi/32
  const MaskOf<V> large = magnitude(x) >= 0x1p17;
  Steps<V> quarters = {{x, V{}}, BitsOf<V>{}};
  if (lane_bits(large) != 0) quarters = steps_of<4>(x);
  const V high = select(large, quarters.rest.high, x);
  const V low = zero_where(negated(large), quarters.rest.low);
  const Rounded<V> k = nearest_integer(high * 10.185916357881302);
  const V u = high - k.value * part1, t = u - k.value * part2;
  const V t_low = (((u - t) - k.value * part2) - k.value * part3) + low;
  const BitsOf<V> j = k.integer + bits(zero_where(negated(large), from_bits<V>(quarters.j << 4)));

  const V z = t * t;  // Taylor's series serve up to pi/64
  const SineTerms<V> terms = {
      horner(z, one_over(362880.0), -one_over(5040.0), one_over(120.0), -one_over(6.0)) * z * t,
      horner(z, one_over(40320.0), -one_over(720.0), one_over(24.0), -0.5) * z};
  // The rows go by pi/64; a cosine is the sine a quarter turn on.
  const auto sine_from = [&](BitsOf<V> row) {
    return value_of(sine_beyond<V>(look_up<V>(sine_rows_128, (row & 63) << 1), {t, t_low}, terms));
  };
  // So small an x is its own sine, read and written as the registers treat subnormal numbers.
  const MaskOf<V> tiny = magnitude(x) < 0x1p-252;
  return {select<V>(tiny, x * 1.0, sine_from(j)),
          select<V>(tiny, all_lanes<V>(1), sine_from(j + 16))};
}

/// tan x as the power series around A. Near the poles the table holds the series of tan x + 1/w,
/// w = x - pi/2, and 1/w is taken off with its rounding errors.
template <class V>
inline V tangent(V x) {
  const MaskOf<V> large = magnitude(x) >= 12800.0;
  const Steps<V> quarters = steps_of<4>(x);
  const V v = select<V>(large, quarters.rest.high, x);
  const V v_low = zero_where<V>(negated(large), quarters.rest.low);

  // z counts from the nearest step, w from the nearest quarter turn, 16 steps each.
  constexpr double a1 = 0.09817477042452083, a2 = 1.6020900947399724e-13,
                   a3 = 6.601874416867142e-25;
  constexpr double b1 = 0.0981747704247482, b2 = -6.716466596861444e-14,
                   b3 = 3.9801982271943437e-26;
  const V y = v * 10.185916357881302;
  const Rounded<V> k = nearest_integer(y), m = round_by_adding(y, 0x1.8p56);
  const V u = v - k.value * a1, z = u - k.value * a2;
  const V z_low = (((u - z) - k.value * a2) - k.value * a3) + v_low;
  const V w0 = v - m.value * b1, w1 = w0 - m.value * b2;
  const V w_low = (((w0 - w1) - m.value * b2) - m.value * b3) + v_low;

  const BitsOf<V> turned = bits(zero_where<V>(negated(large), from_bits<V>(quarters.j << 4)));
  const BitsOf<V> j = (k.integer + turned) & 31;
  const Rows<V> rows = rows_at<V>(tangent_rows, j);
  const auto [constant, constant_low] = columns_from(rows, 0);
  const auto [slope_high, slope_low] = columns_from(rows, 2);
  const auto [c2, c3] = columns_from(rows, 4);  // the coefficients of z^2 and so on
  const auto [c4, c5] = columns_from(rows, 6);
  const auto [c6, c7] = columns_from(rows, 8);
  const auto [c8, c9] = columns_from(rows, 10);
  const auto [c10, c11] = columns_from(rows, 12);
  const auto [c12, c13] = columns_from(rows, 14);
  const auto [c14, c15] = columns_from(rows, 16);
  const V z2 = z * z, z4 = z2 * z2, z5 = z * z4, z8 = z4 * z4;
  const V low_half = ((c3 * z + c2) * z2 + c4 * z4) + ((c6 * z + c5) + c7 * z2) * z5;
  const V high_half =
      (((c9 * z + c8) + (c11 * z + c10) * z2) + c12 * z4) + ((c14 * z + c13) + c15 * z2) * z5;

  const V linear = z * slope_low + z * slope_high;
  const V rest = ((z * slope_low + (z * slope_high - linear)) + (slope_high + slope_low) * z_low) +
                 constant_low;
  const V tail = (low_half + z8 * high_half) + rest;
  const V sum = linear + constant;
  const V plain = sum + (tail + (linear - (sum - constant)));

  // 1/w in a part so short that its product with the short part of w is exact, and a correction.
  const V w = from_bits<V>(bits(m.value * 6.716466596857464e-14 + w0) & ~uint64_t{0x3FFFF});
  const V inverse = 1.0 / w, inverse_high = from_bits<V>(bits(inverse) & 0xFFFFFFF800000000);
  const V leading = inverse_high - constant, pole_sum = linear - leading;
  const V pole_tail = (tail + (linear - (leading + pole_sum))) -
                      inverse * ((1.0 - inverse_high * w) - inverse * ((w1 - w) + w_low));

  const V row = whole_number<V>(j);
  const V r = select<V>((row >= 9.0) & (row <= 23.0), pole_sum + pole_tail, plain);
  return select<V>(magnitude(x) < 0x1p-252, x * 1.0, r);
}

}  // namespace ozr
