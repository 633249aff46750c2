// Quotients of complex numbers:
//
//   (x + iy) / (u + iv) = ((xu + yv) + i (yu - xv)) / (u^2 + v^2)
//
// Floats are computed in doubles, where no square leaves the range; their fastest level takes an
// estimate of the inverse. High accuracy for doubles carries the sums and the inverse in two parts.
//
// A divisor that is 0 is no error: it gives infinite parts.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   cDiv: 0.5 at -0x1.07eb28p+0+0x1.303b1p+0i, -0x1.370f5p+1+0x1.f29354p-2i, fastest 2^-2.7
//     at 0x1.2be96p+1-0x1.332072p+1i, 0x1.b85232p+1-0x1.c2e9fcp+1i
//   zDiv: 0.99 at 0x1.5299fb3818528p-1+0x1.369981923d264p+1i,
//     -0x1.6b641432f5a4ep+1-0x1.df77ba7c5aa21p+1i, fastest 2^-32.0 at
//     0x1.815d3192b3c0ap+0+0x1.f240bbeaa87a3p+0i,
//     0x1.8712bfdb3e5acp+509+0x1.f9a26ba813e12p+509i
#include "vector_math/complex/complex_arithmetic.h"
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"

namespace ozr {
namespace {

struct PlainQuotient {
  template <class V>
  static void ordinary(V x, V y, V u, V v, V& re, V& im) {
    const V inverse = 1.0 / (u * u + v * v);
    re = (x * u + y * v) * inverse;
    im = (y * u - x * v) * inverse;
  }
};

/// With a divisor of 0, or infinite or undefined parts.
template <class Real>
void quotient_without_value(Real x, Real y, Real u, Real v, Real& re, Real& im) {
  if (u == 0 && v == 0 && (all_finite(x, y) || any_infinite(x, y))) {
    const Real inverse = std::copysign(infinity<Real>, u);
    re = x * inverse, im = y * inverse;
  } else if (any_infinite(u, v) && all_finite(x, y)) {
    u = only_infinite(u), v = only_infinite(v);
    re = std::copysign(Real{0}, x * u + y * v), im = std::copysign(Real{0}, y * u - x * v);
  } else if (any_infinite(x, y) && all_finite(u, v)) {
    x = only_infinite(x), y = only_infinite(y);
    re = (x * u + y * v) * infinity<Real>, im = (y * u - x * v) * infinity<Real>;
  } else {
    re = im = (x - x) + (y - y) + (u - u) + (v - v);
  }
}

// ---- Floats ----

struct FloatQuotient : InDoubles<PlainQuotient> {
  static constexpr const char* name = "vcDiv";

  static int32_t special(float x, float y, float u, float v, float& re, float& im) {
    if (!all_finite(x, y) || !all_finite(u, v) || (u == 0 && v == 0))
      return quotient_without_value(x, y, u, v, re, im), EFN_STATUS_OK;
    const auto divided = [](auto x, auto y, auto u, auto v, auto& re, auto& im) {
      const auto norm = u * u + v * v;
      re = (x * u + y * v) / norm, im = (y * u - x * v) / norm;
    };
    in_double(re, im, divided, x, y, u, v);
    return any_infinite(re, im) ? EFN_STATUS_OVERFLOW : EFN_STATUS_OK;
  }
};

struct FastFloatQuotient {
  template <class V>
  static MaskOf<V> ordinary(V x, V y, V u, V v, V& re, V& im) {
    const V norm = u * u + v * v, inverse = reciprocal_estimate(norm);
    re = (x * u + y * v) * inverse;
    im = (y * u - x * v) * inverse;
    // The estimate is 0 from 2^126, and infinite below 2^-126.
    return magnitude_from(norm, 0x1p126f) | any_not_finite(re, im);
  }
  static void special(float x, float y, float u, float v, float& re, float& im) {
    FloatQuotient::special(x, y, u, v, re, im);
  }
};

// ---- Doubles ----

/// Runs under the caller's SSE register.
struct HighQuotient {
  static constexpr const char* name = "vzDiv";
  static constexpr Environment environment = {.sse = SseRegister::untouched, .x87 = 0x300};

  /// Two numerators and the inverse of the denominator, each the sum of its parts.
  template <class V>
  struct Factors {
    TwoPart<V> re, im, inverse;
  };

