// artanh x for doubles and floats.
//
//   artanh |x| = ln(y) / 2,  y = (1 + |x|) / (1 - |x|)
//
// and series for small |x|. Doubles at high accuracy carry y in two parts. Results take the sign of
// x.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dAtanh: low 4.7 at 0x1.319f1a0360d96p-1, high 0.53 at -0x1.fc1b90b63eb78p-4
//   sAtanh: low 3 at 0x1.3105a6p-1, high 0.9 at 0x1.80b57cp-1, fastest 2^-11.8 at
//     0x1.035012p-1
#include <limits>

#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/exp_log/natural_log.h"

namespace ozr {
namespace {

/// +-1, what lies beyond, and NaNs, which come back bit for bit.
template <class Real>
int32_t special_atanh(Real x, Real& r) {
  // The NaN test comes first: a NaN fails the comparison with 1 and would otherwise end as a
  // domain error.
  if (is_nan(x)) return r = x, EFN_STATUS_OK;
  if (magnitude(x) == 1) return r = with_sign_of(x, infinity<Real>), EFN_STATUS_SING;
  // What is left has |x| > 1, infinities included.
  return r = default_nan<Real>, EFN_STATUS_ERRDOM;
}

struct Low {
  static constexpr const char* name = "vdAtanh";
  static constexpr int32_t reported_last = EFN_STATUS_SING;

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    const V ax = magnitude(x), t = x * x;
    // t < 0.25 means |x| < 1/2. Where all lanes are small the logarithm is skipped, and ax only
    // fills value until the select replaces it.
    const MaskOf<V> small = t < 0.25;
    V value = every_lane(small) ? ax : by_log(ax);
    if (any_lane(small)) value = select(small, by_series(ax, t), value);
    r = with_sign_of(x, value);
    return magnitude_from(x, 1.0);
  }
  template <class V>
  static V by_series(V ax, V t) {
    const V tt = t * t;
    // The series is x + x (t/3 + t^2/5 + t^3/7 + ...). The even powers of t go to a and the odd
    // ones to b, two shorter chains in t^2 that do not wait for each other.
    const V a = horner(tt, 0.2128862170770687, 0.12468706040836422, 0.063139884330258716,
                       0.07697197490506015, 0.11111121527273669, 0.20000000002400825) *
                tt;
    const V b = horner(tt, -0.11819855517224416, 0.03013092226590423, 0.066107834295022941,
                       0.090906256103052155, 0.14285714062151056, 0.33333333333324355) *
                t;
    return (b + a) * ax + ax;
  }
  template <class V>
  static V by_log(V ax) {
    const V y = (1.0 + ax) / (1.0 - ax);
    const auto [m, k] = decompose(y);
    const V f = m - 1.0, g = f * f;
    // c has the odd and d the even powers of f in ln(1 + f) / 2 = f/2 - f^2/4 + f^3/6 - ... The
    // halving sits in the coefficients and in the factor of k, which is ln 2 / 2. For |x| = 0.6, y
    // is about 4 = 2^2, so f is near 0 and the result near 2 * 0.34657 = 0.693.
    const V c = horner(g, 2.7816347028679609e-05, 0.0014889851132156295, 0.010893010612736089,
                       0.028610071766309645, 0.043538265709368008, 0.055411788894960644,
                       0.071425042696063479, 0.099999978671605996, 0.16666666664948476,
                       0.49999999999999983) *
                f;
    const V d = horner(g, -0.00029584410016764194, -0.0047497988274306799, -0.019419484642754298,
                       -0.036812598710985946, -0.049403566590397546, -0.062473746357198857,
                       -0.083332997783152243, -0.12499999916885436, -0.24999999999985861) *
                g;
    return (d + c) + k * 0.34657359027997264;
  }
  static int32_t special(double x, double& r) { return special_atanh(x, r); }
};

struct High {
  static constexpr const char* name = "vdAtanh";

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    const V ax = magnitude(x);
    const MaskOf<V> small = ax < 0.125;
    V value = every_lane(small) ? ax : by_log(ax);
    if (any_lane(small)) value = select(small, by_series(ax), value);
    r = with_sign_of(x, value);
    return outside(ax, std::numeric_limits<double>::min(), 0x1.FFFFFp-1);
  }
  template <class V>
  static V by_log(V ax) {
    // The ordered sums need the greater term first, which holds for |x| up to 1.
    const TwoPart<V> over = ordered_sum(all_lanes<V>(1), ax),
                     under = ordered_sum(all_lanes<V>(1), -ax);
    const V inverse = 1.0 / under.high, y = over.high * inverse;
    const TwoPart<V> product = exact_product(y, under.high);
    // The remainder of the division, over - y * under. The high parts cancel first, so that the
    // small terms are not lost; times the inverse it becomes the low part of the quotient.
    const V rest = ((over.high - product.high) - product.low) + (over.low - y * under.low);
    return 0.5 * natural_log<V>({y, rest * inverse});
  }
  template <class V>
  static V by_series(V ax) {
    const V t = ax * ax;
    // With |x| < 1/8, t is below 2^-6, so the first term left out, t^9 / 19, is below 2^-58
    // relative to x.
    return ax + ax * (t * horner(t, one_over(17.0), one_over(15.0), one_over(13.0), one_over(11.0),
                                 one_over(9.0), one_over(7.0), one_over(5.0), one_over(3.0)));
  }
  static int32_t special(double x, double& r) {
    // Subnormal numbers are their own results, even where the registers flush them.
    if (bits(magnitude(x)) < bits(1.0)) return r = x, EFN_STATUS_OK;
    // The status is kept apart because r may still change: a NaN argument also gets the NaN below,
    // unlike at the other levels, while the infinities for +-1 stay.
    const int32_t status = special_atanh(x, r);
    // This level has a NaN of its own, with the sign of x.
    if (is_nan(r)) r = with_sign_of(x, from_bits<double>(0x7FFFFFFFFFFFFFFF));
    return status;
  }
};

