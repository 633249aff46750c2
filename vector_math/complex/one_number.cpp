/*
 * Elementary functions of one complex number, with the special arguments settled first and the
 * rest computed in 80-bit numbers. What the early returns let through goes to wide, which
 * evaluates a formula; the root works out its own parts, and the power joins logarithm and
 * exponential. cos, sin, tan, asin and atan turn the argument by i and use the hyperbolic
 * functions, so a changed case there changes these too. Tests for NaN stand before those with
 * !is_finite, which a NaN would also pass.
 */
#include "vector_math/complex/one_number.h"

#include "vector_math/complex/complex_formulas.h"

namespace ozr {
namespace {

constexpr double inf = infinity<double>;
constexpr double nan = default_nan<double>;

// Reads the sign bit, so that -0 counts as negative, which x < 0 would miss.
bool negative(double x) { return bits(x) >> 63 != 0; }

double with_sign(double x, double sign) { return with_sign_of(sign, magnitude(x)); }

/// A number with its sign changed; a NaN as it is.
double opposite(double x) { return is_nan(x) ? x : flip_sign(x, ~uint64_t{0}); }

/// The NaN that an operation on two numbers passes on, at least one of which is a NaN.
double either_nan(double x, double y) { return quieted(is_nan(x) ? x : y); }

Complex rounded(Extended re, Extended im) {
  return {static_cast<double>(re), static_cast<double>(im)};
}

/// The formula in 80-bit numbers.
template <class Formula>
Complex wide(double x, double y) {
  Complex far;
  if (take_far<Formula>(x, y, far.re, far.im)) return far;
  // Braces forbid narrowing, so the formula must hand over doubles that are already rounded.
  const auto [re, im] = Formula::template of<ExtendedNumbers>(x, y);
  return {re, im};
}

/// The angle of a number other than a NaN; infinite parts count as infinitely larger than finite
/// ones.
Extended angle(double y, double x) {
  if (is_infinite(x) || is_infinite(y)) {
    // An infinite part becomes 1 and a finite one 0, each with its sign: -inf + 3i becomes -1 +
    // 0i, with the angle pi.
    x = with_sign(is_infinite(x), x);
    y = with_sign(is_infinite(y), y);
  }
  return extended_angle(y, x);
}

template <class Formula>
Complex logarithm(Complex z) {
  const auto [x, y] = z;
  if (is_nan(x) || is_nan(y)) {
    const double other = either_nan(x, y);
    return {is_infinite(x) || is_infinite(y) ? inf : other, other};
  }
  // The angle of what lies in the same direction.
  if (is_infinite(x) || is_infinite(y))
    return {inf, wide<Formula>(with_sign(is_infinite(x), x), with_sign(is_infinite(y), y)).im};
  // The logarithm of the norm needs a part other than 0, so 1 stands in for x, and only the angle
  // is used: -0 + 0i is taken as -1 + 0i and gives pi for ln.
  if (is_zero(x) && is_zero(y)) return {-inf, wide<Formula>(with_sign(1, x), y).im};
  return wide<Formula>(x, y);
}

/// f(i z) / i for an odd function f, and f(i z) for an even one.
Complex rotated(Complex z) { return {opposite(z.im), z.re}; }
Complex rotated_back(Complex z) { return {z.im, opposite(z.re)}; }

}  // namespace

Complex complex_exp(Complex z) {
  const auto [x, y] = z;
  if (is_nan(x)) return {quieted(x), is_zero(y) ? y : quieted(x)};
  if (!is_finite(y)) {
    // Powers of 0 rely on this: for 0^2 the product in complex_power is -inf + i NaN, as 0 * -inf
    // is a NaN, and the result is still 0.
    if (x == -inf) return {0, is_nan(y) ? 0 : with_sign(0, y)};
    const double other = is_nan(y) ? quieted(y) : nan;
    return {x == inf ? inf : other, other};
  }
  // An infinite x with a finite y also comes this way.
  return wide<formulas::Exp>(x, y);
}

Complex complex_ln(Complex z) { return logarithm<formulas::Ln>(z); }

Complex complex_log10(Complex z) { return logarithm<formulas::Log10>(z); }

Complex complex_power(Complex a, Complex b) {
  const Complex l = complex_ln(a);
  return complex_exp({b.re * l.re - b.im * l.im, b.re * l.im + b.im * l.re});
}

Complex complex_root(Complex z) {
  const auto [x, y] = z;
  // Stands before the test for NaNs, because an infinite y decides the result even where x is a
  // NaN.
  if (is_infinite(y)) return {inf, y};
  if (is_nan(x) || is_nan(y)) {
    const double other = either_nan(x, y);
    if (!is_infinite(x)) return {other, other};
    return negative(x) ? Complex{other, inf} : Complex{inf, other};
  }
  if (is_infinite(x))
    return negative(x) ? Complex{0, with_sign(inf, y)} : Complex{inf, with_sign(0, y)};
  // The squares of doubles neither overflow nor underflow in the exponent range of 80-bit numbers.
  const Extended a = magnitude(x), b = magnitude(y);
  const Extended larger = __builtin_sqrtl((__builtin_sqrtl(a * a + b * b) + a) * 0.5);
  // Dividing avoids the difference m - |x|, which would cancel for small y. For -3 + 4i, m is 5,
  // larger 2 and smaller 4 * 0.5 / 2 = 1, so the root is 1 + 2i. Only 0 makes larger 0.
  const Extended smaller = larger == 0 ? 0 : b * 0.5 / larger;
  const Complex root = negative(x) ? rounded(smaller, larger) : rounded(larger, smaller);
  // A signed zero picks the side of the cut: -4 + 0i gives 2i, and -4 - 0i gives -2i.
  return {root.re, with_sign(root.im, y)};
}

Complex complex_cosh(Complex z) {
  const auto [x, y] = z;
  if (is_nan(x)) return {quieted(x), is_zero(y) ? y : quieted(x)};
  if (!is_finite(y)) {
    const double other = is_nan(y) ? quieted(y) : nan;
    if (!is_zero(x)) return {is_infinite(x) ? inf : other, other};
    // The opposite undoes the turn made for the cosine: NaN + 0i arrives as -0 + i NaN, and its
    // imaginary part comes out as +0 again.
    return {other, is_nan(y) ? opposite(x) : with_sign(0, negative(x) == negative(y) ? 1 : -1)};
  }
  return wide<formulas::Cosh>(x, y);
}

Complex complex_sinh(Complex z) {
  const auto [x, y] = z;
  if (is_nan(x)) return {quieted(x), is_zero(y) ? y : quieted(x)};
  if (!is_finite(y)) {
    const double other = is_nan(y) ? quieted(y) : nan;
    return {is_zero(x) || is_infinite(x) ? x : other, other};
  }
  return wide<formulas::Sinh>(x, y);
}

Complex complex_tanh(Complex z) {
  const auto [x, y] = z;
  if (is_nan(x)) return {quieted(x), is_zero(y) ? y : quieted(x)};
  if (!is_finite(y)) {
    // The limit is 1 or -1 whatever y is, so even a NaN there leaves no NaN in the result.
    if (is_infinite(x)) return {with_sign(1, x), is_nan(y) ? 0 : with_sign(0, y)};
    const double other = is_nan(y) ? quieted(y) : nan;
    return {other, other};
  }
  return wide<formulas::Tanh>(x, y);
}

// cosh is even, so nothing is turned back.
Complex complex_cos(Complex z) { return complex_cosh(rotated(z)); }
Complex complex_sin(Complex z) { return rotated_back(complex_sinh(rotated(z))); }
Complex complex_tan(Complex z) { return rotated_back(complex_tanh(rotated(z))); }

Complex complex_acos(Complex z) {
  const auto [x, y] = z;
  if (is_nan(x) || is_nan(y)) {
    const double other = either_nan(x, y);
    if (is_zero(x)) return {1.5707963267948966, other};
    if (is_infinite(x)) return {other, inf};
    return {other, is_infinite(y) ? -y : other};
  }
  if (!is_finite(x) || !is_finite(y))
    return {static_cast<double>(angle(magnitude(y), x)), -with_sign(inf, y)};
  return wide<formulas::Acos>(x, y);
}

Complex complex_acosh(Complex z) {
  const auto [x, y] = z;
  if (is_nan(x) || is_nan(y)) {
    const double other = either_nan(x, y);
    return {is_infinite(x) || is_infinite(y) ? inf : other, other};
  }
  if (!is_finite(x) || !is_finite(y)) return {inf, static_cast<double>(angle(y, x))};
  return wide<formulas::Acosh>(x, y);
}

Complex complex_asinh(Complex z) {
  const auto [x, y] = z;
  if (is_nan(x) || is_nan(y)) {
    const double other = either_nan(x, y);
    if (is_nan(x) && is_zero(y)) return {other, y};
    return {is_infinite(x) ? x : is_infinite(y) ? inf : other, other};
  }
  if (!is_finite(x) || !is_finite(y))
    return {with_sign(inf, x), static_cast<double>(angle(y, magnitude(x)))};
  return wide<formulas::Asinh>(x, y);
}

Complex complex_atanh(Complex z) {
  const auto [x, y] = z;
  if (is_nan(x) || is_nan(y)) {
    const double other = either_nan(x, y);
    // An infinite y decides both parts, even beside a NaN.
    if (is_infinite(y)) return {0, with_sign(1.5707963267948966, y)};
    return {is_zero(x) || is_infinite(x) ? with_sign(0, x) : other, other};
  }
  if (!is_finite(x) || !is_finite(y)) return {with_sign(0, x), with_sign(1.5707963267948966, y)};
  // The poles, answered before the formula. They serve atan too: i is turned into -1 + 0i, gives
  // -inf + 0i here, and is turned back to 0 + i inf.
  if (magnitude(x) == 1 && is_zero(y)) return {with_sign(inf, x), y};
  return wide<formulas::Atanh>(x, y);
}

Complex complex_asin(Complex z) { return rotated_back(complex_asinh(rotated(z))); }
Complex complex_atan(Complex z) { return rotated_back(complex_atanh(rotated(z))); }

}  // namespace ozr
