// e^x - 1 for doubles and floats, without the digits that are lost by subtracting 1 from e^x.
//
//   x = k ln 2 / N + t,   k = N m + j,   S = 2^m 2^(j/N)
//   e^x - 1 = S (e^t - 1) + (S - 1)
//
// S comes in two parts, S_high with few enough bits for exact products and S_low, so that 1 leaves
// a quantity that is known exactly. The high-accuracy levels carry t in two parts too and add up
// with the rounding errors of the sums.
//
// The sign of x is set in every result: -0 gives -0, and a result never rounds to the other side.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dExpm1: low 3 at 0x1.8502ad4982451p-9, high 0.61 at 0x1.e027d8e2da62fp-11, fastest
//     2^-30.2 at 0x1.62f4f246c18p-9
//   sExpm1: 0.56 at 0x1.d1384ep+5, fastest 2^-15.3 at 0x1.62fe7cp-7

#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/exp_log/exp_reduction.h"
#include "vector_math/exp_log/exp_tables.h"
#include "vector_math/exp_log/half_exp.h"

namespace ozr {
namespace {

/// e^x - 1 from S_high, S_low and t = t_high + t_low. S_high t_high is exact; q is e^t - 1 - t +
/// t_low.
template <class V>
V compensated_sum(V s_high, V s_low, V t_high, V q) {
  const V one = all_lanes<V>(1), minus_one = all_lanes<V>(-1);
  const V product = s_high * t_high;
  const V s = minus_one + s_high;
  const auto below_one = s_high <= one;
  const V big = select(below_one, minus_one, s_high), small = select(below_one, s_high, minus_one);
  const V s_error = (big - s) + small;
  const V sum = s + product;
  const V sum_error = product + (s - sum);
  return sum + (((s_high * q) + sum_error) + ((s_low * (q + t_high)) + (s_error + s_low)));
}

/// The level of high accuracy. A precision gives the split of ln 2 / N, the table of 2^(j/N), the
/// bits to clear so that S_high t_high is exact, and `tail`, e^t - 1 - t.
template <class Precision>
struct Compensated : Precision {
  template <class V>
  static V expm1(V x) {
    constexpr auto split = Precision::split;
    const Rounded<V> k = nearest_step<split>(x);
    const V t_a = x - k.value * split.high;
    const V t = t_a - k.value * split.low;
    // With k = 0 the argument itself is t, and S_high is 1.
    const V t_high = select<V>(x == t_a, t_a, from_bits<V>(bits(t_a) & ~Precision::cleared));
    const V t_low = (t_a - t_high) - k.value * split.low;
    const V power = from_bits<V>(power_of_two_bits<V>(k.integer >> split.log2_steps));
    const auto [high, low] = look_up<V>(Precision::table, row_field<split.log2_steps>(k.integer));
    return compensated_sum(high * power, low * power, t_high, Precision::tail(t) + t_low);
  }
};

// ---- Doubles ----

constexpr double c2 = 0.4999999999999767, c3 = 0.166666666666658, c4 = 0.04166667939432669,
                 c5 = 0.008333335878830547;

struct Expm1Fast {
  template <class V>
  static V expm1(V x) {
    constexpr Reduction<double> split = {7, 0.0054152123481245725};
    const auto [t, k] = reduce<split>(x);
    const V s =
        from_bits<V>(look_up<V>(exp2_fraction_128, row_field<7>(k)) | power_of_two_bits<V>(k >> 7));
    const V p = (c3 * t + c2) * (t * t) + t;
    return s * p + (s - 1.0);
  }
};

struct DoubleSplit {
  static constexpr Reduction<double> split = {7, 0.005415212347998022, 1.2655086083325438e-13};
  static constexpr auto& table = exp2_split_128;
  static constexpr uint64_t cleared = (1 << 27) - 1;

