// cosh x for doubles and floats.
//
//   |x| = k ln 2 / N + t,  E+ = e^(|x| - t) / 2,  E- = e^-(|x| - t) / 2
//   cosh x = (E+ + E-) cosh t + (E+ - E-) sinh t
//
// E+ and E- come from a table of 2^(j/N) (the faster float levels need none) and the exponent
// field. Arguments near the overflow are finished by e^|x| / 2 alone.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dCosh: low 1.5 at 0x1.9e5f4835048cp+3, high 0.75 at -0x1.9a73a2fe344p-11
//   sCosh: low 1.8 at 0x1.00a414p+3, high 0.75 at -0x1.bb4edep-12, fastest 2^-14.9 at
//     -0x1.5bf5d2p+6

#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/exp_log/half_exp.h"
#include "vector_math/hyperbolic/float_sums.h"
#include "vector_math/hyperbolic/hyperbolic_tables.h"

namespace ozr {
namespace {

/// Infinities and NaNs, overflow, and what e^|x| / 2 gives.
template <class Real>
int32_t special_cosh(Real x, Real& r) {
  const double y = magnitude(x);
  if (!(y < infinity<double>)) return r = x * x, EFN_STATUS_OK;
  if (y >= half_exp_overflow<Real>) return r = infinity<Real>, EFN_STATUS_OVERFLOW;
  return r = static_cast<Real>(half_exp(y)), EFN_STATUS_OK;
}

/// x 2^m and x 2^(shift - m).
template <class V>
V raised(V x, BitsOf<V> m) {
  return x * from_bits<V>(power_of_two_bits<V>(m));
}
template <class V>
V lowered(V x, BitsOf<V> m, int shift = 0) {
  return x * from_bits<V>((exponent_bias<V> + shift - m) << fraction_bits<V>);
}

struct Low {
  template <class V>
  static V cosh(V y) {
    const Rounded<V> k = round_by_adding(y * log2_e<V>, 0x1.8p44);
    const V t = (y - k.value * 0.69314718057285063) - k.value * -1.2905320270077144e-11;
    const BitsOf<V> j = k.integer & 255, m = k.integer >> 8;
    const V up = raised(look_up<V>(half_exp2_256, j), m);
    const V down = lowered(look_up<V>(half_exp2_256, 256 - j), m, -1);
    const V z = t * t;
    const V odd = (0.16666667931939172 * z) * t + t;
    const V even = (0.041666680840909361 * z + 0.49999999999996786) * z;
    const V sum = up + down;
    return (even * sum + odd * (up - down)) + sum;
  }
};

struct High {
  template <class V>
  static V cosh(V y) {
    const Rounded<V> k = round_by_adding(y * log2_e<V>, 0x1.8p45);
    const V t = (y - 0.69314718055829871 * k.value) - k.value * 1.6465949582897082e-12;
    const BitsOf<V> m = k.integer >> 7;
    const auto [up_table, rest_table, down_table] =
        look_up<V>(half_exp2_pairs_128, row_field<7>(k.integer));
    const V up = raised(up_table, m), rest = raised(rest_table, m), down = lowered(down_table, m);
    const V z = t * t;
    const V odd = (horner(z, 0.0083333338154500513, 0.16666666666667068) * z) * t + t;
    const V even = horner(z, 0.041666676847894581, 0.49999999999999067) * z;
    return (((odd * (up - down)) + (even * (up + down) + rest)) + down) + up;
  }
};

template <class Level>
struct DoubleCosh {
  static constexpr const char* name = "vdCosh";
  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    return r = Level::cosh(magnitude(x)), magnitude_from(x, 707.7002);
  }
  static int32_t special(double x, double& r) { return special_cosh(x, r); }
};

// ---- Floats ----

template <class Sum>
struct FloatCosh {
  static constexpr const char* name = "vsCosh";
  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    const auto [t, sinh, cosh] = float_steps(magnitude(x));
    r = Sum::of(t, cosh, sinh);
    return magnitude_from(x, 87.33653f);
  }
  static int32_t special(float x, float& r) { return special_cosh(x, r); }
};

struct FloatHigh {
  static constexpr const char* name = "vsCosh";

  template <class V>
  struct Reduced {
    V t;
    BitsOf<V> m;
    Quad<V> row;
  };
  template <class V>
  static Reduced<V> reduce(V y) {
    const Rounded<V> k = nearest_integer(y * (64 * log2_e<V>));
    const V t = (y - k.value * 0.0108261108f) - k.value * 4.31385661e-06f;
    return {t, (k.integer & 0xFFFF) >> 6, look_up<V>(exp2_pairs_64f, row_field<6>(k.integer))};
  }

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    const V y = magnitude(x);
    const auto [t, m, row] = reduce(y);
    const V scale_up = from_bits<V>((m + 126) << 23);
    // From 16 on the second exponential does not count.
    const V scale_down =
        zero_where(magnitude_from(y, 16.0f), from_bits<V>(0x7E000000 - bits(scale_up)));
    const V up = row.fourth * scale_up, up_low = row.second * scale_up;
    const V down = scale_down * row.third, down_low = row.first * scale_down;
    const V z = t * t;
    const V odd = (0.16666691f * t) * z + t, half = z * 0.500000596f;
    const V rise = odd + half, fall = odd - half;  // e^t - 1 and 1 - e^-t
    r = ((((down_low + up_low) - fall * (down + down_low)) + rise * (up + up_low)) + down) + up;
    return magnitude_above(x, 88.02427f);
  }

  static int32_t special(float x, float& r) {
    if (!(magnitude(x) < half_exp_overflow<float>)) return special_cosh(x, r);
    const auto [t, m, row] = reduce(magnitude(x));
    const float p = ((0.16666691f * t + 0.500000596f) * t) * t + t;
    const float v = (p * (row.fourth + row.second) + row.second) + row.fourth;
    return r = v * power_of_two<float>(static_cast<int>(m) - 5) * 16, EFN_STATUS_OK;
  }
};

}  // namespace

OZR_VECTOR_FUNCTION(d, Cosh, kernel<DoubleCosh<Low>>, kernel<DoubleCosh<High>>,
                    kernel<DoubleCosh<Low>>, 18.12f, 19.02f, 18.05f)
OZR_VECTOR_FUNCTION(s, Cosh, kernel<FloatCosh<LowFloatSum>>, kernel<FloatHigh>,
                    kernel<FloatCosh<FastFloatSum>>, 8.94f, 12.29f, 6.22f)

}  // namespace ozr
