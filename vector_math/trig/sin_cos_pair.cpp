// sin x together with cos x, for doubles.
//
//   x = K s + t,   s = pi/32, pi/2 or pi/64 for the fastest level, low and high accuracy
//
// The fastest and the high-accuracy level take sin K s and cos K s from a table and short series in t;
// low accuracy has longer ones and exchanges sine and cosine by the quarter turn. What is too large for
// these reductions, and whole blocks around it, goes through the one accurate routine.
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/trig/reduction.h"

namespace ozr {
namespace {

constexpr uint64_t sign_bit = uint64_t{1} << 63;

template <class V>
V with_sign_flipped(V r, BitsOf<V> sign) {
  return from_bits<V>(bits(r) ^ (sign & sign_bit));
}

int32_t any_sine_cosine(double x, double& sine, double& cosine) {
  int32_t status = EFN_STATUS_OK;
  if (not_finite(x, sine, status)) return cosine = sine, status;
  const auto both = sine_cosine(x);
  sine = both.sine, cosine = both.cosine;
  return EFN_STATUS_OK;
}

struct Fast {
  using Real = double;
  static constexpr const char* name = "dSinCos_LA";
  static constexpr Environment environment = {.sse = SseRegister::untouched};

  template <class V>
  static MaskOf<V> ordinary(V x, V& sine, V& cosine) {
    const V v = magnitude(x);
    const Rounded<V> k = round_by_adding(v * 10.185916357881302, 0x1.8p52);
    const V t = ((v - k.value * 0.09817477042088285) - k.value * 3.798187816439979e-12) -
                k.value * 1.2639164054974691e-22;
    const V z = t * t;
    const V st = ((z * (1.0 / 120) + (-1.0 / 6)) * z + 1.0) * t;
    const V ct = (z * (1.0 / 24) + -0.5) * z + 1.0;
    const auto [sa, ca] = look_up<V>(sine_cosine_64, k.integer & 63);
    sine = with_sign_flipped(sa * ct + ca * st, bits(x));
    cosine = ca * ct - sa * st;
    return magnitude_from(x, 0x40FF4000);  // 128000
  }
  static int32_t special(double x, double& sine, double& cosine) {
    return any_sine_cosine(x, sine, cosine);
  }
};

struct Low {
  using Real = double;
  static constexpr const char* name = "dSinCos_LA";
  static constexpr int block = 4;

  template <class V>
  static MaskOf<V> ordinary(V x, V& sine, V& cosine) {
    constexpr double pi_2_parts[] = {1.570796251296997, 7.549789415861596e-08, 5.390302529957765e-15,
                                     3.2820035428735005e-22};
    const V v = magnitude(x);
    const Rounded<V> q = round_by_adding(v * 0.6366197723675814, 0x1p52);
    V t = v;
    for (const double part : pi_2_parts) t = t - q.value * part;
    const V z = t * t;
    const V st = t * (1.0 + z * horner(z, 1.58969099521155e-10, -2.5050760253406863e-08,
                                       2.7557313707070068e-06, -0.0001984126982985795,
                                       0.00833333333332249, -0.16666666666666632));
    const V ct = 1.0 + z * horner(z, -1.1359647557788195e-11, 2.087572321298175e-09,
                                  -2.7557314351390663e-07, 2.480158728947673e-05,
                                  -0.001388888888887411, 0.0416666666666666, -0.5);
    // Odd quarters exchange the two; the sine turns negative from half a turn on, the cosine a
    // quarter before.
    const MaskOf<V> odd = odd_lanes<V>(q.integer);
    sine = with_sign_flipped(select(odd, ct, st), (q.integer << 62) ^ bits(x));
    cosine = with_sign_flipped(select(odd, st, ct), (q.integer + 1) << 62);
    return magnitude_from(x, 0x40FF4001);
  }
  static int32_t special(double x, double& sine, double& cosine) {
    return any_sine_cosine(x, sine, cosine);
  }
};

struct High {
  using Real = double;
  static constexpr const char* name = "dSinCos_HA";
  static constexpr int block = 4;

  template <class V>
  static MaskOf<V> ordinary(V x, V& sine, V& cosine) {
    constexpr double part1 = 0.049087385210441425, part2 = 1.8990939082199894e-12,
                     part3 = 6.319582027487346e-23;  // of pi/64
    const V v = magnitude(x);
    const Rounded<V> k = round_by_adding(v * 20.371832715762604, 0x1.8p52);
    const V u = v - k.value * part1;  // exact
    const V t = u - k.value * part2;
    const TwoPart<V> rest = {t, ((u - t) - k.value * part2) - k.value * part3};
    const V z = t * t;
    const SineTerms<V> terms = {horner(z, -1.0 / 5040, 1.0 / 120, -1.0 / 6) * z * t,
                                horner(z, -1.0 / 720, 1.0 / 24, -0.5) * z};
    const auto sine_from = [&](BitsOf<V> row) {
      return sine_beyond<V>(look_up<V>(sine_rows_128, row & 127), rest, terms);
    };
    sine = with_sign_flipped(sine_from(k.integer), bits(x));
    cosine = sine_from(k.integer + 32);
    return magnitude_from(x, 0x40F60000);  // 90112
  }
  static int32_t special(double x, double& sine, double& cosine) {
    return any_sine_cosine(x, sine, cosine);
  }
};

}  // namespace

OZR_VECTOR_FUNCTION(d, SinCos, kernel<Low>, kernel<High>, kernel<Fast>, 29.23f, 34.34f, 23.21f)

}  // namespace ozr
