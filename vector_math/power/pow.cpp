// a^b for doubles and floats, b an array or one number.
//
// High accuracy. With a = 2^k m, r near c/m from a table, and c a number of 23 bits near log2 e,
//
//   log2 a = k - log2(r/c) + log2(1 + v/c),   v = r m - c
//   b log2 a = N/128 + t,                     |t| <= 1/256
//   a^b = 2^(N/128) 2^t
//
// The leading term of log2(1 + v/c) is v itself, and the logarithm and its product with b are kept
// in two parts. Floats take the same way in double precision, with one part.
//
// The fastest levels compute e^(b ln a) in the precision of the array.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dPow: 1.1 at 0x1.00210383559bdp+0, 0x1.448a4f9646bf2p+20, fastest 2^-22.0 at
//     0x1.ff6fff00a2aefp-1, 0x1.3a711904e6901p+19
//   sPow: 0.5 at 0x1.019fd2p+0, -0x1.7ac148p+12, fastest 2^-11.4 at 0x1.555ea6p+0,
//     -0x1.1d68f4p+8
#include <array>
#include <cstring>
#include <limits>

#include "numeric/two_part.h"
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/exp_log/exp_reduction.h"
#include "vector_math/exp_log/exp_tables.h"
#include "vector_math/exp_log/natural_log.h"
#include "vector_math/power/short_power.h"

