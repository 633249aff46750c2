// The exponential and the logarithms of complex numbers.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   cExp: low 3.9 at -0x1.5b0388p+1-0x1.91b186p+1i, high 0.5 at 0x1.5051aep+1-0x1.5498b6p+1i
//   zExp: low 3.3 at 0x1.75505d2e3e58dp-1+0x1.a3a90f2f0978fp+25i, high 0.54 at
//     0x1.78dbde7aab504p+0+0x1.9365aeca07fp-6i
//   cLn: low 3.1 at 0x1.80d694p-1-0x1.6b4a48p-1i, high 0.5 at 0x1.6a19d4p+0-0x1.1559cap+1i,
//     fastest 2^-12.1 at 0x1.7d8ce8p+1-0x1.0aa31ep+1i
//   zLn: low 2.9 at 0x1.88a254286e574p+0-0x1.898564d2757a2p+0i, high 0.73 at
//     0x1.bec918adfe34ep+1-0x1.7cde4f6c05806p+0i, fastest 2^-32.0 at
//     0x1.fe365750a5f2p-1-0x1.6d2c199c22b8p-4i
//   cLog10: 0.5 at -0x1.c74372p+1+0x1.e52394p+1i
//   zLog10: 0.69 at 0x1.e3a006ee501fap+1-0x1.93213efae67b2p+0i
#include "vector_math/complex/complex_kernel.h"
#include "vector_math/exp_log/exp_reduction.h"
#include "vector_math/inverse_trig/float_angle.h"
#include "vector_math/trig/sine_cosine.h"

namespace ozr {
namespace {

/// As the mode asks, small results are flushed.
inline constexpr Environment flushing_environment = {.x87 = 0x300};

// ---- Exponentials ----

struct DoubleExpLow : DoubleLevel<formulas::Exp, complex_exp, "vzExp"> {
  static constexpr Environment environment = flushing_environment;
  static constexpr double end = 708.39599609375;  // up to there e^x is a normal number

