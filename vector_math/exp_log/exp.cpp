// e^x for doubles and floats.
//
//   k   = the integer nearest to x N / ln 2,   k = N m + j,   0 <= j < N
//   t   = x - k ln 2 / N,                      |t| <= ln 2 / 2N
//   e^x = 2^m  2^(j/N)  e^t
//
// 2^(j/N) comes from a table, e^t from a short polynomial (least-maximum fits on that interval),
// and 2^m is put together in the exponent field. Arguments whose 2^m may not be a normal number are
// finished one by one.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dExp: low 3.6 at 0x1.593004b43cc74p-1, high 0.53 at 0x1.3946b38bf6478p+8, fastest 2^-28.2
//     at -0x1.c8ae5cc33d9bap+7
//   sExp: low 1.9 at -0x1.e99c4cp-6, high 0.56 at -0x1.0adf68p+6, fastest 2^-12.4 at
//     0x1.1ef696p+6
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/exp_log/exp_levels.h"

namespace ozr {
namespace {

// ---- Doubles ----

struct ExpLow {
  static constexpr Reduction<double> split = {7, 0.00541521234663378, 1.4907929134926466e-12};
  template <class V>
  static V exp(V t, BitsOf<V> k, BitsOf<V> power) {
    const V s = from_bits<V>(look_up<V>(exp2_fraction_128, row_field<7>(k)) | bits(1.0));
    const V p =
        horner(t, 0.041666679394326736, 0.16666671248624326, 0.49999999999998135) * t * t + t;
    return (s * p + s) * from_bits<V>(power);
  }
};

struct ExpHigh {
  static constexpr Reduction<double> split = {6, 0.010830424695086549, 1.162596423439437e-12};
  template <class V>
  static V exp(V t, BitsOf<V> k, BitsOf<V> power) {
    const auto [high, low] = look_up<V>(exp2_parts_64, row_field<6>(k));  // of 2^(j/64)
    const V p = horner(t, 0.008333343728805863, 0.04166672515731616, 0.16666666666653376,
                       0.49999999999945266) *
                    (t * t) +
                t;
    return (((high + low) * p + low) + high) * from_bits<V>(power);
  }
};

template <class Level>
struct DoubleExp {
  static constexpr const char* name = "vdExp";
  static constexpr double overflow_from = 709.7827128933841, subnormal_to = -708.3964185322642,
                          zero_to = -745.1332191019412;

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    r = shifted_exp<Level>(x);
    return magnitude_from(x, -subnormal_to);
  }

  static int32_t special(double x, double& r) {
    if (is_nan(x)) {
      // High accuracy has a NaN of its own.
      r = std::is_same_v<Level, ExpHigh> ? from_bits<double>(~uint64_t{0}) : quieted(x);
      return EFN_STATUS_OK;
    }
    if (is_infinite(x)) return r = x > 0 ? x : 0, EFN_STATUS_OK;
    if (x >= overflow_from) return r = infinity<double>, EFN_STATUS_OVERFLOW;
    if (x <= zero_to) return r = 0, EFN_STATUS_UNDERFLOW;
    if (x > 0) return r = shifted_exp<Level, -1>(x) * 2, EFN_STATUS_OK;
    // `ordinary` compares upper halves, and so leaves over a few arguments above the bound.
    if (x > subnormal_to) return r = shifted_exp<Level>(x), EFN_STATUS_OK;
    r = flushing_is_on() ? 0 : subnormal(shifted_exp<Level, 1074>(x));
    return EFN_STATUS_UNDERFLOW;
  }
};

// ---- Floats ----

struct FloatExpHigh {
  static constexpr Reduction<float> split = float_split;
  static constexpr float zero_to = -103.27893829345703f;
  template <class V>
  static V exp(V t, BitsOf<V> k, BitsOf<V> power) {
    const auto [value, rest] = look_up<V>(exp2_relative_128f, row_field<7>(k));
    return (value * ((rest + t) + 0.5f * (t * t)) + value) * from_bits<V>(power);
  }
};

constexpr float float_overflow_from = 88.72283935546875f, float_subnormal_to = -87.3365478515625f;

template <class Level>
struct FloatExp {
  static constexpr const char* name = "vsExp";

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    r = shifted_exp<Level>(x);
    return magnitude_from(x, -float_subnormal_to);
  }

