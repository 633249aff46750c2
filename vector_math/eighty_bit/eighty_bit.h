// Elementary functions of 80-bit numbers, from which the complex functions are made. Their relative
// error stays below 2^-61, so that a result rounded to a double is within 0.501 units in its last
// place of the exact value. They expect the x87 unit to round to nearest at 64 bits, and finite
// arguments; they report nothing.
//
// Every function takes the nearest row of a table and a short power series in what remains:
//
//   e^x      = 2^(n/64) e^r
//   ln x     = k ln 2 - ln c + ln(1 + q),         x = 2^k m, c near 1/m, q = c m - 1
//   sin x    = sin A cos r + cos A sin r,         A a multiple of pi/32
//   arctan t = arctan(i/32) + arctan((t - i/32) / (1 + t i/32))
//
// Constants and rows stand in two doubles, and all is inlined: loading one 80-bit value takes as
// long as ten multiplications. Steps are counted in doubles, since integers come out of the x87
// unit slowly; it does not matter which of two equally near rows is taken.
#pragma once

#include <cmath>
#include <cstdint>

#include "vector_math/eighty_bit/eighty_bit_tables.h"
#include "vector_math/exp_log/exp_tables.h"
#include "vector_math/trig/reduction.h"

namespace ozr {

using Extended = long double;

/// The polynomial in x; the coefficient of the highest power comes first. Doubles serve, since the
/// arguments are small.
template <class... Doubles>
[[gnu::always_inline]] inline Extended series(Extended x, double highest, Doubles... rest) {
  Extended p = highest;
  ((p = p * x + rest), ...);
  return p;
}

[[gnu::always_inline]] inline Extended sum_of(const double (&parts)[2]) {
  return Extended{parts[0]} + parts[1];
}

/// 2^1200, which takes values into the range of doubles, or its inverse.
constexpr int32_t far_shift = 1200;
constexpr Extended far_up = 0x1p1200L, far_down = 0x1p-1200L;

/// e^x for |x| up to 1500.
[[gnu::always_inline]] inline Extended extended_exp(double x) {
  constexpr double step_high = 0x1.62E42FEEp-7, step_low = 0x1.A39EF35793C76p-39;  // ln 2/64
  const auto [n, count] = nearest_integer(x * (64 * log2_e<double>));
  const Extended r = (x - Extended{n} * step_high) - Extended{n} * step_low;
  const Extended p =
      r * series(r, one_over(720.0), one_over(120.0), one_over(24.0), one_over(6.0), 0.5, 1.0);
  Extended row = sum_of(exp2_nearest_64[count & 63]);
  int32_t k = static_cast<int32_t>(count) >> 6;
  if (k > 1000 || k < -1000) [[unlikely]] {
    row *= k > 0 ? far_up : far_down;
    k -= k > 0 ? far_shift : -far_shift;
  }
  return (row + row * p) * power_of_two<double>(k);
}

/// ln(high + low) for high from 2^-2200 to 2^2200 and a small low. The error is relative even where
/// the sum comes near 1.
[[gnu::always_inline]] inline Extended extended_log(Extended high, Extended low = 0) {
  constexpr double ln2_high = 0x1.62E42FEFA2p-1, ln2_low = 0x1.9EF35793C7673p-41;
  int32_t k = -1023;
  if (!(high > 0x1p-1000 && high < 0x1p1000)) [[unlikely]] {
    k += high > 1 ? far_shift : -far_shift;
    high *= high > 1 ? far_down : far_up;
    low = 0;
  }
  const uint64_t b = bits(static_cast<double>(high));
  const auto i = static_cast<int32_t>(((b >> 44 & 255) + 1) >> 1);
  const double scale = from_bits<double>((2046 - (b >> 52)) << 52);
  const Extended m = high * scale;
  const double m_high = from_bits<double>((b & 0x000FFFFFFFE00000) | bits(1.0));
  const auto [c, log_high, log_low] = log_128[i];
  const Extended q = ((Extended{m_high} * c - 1) + (m - m_high) * c) + low * scale * c;
  const double n = k + static_cast<int32_t>(b >> 52) + (i > 53);
  const Extended p =
      q * q *
      series(q, -0.125, one_over(7.0), -one_over(6.0), one_over(5.0), -0.25, one_over(3.0), -0.5);
  return ((p + (Extended{n} * ln2_low + log_low)) + q) + (Extended{n} * ln2_high + log_high);
}

/// ln(1 + x) for x >= 0.
[[gnu::always_inline]] inline Extended extended_log1p(Extended x) {
  const Extended y = 1 + x;
  return extended_log(y, x < 1 ? (1 - y) + x : (x - y) + 1);
}

/// The sine and cosine of j pi/32 + r for a small r.
[[gnu::always_inline]] inline SineCosine<Extended> sine_cosine_beyond(uint64_t j, Extended r) {
  const Extended z = r * r;
  const Extended sine = r + r * (z * series(z, one_over(362880.0), -one_over(5040.0),
                                            one_over(120.0), -one_over(6.0)));
  const Extended cosine_less_1 =
      z * series(z, one_over(40320.0), -one_over(720.0), one_over(24.0), -0.5);
  const Extended s = sum_of(sine_64[j & 63]), c = sum_of(sine_64[(j & 63) + 16]);
  return {s + (s * cosine_less_1 + c * sine), c + (c * cosine_less_1 - s * sine)};
}

/// sin x and cos x of any finite double.
[[gnu::always_inline]] inline SineCosine<Extended> extended_sine_cosine(double x) {
  constexpr double part1 = 0x1.921FB54442p-4, part2 = 0x1.A308D31318p-45,
                   part3 = 0x1.8A2E03707344Ap-85;  // of pi/32
  if (bits(magnitude(x)) == 0) return {x, 1};      // the sums would lose its sign
  double high = x, low = 0;
  uint64_t j = 0;
  if (magnitude(x) >= 0x1p17) {
    const Steps<double> quarters = exact_steps_of<4>(x);
    high = quarters.rest.high;
    low = quarters.rest.low;
    j = 16 * quarters.j;
  }
  const auto [k, count] = nearest_integer(high * 10.185916357881302);
  const Extended n = k;
  return sine_cosine_beyond(j + count, (((high - n * part1) - n * part2) - n * part3) + low);
}

/// sin(pi f)
inline Extended extended_sine_pi(double f) {
  constexpr double pi_high = 0x1.921FB54442D18p+1, pi_low = 0x1.1A62633145C07p-53;
  const auto [k, count] = nearest_integer(f * 32);
  const Extended rest = f - k * 0.03125;
  return sine_cosine_beyond(count, rest * pi_low + rest * pi_high).sine;
}

template <class Wide>
struct HyperbolicPair {
  Wide sinh, cosh;
};

/// For |x| up to 1500.
[[gnu::always_inline]] inline HyperbolicPair<Extended> extended_sinh_cosh(double x) {
  const Extended e = extended_exp(x), inverse = 1 / e;
  Extended sinh = (e - inverse) * 0.5;
  if (magnitude(x) < 0.5) {
    constexpr double sixth_low = 0x1.5555555555555p-57;
    const Extended wide = x, z = wide * wide;
    const Extended p =
        series(z, one_over(355687428096000.0), one_over(1307674368000.0), one_over(6227020800.0),
               one_over(39916800.0), one_over(362880.0), one_over(5040.0), one_over(120.0));
    sinh = wide + wide * (z * ((p * z + sixth_low) + one_over(6.0)));
  }
  return {sinh, (e + inverse) * 0.5};
}

/// How the angle of (|x|, |y|) below pi/4 goes into the angle of (x, y): offset + sign angle, by
/// |y| > |x| and the sign of x.
inline constexpr double octants[4][3] = {
    {0, 0, 1},
    {0x1.921FB54442D18p+0, 0x1.1A62633145C07p-54, -1},
    {0x1.921FB54442D18p+1, 0x1.1A62633145C07p-53, -1},
    {0x1.921FB54442D18p+0, 0x1.1A62633145C07p-54, 1},
};

/// The angle of (x, y), from -pi to pi. Signed zeros choose the side.
[[gnu::always_inline]] inline Extended extended_angle(Extended y, Extended x) {
  const Extended far = std::fabs(x), up = std::fabs(y);
  const bool steep = up > far;
  const Extended numerator = steep ? far : up, denominator = steep ? up : far;
  const Extended ratio = denominator == 0 ? 0 : numerator / denominator;
  const auto [i, count] = nearest_integer(32 * static_cast<double>(ratio));
  const double c = i * 0.03125;
  const Extended t = (ratio - c) / (1 + ratio * c), z = t * t;
  const Extended angle = (t + t * (z * series(z, -one_over(11.0), one_over(9.0), -one_over(7.0),
                                              one_over(5.0), -one_over(3.0)))) +
                         sum_of(arc_32[count & 63]);
  const auto& [offset, offset_low, sign] = octants[steep + 2 * std::signbit(x)];
  return std::copysign((angle * sign + offset_low) + offset, y);
}

}  // namespace ozr
