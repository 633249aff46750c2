// ln |Gamma(x)| for doubles and floats.
//
//   from 1/8 to 1024  the table of lgamma.h
//   beyond            Stirling's series
//   below 1/8         ln Gamma(1 + x) - ln x
//   -a                -ln(a f Q) - ln Gamma(a), where the logarithms do not cancel
//
// Next to the other zeros of the logarithm, between -15 and -2, polynomials about them keep its
// digits, and elsewhere 80-bit numbers do.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dLGamma: 1.1 at -0x1.00fea7217c36p+2
//   sLGamma: 0.5 at 0x1.347d44p+8

#include "vector_math/special/lgamma.h"
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/eighty_bit/eighty_bit.h"
#include "vector_math/exp_log/natural_log.h"

namespace ozr {
namespace {

// ---- One by one ----

/// For x from 1 to 1024. The error is relative also next to 1 and 2, where it is 0.
Extended extended_log_gamma(Extended x) {
  const auto near = static_cast<double>(x);
  Place<double> place = log_gamma_place(near);
  place.t += static_cast<double>(x - near);
  const TwoPart<double> value = value_in_parts<11>(place);
  const Extended factor = near < 4 ? (x - 1) * (x - 2) : 1;
  return factor * (Extended{value.high} + value.low);
}

/// Whether x lies by a zero of the logarithm, and the logarithm then.
bool near_zero(double x, double& r) {
  for (const auto& row : log_gamma_zeros) {
    const Extended distance = x - row[0];
    if (std::fabs(distance) >= row[1]) continue;
    const Extended t = distance / row[1];
    Extended p = row[18];
    for (int k = 17; k >= 2; --k) p = p * t + row[k];
    r = static_cast<double>(p);
    return true;
  }
  return false;
}

/// For the least and the largest numbers, and for negative ones next to which logarithms cancel.
/// Those lie above -200.
double finish_log_gamma(double x) {
  double r;
  if (x < -2 && x > -15 && near_zero(x, r)) return r;
  const Extended wide = x;
  if (x > 1) return static_cast<double>(wide * (extended_log(wide) - 1));
  if (x > -20) {  // next to -17 the logarithm comes near 0 too, and a sum would cancel
    Extended product = 1, y = wide;
    for (; y < 1; y += 1) product *= y;
    return static_cast<double>(extended_log_gamma(y) - extended_log(std::fabs(product)));
  }
  // With the distance f to the nearest integer, |sin(pi x)| = |sin(pi f)|.
  constexpr double log_pi = 1.1447298858494002;
  const double f = x - std::nearbyint(x);
  return static_cast<double>(log_pi - extended_log(std::fabs(extended_sine_pi(f))) -
                             extended_log_gamma(1 - wide));
}

template <class Real>
int32_t special_log_gamma(Real x, Real& r, Real overflow) {
  if (is_nan(x)) return r = quieted(x), EFN_STATUS_OK;
  r = infinity<Real>;
  if (is_infinite(x)) return EFN_STATUS_OK;
  if (x <= 0 && is_whole(magnitude(x))) return EFN_STATUS_SING;
  if (x > overflow) return EFN_STATUS_OVERFLOW;
  return r = static_cast<Real>(finish_log_gamma(x)), EFN_STATUS_OK;
}

// ---- In packs ----

/// The same results whether subnormal numbers are flushed or not; floats read them as the mode
/// says.
struct Double {
  static constexpr const char* name = "vdLGamma";
  static constexpr Environment environment = {.sse = SseRegister::plain, .x87 = 0x300};

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    const MaskOf<V> elsewhere = outside(x, 0.125, 0x1.FFFFFp9);
    if (any_lane(elsewhere)) return beyond_table(x, r);
    return r = value_of(log_gamma_in_parts(x)), elsewhere;
  }

  /// ln Gamma(x) from 1024 on.
  template <class V>
  static TwoPart<V> by_stirling(V x) {
    const V inverse = 1.0 / x,
            rest = (one_over(12.0) - one_over(360.0) * (inverse * inverse)) * inverse;
    const TwoPart<V> product = ordered_sum(x, all_lanes<V>(-0.5)) * log_in_parts<V>({x, V{}});
    const TwoPart<V> leading = ordered_sum(product.high, -x);
    return {leading.high, leading.low + (product.low + (0.9189385332046727 + rest))};
  }

  /// ln Gamma(1 + x) below 1/8.
  template <class V>
  static V of_small(V x) {
    const V z = x * x;
    return (horner(z, 0.05811549851675219, 0.12411701101882848, 0.16955071031673796,
                   0.2705808043534732, 0.8224670334239638) *
                x +
            horner(z, -0.10133685705409932, -0.14392996366363978, -0.20738533732345577,
                   -0.4006856343469596, -0.5772156649015328)) *
           x;
  }

