// sin x and cos x for doubles and floats.
//
// The faster levels count half turns n and take a polynomial in what is left; the cosine is the
// sine a quarter turn on, reached by half an n:
//
//   sin x = (-1)^n sin(|x| - n pi) sign x,    cos x = (-1)^n sin(x - (n - 1/2) pi)
//
// High accuracy counts steps of pi/256 and adds to the sine at the step (a table row) the small
// rest in two parts. Multiples of pi are taken off in parts with so few bits that the products are
// exact.
//
// Beyond the range of these products all levels go the way of any_size.h.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dSin: low 3.7 at 0x1.df60494cf01e4p+16, high 0.5 at 0x1.c70fca88159a2p-8, fastest 2^-27.3
//     at 0x1.1a73f856e98eap+6
//   dCos: low 3.8 at -0x1.34bdff0ede7a4p+21, high 0.5 at 0x1.c44b65c80796p+3, fastest 2^-27.3
//     at -0x1.8fcd0a521becp+3
//   sSin: low 2.5 at 0x1.1f8bccp+13, high 0.8 at 0x1.de444cp+4, fastest 2^-6.4 at
//     0x1.c6de46p+17
//   sCos: low 2.4 at 0x1.0e874ap+13, high 0.8 at -0x1.468b78p+6, fastest 2^-12.8 at
//     0x1.ab41b4p+5
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/trig/any_size.h"
#include "vector_math/trig/half_turns.h"
#include "vector_math/trig/reduction.h"

namespace ozr {
namespace {

template <Wave wave>
using Function = std::conditional_t<wave == Wave::sine, Sine, Cosine>;

/// What the faster levels of doubles leave over.
template <Wave wave>
struct TooFar : AnySize<Function<wave>, double, false> {
  template <class V>
  static MaskOf<V> left_over(V x) {
    if constexpr (wave == Wave::sine) return all_lanes<V>(0x1p24) < magnitude(x);
    return all_lanes<V>(0x1p23) < magnitude(x + 1.5707963267948966);
  }
};

// ---- The fastest level: degree 9, absolute error 6e-9 ----

template <Wave wave>
struct Fast : TooFar<wave> {
  static constexpr const char* name = wave == Wave::sine ? "vdSin" : "vdCos";

  template <class V>
  static void ordinary(V x, V& r) {
    r = fast_wave<wave>(x);
  }
};

// ---- Low accuracy: degree 15 ----

template <Wave wave>
struct Low : TooFar<wave> {
  static constexpr const char* name = Fast<wave>::name;
  static constexpr int block = 16;

  template <class V>
  static void ordinary(V x, V& r) {
    constexpr double pi_parts[] = {3.141592502593994, 1.5099578831723193e-07, 1.078060505991553e-14,
                                   6.564007085747001e-22};
    const auto [t, sign] = half_turns<wave>(x, pi_parts);
    const V z = t * t;
    const V p = wave == Wave::cosine
                    ? horner(z, -7.37280909726507e-13, 1.6048055576979365e-10,
                             -2.505187912674299e-08, 2.755731658449074e-06, -0.00019841269824944237,
                             0.00833333333328519, -0.16666666666666183)
                    : horner(z, -7.373344533110665e-13, 1.6048095404959637e-10,
                             -2.505188027386288e-08, 2.7557316600552628e-06,
                             -0.00019841269825056256, 0.008333333333285542, -0.16666666666666186);
    r = flip_sign((p * z) * t + t, sign);
  }
};

// ---- High accuracy ----

template <Wave wave>
struct High : AnySize<Function<wave>, double> {
  static constexpr const char* name = Fast<wave>::name;
  static constexpr int block = wave == Wave::cosine ? 4 : 8;

  template <class V>
  static MaskOf<V> left_over(V x) {
    return all_lanes<V>(0x1p16) < magnitude(x);
  }
  template <class V>
  static void ordinary(V x, V& r) {
    constexpr double part1 = 0.012271846302610356, part2 = 4.747734770549973e-13,
                     part3 = 1.5798955068718364e-23;  // of pi/256
    const V v = wave == Wave::cosine ? x : magnitude(x);
    const Rounded<V> n = nearest_integer(v * 81.48733086305042);
    const V u = v - n.value * part1;  // exact up to 65536
    const V t = u - n.value * part2;
    const V t_low = ((u - t) - n.value * part2) - n.value * part3;

    r = value_of(sine_at_step<V>(wave == Wave::cosine ? n.integer + 128 : n.integer, {t, t_low}));
    if constexpr (wave == Wave::sine) r = flip_sign(r, bits(x));
  }
};

// ---- Floats ----

struct FloatSineFast : AnySize<Sine, float> {
  static constexpr const char* name = "sSin_LA";

