// tanh x for doubles and floats, by polynomials on parts of binades from 1/8 (floats: 1/32) to 20
// (10), and 1 from there on. High accuracy adds the leading terms in two parts.
//
// The row of the table goes by |x| alone, moved into the range that the table covers. Nothing is
// reported.
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/control/two_part.h"
#include "vector_math/hyperbolic/hyperbolic_tables.h"

namespace ozr {
namespace {

/// The number of the part of a binade in which |x| lies, counted from that of `first`, each binade
/// having 2^log2_parts. Below `first` it is 0, and a NaN counts as last.
template <int log2_parts, class V>
BitsOf<V> part_of_binade(V ax, double first, double last) {
  const V inside = smaller(ax, all_lanes<V>(last));
  const V raised = select<V>(inside < first, all_lanes<V>(first), inside);
  return (bits(raised) >> (52 - log2_parts)) - (bits(first) >> (52 - log2_parts));
}

/// The value for |x| with the sign of x; a NaN as it is.
template <class V>
V finished(V x, V value) {
  return select<V>(x == x, with_sign_of(x, value), x);
}

struct High {
  using Real = double;

  template <class V>
  static void ordinary(V x, V& r) {
    const V ax = smaller(magnitude(x), all_lanes<V>(20));
    // The part before 1/8 stands for everything below.
    const auto [k] = look_up_row<V>(tanh_rows_high, part_of_binade<3>(ax, 0.1171875, 20));
    const V t = ax + k[12];
    V p = k[11];
#pragma GCC unroll 8
    for (int i = 10; i >= 3; --i) p = p * t + k[i];
    const TwoPart<V> slope = exact_sum(k[2], p * t);
    const auto [slope_high, slope_rest] = halve(slope.high);
    const V slope_low = slope.low + slope_rest;
    const auto [t_high, t_low] = halve(t);
    const V product = slope_high * t_high;
    const V product_low = (slope_low * t_low + t_low * slope_high) + t_high * slope_low;
    const TwoPart<V> sum = exact_sum(k[1], product);
    r = finished(x, ((sum.low + product_low) + k[0]) + sum.high);
  }
};

struct Low {
  using Real = double;

  template <class V>
  static void ordinary(V x, V& r) {
    const V ax = smaller(magnitude(x), all_lanes<V>(20));
    const auto [m] = look_up_row<V>(tanh_rows_low, part_of_binade<2>(ax, 0.109375, 20));
    const V u = ax - m[14];
    V p = m[13];
#pragma GCC unroll 13
    for (int i = 12; i >= 0; --i) p = p * u + m[i];
    r = finished(x, p);
  }
};

/// Floats widen to doubles, and the polynomial takes |x| itself.
template <auto& table, int log2_parts, int degree>
struct FloatLevel {
  using Real = float;
  static constexpr double first = log2_parts == 4 ? 0.0302734375 : 0.109375;

  template <class V>
  static void ordinary(V x, V& r) {
    r = in_double(
        [](auto y) {
          using Wide = decltype(y);
          const Wide ax = smaller(magnitude(y), all_lanes<Wide>(10));
          const auto [c] = look_up_row<Wide>(table, part_of_binade<log2_parts>(ax, first, 10));
          // In the last row everything but the constant is 0.
          Wide p = c[degree];
#pragma GCC unroll 6
          for (int i = degree - 1; i >= 0; --i) p = p * ax + c[i];
          return with_sign_of(y, p);
        },
        x);
    r = select<V>(x == x, r, x);
  }
};

}  // namespace

OZR_VECTOR_FUNCTION(d, Tanh, kernel<Low>, kernel<High>, kernel<Low>, 30.67f, 33.45f, 30.67f)
OZR_VECTOR_FUNCTION(s, Tanh, (kernel<FloatLevel<tanh_cubics, 4, 3>>),
                    (kernel<FloatLevel<tanh_sextics, 2, 6>>),
                    (kernel<FloatLevel<tanh_lines, 4, 1>>), 13.05f, 17.28f, 11.13f)

}  // namespace ozr
