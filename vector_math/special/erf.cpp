// The error function, for doubles and floats.
//
//   erf(c + d) = erf c + B d (1 + p),   B = 2/sqrt(pi) e^(-c^2)
//
// with c the nearest of the nodes of erf_nodes.h. Nothing is reported.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dErf: low 2.5 at -0x1.00000000ded03p-8, high 0.77 at -0x1.c493e4dbf81dap-16, fastest
//     2^-34.2 at 0x1.ffcee3fe2ap-9
//   sErf: 0.5 at -0x1.66f7f6p+0, fastest 2^-13.1 at -0x1.78e834p+1
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/special/erf_nodes.h"

namespace ozr {
namespace {

template <class V>
ErfNode<V> node_near(V ax) {
  const V t = smaller(ax, all_lanes<V>(last_erf_node));
  const Rounded<V> c = round_by_adding(t, 0x1p45);
  ErfNode<V> node = erf_node(c.integer, c.value, t - c.value);
  node.d = smaller(node.d, ax);  // a NaN comes back in
  // Squares of the least arguments would only raise flags.
  node.dd = zero_where<V>(t <= 0x1p-256, node.dd);
  return node;
}

struct Fast {
  template <class V>
  static void ordinary(V x, V& r) {
    const auto [value, value_low, slope, u, d, dd] = node_near(magnitude(x));
    const V p = (0.5000019073510884 * u - 0.33333504994947405) * dd +
                (0.6666678110767819 * u - 1.0000014305126206) * u;
    const V step = slope * flip_sign(d, bits(x));
    r = (p * step + step) + flip_sign(value, bits(x));
  }
};

template <class V>
V series(V u, V dd) {
  const V with_u = horner(u, -0.044444492128545655, 0.13333346957258876, -0.3333333333331433,
                          0.6666666666663743) *
                       (u * u) -
                   u;
  const V with_dd = horner(u, 0.2222225798503483, -0.4000006130767937, 0.4999999999993861) * u +
                    ((0.10000027247855717 - 0.1666669845582995 * u) * dd - 0.3333333333333333);
  return with_dd * dd + with_u;
}

struct Low {
  template <class V>
  static void ordinary(V x, V& r) {
    const auto [value, value_low, slope, u, d, dd] = node_near(magnitude(x));
    const V step = slope * flip_sign(d, bits(x));
    r = (series(u, dd) * step + step) + flip_sign(value, bits(x));
  }
};

/// Below 1/32 by the series at 0, the leading term apart: x + x (2/sqrt(pi) - 1 - ...).
struct High {
  template <class V>
  static void ordinary(V x, V& r) {
    const V ax = magnitude(x);
    const MaskOf<V> small = ax < 0.03125;
    V value = every_lane(small) ? near(ax) : far(ax);
    if (any_lane(small) && !every_lane(small))
      value = select(small, near(at_most(0.03125, ax)), value);
    r = with_sign_of(x, value);
  }
  template <class V>
  static V far(V ax) {
    const auto [value, value_low, slope, u, d, dd] = node_near(ax);
    const V step = slope * d;
    return (series(u, dd) * step + value_low + step) + value;
  }
  /// Scaled, or the second term of the least arguments would be flushed.
  template <class V>
  static V near(V ax) {
    const V z = ax * ax, scaled = ax * 0x1p32;
    const V sum = scaled + scaled * (0.1283791670955126 +
                                     z * horner(z, 0.005223977625442188, -0.026866170645131252,
                                                0.11283791670955126, -0.3761263890318375));
    return sum * 0x1p-32;
  }
};

// ---- Floats ----

/// A polynomial up to 3, and 1 beyond.
struct FloatFast {
  template <class V>
  static void ordinary(V x, V& r) {
    const V ax = magnitude(x), t = at_most(3, ax);
    const V p = horner(t * t, -4.54096636e-07f, 1.88511840e-05f, -3.38306971e-04f, 3.48945451e-03f,
                       -2.33523212e-02f, 1.09078117e-01f, -3.74492258e-01f, 1.12825274f) *
                t;
    r = flip_sign(select<V>(ax > 3.0f, all_lanes<V>(1), p), bits(x));
  }
};

struct FloatHigh {
  template <class V>
  static void ordinary(V x, V& r) {
    const V value = in_double(
        [](auto wide) {
          Fast::ordinary(wide, wide);
          return wide;
        },
        x);
    r = with_sign_of(x, value);  // of a zero too
  }
};

}  // namespace

OZR_VECTOR_FUNCTION(d, Erf, kernel<Low>, kernel<High>, kernel<Fast>, 21.3f, 22.3f, 17.3f)
OZR_VECTOR_FUNCTION(s, Erf, kernel<FloatHigh>, kernel<FloatHigh>, kernel<FloatFast>, 8.3f, 9.3f,
                    5.93f)

}  // namespace ozr
