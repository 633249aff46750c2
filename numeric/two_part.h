// Values as the sum of a rounded number and a small rest, and the sums and products that are exact
// in this form. What each needs is said by name: the errors are right only under it.
#pragma once

#include "numeric/formulas.h"

namespace ozr {

template <class V>
struct TwoPart {
  V high, low;
};

template <class V>
inline V value_of(TwoPart<V> x) {
  return x.high + x.low;
}

template <class V>
inline TwoPart<V> select(MaskOf<V> mask, TwoPart<V> yes, TwoPart<V> no) {
  return {select(mask, yes.high, no.high), select(mask, yes.low, no.low)};
}

/// a + b, for |a| >= |b| or a = 0.
template <class V>
inline TwoPart<V> ordered_sum(V a, V b) {
  const V s = a + b;
  return {s, (a - s) + b};
}

/// a + b, for any a and b.
template <class V>
inline TwoPart<V> exact_sum(V a, V b) {
  const V s = a + b, b_part = s - a;
  return {s, (a - (s - b_part)) + (b - b_part)};
}

template <class V>
inline constexpr BitsOf<RealOf<V>> lower_half =
    std::is_same_v<RealOf<V>, double> ? 0x7FFFFFF : 0xFFF;

/// x with its last bits cleared, and the rest: products of such high parts are exact.
template <class V>
inline TwoPart<V> halve(V x) {
  const V high = from_bits<V>(bits(x) & ~lower_half<V>);
  return {high, x - high};
}

/// The nearest such high part leaves a rest of one bit less: its product with any rest is exact.
template <class V>
inline TwoPart<V> halve_to_nearest(V x) {
  const V high = from_bits<V>((bits(x) + (lower_half<V> / 2 + 1)) & ~lower_half<V>);
  return {high, x - high};
}

/// a b, where the product neither overflows nor loses bits below the range.
template <class V>
inline TwoPart<V> exact_product(V a, V b) {
  const V p = a * b;
  const auto [ah, al] = halve(a);
  const auto [bh, bl] = halve_to_nearest(b);
  return {p, ((ah * bh - p) + ah * bl + al * bh) + al * bl};
}

/// x^2 for a number without a low part.
template <class V>
inline TwoPart<V> exact_square(V x) {
  const V p = x * x;
  const auto [high, low] = halve_to_nearest(x);
  return {p, ((high * high - p) + (high + high) * low) + low * low};
}

// The low parts of these results are a few units in the last place of the high parts: what comes
// next takes them as they are, without another sum.

template <class V>
inline TwoPart<V> operator+(TwoPart<V> a, TwoPart<V> b) {
  const auto s = exact_sum(a.high, b.high);
  return {s.high, s.low + (a.low + b.low)};
}

template <class V>
inline TwoPart<V> operator*(TwoPart<V> a, TwoPart<V> b) {
  const auto p = exact_product(a.high, b.high);
  return {p.high, p.low + (a.high * b.low + a.low * b.high)};
}

template <class V>
inline TwoPart<V> operator/(TwoPart<V> a, TwoPart<V> b) {
  const V inverse = 1.0 / b.high, q = a.high * inverse;
  const auto p = exact_product(q, b.high);
  return {q, ((((a.high - p.high) - p.low) + a.low) - q * b.low) * inverse};
}

template <class V>
inline TwoPart<V> operator-(TwoPart<V> a) {
  return {-a.high, -a.low};
}

/// 1/2s to a hundredth, which is enough for the rest of a root: an estimate from the encoding, and
/// one step of Newton's.
template <class V>
inline V half_inverse(V s) {
  const V y = from_bits<V>(0x7FDE6238502484BA - bits(s));
  return y * (1.0 - 0.5 * (s * y));
}

/// The rounded root, and what its square leaves over.
template <class V>
inline TwoPart<V> root_in_parts(TwoPart<V> x) {
  const V s = square_root(x.high);
  const auto [high, low] = halve(s);
  const V rest = ((x.high - high * high) - low * (s + high)) + x.low;
  return {s, rest * half_inverse(s)};
}

/// places 2^-1074, rounded once, for places up to 2^52: a subnormal number that no register has
/// flushed.
template <class V>
inline V subnormal(TwoPart<V> places) {
  const TwoPart<V> sum = ordered_sum(all_lanes<V>(0x1p52), places.high);
  return from_bits<V>(bits(sum.high + (sum.low + places.low)) - bits(0x1p52));
}

/// places 2^-1074, rounded once, for any that are not negative. A subnormal one is flushed where
/// the registers do so: then they read it as zero, too.
template <class V>
inline V from_last_places(TwoPart<V> places) {
  const V sum = value_of(places), normal = from_bits<V>(bits(sum) - (uint64_t{1074} << 52));
  const V small = subnormal(places);
  return select<V>(sum < 0x1p52, zero_where<V>(small == 0.0, small), normal);
}

}  // namespace ozr
