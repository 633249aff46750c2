/*
 * Reduces a finite double to a place on the circle and a small rest in radians, held in two parts.
 * quarter_turns works on the magnitude, takes off multiples of pi/4 below 2^30, multiplies by
 * chunks of 4/pi from there on, and puts the sign back at the end. steps_of_512 counts finer steps
 * and multiplies integers at every size above 2^-20. Neither tests for infinities or NaNs, so
 * callers must.
 */
#include "vector_math/trig/reduction.h"

#include <cmath>
#include <initializer_list>

namespace ozr {
namespace {

constexpr double pi_4_by_4[] = {0.7853981629014015, 4.960467904491228e-10, -6.088525906594782e-19,
                                1.7607799325916e-27};
constexpr double pi_4_by_5[] = {0.7853975296020508, 6.337954800983425e-07, -8.256991011063031e-14,
                                -6.675151087907452e-20, 8.223128468162129e-27};

/// a - b and the rounding error, for |a| >= |b|.
TwoPart<double> difference(double a, double b) {
  const double d = a - b;
  return {d, (a - d) - b};
}
/// a - n pi/4 below 2^30: the parts of pi/4 are so short that n times each is exact.
TwoPart<double> subtract_eighths(double a, double n) {
  // Below 2^23 n has at most 24 bits and four parts do; up to 2^30 it has up to 31, so the parts
  // must be shorter and five are needed.
  if (a < 0x1p23) {
    const auto& part = pi_4_by_4;
    const auto b = difference(a - n * part[0], n * part[1]);
    const auto c = difference(b.high, n * part[2]);
    return {c.high, (b.low + c.low) - n * part[3]};
  }
  const auto& part = pi_4_by_5;
  const auto b = difference(a - n * part[0], n * part[1]);
  const auto c = difference(b.high, n * part[2]);
  const double errors = b.low + c.low;
  const double d = c.high + errors, e3 = (c.high - d) + errors;
  const auto g = difference(d, n * part[3]);
  return {g.high, (e3 + g.low) - n * part[4]};
}

/// a times 4/pi modulo 8, by the chunks of 4/pi that matter at this size, for a from 2^30 on.
QuarterTurns multiply_by_chunks(double a) {
  const auto exponent = static_cast<int32_t>(bits(a) >> 52);
  const double scaled = a * 0x1p-200;  // the chunks carry 2^200
  // 83886 / 2^21 is a little less than 1/25, so shift runs from 1 to 25, not from 0 to 24: 2^54
  // gives first 0 and shift 25, 2^55 first 1 and shift 1.
  const int32_t first = ((exponent - 1052) * 83886) >> 21, shift = exponent - 1052 - 25 * first;
  const double* chunk = four_over_pi_chunks + first;
  const double x_high = from_bits<double>(bits(scaled) & ~uint64_t{0x7FFFFFF});
  const double x_low = scaled - x_high;
  const auto low = [=](int i) { return chunk[i] * x_low; };
  const auto high = [=](int i) { return chunk[i + 1] * x_high; };

  // What is a multiple of 8 in the first products drops out.
  const auto s0 = ordered_sum(low(0), high(0));
  const double whole =
      from_bits<double>(bits(s0.high + s0.low) & ~((uint64_t{1} << (38 - shift)) - 1));
  const auto s1 = ordered_sum(s0.high - whole, low(1));
  const auto s2 = ordered_sum(s1.high, high(1));
  double error = s2.low + (s1.low + s0.low);

  const double estimate = ((s2.high + error) + low(2)) + high(2);
  const double integer = std::trunc(estimate);
  const auto eighths = static_cast<int64_t>(integer);
  const auto v = ordered_sum(s2.high - integer, error);
  error = v.low;
  // An odd count goes on to the next even one: 3.4 eighths become 2 quarters and a rest of -0.6.
  double w = v.high - static_cast<double>(eighths & 1);
  for (const double term :
       {low(2), high(2), low(3), high(3), low(4), high(4), low(5) + high(5), low(6) + high(6)}) {
    const auto next = ordered_sum(w, term);
    w = next.high;
    error += next.low;
  }
  const double last = low(7) + high(7), z = w + last;
  const double cut = z * 0x1.8p26, z_high = (z + cut) - cut;
  // Starts from w and last instead of z, so that what z lost in rounding stays in the rest.
  const double z_low = ((w - z_high) + last) + error;

  constexpr double pi_4_high = 0.7853981256484985, pi_4_low = 3.774894977445941e-08;
  const double product = z_high * pi_4_high;  // exact
  const double rest = pi_4_high * z_low + (z_low + z_high) * pi_4_low;
  const double r = product + rest;
  return {{r, (product - r) + rest}, static_cast<int32_t>((eighths + 1) >> 1)};
}

}  // namespace

QuarterTurns quarter_turns(double x) {
  const double a = magnitude(x);
  QuarterTurns turns;
  if (a < 0x1p30) {
    const auto eighths = static_cast<int32_t>(a * 1.2732395447351628);
    // Rounds up to an even count, so that the rest stays within about pi/4: for 3 there are 3
    // eighths, 4 are taken off, and -0.1416 is left with 2 quarters.
    const auto rest = subtract_eighths(a, eighths + (eighths & 1));
    const double r = rest.high + rest.low;
    turns = {{r, (rest.high - r) + rest.low}, (eighths + 1) >> 1};
  } else {
    turns = multiply_by_chunks(a);
  }
  if (std::signbit(x)) turns = {{-turns.rest.high, -turns.rest.low}, -turns.quarters};
  // Also brings negative counts into 0 to 3: -2 has the quarter -1, which becomes 3, and the rest
  // -0.4292.
  turns.quarters &= 3;
  return turns;
}

Steps512 steps_of_512(double x) {
  const double a = magnitude(x);
  // Covers zero too, whose sign the rest keeps.
  if (a <= 0x1p-20) return {{x, 0}, 0};
  const double sign = std::signbit(x) ? -1 : 1;

  // a / 2 pi modulo 1, as 128 bits behind the point: the significand times a window of 1 / 2 pi.
  const auto exponent = static_cast<int32_t>(bits(a) >> 52);
  const uint64_t significand = (bits(a) & 0x000FFFFFFFFFFFFF) | uint64_t{1} << 52;
  const int32_t first = exponent < 883 ? 0 : exponent - 883;
  const auto window = [=](int word) {
    const uint64_t* at = turn_bits + first / 64 + word;
    const int32_t shift = first % 64;
    // A shift by 64 places is undefined, hence the case of 0, as for 2^52, where first is 192.
    return shift == 0 ? at[0] : at[0] << shift | at[1] >> (64 - shift);
  };
  using Wide = unsigned __int128;
  Wide product = Wide{significand} * window(2) >> 64;
  product += Wide{significand} * window(1);
  const auto fraction_low = static_cast<uint64_t>(product);
  product = (product >> 64) + Wide{significand} * window(0);
  const auto fraction_high = static_cast<uint64_t>(product);

  // 1 + the first 52 bits, the next 52, the last 24; and the nearest step of 1/512.
  const double f1 = sign * from_bits<double>(fraction_high >> 12 | bits(1.0));
  const double f2 =
      sign * static_cast<double>((fraction_high & 0xFFF) << 40 | fraction_low >> 24) * 0x1p-104;
  const double f3 = sign * static_cast<double>(fraction_low & 0xFFFFFF) * 0x1p-128;
  // The 1 in f1 is 512 steps, which the mask at the end removes: 1.25 gives 640 and so step 128,
  // -1.25 gives step 384.
  const Rounded<double> step = round_by_adding(f1, 0x1.8p43);
  const double d = f1 - step.value;
  // d is 0 or at least 2^-52 in size and f2 is smaller than that, so the error of this sum comes
  // out exact.
  const double s_high = d + f2, s_low = (f2 + (d - s_high)) + f3;

  constexpr double two_pi = 6.283185307179586;
  constexpr double two_pi_high = 6.283185303211212, two_pi_low = 3.968374318722162e-09;
  const double s_hh = from_bits<double>(bits(s_high) & ~uint64_t{0x7FFFFFF}), s_hl = s_high - s_hh;
  const double low =
      (two_pi_high * s_hl + two_pi_low * s_hh) + (two_pi * s_low + two_pi_low * s_hl);
  const double high = two_pi_high * s_hh;  // exact
  const double r = high + low;
  return {{r, (high - r) + low}, static_cast<uint32_t>(step.integer) & 511};
}

}  // namespace ozr
