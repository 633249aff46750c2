// arsinh x for doubles and floats.
//
//   arsinh |x| = ln(|x| + sqrt(x^2 + 1)),  ln 2|x| for large |x|
//
// and a series for small |x|. Doubles at high accuracy carry x^2 + 1, its root and their sum in two
// parts; floats at high accuracy are computed in doubles. Results take the sign of x; nothing is
// reported.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dAsinh: low 2.2 at 0x1.8c5177db8b008p-1, high 0.51 at -0x1.006447c8bdf8p-3
//   sAsinh: low 3.5 at 0x1.f79cc4p-1, high 0.5 at 0x1.b0c678p+0, fastest 2^-11.8 at
//     0x1.b61ac8p+0

#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/exp_log/natural_log.h"

namespace ozr {
namespace {

/// A level gives the series, where that ends, and the logarithm with the root.
template <class Level>
struct Double {
  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    const V y = magnitude(x);
    const MaskOf<V> small = y < Level::series_to, large = y >= 0x1p28;
    const V squarable = at_most(0x1p28, y);
    r = every_lane(either(small, large)) ? y : Level::by_root(squarable);
    if (any_lane(small)) r = select(small, Level::series(squarable), r);
    if (any_lane(large)) r = select(large, natural_log<V>({y, V{}}, 1), r);
    return r = with_sign_of(x, r), magnitude_from(x, infinity<double>);
  }
  static void special(double x, double& r) { r = is_nan(x) ? quieted(x) : x; }
};

/// The logarithm is so much greater than 0 that its argument needs one part.
struct Low {
  static constexpr double series_to = 0.5625;

  template <class V>
  static V by_root(V y) {
    return natural_log<V>({square_root(y * y + 1.0) + y, V{}});
  }
  template <class V>
  static V series(V y) {
    const V z = y * y, w = z * z;
    const V odd = horner(w, 0.0014024654247149178, 0.007163655976408489, 0.011488554106686687,
                         0.017352075342768336, 0.03038194322962497, 0.07499999999986522);
    const V even = horner(w, -0.004277448341638822, -0.009424852252007404, -0.013956758366067645,
                          -0.0223721215413196, -0.044642857122452945, -0.16666666666666652);
    return (odd * z + even) * z * y + y;
  }
};

struct High {
  static constexpr double series_to = 0x1.0000000000001p-3;

  /// The root s of the rounded y^2 + 1, and its rest (y^2 + 1 - s^2) / 2s: the greater of the terms
  /// and s^2 cancel first.
  template <class V>
  static V by_root(V y) {
    const V s = square_root(y * y + 1.0);
    const auto [yh, yl] = halve(y);
    const auto [sh, sl] = halve(s);
    const V one = all_lanes<V>(1), yy = yh * yh;
    const V rest =
        (((larger(yy, one) - sh * sh) + smaller(yy, one)) + yl * (y + yh)) - sl * (s + sh);
    const TwoPart<V> sum = ordered_sum(s, y);
    return natural_log<V>({sum.high, sum.low + rest * half_inverse(s)});
  }
  template <class V>
  static V series(V y) {
    const V t = y * y;
    return y * (t * horner(t, 0.016617654859385472, -0.022356753052855029, 0.030381784899401985,
                           -0.044642856306048709, 0.07499999999798046, -0.16666666666666505)) +
           y;
  }
};

// ---- Floats ----

/// Infinities and NaNs come back bit for bit, and so do other elements that are their own result.
template <class Level>
struct FloatAsinh {
  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    constexpr float end = 0x1.FFFFFEp63f;
    r = with_sign_of(x, Level::asinh(at_most(end, magnitude(x))));
    return magnitude_from(x, end);
  }
  static void special(float x, float& r) {
    const float y = magnitude(x);
    r = y < infinity<float> ? with_sign_of(x, Level::log(y, 1)) : x;
  }
};

struct FloatLow {
  /// ln(y 2^shift)
  template <class V>
  static V log(V y, float shift = 0) {
    const auto [m, k] = decompose(y, shift);
    const V f = m - 1.0f;
    return f * horner(f, -0.00836261827f, 0.0435116477f, -0.106942639f, 0.176986828f, -0.244805217f,
                      0.332732171f, -0.49997279f, 0.999999821f) +
           k * ln_2<V>;
  }
  template <class V>
  static V asinh(V y) {
    const V s = y * y, z = at_most(1, s);
    const V small = y * (z * horner(z, 0.00206351536f, -0.010046307f, 0.0240917057f, -0.0428260155f,
                                    0.0747450516f, -0.166654423f)) +
                    y;
    return select<V>(y <= 1.0f, small, log(square_root(s + 1.0f) + y));
  }
};

struct FloatFast {
  template <class V>
  static V log(V y, float shift = 0) {
    const auto [m, k] = decompose(y, shift);
    return horner(m, -0.0743431002f, 0.551397383f, -1.69454777f, 3.03188276f, -1.81438923f) +
           k * ln_2<V>;
  }
  template <class V>
  static V asinh(V y) {
    const V s = y * y, u = s + 1.0f, z = at_most(2, s);
    const V small = horner(z, -0.011921552f, 0.056370344f, -0.163027272f) * z * y + y;
    const V far = log(u * inverse_root_estimate(u) + y);
    return select<V>(y > 1.20000005f, far, small);
  }
};

struct FloatHigh {
  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    r = in_double(
        [](auto wide) {
          using Wide = decltype(wide);
          const Wide y = magnitude(wide), s = y * y;
          const Wide far = natural_log(y + square_root(s + 1.0));
          return with_sign_of(wide, select<Wide>(y < 0x1p-9, y - y * s * one_over(6.0), far));
        },
        x);
    return magnitude_from(x, infinity<float>) | subnormal_floats(x);
  }
  /// Subnormal numbers are their own results too, even where the registers flush them.
  static void special(float x, float& r) { r = x; }
};

}  // namespace

OZR_VECTOR_FUNCTION(d, Asinh, kernel<Double<Low>>, kernel<Double<High>>, kernel<Double<Low>>,
                    51.83f, 83.2f, 51.83f)
OZR_VECTOR_FUNCTION(s, Asinh, kernel<FloatAsinh<FloatLow>>, kernel<FloatHigh>,
                    kernel<FloatAsinh<FloatFast>>, 13.88f, 14.55f, 7.65f)

}  // namespace ozr