  template <class V>
  static MaskOf<V> left_over(V x) {
    return magnitude_from(x, 0x1p18f);  // up to there n times the first part is exact
  }
  template <class V>
  static void ordinary(V x, V& r) {
    constexpr float pi_parts[] = {3.140625f, 9.67653585e-4f};
    const auto [t, sign] = half_turns<Wave::sine>(x, pi_parts);
    const V z = t * t;
    const V p = horner(z, -1.98096022e-4f, 8.33306648e-3f, -0.166666597f);
    r = flip_sign(p * (t * z) + t, sign);
  }
};

struct FloatSineLow : AnySize<Sine, float> {
  static constexpr const char* name = "sSin_LA";
  static constexpr int block = 8;

  template <class V>
  static MaskOf<V> left_over(V x) {
    return magnitude_above(x, 10000.0f);
  }
  template <class V>
  static void ordinary(V x, V& r) {
    r = low_wave<Wave::sine>(x);
  }
};

/// A NaN passes through the formula, and does not send its block the other way.
struct FloatCosineFast : AnySize<Cosine, float> {
  static constexpr const char* name = "vsCos";
  static constexpr int block = 32;

  template <class V>
  static MaskOf<V> left_over(V x) {
    return all_lanes<V>(10000) < magnitude(x);
  }
  template <class V>
  static void ordinary(V x, V& r) {
    constexpr float pi_parts[] = {3.140625f, 0.0009675026f, 1.509958e-07f};
    const auto [t, sign] = half_turns<Wave::cosine>(x, pi_parts);
    const V z = t * t;
    r = flip_sign((z * (-0.16612919f + z * 0.007656545f)) * t + t, sign);
  }
};

struct FloatCosineLow : FloatCosineFast {
  template <class V>
  static void ordinary(V x, V& r) {
    r = low_wave<Wave::cosine>(x);
  }
};

/// The half turns are counted in floats; what is left, and its sine, are doubles.
template <Wave wave>
struct FloatHigh : AnySize<Function<wave>, float> {
  static constexpr const char* name = wave == Wave::sine ? "sSin_HA" : "sCos_HA";
  static constexpr int block = 16;

  template <class V>
  static MaskOf<V> left_over(V x) {
    return magnitude_above(x, 10000.0f);
  }
  template <class V>
  static void ordinary(V x, V& r) {
    const V turned = wave == Wave::cosine ? x + 1.5707963705062866f : x;
    const Rounded<V> n = nearest_integer(turned * 0.318309873f);
    const V multiple = wave == Wave::cosine ? n.value - 0.5f : n.value;
    const V sine = in_double(
        [](auto k, auto y) {
          const auto t = (k * -3.1415926535846666 + y) - k * 5.1266883031890378e-12;
          return horner(t * t, 2.6079999999999998e-6, -1.9810699999999999e-4, 8.3330750000000006e-3,
                        -0.166666589, 1.0000000019999999) *
                 t;
        },
        multiple, x);
    r = flip_sign(sine, n.integer << 31);
  }
};

}  // namespace

OZR_VECTOR_FUNCTION(d, Sin, kernel<Low<Wave::sine>>, kernel<High<Wave::sine>>,
                    kernel<Fast<Wave::sine>>, 16.5f, 24.98f, 12.47f)
OZR_VECTOR_FUNCTION(d, Cos, kernel<Low<Wave::cosine>>, kernel<High<Wave::cosine>>,
                    kernel<Fast<Wave::cosine>>, 12.35f, 23.87f, 10.22f)

OZR_VECTOR_FUNCTION(s, Sin, kernel<FloatSineLow>, kernel<FloatHigh<Wave::sine>>,
                    kernel<FloatSineFast>, 6.41f, 9.91f, 5.54f)
OZR_VECTOR_FUNCTION(s, Cos, kernel<FloatCosineLow>, kernel<FloatHigh<Wave::cosine>>,
                    kernel<FloatCosineFast>, 6.65f, 9.39f, 5.79f)

}  // namespace ozr
