// sqrt(a^2 + b^2) for doubles and floats. Nothing is reported.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dHypot: low 1.2 at 0x1.6d65727cf76aap-1021, 0x0.00000538564cap-1022, high 0.75 at
//     0x0.f8d29b09af52cp-1022, 0x0.1bcff4a106e0fp-1022
//   sHypot: low 1.1 at 0x1.af7138p-121, 0x1.73db8ep-115, high 0.5 at 0x1.30130cp-79,
//     0x1.e33b02p-81, fastest 2^-11.9 at 0x1.9ff61cp+42, 0x1.01b8b2p+13
#include "vector_math/arithmetic/modulus.h"
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"

namespace ozr {
namespace {

/// Of two NaNs, high accuracy passes on the second.
struct HighHypotenuse : HighModulus {
  static void special(double x, double y, double& r) { r = any_modulus(y, x); }
};

/// Floats lose the sign of a NaN, and subnormal ones are read as they are whatever the mode.
struct HighFloatHypotenuse : HighFloatModulus {
  template <class V>
  static MaskOf<V> ordinary(V x, V y, V& r) {
    const V ax = magnitude(x), ay = magnitude(y), largest = larger(ax, ay);
    HighFloatModulus::ordinary(x, y, r);
    const MaskOf<V> small = largest < 0x1p-110f;
    if (any_lane(small) && flushing_is_on()) r = select(small, of_small(ax, ay), r);
    return either(largest == infinity<float>, unordered(x, y));
  }
  static void special(float x, float y, float& r) {
    r = static_cast<float>(magnitude(any_modulus(y, x)));
  }

  /// Counts in units of 2^-149, which are integers for subnormal numbers: arithmetic would lose
  /// those while the registers flush them.
  template <class V>
  static V of_small(V x, V y) {
    constexpr float least = 0x1p-126f, least_places = 0x1p23f;
    const auto places = [](V v) {
      const V normal = larger(v, all_lanes<V>(least)) * 0x1p75f * 0x1p74f;
      return select<V>(v < least, signed_shift_value<V>(bits(v), 0), normal);
    };
    const V r = in_double(
        [](auto a, auto b) {
          const auto s = square_root(a * a + b * b);
          // What will be subnormal is rounded to an integer, once.
          return select<std::decay_t<decltype(s)>>(s < least_places,
                                                   round_by_adding(s, 0x1p52).value, s);
        },
        places(x), places(y));
    const V normal = larger(r, all_lanes<V>(least_places)) * 0x1p-75f * 0x1p-74f;
    return select<V>(r < least_places, from_bits<V>(bits(r + least_places) - bits(least_places)),
                     normal);
  }
};

}  // namespace

OZR_VECTOR_FUNCTION(d, Hypot, kernel<LowModulus>, kernel<HighHypotenuse>, kernel<LowModulus>, 12.8f,
                    32.22f, 11.47f)
OZR_VECTOR_FUNCTION(s, Hypot, kernel<LowModulus>, kernel<HighFloatHypotenuse>,
                    kernel<FastFloatModulus>, 5.74f, 11.99f, 2.67f)

}  // namespace ozr
