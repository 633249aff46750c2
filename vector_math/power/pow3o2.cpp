// x^(3/2) for doubles and floats: the product of x and its root,
//
//   x^(3/2) = x (s + e),   s the rounded root,   e = (x - s^2)/2s
//
// One formula serves all levels of doubles; floats at the lower ones take the rounded root alone.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dPow3o2: 0.5 at 0x1.28d96c76d1b83p-115
//   sPow3o2: low 1.3 at 0x1.948562p+16, high 0.5 at 0x1.41c1p-54
#include <limits>

#include "numeric/two_part.h"
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"

namespace ozr {
namespace {

/// From 2^-600 to 2^680. The first part is exact.
template <class V>
TwoPart<V> product_in_parts(V x) {
  const auto [s, s_rest] = root_in_parts<V>({x, V{}});
  const auto [x_high, x_low] = halve(x);
  const auto [s_high, s_low] = halve(s);
  return {x_high * s_high, (x_high * s_low + x_low * s) + x * s_rest};
}

/// The fastest level, which gives zeros their sign.
struct Fast {
  static constexpr const char* name = "vdPow3o2";

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    return r = value_of(product_in_parts(x)), outside(x, 0x1p-600, 0x1p680);
  }
  static int32_t special(double x, double& r) {
    if (is_nan(x)) return r = quieted(x), EFN_STATUS_OK;
    if (is_zero(x) || x == infinity<double>) return r = x, EFN_STATUS_OK;
    if (top_of(x) < 0) return r = default_nan<double>, EFN_STATUS_ERRDOM;
    // (4^200 x)^(3/2) = 8^200 x^(3/2)
    const double up = x < 1 ? 0x1p400 : 0x1p-400, down = x < 1 ? 0x1p-600 : 0x1p600;
    const auto [high, low] = product_in_parts(x * up);
    const double value = high + low;  // the high part alone may lie below the normal numbers
    constexpr double last_places = 0x1p474;
    if (x < 1 && value < 0x1p52 / last_places)
      r = 1.0 * subnormal<double>({high * last_places, low * last_places});  // flushed if asked
    else
      r = value * down;
    return EFN_STATUS_OK;
  }
};

/// Zeros come back positive.
struct High : Fast {
  static int32_t special(double x, double& r) {
    const int32_t status = Fast::special(x, r);
    if (r == 0) r = 0;
    return status;
  }
};

/// Zeros do so where nothing else in their block needs more than the formula.
struct Low : Fast {
  static constexpr int block = 4;
  static constexpr bool rest_singly = true;

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    return Fast::ordinary(x, r) & (x != 0.0);
  }
};

struct HighFloat {
  static constexpr const char* name = "vsPow3o2";

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    r = in_double([](auto wide) { return wide * square_root(wide); }, x);
    return outside(x, 0, std::numeric_limits<float>::max());
  }
  /// What is left over is its own power, or has none.
  static int32_t special(float x, float& r) {
    if (is_nan(x)) return r = quieted(x), EFN_STATUS_OK;
    if (top_of(x) < 0 && !is_zero(x)) return r = default_nan<float>, EFN_STATUS_ERRDOM;
    return r = magnitude(x), EFN_STATUS_OK;
  }
};

struct LowFloat : HighFloat {
  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    return r = x * square_root(x), outside(x, 0, std::numeric_limits<float>::max());
  }
};

}  // namespace

OZR_VECTOR_FUNCTION(d, Pow3o2, kernel<Low>, kernel<High>, kernel<Fast>, 18.85f, 22.3f, 15.21f)
OZR_VECTOR_FUNCTION(s, Pow3o2, kernel<LowFloat>, kernel<HighFloat>, kernel<LowFloat>, 3.95f, 7.12f,
                    2.68f)

}  // namespace ozr
