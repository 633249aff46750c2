// Gamma(x) for doubles and floats.
//
//   below 1     Gamma(1 + x) / x
//   from 1 to 8 a polynomial on each sixteenth
//   beyond      Gamma(n) e^(c1 t + c2 t^2 + ...),   n the nearest integer, t = x - n
//   -a          -1 / (a f Q Gamma(a)),              f and Q as in lgamma.h, f with its sign
//
// Factors and exponent are carried in two parts. Floats are e^(ln Gamma) in doubles.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dTGamma: 0.66 at -0x1.2004baa10b60bp+2
//   sTGamma: 0.5 at 0x1.3a48bcp+2
#include <cmath>

#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/exp_log/exp_reduction.h"
#include "vector_math/exp_log/exp_tables.h"
#include "vector_math/special/lgamma.h"

namespace ozr {
namespace {

// ---- Doubles ----

/// value 2^exponent; the exponent is a two's complement.
template <class V>
struct Scaled {
  TwoPart<V> value;
  // Kept apart so that numbers past the range of doubles can pass through: Gamma(172) is about
  // 1.2e309.
  BitsOf<V> exponent;
};

/// Gamma(a) below 8.
template <class V>
TwoPart<V> near_gamma(V a) {
  const V one = all_lanes<V>(1);
  a = smaller(a, all_lanes<V>(0x1.FFFFFFFFFFFFFp2));  // others count only for the table
  const MaskOf<V> below = a < 1.0;
  // Lanes below 1 take 1 + a, whose rounding error stays in y.low; the others take a itself.
  const TwoPart<V> y = ordered_sum(select(below, one, a), zero_where<V>(negated(below), a));
  // Adding 1.5 2^48 rounds to sixteenths, and the 1/32 taken off first makes that a rounding down.
  // For y = 2.53, 40.48 - 0.5 gives 40, hence row 24, which starts at 2.5.
  const BitsOf<V> row = round_by_adding(y.high - 0x1p-5, 0x1.8p48).integer - 16;
  Place<V> place = {rows_at<V>(gamma_rows, row & 127), V{}};
  place.t = (y.high - columns_from(place.rows, 12).second) + y.low;
  const TwoPart<V> value = value_in_parts<11>(place);
  return any_lane(below) ? select(below, value / TwoPart<V>{a, V{}}, value) : value;
}

/// Gamma(a) from 8 to 185.
template <class V>
Scaled<V> far_gamma(V a) {
  // Lanes below 8 count as 8 here; gamma_of replaces their results.
  const auto [n, integer] = nearest_integer(larger(a, all_lanes<V>(8)));
  // Exact, and at most 1/2 in magnitude.
  const V t = a - n;
  const Rows<V> rows = rows_at<V>(gamma_nodes, (integer & 255) - 8);
  const auto [value, value_low] = columns_from(rows, 0);
  const auto [c1, c1_low] = columns_from(rows, 2);
  const auto [t_high, t_low] = halve(t);
  const V x = t_high * c1;  // exact
  // What x leaves out: the low parts of c1 and t, and the terms from t^2 on.
  const V rest = (t * c1_low + t_low * c1) + t * t * horner<13, 4>(rows, t);

  constexpr Reduction<double> split = {6, 0.010830424695086549, 1.162596423439437e-12};
  const auto [k, steps] = nearest_step<split>(x + rest);
  // The rounded sum x + rest only chooses k. r starts from the exact x instead, and the small rest
  // comes last, so that its digits survive.
  const V r = ((x - k * split.high) - k * split.low) + rest;
  // e^r - 1. With |r| at most about ln 2 / 128 = 0.0054, the first term dropped, r^7 / 5040, is
  // below 2^-64.
  const V p =
      horner(r, one_over(720.0), one_over(120.0), one_over(24.0), one_over(6.0), 0.5) * (r * r) + r;
  const auto [e, e_low] = look_up<V>(exp2_parts_64, row_field<6>(steps));
  const TwoPart<V> gamma = TwoPart<V>{value, value_low} * TwoPart<V>{e, e_low + (e + e_low) * p};
  // The table holds Gamma(n) / 2^(6n - 32), which keeps its entries moderate: for n = 8 it is 5040
  // / 2^16, about 0.077.
  return {ordered_sum(gamma.high, gamma.low), (steps >> 6) + integer * 6 - 32};
}

/// For magnitudes from 2^-60 to 185, but for negative integers.
template <class V>
Scaled<V> gamma_of(V x) {
  // Others must not raise flags: they count as one of these, and no integer.
  const V a = at_most(185.25, at_least(0x1p-60, magnitude(x)));
  const MaskOf<V> near = a < 8.0, negative = x < 0.0;
  Scaled<V> gamma = {};
  if (!every_lane(near)) gamma = far_gamma(a);
  if (any_lane(near)) {
    gamma.value = select(near, near_gamma(a), gamma.value);
    // Near values are complete in themselves, so their exponent must be 0, not what far_gamma
    // found for 8.
    gamma.exponent = bits(zero_where<V>(near, from_bits<V>(gamma.exponent)));
  }
  if (!any_lane(negative)) return gamma;
  const auto [n, integer] = nearest_integer(a);
  const V f = n - a;
  // Positive lanes divide by 1, since a whole a has f = 0 and would divide by zero.
  const TwoPart<V> one = {all_lanes<V>(1), V{}},
                   factors = exact_product(a, f) * sine_quotient(f) * gamma.value,
                   inverse = one / select(negative, factors, one);
  // With f = n - a the formula needs the sign (-1)^n, so the lowest bit of n moves to the sign
  // bit. For x = -1.5, n = 2 and f = 0.5 give 1 / 0.4231 = 2.363, not flipped.
  const BitsOf<V> sign = integer << 63;
  gamma.value =
      select(negative, {flip_sign(inverse.high, sign), flip_sign(inverse.low, sign)}, gamma.value);
  // The value was inverted, so its power of two is inverted too.
  gamma.exponent =
      bits(select(negative, from_bits<V>(0 - gamma.exponent), from_bits<V>(gamma.exponent)));
  return gamma;
}

struct Double {
  static constexpr const char* name = "vdTGamma";
  static constexpr double overflow = 171.62437695630274;

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    const auto [value, exponent] = gamma_of(x);
    r = value_of(value) * from_bits<V>(power_of_two_bits<V>(exponent));
    const V a = magnitude(x);
    // The marked lanes need special. Below -170 results come near the subnormal numbers, where
    // this product could round twice.
    return outside(a, 0x1p-60, 171.625) | (x >= overflow) | (x < -170.0) |
           ((x < 0.0) & (is_whole(a)));
  }

