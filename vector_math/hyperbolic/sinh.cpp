// sinh x for doubles and floats.
//
//   |x| = k ln 2 / N + t,  C = cosh(|x| - t),  S = sinh(|x| - t)
//   sinh |x| = S cosh t + C sinh t
//
// Low accuracy has sinh(j ln 2 / 128) in its table, so that nothing cancels for small x; high
// accuracy carries e^(|x| - t) / 2 and its inverse in two parts, and takes a short series next to
// 0. Arguments near the overflow are finished by e^|x| / 2 alone. Results take the sign of x.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dSinh: low 2.1 at 0x1.d9e88338ea06p-9, high 0.77 at -0x1.43fa82f255d32p-1
//   sSinh: low 2 at 0x1.8c48aep-2, high 0.74 at 0x1.5c735p+0, fastest 2^-13.6 at
//     -0x1.62f01ep-2

#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/exp_log/exp_tables.h"
#include "vector_math/exp_log/half_exp.h"
#include "vector_math/hyperbolic/float_sums.h"
#include "vector_math/hyperbolic/hyperbolic_tables.h"

namespace ozr {
namespace {

template <class Real>
int32_t special_sinh(Real x, Real& r) {
  const double y = magnitude(x);
  if (!(y < infinity<double>)) return r = x + x, EFN_STATUS_OK;
  if (y >= half_exp_overflow<Real>) return r = with_sign_of(x, infinity<Real>), EFN_STATUS_OVERFLOW;
  return r = with_sign_of(x, static_cast<Real>(half_exp(y))), EFN_STATUS_OK;
}

struct Low {
  static constexpr const char* name = "vdSinh";

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    const V y = magnitude(x);
    const Rounded<V> k = round_by_adding(y * log2_e<V>, 0x1.8p45);
    const V t = (y - k.value * 0.69314718055829871) - k.value * 1.6465949582897082e-12;
    const BitsOf<V> m = k.integer >> 7;
    const auto [sine, half] = look_up<V>(sinh_rows_128, row_field<7>(k.integer));
    const V power = from_bits<V>(power_of_two_bits<V>(m));
    const V a = half * power, b = half * from_bits<V>((1023 - m) << 52), c = sine * power;
    const V sinh_k = (a - b) + c, cosh_k = c + (b + a);
    const V z = t * t;
    const V odd = (horner(z, 0.008333335370815995, 0.16666666666666199) * z) * t + t;
    const V even = horner(z, 0.041666680840909361, 0.49999999999996786) * z;
    r = with_sign_of(x, (odd * cosh_k + even * sinh_k) + sinh_k);
    return magnitude_from(x, 707.7002);
  }
  static int32_t special(double x, double& r) { return special_sinh(x, r); }
};

struct High {
  static constexpr const char* name = "vdSinh";

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    constexpr double c2 = 0.49999999999945266, c3 = 0.16666666666653376, c4 = 0.041666725157316162,
                     c5 = 0.0083333437288058629;
    const V y = magnitude(x);
    const Rounded<V> k = nearest_integer(y * (64 * log2_e<V>));
    const V t = (y - k.value * 0.010830424695086549) - k.value * 1.162596423439437e-12;
    // 2^(n/64) / 2
    const auto half_power = [](BitsOf<V> n) {
      const auto [high, low] = look_up<V>(exp2_parts_64, row_field<6>(n));
      const V half = from_bits<V>(power_of_two_bits<V>((n >> 6) - 1));
      return Pair<V>{high * half, low * half};
    };
    const auto [up, up_low] = half_power(k.integer);
    const auto [down, down_low] = half_power(BitsOf<V>{} - k.integer);
    const V up_sum = up + up_low, down_sum = down + down_low;
    const V sum = up_sum + down_sum, difference = up_sum - down_sum;
    const V z = t * t;
    const V tail = ((((c4 * z + c2) * z * difference + (((c5 * z + c3) * z) * t) * sum) + t * sum) -
                    down_low) +
                   up_low;
    // Where the leading parts nearly cancel, their difference comes first: it is exact there.
    const V far = (tail - down) + up, near = tail + (up - down);
    r = select<V>(magnitude_from(x, 0.2474666), far, near);
    const MaskOf<V> small = y < 0.035;
    if (any_lane(small)) {
      const V w = y * y;
      const V series =
          (horner(w, 0.00019841961890127818, 0.0083333333279312482, 0.16666666666666793) * w) * y +
          y;
      r = select(small, series, r);
    }
    r = with_sign_of(x, r);
    return negated(y < 708.4018337446123);  // beyond, the inverse is no normal number
  }

  static int32_t special(double x, double& r) {
    if (is_nan(x)) return r = from_bits<double>(~uint64_t{0}), EFN_STATUS_OK;
    return special_sinh(x, r);
  }
};

// ---- Floats ----

template <class Sum>
struct FloatSinh {
  static constexpr const char* name = "vsSinh";
  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    const auto [t, sinh, cosh] = float_steps(magnitude(x));
    r = with_sign_of(x, Sum::of(t, sinh, cosh));
    return magnitude_above(x, 87.33653f);
  }
  static int32_t special(float x, float& r) { return special_sinh(x, r); }
};

/// Cubics around the steps of ln 2 / 16; from 16 ln 2 on, those of one binade and a power of two.
struct FloatHigh {
  static constexpr const char* name = "vsSinh";

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    const V y = magnitude(x);
    const Rounded<V> w = round_by_adding(y * log2_e<V>, 0x1.8p19f);
    const BitsOf<V> n = w.integer & 0xFFFF;
    const V t = (y - w.value * 0.693115234f) - w.value * 3.19461833e-05f;
    const V in_last_binade = from_bits<V>(240 + (n & 15));
    const BitsOf<V> row = bits(select<V>(above<V>(n, 255), in_last_binade, from_bits<V>(n)));
    const auto [t0, t4, t8, t12] = look_up<V>(sinh_cubics_f, row);
    const V p = ((t12 * t + t8) * t + t4) * t + t0;
    const V leading = select<V>(above<V>(n, 31), t8 + t8, y);
    r = with_sign_of(x, from_bits<V>(bits(p + leading) + ((n - row) << 19)));
    return magnitude_above(x, 88.70117f);
  }
  static int32_t special(float x, float& r) { return special_sinh(x, r); }
};

}  // namespace

OZR_VECTOR_FUNCTION(d, Sinh, kernel<Low>, kernel<High>, kernel<Low>, 21.44f, 24.09f, 21.44f)
OZR_VECTOR_FUNCTION(s, Sinh, kernel<FloatSinh<LowFloatSum>>, kernel<FloatHigh>,
                    kernel<FloatSinh<FastFloatSum>>, 7.95f, 12.83f, 6.9f)

}  // namespace ozr