  template <class V>
  static V tail(V t) {
    const V tt = t * t;
    return ((c5 * t + c4) * tt + (c3 * t + c2)) * tt;
  }
};

struct Expm1Low {
  template <class V>
  static V expm1(V x) {
    const auto [t, k] = reduce<DoubleSplit::split>(x);
    const auto [high, low] = look_up<V>(exp2_split_128, row_field<7>(k));
    const V power = from_bits<V>(power_of_two_bits<V>(k >> 7));
    const V p = DoubleSplit::tail(t) + t;
    const V s_minus_1 = (high * power - 1.0) + low * power;
    return (s_minus_1 + 1.0) * p + s_minus_1;
  }
};

template <class Level>
struct DoubleExpm1 {
  static constexpr const char* name = "vdExpm1";

  template <class V>
  static MaskOf<V> left_over(V x) {
    return magnitude_from(x, 707.7032713517041);
  }
  template <class V>
  static void ordinary(V x, V& r) {
    r = with_sign_of(x, Level::expm1(x));
  }

  static int32_t special(double x, double& r) {
    if (magnitude(x) <= 707.7032713517041) return ordinary(x, r), EFN_STATUS_OK;
    if (x < 0) return r = -1, EFN_STATUS_OK;
    if (is_nan(x) || x == infinity<double>) return r = x * x, EFN_STATUS_OK;
    if (x > 709.782712893384) return r = infinity<double>, EFN_STATUS_OVERFLOW;
    return r = half_exp(x) * 2, EFN_STATUS_OK;
  }
};

// ---- Floats ----

struct FloatSplit {
  static constexpr Reduction<float> split = {6, 0.010833740234375f, -3.3155381515825866e-06f};
  static constexpr auto& table = exp2_split_64f;
  static constexpr uint32_t cleared = (1 << 12) - 1;

  template <class V>
  static V tail(V t) {
    return (0.16666696965694427f * t + 0.5000008940696716f) * (t * t);
  }

  static float large(float x) { return static_cast<float>(half_exp(x) * 2); }
};

struct FloatExpm1Fast {
  template <class V>
  static V expm1(V x) {
    constexpr Reduction<float> split = {5, 0.021660849452018738f};
    const auto [t, k] = reduce<split>(x);
    const V s =
        from_bits<V>(look_up<V>(exp2_fraction_32f, row_field<5>(k)) | power_of_two_bits<V>(k >> 5));
    const V p = (t * t) * 0.5000008940696716f + t;
    return s * p + (s - 1.0f);
  }
  static float large(float x) {
    constexpr Reduction<float> split = {0, ln_2_high<float>, ln_2_low<float>};
    const auto [t, n] = reduce<split>(x);
    const float q = horner(t, 0.008381112478673458f, 0.041917525231838226f, 0.166663259267807f,
                           0.49998870491981506f, 1.0000001192092896f, 1.0000001192092896f);
    return from_bits<float>(bits(q) + (n << 23));  // q 2^n, also where 2^n is 2^128
  }
};

template <class Level>
struct FloatExpm1 {
  static constexpr const char* name = "vsExpm1";

  template <class V>
  static MaskOf<V> left_over(V x) {
    return magnitude_above(x, 86.643394f);
  }
  template <class V>
  static void ordinary(V x, V& r) {
    r = with_sign_of(x, Level::expm1(x));
  }

  static int32_t special(float x, float& r) {
    if (x < 0) return r = -1, EFN_STATUS_OK;
    if (is_nan(x) || x == infinity<float>) return r = x * x, EFN_STATUS_OK;
    if (x > 88.72283172607422f) return r = infinity<float>, EFN_STATUS_OVERFLOW;
    return r = Level::large(x), EFN_STATUS_OK;
  }
};

}  // namespace

OZR_VECTOR_FUNCTION(d, Expm1, kernel<DoubleExpm1<Expm1Low>>,
                    kernel<DoubleExpm1<Compensated<DoubleSplit>>>, kernel<DoubleExpm1<Expm1Fast>>,
                    25.0f, 30.0f, 15.0f)
OZR_VECTOR_FUNCTION(s, Expm1, kernel<FloatExpm1<Compensated<FloatSplit>>>,
                    kernel<FloatExpm1<Compensated<FloatSplit>>>, kernel<FloatExpm1<FloatExpm1Fast>>,
                    15.0f, 15.0f, 10.0f)

}  // namespace ozr
