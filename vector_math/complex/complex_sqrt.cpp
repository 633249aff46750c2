// The principal square root of complex numbers. With m = |x + iy|, its parts are, up to order and
// signs,
//
//   s = sqrt((m + |x|) / 2),  |y| / 2s
//
// Floats are computed in doubles, where the squares cannot overflow. Doubles carry m in two parts
// and take both results from one inverse root, 1/2s; far from 1 they are finished one by one with
// 64-bit significands. Nothing is reported.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   cSqrt: low 2.1 at -0x1.922848p-3-0x1.075506p+1i, high 0.5 at
//     -0x1.6ae936p-1-0x1.c7fc0ap-2i
//   zSqrt: 0.5 at 0x1.6f285796fd0d2p-14-0x1.00000e972bb9ep+0i
#include "vector_math/arithmetic/modulus.h"
#include "vector_math/complex/complex_kernel.h"
#include "vector_math/control/kernel.h"
#include "vector_math/power/inverse_root.h"

namespace ozr {
namespace {

template <class V>
void put_in_order(V x, V y, V greater, V lesser, V& re, V& im) {
  const MaskOf<V> left = x < V{};
  re = select(left, lesser, greater);
  im = with_sign_of(y, select(left, greater, lesser));
}

struct RootOfAnyNumber {
  template <class Real>
  static void special(Real x, Real y, Real& re, Real& im) {
    const Complex root = complex_root({x, y});
    re = static_cast<Real>(root.re), im = static_cast<Real>(root.im);
  }
};

struct FloatRoot : RootOfAnyNumber {
  static constexpr Environment environment = float_environment;

  template <class V>
  static MaskOf<V> ordinary(V x, V y, V& re, V& im) {
    V greater, lesser;
    in_double(
        greater, lesser,
        [](auto wx, auto wy, auto& s, auto& t) {
          s = square_root((square_root(wx * wx + wy * wy) + magnitude(wx)) * 0.5);
          t = magnitude(wy) * 0.5 / at_least(0x1p-100, s);  // 0 for 0
        },
        x, y);
    put_in_order(x, y, greater, lesser, re, im);
    return (greater == V{}) | magnitude_from(x, infinity<float>) |
           magnitude_from(y, infinity<float>);
  }
};

/// In single precision, while the squares keep within it.
struct FloatRootFast {
  template <class V>
  static MaskOf<V> ordinary(V x, V y, V& re, V& im) {
    const V norm = x * x + y * y;
    const V s = square_root((square_root(norm) + magnitude(x)) * 0.5f);
    put_in_order(x, y, s, magnitude(y) / at_least(0x1p-60f, s + s), re, im);
    return outside(norm, 0x1p-100f, 0x1p120f);
  }
};
using FloatRootLow = FasterFloats<FloatRoot, FloatRootFast>;

struct DoubleRoot : RootOfAnyNumber {
  static constexpr Environment environment = double_environment;

  template <class V>
  static MaskOf<V> ordinary(V x, V y, V& re, V& im) {
    const V ax = magnitude(x);
    V s;
    const TwoPart<V> m = modulus_in_parts(x, y, s), sum = ordered_sum(m.high, ax);
    const auto [high, rest] = halve(at_least(0x1p-101, sum.high + sum.high));
    const V low = rest + 2.0 * (sum.low + m.low);
    // f = 1 / sqrt(2 (m + |x|))
    const auto [f, p] = inverse_root_of<V>({high, low});
    const auto times_f = [f = f, p = p](V high, V low) {
      const V a = high * f, b = low * f;
      return a + (b + (a + b) * p);
    };
    const auto [y_high, y_low] = halve(magnitude(y));
    put_in_order(x, y, 0.5 * times_f(high, low), times_f(y_high, y_low), re, im);

    const auto tiny = [](auto top) { return (top & 0x7FFFFFFF) < top_of(0x1p-900); };
    return outside(s, 0x1p-200, 0x1p200) | (test_tops(tiny, y) & (y != V{}));
  }
};

}  // namespace

OZR_VECTOR_FUNCTION(c, Sqrt, kernel<FloatRootLow>, kernel<FloatRoot>, kernel<FloatRootLow>, 23.92f,
                    60.88f, 23.92f)
OZR_ONE_KERNEL_FUNCTION(z, Sqrt, kernel<DoubleRoot>, 182.52f)

}  // namespace ozr
