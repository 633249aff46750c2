// Gamma(x) for doubles and floats.
//
//   Gamma(y) = e^(ln Gamma(y)) for y from 1 to 2, and products of the smaller factors to 16
//   Gamma(a) = Y^(Y - 1/2) e^-Y e^D beyond, Y the nearest multiple of 16
//   Gamma(-a) = -pi / (a sin(pi a) Gamma(a))
//
// D is the difference of the exponents of a and Y in Stirling's series.
// With 64-bit significands the exponents, up to 45, leave the result its digits. Floats between 1/2
// and 35 are e^(ln Gamma) in doubles.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dTGamma: 0.56 at -0x1.48bdff6bcf4b5p+7
//   sTGamma: 0.5 at -0x1.491c7ap+4
#include <algorithm>

#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/exp_log/exp_reduction.h"
#include "vector_math/exp_log/exp_tables.h"
#include "vector_math/special/lgamma.h"

namespace ozr {
namespace {

[[gnu::always_inline]] inline Extended exp_of(Extended x) {
  const auto near = static_cast<double>(x);
  return extended_exp(near) * (1 + (x - near));
}

/// For a up to 200.
[[gnu::always_inline]] inline Extended positive_gamma(Extended a) {
  if (a < 16) {
    Extended factors = 1, y = a;
    if (y < 1) factors = 1 / y, y += 1;
    while (y >= 2) y -= 1, factors *= y;
    return factors * exp_of(extended_log_gamma(y));
  }
  const int q = std::min(static_cast<int>((static_cast<double>(a) + 8) * 0.0625), 11);
  const auto& [value, value_low, log_y, log_y_low] = gamma_steps[q - 1];
  const Extended y = 16 * q, t = a - y;
  const Extended exponent =
      (t * log_y_low + (stirling_rest(a) - t)) + t * log_y + (a - 0.5) * extended_log(a / y);
  const double half_scale = power_of_two<double>(48 * q);
  return (Extended{value} + value_low) * exp_of(exponent) * half_scale * half_scale;
}

/// Finite x, neither 0 nor a negative integer, with a result in the range of 80-bit numbers.
Extended gamma_of(double x) {
  const Extended a = magnitude(x);
  if (x > 0) return positive_gamma(a);
  constexpr double pi_high = 0x1.921FB54442D18p+1, pi_low = 0x1.1A62633145C07p-53;
  // sin(pi a) = +-sin(pi f), f the distance to the nearest integer n.
  const double n = std::nearbyint(magnitude(x)), f = magnitude(x) - n;
  const Extended sine = extended_sine_pi(f), denominator = a * sine * positive_gamma(a);
  const Extended r = (Extended{pi_high} + pi_low) / denominator;
  return std::fmod(n, 2) == 0 ? -r : r;
}

/// The limits of one precision.
struct DoubleLimits {
  static constexpr double pole_to = 0x1p-1024, overflow = 171.62437695630274, underflow = -185;
  static constexpr int32_t underflow_status = EFN_STATUS_OK;
};
struct FloatLimits {
  static constexpr float pole_to = 0x1p-128f, overflow = 35.0401001f, underflow = -43;
  static constexpr int32_t underflow_status = EFN_STATUS_UNDERFLOW;
};

template <class Limits, class Real>
int32_t special_gamma(Real x, Real& r) {
  if (is_nan(x)) return r = quieted(x), EFN_STATUS_OK;
  if (x == infinity<Real>) return r = x, EFN_STATUS_OK;
  if (x == 0) return r = with_sign_of(x, infinity<Real>), EFN_STATUS_SING;
  if (magnitude(x) <= Limits::pole_to)
    return r = with_sign_of(x, infinity<Real>), EFN_STATUS_OVERFLOW;
  if (x < 0 && (x == -infinity<Real> || x == std::nearbyint(x)))
    return r = default_nan<Real>, EFN_STATUS_ERRDOM;
  if (x >= Limits::overflow) return r = infinity<Real>, EFN_STATUS_OVERFLOW;
  if (x < Limits::underflow) {
    r = std::fmod(std::floor(x), Real{2}) == 0 ? Real{0} : -Real{0};
    return Limits::underflow_status;
  }
  // Through a double, so that a float is rounded, and flushed, by the SSE unit.
  return r = static_cast<Real>(static_cast<double>(gamma_of(x))), EFN_STATUS_OK;
}

/// Every element is finished one by one.
struct Double {
  static constexpr const char* name = "vdTGamma";
  static constexpr Environment environment = {.x87 = 0x300};

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    return r = x, magnitude_from(x, 0);
  }
  static int32_t special(double x, double& r) { return special_gamma<DoubleLimits>(x, r); }
};

struct Float {
  static constexpr const char* name = "vsTGamma";
  static constexpr Environment environment = {.x87 = 0x300};

  template <class V>
  static V exp(V x) {
    constexpr Reduction<double> split = {6, 0.010830424696249145};
    const auto [t, k] = reduce<split>(x);
    const V e = look_up<V>(exp2_parts_64, k & 63).first;
    const V p = ((one_over(24.0) * t + one_over(6.0)) * t + 0.5) * (t * t) + t;
    return (e * p + e) * from_bits<V>(power_of_two_bits<V>(k >> 6));
  }

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    r = in_double([](auto wide) { return exp(short_log_gamma<11>(wide)); }, x);
    return outside(x, 0.5f, 35.040096f);
  }
  static int32_t special(float x, float& r) { return special_gamma<FloatLimits>(x, r); }
};

}  // namespace

OZR_ONE_KERNEL_FUNCTION(d, TGamma, kernel<Double>, 331.79f)
OZR_ONE_KERNEL_FUNCTION(s, TGamma, kernel<Float>, 235.8f)

}  // namespace ozr
