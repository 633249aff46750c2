// What formulas are put together from, for every kind of pack: roots, estimates, wider precision,
// integers and powers of two, polynomials, and the kinds of numbers.
#pragma once

#include "numeric/packs.h"

namespace ozr {

/// x, but 1/2 where the mask is set: a formula must not raise flags for lanes that another one
/// finishes.
template <class V>
inline V spared(MaskOf<V> mask, V x) {
  return select(mask, all_lanes<V>(0.5), x);
}
/// The same for all arguments of a formula. Answers whether any lane is left for it.
template <class V, class... Packs>
inline bool spare_lanes(MaskOf<V> mask, V& x, Packs&... more) {
  if (!any_lane(mask)) [[likely]]
    return true;
  x = spared(mask, x), ((more = spared(mask, more)), ...);
  return !every_lane(mask);
}

// ---- Roots and estimates ----

inline double square_root(double x) {
  return _mm_cvtsd_f64(_mm_sqrt_sd(_mm_setzero_pd(), _mm_set_sd(x)));
}
inline float square_root(float x) { return _mm_cvtss_f32(_mm_sqrt_ss(_mm_set_ss(x))); }
inline Double2 square_root(Double2 x) { return _mm_sqrt_pd(x); }
inline Float4 square_root(Float4 x) { return _mm_sqrt_ps(x); }

/// The processor's estimates of 1/x and 1/sqrt(x): relative error at most 1.5 * 2^-12. Their last
/// bits differ between processor makers.
inline float reciprocal_estimate(float x) { return _mm_cvtss_f32(_mm_rcp_ss(_mm_set_ss(x))); }
inline Float4 reciprocal_estimate(Float4 x) { return _mm_rcp_ps(x); }
/// For doubles in the range of floats, through a float.
inline double reciprocal_estimate(double x) { return reciprocal_estimate(static_cast<float>(x)); }
inline Double2 reciprocal_estimate(Double2 x) { return _mm_cvtps_pd(_mm_rcp_ps(_mm_cvtpd_ps(x))); }
inline float inverse_root_estimate(float x) { return _mm_cvtss_f32(_mm_rsqrt_ss(_mm_set_ss(x))); }
inline Float4 inverse_root_estimate(Float4 x) { return _mm_rsqrt_ps(x); }
inline double inverse_root_estimate(double x) {
  return inverse_root_estimate(static_cast<float>(x));
}
inline Double2 inverse_root_estimate(Double2 x) {
  return _mm_cvtps_pd(_mm_rsqrt_ps(_mm_cvtpd_ps(x)));
}

// ---- Between the precisions ----

inline Double2 widened_low(Float4 x) { return _mm_cvtps_pd(x); }
inline Double2 widened_high(Float4 x) { return _mm_cvtps_pd(_mm_movehl_ps(x, x)); }
inline Float4 narrowed(Double2 low, Double2 high) {
  return _mm_movelh_ps(_mm_cvtpd_ps(low), _mm_cvtpd_ps(high));
}

inline double widened(float x) { return x; }

/// Row numbers go along with their lanes.
template <int count, int first>
inline auto widened(RowField<uint32_t, count, first> rows) {
  return rows;
}
template <int count, int first>
inline PairField<count, first> widened_low(RowField<BitsOf<Float4>, count, first> rows) {
  return {std::bit_cast<BitsOf<Double2>>(rows.bits)[0]};
}
template <int count, int first>
inline PairField<count, first> widened_high(RowField<BitsOf<Float4>, count, first> rows) {
  return {upper(std::bit_cast<BitsOf<Double2>>(rows.bits))};
}

/// Computes a formula of floats in double precision: widens, applies it, and rounds once.
template <class Formula, class... Floats>
inline float in_double(Formula formula, float x, Floats... more) {
  return static_cast<float>(formula(widened(x), widened(more)...));
}
template <class Formula, class... Packs>
inline Float4 in_double(Formula formula, Float4 x, Packs... more) {
  return narrowed(formula(widened_low(x), widened_low(more)...),
                  formula(widened_high(x), widened_high(more)...));
}

/// The same for a formula of two results, which it takes after its arguments.
template <class Formula, class... Floats>
inline void in_double(float& r1, float& r2, Formula formula, Floats... x) {
  double wide1, wide2;
  formula(double{x}..., wide1, wide2);
  r1 = static_cast<float>(wide1), r2 = static_cast<float>(wide2);
}
template <class Formula, class... Packs>
inline void in_double(Float4& r1, Float4& r2, Formula formula, Packs... x) {
  Double2 low1, low2, high1, high2;
  formula(widened_low(x)..., low1, low2);
  formula(widened_high(x)..., high1, high2);
  r1 = narrowed(low1, high1), r2 = narrowed(low2, high2);
}

// ---- Integers in floating-point clothes ----

/// 1 / ln 2
template <class V>
inline constexpr auto log2_e = static_cast<RealOf<V>>(1.4426950408889634);
/// ln 2, and the same in two parts, of which the first is so short that its multiples by an
/// exponent are exact.
template <class V>
inline constexpr auto ln_2 = static_cast<RealOf<V>>(0.6931471805599453);
template <class V>
inline constexpr RealOf<V> ln_2_high =
    std::is_same_v<RealOf<V>, double> ? 0.6931471805598903 : 0.693145751953125f;
template <class V>
inline constexpr RealOf<V> ln_2_low =
    std::is_same_v<RealOf<V>, double> ? 5.497923018708371e-14 : 1.428606765330187e-06f;

/// An integer: its value, and its two's complement in the low bits of an encoding (for a double 51
/// bits, for a float 22), above which stands what rounded it.
template <class V>
struct Rounded {
  V value;
  BitsOf<V> integer;
};

/// Rounds to multiples of the last place of a large number, by adding it and subtracting it again.
/// The integer counts these multiples.
template <class V>
inline Rounded<V> round_by_adding(V y, RealOf<V> addend) {
  const V sum = y + addend;
  return {sum - addend, bits(sum)};
}

template <class V>
inline Rounded<V> nearest_integer(V y) {
  return round_by_adding(y, std::is_same_v<RealOf<V>, double> ? 0x1.8p52 : 0x1.8p23f);
}

/// From here on all numbers are integers.
template <class Real>
inline constexpr Real all_whole = std::is_same_v<Real, double> ? 0x1p52 : 0x1p23;

/// Whether a number that is not negative is an integer.
template <class V>
inline MaskOf<V> is_whole(V a) {
  return either(a >= all_whole<RealOf<V>>, round_by_adding(a, all_whole<RealOf<V>>).value == a);
}

template <class V>
inline constexpr int fraction_bits = std::is_same_v<RealOf<V>, double> ? 52 : 23;
template <class V>
inline constexpr int exponent_bias = std::is_same_v<RealOf<V>, double> ? 1023 : 127;

/// The bits of the fraction, and those of the exponent.
template <class V>
inline constexpr BitsOf<RealOf<V>> fraction_field = (BitsOf<RealOf<V>>{1} << fraction_bits<V>)-1;
template <class V>
inline constexpr BitsOf<RealOf<V>> exponent_field = ~fraction_field<V> & ~sign_bit<RealOf<V>>;

/// The value of a small integer that is not negative, kept in the bits.
template <class V>
inline V whole_number(BitsOf<V> n) {
  constexpr RealOf<V> base = all_whole<RealOf<V>>;
  return from_bits<V>(n | bits(base)) - base;
}

/// places 2^-1074, rounded once, for 0 <= places <= 2^52: a subnormal number that no register has
/// flushed. A product that has to be rounded so far down stops the processor for long.
template <class V>
inline V subnormal(V places) {
  return from_bits<V>(bits(places + 0x1p52) - bits(0x1p52));
}

/// a power for numbers that are not negative and powers of two whose products are exact. Subnormal
/// factors would stop the processor; subnormal summands don't.
template <class V>
inline V times_power(V a, V power) {
  constexpr RealOf<V> least = std::numeric_limits<RealOf<V>>::min();
  const V lift = select<V>(a < least, all_lanes<V>(least), V{});
  return (a + lift) * power - lift * power;
}

/// The product of the low halves of two 64-bit integers.
inline uint64_t multiply_low(uint64_t a, uint64_t b) {
  return uint64_t{static_cast<uint32_t>(a)} * static_cast<uint32_t>(b);
}
inline BitsOf<Double2> multiply_low(BitsOf<Double2> a, BitsOf<Double2> b) {
  return BitsOf<Double2>(_mm_mul_epu32(__m128i(a), __m128i(b)));
}

/// The encoding of 2^m; m counts modulo the width of the exponent field and sign.
template <class V>
inline BitsOf<V> power_of_two_bits(BitsOf<V> m) {
  return (m + exponent_bias<V>) << fraction_bits<V>;
}

template <class Real>
inline Real power_of_two(int m) {
  return from_bits<Real>(power_of_two_bits<Real>(static_cast<BitsOf<Real>>(m)));
}

/// The bits as signed 32-bit integers, shifted right with their sign, as values.
template <class V>
inline V signed_shift_value(BitsOf<V> n, int places) {
  if constexpr (lanes_of<V> == 1) {
    return static_cast<V>(static_cast<int32_t>(n) >> places);
  } else {
    static_assert(lanes_of<V> == 4);
    return _mm_cvtepi32_ps(_mm_srai_epi32(std::bit_cast<__m128i>(n), places));
  }
}

/// The number of the part of a binade in which |x| lies, counted from that of `first`, each binade
/// having 2^log2_parts. Below `first` it is 0, and a NaN counts as last.
template <int log2_parts, class V>
inline BitsOf<V> part_of_binade(V ax, double first, double last) {
  const V inside = smaller(ax, all_lanes<V>(last));
  const V raised = larger(inside, all_lanes<V>(first));
  return (bits(raised) >> (52 - log2_parts)) - (bits(first) >> (52 - log2_parts));
}

// ---- x = 2^k m ----
//
// For positive normal numbers. All steps are exact.

template <class V>
struct Decomposed {
  V m, k;
};

/// m alone, times a power of two. The sign of x goes.
template <class V>
inline V significand(V x, RealOf<V> power = 1) {
  return from_bits<V>((bits(x) & fraction_field<V>) | bits(power));
}

/// 2^-k
template <class V>
inline V one_over_binade(V x) {
  constexpr BitsOf<RealOf<V>> one = bits(RealOf<V>{1});
  return from_bits<V>((BitsOf<V>{} + 2 * one) - (bits(x) & exponent_field<V>));
}

/// 1 <= m < 2. Adds shift to k.
template <class V>
inline Decomposed<V> decompose(V x, RealOf<V> shift = 0) {
  constexpr RealOf<V> base = all_whole<RealOf<V>>;
  return {significand(x), from_bits<V>((bits(x) >> fraction_bits<V>) | bits(base)) -
                              (base + exponent_bias<V> - shift)};
}

template <class V>
struct DecomposedFrom {
  V m, k;
  BitsOf<V> place;  // its fraction bits tell how far m lies above the lowest
};

/// lowest <= m < 2 lowest; lowest lies between 1/2 and 1 and is given by its encoding. Adds shift
/// to k.
template <class V>
inline DecomposedFrom<V> decompose_from(BitsOf<RealOf<V>> lowest, V x, int shift = 0) {
  constexpr BitsOf<RealOf<V>> fraction = fraction_field<V>;
  if constexpr (std::is_same_v<RealOf<V>, double>) {
    const BitsOf<V> place = bits(x) - (lowest & fraction);
    return {from_bits<V>((place & fraction) + lowest),
            decompose(from_bits<V>(place), 1.0 + shift).k, place};
  } else {
    // The processor converts signed integers of this width.
    const BitsOf<V> place = bits(x) - lowest;
    return {from_bits<V>((place & fraction) + lowest),
            signed_shift_value<V>(place + (static_cast<uint32_t>(shift) << 23), 23), place};
  }
}

// ---- Polynomials ----
//
// Where coefficients are not those of a series, they are fitted, as tools/fit_polynomial.py does:
// on the interval of the argument the error swings between extremes of nearly the same size.

/// 1/n, divided by the compiler. Written out, the quotient would be left to the running program,
/// whose rounding might differ.
template <class Real>
consteval Real one_over(Real n) {
  return 1 / n;
}

/// The polynomial in x by Horner's rule; the coefficient of the highest power comes first.
template <class V, class... Reals>
inline V horner(V x, RealOf<V> highest, RealOf<V> next, Reals... rest) {
  V p = highest * x + next;
  ((p = p * x + RealOf<V>(rest)), ...);
  return p;
}

/// The polynomial whose coefficients stand in the columns, that of t^i in column i, down to the
/// even column `last` and divided by its power.
template <int degree, int last = 0, class V>
inline V horner(Rows<V> rows, V t) {
  V p{};
#pragma GCC unroll 16
  for (int k = degree & ~1; k >= last; k -= 2) {
    const auto [even, odd] = columns_from(rows, k);
    if (k == degree)
      p = even;
    else
      p = (k + 1 == degree ? odd : p * t + odd) * t + even;
  }
  return p;
}

// ---- Kinds of numbers ----
//
// By their encodings: comparisons take subnormal numbers for zeros under some registers.

template <class Real>
inline constexpr Real infinity = std::numeric_limits<Real>::infinity();

/// The NaN that an invalid operation of the processor gives. The language's own quiet NaN has the
/// other sign.
template <class Real>
inline constexpr Real default_nan = std::bit_cast<Real>(std::is_same_v<Real, double>
                                                            ? BitsOf<Real>(0xFFF8000000000000)
                                                            : BitsOf<Real>(0xFFC00000));

template <class Real>
constexpr bool is_nan(Real x) {
  return bits(magnitude(x)) > bits(infinity<Real>);
}

template <class Real>
constexpr bool is_zero(Real x) {
  return bits(x) << 1 == 0;
}

template <class Real>
constexpr bool is_infinite(Real x) {
  return bits(x) << 1 == bits(infinity<Real>) << 1;
}

/// Neither infinite nor a NaN.
template <class Real>
constexpr bool is_finite(Real x) {
  return bits(x) << 1 < bits(infinity<Real>) << 1;
}

/// Neither 0 nor infinite nor a NaN.
template <class Real>
constexpr bool is_plain(Real x) {
  return is_finite(x) && !is_zero(x);
}

template <class Real>
constexpr bool is_subnormal(Real x) {
  return !is_zero(x) && bits(magnitude(x)) <= fraction_field<Real>;
}

/// A NaN as arithmetic would pass it on.
template <class Real>
constexpr Real quieted(Real nan) {
  return from_bits<Real>(bits(nan) | BitsOf<Real>{1} << (fraction_bits<Real> - 1));
}

}  // namespace ozr
