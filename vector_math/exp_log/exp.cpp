// e^x for doubles and floats.
//
//   k   = the integer nearest to x N / ln 2,   k = N m + j,   0 <= j < N
//   t   = x - k ln 2 / N,                      |t| <= ln 2 / 2N
//   e^x = 2^m  2^(j/N)  e^t
//
// 2^(j/N) comes from a table, e^t from a short polynomial (least-maximum fits on that interval),
// and 2^m is put together in the exponent field. Where a level needs the digits, ln 2 / N is split:
// the high part ends in so many zeros that k times it is exact.
//
// Arguments whose 2^m may not be a normal number are finished one by one.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dExp: low 3.5 at -0x1.7a74c01eb79p-1, high 0.52 at 0x1.502f1f007d90ap-1, fastest 2^-28.2
//     at 0x1.2a9157099c9c4p+7
//   sExp: low 1.8 at 0x1.dcd552p+4, high 0.55 at -0x1.98ee96p-1, fastest 2^-12.4 at
//     -0x1.2cd33cp+6
#include <limits>
#include <utility>

#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/exp_log/exp_reduction.h"
#include "vector_math/exp_log/exp_tables.h"

namespace ozr {
namespace {

/// e^x where 2^m is a normal number. A level's `exp` multiplies by the power whose encoding it
/// gets, and does so last: smaller terms of the smallest results would be flushed.
template <class Level, class V>
V ordinary_exp(V x) {
  const auto [t, k] = reduce<Level::split>(x);
  return Level::exp(t, k, power_of_two_bits<V>(k >> Level::split.log2_steps));
}

/// e^x / 2^m, and m.
template <class Level, class Real>
std::pair<Real, int> exp_parts(Real x) {
  const auto [t, k] = reduce<Level::split>(x);
  return {Level::exp(t, k, bits(Real{1})), static_cast<int32_t>(k) >> Level::split.log2_steps};
}

// ---- Doubles ----

constexpr double overflow_from = 709.7827128933841;
constexpr double subnormal_to = -708.3964185322642;
constexpr double zero_to = -745.1332191019412;

struct ExpFast {
  static constexpr Reduction<double> split = {7, 184.6649652337873, 0x1.8p52, 0.0054152123481245725,
                                              0};
  template <class V>
  static V exp(V t, BitsOf<V> k, BitsOf<V> power) {
    const V s = from_bits<V>(look_up<V>(exp2_fraction_128, k & 127) | bits(1.0));
    const V p = 0.5 * t * t + t;
    return (s * p + s) * from_bits<V>(power);
  }
  static double exp_of_nan(double x) { return quieted(x); }
};

struct ExpLow {
  static constexpr Reduction<double> split = {7, 184.6649652337873, 0x1.8p52, 0.00541521234663378,
                                              1.4907929134926466e-12};
  template <class V>
  static V exp(V t, BitsOf<V> k, BitsOf<V> power) {
    constexpr double c2 = 0.49999999999998135, c3 = 0.16666671248624326, c4 = 0.041666679394326736;
    const V s = from_bits<V>(look_up<V>(exp2_fraction_128, k & 127) | bits(1.0));
    const V p = ((c4 * t + c3) * t + c2) * t * t + t;
    return (s * p + s) * from_bits<V>(power);
  }
  static double exp_of_nan(double x) { return quieted(x); }
};

struct ExpHigh {
  static constexpr Reduction<double> split = {6, 92.33248261689366, 0x1.8p52, 0.010830424695086549,
                                              1.162596423439437e-12};
  template <class V>
  static V exp(V t, BitsOf<V> k, BitsOf<V> power) {
    constexpr double c2 = 0.49999999999945266, c3 = 0.16666666666653376, c4 = 0.04166672515731616,
                     c5 = 0.008333343728805863;
    const auto [high, low] = look_up<V>(exp2_parts_64, k & 63);
    const V p = (((c5 * t + c4) * t + c3) * t + c2) * (t * t) + t;
    return (((high + low) * p + low) + high) * from_bits<V>(power);
  }
  static double exp_of_nan(double) { return from_bits<double>(~uint64_t{0}); }
};

template <class Level>
struct DoubleExp {
  static constexpr const char* name = "vdExp";

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    r = ordinary_exp<Level>(x);
    return magnitude_from(x, -subnormal_to);
  }

  static int32_t special(double x, double& r) {
    constexpr double infinity = std::numeric_limits<double>::infinity();
    if (is_nan(x)) return r = Level::exp_of_nan(x), EFN_STATUS_OK;
    if (x == infinity) return r = infinity, EFN_STATUS_OK;
    if (x == -infinity) return r = 0, EFN_STATUS_OK;
    if (x >= overflow_from) return r = infinity, EFN_STATUS_OVERFLOW;
    if (x <= zero_to) return r = 0, EFN_STATUS_UNDERFLOW;
    const auto [mantissa, m] = exp_parts<Level>(x);
    if (x <= subnormal_to) {
      r = mantissa * power_of_two<double>(m + 1022) * 0x1p-1022;  // the last factor rounds, once
      return EFN_STATUS_UNDERFLOW;
    }
    r = m == 1024 ? mantissa * 0x1p1023 * 2 : mantissa * power_of_two<double>(m);
    return EFN_STATUS_OK;
  }
};

// ---- Floats ----

constexpr float overflow_from_f = 88.72283935546875f;
constexpr float subnormal_to_f = -87.3365478515625f;

/// Statuses that follow from the argument alone.
int32_t float_status(float x) {
  constexpr float largest = std::numeric_limits<float>::max();
  if (x >= overflow_from_f && x <= largest) return EFN_STATUS_OVERFLOW;
  if (x <= subnormal_to_f && x >= -largest) return EFN_STATUS_UNDERFLOW;
  return EFN_STATUS_OK;
}

struct FloatExpFast {
  static constexpr const char* name = "vsExp";
  static constexpr Reduction<float> split = {0, 1.4426950216293335f, 0x1.8p23f, 0.6931471824645996f,
                                             0};
  template <class V>
  static V exp(V t, BitsOf<V>, BitsOf<V> power) {
    constexpr float c0 = 1, c1 = 1.0000450611114502f, c2 = 0.5037588477134705f,
                    c3 = 0.16666622459888458f;
    return (((c3 * t + c2) * t + c1) * t + c0) * from_bits<V>(power);
  }

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    r = ordinary_exp<FloatExpFast>(x);
    return magnitude_from(x, 87.25f);
  }

