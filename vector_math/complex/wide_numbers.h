// The kinds of numbers on which the formulas of the complex functions are written:
//
//   ExtendedNumbers   80-bit numbers, one by one: any finite argument of any function
//   PairNumbers       sums of two doubles in packs: what doubles need
//   PlainNumbers      plain doubles in packs: enough for the low level of doubles
//   AnyAngle, PlainAnyAngle   the same with angles of any size, which take longer
//   FloatNumbers      plain doubles for the values of floats, whose squares are exact in them
//
// A kind is a record of the types Wide and Value (a double or a pack of them) and the real
// functions that the formulas are made of. Where packs cannot give a result, it is a NaN.
#pragma once

#include "numeric/two_part.h"
#include "vector_math/eighty_bit/eighty_bit.h"
#include "vector_math/exp_log/exp_reduction.h"
#include "vector_math/exp_log/exp_tables.h"
#include "vector_math/exp_log/natural_log.h"
#include "vector_math/inverse_trig/arc_tangent.h"
#include "vector_math/trig/any_size.h"

namespace ozr {

inline constexpr double log10_e = 0x1.BCB7B1526E50Ep-2, log10_e_low = 0x1.95355BAAAFAD3p-57;

struct ExtendedNumbers {
  using Wide = Extended;
  using Value = double;

  static Wide exp(double x) { return extended_exp(x); }
  static SineCosine<Wide> sine_cosine(double x) { return extended_sine_cosine(x); }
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

  /// ln(x^2 + y^2) for finite parts, not both 0.
  static Wide log_of_norm(double x, double y) {
    const bool ordered = bits(magnitude(x)) >= bits(magnitude(y));
    const Wide a = ordered ? x : y, b = ordered ? y : x, aa = a * a, bb = b * b;
    const Wide norm = aa + bb;
    if (std::fabs(norm - 1) > 0.03) return extended_log(norm);
    // Next to the unit circle only the lost digits may remain.
    return extended_log(norm, ((aa - norm) + bb) + (rest_of_square(x) + rest_of_square(y)));
  }
  static Wide to_decimal(Wide log) { return log * log10_e_low + log * log10_e; }

 private:
  /// What v * v leaves out of v^2.
  static Wide rest_of_square(double v) {
    const double v_high = from_bits<double>(bits(v) & ~uint64_t{0x7FFFFFF});
    const Wide wide = v, high = v_high, low = wide - high;
    return ((high * high - wide * wide) + 2 * high * low) + low * low;
  }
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
    const auto [e, e_low] = look_up<V>(exp2_split_128, row_field<7>(k.integer));
    const V power = from_bits<V>(power_of_two_bits<V>(k.integer >> 7));
    const TwoPart<V> leading = exact_product(e, t);
    const TwoPart<V> sum = ordered_sum(e, leading.high);
    const V rest = sum.low + (leading.low + (e * p + e_low * ((1.0 + t) + p)));
    const Wide value = ordered_sum(sum.high, rest);
    return {value.high * power, value.low * power};
  }
  static SineCosine<TwoPart<V>> sine_cosine(V x) {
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
  static Wide select(MaskOf<V> mask, Wide yes, Wide no) { return ozr::select(mask, yes, no); }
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
  static Wide angle(V y, V x) { return HighAngle::in_parts(y, x); }

  static Wide log_of_norm(V x, V y) {
    const TwoPart<V> norm = exact_square(x) + exact_square(y), log = log_in_parts(norm);
    // Next to the unit circle the norm has lost too many digits.
    const MaskOf<V> near_circle = magnitude(norm.high - 1.0) < 0x1p-40;
    return {ozr::select(near_circle, all_lanes<V>(default_nan<double>), log.high), log.low};
  }
  static Wide to_decimal(Wide log) {
    return ordered_sum(log.high, log.low) * Wide{all_lanes<V>(log10_e), all_lanes<V>(log10_e_low)};
  }
};

template <class V>
struct AnyAngle : PairNumbers<V> {
  static SineCosine<TwoPart<V>> sine_cosine(V x) {
    const Steps<V> place = steps_of<512>(magnitude(x));
    const TwoPart<V> sine = sine_at_step(place.j, place.rest),
                     cosine = sine_at_step(place.j + 128, place.rest);
    const V high = select(unsure(place), all_lanes<V>(default_nan<double>), sine.high);
    const TwoPart<V> sum = ordered_sum(high, sine.low);
    return {{flip_sign(sum.high, bits(x)), flip_sign(sum.low, bits(x))},
            ordered_sum(cosine.high, cosine.low)};
  }
};

template <class V>
struct PlainNumbers {
  using Wide = V;
  using Value = V;

