// The inverses of the error function, of its complement and of the normal distribution function,
// for doubles and floats.
//
//   erf^-1 x = x P(1 - |x|),  erfc^-1 x = (1 - x) P(y),  Phi^-1 p = sqrt 2 (2p - 1) P(y)
//
// with y = min(x, 2 - x), x = 2p for the last, and P a polynomial on each quarter of a binade. High
// accuracy carries the factors in two parts; floats are computed in doubles.
//
// Below the table
//
//   erfc^-1 y = sqrt(L) Q(L),   L = -ln y
//
// with Q a polynomial on eighths of the binades of L.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dErfInv: low 1.9 at 0x1.8f4ae765e78f4p-1, high 0.54 at -0x1.ff3cd59e2f8a8p-2, fastest
//     2^-30.1 at -0x1.ffffc788a6556p-2
//   sErfInv: low 0.64 at 0x1.ffd5e6p-2, high 0.5 at 0x1.82bacep-2, fastest 2^-16.4 at
//     -0x1.fffdbp-2
//   dErfcInv: low 2.5 at 0x1.c43276975822ap-3, high 0.54 at 0x1.00619530e83acp-1, fastest
//     2^-30.1 at 0x1.00001c3bacd55p-1
//   sErfcInv: low 0.63 at 0x1.0048aap-1, high 0.51 at 0x1.941602p-93, fastest 2^-16.4 at
//     0x1.0002cep-1
//   dCdfNormInv: low 2.7 at 0x1.ce9ee79e10258p-6, high 0.54 at 0x1.3dc922a09d1fbp-5, fastest
//     2^-30.1 at 0x1.00001c3bacd55p-2
//   sCdfNormInv: low 0.62 at 0x1.3fb2a4p-2, high 0.5 at 0x1.867f34p-94, fastest 2^-16.4 at
//     0x1.0004aap-2
#include <limits>

#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/exp_log/natural_log.h"
#include "vector_math/special/inverse_erf.h"

namespace ozr {
namespace {

template <class V>
Split<V> split_at_1(V x) {
  return {-ordered_sum(all_lanes<V>(-1), x), {smaller(x, 2.0 - x), V{}}};
}

struct ErfcInv {
  static constexpr const char* names[2] = {"vsErfcInv", "vdErfcInv"};
  static constexpr double low = 0, high = 2, at_low = infinity<double>;
  static constexpr double tail_sign = 1;
  static constexpr auto& rows = inverse_erf_rows;
  template <class V>
  static Split<V> split(V x) {
    return split_at_1(x);
  }
};
struct CdfNormInv {
  static constexpr const char* names[2] = {"vsCdfNormInv", "vdCdfNormInv"};
  static constexpr double low = 0, high = 1, at_low = -infinity<double>;
  static constexpr double tail_sign = -1;
  static constexpr auto& rows = inverse_normal_rows;
  template <class V>
  static Split<V> split(V p) {
    const auto [factor, y] = split_at_1<V>(p + p);
    return {-factor, y};
  }
};

/// a b, rounded once but for 1/100 unit: the product of the high halves is exact.
template <class V>
V rounded_product(TwoPart<V> a, TwoPart<V> b) {
  const auto [ah, al] = halve(a.high);
  const auto [bh, bl] = halve(b.high);
  return ah * bh + ((al + a.low) * bh + a.high * (bl + b.low));
}

/// For L.
template <class V>
Place<V> inverse_tail_place(V l) {
  return place_by_eighths(inverse_tail_rows, l, 32, 744.5);
}

/// The functions of x 2^shift, for a positive normal x.
template <class Function, class V>
V inverse_of_tail(V x, double shift = 0) {
  // Phi^-1 p = -sqrt 2 erfc^-1 2p
  constexpr bool doubled = Function::high == 1;
  const TwoPart<V> log = log_in_parts<V>({x, V{}}, shift + doubled),
                   l = ordered_sum(-log.high, -log.low);
  Place<V> place = inverse_tail_place(l.high);
  place.t += l.low;
  constexpr double scale = doubled ? 2 : 1;
  return rounded_product(root_in_parts<V>({l.high * scale, l.low * scale}),
                         value_in_parts<11>(place)) *
         Function::tail_sign;
}

template <class Function, class V>
V short_inverse_of_tail(V x) {
  constexpr double scale = 2 / Function::high;
  const V l = -natural_log(x * scale);
  return square_root(l * scale) * short_value<5>(inverse_tail_place(l)) * Function::tail_sign;
}

/// Below this, erf^-1 x is sqrt(pi)/2 x, rounded once at every level.
template <class Real>
constexpr Real least = std::is_same_v<Real, double> ? 0x1p-53 : 0x1p-24;

template <class V>
V of_least(V x) {
  constexpr double factor = 0.886226925452758, factor_low = -3.8332932499128993e-17;
  if constexpr (std::is_same_v<RealOf<V>, double>) {
    // Lanes that are no such numbers must not overflow.
    const V places = at_most(least<double>, magnitude(x)) * 0x1p537 * 0x1p537;
    const TwoPart<V> r = exact_product(places, all_lanes<V>(factor));
    return with_sign_of(x, from_last_places<V>({r.high, r.low + factor_low * places}));
  } else {
    return in_double([](auto wide) { return wide * factor; }, x);
  }
}

/// What the levels of one precision share.
template <class Function, class Real>
struct Inverse {
  static constexpr const char* name = Function::names[std::is_same_v<Real, double>];
  // Only the inverse of the error function follows the mode word.
  static constexpr Environment environment = {Function::low < 0 ? SseRegister::by_mode
                                                                : SseRegister::untouched};

