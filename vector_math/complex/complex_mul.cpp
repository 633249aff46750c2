// Products of complex numbers, and products by the conjugate:
//
//   (a + ib) (c + id) = (ac - bd) + i (bc + ad),    by the conjugate with -d for d
//
// The fastest level computes just this. The others keep what the products of a part may lose to one
// another: floats are computed in doubles, in which their products are exact, and doubles carry the
// rounding errors of the products and of their sum.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   cMul: 0.5 at -0x1.e47108p+1-0x1.8821c4p-1i, 0x1.dd6352p-2+0x1.26c3b2p+1i, fastest 2^-4.3
//     at -0x1.a7779p+1+0x1.3f179ep+1i, -0x1.910fbcp+0-0x1.2e3576p+0i
//   cMulByConj: 0.5 at 0x1.2be96p+1-0x1.332072p+1i, 0x1.b85232p+1-0x1.c2e9fcp+1i, fastest
//     2^-2.7 at 0x1.2be96p+1-0x1.332072p+1i, 0x1.b85232p+1-0x1.c2e9fcp+1i
//   zMul: 0.5 at -0x1.9213cee7490ebp+1+0x1.c5f4f0e390178p+1i,
//     0x1.68726ab276c4cp+0+0x1.44c1fb4dd16dp+1i, fastest 2^-34.2 at
//     -0x1.a7778fc059889p+1+0x1.3f179e31b0ebp+1i, -0x1.910fbc281d89p+0-0x1.2e35762c62282p+0i
//   zMulByConj: 0.5 at -0x1.69d864998833ap+0-0x1.495d3d8ea4cc6p+1i,
//     -0x1.6a1d9a5129debp+1-0x1.ad56d5829806cp+0i, fastest 2^-32.7 at
//     0x1.2be95f842714p+1-0x1.332072b3f18e8p+1i, 0x1.b852326ef2d16p+1-0x1.c2e9fb8021e51p+1i
#include <cmath>

#include "vector_math/complex/complex_arithmetic.h"
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"

namespace ozr {
namespace {

struct FastProduct {
  template <class V>
  static void ordinary(V a, V b, V c, V d, V& re, V& im) {
    re = a * c - b * d;
    im = b * c + a * d;
  }
};

/// With an infinite or undefined part.
template <class Real>
void product_without_value(Real a, Real b, Real c, Real d, Real& re, Real& im) {
  if (any_infinite(a, b)) a = only_infinite(a), b = only_infinite(b);
  if (any_infinite(c, d)) c = only_infinite(c), d = only_infinite(d);
  FastProduct::ordinary(a, b, c, d, re, im);
  re *= infinity<Real>, im *= infinity<Real>;
}

struct FloatProduct : InDoubles<FastProduct> {
  static constexpr const char* name = "vcMul";

  static int32_t special(float a, float b, float c, float d, float& re, float& im) {
    if (all_finite(a, b) && all_finite(c, d))
      return ordinary(a, b, c, d, re, im), EFN_STATUS_OVERFLOW;
    return product_without_value(a, b, c, d, re, im), EFN_STATUS_OK;
  }
};

/// To a double. Between two of them the rest decides: it goes into the last of the 64 digits, which
/// the result does not have.
double rounded_once(TwoPart<Extended> x) {
  uint64_t digits;
  std::memcpy(&digits, &x.high, sizeof digits);
  if (x.low != 0 && digits % 2 == 0)
    x.high = std::nextafter(x.high, std::copysign(infinity<Extended>, x.low));
  return static_cast<double>(x.high);
}

struct DoubleProduct {
  static constexpr const char* name = "vzMul";
  static constexpr Environment environment = {.x87 = 0x300};

  /// Where the leading parts nearly cancel, the low ones count units of one size, and their sum is
  /// exact. Two negative zeros stay one.
  template <class V>
  static V sum(TwoPart<V> p, TwoPart<V> q) {
    const TwoPart<V> leading = exact_sum(p.high, q.high);
    return with_sign_of(leading.high, leading.high + (leading.low + (p.low + q.low)));
  }