  static int32_t special(float x, float& r) {
    if (is_nan(x)) {
      r = x;
    } else if (x >= 160) {
      r = std::numeric_limits<float>::infinity();
    } else if (x < -160) {
      r = 0;
    } else {
      // Results near the ends of the range: in double, where 2^m is normal, and rounded once.
      constexpr double c0 = 1.0000000005585943, c1 = 1.0000000365391162, c2 = 0.49999992032320767,
                       c3 = 0.16666419190347548, c4 = 0.04166823180102744,
                       c5 = 0.008374898363057623, c6 = 0.0013836742051737468;
      constexpr Reduction<double> whole = {0, 1.4426950408889634, 0x1.8p52, 0.6931471805599453, 0};
      const auto [t, k] = reduce<whole>(double{x});
      const double q = (((((c6 * t + c5) * t + c4) * t + c3) * t + c2) * t + c1) * t + c0;
      r = static_cast<float>(q * from_bits<double>(power_of_two_bits<double>(k)));
    }
    return float_status(x);
  }
};

/// What the low- and high-accuracy levels share beyond the reduction.
template <class Level>
struct FloatExp {
  static constexpr const char* name = "vsExp";

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    r = ordinary_exp<Level>(x);
    return magnitude_from(x, -subnormal_to_f);
  }

  static int32_t special(float x, float& r) {
    constexpr float infinity = std::numeric_limits<float>::infinity();
    if (is_nan(x)) return r = quieted(x), EFN_STATUS_OK;
    if (x == infinity) return r = infinity, EFN_STATUS_OK;
    if (x == -infinity) return r = 0, EFN_STATUS_OK;
    if (x >= overflow_from_f) return r = infinity, EFN_STATUS_OVERFLOW;
    if (x <= Level::zero_to) return r = 0, EFN_STATUS_UNDERFLOW;
    if (x <= subnormal_to_f) return r = subnormal_exp(x), EFN_STATUS_UNDERFLOW;
    const auto [mantissa, m] = exp_parts<Level>(x);
    r = m == 128 ? mantissa * 0x1p127f * 2 : mantissa * power_of_two<float>(m);
    return EFN_STATUS_OK;
  }

  /// e^x = 2^n 2^f with |f| <= 1/2, in double precision and rounded once.
  static float subnormal_exp(float x) {
    constexpr double c0 = 1.0000000005541663, c1 = 0.6931472057372665, c2 = 0.24022646890634758,
                     c3 = 0.05550328776967639, c4 = 0.009618488957047724,
                     c5 = 0.0013399931218481776, c6 = 0.00015345812020122585;
    const double y = x * 1.4426950408889634;
    const Rounded<double> n = round_by_adding(y, 0x1.8p52);
    const double f = y - n.value, ff = f * f;
    const double odd = ((c5 * ff + c3) * ff + c1) * f + c0;
    const double even = ((c6 * ff + c4) * ff + c2) * ff;
    return static_cast<float>((even + odd) *
                              from_bits<double>(power_of_two_bits<double>(n.integer)));
  }
};

// The high part has 9 bits, and the low part corrects it with its sign.
constexpr Reduction<float> float_split = {7, 184.6649627685547f, 0x1.6p23f, 0.0054168701171875f,
                                          -1.6577690757912933e-06f};

struct FloatExpLow {
  static constexpr Reduction<float> split = float_split;
  static constexpr float zero_to = -103.97208404541016f;
  template <class V>
  static V exp(V t, BitsOf<V> k, BitsOf<V> power) {
    const V s = from_bits<V>(look_up<V>(exp2_fraction_128f, k & 127) | power);
    return ((0.5f * t + 1.0f) * t + 1.0f) * s;
  }
};

struct FloatExpHigh {
  static constexpr Reduction<float> split = float_split;
  static constexpr float zero_to = -103.27893829345703f;
  template <class V>
  static V exp(V t, BitsOf<V> k, BitsOf<V> power) {
    const auto [value, rest] = look_up<V>(exp2_relative_128f, k & 127);
    return (value * ((rest + t) + 0.5f * (t * t)) + value) * from_bits<V>(power);
  }
};

}  // namespace

OZR_VECTOR_FUNCTION(d, Exp, kernel<DoubleExp<ExpLow>>, kernel<DoubleExp<ExpHigh>>,
                    kernel<DoubleExp<ExpFast>>, 10.93f, 13.8f, 8.79f)
OZR_VECTOR_FUNCTION(s, Exp, kernel<FloatExp<FloatExpLow>>, kernel<FloatExp<FloatExpHigh>>,
                    kernel<FloatExpFast>, 6.69f, 6.92f, 4.41f)

}  // namespace ozr
