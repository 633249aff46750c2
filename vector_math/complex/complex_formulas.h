// The formulas of the complex functions, each written once for all kinds of numbers of
// wide_numbers.h: single numbers and packs, doubles and floats.
#pragma once

#include "vector_math/complex/wide_numbers.h"

namespace ozr {

template <class Wide>
struct WidePair {
  Wide re, im;
};

/// The ellipse through (a, b), a and b not negative, with foci +-1 and half axes A and B:
///
///   a = A cos t,  b = B sin t,  log = arcosh A,  opposite = A sin t = sqrt(A^2 - a^2)
///
/// A - 1 and A - a are sums of positive terms, in which nothing cancels.
template <class Wide>
struct Ellipse {
  Wide log, opposite;
};
template <class Numbers, class V = typename Numbers::Value>
inline Ellipse<typename Numbers::Wide> ellipse_through(V a, V b) {
  using Wide = typename Numbers::Wide;
  const V one = all_lanes<V>(1);
  const auto inside = a < one;
  const Wide bb = Numbers::square(Numbers::wide(b)), beyond = Numbers::sum(a, one);
  const Wide within = Numbers::sum(larger(a, one), -smaller(a, one));  // |a - 1|
  const Wide r = Numbers::root(Numbers::square(beyond) + bb),
             s = Numbers::root(Numbers::square(within) + bb);
  const Wide twice_axis = r + s;
  // r - (a + 1), and the greater and the smaller of s - (a - 1) and s + (a - 1).
  const Wide from_far = Numbers::quotient(bb, r + beyond), greater = s + within;
  const Wide less = Numbers::quotient(bb, greater);
  const Wide axis_less_1 = Numbers::half(Numbers::select(inside, less, greater) + from_far);
  const Wide axis_less_a = Numbers::half(Numbers::select(inside, greater, less) + from_far);
  const Wide axis = Numbers::half(twice_axis);
  return {Numbers::log1p(axis_less_1 + Numbers::root((axis + Numbers::wide(one)) * axis_less_1)),
          Numbers::root((axis + Numbers::wide(a)) * axis_less_a)};
}

/// How far pairs of doubles take a part of the argument: that of exponentials, of hyperbolic
/// functions and of their squares, an angle by the shorter way and by the longer, or a part that is
/// squared itself.
enum class Reach { exponent, hyperbolic, hyperbolic_square, angle, any_angle, square };

template <class Formula>
inline constexpr bool has_angle =
    Formula::reach[0] == Reach::angle || Formula::reach[1] == Reach::angle;

/// size e^iy for a size that is infinite or 0: only the signs of the cosine and the sine count.
inline WidePair<double> turned(double size, double y) {
  if (is_zero(y)) return {size, y};
  const Steps<double> place = steps_of<4, false>(magnitude(y));
  const uint64_t quarter = place.j - (bits(place.rest.high) >> 63);  // begun ones
  return {flip_sign(size, (quarter + 1) << 62), flip_sign(size, quarter << 62 ^ bits(y))};
}

// Each formula is a record with the reach of its two parts. A NaN leaves an element over. Those
// with an angle have a second one, `far`, for doubles so far out that e^x times any nonzero sine or
// cosine of a double overflows, and e^-x times any of them vanishes. The odd functions are z itself
// next to 0.
namespace formulas {

/// e^x cos y + i e^x sin y
struct Exp {
  static constexpr Reach reach[2] = {Reach::exponent, Reach::angle};
  template <class Numbers, class V = typename Numbers::Value>
  static WidePair<V> of(V x, V y) {
    const auto e = Numbers::exp(x);
    const auto [sine, cosine] = Numbers::sine_cosine(y);
    return {Numbers::rounded_product(e, cosine), Numbers::rounded_product(e, sine)};
  }
  static WidePair<double> far(double x, double y) {
    return turned(x > 0 ? infinity<double> : 0, y);
  }
};

/// cosh x cos y + i sinh x sin y
struct Cosh {
  static constexpr Reach reach[2] = {Reach::hyperbolic, Reach::angle};
  template <class Numbers, class V = typename Numbers::Value>
  static WidePair<V> of(V x, V y) {
    const auto [sinh, cosh] = Numbers::sinh_cosh(x);
    const auto [sine, cosine] = Numbers::sine_cosine(y);
    return {Numbers::rounded_product(cosh, cosine), Numbers::rounded_product(sinh, sine)};
  }
  static WidePair<double> far(double x, double y) {
    const auto [re, im] = turned(infinity<double>, y);
    return {re, flip_sign(im, bits(x))};
  }
};

/// sinh x cos y + i cosh x sin y
struct Sinh {
  static constexpr bool is_odd = true;
  static constexpr Reach reach[2] = {Reach::hyperbolic, Reach::angle};
  template <class Numbers, class V = typename Numbers::Value>
  static WidePair<V> of(V x, V y) {
    const auto [sinh, cosh] = Numbers::sinh_cosh(x);
    const auto [sine, cosine] = Numbers::sine_cosine(y);
    return {Numbers::rounded_product(sinh, cosine), Numbers::rounded_product(cosh, sine)};
  }
  static WidePair<double> far(double x, double y) {
    const auto [re, im] = turned(infinity<double>, y);
    return {flip_sign(re, bits(x)), im};
  }
};

/// (sinh x cosh x + i sin y cos y) / (sinh^2 x + cos^2 y)
struct Tanh {
  static constexpr bool is_odd = true;
  static constexpr Reach reach[2] = {Reach::hyperbolic_square, Reach::angle};
  template <class Numbers, class V = typename Numbers::Value>
  static WidePair<V> of(V x, V y) {
    const auto [sinh, cosh] = Numbers::sinh_cosh(x);
    const auto [sine, cosine] = Numbers::sine_cosine(y);
    const auto inverse = Numbers::inverse(Numbers::square(sinh) + Numbers::square(cosine));
    return {Numbers::rounded_product(sinh * cosh, inverse),
            Numbers::rounded_product(sine * cosine, inverse)};
  }
  static WidePair<double> far(double x, double y) {
    const auto [re, im] = turned(0, y);
    return {with_sign_of(x, 1.0), flip_sign(im, bits(re))};
  }
};

/// t - i arcosh A on the ellipse through |x| and |y|, in the quadrant of the number; the other two
/// are turns of it.
struct Acos {
  static constexpr Reach reach[2] = {Reach::square, Reach::square};
  template <class Numbers, class V = typename Numbers::Value>
  static WidePair<V> of(V x, V y) {
    const auto [log, opposite] = ellipse_through<Numbers>(magnitude(x), magnitude(y));
    return {Numbers::rounded(Numbers::angle(opposite, Numbers::wide(x))),
            with_sign_of(-y, Numbers::rounded(log))};
  }
};

struct Acosh {
  static constexpr Reach reach[2] = {Reach::square, Reach::square};
  template <class Numbers, class V = typename Numbers::Value>
  static WidePair<V> of(V x, V y) {
    const auto [log, opposite] = ellipse_through<Numbers>(magnitude(x), magnitude(y));
    return {Numbers::rounded(log),
            with_sign_of(y, Numbers::rounded(Numbers::angle(opposite, Numbers::wide(x))))};
  }
};

struct Asinh {
  static constexpr bool is_odd = true;
  static constexpr Reach reach[2] = {Reach::square, Reach::square};
  template <class Numbers, class V = typename Numbers::Value>
  static WidePair<V> of(V x, V y) {
    const V b = magnitude(y);
    const auto [log, opposite] = ellipse_through<Numbers>(b, magnitude(x));
    return {with_sign_of(x, Numbers::rounded(log)),
            with_sign_of(y, Numbers::rounded(Numbers::angle(Numbers::wide(b), opposite)))};
  }
};

/// With a = |x| and b = |y|:
///
///   re = ln(1 + 4a / ((1 - a)^2 + b^2)) / 4,  im = angle of ((1 - a) (1 + a) - b^2, 2b) / 2
struct Atanh {
  static constexpr bool is_odd = true;
  static constexpr Reach reach[2] = {Reach::square, Reach::square};
  template <class Numbers, class V = typename Numbers::Value>
  static WidePair<V> of(V x, V y) {
    using Wide = typename Numbers::Wide;
    const V one = all_lanes<V>(1), a = magnitude(x), b = magnitude(y);
    const Wide bb = Numbers::square(Numbers::wide(b)), rest = Numbers::sum(one, -a);
    const Wide ratio = Numbers::quotient(Numbers::multiple(4, a), Numbers::square(rest) + bb);
    const Wide angle = Numbers::angle(Numbers::multiple(2, b), rest * Numbers::sum(one, a) + -bb);
    return {with_sign_of(x, Numbers::rounded_multiple(0.25, Numbers::log1p(ratio))),
            with_sign_of(y, Numbers::rounded_multiple(0.5, angle))};
  }
};

/// ln |z| and the angle of z, or both times log10 e.
template <bool decimal>
struct Logarithm {
  static constexpr Reach reach[2] = {Reach::square, Reach::square};
  template <class Numbers, class V = typename Numbers::Value>
  static WidePair<V> of(V x, V y) {
    const auto scaled = [](auto log) { return decimal ? Numbers::to_decimal(log) : log; };
    const auto log = scaled(Numbers::log_of_norm(x, y)), angle = scaled(Numbers::angle(y, x));
    return {Numbers::rounded_multiple(0.5, log), with_sign_of(y, Numbers::rounded(angle))};
  }
};
using Ln = Logarithm<false>;
using Log10 = Logarithm<true>;

/// f(iz) / i for an odd function f, f(iz) for an even one.
template <class Formula, bool odd>
struct Rotated {
  static constexpr bool is_odd = odd;
  static constexpr Reach reach[2] = {Formula::reach[1], Formula::reach[0]};
  template <class Numbers, class V = typename Numbers::Value>
  static WidePair<V> of(V x, V y) {
    return back(Formula::template of<Numbers>(-y, x));
  }
  static WidePair<double> far(double x, double y) { return back(Formula::far(-y, x)); }