  template <class V>
  static MaskOf<V> ordinary(V a, V b, V c, V d, V& re, V& im) {
    re = sum(exact_product(a, c), -exact_product(b, d));
    im = sum(exact_product(b, c), exact_product(a, d));
    // From 2^-459 to 2^510.5 no partial product overflows or loses digits.
    return any_magnitude_outside<Zeros::inside>(0x1p-459, 0x1.6A09Dp510, a, b, c, d);
  }

  /// Smaller and larger parts, where the results tell that no digits were lost.
  template <class V>
  static MaskOf<V> beyond(V a, V b, V c, V d, V& re, V& im) {
    re = sum_of_close(exact_product(a, c), -exact_product(b, d));
    im = sum_of_close(exact_product(b, c), exact_product(a, d));
    // Below 2^-916 the last digits of a product may be subnormal, and flushed.
    const auto lost = [](V part) { return outside(magnitude(part), 0x1p-916, 0x1p1020); };
    // The halves of a part must be normal numbers, or they might be flushed.
    return lost(re) | lost(im) |
           any_magnitude_outside<Zeros::inside>(0x1p-960, 0x1p1020, a, b, c, d);
  }

  /// A product of less than some 2^-79 of the other counts as nothing, even where it would break a
  /// tie.
  template <class V>
  static V sum_of_close(TwoPart<V> p, TwoPart<V> q) {
    const auto beside = [](TwoPart<V> x, V other) {
      const MaskOf<V> nothing = magnitude(x.high) < 0x1.6A09E6p-80 * magnitude(other);
      return TwoPart<V>{zero_where(nothing, x.high), zero_where(nothing, x.low)};
    };
    return sum(beside(p, q.high), beside(q, p.high));
  }

  static int32_t special(double a, double b, double c, double d, double& re, double& im) {
    // Through a product, a subnormal number is read as the register asks, and a NaN quieted.
    a *= 1.0, b *= 1.0, c *= 1.0, d *= 1.0;
    if (!all_finite(a, b) || !all_finite(c, d))
      return product_without_value(a, b, c, d, re, im), EFN_STATUS_OK;
    re = wide_sum(a, c, -b, d);
    im = wide_sum(b, c, a, d);
    return any_infinite(re, im) ? EFN_STATUS_OVERFLOW : EFN_STATUS_OK;
  }

  /// The same of a b and c d for any finite numbers.
  static double wide_sum(double a, double b, double c, double d) {
    const double distance = (std::logb(a) + std::logb(b)) - (std::logb(c) + std::logb(d));
    if (distance > 79) c = 0;
    if (distance < -79) a = 0;
    return 1.0 * rounded_once(sum_of_products(a, b, c, d));
  }
};

template <class Level>
struct ByConjugate : Level {
  static constexpr const char* name = Level::name[1] == 'c' ? "vcMulByConj" : "vzMulByConj";
  static auto ordinary(auto a, auto b, auto c, auto d, auto& re, auto& im) {
    return Level::ordinary(a, b, c, -d, re, im);
  }
  template <class V>
  static MaskOf<V> beyond(V a, V b, V c, V d, V& re, V& im) requires has_second_formula<Level, V> {
    return Level::beyond(a, b, c, -d, re, im);
  }
  static auto special(auto a, auto b, auto c, auto d, auto& re, auto& im) {
    return Level::special(a, b, c, -d, re, im);
  }
};

}  // namespace

OZR_VECTOR_FUNCTION(c, Mul, kernel<FloatProduct>, kernel<FloatProduct>, kernel<FastProduct>, 15.23f,
                    15.23f, 3.37f)
OZR_VECTOR_FUNCTION(c, MulByConj, kernel<ByConjugate<FloatProduct>>,
                    kernel<ByConjugate<FloatProduct>>, kernel<ByConjugate<FastProduct>>, 15.22f,
                    15.22f, 5.79f)
OZR_VECTOR_FUNCTION(z, Mul, kernel<DoubleProduct>, kernel<DoubleProduct>, kernel<FastProduct>,
                    56.19f, 56.19f, 7.98f)
OZR_VECTOR_FUNCTION(z, MulByConj, kernel<ByConjugate<DoubleProduct>>,
                    kernel<ByConjugate<DoubleProduct>>, kernel<ByConjugate<FastProduct>>, 57.35f,
                    57.35f, 8.81f)

}  // namespace ozr
