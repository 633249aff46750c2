// The complementary error function and the normal distribution function, for doubles and floats.
//
//   erfc y = e^(-y^2) R(y),     erfc(-y) = 2 - erfc y,    R(y) = e^(y^2) erfc y
//   Phi(-x) = erfc(x/sqrt 2)/2, Phi(x) = 1 - Phi(-x)
//
// Three formulas, by the distance from 0:
//
//   1 - erf y   near 0 by a polynomial, of which short terms are taken off exactly
//   1 - erf y   to 5 about the nodes of erf_nodes.h; for negative y to the end
//   e^(-y^2) R  beyond, R a polynomial on eighths of the binades. The square, the exponential and
//               their product with R are carried in two parts
//
// Floats take the same ways in doubles with shorter polynomials, but for the fastest erfc, which
// has one polynomial for all of R.
//
// Results below the normal numbers are rounded once. Which of them are reported as underflow
// differs between the functions and levels, for erfc even with the place in the array.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dErfc: 0.62 at 0x1.3f3e2d6d533ecp+2
//   sErfc: 0.51 at 0x1.2ebf0ap+2, fastest 2^-11.9 at 0x1.1f8e62p+3
//   dCdfNorm: 0.64 at -0x1.9c90848bbcc8p+2
//   sCdfNorm: 0.51 at -0x1.b6c25ep+2
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/exp_log/exp_reduction.h"
#include "vector_math/exp_log/exp_tables.h"
#include "vector_math/special/erf_nodes.h"
#include "vector_math/special/row_polynomial.h"