  /// e^x = scale s (1 + p), with s = 2^(j/128) and a power of two as scale, which comes last:
  /// smaller terms of the smallest results would be flushed.
  struct Power {
    V s, p, scale;
  };
  static Power exp_in_parts(V x) {
    constexpr Reduction<double> split = {7, 0.00541521234663378, 1.4907929134926466e-12};
    const auto [t, k] = reduce<split>(x);
    return {from_bits<V>(look_up<V>(exp2_fraction_128, row_field<7>(k)) | bits(1.0)),
            horner(t, one_over(120.0), one_over(24.0), one_over(6.0), 0.5) * t * t + t,
            from_bits<V>(power_of_two_bits<V>(k >> 7))};
  }
  static V exp(V x) {
    const auto [s, p, scale] = exp_in_parts(x);
    return (s * p + s) * scale;
  }

  /// By steps of pi/256, for |x| up to 65568.
  static SineCosine<V> sine_cosine(V x) {
    constexpr double part1 = 0.012271846302610356, part2 = 4.747734770549973e-13,
                     part3 = 1.5798955068718364e-23;
    const V v = magnitude(x);
    const Rounded<V> k = nearest_integer(v * 81.48733086305042);
    const V t = ((v - k.value * part1) - k.value * part2) - k.value * part3;
    return at_step(x, k.integer, t);
  }
  static SineCosine<V> at_step(V x, BitsOf<V> j, V t) {
    return {flip_sign(short_sine_at_step(j, t), bits(x)), short_sine_at_step(j + 128, t)};
  }

  static V inverse(V x) { return 1.0 / x; }
  static V rounded_product(V a, V b) { return a * b; }
  static V wide(V x) { return x; }
  static V multiple(double power_of_two, V x) { return power_of_two * x; }
  static V half(V x) { return 0.5 * x; }
  static V square(V x) { return x * x; }
  static V sum(V a, V b) { return a + b; }
  static V root(V x) { return square_root(x); }
  static V quotient(V a, V b) { return a / b; }
  static V select(MaskOf<V> mask, V yes, V no) { return ozr::select(mask, yes, no); }
  static V rounded(V x) { return x; }
  static V rounded_multiple(double power_of_two, V x) { return power_of_two * x; }
  static V log1p(V x) { return natural_log(exact_sum(all_lanes<V>(1), x)); }
  static V angle(V y, V x) {
    const V up = magnitude(y), far = magnitude(x);
    const MaskOf<V> steep = up > far;
    const V t = select(steep, -far, up) / select(steep, up, far);
    const V arc = long_arc(t) + select(steep, all_lanes<V>(1.5707963267948966), V{});
    return select(x < V{}, 3.1415926535897931 - arc, arc);
  }
  static V log_of_norm(V x, V y) { return value_of(PairNumbers<V>::log_of_norm(x, y)); }
  static V to_decimal(V log) { return log * log10_e; }
};

template <class V>
struct PlainAnyAngle : PlainNumbers<V> {
  static auto sine_cosine(V x) {
    const Steps<V> place = steps_of<512, false>(magnitude(x));
    const V t = select<V>(unsure(place), all_lanes<V>(default_nan<double>), place.rest.high);
    return PlainNumbers<V>::at_step(x, place.j, t);
  }
};

template <class V>
struct FloatNumbers : PlainNumbers<V> {
  using Plain = PlainNumbers<V>;

  /// Beyond 350 as at 350: neither result is a float, nor is its product with a sine of a float.
  static V exp(V x) {
    return Plain::exp(smaller(larger(x, all_lanes<V>(-350)), all_lanes<V>(350)));
  }
  static HyperbolicPair<V> sinh_cosh(V x) {
    const auto [s, p, scale] = Plain::exp_in_parts(smaller(magnitude(x), all_lanes<V>(350)));
    const V e_less_1 = s * scale * p + (s * scale - 1.0), e = (s * p + s) * scale,
            inverse = 1.0 / e;
    return {with_sign_of(x, 0.5 * (e_less_1 + e_less_1 * inverse)), 0.5 * (e + inverse)};
  }
  static auto sine_cosine(V x) {
    SineCosine<V> r;
    return sine_cosine_of_float(x, r.sine, r.cosine), r;
  }
  static V log_of_norm(V x, V y) {
    const V xx = x * x, yy = y * y;
    return natural_log(ordered_sum(larger(xx, yy), smaller(xx, yy)));  // both exact
  }
};

}  // namespace ozr