  template <class V>
  static MaskOf<V> ordinary(V x, V y, V& re, V& im) {
    return apply<PlainNumbers<V>>(magnitude_from(x, end) | magnitude_from(y, 65536.0), x, y, re,
                                  im);
  }
  template <class V>
  static MaskOf<V> beyond(V x, V y, V& re, V& im) {
    return apply<PlainAnyAngle<V>>(magnitude_from(x, end), x, y, re, im);
  }
};

using FloatExp = FloatLevel<formulas::Exp, complex_exp, "vcExp">;

/// At high accuracy callers expect no report of floats that overflow, unless a part of the argument
/// is 512 or more.
struct FloatExpHigh : FloatExp {
  static int32_t special(float x, float y, float& re, float& im) {
    const int32_t status = FloatExp::special(x, y, re, im);
    return magnitude(x) < 512 && magnitude(y) < 512 ? EFN_STATUS_OK : status;
  }
};

struct FloatExpFast {
  template <class V>
  static MaskOf<V> ordinary(V x, V y, V& re, V& im) {
    const auto [t, k] = reduce<float_split>(x);
    const V s = from_bits<V>(look_up<V>(exp2_fraction_128f, row_field<7>(k)) |
                             power_of_two_bits<V>(k >> 7));
    const V e = ((0.5f * t + 1.0f) * t + 1.0f) * s;
    V sine, cosine;
    FloatSineCosineLow::ordinary(y, sine, cosine);
    re = e * cosine, im = e * sine;
    return magnitude_from(x, 87.3365478515625f) | FloatSineCosineLow::left_over(y) |
           unless_nearest<V>();
  }
};

// ---- Logarithms ----

/// Numbers of any size: 2^-600 or 2^600 bring the squares of huge and tiny ones back.
template <class V>
struct ScaledNumbers : PairNumbers<V> {
  static TwoPart<V> log_of_norm(V x, V y) {
    const V size = larger(magnitude(x), magnitude(y));
    const auto choose = [=](double if_huge, double if_tiny, double otherwise) {
      const V rest = select<V>(size < 0x1p-200, all_lanes<V>(if_tiny), all_lanes<V>(otherwise));
      return select<V>(size > 0x1p200, all_lanes<V>(if_huge), rest);
    };
    constexpr double shift = 0x1.9FE3682CD3BE4p9, shift_low = 0x1.4AA84B6B3B125p-45;  // 1200 ln 2
    const V scale = choose(0x1p-600, 0x1p600, 1);
    return TwoPart<V>{choose(shift, -shift, 0), choose(shift_low, -shift_low, 0)} +
           PairNumbers<V>::log_of_norm(x * scale, y * scale);
  }
};

template <class Formula, auto function>
struct DoubleLogarithm : DoubleLevel<Formula, function, ReportName{}> {
  template <class V>
  static MaskOf<V> beyond(V x, V y, V& re, V& im) {
    // The range of the angle.
    const auto outside = any_magnitude_outside<Zeros::inside>(0x1p-960, 0x1.FFFFFp992, x, y);
    const MaskOf<V> left = DoubleLogarithm::template apply<ScaledNumbers<V>>(outside, x, y, re, im);
    // The rest of such an angle would be subnormal.
    return either(left, any_magnitude_outside<Zeros::inside>(0x1p-960, infinity<double>, im, im));
  }
};
using DoubleLnHigh = DoubleLogarithm<formulas::Ln, complex_ln>;

struct DoubleLnLow : DoubleLnHigh {
  template <class V>
  static MaskOf<V> ordinary(V x, V y, V& re, V& im) {
    return apply<PlainNumbers<V>>(outside<V>(x, y), x, y, re, im);
  }
  template <class V>
  static MaskOf<V> outside(V x, V y) {
    return out_of_reach<Reach::square>(x) | out_of_reach<Reach::square>(y);
  }
};

/// Leaves what lies next to the unit circle, where the logarithm vanishes, to the second formula.
struct DoubleLnFast : DoubleLnLow {
  template <class V>
  static MaskOf<V> ordinary(V x, V y, V& re, V& im) {
    const MaskOf<V> left = outside(x, y);
    if (!spare_lanes(left, x, y)) return re = im = V{}, left;
    re = 0.5 * natural_log(x * x + y * y);
    im = with_sign_of(y, PlainNumbers<V>::angle(y, x));
    return left | negated(magnitude_from(re, 0x1p-14)) | unordered(im, im);
  }
};

struct FloatLnHigh : FloatLevel<formulas::Ln, complex_ln, ReportName{}> {
  static constexpr Environment environment = flushing_environment;
};

template <class Angle>
struct FloatLnFast {
  template <class V>
  static MaskOf<V> ordinary(V x, V y, V& re, V& im) {
    const auto half_log = [](auto a, auto b) {
      const auto aa = a * a, bb = b * b;
      const auto norm = ordered_sum(larger(aa, bb), smaller(aa, bb));  // exact
      // The low part counts next to the unit circle, where the logarithm vanishes.
      return 0.5 * (natural_log(norm.high) + zero_where(outside(norm.high, 0.5, 2.0), norm.low));
    };
    re = in_double(half_log, x, y);
    im = Angle::angle(y, x);
    return outside_angle_range<Angle>(y, x);
  }
};

}  // namespace

OZR_VECTOR_FUNCTION(c, Exp, (kernel<FasterFloats<FloatExp, FloatExpFast>>), kernel<FloatExpHigh>,
                    (kernel<FasterFloats<FloatExp, FloatExpFast>>), 20.72f, 60.91f, 20.72f)
OZR_VECTOR_FUNCTION(z, Exp, kernel<DoubleExpLow>,
                    (complex_kernel<formulas::Exp, complex_exp, "vzExp">), kernel<DoubleExpLow>,
                    56.82f, 83.48f, 56.82f)
OZR_VECTOR_FUNCTION(c, Ln, (kernel<FasterFloats<FloatLnHigh, FloatLnFast<LowFloatAngle>>>),
                    kernel<FloatLnHigh>,
                    (kernel<FasterFloats<FloatLnHigh, FloatLnFast<FastFloatAngle>>>), 35.41f,
                    47.15f, 23.69f)
OZR_VECTOR_FUNCTION(z, Ln, kernel<DoubleLnLow>, kernel<DoubleLnHigh>, kernel<DoubleLnFast>, 81.58f,
                    105.55f, 51.74f)
OZR_ONE_KERNEL_FUNCTION(c, Log10, (complex_kernel<formulas::Log10, complex_log10>), 605.21f)
OZR_ONE_KERNEL_FUNCTION(z, Log10, (kernel<DoubleLogarithm<formulas::Log10, complex_log10>>),
                        569.61f)

}  // namespace ozr