namespace ozr {
namespace {

/// Both functions are a tail on one side of 0, where `outward` is positive, and `whole` less that
/// tail on the other. To `normal_to` the tail is a normal number, from `end` on it is 0, and from
/// `full` on the other side is `whole`.
struct Erfc {
  static constexpr double whole = 2, near = 0.75, full = 5.9, far = 5, normal_to = 26.5, end = 27.5;
  /// erf(x)/x is first + third z + a polynomial in z - middle, with z = x^2.
  static constexpr double first = 4590.0 / 4096, third = -1305.0 / 4096, middle = 9.0 / 32;
  static constexpr double near_series[11] = {
      -4.541437920464672e-05,  1.2343681533679349e-05,  0.09246954173096404,
      -0.021614855089347896,   0.0041539727681389645,   -0.0006742642455300573,
      9.452721477925602e-05,   -1.1650582791762937e-05, 1.2804226968997495e-06,
      -1.2713430355971412e-07, 1.1472208843488571e-08};
  template <class V>
  static V outward(V x) {
    return x;
  }
  template <class V>
  static ErfNode<V> node(V ax) {
    const V y = smaller(ax, all_lanes<V>(last_erf_node));
    const auto [c, j] = round_by_adding(y, 0x1p45);
    return erf_node(j, c, y - c);
  }
  static constexpr double square_scale = 1, argument_scale = 1;
  template <class V>
  static TwoPart<V> argument(V ax) {
    return {ax, V{}};
  }
};

struct Normal {
  static constexpr double whole = 1, near = 0.9375, full = 8.3, far = 7, normal_to = 37.5,
                          end = 38.75;
  /// The same for (Phi(x) - 1/2)/x.
  static constexpr double first = 1627.0 / 4096, third = -239.0 / 4096, middle = 7.0 / 16;
  static constexpr double near_series[11] = {
      -2.244737815877873e-05, -5.869633212754616e-05, 0.008540201811778045, -0.0010023306937894554,
      9.657134054603887e-05,  -7.852038707171915e-06, 5.51140229267968e-07, -3.3999114693252e-08,
      1.869792058901574e-09,  -9.282807503999136e-11, 4.187203829525595e-12};
  template <class V>
  static V outward(V x) {
    return -x;
  }
  /// The nodes lie at multiples of sqrt 2/128, of which the first part has 42 bits.
  template <class V>
  static ErfNode<V> node(V ax) {
    const V y = smaller(ax, all_lanes<V>(last_erf_node * 1.4142135623730951));
    const auto [n, j] = nearest_integer(y * 90.50966799187809);
    const V rest = (y - n * 0x1.6A09E667F38p-7) - n * 0x1.E6484597D89B3p-50;
    return erf_node(j, n * 0x1p-7, rest * argument_scale);
  }
  static constexpr double square_scale = 0.5, argument_scale = 0.7071067811865476;
  template <class V>
  static TwoPart<V> argument(V ax) {
    const TwoPart<V> y = exact_product(ax, all_lanes<V>(argument_scale));
    return {y.high, y.low + ax * -4.833646656726457e-17};
  }
};

// ---- The three formulas ----

/// For magnitudes up to `near`. The short terms of a short number are exact.
template <class Function, class V>
V by_series(V x) {
  const V y = Function::outward(x), z = y * y;
  const V ys = round_by_adding(y, 0x1.8p39).value;
  const V quotient = Function::first + Function::third * (ys * ys);
  const V leading = Function::whole / 2 - quotient * ys;
  const V rest = (quotient + Function::third * (z + y * ys)) * (y - ys);

  const V u = z - Function::middle, w = u * u, ww = w * w;
  constexpr auto& c = Function::near_series;
  const auto pair = [u](int k) { return c[k + 1] * u + c[k]; };
  const V series =
      ((c[10] * w + pair(8)) * ww + (pair(6) * w + pair(4))) * ww + (pair(2) * w + pair(0));
  return leading - (y * series + rest);
}

/// The p of a node up to 5: the terms of the integral of e^(-2us - d^2 s^2) over s from 0 to 1, but
/// for the first.
template <class V>
V series(V u, V dd) {
  // In pairs, which the processor computes side by side.
  const V w = u * u;
  const auto pair = [u](double even, double odd) { return odd * u + even; };
  const V with_u =
      ((pair(one_over(78.75), -one_over(315.0)) * w + pair(one_over(7.5), -one_over(22.5))) * w +
       pair(one_over(1.5), -one_over(3.0))) *
          w -
      u;
  const V with_dd =
      (pair(-one_over(10.5), one_over(30.0)) * w + pair(-one_over(2.5), one_over(4.5))) * w +
      pair(-one_over(3.0), 0.5);
  const V with_dddd = one_over(7.0) * w + pair(one_over(10.0), -one_over(6.0));
  return (with_dddd * dd + with_dd) * dd + with_u;
}
/// The same for floats.
template <class V>
V short_series(V u, V dd) {
  return (0.5 * u - one_over(3.0)) * dd + horner(u, -one_over(3.0), one_over(1.5), -1.0) * u;
}

/// For anything below `far`.
template <class Function, class Real, class V>
V by_node(V x) {
  const auto [erf, erf_low, slope, u, d, dd] = Function::node(magnitude(x));
  const V step = slope * d;
  const V p = std::is_same_v<Real, double> ? series(u, dd) : short_series(u, dd);
  const BitsOf<V> side = bits(Function::outward(x));
  const TwoPart<V> leading = ordered_sum(all_lanes<V>(1), -flip_sign(erf, side));
  const V rest = flip_sign(p * step + erf_low + step, side);
  return (leading.high + (leading.low - rest)) * (Function::whole / 2);
}

/// For R(y).
template <class V>
Place<V> scaled_erfc_place(V y) {
  return place_by_eighths(scaled_erfc_rows, y, 4, 27.9);
}

/// From `far` to `end`.
template <class Function, class V>
V tail_beyond(V ax) {
  // The square as an exact high part and a rest: e^-(h + rest) = 2^m 2^(j/128) e^t.
  const auto [ax_high, ax_low] = halve(ax);
  const V h = Function::square_scale * ax_high * ax_high;
  const V rest = Function::square_scale * ax_low * (ax + ax_high);
  constexpr Reduction<double> split = {7, 0.0054152123630046844, -1.4880111718420063e-11};
  const auto [leading, k] = reduce<split>(-h);
  const V t = leading - rest, tt = t * t;
  const V p = ((one_over(120.0) * t + one_over(24.0)) * tt + (one_over(6.0) * t + 0.5)) * tt + t;
  const auto [e, e_low] = look_up<V>(exp2_split_128, row_field<7>(k));
  const V e_rest = (e + e_low) * p + e_low;

  const TwoPart<V> y = Function::argument(ax);
  Place<V> place = scaled_erfc_place(y.high);
  place.t += y.low;
  const TwoPart<V> r = value_in_parts<11>(place);

  const auto [r_high, r_low] = halve(r.high);
  const V high = e * r_high, low = e * (r_low + r.low) + e_rest * (r.high + r.low);
  // The least results are counted in last places first: they are rounded once, and no product
  // underflows, which would stop the processor.
  const MaskOf<V> least = ax > Function::normal_to;
  const V places = zero_where<V>(negated(least), from_bits<V>(BitsOf<V>{} + 1074));
  const V power =
      from_bits<V>(power_of_two_bits<V>((k >> 7) + bits(places))) * (Function::whole / 2);
  const V value = (high + low) * power;
  if (!any_lane(least)) return value;
  return select<V>(least, from_last_places<V>({high * power, low * power}), value);
}

/// The same for floats, whose squares are exact in a double.
template <class Function, class V>
V short_tail_beyond(V ax) {
  constexpr Reduction<double> split = {6, 0.010830424696249145};
  const auto [t, k] = reduce<split>(-(Function::square_scale * ax * ax));
  const V p = (one_over(6.0) * t + 0.5) * (t * t) + t;
  const V e = look_up<V>(exp2_parts_64, row_field<6>(k)).first;
  const V r = short_value<7>(scaled_erfc_place(Function::argument_scale * ax));
  return (e * p + e) * r * from_bits<V>(power_of_two_bits<V>(k >> 6)) * (Function::whole / 2);
}

/// Anything but a NaN.
template <class Function, class Real, class V>
V value_at(V x) {
  const V ax = magnitude(x), outward = Function::outward(x);
  const MaskOf<V> near = ax < Function::near, far = outward >= Function::far,
                  full = outward < -Function::full;
  if (every_lane(near)) return by_series<Function>(x);
  const auto by_tail = [ax] {
    if constexpr (std::is_same_v<Real, double>)
      return tail_beyond<Function>(smaller(all_lanes<V>(Function::end), ax));
    else
      return short_tail_beyond<Function>(smaller(all_lanes<V>(15), ax));
  };
  V r = all_lanes<V>(Function::whole);
  if (!every_lane(either(far, full))) r = by_node<Function, Real>(x);
  if (any_lane(near)) r = select(near, by_series<Function>(spared(negated(near), x)), r);
  if (any_lane(far)) r = select(far, by_tail(), r);
  return r;
}

/// Elements are left over only to be reported, and since the formula loses the sign and the payload
/// of a NaN. Infinite arguments have no underflow.
template <class Real>
int32_t underflow_if(bool beyond, Real x, Real& r) {
  if (is_nan(x)) r = quieted(x);
  return beyond && is_finite(x) ? EFN_STATUS_UNDERFLOW : EFN_STATUS_OK;
}

/// Reports results that are 0.
struct HighErfc {
  static constexpr const char* name = "vdErfc";
  static constexpr bool sees_results = true;
  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    r = value_at<Erfc, double>(x);
    const auto is_beyond = [](auto top) { return (top >= 0x403B39DC) & (top < 0x7FF00000); };
    return either(test_tops(is_beyond, x), unordered(x, x));
  }
  static int32_t special(double x, double& r) { return underflow_if(x > 27.226017111108362, x, r); }
};

/// Reports subnormal results too, but only behind the last block and in blocks with an argument
/// that lies farther out still.
struct LowErfc {
  static constexpr const char* name = "vdErfc";
  static constexpr int block = 4;
  static constexpr bool rest_singly = true, sees_results = true;
  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    return r = value_at<Erfc, double>(x), magnitude_from(x, 27.22603);
  }
  static int32_t special(double x, double& r) { return underflow_if(x > 26.543258454250978, x, r); }
};