namespace ozr {
namespace {

/// The rows begin half their width below 3/4, so that 1 is the middle of its row.
constexpr uint64_t first_row = bits(0.75) - (uint64_t{1} << 41);

/// a = 2^k m, m from 3/4 to 3/2, and the row of m in the tables.
template <class V>
struct Split {
  V m, k;
  RowField<BitsOf<V>, 10, 42> j;
};
template <class V>
Split<V> split(V a) {
  const auto [m, k, place] = decompose_from(first_row, a);
  return {m, k, {place}};
}

/// log2 a, for positive normal a, with an error near 2^-70. The high part has 26 bits. Adds shift.
template <class V, class... Shift>
TwoPart<V> log2_in_parts(V a, Shift... shift) {
  const auto [m, exponent, j] = split(a);
  const V k = (exponent + ... + shift);
  // The low part has a table of its own: it is needed last, and rows of two are found sooner.
  const auto [r, log_high] = look_up<V>(log2_high_1024, j);
  const V log_low = look_up<V>(log2_low_1024, j);
  // Exact: r has 23 bits and the high part of m 30.
  const V m_high = from_bits<V>(bits(m) & ~uint64_t{0x7FFFFF});
  const V u = m_high * r - power_scale, u_low = (m - m_high) * r, v = u + u_low;
  const V tail = horner(v, -0.026667131649815552, 0.046167041872023737, -0.083256194960726712,
                        0.16015105075297303, -0.3465736568077919, 9.5979350332335112e-08) *
                 v;
  const V whole = k + log_high, high = halve(((whole + u) + u_low) + tail).high;
  return {high, (((whole - high) + u) + u_low) + (tail + log_low)};
}

/// b log2 a = n / 128 + t where n is a two's complement.
template <class V>
struct Exponent {
  V t;
  BitsOf<V> n;
  V leading;  // most of the product
};

template <class V>
Exponent<V> exponent_of(TwoPart<V> log2_a, V b) {
  const auto [b_high, b_low] = halve(b);
  const V leading = b_high * log2_a.high;  // exact
  const auto [steps, n] = round_by_adding(leading, 0x1.8p45);
  return {(b_low * log2_a.high + b * log2_a.low) + (leading - steps), n, leading};
}

/// 2^(j/128 + t), j = n mod 128.
template <class V>
TwoPart<V> exp2_in_parts(const Exponent<V>& x) {
  const V p = horner(x.t, 0.0013333561061478203, 0.009618132051498045, 0.055504108664820466,
                     0.24022650695908945, 0.6931471805599453) *
              x.t;
  const auto [high, low] = look_up<V>(exp2_parts_128, row_field<7>(x.n));
  return {high, high * p + low};
}

/// a^b for any positive a and finite b. Overflow and underflow are no errors.
template <class V>
V any_size_power(V a, V b) {
  // A subnormal a as a count of 2^-1074: arithmetic with such numbers stops the processor for long.
  const MaskOf<V> subnormal_base = test_tops([](auto top) { return top < 0x00100000; }, a);
  const TwoPart<V> log2_a = log2_in_parts(select<V>(subnormal_base, whole_number<V>(bits(a)), a),
                                          select<V>(subnormal_base, all_lanes<V>(-1074), V{}));
  const V exponent = log2_a.high * b;
  const Exponent<V> x = exponent_of(log2_a, b);
  const TwoPart<V> value = exp2_in_parts(x);
  // value 2^m, m = n >> 7. Products that leave the range stop the processor for long, so what lies
  // farther out takes no part in them.
  const BitsOf<V> m = x.n >> 7;
  const MaskOf<V> low = exponent < -1000.0, high = exponent >= 1025.0;
  const V quarter = from_bits<V>(bits(value_of(value)) + ((m - 2) << 52));
  V r = 4.0 * zero_where<V>(low, select<V>(high, all_lanes<V>(infinity<double>), quarter));
  if (any_lane(low)) {
    const V last_places = from_bits<V>(power_of_two_bits<V>(m + 1074));
    const V scale = select<V>(both(low, exponent >= -1080.0), last_places, V{});
    r = select<V>(low, from_last_places<V>({value.high * scale, value.low * scale}), r);
    r = zero_where<V>(exponent < -1080.0, r);
  }
  return r;
}

/// The same for floats, all of which are normal numbers among the doubles.
template <class V>
V any_size_float_power(V a, V b) {
  const auto power = [](auto a, auto b) {
    const auto [m, k, row] = split(a);
    return short_power(m, k, row, b);
  };
  return in_double(power, a, b);
}
inline float any_size_power(float a, float b) { return any_size_float_power(a, b); }
inline Float4 any_size_power(Float4 a, Float4 b) { return any_size_float_power(a, b); }

/// From the next number on all are whole.
template <class Real>
constexpr Real largest_broken = from_bits<Real>(bits(all_whole<Real>) - 1);

/// Whether b, which is not 0, is an odd, an even or no integer. It goes by the bits, since it also
/// runs where the caller's registers may trap or flush.
enum class Whole { no, odd, even };
Whole whole_kind(double b) {
  const int exponent = static_cast<int>(bits(magnitude(b)) >> 52) - 1023;
  if (exponent < 0 || !is_finite(b)) return Whole::no;
  if (exponent > 52) return Whole::even;
  // The significand from the digit of the ones on, which comes first, and the fraction behind it.
  const uint64_t from_ones = (bits(b) | uint64_t{1} << 52) << (11 + exponent);
  if (from_ones << 1 != 0) return Whole::no;
  return from_ones != 0 ? Whole::odd : Whole::even;
}

/// Any a and b.
int32_t any_power(double a, double b, double& r) {
  const bool negative = top_of(a) < 0;
  const Whole kind = whole_kind(b);
  if (a == 1 || is_zero(b)) return r = 1, EFN_STATUS_OK;
  if (negative && kind == Whole::no && a != 0 && is_finite(a) && is_finite(b))
    return r = default_nan<double>, EFN_STATUS_ERRDOM;
  if (is_nan(a) || is_nan(b)) return r = a + b, EFN_STATUS_OK;
  const double sign = negative && kind == Whole::odd ? -1 : 1, size = magnitude(a);
  if (a == 0)
    return r = sign * (b < 0 ? infinity<double> : 0), b < 0 ? EFN_STATUS_ERRDOM : EFN_STATUS_OK;
  if (is_infinite(b) && size == 1) return r = 1, EFN_STATUS_OK;
  if (is_infinite(a) || is_infinite(b))
    return r = sign * ((size > 1) == (b > 0) ? infinity<double> : 0), EFN_STATUS_OK;
  return r = any_size_power(size, b) * sign, EFN_STATUS_OK;
}

// A level gives the powers of positive normal numbers, and the lanes where these leave its range.

struct High {
  template <class V>
  static MaskOf<V> power(V a, V b, V& r) {
    const Exponent<V> x = exponent_of(log2_in_parts(a), b);
    r = from_bits<V>(bits(value_of(exp2_in_parts(x))) + (x.n >> 7 << 52));
    // Up to 0.002 of the exponent lies behind its leading part: the table's logarithms are halved.
    return magnitude_from(x.leading, 1021.99);
  }
};

/// The fastest level of floats: e^(b ln a) by polynomials. Those of e^t differ between Pow and
/// Powx.
template <bool one_exponent>
struct FastFloat {
  template <class V>
  static MaskOf<V> power(V a, V b, V& r) {
    const auto [f, k] = centre(a);
    const V p = horner(f, 0.16719454526901245f, -0.18974027037620544f, 0.19861888885498047f,
                       -0.24908088147640228f, 0.3333512246608734f, -0.5f) *
                    f * f +
                f;
    const V x = (k * ln_2_high<V> + (k * ln_2_low<V> + p)) * b;
    constexpr Reduction<float> by_ln2 = {0, ln_2<float>};
    const auto [t, n] = reduce<by_ln2>(x);
    const V q = one_exponent ? horner(t, 0.16817329823970795f, 0.5050233006477356f,
                                      0.9999396204948425f, 0.9999244809150696f)
                             : horner(t, 0.16541928052902222f, 0.5037053823471069f,
                                      1.0001180171966553f, 1.0f);
    r = from_bits<V>(bits(q) + (n << 23));
    return magnitude_above(x, 87.30078f);
  }
};

template <class Real>
using Accurate = std::conditional_t<std::is_same_v<Real, double>, High, FloatPower>;
template <class Level>
constexpr bool is_fastest = false;
template <>
constexpr bool is_fastest<FastPower> = true;
template <bool one_exponent>
constexpr bool is_fastest<FastFloat<one_exponent>> = true;

/// What one exponent for the whole array does to negative numbers. Those of the other kinds have a
/// last place that tells it, and no register reads them as 0.
enum class Exponents { any, broken, odd, even };

template <class Level, class Real, Exponents exponents = Exponents::any>
struct Power {
  static constexpr const char* name = std::is_same_v<Real, double> ? "vdPow" : "vsPow";
  static constexpr int packs = 1;
  static constexpr int32_t failure = EFN_STATUS_ERRDOM;

