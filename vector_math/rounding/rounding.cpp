// Rounding to integers, and the split into an integer and a fraction, for doubles and floats.
//
// Above C = 2^52 (floats: 2^23) a number has no fraction digits left. So
//
//   (x + C) - C   for x >= 0,      (x - C) + C   for x < 0
//
// is x rounded to an integer in the direction that the control register holds, exact up to C. From
// there on, and for NaNs, 0 takes the place of C. The other directions differ from the nearest
// integer by at most 1, which a comparison with x tells. Results that are 0 have the sign of x.
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"

namespace ozr {
namespace {

template <class V>
V to_integer(V x) {
  constexpr auto c = all_whole<RealOf<V>>;
  const V sum = with_sign_of(x, select<V>(magnitude(x) < c, all_lanes<V>(c), V{}));
  return (x + sum) - sum;
}

/// 1 where the mask is set, 0 elsewhere.
template <class V>
V one_where(MaskOf<V> mask) {
  return select<V>(mask, all_lanes<V>(1), V{});
}

struct Floor {
  template <class V>
  static void ordinary(V x, V& r) {
    const V nearest = to_integer(x);
    r = with_sign_of(x, nearest - one_where<V>(nearest > x));
  }
};

struct Ceiling {
  template <class V>
  static void ordinary(V x, V& r) {
    const V nearest = to_integer(x);
    r = with_sign_of(x, nearest + one_where<V>(nearest < x));
  }
};

/// x >= 0, cut to an integer.
template <class V>
V cut(V x) {
  const V nearest = to_integer(x);
  return nearest - one_where<V>(nearest > x);
}

struct Truncation {
  template <class V>
  static void ordinary(V x, V& r) {
    r = with_sign_of(x, cut(magnitude(x)));
  }
};

/// In the caller's direction. A caller who rounds down gets -0 from 0 <= x < 1.
struct Current {
  static constexpr Environment environment = {.sse = SseRegister::untouched};
  template <class V>
  static void ordinary(V x, V& r) {
    r = with_sign_of(x, to_integer(x));
  }
};

/// To the nearest integer, halves away from 0. The even neighbour of a half may lie below it.
struct HalvesAway {
  template <class V>
  static void ordinary(V x, V& r) {
    const V u = magnitude(x), even = to_integer(u);
    r = with_sign_of(x, even + one_where<V>(u - even == all_lanes<V>(0.5)));
  }
};

/// Integer and fraction, both with the sign of x.
struct Split {
  template <class V>
  static void ordinary(V x, V& integer, V& fraction) {
    using Real = RealOf<V>;
    const V u = magnitude(x), whole = cut(u);
    // An infinity less itself would be a NaN.
    const MaskOf<V> no_fraction = negated(outside(whole, all_whole<Real>, infinity<Real>));
    integer = with_sign_of(x, whole);
    fraction = with_sign_of(x, zero_where(no_fraction, u) - zero_where(no_fraction, whole));
  }
};

}  // namespace

OZR_ONE_KERNEL_FUNCTION(d, Floor, kernel<Floor>, 4.22f)
OZR_ONE_KERNEL_FUNCTION(d, Ceil, kernel<Ceiling>, 4.27f)
OZR_ONE_KERNEL_FUNCTION(d, Trunc, kernel<Truncation>, 4.3f)
OZR_ONE_KERNEL_FUNCTION(d, Round, kernel<HalvesAway>, 5.7f)
OZR_ONE_KERNEL_FUNCTION(d, Rint, kernel<Current>, 4.15f)
OZR_ONE_KERNEL_FUNCTION(d, NearbyInt, kernel<Current>, 4.16f)
OZR_ONE_KERNEL_FUNCTION(d, Modf, kernel<Split>, 5.5f)

OZR_ONE_KERNEL_FUNCTION(s, Floor, kernel<Floor>, 2.35f)
OZR_ONE_KERNEL_FUNCTION(s, Ceil, kernel<Ceiling>, 2.4f)
OZR_ONE_KERNEL_FUNCTION(s, Trunc, kernel<Truncation>, 2.3f)
OZR_ONE_KERNEL_FUNCTION(s, Round, kernel<HalvesAway>, 2.98f)
OZR_ONE_KERNEL_FUNCTION(s, Rint, kernel<Current>, 2.29f)
OZR_ONE_KERNEL_FUNCTION(s, NearbyInt, kernel<Current>, 2.29f)
OZR_ONE_KERNEL_FUNCTION(s, Modf, kernel<Split>, 2.84f)

}  // namespace ozr
