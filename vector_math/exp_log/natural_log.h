// Logarithms inside other functions, where arguments are positive and normal.
#pragma once

#include "numeric/two_part.h"
#include "vector_math/exp_log/log_tables.h"

namespace ozr {

/// x = 2^k m with the row j of the tables of 512 that belongs to m.
template <class V>
struct Binade {
  V m, k;
  NearestRow<BitsOf<V>, 9, 43> j;
};

/// Adds shift to k. With counts_down, k is that of the next power of two from row 256 on.
template <bool counts_down, class V>
inline Binade<V> split_binade(V x, double shift = 0) {
  const BitsOf<V> b = bits(x);
  constexpr uint64_t half_row = counts_down ? uint64_t{0x80400} << 32 : 0;
  const V k = from_bits<V>(((b + half_row) >> 52) | bits(0x1p52)) - (0x1p52 + 1023 - shift);
  return {significand(x), k, {b}};
}

/// ln x with an error below 2^-41 of its leading terms: for results that are rounded to floats.
template <class V>
inline V natural_log(V x) {
  const auto [m, k, j] = split_binade<true>(x);
  const auto [r, log_r] = look_up<V>(ln_fast_512, j);
  const V q = r * m - 1.0;
  return (k * ln_2_high<V> + log_r) + (q + q * q * (q * one_over(3.0) - 0.5));
}

/// ln(x 2^shift), to the last place of a double but for 1/50, also where it is small.
template <class V>
inline TwoPart<V> log_in_parts(TwoPart<V> x, double shift = 0) {
  const auto [m, k, j] = split_binade<true>(x.high, shift);
  const V m_low = x.low * one_over_binade(x.high);
  const auto [r, log_high, log_low] = look_up<V>(ln_parts_512, j);
  const V m_high = round_by_adding(m, 0x1.8p32).value;
  const V a = m_high * r - 1.0, b = (m - m_high) * r, c = m_low * r, q = a + (b + c);
  const V qq = q * q;
  const V tail = ((0.2000001934420511 * q - 0.2500001988694339) * qq +
                  (0.3333333333332741 * q - 0.49999999999995254)) *
                 qq;
  const TwoPart<V> leading = ordered_sum(a + (k * ln_2_high<V> + log_high), b);
  return {leading.high, leading.low + (tail + (k * ln_2_low<V> + log_low) + c)};
}
template <class V>
inline V natural_log(TwoPart<V> x, double shift = 0) {
  return value_of(log_in_parts(x, shift));
}

/// What the fastest level of ln for doubles takes.
struct ShortLn {
  static constexpr auto& fast_table = ln_fast_512;
  static constexpr double fast_log2 = ln_2_high<double>;

  /// ln(1 + q) to the second degree.
  template <class V>
  static V short_series(V q) {
    return q + q * q * -0.5;
  }
};

/// log x, less a number if one is given.
template <class Base, class V, class... Less>
inline V short_log(V x, Less... less) {
  const auto [m, k, j] = split_binade<true>(x);
  const auto [r, log_r] = look_up<V>(Base::fast_table, j);
  const V q = r * m - 1.0;
  return (k * Base::fast_log2 + log_r) + (Base::short_series(q) - ... - less);
}

// ---- Floats ----

inline constexpr uint32_t two_thirds = 0x3F2AAAAB;

/// A float as 2^k (1 + f), f from -1/3 to 1/3.
template <class V>
struct Centred {
  V f, k;
};

template <class V>
inline Centred<V> centre(V x) {
  const auto [m, k, place] = decompose_from(two_thirds, x);
  return {m - 1.0f, k};
}

/// The low-accuracy level of ln for floats.
template <class V>
inline V low_log(V x) {
  const auto [f, k] = centre(x);
  const V p = horner(f, -0.15177205204963684f, 0.16964881122112274f, -0.16462457180023193f,
                     0.19822503626346588f, -0.25004664063453674f, 0.33336564898490906f, -0.5f) *
                  f * f +
              f;
  return k * ln_2<V> + p;
}

}  // namespace ozr
