// The inverses of the error function, of its complement and of the normal distribution function,
// for doubles and floats.
//
//   erf^-1 x = x P(1 - |x|),  erfc^-1 x = (1 - x) P(y),  Phi^-1 p = sqrt 2 (2p - 1) P(y)
//
// with y = min(x, 2 - x), x = 2p for the last, and P a polynomial on each quarter of a binade. High
// accuracy carries the factors in two parts; floats are computed in doubles.
//
// Where y lies below the table, z = erfc^-1 y solves ln R(z) - z^2 = ln y, R(z) = e^(z^2) erfc z,
// by Newton's method in 80-bit numbers.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dErfInv: low 1.8 at -0x1.8c66e407e07cbp-1, high 0.52 at -0x1.e569f27364c52p-2, fastest
//     2^-30.1 at -0x1.ffeaa332d8654p-2
//   sErfInv: low 0.6 at -0x1.fd549ap-2, high 0.5 at 0x1.c014dep-3, fastest 2^-16.4 at
//     -0x1.ffeaa4p-2
//   dErfcInv: low 2.3 at 0x1.ed166642e7b97p-2, high 0.52 at 0x1.0d4b06c64d9d7p-1, fastest
//     2^-30.1 at 0x1.000aae6693cd6p-1
//   sErfcInv: low 0.53 at 0x1.3e4712p-8, high 0.5 at 0x1.45d04ep-88, fastest 2^-16.6 at
//     0x1.00ca8p-1
//   dCdfNormInv: low 2.4 at 0x1.60a80cf2059d5p-3, high 0.52 at 0x1.ec384fe1e149ep-1, fastest
//     2^-30.1 at 0x1.000aae6693cd6p-2
//   sCdfNormInv: low 0.53 at 0x1.02afap-2, high 0.5 at 0x1.068722p-14, fastest 2^-16.7 at
//     0x1.3f972ep-2
#include <limits>

#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/eighty_bit/eighty_bit.h"
#include "vector_math/exp_log/natural_log.h"
#include "vector_math/special/row_polynomial.h"

namespace ozr {
namespace {

/// The factor before P, and y.
template <class V>
struct Split {
  TwoPart<V> factor;
  V y;
};

template <class V>
Split<V> split_at_1(V x) {
  return {-ordered_sum(all_lanes<V>(-1), x), smaller(x, 2.0 - x)};
}

/// Each function has its domain, the result at the lower end, and its table.
struct ErfInv {
  static constexpr const char* names[2] = {"vsErfInv", "vdErfInv"};
  static constexpr double low = -1, high = 1, at_low = -infinity<double>;
  static constexpr auto& rows = inverse_erf_rows;
  template <class V>
  static Split<V> split(V x) {
    return {{x, V{}}, 1.0 - magnitude(x)};
  }
};
struct ErfcInv {
  static constexpr const char* names[2] = {"vsErfcInv", "vdErfcInv"};
  static constexpr double low = 0, high = 2, at_low = infinity<double>;
  static constexpr Extended tail_scale = 1;
  static constexpr auto& rows = inverse_erf_rows;
  template <class V>
  static Split<V> split(V x) {
    return split_at_1(x);
  }
};
struct CdfNormInv {
  static constexpr const char* names[2] = {"vsCdfNormInv", "vdCdfNormInv"};
  static constexpr double low = 0, high = 1, at_low = -infinity<double>;
  static constexpr Extended tail_scale = -0xB.504F333F9DE6484p-3L;  // sqrt 2
  static constexpr auto& rows = inverse_normal_rows;
  template <class V>
  static Split<V> split(V p) {
    const auto [factor, y] = split_at_1<V>(p + p);
    return {-factor, y};
  }
};

template <class Function, class V>
MaskOf<V> unfinished(V x) {
  using Real = RealOf<V>;
  constexpr Real high = Function::high;
  if constexpr (Function::low < 0) return magnitude_from(x, high);
  // From y = 2^-53 on.
  return outside(x, 0x1p-54f * high, high * (1 - std::numeric_limits<Real>::epsilon() / 2));
}

/// The rows go by the quarters of binades from 1 down; t counts in units of the binade.
template <class Function, class V>
Place<V> place_of(V y) {
  constexpr double below_1 = 1 - 0x1p-53;
  const V inside = larger(smaller(y, all_lanes<V>(below_1)), all_lanes<V>(0x1p-53));
  return {rows_at<V>(Function::rows, (bits(below_1) >> 50) - (bits(inside) >> 50)),
          from_bits<V>((bits(inside) & 0x0003FFFFFFFFFFFF) | bits(1.0)) - 1.125};
}

template <class Function, int degree, class V>
V short_inverse(V x) {
  const auto [factor, y] = Function::split(x);
  return factor.high * short_value<degree>(place_of<Function>(y));
}

/// erfc^-1 y for 0 < y < 2^-53, times scale.
double inverse_of_tail(Extended y, Extended scale) {
  constexpr double half_root_pi = 0.886226925452758;
  const Extended log_y = extended_log(y);
  // A start good to 1e-4; the first step need not be accurate either.
  const double root = square_root(static_cast<double>(-log_y));
  const double start = root + horner(1 / root, 51.1161, -30.3524, 8.46547, -1.93511, -0.0102204);
  const auto r_at = [](double z) { return short_value<11>(scaled_erfc_place(z)); };
  const double r_start = r_at(start);
  const double near = start + (natural_log(r_start) - start * start - static_cast<double>(log_y)) *
                                  (r_start * half_root_pi);
  const double r = r_at(near);
  const Extended z = near + (extended_log(r) - Extended{near} * near - log_y) * (r * half_root_pi);
  return static_cast<double>(z * scale);
}

/// What the levels of one precision share.
template <class Function, class Real>
struct Inverse {
  static constexpr const char* name = Function::names[std::is_same_v<Real, double>];
  // Only the inverse of the error function follows the mode word.
  static constexpr Environment environment =
      Function::low < 0 ? Environment{} : extended_environment;

