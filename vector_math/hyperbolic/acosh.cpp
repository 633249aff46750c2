// arcosh x for doubles and floats.
//
//   arcosh x = ln(x + sqrt(x^2 - 1)),  ln 2x for large x
//   arcosh(1 + t) = sqrt(2t) (1 - t/12 + 3t^2/160 - ...) next to 1
//
// High accuracy carries x^2 - 1, its root and their sum in two parts; for floats it computes in
// doubles.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dAcosh: low 3.7 at 0x1.74fe8cdf168e6p+0, high 0.51 at 0x1.71b3fcb23ed17p+26
//   sAcosh: 0.5 at 0x1.2da6a6p+83, fastest 2^-12.3 at 0x1.fe991p+0
#include <limits>

#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/exp_log/natural_log.h"
#include "vector_math/hyperbolic/hyperbolic_tables.h"

namespace ozr {
namespace {

/// ln(x 2^shift) by 256 rows.
template <class V>
V log_by_rows(V x, double shift = 0) {
  const auto [high, low, inverse] = look_up<V>(ln_rows_256, row_field<8, 44>(bits(x)));
  const auto [m, k] = decompose(x, shift);
  const V q = m * inverse - 1.0;
  const V p = horner(q, -0.16498680796251519, 0.19999256013385344, -0.24999998479648164,
                     0.33333333331928383, -0.49999999999999523, 1.0) *
              q;
  return ((p + low) + high) + k * ln_2<V>;
}

struct Low {
  static constexpr const char* name = "vdAcosh";

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    const MaskOf<V> large = x >= 0x1p28;
    r = every_lane(large) ? x : by_root(at_most(0x1p28, x));
    if (any_lane(large)) r = select(large, log_by_rows(x, 1), r);
    return outside(x, 1.0, std::numeric_limits<double>::max());
  }
  template <class V>
  static V by_root(V x) {
    const V t = x - 1.0, z = t * t;
    const V even = horner(z, 0.00037745424590963461, 0.0026853705552896561, 0.026516504273394036,
                          1.4142135623730949);
    const V odd = horner(z, -0.00012486504542849131, -0.0009880698767500912, -0.0078918154560905489,
                         -0.11785113019762709);
    const V near = (even + t * odd) * square_root(t);
    const V far = log_by_rows(x + square_root(x * x - 1.0));
    return select<V>(x < 1.13001, near, far);
  }
  static int32_t special(double x, double& r) {
    if (is_nan(x)) return r = quieted(x), EFN_STATUS_OK;
    if (x < 1) return r = default_nan<double>, EFN_STATUS_ERRDOM;
    r = x < infinity<double> ? log_by_rows(x, 1) : x;
    return EFN_STATUS_OK;
  }
};

struct High {
  static constexpr const char* name = "vdAcosh";

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    const MaskOf<V> near_one = x <= 1.0625, large = x >= 0x1p28;
    const V squarable = at_most(0x1p28, x);
    r = every_lane(large) ? x : by_root(squarable);
    if (any_lane(large)) r = select(large, natural_log<V>({x, V{}}, 1), r);
    if (any_lane(near_one)) r = select(near_one, near(squarable), r);
    return outside(x, 1.0, std::numeric_limits<double>::max());
  }
  /// The root s of the rounded x^2 - 1, and its rest (x^2 - 1 - s^2) / 2s.
  template <class V>
  static V by_root(V x) {
    const V s = square_root(x * x - 1.0);
    const auto [xh, xl] = halve(x);
    const auto [sh, sl] = halve(s);
    const V rest = (((xh * xh - 1.0) - sh * sh) + xl * (x + xh)) - sl * (s + sh);
    const TwoPart<V> sum = ordered_sum(x, s);
    return natural_log<V>({sum.high, sum.low + rest * half_inverse(s)});
  }
  /// By the series, whose root has an exact argument.
  template <class V>
  static V near(V x) {
    const V t = x - 1.0;
    const V s = square_root(t + t);
    const auto [sh, sl] = halve(s);
    const V rest = (((t + t) - sh * sh) - sl * (s + sh)) * half_inverse(s);
    const V q = t * horner(t, 4.0159277693510412e-05, -0.00010853766920052042,
                           0.00027110225892521564, -0.00069912872558608766, 0.0018988715016353228,
                           -0.0055803571425533235, 0.018749999999998292, -0.083333333333333329);
    return zero_where<V>(x == 1.0, (q * s + rest) + s);
  }
  static int32_t special(double x, double& r) {
    if (!(x >= 0x1p510 && x < infinity<double>)) return Low::special(x, r);
    return r = natural_log<double>({x, 0}, 1), EFN_STATUS_OK;  // x^2 would overflow
  }
};

// ---- Floats ----

struct FloatHigh {
  static constexpr const char* name = "vsAcosh";

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    r = in_double([](auto y) { return natural_log(y + square_root(y * y - 1.0)); }, x);
    return outside(x, 1.0f, std::numeric_limits<float>::max());
  }
  /// A NaN comes back bit for bit.
  static int32_t special(float x, float& r) {
    if (is_nan(x) || x == infinity<float>) return r = x, EFN_STATUS_OK;
    return r = from_bits<float>(0x7FFFFFFF), EFN_STATUS_ERRDOM;
  }
};

struct FloatFast {
  static constexpr const char* name = "vsAcosh";

  /// ln(y 2^shift)
  template <class V>
  static V log(V y, float shift = 0) {
    const auto [m, k] = decompose(y, shift);
    const V f = m - 1.0f;
    return horner(f, -0.0736413747f, 0.253136694f, -0.486143112f, 0.999595404f) * f + k * ln_2<V>;
  }

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    const MaskOf<V> near_one = x < 1.5f;
    const V y = at_most(0x1.FFFFFEp63f, x);
    const V t = at_least(0x1p-30f, select<V>(near_one, x - 1.0f, y * y - 1.0f));
    const V e = inverse_root_estimate(t), g = t * e;
    const V root = -0.5f * g * (e * g - 3.0f);
    const V near = horner(at_most(1, t), 0.0215848032f, -0.116985172f, 1.41419041f) * root;
    r = select<V>(near_one, near, log(root + x));
    return outside(x, 0x1.000002p0f, 0x1.FFFFFEp63f);
  }
  static int32_t special(float x, float& r) {
    if (is_nan(x)) return r = (bits(x) >> 31) != 0 ? quieted(x) : x, EFN_STATUS_OK;
    if (x < 1) return r = default_nan<float>, EFN_STATUS_ERRDOM;
    r = x == 1 ? 0 : x < infinity<float> ? log(x, 1) : x;
    return EFN_STATUS_OK;
  }
};

}  // namespace

OZR_VECTOR_FUNCTION(d, Acosh, kernel<Low>, kernel<High>, kernel<Low>, 45.46f, 83.93f, 45.46f)
OZR_VECTOR_FUNCTION(s, Acosh, kernel<FloatHigh>, kernel<FloatHigh>, kernel<FloatFast>, 14.12f,
                    14.12f, 8.76f)

}  // namespace ozr
