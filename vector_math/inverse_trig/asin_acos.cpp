// arcsin x and arccos x for doubles and floats.
//
//   |x| < 1/2:  arcsin x = x + x z P(z),                     z = x^2
//   |x| >= 1/2: arcsin |x| = pi/2 - (s + s z P(z)),          z = (1 - |x|)/2,  s = 2 sqrt z
//   arccos x = pi/2 - arcsin x, with the terms put together so that nothing cancels
//
// z P(z) = arcsin(sqrt z)/sqrt z - 1 on 0 <= z <= 1/4. s comes from the processor's estimate y of
// the inverse root: with w = 1 - |x| and e = w y^2 - 2,
//
//   s = w y (1 + e/2)^(-1/2) = w y - w y e K(e)
//
// High accuracy keeps s and pi/2 in two parts. Floats at low accuracy take the root itself.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dAcos: low 2.1 at 0x1.3b5ce489f7c1p-1, high 0.82 at 0x1.332161ee86a4ap-1, fastest 2^-30.8
//     at 0x1.f1ccfb895ccp-1
//   dAsin: low 2.9 at 0x1.02b7958be71fep-1, high 0.84 at -0x1.0d22f7a7bcc1cp-1, fastest
//     2^-29.9 at -0x1.00001dbcfa714p-1
//   sAcos: low 2.4 at 0x1.14b532p-1, high 0.8 at -0x1.1054d8p-1, fastest 2^-14.7 at
//     0x1.ca73bap-1
//   sAsin: low 2.3 at 0x1.0261f6p-1, high 0.86 at -0x1.03bd1p-1, fastest 2^-13.8 at
//     0x1.0001aap-1
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"