  template <class V>
  static Factors<V> factors(V x, V y, V u, V v) {
    const auto [u_high, u_low] = halve(u);
    const auto [v_high, v_low] = halve(v);
    const V uu = u_high * u_high, vv = v_high * v_high;
    const auto [norm, rest] = ordered_sum(larger(uu, vv), smaller(uu, vv));
    const V norm_low = rest + (u_low * (u + u_high) + v_low * (v + v_high));
    const V inverse = halve(1.0 / norm).high;
    const TwoPart<V> re = exact_product(u, x) + exact_product(v, y),
                     im = exact_product(u, y) + -exact_product(v, x);
    const V e = (1.0 - norm * inverse) - norm_low * inverse;
    return {re, im, {inverse, ((1.0 + e) * e) * inverse}};
  }

  template <class V>
  static MaskOf<V> ordinary(V x, V y, V u, V v, V& re, V& im) {
    const MaskOf<V> left = outside_range(x, y, u, v);
    if (!spare_lanes(left, x, y, u, v)) return re = im = V{}, left;
    const auto all = factors(x, y, u, v);
    const auto quotient = [&](TwoPart<V> n) {
      const V high = halve(value_of(n)).high, low = (n.high - high) + n.low;
      return all.inverse.high * high +
             (all.inverse.high * low + (high * all.inverse.low + low * all.inverse.low));
    };
    return re = quotient(all.re), im = quotient(all.im), left;
  }

  /// From 2^-459 to 2^400 no partial product overflows, and none that the result needs is
  /// subnormal: the caller's register may flush those.
  template <class V>
  static MaskOf<V> outside_range(V x, V y, V u, V v) {
    return any_magnitude_outside(0x1p-459, 0x1p400, x, y, u, v);
  }

  static int32_t special(double x, double y, double u, double v, double& re, double& im) {
    if (!outside_range(x, y, u, v)) {
      const auto all = factors(x, y, u, v);
      const Extended inverse = Extended{all.inverse.high} + all.inverse.low;
      const auto quotient = [=](TwoPart<double> n) {
        return static_cast<double>((Extended{n.high} + n.low) * inverse);
      };
      return re = quotient(all.re), im = quotient(all.im), EFN_STATUS_OK;
    }
    const bool all_plain = is_plain(x) && is_plain(y) && is_plain(u) && is_plain(v);
    if (all_plain) {
      wide_quotient(x, y, u, v, re, im);
      return any_infinite(re, im) ? EFN_STATUS_OVERFLOW : EFN_STATUS_OK;
    }
    // Through a product, a subnormal number is read as the register asks, and a NaN quieted.
    x *= 1.0, y *= 1.0, u *= 1.0, v *= 1.0;
    if (!all_finite(x, y) || !all_finite(u, v) || (u == 0 && v == 0)) {
      quotient_without_value(x, y, u, v, re, im);
    } else if (u == 0 || v == 0 || (x == 0 && y == 0)) {
      // One division for each part; a part that is 0 has the sign of its sum.
      re = x * u + y * v, im = y * u - x * v;
      if (u == 0) {
        if (y != 0) re = y / v;
        if (x != 0) im = x / -v;
      } else {
        if (x != 0) re = x / u;
        if (y != 0) im = y / u;
      }
    } else {
      wide_quotient(x, y, u, v, re, im);
    }
    return EFN_STATUS_OK;
  }

  static void wide_quotient(double x, double y, double u, double v, double& re, double& im) {
    const Extended inverse = 1 / (Extended{u} * u + Extended{v} * v);
    re = static_cast<double>(sum_of_products(x, u, y, v).high * inverse);
    im = static_cast<double>(sum_of_products(y, u, -x, v).high * inverse);
  }
};

/// In a block of 4 an element outside the range sends its neighbour to `special` with it, which may
/// change the last digit.
struct PairedHighQuotient : HighQuotient {
  static constexpr int block = 2;
};

}  // namespace

OZR_VECTOR_FUNCTION(c, Div, kernel<FloatQuotient>, kernel<FloatQuotient>, kernel<FastFloatQuotient>,
                    29.61f, 29.61f, 7.28f)
OZR_VECTOR_FUNCTION(z, Div, (kernel_with_own_rest<PairedHighQuotient, HighQuotient, 4>),
                    (kernel_with_own_rest<PairedHighQuotient, HighQuotient, 4>),
                    kernel<PlainQuotient>, 93.59f, 93.59f, 15.89f)

}  // namespace ozr
