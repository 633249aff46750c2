// sqrt(x) and 1/sqrt(x) for doubles and floats.
//
// The processor's roots are correctly rounded, at every level. Inverse roots refine its estimate
// of 1/sqrt(m), x = 4^k m, 1 <= m < 4. Floats do so in double precision; their fastest level is the
// estimate itself.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dSqrt: 0.5 at 0x1.edba3660ab185p-345
//   sSqrt: 0.5 at 0x1.fffff6p+13
//   dInvSqrt: 0.5 at 0x1.1a8000d5dbadep-690
//   sInvSqrt: 0.5 at 0x1.fb5a24p-82, fastest 2^-11.9 at 0x1.51eff6p+71
#include <limits>

#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/power/inverse_root.h"

namespace ozr {
namespace {

/// Where subnormal numbers are read as zeros, floats count as such, doubles do not.
template <class Real>
bool counts_as_zero(Real x) {
  return std::is_same_v<Real, double> ? is_zero(x) : x == 0;
}

template <class Real>
struct Root {
  static constexpr const char* name = std::is_same_v<Real, double> ? "vdSqrt" : "vsSqrt";

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    r = square_root(x);
    return test_tops([](auto top) { return top < 0; }, x);
  }

  static int32_t special(Real x, Real& r) {
    if (is_nan(x)) return r = quieted(x), EFN_STATUS_OK;
    if (counts_as_zero(x)) return r = with_sign_of(x, Real{0}), EFN_STATUS_OK;
    return r = default_nan<Real>, EFN_STATUS_ERRDOM;
  }
};

/// For positive normal numbers.
template <class V>
V inverse_root(V x) {
  constexpr uint64_t exponent = uint64_t{1} << 52;
  const BitsOf<V> b = bits(x);
  const V m = from_bits<V>(((b & (2 * exponent - 1)) ^ exponent) + bits(1.0));
  const V scale = from_bits<V>(1534 * exponent - ((b - exponent) >> 53 << 52));
  const auto [y, p] = inverse_root_of(halve(m));
  return (p * y + y) * scale;
}

double inverse_root_of_subnormal(double x) {
  const double scaled = x * 0x1p54;  // 0 where the registers read x as zero
  return scaled == 0 ? infinity<double> : inverse_root(scaled) * 0x1p27;
}
float inverse_root_of_subnormal(float x) { return static_cast<float>(1 / square_root(double{x})); }

template <class Real>
struct InverseRoot {
  static constexpr const char* name = std::is_same_v<Real, double> ? "vdInvSqrt" : "vsInvSqrt";

  template <class V>
  static MaskOf<V> not_normal(V x) {
    using Limits = std::numeric_limits<Real>;
    return outside(x, Limits::min(), Limits::max());
  }

  static int32_t special(Real x, Real& r) {
    if (is_nan(x)) return r = quieted(x), EFN_STATUS_OK;
    if (counts_as_zero(x)) return r = with_sign_of(x, infinity<Real>), EFN_STATUS_SING;
    if (top_of(x) < 0) return r = default_nan<Real>, EFN_STATUS_ERRDOM;
    return r = x == infinity<Real> ? 0 : inverse_root_of_subnormal(x), EFN_STATUS_OK;
  }
};

struct DoubleInverseRoot : InverseRoot<double> {
  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    return r = inverse_root(x), not_normal(x);
  }
};

struct LowFloatInverseRoot : InverseRoot<float> {
  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    const auto refined = [](auto m, auto y) {
      const auto e = m * y * y - 1.0;
      return y + y * (e * (0.375 * e - 0.5));
    };
    return r = in_double(refined, x, inverse_root_estimate(x)), not_normal(x);
  }
};

/// Zeros are reported before negative numbers.
struct HighFloatInverseRoot : LowFloatInverseRoot {
  static constexpr int32_t reported_last = EFN_STATUS_ERRDOM;
};

struct FastFloatInverseRoot : InverseRoot<float> {
  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    return r = inverse_root_estimate(x), not_normal(x);
  }
};

}  // namespace

OZR_VECTOR_FUNCTION(d, Sqrt, kernel<Root<double>>, kernel<Root<double>>, kernel<Root<double>>,
                    13.97f, 17.54f, 10.41f)
OZR_VECTOR_FUNCTION(s, Sqrt, kernel<Root<float>>, kernel<Root<float>>, kernel<Root<float>>, 2.58f,
                    5.55f, 2.07f)
OZR_VECTOR_FUNCTION(d, InvSqrt, kernel<DoubleInverseRoot>, kernel<DoubleInverseRoot>,
                    kernel<DoubleInverseRoot>, 11.26f, 13.53f, 11.26f)
OZR_VECTOR_FUNCTION(s, InvSqrt, kernel<LowFloatInverseRoot>, kernel<HighFloatInverseRoot>,
                    kernel<FastFloatInverseRoot>, 2.29f, 3.91f, 1.33f)

}  // namespace ozr
