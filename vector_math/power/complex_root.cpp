// The principal square root of complex numbers. With m = |x + iy|, its parts are, up to order and
// signs,
//
//   s = sqrt((m + |x|) / 2),  |y| / 2s
//
// Floats are computed in doubles, where the squares cannot overflow; doubles one by one with 64-bit
// significands. Nothing is reported.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   cSqrt: 0.5 at -0x1.a6c312p+1-0x1.2be0f8p+1i
//   zSqrt: 0.5 at 0x1.1558ad8980d44p-62-0x1.00005124e9e5ap+0i
#include "vector_math/control/complex_kernel.h"
#include "vector_math/control/kernel.h"

namespace ozr {
namespace {

struct FloatRoot {
  using Real = float;
  static constexpr Environment environment = extended_environment;

  template <class V>
  static MaskOf<V> ordinary(V x, V y, V& re, V& im) {
    V greater, lesser;
    in_double(
        greater, lesser,
        [](auto wx, auto wy, auto& s, auto& t) {
          s = square_root((square_root(wx * wx + wy * wy) + magnitude(wx)) * 0.5);
          t = magnitude(wy) * 0.5 / s;
        },
        x, y);
    const MaskOf<V> left = x < V{};
    re = select(left, lesser, greater);
    im = with_sign_of(y, select(left, greater, lesser));
    return (greater == V{}) | magnitude_from(x, 0x7F800000) | magnitude_from(y, 0x7F800000);
  }
  static void special(float x, float y, float& re, float& im) {
    const Complex root = complex_root({x, y});
    re = static_cast<float>(root.re), im = static_cast<float>(root.im);
  }
};

}  // namespace

OZR_VECTOR_FUNCTION(c, Sqrt, kernel<FloatRoot>, kernel<FloatRoot>, kernel<FloatRoot>, 23.92f,
                    60.88f, 23.92f)
OZR_ONE_KERNEL_FUNCTION(z, Sqrt, complex_kernel<complex_root>, 182.52f)

}  // namespace ozr