  static int32_t special(float x, float& r) {
    if (is_nan(x)) return r = quieted(x), EFN_STATUS_OK;
    if (is_infinite(x)) return r = x > 0 ? x : 0, EFN_STATUS_OK;
    if (x >= float_overflow_from) return r = infinity<float>, EFN_STATUS_OVERFLOW;
    if (x <= Level::zero_to) return r = 0, EFN_STATUS_UNDERFLOW;
    if (x <= float_subnormal_to) return r = subnormal_exp(x), EFN_STATUS_UNDERFLOW;
    return r = shifted_exp<Level, -1>(x) * 2, EFN_STATUS_OK;
  }

  /// e^x = 2^n 2^f with |f| <= 1/2, in double precision and rounded once.
  static float subnormal_exp(float x) {
    constexpr double c0 = 1.0000000005541663, c1 = 0.6931472057372665, c2 = 0.24022646890634758,
                     c3 = 0.05550328776967639, c4 = 0.009618488957047724,
                     c5 = 0.0013399931218481776, c6 = 0.00015345812020122585;
    const double y = x * log2_e<double>;
    const Rounded<double> n = nearest_integer(y);
    const double f = y - n.value, ff = f * f;
    const double odd = horner(ff, c5, c3, c1) * f + c0;
    const double even = horner(ff, c6, c4, c2) * ff;
    return static_cast<float>((even + odd) * power_of_two<double>(static_cast<int>(n.value)));
  }
};

/// The fastest level needs no table: N = 1.
struct FloatExpFast {
  static constexpr const char* name = "vsExp";
  static constexpr Reduction<float> split = {0, ln_2<float>};
  template <class V>
  static V exp(V t, BitsOf<V>, BitsOf<V> power) {
    return horner(t, 0.16666622459888458f, 0.5037588477134705f, 1.0000450611114502f, 1.0f) *
           from_bits<V>(power);
  }

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    r = shifted_exp<FloatExpFast>(x);
    return magnitude_from(x, 87.25f);
  }

  static int32_t special(float x, float& r) {
    if (!is_finite(x)) return r = x == -infinity<float> ? 0 : x, EFN_STATUS_OK;
    r = magnitude(x) < 160 ? exp_in_double(x) : x > 0 ? infinity<float> : 0;
    if (x >= float_overflow_from) return EFN_STATUS_OVERFLOW;
    return x <= float_subnormal_to ? EFN_STATUS_UNDERFLOW : EFN_STATUS_OK;
  }

  /// Near the ends of the range: in double precision, where 2^m is normal, and rounded once.
  static float exp_in_double(float x) {
    constexpr Reduction<double> whole = {0, ln_2<double>};
    const auto [t, k] = reduce<whole>(double{x});
    const double p =
        horner(t, 0.0013836742051737468, 0.008374898363057623, 0.04166823180102744,
               0.16666419190347548, 0.49999992032320767, 1.0000000365391162, 1.0000000005585943);
    return static_cast<float>(p * from_bits<double>(power_of_two_bits<double>(k)));
  }
};

}  // namespace

OZR_VECTOR_FUNCTION(d, Exp, kernel<DoubleExp<ExpLow>>, kernel<DoubleExp<ExpHigh>>,
                    kernel<DoubleExp<ExpFast>>, 10.93f, 13.8f, 8.79f)
OZR_VECTOR_FUNCTION(s, Exp, kernel<FloatExp<FloatExpLow>>, kernel<FloatExp<FloatExpHigh>>,
                    kernel<FloatExpFast>, 6.69f, 6.92f, 4.41f)

}  // namespace ozr
