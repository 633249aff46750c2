// What complex sums, products and quotients have in common: the way of floats through doubles,
// infinite and undefined values, and sums of two products in 80-bit numbers, where nothing
// overflows or vanishes.
#pragma once

#include <cmath>

#include "numeric/two_part.h"
#include "vector_math/eighty_bit/eighty_bit.h"

namespace ozr {

/// Next to an infinite part only infinite parts count: they become 1, the others 0, with their
/// signs.
template <class Real>
Real only_infinite(Real part) {
  return std::copysign(is_infinite(part) ? Real{1} : Real{0}, part);
}

template <class Real>
bool any_infinite(Real re, Real im) {
  return is_infinite(re) || is_infinite(im);
}
template <class Real>
bool all_finite(Real re, Real im) {
  return is_finite(re) && is_finite(im);
}

/// Where a part is infinite or undefined.
template <class V>
MaskOf<V> any_not_finite(V re, V im) {
  return magnitude_from(re, infinity<RealOf<V>>) | magnitude_from(im, infinity<RealOf<V>>);
}

/// A formula of two complex numbers for floats: in doubles, where its products are exact.
template <class Formula>
struct InDoubles {
  template <class V>
  static MaskOf<V> ordinary(V a, V b, V c, V d, V& re, V& im) {
    in_double(
        re, im, [](auto&&... all) { Formula::ordinary(all...); }, a, b, c, d);
    return any_not_finite(re, im);
  }
};

/// a b + c d and its rounding error. The low halves are 80-bit numbers too: the SSE unit may flush
/// them.
inline TwoPart<Extended> sum_of_products(double a, double b, double c, double d) {
  const auto product = [](double x, double y) {
    const Extended xh = halve(x).high, xl = x - xh;
    const Extended yh = halve(y).high, yl = y - yh;
    const Extended p = Extended{x} * y;
    return TwoPart<Extended>{p, ((xh * yh - p) + xh * yl + xl * yh) + xl * yl};
  };
  const TwoPart<Extended> first = product(a, b), second = product(c, d);
  const TwoPart<Extended> sum = exact_sum(first.high, second.high);
  const Extended low = sum.low + (first.low + second.low);
  return low == 0 ? sum : ordered_sum(sum.high, low);
}

}  // namespace ozr
