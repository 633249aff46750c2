// x^(1/3), x^(-1/3) and x^(2/3) for doubles and floats.
//
// x = 2^(3k + s) m with 0 <= s < 3, 1 <= m < 2, and c the middle of the 64th part of the binade in
// which m lies:
//
//   x^(p/3) = 2^(p k)  (2^s c)^(p/3)  (1 + t)^(p/3),   t = m/c - 1,   |t| < 2^-7
//
// The second factor comes from a table, in two parts, the third from the binomial series; floats
// need fewer terms. The lower levels of floats need no table: from y near x^(-1/3)
//
//   x^(-1/3) = y (1 - e)^(-1/3),   e = 1 - x y^3
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dCbrt: 0.51 at 0x1.0808f45942aacp+2
//   sCbrt: low 1.3 at -0x1.6deb28p+38, high 0.5 at -0x1.080ea8p-103
//   dInvCbrt: 0.52 at 0x1.00089fa436aadp+114
//   sInvCbrt: low 1.3 at 0x1.0374eep+84, high 0.51 at 0x1.0c0968p+0
//   dPow2o3: 0.51 at -0x1.57fdaac57e63ap+691
//   sPow2o3: low 1.2 at 0x1.001084p-17, high 0.5 at 0x1.07feb2p+70
#include <limits>

#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/power/power_tables.h"

namespace ozr {
namespace {

// The rows hold (2^s c)^(p/3) in two parts, and 1/c; row 64 s + n is that of the part n.
struct CubeRoot {
  static constexpr int p = 1;
  static constexpr auto& rows = cube_root_rows;
  static constexpr const char* names[2] = {"vsCbrt", "vdCbrt"};
};
struct InverseCubeRoot {
  static constexpr int p = -1;
  static constexpr auto& rows = inverse_cube_root_rows;
  static constexpr const char* names[2] = {"vsInvCbrt", "vdInvCbrt"};
};
struct Power2o3 {
  static constexpr int p = 2;
  static constexpr auto& rows = power_2_3_rows;
  static constexpr const char* names[2] = {"vsPow2o3", "vdPow2o3"};
};

/// The coefficient of t^k in (1 + t)^(p/3).
template <class F>
consteval double binomial(int k) {
  long double c = 1;
  for (int i = 0; i < k; ++i) c *= (F::p / 3.0L - i) / (i + 1);
  return static_cast<double>(c);
}

/// value 2^exponent; the exponent is a two's complement.
template <class V>
struct Scaled {
  V value;
  BitsOf<V> exponent;
};

/// For positive normal numbers.
template <class F, bool for_float, class V>
Scaled<V> power_in_parts(V x) {
  // The bias of the exponent is a multiple of 3. 43691 / 2^17 is close enough to 1/3.
  const BitsOf<V> b = bits(x), e = b >> 52, quotient = multiply_low(e, BitsOf<V>{} + 43691) >> 17;
  const BitsOf<V> row = ((e - quotient * 3) << 6) + (b >> 46 & 63);
  const V m = significand(x);
  const V c = from_bits<V>((bits(m) >> 46 << 46) + (uint64_t{1} << 45));

  const auto [high, low, one_over_c] = look_up<V>(F::rows, row);
  const V t = (m - c) * one_over_c;
  V p = horner(t, binomial<F>(3), binomial<F>(2), binomial<F>(1));
  if constexpr (!for_float)
    p = horner(t, binomial<F>(7), binomial<F>(6), binomial<F>(5), binomial<F>(4)) * (t * t * t) + p;
  const V value = high + (low + high * (p * t));
  const BitsOf<V> k = quotient - 1023 / 3;
  return {value, F::p < 0 ? 0 - k : F::p == 1 ? k : k + k};
}

/// Positive finite numbers of any size.
template <class F>
double any_power(double x) {
  const bool small = x < 0x1p-1022;
  const auto [value, exponent] = power_in_parts<F, false>(small ? x * 0x1p54 : x);
  const int e = static_cast<int>(exponent) - (small ? 54 / 3 * F::p : 0);
  // Only the last factor rounds.
  return value * power_of_two<double>(e / 2) * power_of_two<double>(e - e / 2);
}

template <class F, class Real>
struct FixedPower {
  static constexpr bool is_double = std::is_same_v<Real, double>;
  static constexpr const char* name = F::names[is_double];
  static constexpr bool is_odd = F::p % 2 != 0;

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    const auto power = [](auto v) {
      using W = decltype(v);
      const auto [value, exponent] = power_in_parts<F, !is_double>(magnitude(v));
      return value * from_bits<W>(power_of_two_bits<W>(exponent));
    };
    if constexpr (is_double)
      r = power(x);
    else
      r = in_double(power, x);
    if constexpr (is_odd) r = with_sign_of(x, r);
    using Limits = std::numeric_limits<Real>;
    return outside(magnitude(x), Limits::min(), Limits::max());
  }