/// Reports results that are 0.
struct DoubleNormal {
  static constexpr const char* name = "vdCdfNorm";
  static constexpr bool sees_results = true;
  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    return r = value_at<Normal, double>(x), either(x < -38.485408335567335, unordered(x, x));
  }
  static int32_t special(double x, double& r) {
    return underflow_if(x < -38.485408335567335, x, r);
  }
};

// ---- Floats ----

/// Subnormal results and zeros are reported behind the last block and in blocks with an argument
/// whose result is 0.
template <class Formula>
struct FloatErfc : Formula {
  static constexpr const char* name = "vsErfc";
  static constexpr bool rest_singly = true, sees_results = true;
  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    return r = Formula::value(x), magnitude_from(x, Formula::last);
  }
  static int32_t special(float x, float& r) { return underflow_if(x > 9.19454861f, x, r); }
};

struct HighFloatErfc {
  static constexpr int block = 4;
  static constexpr float last = 10.054195f;

  template <class V>
  static V value(V x) {
    return in_double([](auto wide) { return value_at<Erfc, float>(wide); }, x);
  }
};

/// R about 5, good to 2e-4.
struct FastFloatErfc {
  static constexpr int block = 8;
  static constexpr float last = 10.054196f;

  template <class V>
  static V value(V x) {
    const V ax = at_most(last, magnitude(x)), t = ax - 5.0f, q = ax * ax;
    const Rounded<V> n = nearest_integer(q * log2_e<V>);
    const V rest = n.value * 0.693147182f - q;
    const V power = from_bits<V>((147 - n.integer) << 23) * 0x1p-20f;
    const V e = horner(rest, 0.0416666679f, 0.166666672f, 0.5f, 1.0f, 1.0f) * power;
    const V tt = t * t;
    const V odd = horner(tt, -2.16610355e-10f, 7.51881846e-9f, -1.45156733e-7f, -1.98759651e-7f,
                         -2.32536058e-5f, -7.70210114e-4f, -2.1310918e-2f);
    const V even = horner(tt, 1.7233911e-9f, -7.41209050e-8f, 1.66145605e-6f, -9.63324692e-6f,
                          1.96862966e-4f, 3.95224243e-3f, 0.110725597f);
    const V tail = zero_where<V>(magnitude_from(x, last), (odd * t + even) * e);
    const V whole = select<V>(test_tops([](auto top) { return top < 0; }, x), all_lanes<V>(2), V{});
    return whole + flip_sign(tail, bits(x));
  }
};

