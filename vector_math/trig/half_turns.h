// The sine and the cosine by half turns, which sin_cos.cpp tells, and the levels of them that
// random numbers take, too.
#pragma once

#include "numeric/formulas.h"

namespace ozr {

enum class Wave { sine, cosine };

/// x - n (parts[0] + parts[1] + ...), part by part. The products of the first ones are exact.
template <class V, size_t count>
V less_multiples(V x, V n, const RealOf<V> (&parts)[count]) {
#pragma GCC unroll 4
  for (const RealOf<V> part : parts) x = x - n * part;
  return x;
}

/// Quarter turns, where low accuracy counts by them.
inline constexpr double pi_2_parts[] = {1.570796251296997, 7.549789415861596e-08,
                                        5.390302529957765e-15, 3.2820035428735005e-22};
inline constexpr float float_pi_2_parts[] = {1.5703125f, 4.83751297e-4f, 7.54953362e-8f,
                                             2.56334407e-12f};

/// What is left of x behind n half turns, and the sign that the sine of that takes.
template <class V>
struct HalfTurns {
  V rest;
  BitsOf<V> sign;
};

template <Wave wave, class V, size_t parts>
HalfTurns<V> half_turns(V x, const RealOf<V> (&pi_parts)[parts]) {
  using Real = RealOf<V>;
  constexpr Real pi_2 = Real(1.5707963267948966), inverse_pi = Real(0.3183098861837907);
  const V y = wave == Wave::cosine ? x + pi_2 : magnitude(x);
  const Rounded<V> n = nearest_integer(y * inverse_pi);
  const V multiple = wave == Wave::cosine ? n.value - Real(0.5) : n.value;
  const V rest = less_multiples(wave == Wave::cosine ? x : y, multiple, pi_parts);
  const BitsOf<V> parity = n.integer << (sizeof(Real) * 8 - 1);
  return {rest, wave == Wave::cosine ? parity : parity ^ bits(x)};
}

/// The sine of what is left, within 6e-9.
template <class V>
V fast_sine(V t) {
  const V z = t * t;
  const V p = horner(z, 2.605780638722852e-06, -0.00019809602902257352, 0.00833306624608569,
                     -0.1666665955042783);
  return (p * z) * t + t;
}

/// The fastest level of doubles.
template <Wave wave, class V>
V fast_wave(V x) {
  constexpr double pi_parts[] = {3.141592502593994, 1.5099578831723193e-07, 1.0780605716316238e-14};
  const auto [t, sign] = half_turns<wave>(x, pi_parts);
  return flip_sign(fast_sine(t), sign);
}

/// The low-accuracy level of floats.
template <Wave wave, class V>
V low_wave(V x) {
  constexpr float pi_parts[] = {3.140625f, 9.67502594e-4f, 1.50990672e-7f, 5.12668814e-12f};
  const auto [t, sign] = half_turns<wave>(x, pi_parts);
  const V z = t * t;
  const V p = wave == Wave::cosine
                  ? horner(z, 2.6057805e-06f, -0.00019809602f, 0.0083330665f, -0.1666666f)
                  : horner(z, 2.60799993e-6f, -1.98106995e-4f, 8.33307486e-3f, -0.166666582f);
  return flip_sign((p * z) * t + t, sign);
}

}  // namespace ozr
