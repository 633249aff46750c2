// The formulas of the complex functions, written once for two kinds of wide numbers: 80-bit ones,
// which take any argument, and pairs of doubles in packs, which are fast where nothing overflows or
// vanishes on the way.
//
// A kind of numbers is a record of the types Wide and Value (a double or a pack of them) and the
// real functions that the formulas need.
#pragma once

#include "numeric/two_part.h"
#include "vector_math/eighty_bit/eighty_bit.h"
#include "vector_math/exp_log/exp_tables.h"
#include "vector_math/exp_log/natural_log.h"
#include "vector_math/inverse_trig/arc_tangent.h"
#include "vector_math/trig/reduction.h"

namespace ozr {

template <class Wide>
struct WidePair {
  Wide re, im;
};

struct ExtendedNumbers {
  using Wide = Extended;
  using Value = double;

  static Wide exp(double x) { return extended_exp(x); }
  static ExtendedPair sine_cosine(double x) { return extended_sine_cosine(x); }
  static HyperbolicPair<Wide> sinh_cosh(double x) { return extended_sinh_cosh(x); }
  static Wide inverse(Wide x) { return 1 / x; }
  static double rounded_product(Wide a, Wide b) { return static_cast<double>(a * b); }

  static Wide wide(double x) { return x; }
  static Wide multiple(double power_of_two, double x) { return Extended{x} * power_of_two; }
  static Wide half(Wide x) { return x * 0.5; }
  static Wide square(Wide x) { return x * x; }
  static Wide sum(double a, double b) { return Extended{a} + b; }
  static Wide root(Wide x) { return __builtin_sqrtl(x); }
  static Wide quotient(Wide a, Wide b) { return b == 0 ? 0 : a / b; }
  static Wide select(bool mask, Wide yes, Wide no) { return mask ? yes : no; }
  static double rounded(Wide x) { return static_cast<double>(x); }
  static double rounded_multiple(double power_of_two, Wide x) { return rounded(power_of_two * x); }
  static Wide log1p(Wide x) { return extended_log1p(x); }
  /// The angle of (x, y) for y >= 0.
  static Wide angle(Wide y, Wide x) { return extended_angle(y, x); }
};

template <class V>
struct PairNumbers {
  using Wide = TwoPart<V>;
  using Value = V;

  /// e^x = 2^m 2^(j/128) e^t
  static Wide exp(V x) {
    constexpr double step_high = 0.00541521234663378, step_low = 1.4907929134926466e-12;
    const Rounded<V> k = nearest_integer(x * (128 * log2_e<V>));
    const V u = x - k.value * step_high, t = u - k.value * step_low;
    const V t_low = (u - t) - k.value * step_low, tt = t * t;
    const V p =
        ((one_over(120.0) * t + one_over(24.0)) * tt + (one_over(6.0) * t + 0.5)) * tt + t_low;
    const auto [e, e_low] = look_up<V>(exp2_split_128, k.integer & 127);
    const V power = from_bits<V>(power_of_two_bits<V>(k.integer >> 7));
    const TwoPart<V> leading = exact_product(e, t);
    const TwoPart<V> sum = ordered_sum(e, leading.high);
    const V rest = sum.low + (leading.low + (e * p + e_low * ((1.0 + t) + p)));
    const Wide value = ordered_sum(sum.high, rest);
    return {value.high * power, value.low * power};
  }
  static SineCosineParts<V> sine_cosine(V x) {
    const auto [sine, cosine] = sine_cosine_in_parts(x);
    return {ordered_sum(sine.high, sine.low), ordered_sum(cosine.high, cosine.low)};
  }
  static HyperbolicPair<Wide> sinh_cosh(V x) {
    const V ax = magnitude(x);
    const Wide e = exp(ax), i = inverse(e);
    const auto half_sum = [](Wide a, Wide b) {
      const Wide sum = ordered_sum(a.high, b.high);
      return Wide{0.5 * sum.high, 0.5 * (sum.low + (a.low + b.low))};
    };
    const V z = x * x;
    const V series = ax * z *
                     horner(z, one_over(355687428096000.0), one_over(1307674368000.0),
                            one_over(6227020800.0), one_over(39916800.0), one_over(362880.0),
                            one_over(5040.0), one_over(120.0), one_over(6.0));
    const Wide far = half_sum(e, -i);
    const MaskOf<V> small = ax < 0.5;
    const Wide sinh =
        ordered_sum(ozr::select(small, ax, far.high), ozr::select(small, series, far.low));
    return {{with_sign_of(x, sinh.high), flip_sign(sinh.low, bits(x))}, half_sum(e, i)};
  }
  static Wide inverse(Wide x) {
    const V r = 1.0 / x.high;
    const TwoPart<V> p = exact_product(r, x.high);
    return {r, ((1.0 - p.high) - p.low - r * x.low) * r};
  }
  /// A zero keeps its sign.
  static V rounded_product(Wide a, Wide b) {
    const TwoPart<V> p = exact_product(a.high, b.high);
    return with_sign_of(p.high, p.high + (p.low + (a.high * b.low + a.low * b.high)));
  }