// ---- Floats ----

template <class Level>
struct FloatAtanh {
  static constexpr const char* name = "vsAtanh";
  static constexpr int32_t reported_last = EFN_STATUS_SING;

  // Level::atanh sees magnitudes only and may give anything from 1 on, since special settles those
  // lanes.
  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    return r = with_sign_of(x, Level::atanh(magnitude(x))), magnitude_from(x, 1.0f);
  }
  static int32_t special(float x, float& r) { return special_atanh(x, r); }
};

struct FloatFast {
  template <class V>
  static V atanh(V ax) {
    const V t = ax * ax;
    const V small = (0.263935477f * t + 0.327951103f) * t * ax + ax;
    // An estimate replaces the division: a small relative error d in the quotient moves the result
    // by only about d / 2.
    const auto [m, k] = decompose<V>((1.0f + ax) * reciprocal_estimate(1.0f - ax));
    const V f = m - 1.0f;
    const V large =
        horner(f, 0.0204208214f, -0.0782667622f, 0.15290828f, -0.24844794f, 0.499970585f) * f +
        k * 0.346573591f;
    return select<V>(t < 0.25f, small, large);
  }
};

struct FloatLow {
  template <class V>
  static V atanh(V ax) {
    const V t = ax * ax;
    const V small =
        horner(t, 0.182304397f, 0.082126461f, 0.146749645f, 0.199777931f, 0.333337396f) * t * ax +
        ax;
    const auto [m, k] = decompose<V>((1.0f + ax) / (1.0f - ax));
    const V f = m - 1.0f;
    // As in the fast level, the coefficients are those of ln(1 + f) / 2, so nothing is halved
    // afterwards.
    const V large = horner(f, -0.00418130914f, 0.0217558239f, -0.0534713194f, 0.0884934142f,
                           -0.122402608f, 0.166366085f, -0.249986395f, 0.499999911f) *
                        f +
                    k * 0.346573591f;
    return select<V>(t < 0.25f, small, large);
  }
};

/// Up to 3/4 the argument is reduced by c = 11/16: artanh x = artanh c + artanh((x - c) / (1 - c
/// x)).
struct FloatHigh {
  template <class V>
  static V atanh(V ax) {
    const MaskOf<V> moved = magnitude_above(ax, 0.6f);
    const auto if_moved = [&](float value) { return select<V>(moved, all_lanes<V>(value), V{}); };
    const V c = if_moved(0.6875f);
    // Both signs are turned, so with c = 0 this is just ax and one series serves both cases. Moved
    // arguments give a small w: -0.149 at 0.6 and 0.129 at 0.75.
    const V w = (c - ax) / (ax * c - 1.0f), ww = w * w;
    const V p = horner(ww, 0.29331392f, -0.0929618105f, 0.149026588f, 0.100705765f, 0.143829495f,
                       0.19995752f, 0.333333969f) *
                ww;
    // artanh(11/16) = 0.8432 comes in two parts, the smaller added first.
    const V small = ((p * w + w) + if_moved(-1.47157397e-08f)) + if_moved(0.843199492f);

    // The same quotient (1 + x) / (1 - x), but from 1/2 on both ax + ax and 1 - ax are exact,
    // where 1 + ax would round. For 0.75: 1.5 / 0.25 + 1 = 7, hence k = 3 and m = 0.875.
    const V z = (ax + ax) / (1.0f - ax) + 1.0f;
    constexpr uint32_t root_of_half = 0x3F3504F3;
    const auto [m, k, place] = decompose_from(root_of_half, z);
    const V f = m - 1.0f;
    const V q =
        horner(f, -0.0387153104f, 0.0654851571f, -0.0664481521f, 0.070777975f, -0.083003372f,
               0.100015149f, -0.125009716f, 0.166666567f, -0.249999925f, 0.5f) *
        f;
    // ln 2 / 2 is split: the greater part, 22713 / 65536, has so few bits that its product with k
    // is exact.
    const V large = (q + k * 7.14303383e-07f) + k * 0.346572876f;
    return select<V>(magnitude_from(ax, 0.75f), large, small);
  }
};

}  // namespace

// Doubles use the low kernel for the fastest level too, so a change to Low reaches both.
OZR_VECTOR_FUNCTION(d, Atanh, kernel<Low>, kernel<High>, kernel<Low>, 41.91f, 47.9f, 41.91f)
OZR_VECTOR_FUNCTION(s, Atanh, kernel<FloatAtanh<FloatLow>>, kernel<FloatAtanh<FloatHigh>>,
                    kernel<FloatAtanh<FloatFast>>, 16.01f, 23.18f, 8.74f)

}  // namespace ozr