namespace ozr {
namespace {

/// |x| >= 1, infinities and NaNs included.
template <class V>
MaskOf<V> from_one(V x) {
  return magnitude_from(x, RealOf<V>{1});
}

/// What such an element gives: a value at +-1, a domain error beyond.
template <class Real>
int32_t finish_from_one(Real x, Real at_one, Real& r) {
  if (is_nan(x)) return r = quieted(x), EFN_STATUS_OK;
  if (magnitude(x) != 1) return r = default_nan<Real>, EFN_STATUS_ERRDOM;
  return r = at_one, EFN_STATUS_OK;
}

/// What all formulas begin with: w = 1 - |x|, y = the estimate of 1/sqrt(w/2), and z.
template <class V>
struct Halves {
  V z, w, y;
  MaskOf<V> large;  // |x| >= 1/2
};

/// |x|, or the number below 1 for what is finished as `from_one`: that must not raise flags here.
template <class V>
V below_one(V x) {
  return at_most(1 - std::numeric_limits<RealOf<V>>::epsilon() / 2, magnitude(x));
}

template <class V>
Halves<V> halves(V x) {
  using Real = RealOf<V>;
  const V ax = below_one(x), t = Real(0.5) - Real(0.5) * ax;
  const V z = smaller(ax * ax, t);
  return {z, t + t, inverse_root_estimate(t), negated(z < t)};
}

/// Whether all lanes lie below 1/2, where the roots are spared.
template <class V>
bool all_small(V x) {
  return !any_lane(magnitude_from(x, RealOf<V>(0.5)));
}

template <class Real>
constexpr Real pi = Real(3.1415926535897931);
template <class Real>
constexpr Real pi_2 = pi<Real> / 2;
template <class Real>
constexpr Real pi_low = std::is_same_v<Real, double> ? 1.2246467991473532e-16 : -8.74227766e-08f;

/// The levels that need one part of s and pi. A formula gives `series`, z P(z), and `root`, s.
template <class Formula>
struct Plain {
  template <class V>
  static V acos(V x) {
    using Real = RealOf<V>;
    if (all_small(x)) return pi_2<Real> + (-x + -x * Formula::series(x * x));
    const auto [z, w, y, large] = halves(x);
    const V from_end = select<V>(x < Real{0}, all_lanes<V>(pi<Real>), V{});
    const V v = select<V>(large, flip_sign(Formula::root(w, y), bits(x)), -x);
    return select<V>(large, from_end, all_lanes<V>(pi_2<Real>)) + (v + v * Formula::series(z));
  }
  template <class V>
  static V asin(V x) {
    if (all_small(x)) return x + x * Formula::series(x * x);
    const auto [z, w, y, large] = halves(x);
    const V v = select<V>(large, -Formula::root(w, y), magnitude(x));
    const V start = select<V>(large, all_lanes<V>(pi_2<RealOf<V>>), V{});
    return flip_sign((v + v * Formula::series(z)) + start, bits(x));
  }
};

/// s = head - rest, the head exact.
template <class V>
struct Root {
  V head, rest;
};

/// The levels that keep s, so given, and pi in two parts.
template <class Formula>
struct InParts {
  template <class V>
  static V acos(V x) {
    using Real = RealOf<V>;
    if (all_small(x)) return pi_2<Real> - (x + (x * Formula::series(x * x) - pi_low<Real> / 2));
    const auto [z, w, y, large] = halves(x);
    const auto [head, root_rest] = Formula::root(w, y);
    const MaskOf<V> left = x < Real{0};
    const auto base = [&](Real whole) {
      return select<V>(large, select<V>(left, all_lanes<V>(whole), V{}), all_lanes<V>(whole / 2));
    };
    const V v_high = select<V>(large, head, -magnitude(x));
    const V rest = select<V>(large, root_rest, V{});
    const V arc =
        (Formula::series(z) * (v_high - rest) + (flip_sign(base(pi_low<Real>), bits(x)) - rest)) +
        v_high;
    return flip_sign(arc, bits(x)) + base(pi<Real>);
  }
  template <class V>
  static V asin(V x) {
    using Real = RealOf<V>;
    if (all_small(x)) return x + x * Formula::series(x * x);
    const auto [z, w, y, large] = halves(x);
    const auto [head, root_rest] = Formula::root(w, y);
    const V far = pi_2<Real> - head;
    const V far_error = head - (pi_2<Real> - far);
    const V high = select<V>(large, far, magnitude(x));
    const V low = select<V>(large, (root_rest + pi_low<Real> / 2) - far_error, V{});
    const V v = select<V>(large, root_rest - head, magnitude(x));
    return flip_sign(high + (Formula::series(z) * v + low), bits(x));
  }
};

template <class Real, class Level>
struct Acos {
  static constexpr const char* name = std::is_same_v<Real, double> ? "vdAcos" : "vsAcos";
  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    return r = Level::acos(x), from_one(x);
  }
  static int32_t special(Real x, Real& r) {
    return finish_from_one(x, x < 0 ? pi<Real> : Real{0}, r);
  }
};

// ---- Doubles ----

constexpr double k0 = 0.24999999999999725, k1 = -0.09374999999999499, k2 = 0.039062512973409326,
                 k3 = -0.017089852669219818;
constexpr double d0 = 0.16666666666664731, d1 = 0.075000000004254969;

/// The terms of z P(z) from z^3 on, over z^3.
template <class V>
V upper_terms(V z) {
  constexpr double d2 = 0.044642856775805428, d3 = 0.030381960865917483, d4 = 0.022371723076271322,
                   d5 = 0.017360165087820061, d6 = 0.013881175183171264, d7 = 0.012193412839768863,
                   d8 = 0.0064317717599562023, d9 = 0.019772600367158048,
                   d10 = -0.016582846167623556, d11 = 0.032143616007816851;
  const V zz = z * z;
  return (d2 + d3 * z) + zz * (((d4 + d5 * z) + zz * (d6 + d7 * z)) +
                               (zz * zz) * ((d8 + d9 * z) + zz * (d10 + d11 * z)));
}

struct Fast {
  template <class V>
  static V series(V z) {
    constexpr double c0 = 0.16666656768980395, c1 = 0.075006122693918847, c2 = 0.044501696981026712,
                     c3 = 0.031911494806822795, c4 = 0.014101564261929104,
                     c5 = 0.037936060488222831;
    const V zz = z * z;
    return z * ((c0 + c1 * z) + zz * ((c2 + c3 * z) + zz * (c4 + c5 * z)));
  }
  template <class V>
  static V root(V w, V y) {
    const V s = w * y, e = y * s - 2.0;
    return s - (k1 * e + k0) * (e * s);
  }
};

struct Low {
  template <class V>
  static V series(V z) {
    return z * ((d0 + d1 * z) + (z * z) * upper_terms(z));
  }
  template <class V>
  static V root(V w, V y) {
    const V s = w * y, e = w * (y * y) - 2.0;
    return s - horner(e, k3, k2, k1, k0) * (e * s);
  }
};

struct High {
  template <class V>
  static V series(V z) {
    return z * (d0 + z * (d1 + z * upper_terms(z)));
  }
  template <class V>
  static Root<V> root(V w, V y) {
    const V w_high = from_bits<V>(bits(w) & 0xFFFFFFFFFC000000);
    const V a = w_high * y, b = (w - w_high) * y;
    const V e = (y * a - 2.0) + y * b;
    return {a, horner(e, k3, k2, k1, k0) * ((a + b) * e) - b};
  }
};

template <class Level>
struct DoubleAsin {
  static constexpr const char* name = "vdAsin";
  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    return r = Level::asin(x), from_one(x);
  }
  static int32_t special(double x, double& r) {
    return finish_from_one(x, x < 0 ? -pi_2<double> : pi_2<double>, r);
  }
};