  static Wide wide(V x) { return {x, V{}}; }
  static Wide multiple(double power_of_two, V x) { return {power_of_two * x, V{}}; }
  static Wide half(Wide x) { return {0.5 * x.high, 0.5 * x.low}; }
  static Wide square(Wide x) {
    const Wide s = exact_square(x.high);
    return {s.high, s.low + 2.0 * x.high * x.low};
  }
  static Wide sum(V a, V b) { return exact_sum(a, b); }
  static Wide root(Wide x) { return root_in_parts(x); }
  static Wide quotient(Wide a, Wide b) { return a / b; }
  static Wide select(MaskOf<V> mask, Wide yes, Wide no) {
    return {ozr::select(mask, yes.high, no.high), ozr::select(mask, yes.low, no.low)};
  }
  static V rounded(Wide x) { return value_of(x); }
  static V rounded_multiple(double power_of_two, Wide x) { return power_of_two * rounded(x); }
  static Wide log1p(Wide x) {
    const TwoPart<V> y = exact_sum(all_lanes<V>(1), x.high);
    return log_in_parts<V>({y.high, y.low + x.low});
  }
  static Wide angle(Wide y, Wide x) {
    // The low parts turn the angle by their part across it.
    const V across = (x.high * y.low - x.low * y.high) / (x.high * x.high + y.high * y.high);
    return HighAngle::in_parts(y.high, x.high, across);
  }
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

inline constexpr double log10_e = 0x1.BCB7B1526E50Ep-2, log10_e_low = 0x1.95355BAAAFAD3p-57;

/// How far the packs take a part of the argument: that of exponentials, that of hyperbolic
/// functions, that of an angle's functions, or one that is squared.
enum class Reach { exponent, hyperbolic, angle, square };

// Each formula is a record with the reach of its two parts. A NaN leaves an element over.
namespace formulas {

struct Exp {
  static constexpr Reach reach[2] = {Reach::exponent, Reach::angle};
  template <class Numbers, class V = typename Numbers::Value>
  static WidePair<V> of(V x, V y) {
    const auto e = Numbers::exp(x);
    const auto [sine, cosine] = Numbers::sine_cosine(y);
    return {Numbers::rounded_product(e, cosine), Numbers::rounded_product(e, sine)};
  }
};

struct Cosh {
  static constexpr Reach reach[2] = {Reach::hyperbolic, Reach::angle};
  template <class Numbers, class V = typename Numbers::Value>
  static WidePair<V> of(V x, V y) {
    const auto [sinh, cosh] = Numbers::sinh_cosh(x);
    const auto [sine, cosine] = Numbers::sine_cosine(y);
    return {Numbers::rounded_product(cosh, cosine), Numbers::rounded_product(sinh, sine)};
  }
};

struct Sinh {
  static constexpr Reach reach[2] = {Reach::hyperbolic, Reach::angle};
  template <class Numbers, class V = typename Numbers::Value>
  static WidePair<V> of(V x, V y) {
    const auto [sinh, cosh] = Numbers::sinh_cosh(x);
    const auto [sine, cosine] = Numbers::sine_cosine(y);
    return {Numbers::rounded_product(sinh, cosine), Numbers::rounded_product(cosh, sine)};
  }
};

struct Tanh {
  static constexpr Reach reach[2] = {Reach::hyperbolic, Reach::angle};
  template <class Numbers, class V = typename Numbers::Value>
  static WidePair<V> of(V x, V y) {
    const auto [sinh, cosh] = Numbers::sinh_cosh(x);
    const auto [sine, cosine] = Numbers::sine_cosine(y);
    const auto inverse = Numbers::inverse(Numbers::square(sinh) + Numbers::square(cosine));
    return {Numbers::rounded_product(sinh * cosh, inverse),
            Numbers::rounded_product(sine * cosine, inverse)};
  }
};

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

/// ln |z| and the angle of z, or both times log10 e. For packs alone: 80-bit numbers take the norm
/// without its rounding errors.
template <bool decimal>
struct Logarithm {
  static constexpr Reach reach[2] = {Reach::square, Reach::square};

  template <class Numbers, class V = typename Numbers::Value>
  static WidePair<V> of(V x, V y) {
    const TwoPart<V> norm = exact_square(x) + exact_square(y);
    const TwoPart<V> log = scaled(log_in_parts(norm)), angle = scaled(HighAngle::in_parts(y, x));
    // Next to the unit circle the norm has lost too many digits.
    const MaskOf<V> near_circle = magnitude(norm.high - 1.0) < 0x1p-40;
    return {select<V>(near_circle, all_lanes<V>(default_nan<double>), 0.5 * value_of(log)),
            with_sign_of(y, value_of(angle))};
  }

  template <class V>
  static TwoPart<V> scaled(TwoPart<V> x) {
    if constexpr (!decimal) return x;
    return ordered_sum(x.high, x.low) *
           TwoPart<V>{all_lanes<V>(log10_e), all_lanes<V>(log10_e_low)};
  }
};
using Ln = Logarithm<false>;
using Log10 = Logarithm<true>;

/// f(iz) / i for an odd function f, f(iz) for an even one.
template <class Formula, bool odd>
struct Rotated {
  static constexpr Reach reach[2] = {Formula::reach[1], Formula::reach[0]};
  template <class Numbers, class V = typename Numbers::Value>
  static WidePair<V> of(V x, V y) {
    const WidePair<V> value = Formula::template of<Numbers>(-y, x);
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

}  // namespace ozr