  template <class V>
  static MaskOf<V> left_over(V x) {
    constexpr Real high = Function::high,
                   below = high * (1 - std::numeric_limits<Real>::epsilon() / 2);
    if constexpr (Function::low < 0) return outside(magnitude(x), least<Real>, below);
    return outside(x, Real(0x1p-54) * high, below);  // from y = 2^-53 on
  }

  template <class V>
  static MaskOf<V> beyond(V x, V& r) requires(Function::low < 0) {
    return r = of_least(x), magnitude_from(x, Real(Function::high));
  }
  /// Normal numbers below the table.
  template <class V>
  static MaskOf<V> beyond(V x, V& r) requires(Function::low == 0) {
    constexpr Real first = std::numeric_limits<Real>::min(), last = 0x1p-53;
    const V inside = at_least(first, at_most(last, x));  // others would have no root
    if constexpr (std::is_same_v<Real, double>)
      r = inverse_of_tail<Function>(inside);
    else
      r = in_double([](auto wide) { return short_inverse_of_tail<Function>(wide); }, inside);
    return outside(x, first, last);
  }

  static int32_t special(Real x, Real& r) {
    if (is_nan(x)) return r = quieted(x), EFN_STATUS_OK;
    // By the bits: the registers may read a subnormal argument as zero.
    const bool at_low = Function::low == 0 ? is_zero(x) : x == Function::low;
    if (at_low || x == Function::high) {
      r = static_cast<Real>(at_low ? Function::at_low : -Function::at_low);
      return EFN_STATUS_SING;
    }
    if constexpr (Function::low == 0) {
      if (is_subnormal(x) && top_of(x) >= 0) {
        // Its integer of last places reads it whatever the registers do with subnormal numbers.
        constexpr int last_place =
            std::numeric_limits<Real>::min_exponent - fraction_bits<Real> - 1;
        const auto places = static_cast<double>(bits(x));
        r = static_cast<Real>(inverse_of_tail<Function>(places, last_place));
        return EFN_STATUS_OK;
      }
    }
    return r = default_nan<Real>, EFN_STATUS_ERRDOM;
  }
};

template <class Function, int degree>
struct Low : Inverse<Function, double> {
  template <class V>
  static void ordinary(V x, V& r) {
    r = short_inverse<Function, degree>(x);
  }
};

template <class Function>
struct High : Inverse<Function, double> {
  template <class V>
  static void ordinary(V x, V& r) {
    const auto [factor, y] = Function::split(x);
    Place<V> place = place_of<Function>(y.high);
    if constexpr (Function::low < 0) place.t += y.low * one_over_binade(y.high);
    r = rounded_product(factor, value_in_parts<13>(place));
    r = with_sign_of(factor.high, r);  // of a zero too
  }
};

template <class Function, int degree>
struct Float : Inverse<Function, float> {
  template <class V>
  static void ordinary(V x, V& r) {
    r = in_double([](auto wide) { return short_inverse<Function, degree>(wide); }, x);
  }
};

}  // namespace

OZR_VECTOR_FUNCTION(d, ErfInv, (kernel<Low<ErfInv, 13>>), kernel<High<ErfInv>>,
                    (kernel<Low<ErfInv, 7>>), 27.22f, 46.47f, 11.93f)
OZR_VECTOR_FUNCTION(s, ErfInv, (kernel<Float<ErfInv, 6>>), (kernel<Float<ErfInv, 9>>),
                    (kernel<Float<ErfInv, 3>>), 9.01f, 19.48f, 6.91f)
OZR_VECTOR_FUNCTION(d, ErfcInv, (kernel<Low<ErfcInv, 13>>), kernel<High<ErfcInv>>,
                    (kernel<Low<ErfcInv, 7>>), 27.33f, 42.21f, 14.51f)
OZR_VECTOR_FUNCTION(s, ErfcInv, (kernel<Float<ErfcInv, 6>>), (kernel<Float<ErfcInv, 9>>),
                    (kernel<Float<ErfcInv, 3>>), 10.21f, 18.98f, 7.94f)
OZR_VECTOR_FUNCTION(d, CdfNormInv, (kernel<Low<CdfNormInv, 13>>), kernel<High<CdfNormInv>>,
                    (kernel<Low<CdfNormInv, 7>>), 28.07f, 42.53f, 14.82f)
OZR_VECTOR_FUNCTION(s, CdfNormInv, (kernel<Float<CdfNormInv, 6>>), (kernel<Float<CdfNormInv, 9>>),
                    (kernel<Float<CdfNormInv, 3>>), 9.87f, 18.88f, 8.03f)

}  // namespace ozr