// ---- Floats ----

constexpr float g0 = 0.165042728f, g1 = 0.0943948552f;

struct FloatAcosLow {
  template <class V>
  static V series(V z) {
    constexpr float e0 = 0.166667923f, e1 = 0.0749436766f, e2 = 0.0455576926f, e3 = 0.0238239374f,
                    e4 = 0.0426903032f;
    return z * (e0 + z * ((e1 + e2 * z) + (z * z) * (e3 + e4 * z)));
  }
  /// K(e)
  template <class V>
  static V correction(V e) {
    return 0.25000003f + -0.0937500298f * e;
  }
  template <class V>
  static V root(V w, V y) {
    const V s = y * w, e = w * (y * y) - 2.0f;
    return s - correction(e) * (e * s);
  }
};

struct FloatAcosHigh : FloatAcosLow {
  template <class V>
  static Root<V> root(V w, V y) {
    constexpr uint32_t kept = 0xFFFFE000;
    const V w_high = from_bits<V>(bits(w) & kept);
    const V a = w_high * y, b = (w - w_high) * y;
    const V a_high = from_bits<V>(bits(a) & kept), a_low = a - a_high;
    const V e = ((a_high * y - 2.0f) + y * b) + a_low * y;
    return {a, correction(e) * ((a + b) * e) - b};
  }
};

/// Half of the float w in (0, 1], one step down the exponent field.
template <class V>
V halved(V w) {
  return from_bits<V>(bits(w) - 0x00800000);
}

/// Elements that this level cannot finish include NaNs, which it gives back bit for bit.
struct FloatAcosFast {
  static constexpr const char* name = "vsAcos";

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    const V ax = below_one(x), w = 1.0f - ax;
    const MaskOf<V> large = all_lanes<V>(0.5f) <= ax;
    const V z = select<V>(large, halved(w), ax * ax);
    const V y = inverse_root_estimate(w), s = w * y, v = y * s;
    const V root = (s * -0.707106769f) * (v - 3.0f);
    const V arc = select<V>(large, flip_sign(root, bits(x)), -x);
    const V from_end = select<V>(x < 0.0f, all_lanes<V>(pi<float>), V{});
    r = select<V>(large, from_end, all_lanes<V>(pi_2<float>)) + ((g1 * z + g0) * z * arc + arc);
    return from_one(x);
  }
  static int32_t special(float x, float& r) {
    if (is_nan(x)) return r = x, EFN_STATUS_OK;
    return finish_from_one(x, x < 0 ? pi<float> : 0.0f, r);
  }
};

/// For |x| >= 1/2 the root of z comes once, and the sum is doubled with its sign.
template <class Level>
struct FloatAsin {
  static constexpr const char* name = "vsAsin";

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    const V ax = magnitude(x);
    const MaskOf<V> large = Level::is_large(ax);
    const V z = at_least(0x1p-60f, smaller(ax * ax, halved(1.0f - ax)));  // 0 has no estimate
    r = with_sign_of(x, Level::arc(ax, z, large));
    return from_one(x);
  }
  static int32_t special(float x, float& r) {
    if (is_nan(x)) return r = x, EFN_STATUS_OK;
    return finish_from_one(x, x < 0 ? -pi_2<float> : pi_2<float>, r);
  }
};

