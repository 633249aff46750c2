// sin x and cos x for doubles.
//
// The faster levels count half turns n and take a polynomial in what is left; the cosine is the sine a
// quarter turn on, reached by half an n:
//
//   sin x = (-1)^n sin(|x| - n pi) sign x,    cos x = (-1)^n sin(x - (n - 1/2) pi)
//
// High accuracy counts steps of pi/256 and adds to the sine at the step (a table row) the small rest
// in two parts. Multiples of pi are taken off in parts with so few bits that the products are exact.
//
// Beyond the range of these products, low and high accuracy reduce by all the bits of 1 / 2 pi that
// matter, whole blocks at a time; the fastest level finishes such elements one by one.
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/trig/reduction.h"

namespace ozr {
namespace {

enum class Wave { sine, cosine };

/// What is left of x behind n half turns, and the parity of n in the sign bit.
template <class V>
struct HalfTurns {
  V rest;
  BitsOf<V> sign;
  MaskOf<V> too_large;
};

template <Wave wave, class V, int parts>
HalfTurns<V> half_turns(V x, const double (&pi_parts)[parts]) {
  constexpr double inverse_pi = 0.3183098861837907, shifter = 0x1.8p52;
  const V y = wave == Wave::cosine ? x + 1.5707963267948966 : magnitude(x);
  const Rounded<V> n = round_by_adding(y * inverse_pi, shifter);
  const V multiple = wave == Wave::cosine ? n.value - 0.5 : n.value;
  V rest = wave == Wave::cosine ? x : y;
  for (const double part : pi_parts) rest = rest - multiple * part;
  BitsOf<V> sign = n.integer << 63;
  if constexpr (wave == Wave::sine) sign ^= bits(x) & uint64_t{1} << 63;
  return {rest, sign, all_lanes<V>(wave == Wave::cosine ? 0x1p23 : 0x1p24) < magnitude(y)};
}

// ---- The fastest level: degree 9, absolute error 6e-9 ----

template <Wave wave>
struct Fast {
  using Real = double;
  static constexpr const char* name = wave == Wave::sine ? "vdSin" : "vdCos";

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    constexpr double pi_parts[] = {3.141592502593994, 1.5099578831723193e-07,
                                   1.0780605716316238e-14};
    const auto [t, sign, too_large] = half_turns<wave>(x, pi_parts);
    const V z = t * t;
    const V p = horner(z, 2.605780638722852e-06, -0.00019809602902257352, 0.00833306624608569,
                       -0.1666665955042783);
    r = from_bits<V>(bits((p * z) * t + t) ^ sign);
    return too_large;
  }

  static int32_t special(double x, double& r) {
    int32_t status = EFN_STATUS_OK;
    if (not_finite(x, r, status)) return status;
    const auto [sine, cosine] = sine_cosine(x);
    r = wave == Wave::sine ? sine : cosine;
    return EFN_STATUS_OK;
  }
};

// ---- The table step of 512 rows ----

/// The sine or cosine of 2 pi j/512 + rest.
template <Wave wave, class V>
V by_512_rows(BitsOf<V> j, TwoPart<V> rest) {
  const V t = rest.high, z = t * t;
  const SineTerms<V> terms = {
      horner(z, 0.008333322932609515, -0.1666666666665455) * z * t,
      horner(z, -0.0013888875887985619, 0.041666666666651524, -0.5) * z};
  const BitsOf<V> row = wave == Wave::cosine ? j + 128 : j;  // a quarter turn on
  return sine_beyond<V>(look_up<V>(sine_rows_512, row & 511), rest, terms);
}

/// The sign that a sine worked out for |x| takes from x.
template <class V>
V signed_like(V x, V r) {
  return from_bits<V>(bits(r) ^ (bits(x) & (BitsOf<RealOf<V>>{1} << 63)));
}

/// Any element of a block that holds a large one.
template <Wave wave>
int32_t by_all_bits(double x, double& r) {
  int32_t status = EFN_STATUS_OK;
  if (not_finite(x, r, status)) return status;
  const auto [rest, j] = steps_of_512(wave == Wave::cosine ? x : magnitude(x));
  r = by_512_rows<wave, double>(j, rest);
  if (wave == Wave::sine) r = signed_like(x, r);
  return EFN_STATUS_OK;
}

// ---- Low accuracy: degree 15 ----

template <Wave wave>
struct Low {
  using Real = double;
  static constexpr const char* name = Fast<wave>::name;
  static constexpr int block = 16;

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    constexpr double pi_parts[] = {3.141592502593994, 1.5099578831723193e-07, 1.078060505991553e-14,
                                   6.564007085747001e-22};
    const auto [t, sign, too_large] = half_turns<wave>(x, pi_parts);
    const V z = t * t;
    const V p = wave == Wave::cosine
                    ? horner(z, -7.37280909726507e-13, 1.6048055576979365e-10,
                             -2.505187912674299e-08, 2.755731658449074e-06, -0.00019841269824944237,
                             0.00833333333328519, -0.16666666666666183)
                    : horner(z, -7.373344533110665e-13, 1.6048095404959637e-10,
                             -2.505188027386288e-08, 2.7557316600552628e-06,
                             -0.00019841269825056256, 0.008333333333285542, -0.16666666666666186);
    r = from_bits<V>(bits((p * z) * t + t) ^ sign);
    return too_large;
  }
  static int32_t special(double x, double& r) { return by_all_bits<wave>(x, r); }
};

// ---- High accuracy ----

template <Wave wave>
struct High {
  using Real = double;
  static constexpr const char* name = Fast<wave>::name;
  static constexpr int block = wave == Wave::cosine ? 4 : 8;

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    constexpr double part1 = 0.012271846302610356, part2 = 4.747734770549973e-13,
                     part3 = 1.5798955068718364e-23;  // of pi/256
    const V v = wave == Wave::cosine ? x : magnitude(x);
    const Rounded<V> n = round_by_adding(v * 81.48733086305042, 0x1.8p52);
    const V u = v - n.value * part1;  // exact up to 65536
    const V t = u - n.value * part2;
    const V t_low = ((u - t) - n.value * part2) - n.value * part3;

    r = by_512_rows<wave, V>(n.integer, {t, t_low});
    if constexpr (wave == Wave::sine) r = signed_like(x, r);
    return all_lanes<V>(0x1p16) < magnitude(x);
  }
  static int32_t special(double x, double& r) { return by_all_bits<wave>(x, r); }
};

}  // namespace

OZR_VECTOR_FUNCTION(d, Sin, kernel<Low<Wave::sine>>, kernel<High<Wave::sine>>,
                    kernel<Fast<Wave::sine>>, 16.5f, 24.98f, 12.47f)
OZR_VECTOR_FUNCTION(d, Cos, kernel<Low<Wave::cosine>>, kernel<High<Wave::cosine>>,
                    kernel<Fast<Wave::cosine>>, 12.35f, 23.87f, 10.22f)

}  // namespace ozr
