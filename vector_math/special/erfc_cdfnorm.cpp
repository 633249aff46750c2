// The complementary error function and the normal distribution function, for doubles and floats.
//
//   erfc y = e^(-y^2) R(y),     erfc(-y) = 2 - erfc y,    R(y) = e^(y^2) erfc y
//   Phi(-x) = erfc(x/sqrt 2)/2, Phi(x) = 1 - Phi(-x)
//
// R is a polynomial on each of 63 intervals of y. The square, the exponential and their product
// with R are carried in two parts. Floats are computed in doubles with shorter polynomials, but for
// the fastest erfc, which has one polynomial for all of R.
//
// Results below the normal numbers are rounded once. Which of them are reported as underflow
// differs between the functions and levels, for erfc even with the place in the array.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dErfc: 0.56 at 0x1.3c5807b8c555bp+4
//   sErfc: 0.5 at 0x1.0c9df4p+2, fastest 2^-11.9 at 0x1.1e50aep+3
//   dCdfNorm: 0.57 at -0x1.c55009cc3d658p+4
//   sCdfNorm: 0.5 at -0x1.6a92e2p+2
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/exp_log/exp_reduction.h"
#include "vector_math/exp_log/exp_tables.h"
#include "vector_math/special/row_polynomial.h"

namespace ozr {
namespace {

/// Both functions are a tail on one side of 0, where `outward` is positive, and `whole` less that
/// tail on the other. From `end` on the tail is 0.
struct Erfc {
  static constexpr double whole = 2, end = 27.5;
  template <class V>
  static V outward(V x) {
    return x;
  }
  static constexpr double square_scale = 1, argument_scale = 1;
  template <class V>
  static TwoPart<V> argument(V ax) {
    return {ax, V{}};
  }
};

struct Normal {
  static constexpr double whole = 1, end = 38.75;
  template <class V>
  static V outward(V x) {
    return -x;
  }
  static constexpr double square_scale = 0.5, argument_scale = 0.7071067811865476;
  template <class V>
  static TwoPart<V> argument(V ax) {
    const TwoPart<V> y = exact_product(ax, all_lanes<V>(argument_scale));
    return {y.high, y.low + ax * -4.833646656726457e-17};
  }
};

/// value times power, which may be a subnormal number.
template <class V>
struct Tail {
  TwoPart<V> value;
  V power;
};

template <class Function, class V>
Tail<V> tail_beyond(V ax) {
  // The square as an exact high part and a rest: e^-(h + rest) = 2^m 2^(j/128) e^t.
  const auto [ax_high, ax_low] = halve(ax);
  const V h = Function::square_scale * ax_high * ax_high;
  const V rest = Function::square_scale * ax_low * (ax + ax_high);
  constexpr Reduction<double> split = {7, 0.0054152123630046844, -1.4880111718420063e-11};
  const auto [leading, k] = reduce<split>(-h);
  const V t = leading - rest, tt = t * t;
  const V p = ((one_over(120.0) * t + one_over(24.0)) * tt + (one_over(6.0) * t + 0.5)) * tt + t;
  const auto [e, e_low] = look_up<V>(exp2_split_128, k & 127);
  const V e_rest = (e + e_low) * p + e_low;

  const TwoPart<V> y = Function::argument(ax);
  Place<V> place = scaled_erfc_place(y.high);
  place.t += y.low;
  const TwoPart<V> r = value_in_parts<11>(place);

  const auto [r_high, r_low] = halve(r.high);
  const V power = from_bits<V>(power_of_two_bits<V>((k >> 7) + 200));
  return {{e * r_high, e * (r_low + r.low) + e_rest * (r.high + r.low)},
          power * (0x1p-200 * Function::whole / 2)};
}

/// `tail` or the other value, by the side of 0 on which x lies.
template <class Function, class V>
V choose_side(V x, V tail, V whole_less_tail) {
  const MaskOf<V> inward = test_tops([](auto top) { return top < 0; }, Function::outward(x));
  return select<V>(inward, whole_less_tail, tail);
}

template <class Function, class V>
V double_value(V x) {
  const V ax = smaller(all_lanes<V>(Function::end), magnitude(x));
  const auto [v, power] = tail_beyond<Function>(ax);
  const V high = v.high * power, sum = Function::whole - high;
  const V rest = ((Function::whole - sum) - high) - v.low * power;
  // The tail is rounded once, so that subnormal results are right.
  return choose_side<Function>(x, (v.high + v.low) * power, rest + sum);
}

/// For floats, whose squares are exact in a double.
template <class Function, class V>
V value_for_float(V x) {
  const V ax = smaller(all_lanes<V>(15), magnitude(x));
  constexpr Reduction<double> split = {6, 0.010830424696249145};
  const auto [t, k] = reduce<split>(-(Function::square_scale * ax * ax));
  const V p = (one_over(6.0) * t + 0.5) * (t * t) + t;
  const V e = look_up<V>(exp2_parts_64, k & 63).first;
  const V r = short_value<7>(scaled_erfc_place(Function::argument_scale * ax));
  const V tail =
      (e * p + e) * r * from_bits<V>(power_of_two_bits<V>(k >> 6)) * (Function::whole / 2);
  return choose_side<Function>(x, tail, Function::whole - tail);
}

template <class Function, class V>
V float_value(V x) {
  return in_double([](auto wide) { return value_for_float<Function>(wide); }, x);
}

/// The formulas lose the sign and the payload of a NaN.
template <class Real>
Real unless_nan(Real x, Real value) {
  return is_nan(x) ? quieted(x) : value;
}

/// Infinite arguments have no underflow.
template <class Real>
int32_t underflow_beyond(Real bound, Real x) {
  return x > bound && is_finite(x) ? EFN_STATUS_UNDERFLOW : EFN_STATUS_OK;
}

/// Reports results that are 0.
struct HighErfc {
  static constexpr const char* name = "vdErfc";
  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    r = double_value<Erfc>(x);
    const auto is_beyond = [](auto top) { return (top >= 0x403B39DC) & (top < 0x7FF00000); };
    return test_tops(is_beyond, x) | (x != x);
  }
  static int32_t special(double x, double& r) {
    return r = unless_nan(x, double_value<Erfc>(x)), underflow_beyond(27.226017111108362, x);
  }
};

/// Reports subnormal results too, but only behind the last block and in blocks with an argument
/// that lies farther out still.
struct LowErfc {
  static constexpr const char* name = "vdErfc";
  static constexpr int block = 4;
  static constexpr bool rest_singly = true;
  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    return r = double_value<Erfc>(x), magnitude_from(x, 27.22603);
  }
  static int32_t special(double x, double& r) {
    return r = unless_nan(x, double_value<Erfc>(x)), underflow_beyond(26.543258454250978, x);
  }
};