  static int32_t special(double x, double& r) {
    if (is_nan(x)) return r = quieted(x), EFN_STATUS_OK;
    if (x == infinity<double>) return r = x, EFN_STATUS_OK;
    if (x == 0) return r = with_sign_of(x, infinity<double>), EFN_STATUS_SING;
    if (magnitude(x) <= 0x1p-1024) {
      return r = with_sign_of(x, infinity<double>), EFN_STATUS_OVERFLOW;
    }
    // Gamma(x) = 1/x - 0.577..., and here the second term is less than 2^-60 of the first.
    if (magnitude(x) < 0x1p-60) return r = 1 / x, EFN_STATUS_OK;
    if (x >= overflow) return r = infinity<double>, EFN_STATUS_OVERFLOW;
    // Only negative x should arrive here; ordinary settles the positive ones left, and a whole one
    // would be taken for a pole.
    if (x == -infinity<double> || is_whole(magnitude(x)))
      return r = default_nan<double>, EFN_STATUS_ERRDOM;
    const double sign = std::fmod(std::floor(x), 2) == 0 ? 1 : -1;
    r = sign * 0.0;
    // Even the largest values between the poles round to zero here. This must precede gamma_of,
    // which counts all beyond 185.25 as 185.25.
    if (x < -185) return EFN_STATUS_OK;
    // A subnormal result, or nearly one.
    const auto [value, exponent] = gamma_of(x);
    // size is the magnitude in units of 2^-1074, the least subnormal number, so below 2^52 the
    // result is subnormal.
    const double last_places = power_of_two<double>(static_cast<int>(exponent) + 1074);
    const TwoPart<double> size = {value.high * sign * last_places, value.low * sign * last_places};
    // 2^-1074 is applied in two halves, because as one factor it would itself be subnormal.
    r = with_sign_of(r,
                     size.high < 0x1p52 ? subnormal(size) : value_of(size) * 0x1p-537 * 0x1p-537);
    return EFN_STATUS_OK;
  }
};

// ---- Floats ----

struct Float {
  static constexpr const char* name = "vsTGamma";