  static int32_t special(Real x, Real& r) {
    if (is_nan(x)) return r = quieted(x), EFN_STATUS_OK;
    // By the bits: the registers may read a subnormal argument as zero.
    const bool at_low = Function::low == 0 ? is_zero(x) : x == Function::low;
    if (at_low || x == Function::high) {
      r = static_cast<Real>(at_low ? Function::at_low : -Function::at_low);
      return EFN_STATUS_SING;
    }
    if constexpr (Function::low == 0) {
      if (bits(x) < bits(Real{1})) {
        const Extended y = Extended{x} * (2 / Function::high);
        r = static_cast<Real>(inverse_of_tail(y, Function::tail_scale));
        return EFN_STATUS_OK;
      }
    }
    return r = default_nan<Real>, EFN_STATUS_ERRDOM;
  }
};

template <class Function, int degree>
struct Double : Inverse<Function, double> {
  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    return r = short_inverse<Function, degree>(x), unfinished<Function>(x);
  }
};

template <class Function>
struct HighDouble : Inverse<Function, double> {
  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    auto [factor, y] = Function::split(x);
    // The low parts of the least arguments would be subnormal.
    constexpr bool scaled = Function::low < 0;
    if constexpr (scaled) factor.high *= 0x1p200;
    r = value_of(factor * value_in_parts<13>(place_of<Function>(y)));
    if constexpr (scaled) r *= 0x1p-200;
    r = with_sign_of(factor.high, r);  // of a zero too
    return unfinished<Function>(x);
  }
};

template <class Function, int degree>
struct Float : Inverse<Function, float> {
  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    r = in_double([](auto wide) { return short_inverse<Function, degree>(wide); }, x);
    return unfinished<Function>(x);
  }
};

}  // namespace

OZR_VECTOR_FUNCTION(d, ErfInv, (kernel<Double<ErfInv, 13>>), kernel<HighDouble<ErfInv>>,
                    (kernel<Double<ErfInv, 7>>), 27.22f, 46.47f, 11.93f)
OZR_VECTOR_FUNCTION(s, ErfInv, (kernel<Float<ErfInv, 6>>), (kernel<Float<ErfInv, 9>>),
                    (kernel<Float<ErfInv, 3>>), 9.01f, 19.48f, 6.91f)
OZR_VECTOR_FUNCTION(d, ErfcInv, (kernel<Double<ErfcInv, 13>>), kernel<HighDouble<ErfcInv>>,
                    (kernel<Double<ErfcInv, 7>>), 27.33f, 42.21f, 14.51f)
OZR_VECTOR_FUNCTION(s, ErfcInv, (kernel<Float<ErfcInv, 6>>), (kernel<Float<ErfcInv, 9>>),
                    (kernel<Float<ErfcInv, 3>>), 10.21f, 18.98f, 7.94f)
OZR_VECTOR_FUNCTION(d, CdfNormInv, (kernel<Double<CdfNormInv, 13>>), kernel<HighDouble<CdfNormInv>>,
                    (kernel<Double<CdfNormInv, 7>>), 28.07f, 42.53f, 14.82f)
OZR_VECTOR_FUNCTION(s, CdfNormInv, (kernel<Float<CdfNormInv, 6>>), (kernel<Float<CdfNormInv, 9>>),
                    (kernel<Float<CdfNormInv, 3>>), 9.87f, 18.88f, 8.03f)

}  // namespace ozr