 private:
  template <class V>
  static WidePair<V> back(WidePair<V> value) {
    if constexpr (odd) return {value.im, -value.re};
    return value;
  }
};
using Cos = Rotated<Cosh, false>;
using Sin = Rotated<Sinh, true>;
using Tan = Rotated<Tanh, true>;
using Asin = Rotated<Asinh, true>;
using Atan = Rotated<Atanh, true>;

}  // namespace formulas

template <class Formula>
inline constexpr bool is_z_near_0 = [] {
  if constexpr (requires { Formula::is_odd; }) return Formula::is_odd;
  return false;
}();

/// The part of the argument that makes the size of the result, where that is an exponential.
template <class Formula, class V>
inline V exponent_of(V x, V y) {
  return Formula::reach[0] == Reach::angle ? y : x;
}

inline constexpr double far_exponent = 1500;

/// Takes the value from `far` where that holds, and answers whether it does. The parts are finite.
template <class Formula>
inline bool take_far(double x, double y, double& re, double& im) {
  if constexpr (has_angle<Formula>) {
    if (magnitude(exponent_of<Formula>(x, y)) >= far_exponent) {
      const auto value = Formula::far(x, y);
      return re = value.re, im = value.im, true;
    }
  }
  return false;
}

}  // namespace ozr
