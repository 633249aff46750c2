// The square root and the logarithm in two parts, behind the inverse hyperbolic sine and cosine of
// doubles at high accuracy.
#pragma once

#include "vector_math/control/two_part.h"
#include "vector_math/exp_log/log_tables.h"
#include "vector_math/hyperbolic/hyperbolic_tables.h"

namespace ozr {

/// sqrt(u) = high + low for positive u, the high part exact in few bits.
///
///   u = 2^2n mu, 1 <= mu < 4;  y near 1/sqrt(mu) from a table, e = mu y^2 - 1
///   sqrt(u) = 2^n mu y (1 + e)^(-1/2)
template <class V>
inline TwoPart<V> short_root(TwoPart<V> u) {
  const BitsOf<V> exponent = bits(u.high) >> 52;
  const BitsOf<V> odd = (exponent & 1) ^ 1;
  const V m = from_bits<V>((bits(u.high) & 0x000FFFFFFFFFFFFF) | bits(1.0));
  const V mu = from_bits<V>(bits(m) + (odd << 52));
  const V mu_rest = u.low * from_bits<V>((2046 + odd - exponent) << 52);
  const V scale = from_bits<V>((exponent + 1023 - odd) >> 1 << 52);
  const BitsOf<V> step = bits(m + (0x1p44 + 1)) & 511;  // 256 (m - 1), rounded
  const V y = look_up<V>(inverse_root_seeds, step + (odd << 8));

  const V mu_high = from_bits<V>(bits(mu) & ~uint64_t{0x3FFFFF}), mu_low = (mu - mu_high) + mu_rest;
  const V e = (y * y) * mu_low + (mu_high * (y * y) - 1.0);
  const V w =
      e * horner(e, -429.0 / 2048, 231.0 / 1024, -63.0 / 256, 35.0 / 128, -5.0 / 16, 3.0 / 8, -0.5);
  return {mu_high * y * scale, (w * y * (mu_high + mu_low) + mu_low * y) * scale};
}

/// ln(v 2^shift) for v >= 1.
template <class V>
inline V log_of(TwoPart<V> v, V shift) {
  const BitsOf<V> exponent = bits(v.high) >> 52;
  const V m = from_bits<V>((bits(v.high) & 0x000FFFFFFFFFFFFF) | bits(1.0));
  const V m_rest = v.low * from_bits<V>((2046 - exponent) << 52);
  const V k = (whole_number<V>(exponent) - 1023.0) + shift;
  const auto [r, log_high, log_low] = look_up<V>(ln_parts_64, bits(m + 70368744177665.0) & 127);
  const V a = k * 0.69314718055989033 + log_high, b = k * 5.4979230187083712e-14 + log_low;
  const V m_high = round_by_adding(m, 0x1p21).value;
  const V q_high = m_high * r - 1.0, q_low = ((m - m_high) + m_rest) * r;
  const V q = q_high + q_low;
  const V p = q * q *
              horner(q, -0.1250214602960357, 0.14287568838521461, -0.16666666518849779,
                     0.19999999911565072, -0.25000000000003386, 0.33333333333334386, -0.5);
  return (p + (b + q_low)) + (q_high + a);
}

/// x + a root from above.
template <class V>
inline TwoPart<V> plus_root(V x, TwoPart<V> root) {
  const V s = root.high + root.low, s_low = (root.high - s) + root.low;
  const TwoPart<V> sum = exact_sum(s, x);
  return {sum.high, sum.low + s_low};
}

/// ln x of a positive number by 256 rows; k is counted from the bias.
template <class V>
inline V plain_log(V x, double bias) {
  const auto [high, low, inverse] = look_up<V>(ln_rows_256, (bits(x) >> 44) & 255);
  const V m = from_bits<V>((bits(x) & 0x000FFFFFFFFFFFFF) | bits(1.0));
  const V k = from_bits<V>((bits(x) >> 52 & 2047) | bits(0x1p52)) - (0x1p52 + bias);
  const V q = m * inverse - 1.0;
  const V p = horner(q, -0.16498680796251519, 0.19999256013385344, -0.24999998479648164,
                     0.33333333331928383, -0.49999999999999523, 1.0) *
              q;
  return ((p + low) + high) + k * 0.69314718055994529;
}

}  // namespace ozr