/// sqrt z by one Newton step from the estimate.
template <class V>
V stepped_root(V z) {
  const V y = inverse_root_estimate(z), g = z * y;
  return (g * -0.5f) * (y * g - 3.0f);
}

/// The arc sine from that of v. To choose constants takes less time than to choose between results.
template <class V>
V from_start(V arc, MaskOf<V> large) {
  const V scale = select<V>(large, all_lanes<V>(-2.0f), all_lanes<V>(1.0f));
  return arc * scale + select<V>(large, all_lanes<V>(pi_2<float>), V{});
}

struct FloatAsinFast {
  template <class V>
  static MaskOf<V> is_large(V ax) {
    return ax > 0.5f;
  }
  template <class V>
  static V arc(V ax, V z, MaskOf<V> large) {
    const V v = select(large, stepped_root(z), ax);
    return from_start(v + (g1 * z + g0) * z * v, large);
  }
};

template <class V>
V float_asin_series(V z) {
  const V zz = z * z;
  return ((0.0422858484f * zz + 0.0454827659f) * zz + 0.166667551f) * z +
         (0.0241135862f * zz + 0.0749520734f) * zz;
}

struct FloatAsinLow {
  template <class V>
  static MaskOf<V> is_large(V ax) {
    return all_lanes<V>(0.5f) <= ax;
  }
  template <class V>
  static V arc(V ax, V z, MaskOf<V> large) {
    const V v = select(large, square_root(z), ax);
    return from_start(v + float_asin_series(z) * v, large);
  }
};

struct FloatAsinHigh : FloatAsinLow {
  /// The root and pi/2 in two parts.
  template <class V>
  static V arc(V ax, V z, MaskOf<V> large) {
    constexpr float pi_4_high = 0.785398126f, pi_4_low = 3.77489471e-08f;
    const V root = stepped_root(z), root_high = from_bits<V>(bits(root) & 0xFFFF0000);
    const V v = select(large, root, ax), v_high = select(large, root_high, ax);
    const V sum = root + root_high, y = reciprocal_estimate(sum);
    const V minus_inverse = (sum * y - 2.0f) * y;
    const V v_low = select<V>(large, (root_high * root_high - z) * minus_inverse, V{});
    const V quarter = select<V>(large, all_lanes<V>(pi_4_high), V{});
    const V quarter_low = select<V>(large, all_lanes<V>(pi_4_low), V{});
    const V scale = select<V>(large, all_lanes<V>(-2.0f), all_lanes<V>(1.0f));
    const V arc = (float_asin_series(z) * v + (v_low - quarter_low)) -
                  (select<V>(large, all_lanes<V>(pi_4_high / 2), V{}) - v_high);
    return arc * scale + quarter;
  }
};

}  // namespace

OZR_VECTOR_FUNCTION(d, Acos, (kernel<Acos<double, Plain<Low>>>),
                    (kernel<Acos<double, InParts<High>>>), (kernel<Acos<double, Plain<Fast>>>),
                    27.07f, 31.04f, 19.54f)
OZR_VECTOR_FUNCTION(d, Asin, kernel<DoubleAsin<Plain<Low>>>, kernel<DoubleAsin<InParts<High>>>,
                    kernel<DoubleAsin<Plain<Fast>>>, 25.79f, 30.9f, 19.01f)
OZR_VECTOR_FUNCTION(s, Acos, (kernel<Acos<float, Plain<FloatAcosLow>>>),
                    (kernel<Acos<float, InParts<FloatAcosHigh>>>), kernel<FloatAcosFast>, 9.22f,
                    12.2f, 6.98f)
OZR_VECTOR_FUNCTION(s, Asin, kernel<FloatAsin<FloatAsinLow>>, kernel<FloatAsin<FloatAsinHigh>>,
                    kernel<FloatAsin<FloatAsinFast>>, 8.65f, 10.76f, 5.89f)

}  // namespace ozr