  template <class V>
  static V exp(V x) {
    // One part of ln 2 / 64 is enough, as the result is rounded to a float.
    constexpr Reduction<double> split = {6, 0.010830424696249145};
    const auto [t, k] = reduce<split>(x);
    const V e = look_up<V>(exp2_parts_64, row_field<6>(k)).first;
    const V p = ((one_over(24.0) * t + one_over(6.0)) * t + 0.5) * (t * t) + t;
    return (e * p + e) * from_bits<V>(power_of_two_bits<V>(k >> 6));
  }

  template <class V>
  static MaskOf<V> left_over(V x) {
    // Gamma(35.0401) is about 2^128, where floats end.
    return outside(x, 0.5f, 35.040096f);
  }
  template <class V>
  static void ordinary(V x, V& r) {
    // The logarithm stays below 88.8, so its absolute error, which becomes the relative error of
    // the result, remains far below a float's last place.
    r = in_double([](auto wide) { return exp(short_log_gamma<11>(wide)); }, x);
  }

  /// Below 1/2.
  template <class V>
  static V gamma_of(V x) {
    const V a = magnitude(x);
    const MaskOf<V> small = a < 0.5, negative = x < 0.0;
    V divisor = a;
    V gamma = exp(short_log_gamma<11>(select<V>(small, a + 1.0, a)));
    if (any_lane(negative)) {
      const auto [n, integer] = nearest_integer(a);
      const V f = n - a, factors = f * short_sine_quotient(f) * gamma;
      // Below 1/2, gamma is Gamma(1 + a) = a Gamma(a) and holds the factor a already. For x =
      // -0.25, f Q Gamma(1.25) = -0.25 * 0.9003 * 0.9064 = -0.204, and the result is -4.90.
      divisor =
          select(negative, flip_sign(select<V>(small, factors, a * factors), integer << 63), a);
      gamma = select<V>(negative, all_lanes<V>(1), gamma);
    }
    // One division serves both signs. For positive x it is right only below 1/2, where gamma is
    // Gamma(1 + a).
    return gamma / divisor;
  }
  template <class V>
  static MaskOf<V> beyond(V x, V& r) {
    r = in_double([](auto wide) { return gamma_of(wide); }, x);
    const V a = magnitude(x);
    return outside(a, 0x1p-126f, 43.0f) | (x > 1.0f) | ((x < 0.0f) & (is_whole(a)));
  }

  static int32_t special(float x, float& r) {
    if (is_nan(x)) return r = quieted(x), EFN_STATUS_OK;
    if (x == infinity<float>) return r = x, EFN_STATUS_OK;
    if (x == 0) return r = with_sign_of(x, infinity<float>), EFN_STATUS_SING;
    // 1/x would reach 2^128 here; between this and 2^-126 it is still finite.
    if (magnitude(x) <= 0x1p-128f) return r = with_sign_of(x, infinity<float>), EFN_STATUS_OVERFLOW;
    if (magnitude(x) < 0x1p-126f) return r = 1 / x, EFN_STATUS_OK;
    // Relies on the vector code having settled the positive arguments up to 35.04.
    if (x > 0) return r = infinity<float>, EFN_STATUS_OVERFLOW;
    if (x == -infinity<float> || is_whole(magnitude(x)))
      return r = default_nan<float>, EFN_STATUS_ERRDOM;
    // What remains lies below -43, between poles, and keeps only its sign: plus where floor(x) is
    // even, as at -43.5.
    r = std::fmod(std::floor(x), 2.0f) == 0 ? 0.0f : -0.0f;
    return EFN_STATUS_UNDERFLOW;
  }
};

}  // namespace

OZR_ONE_KERNEL_FUNCTION(d, TGamma, kernel<Double>, 331.79f)
OZR_ONE_KERNEL_FUNCTION(s, TGamma, kernel<Float>, 235.8f)

}  // namespace ozr
