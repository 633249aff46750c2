// ln(1 + x) for doubles and floats.
//
// 1 + x is kept as w + t: w the rounded sum, t what it misses. Then with w = 2^k m
//
//   ln(1 + x) = k ln 2 - ln R + ln(1 + u),   1 + u = (w + t) R / 2^k
//
// where R is an integer near 1/m in the scale of the table, from the processor's estimate; the
// table holds the logarithms of all R. Low and high accuracy cut w to so few bits that its product
// with R is exact, but next to 0, where R is a power of two. The high-accuracy levels carry u and
// the logarithms in two parts. The faster float levels need no table: m is taken from 2/3 to 4/3, u
// = m - 1.
//
// The sign of x is set in the results, so that -0 gives -0 (but not by the fastest double level).
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dLog1p: low 2.6 at 0x1.fff020c0db011p-12, high 0.74 at -0x1.fd975fe0dacfp-11, fastest
//     2^-31.5 at -0x1.1fc1dbbb458p-10
//   sLog1p: low 1.9 at 0x1.559e96p-2, high 1 at 0x1.d91f5p+121, fastest 2^-12.8 at
//     0x1.555ae4p-2
#include <utility>

#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/exp_log/log1p_tables.h"
#include "vector_math/exp_log/natural_log.h"

namespace ozr {
namespace {

/// 1 + x as a rounded sum and the rest.
template <class V>
struct OnePlus {
  V w, t;
};

/// With cut_places, the sum gives up so many of its last bits to the rest, unless |x| < full_below.
template <int cut_places = 0, double full_below = 0.0, class V>
OnePlus<V> one_plus(V x) {
  const V one = all_lanes<V>(1), large = larger(x, one), small = smaller(one, x);
  V w = large + small;
  if constexpr (cut_places > 0) {
    const V cut = from_bits<V>(bits(w) & ~((BitsOf<RealOf<V>>{1} << cut_places) - 1));
    w = select(magnitude_from(x, RealOf<V>(full_below)), cut, w);
  }
  return {w, (large - w) + small};
}

/// Lanes with x <= -1 or x >= limit, and NaNs.
template <class V>
MaskOf<V> beyond(V x, RealOf<V> limit) {
  const int32_t first = top_of(limit), minus_one = top_of(RealOf<V>{-1});
  return test_tops([=](auto top) { return (top >= first) | ((top >= minus_one) & (top < 0)); }, x);
}

/// Finishes what is beyond. Far out ln(1 + x) is taken from w = 1 + x, rounded, by the 64 rows of a
/// table.
template <class Scheme, class Real>
int32_t special_log1p(Real x, Real& r) {
  const Real w = x + 1;
  if (is_nan(x)) return r = quieted(x), EFN_STATUS_OK;
  if (w == infinity<Real>) return r = w, EFN_STATUS_OK;
  if (w == 0) return r = -infinity<Real>, EFN_STATUS_SING;
  if (w < 0) return r = default_nan<Real>, EFN_STATUS_ERRDOM;

  const auto [m, k] = decompose(w);
  const auto [rcp, high, low] = look_up<Real>(Scheme::table, bits(m + Scheme::row_addend) & 127);
  const Real m_high = round_by_adding(m, Scheme::cut_addend).value;
  const Real y_high = m_high * rcp - 1, y_low = rcp * (m - m_high), u = y_high + y_low;
  const Real logs_low = (k * ln_2_low<Real> + low) + y_low;
  const Real logs_high = (k * ln_2_high<Real> + high) + y_high;
  return r = logs_high + (u * u * Scheme::series(u) + logs_low), EFN_STATUS_OK;
}

// ---- Doubles ----

/// w = 2^(e - 1013) m', m' R - 1 = a, and t in the same scale.
template <class V>
struct ByReciprocal {
  V a, t, r;
  BitsOf<V> exponent;  // e, the biased exponent of w
};

template <class V>
ByReciprocal<V> by_reciprocal(OnePlus<V> y) {
  // Without its sign, so that R is in the table for every w.
  const V m = significand(y.w, 0x1p-10);
  const V r = nearest_integer(reciprocal_estimate(m)).value;
  const V scale = from_bits<V>(0x7F40000000000000 - (bits(y.w) & exponent_field<V>));
  return {m * r - 1.0, y.t * (scale * r), r, (bits(y.w) & exponent_field<V>) >> 52};
}

constexpr double c2 = -0.49999999999988803, c3 = 0.33333333333308374, c4 = -0.2500003054940248,
                 c5 = 0.2000003665949424;

template <class V>
BitsOf<V> row_of(V r) {
  return (bits(r) - bits(512.0)) >> 43;
}

/// k ln 2; rows of R above 724 belong to the next power of two.
template <class V>
V whole_part(const ByReciprocal<V>& y) {
  const V k = select<V>(y.r > 724.0, all_lanes<V>(1023), all_lanes<V>(1022));
  return (whole_number<V>(y.exponent) - k) * ln_2<V>;
}

struct Log1pFast {
  template <class V>
  static V log1p(V x) {
    const auto y = by_reciprocal(one_plus(x));
    const V u = y.t + y.a;
    return (c3 * u + c2) * (u * u) +
           ((u + look_up<V>(log1p_fast_512, row_of(y.r))) + whole_part(y));
  }
};

/// The cut leaves 43 bits.
template <class V>
OnePlus<V> cut_one_plus(V x) {
  return one_plus<10, 0x1p-31>(x);
}

template <class V>
V tail(V u) {
  const V uu = u * u;
  return ((c5 * u + c4) * uu + (c3 * u + c2)) * uu;
}

struct Log1pLow {
  template <class V>
  static V log1p(V x) {
    const auto y = by_reciprocal(cut_one_plus(x));
    const V u = y.t + y.a;
    const V sum = ((tail(u) + u) + look_up<V>(log1p_fast_512, row_of(y.r))) + whole_part(y);
    return with_sign_of(x, sum);
  }
};

struct Log1pHigh {
  template <class V>
  static V log1p(V x) {
    constexpr double ln2_high = 0.6931471805582987, ln2_low = 1.6465949582866463e-12;
    const auto y = by_reciprocal(cut_one_plus(x));
    const V u = y.a + y.t, u_low = y.t - (u - y.a);
    const auto [high, low] = look_up<V>(log1p_parts_512, row_of(y.r));
    const V e = whole_number<V>(y.exponent);
    const V logs_high = e * ln2_high + high, logs_low = e * ln2_low + low;
    const V sum = logs_high + u, sum_error = u - (sum - logs_high);
    return with_sign_of(x, sum + (sum_error + (tail(u) + (logs_low + u_low))));
  }
};

struct DoubleFarScheme {
  static constexpr auto& table = ln_parts_64;
  static constexpr double row_addend = 70368744177665.0, cut_addend = 2097152.0;
  static double series(double u) {
    return horner(u, -0.1250214602960357, 0.1428756883852146, -0.1666666651884978,
                  0.19999999911565072, -0.25000000000003386, 0.33333333333334386, -0.5);
  }
};

template <class Level>
struct DoubleLog1p {
  static constexpr const char* name = "vdLog1p";

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    r = Level::log1p(at_most(0x1p1013, x));  // beyond, the scale leaves the range
    return beyond(x, 0x1p1013);
  }
  static int32_t special(double x, double& r) { return special_log1p<DoubleFarScheme>(x, r); }
};

// ---- Floats ----

/// w = 2^k m with m from 2/3 to 4/3; u = m - 1 and what t adds, and k.
template <class V>
std::pair<V, V> centred_one_plus(V x) {
  const auto [w, t] = one_plus(x);
  const auto [m, k, place] = decompose_from(two_thirds, w);
  const V scale = from_bits<V>(bits(1.0f) - (place & 0xFF800000));  // 2^-k
  return {(m - 1.0f) + t * scale, k};
}

struct FloatLog1pFast {
  static constexpr float far = 0x1p127f;
  template <class V>
  static V log1p(V x) {
    const auto [u, k] = centred_one_plus(x);
    const V p =
        horner(u, 0.2198837250471115f, -0.2674025893211365f, 0.33289623260498047f, -0.5f) * u * u +
        u;
    return k * ln_2<V> + p;
  }
};

struct FloatLog1pLow {
  static constexpr float far = 0x1p127f;
  template <class V>
  static V log1p(V x) {
    const auto [u, k] = centred_one_plus(x);
    const V p = horner(u, 0.13820238411426544f, -0.15122179687023163f, 0.14042308926582336f,
                       -0.1647232621908188f, 0.20007920265197754f, -0.2500423789024353f,
                       0.3333326578140259f, -0.5f) *
                    u * u +
                u;
    return k * ln_2<V> + p;
  }
};

struct FloatLog1pHigh {
  static constexpr float far = 0x1.000002p118f;
  template <class V>
  static V log1p(V x) {
    constexpr float ln2_high = 0.693145751953125f, ln2_low = 1.4285906217992306e-06f;
    const auto [w, t] = one_plus<8, 0x1p-12>(at_most(far, x));
    const V m = significand(w, 0x1p-8f);
    const V r = nearest_integer(reciprocal_estimate(m)).value;
    const V scaled_r = from_bits<V>(0x7B000000 - (bits(w) & exponent_field<V>)) * r;
    const V a = w * scaled_r - 1.0f, t_scaled = t * scaled_r;
    const V u = a + t_scaled, u_low = t_scaled - (u - a);

    const auto [high, low] = look_up<V>(log1p_parts_128f, (bits(r) - bits(128.0f)) >> 16);
    const V e = whole_number<V>((bits(w) & exponent_field<V>) >> 23);
    const V logs_high = e * ln2_high + high, logs_low = e * ln2_low + low;
    const V sum = logs_high + u, sum_error = u - (sum - logs_high);
    const V series = (0.33333757519721985f * u + -0.5000032186508179f) * (u * u);
    return sum + ((logs_low + sum_error) + (series + u_low));
  }
};

struct FloatFarScheme {
  static constexpr auto& table = ln_parts_64f;
  static constexpr float row_addend = 131073.0f, cut_addend = 8192.0f;
  static float series(float u) {
    return horner(u, -0.12502145767211914f, 0.14287568628787994f, -0.1666666716337204f,
                  0.20000000298023224f, -0.25f, 0.3333333432674408f, -0.5f);
  }
};

template <class Level>
struct FloatLog1p {
  static constexpr const char* name = "vsLog1p";

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    r = with_sign_of(x, Level::log1p(x));
    return beyond(x, Level::far);
  }
  static int32_t special(float x, float& r) { return special_log1p<FloatFarScheme>(x, r); }
};

}  // namespace

OZR_VECTOR_FUNCTION(d, Log1p, kernel<DoubleLog1p<Log1pLow>>, kernel<DoubleLog1p<Log1pHigh>>,
                    kernel<DoubleLog1p<Log1pFast>>, 21.0f, 24.0f, 18.0f)
OZR_VECTOR_FUNCTION(s, Log1p, kernel<FloatLog1p<FloatLog1pLow>>, kernel<FloatLog1p<FloatLog1pHigh>>,
                    kernel<FloatLog1p<FloatLog1pFast>>, 8.56f, 12.95f, 6.71f)

}  // namespace ozr
