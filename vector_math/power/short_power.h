// Two levels of a^b that random numbers take, too; pow.cpp tells the mathematics. They give the
// powers of positive normal numbers, and the lanes where these leave the level's range.
#pragma once

#include "numeric/formulas.h"
#include "vector_math/exp_log/log1p_tables.h"
#include "vector_math/power/power_tables.h"

namespace ozr {

/// c
inline constexpr double power_scale = 0x1.715474p+0;

/// a^b for floats computed in doubles, a = 2^k m with m in that row of the table.
template <class V, class Row>
V short_power(V m, V k, Row row, V b) {
  const auto [r, log] = look_up<V>(log2_fast_1024, row);
  // Sums in an order that waits little.
  const V v = m * r - power_scale, vv = v * v;
  const V log2_a =
      (0.16015106795250555 * v - 0.346573687824889) * vv + ((k + log) + 1.000000095979350332 * v);
  // Beyond these bounds every power overflows or vanishes in any case.
  const V x = larger(smaller(log2_a * b, all_lanes<V>(200.0)), all_lanes<V>(-200.0));
  const auto [steps, n] = round_by_adding(x, 0x1.8p45);
  const V t = x - steps;
  const V s = from_bits<V>(look_up<V>(exp2_less_steps_128, row_field<7>(n)) + (n << 45));
  return s + (s * t) * horner(t, 0.05550412395440328, 0.24022661725012495, 0.6931471805599453);
}

/// The fastest level of doubles: ln a from the processor's reciprocal and three terms; 2^x from a
/// straight line between entries.
struct FastPower {
  template <class V>
  static MaskOf<V> power(V a, V b, V& r) {
    const V m = significand(a, 0x1p-10);
    const auto [reciprocal, index] = nearest_integer(reciprocal_estimate(m));
    const V z = m * reciprocal - 1.0;
    // Taken off as an integer: a branch would be guessed wrong half of the time.
    const V k = whole_number<V>((bits(a) >> 52) - ones_where<V>(reciprocal > 724.0)) - 1022.0;
    const V log = ((z + (0.33333333333308374 * z - 0.49999999999988803) * (z * z)) +
                   look_up<V>(log1p_fast_512, (index & 0x7FF) - 512)) +
                  k * ln_2<V>;
    const V x = log * b, steps = x * 2954.639443740597;
    const auto [whole, n] = nearest_integer(steps - 0.5);
    const V s = look_up<V>(exp2_linear_2048, row_field<11>(n));
    const V p = s + s * ((steps - whole) * 0.00033850805268231294);
    r = from_bits<V>(bits(p) + (n >> 11 << 52));
    return magnitude_from(x, 708.396);
  }
};

/// Low and high accuracy of floats.
struct FloatPower {
  template <class V>
  static MaskOf<V> power(V a, V b, V& r) {
    // Taken apart in single precision: four lanes in one step.
    constexpr uint32_t first = bits(0.75f) - (1u << 12);
    const auto [m, k, place] = decompose_from(first, a);
    const auto power = [](auto m, auto k, auto row, auto b) { return short_power(m, k, row, b); };
    r = in_double(power, m, k, row_field<10, 13>(place), b);
    return MaskOf<V>{};
  }
};

}  // namespace ozr
