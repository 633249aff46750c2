// ln |Gamma(x)| for doubles and floats.
//
//   ln Gamma(x) = (x - 1) (x - 2) F(x) below 4, F(x) from there on
//
// with F a polynomial on each eighth of a binade from 1/2 to 1024, and Stirling's series beyond.
// Other arguments are finished one by one:
//
//   Gamma(x) = Gamma(x + n) / (x (x + 1) ... (x + n - 1)),  Gamma(x) Gamma(1 - x) = pi / sin(pi x)
//
// Between -15 and -2 polynomials about the zeros of the logarithm keep its digits there.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dLGamma: 0.67 at 0x1.01666142a869fp+2
//   sLGamma: 0.5 at 0x1.155e6cp+8

#include "vector_math/special/lgamma.h"
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/exp_log/natural_log.h"

namespace ozr {
namespace {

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

/// For any number that is neither a pole nor infinite.
double finish_log_gamma(double x) {
  const Extended wide = x;
  if (x >= 0.5) return static_cast<double>(extended_log_gamma(wide));
  double r;
  if (x < -2 && x > -15 && near_zero(x, r)) return r;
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
  if (x <= 0 && x == std::nearbyint(x)) return EFN_STATUS_SING;
  if (x > overflow) return EFN_STATUS_OVERFLOW;
  return r = static_cast<Real>(finish_log_gamma(x)), EFN_STATUS_OK;
}

/// The same results whether subnormal numbers are flushed or not; floats read them as the mode
/// says.
struct Double {
  static constexpr const char* name = "vdLGamma";
  static constexpr Environment environment = {.sse = SseRegister::plain, .x87 = 0x300};

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    const TwoPart<V> value = value_in_parts<11>(log_gamma_place(x));
    r = value_of(value);
    const MaskOf<V> factored = x < 4.0;
    if (lane_bits(factored) != 0) {
      const TwoPart<V> less_2 = ordered_sum(all_lanes<V>(-2), x);
      TwoPart<V> factor = exact_product(x - 1.0, less_2.high);
      factor.low += (x - 1.0) * less_2.low;
      r = select(factored, value_of(factor * value), r);
    }
    return outside(x, 0.5, 0x1.FFFFFp9);
  }
  /// Stirling's series from 1024 on.
  template <class V>
  static MaskOf<V> beyond(V x, V& r) {
    const V inverse = 1.0 / x,
            rest = (one_over(12.0) - one_over(360.0) * (inverse * inverse)) * inverse;
    const TwoPart<V> product = ordered_sum(x, all_lanes<V>(-0.5)) * log_in_parts<V>({x, V{}});
    const TwoPart<V> leading = ordered_sum(product.high, -x);
    r = leading.high + (leading.low + (product.low + (0.9189385332046727 + rest)));
    return outside(x, 1024.0, 0x1p1000);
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
    r = in_double([](auto wide) { return short_log_gamma<9>(wide); }, x);
    return outside(x, 0.5f, 0x1.FFFFFEp9f);
  }
  /// Positive numbers: Stirling's series from 1024 on, and ln Gamma(x + 1) - ln x below 1/2.
  template <class V>
  static MaskOf<V> beyond(V x, V& r) {
    r = in_double(
        [](auto y) {
          using Wide = decltype(y);
          const Wide log = natural_log(y),
                     far = (y - 0.5) * log - y + (0.9189385332046727 + one_over(12.0) / y);
          return select<Wide>(y < 0.5, short_log_gamma<11>(y + 1.0) - log, far);
        },
        x);
    const MaskOf<V> middle = (x >= 0.5f) & (x < 1024.0f);
    return middle | outside(x, 0x1p-126f, 4.08500311e+36f);
  }
  static int32_t special(float x, float& r) { return special_log_gamma(x, r, 4.08500311e+36f); }
};

}  // namespace

OZR_ONE_KERNEL_FUNCTION(d, LGamma, kernel<Double>, 251.38f)
OZR_ONE_KERNEL_FUNCTION(s, LGamma, kernel<Float>, 164.87f)

}  // namespace ozr
