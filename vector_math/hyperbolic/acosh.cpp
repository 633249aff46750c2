// arcosh x for doubles and floats.
//
//   arcosh x = ln(x + sqrt(x^2 - 1)),  ln 2x for large x
//   arcosh(1 + t) = sqrt(2t) (1 - t/12 + 3t^2/160 - ...) next to 1
//
// High accuracy carries x^2 - 1, its root and their sum in two parts.
#include <limits>

#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/exp_log/natural_log.h"
#include "vector_math/hyperbolic/float_log.h"
#include "vector_math/hyperbolic/root_and_log.h"

namespace ozr {
namespace {

constexpr double infinity = std::numeric_limits<double>::infinity();

struct Low {
  using Real = double;
  static constexpr const char* name = "vdAcosh";

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    const V t = x - 1.0, z = t * t;
    const V even = horner(z, 0.00037745424590963461, 0.0026853705552896561, 0.026516504273394036,
                          1.4142135623730949);
    const V odd = horner(z, -0.00012486504542849131, -0.0009880698767500912, -0.0078918154560905489,
                         -0.11785113019762709);
    const V near = (even + t * odd) * square_root(t);
    const V far = plain_log(x + square_root(x * x - 1.0), 1023);
    r = select<V>(x < 1.13001, near, far);
    return top_outside(x, 0x3FF00000, 0x5FEFFFFF);
  }
  static int32_t special(double x, double& r) {
    if (is_nan(x)) return r = quieted(x), EFN_STATUS_OK;
    if (x < 1) return r = default_nan<double>, EFN_STATUS_ERRDOM;
    r = x < infinity ? plain_log(x, 1022) : x;
    return EFN_STATUS_OK;
  }
};

struct High {
  using Real = double;
  static constexpr const char* name = "vdAcosh";

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    const MaskOf<V> near_one = x <= 1.0625, large = x > 0x1p28;
    // x^2 - 1, or 2 (x - 1), which is exact next to 1.
    const auto [xh, xl] = halve(x);
    const V p = xl * (x + xh), v = xh * xh - 1.0, t = x - 1.0;
    const V u = p + v;
    const TwoPart<V> square = {select<V>(near_one, t + t, u), zero_where(near_one, (v - u) + p)};

    const TwoPart<V> root = short_root(square);
    const V q = t * horner(t, 4.0159277693510412e-05, -0.00010853766920052042,
                           0.00027110225892521564, -0.00069912872558608766, 0.0018988715016353228,
                           -0.0055803571425533235, 0.018749999999998292, -0.083333333333333329);
    const V near = (q * (root.high + root.low) + root.low) + root.high;

    const TwoPart<V> sum = plus_root(x, root);
    const V far = log_of<V>({select<V>(large, x, sum.high), zero_where(large, sum.low)},
                            select<V>(large, all_lanes<V>(1), V{}));
    r = zero_where<V>(x == 1.0, select<V>(near_one, near, far));
    return top_outside(x, 0x3FF00000, 0x7FEFFFFF);
  }
  static int32_t special(double x, double& r) { return Low::special(x, r); }
};

// ---- Floats ----

constexpr float float_infinity = std::numeric_limits<float>::infinity();
constexpr float ln2 = 0.693147182f;

/// Blocks in which every element is at least 4 are computed in floats, others in doubles. A NaN
/// comes back bit for bit.
struct FloatHigh {
  using Real = float;
  static constexpr const char* name = "vsAcosh";
  static constexpr int block = 8;

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    const MaskOf<V> huge = x > 9.99999998e+18f;  // where x^2 would overflow
    const V y = select<V>(huge, x, x + square_root(x * x - 1.0f));
    r = float_log(y) + select<V>(huge, all_lanes<V>(ln2), V{});
    return top_outside(x, 0x40800000, 0x7F7FFFFF);
  }
  static int32_t special(float x, float& r) {
    if (is_nan(x) || x == float_infinity) return r = x, EFN_STATUS_OK;
    if (x < 1) return r = from_bits<float>(0x7FFFFFFF), EFN_STATUS_ERRDOM;
    if (x > 4) return ordinary(x, r), EFN_STATUS_OK;
    const double y = x;
    r = static_cast<float>(natural_log(square_root(y * y - 1) + y));
    return EFN_STATUS_OK;
  }
};

struct FloatFast {
  using Real = float;
  static constexpr const char* name = "vsAcosh";

  /// ln(y 2^shift)
  template <class V>
  static V log(V y, float shift) {
    const V f = from_bits<V>((bits(y) & 0x007FFFFF) | 0x3F800000) - 1.0f;
    const V k = whole_number<V>(bits(y) >> 23) - (127.0f - shift);
    return horner(f, -0.0736413747f, 0.253136694f, -0.486143112f, 0.999595404f) * f + k * ln2;
  }

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    const MaskOf<V> near_one = x < 1.5f;
    const V t = select<V>(near_one, x - 1.0f, x * x - 1.0f);
    const V y = inverse_root_estimate(t), g = t * y;
    const V root = -0.5f * g * (y * g - 3.0f);
    const V near = horner(t, 0.0215848032f, -0.116985172f, 1.41419041f) * root;
    r = select<V>(near_one, near, log(root + x, 0));
    return top_outside(x, 0x3F800001, 0x5F7FFFFF);
  }
  static int32_t special(float x, float& r) {
    if (is_nan(x)) return r = (bits(x) >> 31) != 0 ? quieted(x) : x, EFN_STATUS_OK;
    if (x < 1) return r = default_nan<float>, EFN_STATUS_ERRDOM;
    r = x == 1 ? 0 : x < float_infinity ? log(x, 1) : x;
    return EFN_STATUS_OK;
  }
};

}  // namespace

OZR_VECTOR_FUNCTION(d, Acosh, kernel<Low>, kernel<High>, kernel<Low>, 45.46f, 83.93f, 45.46f)
OZR_VECTOR_FUNCTION(s, Acosh, kernel<FloatHigh>, kernel<FloatHigh>, kernel<FloatFast>, 14.12f,
                    14.12f, 8.76f)

}  // namespace ozr