  template <class V>
  static MaskOf<V> beyond_table(V x, V& r) {
    if (every_lane(x >= 1024.0)) return r = value_of(by_stirling(x)), x >= 0x1p1000;
    const V a = magnitude(x), one = all_lanes<V>(1);
    const MaskOf<V> negative = x < 0.0, small = a < 0.125, far = a >= 1024.0;
    MaskOf<V> other = outside(a, 0x1p-900, 0x1p1000);
    TwoPart<V> log_gamma = {};
    if (!every_lane(far | small)) log_gamma = log_gamma_in_parts(at_most(1024, a));
    if (any_lane(far)) log_gamma = select(far, by_stirling(at_least(1024, a)), log_gamma);
    if (!any_lane(negative | small)) return r = value_of(log_gamma), other;

    // x, a f Q or, since Gamma(1 + a) has one factor already, f Q.
    TwoPart<V> factor = {select(small, a, one), V{}};
    if (any_lane(negative)) {
      const V f = a - round_by_adding(a, 0x1p52).value;
      const TwoPart<V> product = exact_product(select(small, one, a), magnitude(f));
      factor = select(negative, product * sine_quotient(f), factor);
      other |= negative & is_whole(a);
    }
    const TwoPart<V> log = log_in_parts(factor);
    r = V{};
    if (!every_lane(small)) {
      const V high = flip_sign(log_gamma.high, bits(x)), low = flip_sign(log_gamma.low, bits(x));
      const TwoPart<V> sum = exact_sum(high, -log.high);
      r = sum.high + (sum.low + (low - log.low));
      // Sums that have lost more than a bit.
      const V least = larger(0.5 * magnitude(high), 0.5 * one);
      other |= negative & negated(small) & (magnitude(r) < least);
    }
    if (any_lane(small))
      r = select(small, (flip_sign(of_small(at_most(0.125, a)), bits(x)) - log.low) - log.high, r);
    return other;
  }
  static int32_t special(double x, double& r) {
    return special_log_gamma(x, r, 2.5599833278516383e+305);
  }
};

struct Float {
  static constexpr const char* name = "vsLGamma";
  static constexpr Environment environment = {.x87 = 0x300};

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    const MaskOf<V> elsewhere = outside(x, 0.125f, 0x1.FFFFFEp9f);
    if (any_lane(elsewhere)) return beyond_table(x, r);
    return r = in_double([](auto wide) { return short_log_gamma<9>(wide); }, x), elsewhere;
  }

  /// The same in one part.
  template <class V>
  static V log_gamma_of(V x) {
    const V a = magnitude(x);
    const MaskOf<V> negative = x < 0.0, small = a < 0.125, far = a >= 1024.0;
    const V log = natural_log(a);
    const V of_small = horner(a, 0.12496446086042073, -0.20151111314345918, 0.2702115769135794,
                              -0.40067498923907546, 0.822466920249532, -0.5772156647053442) *
                       a;
    V log_gamma = of_small;
    if (any_lane(far)) {
      const V by_stirling = (a - 0.5) * log - a + (0.9189385332046727 + one_over(12.0) / a);
      log_gamma = select(far, by_stirling, log_gamma);
    }
    if (!every_lane(far | small)) log_gamma = select(far | small, log_gamma, short_log_gamma<9>(a));
    V missing = zero_where<V>(negated(small), log);
    if (any_lane(negative)) {
      const V f = a - round_by_adding(a, 0x1p52).value;
      const V factor = select<V>(small, all_lanes<V>(1), a) * magnitude(f) * short_sine_quotient(f);
      missing = select(negative, natural_log(factor), missing);
    }
    return flip_sign(log_gamma, bits(x)) - missing;
  }

  template <class V>
  static MaskOf<V> beyond_table(V x, V& r) {
    r = in_double([](auto wide) { return log_gamma_of(wide); }, x);
    const V a = magnitude(x);
    const MaskOf<V> cancelled = magnitude(r) < 0x1p-6f;
    return outside(a, 0x1p-126f, 4.08500311e+36f) | ((x < 0.0f) & (is_whole(a) | cancelled));
  }
  static int32_t special(float x, float& r) { return special_log_gamma(x, r, 4.08500311e+36f); }
};

}  // namespace

OZR_ONE_KERNEL_FUNCTION(d, LGamma, kernel<Double>, 251.38f)
OZR_ONE_KERNEL_FUNCTION(s, LGamma, kernel<Float>, 164.87f)

}  // namespace ozr