  static int32_t special(Real x, Real& r) {
    if (is_nan(x)) return r = quieted(x), EFN_STATUS_OK;
    // Where subnormal numbers are read as zeros, they count as such.
    const double wide = magnitude(static_cast<double>(x));
    int32_t status = EFN_STATUS_OK;
    if (wide == 0 || is_infinite(x)) {
      const bool vanishes = (wide == 0) == (F::p > 0);
      r = vanishes ? 0 : infinity<Real>;
      if (wide == 0 && F::p < 0) status = EFN_STATUS_SING;
    } else {
      r = static_cast<Real>(any_power<F>(wide));
    }
    if constexpr (is_odd) r = with_sign_of(x, r);
    return status;
  }
};

/// An estimate of x^(-1/3) within 1/28, by a division of the encoding by -3.
template <class V>
V inverse_cube_root_estimate(V x) {
  BitsOf<V> third = (bits(x) >> 2) + (bits(x) >> 4);  // 5/16, then nearer and nearer
  third += third >> 4;
  third += third >> 8;
  return from_bits<V>(0x54A1E010 - third);
}

/// (1 - e)^(-n/3) - 1
template <int n, class V>
V series(V e) {
  return e * horner(e, n * (n + 3) * (n + 6) / 162.0f, n * (n + 3) / 18.0f, n / 3.0f);
}

template <class F>
struct ShortPower : FixedPower<F, float> {
  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    constexpr int factors = F::p == 1 ? 2 : 1;  // y in the product
    const V size = magnitude(x);
    V y = inverse_cube_root_estimate(size);
    y += y * series<1>(1.0f - size * y * y * y);
    const V product = F::p < 0 ? y : F::p == 1 ? size * y * y : size * y;
    r = product + product * series<factors>(1.0f - size * y * y * y);
    if constexpr (F::p % 2 != 0) r = with_sign_of(x, r);
    using Limits = std::numeric_limits<float>;
    return outside(size, Limits::min(), Limits::max());
  }
};

}  // namespace

OZR_VECTOR_FUNCTION(d, Cbrt, (kernel<FixedPower<CubeRoot, double>>),
                    (kernel<FixedPower<CubeRoot, double>>), (kernel<FixedPower<CubeRoot, double>>),
                    18.95f, 22.91f, 18.95f)
OZR_VECTOR_FUNCTION(s, Cbrt, kernel<ShortPower<CubeRoot>>, (kernel<FixedPower<CubeRoot, float>>),
                    kernel<ShortPower<CubeRoot>>, 7.33f, 10.81f, 5.43f)
OZR_VECTOR_FUNCTION(d, InvCbrt, (kernel<FixedPower<InverseCubeRoot, double>>),
                    (kernel<FixedPower<InverseCubeRoot, double>>),
                    (kernel<FixedPower<InverseCubeRoot, double>>), 18.64f, 27.21f, 18.64f)
OZR_VECTOR_FUNCTION(s, InvCbrt, kernel<ShortPower<InverseCubeRoot>>,
                    (kernel<FixedPower<InverseCubeRoot, float>>),
                    kernel<ShortPower<InverseCubeRoot>>, 9.78f, 14.12f, 6.24f)
OZR_VECTOR_FUNCTION(d, Pow2o3, (kernel<FixedPower<Power2o3, double>>),
                    (kernel<FixedPower<Power2o3, double>>), (kernel<FixedPower<Power2o3, double>>),
                    20.6f, 23.3f, 15.2f)
OZR_VECTOR_FUNCTION(s, Pow2o3, kernel<ShortPower<Power2o3>>, (kernel<FixedPower<Power2o3, float>>),
                    kernel<ShortPower<Power2o3>>, 7.62f, 11.5f, 5.64f)

}  // namespace ozr