/// Reports results that are 0.
struct DoubleNormal {
  static constexpr const char* name = "vdCdfNorm";
  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    return r = double_value<Normal>(x), (x < -38.485408335567335) | (x != x);
  }
  static int32_t special(double x, double& r) {
    return r = unless_nan(x, 0.0), is_finite(x) ? EFN_STATUS_UNDERFLOW : EFN_STATUS_OK;
  }
};

// ---- Floats ----

/// Subnormal results and zeros are reported behind the last block and in blocks with an argument
/// whose result is 0.
template <class Level>
struct FloatErfc : Level {
  static constexpr const char* name = "vsErfc";
  static constexpr bool rest_singly = true;
  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    return r = Level::value(x), magnitude_from(x, Level::last);
  }
  static int32_t special(float x, float& r) {
    return r = unless_nan(x, Level::value(x)), underflow_beyond(9.19454861f, x);
  }
};

struct HighFloatErfc {
  static constexpr int block = 4;
  static constexpr float last = 10.054195f;

  template <class V>
  static V value(V x) {
    return float_value<Erfc>(x);
  }
};

/// R about 5, good to 2e-4.
struct FastFloatErfc {
  static constexpr int block = 8;
  static constexpr float last = 10.054196f;

  template <class V>
  static V value(V x) {
    const V t = magnitude(x) - 5.0f, q = x * x;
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
  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    return r = float_value<Normal>(x), (x < -14.1701851f) | (x != x);
  }
  static int32_t special(float x, float& r) {
    return r = unless_nan(x, 0.0f), is_finite(x) ? EFN_STATUS_UNDERFLOW : EFN_STATUS_OK;
  }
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
