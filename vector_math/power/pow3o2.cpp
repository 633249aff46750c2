// x^(3/2) for doubles and floats: the product of x and its root,
//
//   x^(3/2) = x (s + e),   s the rounded root,   e = (x - s^2)/2s
//
// One kernel serves all levels.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dPow3o2: 0.5 at 0x1.0c3fc027f9947p-170
//   sPow3o2: 0.5 at 0x1.258f2p-5
#include <limits>

#include "numeric/two_part.h"
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/eighty_bit/eighty_bit.h"

namespace ozr {
namespace {

struct RootTimesDouble {
  static constexpr const char* name = "vdPow3o2";
  static constexpr Environment environment = {.x87 = 0x300};

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    const auto [s, s_rest] = root_in_parts<V>({x, V{}});
    const auto [x_high, x_low] = halve(x);
    const auto [s_high, s_low] = halve(s);
    r = x_high * s_high + ((x_high * s_low + x_low * s) + x * s_rest);
    return outside(x, 0x1p-600, 0x1p680);
  }
  static int32_t special(double x, double& r) {
    if (is_nan(x)) return r = quieted(x), EFN_STATUS_OK;
    if (top_of(x) < 0 && !is_zero(x)) return r = default_nan<double>, EFN_STATUS_ERRDOM;
    const Extended wide = x;
    // Through a product, a subnormal number is flushed as the register asks.
    return r = 1.0 * static_cast<double>(wide * __builtin_sqrtl(wide)), EFN_STATUS_OK;
  }
};

struct RootTimesFloat {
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

}  // namespace

OZR_VECTOR_FUNCTION(d, Pow3o2, kernel<RootTimesDouble>, kernel<RootTimesDouble>,
                    kernel<RootTimesDouble>, 18.85f, 22.3f, 15.21f)
OZR_VECTOR_FUNCTION(s, Pow3o2, kernel<RootTimesFloat>, kernel<RootTimesFloat>,
                    kernel<RootTimesFloat>, 3.95f, 7.12f, 2.68f)

}  // namespace ozr
