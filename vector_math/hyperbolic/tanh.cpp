// tanh x for doubles and floats, by polynomials on parts of binades from 1/8 (floats: 1/32) to 20
// (10), and 1 from there on. High accuracy adds the leading terms in two parts.
//
// The row of the table goes by |x| alone, moved into the range that the table covers. Nothing is
// reported.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dTanh: low 1.4 at 0x1.04183398b905p-1, high 0.75 at -0x1.00344f149d338p-4
//   sTanh: low 1 at -0x1.024606p+1, high 0.51 at 0x1.0315e2p+2, fastest 2^-12.3 at
//     0x1.000084p+0
#include "numeric/two_part.h"
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/hyperbolic/hyperbolic_tables.h"

namespace ozr {
namespace {

/// The value for |x| with the sign of x; a NaN as it is.
template <class V>
V finished(V x, V value) {
  return select<V>(x == x, with_sign_of(x, value), x);
}

struct High {
  template <class V>
  static void ordinary(V x, V& r) {
    const V ax = smaller(magnitude(x), all_lanes<V>(20));
    // The part before 1/8 stands for everything below.
    const Rows<V> rows = rows_at<V>(tanh_rows_high, part_of_binade<3>(ax, 0.1171875, 20));
    const V t = ax + columns_from(rows, 12).first;
    const auto [k2, k3] = columns_from(rows, 2);
    const V p = horner<11, 4>(rows, t) * t + k3;
    // From 16 on the slope may be the smaller, and its last digits no longer count.
    const TwoPart<V> slope = ordered_sum(k2, p * t);
    const auto [slope_high, slope_rest] = halve(slope.high);
    const V slope_low = slope.low + slope_rest;
    // Of the smallest t no part may be flushed.
    const V t_high = select<V>(ax < 0x1p-900, t, halve(t).high), t_low = t - t_high;
    const V product = slope_high * t_high;
    const V product_low = (slope_low * t_low + t_low * slope_high) + t_high * slope_low;
    const auto [k0, k1] = columns_from(rows, 0);
    const TwoPart<V> sum = ordered_sum(k1, product);
    r = finished(x, ((sum.low + product_low) + k0) + sum.high);
  }
};

struct Low {
  template <class V>
  static void ordinary(V x, V& r) {
    const V ax = smaller(magnitude(x), all_lanes<V>(20));
    const Rows<V> rows = rows_at<V>(tanh_rows_low, part_of_binade<2>(ax, 0.109375, 20));
    r = finished(x, horner<13>(rows, ax - columns_from(rows, 14).first));
  }
};

/// Floats widen to doubles, and the polynomial takes |x| itself.
template <auto& table, int log2_parts, int degree>
struct FloatLevel {
  static constexpr double first = log2_parts == 4 ? 0.0302734375 : 0.109375;

  template <class V>
  static void ordinary(V x, V& r) {
    r = in_double(
        [](auto y) {
          using Wide = decltype(y);
          const Wide ax = smaller(magnitude(y), all_lanes<Wide>(10));
          // In the last row everything but the constant is 0.
          const Wide p =
              horner<degree>(rows_at<Wide>(table, part_of_binade<log2_parts>(ax, first, 10)), ax);
          return with_sign_of(y, p);
        },
        x);
    r = select<V>(x == x, r, x * 1.0f);  // a NaN quieted
  }
};

}  // namespace

OZR_VECTOR_FUNCTION(d, Tanh, kernel<Low>, kernel<High>, kernel<Low>, 30.67f, 33.45f, 30.67f)
OZR_VECTOR_FUNCTION(s, Tanh, (kernel<FloatLevel<tanh_cubics, 4, 3>>),
                    (kernel<FloatLevel<tanh_sextics, 2, 6>>),
                    (kernel<FloatLevel<tanh_lines, 4, 1>>), 13.05f, 17.28f, 11.13f)

}  // namespace ozr