struct FloatNormal {
  static constexpr const char* name = "vsCdfNorm";
  static constexpr bool sees_results = true;
  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    r = in_double([](auto wide) { return value_at<Normal, float>(wide); }, x);
    return either(x < -14.1701851f, unordered(x, x));
  }
  static int32_t special(float x, float& r) { return underflow_if(x < -14.1701851f, x, r); }
};

}  // namespace

OZR_VECTOR_FUNCTION(d, Erfc, kernel<LowErfc>, kernel<HighErfc>, kernel<LowErfc>, 45.0f, 63.97f,
                    45.0f)
OZR_VECTOR_FUNCTION(s, Erfc, kernel<FloatErfc<HighFloatErfc>>, kernel<FloatErfc<HighFloatErfc>>,
                    kernel<FloatErfc<FastFloatErfc>>, 22.89f, 29.2f, 11.22f)
OZR_VECTOR_FUNCTION(d, CdfNorm, kernel<DoubleNormal>, kernel<DoubleNormal>, kernel<DoubleNormal>,
                    25.77f, 37.8f, 20.85f)
OZR_VECTOR_FUNCTION(s, CdfNorm, kernel<FloatNormal>, kernel<FloatNormal>, kernel<FloatNormal>,
                    10.96f, 14.99f, 9.34f)

}  // namespace ozr