  /// Which of the negative numbers have no power.
  template <class V>
  static MaskOf<V> without_power(MaskOf<V> negative, V size_b) {
    if constexpr (exponents == Exponents::any)
      return both(negative, round_by_adding(size_b, all_whole<Real>).value != size_b);
    return exponents == Exponents::broken ? negative : MaskOf<V>{};
  }
  /// |a|^b with the sign of a where b is odd.
  template <class V>
  static V with_sign(V a, V size_b, V r) {
    if constexpr (exponents == Exponents::odd) return flip_sign(r, bits(a));
    if constexpr (exponents != Exponents::any) return r;
    const auto [whole, integer] = round_by_adding(size_b, all_whole<Real>);
    const BitsOf<V> odd = integer << (sizeof(Real) * 8 - 1);
    return flip_sign(r, bits(zero_where<V>(whole != size_b, a)) & odd);
  }

  /// Ends as soon as it can: with positive normal numbers whose powers are in range, then with
  /// negative ones, then with anything.
  template <class V>
  static LeftOver<V> ordinary(V a, V b, V& r) {
    using Limits = std::numeric_limits<Real>;
    const V size = magnitude(a), size_b = magnitude(b), nan = all_lanes<V>(default_nan<Real>);
    MaskOf<V> beyond = Level::power(size, b, r);
    // This level keeps all within its range, even what has infinite exponents.
    if constexpr (std::is_same_v<Level, FloatPower> && exponents == Exponents::any)
      beyond = magnitude_from(b, infinity<Real>);
    const MaskOf<V> other = either(outside(a, Limits::min(), Limits::max()), beyond);
    if (!any_lane(other)) return {other, other};

    MaskOf<V> special{};
    if constexpr (exponents == Exponents::any)
      special = both(other, outside(size_b, Limits::min(), largest_broken<Real>));
    const auto is_negative = [](auto top) { return top < 0; };
    MaskOf<V> unusual = either(outside(size, Limits::min(), Limits::max()), special),
              negative = other;  // where nothing is unusual
    if constexpr (is_fastest<Level>) {
      // Negative numbers are left to the accurate formula, too.
      negative = test_tops(is_negative, a);
      const MaskOf<V> left = both(other, negated(either(unusual, without_power(negative, size_b))));
      beyond = MaskOf<V>{};
      if (any_lane(left)) {
        V power;
        beyond = both(left, Accurate<Real>::power(size, b, power));
        r = select(left, power, r);
      }
    }
    unusual = either(unusual, beyond);
    if (!any_lane(unusual)) {
      const MaskOf<V> failed = without_power(negative, size_b);
      return r = select(failed, nan, with_sign(a, size_b, r)), LeftOver<V>{unusual, failed};
    }
    if constexpr (!is_fastest<Level>) negative = test_tops(is_negative, a);
    const MaskOf<V> zero = a == Real(0), end = either(zero, size == infinity<Real>);
    special = either(special, unordered(a, a));
    const MaskOf<V> finished = either(special, end);
    const MaskOf<V> failed = both(without_power(negative, size_b), negated(finished));
    const MaskOf<V> extreme = both(either(size < Limits::min(), beyond), negated(finished));
    if (any_lane(extreme)) r = select(extreme, any_size_power(size, b), r);
    // 0 to a negative exponent is infinite, and an error.
    const MaskOf<V> inverted = b < Real(0), poles = both(zero, inverted, negated(special));
    const V limit = zero_where<V>(zero ^ inverted, all_lanes<V>(infinity<Real>));
    r = with_sign(a, size_b, select(end, limit, r));
    return r = select(failed, nan, r), LeftOver<V>{special, either(failed, poles)};
  }
  static int32_t special(Real a, Real b, Real& r) {
    double wide;
    const int32_t status = any_power(a, b, wide);
    return r = static_cast<Real>(wide), status;
  }
};

// ---- One exponent for the whole array ----

template <class Level, class Real, Exponents exponents>
struct PowerWithOne : Power<Level, Real, exponents> {
  static constexpr const char* name = std::is_same_v<Real, double> ? "vdPowx" : "vsPowx";
};

/// Exponents with functions of their own, which report under their own names.
template <class Real>
struct OwnFunction {
  Real exponent;
  void (*const* kernels)(int32_t, const Real*, Real*);
};
template <class Real>
constexpr OwnFunction<Real> own_functions[7] = {};
#define OZR_OWN_FUNCTIONS(P, T)                                                                  \
  template <>                                                                                    \
  constexpr OwnFunction<T> own_functions<T>[7] = {{-1, ozr_efn_kernel_##P##Inv_ttab},            \
                                                  {0.5, ozr_efn_kernel_##P##Sqrt_ttab},          \
                                                  {-0.5, ozr_efn_kernel_##P##InvSqrt_ttab},      \
                                                  {T{1} / 3, ozr_efn_kernel_##P##Cbrt_ttab},     \
                                                  {-T{1} / 3, ozr_efn_kernel_##P##InvCbrt_ttab}, \
                                                  {T{2} / 3, ozr_efn_kernel_##P##Pow2o3_ttab},   \
                                                  {1.5, ozr_efn_kernel_##P##Pow3o2_ttab}};
OZR_OWN_FUNCTIONS(d, double)
OZR_OWN_FUNCTIONS(s, float)
#undef OZR_OWN_FUNCTIONS

template <int exponent, bool balanced>
struct Product {
  template <class V>
  static void ordinary(V a, V& r) {
    const V square = a * a;
    if constexpr (exponent == 2) r = square;
    if constexpr (exponent == 3) r = square * a;
    if constexpr (exponent == 4) r = balanced ? square * square : square * a * a;
  }
};

/// a^0. The fastest formulas miss 1, for all positive normal numbers by the same.
template <class Level>
struct Zeroth {
  template <class V>
  static void ordinary(V a, V b, V& r) {
    using Limits = std::numeric_limits<RealOf<V>>;
    const V one = all_lanes<V>(1);
    V value = one;
    if constexpr (is_fastest<Level>) Level::power(one, b, value);
    r = select(outside(a, Limits::min(), Limits::max()), one, value);
  }
};

template <KernelSlot slot, class Level, class Real>
void power_with_one(int32_t n, const Real* a, Real b, Real* r) {
  if (b == 1) {
    if (n > 0) std::memmove(r, a, sizeof *r * static_cast<size_t>(n));
    return;
  }
  for (const auto& [exponent, kernels] : own_functions<Real>) {
    // The low level of floats takes the reciprocal of the high one.
    const bool high = exponent == -1 && std::is_same_v<Real, float> && slot == la_slot;
    if (b == exponent) return kernels[high ? ha_slot : slot](n, a, r);
  }
  if (is_zero(b)) return kernel_with_one_second<Zeroth<Level>>(n, a, b, r);

  // Longer products round too often for high accuracy.
  const Real size = magnitude(b);
  const bool multiplied = slot == ha_slot ? b == 2 : size == 2 || size == 3 || size == 4;
  if (!multiplied) {
    const auto general = [=]<Exponents exponents>() {
      kernel_with_one_second<PowerWithOne<Level, Real, exponents>>(n, a, b, r);
    };
    // Tiny exponents may be read as 0.
    if (outside(size, std::numeric_limits<Real>::min(), largest_broken<Real>))
      return general.template operator()<Exponents::any>();
    const Whole kind = whole_kind(b);
    if (kind == Whole::no) return general.template operator()<Exponents::broken>();
    if (kind == Whole::odd) return general.template operator()<Exponents::odd>();
    return general.template operator()<Exponents::even>();
  }
  if (size == 2) kernel<Product<2, false>>(n, a, r);
  if (size == 3) kernel<Product<3, false>>(n, a, r);
  if (size == 4) kernel<Product<4, std::is_same_v<Real, float> && slot == la_slot>>(n, a, r);
  if (b < 0) own_functions<Real>[0].kernels[ha_slot](n, r, r);  // inverts them
}

}  // namespace

OZR_VECTOR_FUNCTION(d, Pow, (kernel<Power<High, double>>), (kernel<Power<High, double>>),
                    (kernel<Power<FastPower, double>>), 43.34f, 46.08f, 27.17f)
OZR_VECTOR_FUNCTION(s, Pow, (kernel<Power<FloatPower, float>>), (kernel<Power<FloatPower, float>>),
                    (kernel<Power<FastFloat<false>, float>>), 24.59f, 24.87f, 11.64f)
OZR_VECTOR_FUNCTION(d, Powx, (power_with_one<la_slot, High>), (power_with_one<ha_slot, High>),
                    (power_with_one<ep_slot, FastPower>), 43.34f, 46.08f, 27.17f)
OZR_VECTOR_FUNCTION(s, Powx, (power_with_one<la_slot, FloatPower>),
                    (power_with_one<ha_slot, FloatPower>),
                    (power_with_one<ep_slot, FastFloat<true>>), 23.96f, 24.01f, 11.64f)

}  // namespace ozr
