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
#include "vector_math/scalar/extended.h"
#include "vector_math/special/row_polynomial.h"
#include "vector_math/special/special_tables.h"

namespace ozr {
namespace {

constexpr double infinity = std::numeric_limits<double>::infinity();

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

/// Each function has its domain, the result at the lower end, the least argument of the formula and
/// its table.
struct ErfInv {
  static constexpr const char *double_name = "vdErfInv", *float_name = "vsErfInv";
  static constexpr double low = -1, high = 1, at_low = -infinity, least = -1;
  static constexpr auto& rows = inverse_erf_rows;
  template <class V>
  static Split<V> split(V x) {
    return {{x, V{}}, 1.0 - magnitude(x)};
  }
};
struct ErfcInv {
  static constexpr const char *double_name = "vdErfcInv", *float_name = "vsErfcInv";
  static constexpr double low = 0, high = 2, at_low = infinity, least = 0x1p-53;
  static constexpr Extended tail_scale = 1;
  static constexpr auto& rows = inverse_erf_rows;
  template <class V>
  static Split<V> split(V x) {
    return split_at_1(x);
  }
};
struct CdfNormInv {
  static constexpr const char *double_name = "vdCdfNormInv", *float_name = "vsCdfNormInv";
  static constexpr double low = 0, high = 1, at_low = -infinity, least = 0x1p-54;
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
  constexpr int32_t high = top_of(static_cast<Real>(Function::high));
  if constexpr (Function::low < 0) return magnitude_from(x, high);
  return top_outside(x, top_of(static_cast<Real>(Function::least)), high - 1);
}

/// t of the polynomial and its row.
template <class V>
struct Place {
  Rows<V> rows;
  V t;
};

template <class Function, class V>
Place<V> place_of(V y) {
  const V inside =
      larger(smaller(y, all_lanes<V>(1 - 0x1p-53)), all_lanes<V>(0x1p-53));  // of any argument
  return {rows_at<V>(Function::rows, 0xFFB - (bits(inside) >> 50)),
          from_bits<V>((bits(inside) & 0x0003FFFFFFFFFFFF) | bits(1.0)) - 1.125};
}

template <class Function, int degree, class V>
V short_inverse(V x) {
  const auto [factor, y] = Function::split(x);
  const auto [rows, t] = place_of<Function>(y);
  return factor.high * short_value<degree>(rows, t);
}

/// erfc^-1 y for 0 < y < 2^-53, times scale.
double inverse_of_tail(Extended y, Extended scale) {
  constexpr double half_root_pi = 0.886226925452758;
  const Extended log_y = extended_log(y);
  Extended z = __builtin_sqrtl(-log_y) - 0.3;
  for (int step = 0; step < 5; ++step) {
    const auto near = static_cast<double>(z);
    const Rows<double> rows =
        rows_at<double>(scaled_erfc_rows, part_of_binade<3>(near, 0.1171875, 27.9));
    const double r = short_value<11>(rows, near - columns_from(rows, 12).second);
    z = near + (extended_log(r) - Extended{near} * near - log_y) * (r * half_root_pi);
  }
  return static_cast<double>(z * scale);
}

template <class Function, class Real>
int32_t special_inverse(Real x, Real& r) {
  if (is_nan(x)) return r = quieted(x), EFN_STATUS_OK;
  // By the bits, since the registers may read a subnormal argument as zero.
  const bool at_low = bits(x) == bits(static_cast<Real>(Function::low)) || bits(magnitude(x)) == 0;
  if (at_low || x == Function::high) {
    r = static_cast<Real>(at_low ? Function::at_low : -Function::at_low);
    return EFN_STATUS_SING;
  }
  if constexpr (Function::low == 0) {
    if (bits(x) < bits(Real{1})) {
      const Extended y = Function::high == 1 ? Extended{x} * 2 : Extended{x};
      r = static_cast<Real>(inverse_of_tail(y, Function::tail_scale));
      return EFN_STATUS_OK;
    }
  }
  return r = default_nan<Real>, EFN_STATUS_ERRDOM;
}

template <class Function, class Level>
struct Inverse {
  static constexpr const char* name = Level::template name<Function>;
  static constexpr Environment environment = {.x87 = 0x300};

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    r = Level::template value<Function>(x);
    return unfinished<Function>(x);
  }
  static int32_t special(auto x, auto& r) { return special_inverse<Function>(x, r); }
};

template <int degree>
struct Short {
  template <class Function>
  static constexpr const char* name = Function::double_name;
  template <class Function, class V>
  static V value(V x) {
    return short_inverse<Function, degree>(x);
  }
};

struct High {
  template <class Function>
  static constexpr const char* name = Function::double_name;
  template <class Function, class V>
  static V value(V x) {
    const auto [factor, y] = Function::split(x);
    const auto [rows, t] = place_of<Function>(y);
    const TwoPart<V> p = value_in_parts<13>(rows, t);
    const TwoPart<V> product = exact_product(factor.high, p.high);
    const V r = (product.low + (factor.high * p.low + factor.low * p.high)) + product.high;
    return with_sign_of(factor.high, r);  // of a zero too
  }
};

template <int degree>
struct Float {
  template <class Function>
  static constexpr const char* name = Function::float_name;
  template <class Function, class V>
  static V value(V x) {
    return in_double([](auto wide) { return short_inverse<Function, degree>(wide); }, x);
  }
};

template <class Function>
using DoubleLow = Inverse<Function, Short<13>>;
template <class Function>
using DoubleHigh = Inverse<Function, High>;
template <class Function>
using DoubleFast = Inverse<Function, Short<7>>;
template <class Function>
using FloatLow = Inverse<Function, Float<6>>;
template <class Function>
using FloatHigh = Inverse<Function, Float<9>>;
template <class Function>
using FloatFast = Inverse<Function, Float<3>>;

}  // namespace

OZR_VECTOR_FUNCTION(d, ErfInv, kernel<DoubleLow<ErfInv>>, kernel<DoubleHigh<ErfInv>>,
                    kernel<DoubleFast<ErfInv>>, 27.22f, 46.47f, 11.93f)
OZR_VECTOR_FUNCTION(s, ErfInv, kernel<FloatLow<ErfInv>>, kernel<FloatHigh<ErfInv>>,
                    kernel<FloatFast<ErfInv>>, 9.01f, 19.48f, 6.91f)
OZR_VECTOR_FUNCTION(d, ErfcInv, kernel<DoubleLow<ErfcInv>>, kernel<DoubleHigh<ErfcInv>>,
                    kernel<DoubleFast<ErfcInv>>, 27.33f, 42.21f, 14.51f)
OZR_VECTOR_FUNCTION(s, ErfcInv, kernel<FloatLow<ErfcInv>>, kernel<FloatHigh<ErfcInv>>,
                    kernel<FloatFast<ErfcInv>>, 10.21f, 18.98f, 7.94f)
OZR_VECTOR_FUNCTION(d, CdfNormInv, kernel<DoubleLow<CdfNormInv>>, kernel<DoubleHigh<CdfNormInv>>,
                    kernel<DoubleFast<CdfNormInv>>, 28.07f, 42.53f, 14.82f)
OZR_VECTOR_FUNCTION(s, CdfNormInv, kernel<FloatLow<CdfNormInv>>, kernel<FloatHigh<CdfNormInv>>,
                    kernel<FloatFast<CdfNormInv>>, 9.87f, 18.88f, 8.03f)

}  // namespace ozr
