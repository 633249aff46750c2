// x = A + t,  A = j pi/32,  |t| <= pi/64:
//
//   sin x = sin A cos t + cos A sin t,  cos x = sin(x + pi/2)
//   tan x = the power series around A
//
// Near the poles of the tangent the table holds the series of tan x + 1/w, w = x - pi/2, and 1/w is
// taken off with its rounding errors.
#include "vector_math/trig/single.h"

#include "vector_math/trig/reduction.h"

namespace ozr {

SineCosine sine_cosine(double x) {
  constexpr double part1 = 0.09817477042088285, part2 = 3.798187816439979e-12,
                   part3 = 1.2639164054974691e-22;  // of pi/32
  // So small an x is its own sine, read and written as the registers treat subnormal numbers.
  if (magnitude(x) < 0x1p-252) return {x * 1.0, 1};
  QuarterTurns turns = {{x, 0}, 0};
  if (magnitude(x) >= 0x1p17) turns = quarter_turns(x);
  const Rounded<double> k = nearest_integer(turns.rest.high * 10.185916357881302);
  const double u = turns.rest.high - k.value * part1, t = u - k.value * part2;
  const double t_low = (((u - t) - k.value * part2) - k.value * part3) + turns.rest.low;

  const double z = t * t;  // Taylor's series serve up to pi/64
  const SineTerms<double> terms = {
      horner(z, one_over(362880.0), -one_over(5040.0), one_over(120.0), -one_over(6.0)) * z * t,
      horner(z, one_over(40320.0), -one_over(720.0), one_over(24.0), -0.5) * z};
  const uint32_t j = static_cast<uint32_t>(k.integer) + 16 * static_cast<uint32_t>(turns.quarters);
  // The rows go by pi/64; a cosine is the sine a quarter turn on.
  const auto sine_from = [&](uint32_t row) {
    return value_of(
        sine_beyond<double>(look_up<double>(sine_rows_128, row % 64 * 2), {t, t_low}, terms));
  };
  return {sine_from(j), sine_from(j + 16)};
}

double tangent(double x) {
  if (magnitude(x) < 0x1p-252) return x * 1.0;
  QuarterTurns turns = {{x, 0}, 0};
  if (magnitude(x) >= 12800) turns = quarter_turns(x);
  const auto [v, v_low] = turns.rest;

  // z counts from the nearest step, w from the nearest quarter turn, 16 steps each.
  constexpr double a1 = 0.09817477042452083, a2 = 1.6020900947399724e-13,
                   a3 = 6.601874416867142e-25;
  constexpr double b1 = 0.0981747704247482, b2 = -6.716466596861444e-14,
                   b3 = 3.9801982271943437e-26;
  const double y = v * 10.185916357881302;
  const Rounded<double> k = nearest_integer(y), m = round_by_adding(y, 0x1.8p56);
  const double u = v - k.value * a1, z = u - k.value * a2;
  const double z_low = (((u - z) - k.value * a2) - k.value * a3) + v_low;
  const double w0 = v - m.value * b1, w1 = w0 - m.value * b2;
  const double w_low = (((w0 - w1) - m.value * b2) - m.value * b3) + v_low;

  const uint32_t j = (static_cast<uint32_t>(k.integer) + 16 * turns.quarters) % 32;
  const double* row = tangent_rows[j];
  const double constant = row[0], constant_low = row[1], slope_high = row[2], slope_low = row[3];
  const double* c = row + 2;  // c[n] is the coefficient of z^n from n = 2 on
  const double z2 = z * z, z4 = z2 * z2, z5 = z * z4, z8 = z4 * z4;
  const double low_half =
      ((c[3] * z + c[2]) * z2 + c[4] * z4) + ((c[6] * z + c[5]) + c[7] * z2) * z5;
  const double high_half = (((c[9] * z + c[8]) + (c[11] * z + c[10]) * z2) + c[12] * z4) +
                           ((c[14] * z + c[13]) + c[15] * z2) * z5;

  const double linear = z * slope_low + z * slope_high;
  const double rest =
      ((z * slope_low + (z * slope_high - linear)) + (slope_high + slope_low) * z_low) +
      constant_low;
  double tail = (low_half + z8 * high_half) + rest;

  const bool near_pole = 9 <= j && j <= 23;
  if (!near_pole) {
    const double sum = linear + constant;
    return sum + (tail + (linear - (sum - constant)));
  }
  // 1/w in a part so short that its product with the short part of w is exact, and a correction.
  const double w =
      from_bits<double>(bits(m.value * 6.716466596857464e-14 + w0) & ~uint64_t{0x3FFFF});
  const double inverse = 1 / w;
  const double inverse_high = from_bits<double>(bits(inverse) & 0xFFFFFFF800000000);
  const double leading = inverse_high - constant, sum = linear - leading;
  tail = tail + (linear - (leading + sum));
  tail = tail - inverse * ((1 - inverse_high * w) - inverse * ((w1 - w) + w_low));
  return sum + tail;
}

}  // namespace ozr
