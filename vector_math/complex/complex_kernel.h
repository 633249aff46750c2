// How most complex functions are made.
//
//   complex_formulas.h   the formulas, each written once for all kinds of numbers
//   wide_numbers.h       the kinds: 80-bit numbers, pairs of doubles, plain doubles
//   one_number.h         a function of any one number: special values, else the formula in 80 bits
//   this file            kernels: the formula on packs, in pairs for doubles and in plain doubles
//                        for floats, and one_number.h for what packs cannot finish
//
// One kernel serves all levels of most functions:
//
//   OZR_ONE_KERNEL_FUNCTION(
//       c, Cosh, (complex_kernel<formulas::Cosh, complex_cosh, "vcCosh">), 503.15f)
//
// With a name, overflow is reported under it: an infinite part where every part of the argument is
// finite and not 0. Sums, products, quotients and roots have formulas of their own, in their files.
#pragma once

#include <algorithm>
#include <limits>

#include "numeric/formulas.h"
#include "vector_math/complex/complex_arithmetic.h"
#include "vector_math/complex/complex_formulas.h"
#include "vector_math/complex/one_number.h"
#include "vector_math/control/environment.h"
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"

namespace ozr {

/// A function's name as a template argument; empty for functions that report nothing.
struct ReportName {
  char text[8] = {};
  constexpr ReportName() = default;
  template <size_t length>
  constexpr ReportName(const char (&name)[length]) {
    std::copy_n(name, length, text);
  }
  constexpr bool given() const { return text[0] != 0; }
};

/// Subnormal results raise the flag of the SSE unit, whichever unit made them.
template <class Real>
inline void signal_underflow(Real re, Real im) {
  if (!is_subnormal(re) && !is_subnormal(im)) return;
  volatile Real least = std::numeric_limits<Real>::min();
  least = least * least;
}

/// The status of a finished element: an infinite part is an overflow where every part of the
/// arguments is finite and not 0.
template <ReportName report, class Real, class... Parts>
inline int32_t overflow_status(Real re, Real im, Parts... argument) {
  const bool overflow =
      report.given() && (is_infinite(re) || is_infinite(im)) && (is_plain(argument) && ...);
  return overflow ? EFN_STATUS_OVERFLOW : EFN_STATUS_OK;
}

// ---- Doubles ----
//
// Packs keep rounding errors, for which the SSE unit must round to nearest; single numbers need the
// 64-bit significands of the x87 unit.

inline constexpr Environment double_environment = {.sse = SseRegister::plain, .x87 = 0x300};

/// Where the packs' formula might overflow on the way, or lose the rounding errors of its smallest
/// products.
template <Reach reach, class V>
inline MaskOf<V> out_of_reach(V x) {
  // From -300 to 700. Next to 0 e^x is 1.
  if constexpr (reach == Reach::exponent) return magnitude_from(x - 200.0, 500.0);
  constexpr double end[] = {0, 700, 300, 90112, infinity<double>, 0x1p250};
  const MaskOf<V> far = magnitude_from(x, end[static_cast<int>(reach)]);
  const int32_t least = top_of(reach == Reach::square ? 0x1p-360 : 0x1p-450);
  const auto small = [=](auto top) { return (top & 0x7FFFFFFF) < least; };
  return far | (test_tops(small, x) & (x != V{}));
}

template <class Formula, auto function, ReportName report>
struct DoubleLevel {
  static constexpr const char* name = report.text;
  static constexpr Environment environment = double_environment;
  static constexpr int packs = 1;

  template <class Numbers, class V>
  static MaskOf<V> apply(MaskOf<V> left, V x, V y, V& re, V& im) {
    if (!spare_lanes(left, x, y)) return re = im = V{}, left;
    const auto value = Formula::template of<Numbers>(x, y);
    re = value.re, im = value.im;
    return either(left, unordered(re, im));
  }

  template <class V>
  static MaskOf<V> ordinary(V x, V y, V& re, V& im) {
    constexpr auto& reach = Formula::reach;
    return apply<PairNumbers<V>>(out_of_reach<reach[0]>(x) | out_of_reach<reach[1]>(y), x, y, re,
                                 im);
  }
  /// Large angles.
  template <class V>
  static MaskOf<V> beyond(V x, V y, V& re, V& im) requires(has_angle<Formula>) {
    constexpr auto longer = [](Reach reach) {
      return reach == Reach::angle ? Reach::any_angle : reach;
    };
    constexpr Reach first = longer(Formula::reach[0]), second = longer(Formula::reach[1]);
    return apply<AnyAngle<V>>(out_of_reach<first>(x) | out_of_reach<second>(y), x, y, re, im);
  }
  static int32_t special(double x, double y, double& re, double& im) {
    if (all_finite(x, y) && take_far<Formula>(x, y, re, im))
      return overflow_status<report>(re, im, x, y);
    const bool is_z = is_z_near_0<Formula> && magnitude(x) < 0x1p-30 && magnitude(y) < 0x1p-30;
    const Complex r = is_z ? Complex{x, y} : function({x, y});
    re = r.re, im = r.im;
    signal_underflow(re, im);
    return overflow_status<report>(re, im, x, y);
  }
};

// ---- Floats ----
//
// The caller's SSE register stays: it decides how results are rounded and flushed. All steps before
// are rounded to nearest.

inline constexpr Environment float_environment = {.sse = SseRegister::untouched, .x87 = 0x300};

/// All lanes where the register does not round to nearest. The sums tell it without a read.
template <class V>
inline MaskOf<V> unless_nearest() {
  V small = all_lanes<V>(0x1p-60f);
  asm("" : "+x"(small));  // or the compiler would know the answer
  return 1.0f + small != 1.0f - small;
}

/// The value of a function of single numbers. Not inlined: the compiler would let the guard reach
/// over what is done with the value.
template <auto function, class... Numbers>
[[gnu::noipa]] Complex to_nearest(Numbers... z) {
  const EnvironmentGuard<Environment{.sse = SseRegister::plain}> guard;
  return function(z...);
}

/// What the packs leave over of floats: infinite and undefined results, and those that must raise a
/// flag.
template <class V>
inline MaskOf<V> unfinished_floats(V re, V im) {
  const auto test = [](auto top) {
    const auto magnitude = top & 0x7FFFFFFF;
    return ((magnitude != 0) & (magnitude < 0x00800000)) | (magnitude >= 0x7F800000);
  };
  return test_tops(test, re) | test_tops(test, im) | unless_nearest<V>();
}

template <class Formula, auto function, ReportName report>
struct FloatLevel {
  static constexpr const char* name = report.text;
  static constexpr Environment environment = float_environment;
  static constexpr int packs = 1;
  static constexpr bool sees_results = true;

  template <class V>
  static MaskOf<V> ordinary(V x, V y, V& re, V& im) {
    const auto formula = [](auto a, auto b, auto& r, auto& i) {
      const auto value = Formula::template of<FloatNumbers<decltype(a)>>(a, b);
      r = value.re, i = value.im;
    };
    if constexpr (has_angle<Formula>) {
      const MaskOf<V> far = magnitude_from(exponent_of<Formula>(x, y), float{far_exponent});
      if (every_lane(far)) return re = im = V{}, far;
    }
    in_double(re, im, formula, x, y);
    return unfinished_floats(re, im) | any_not_finite(x, y);
  }
  static int32_t special(float x, float y, float& re, float& im) {
    const bool finite = all_finite(x, y);
    Complex r;
    if (finite && take_far<Formula>(x, y, r.re, r.im)) {
      re = static_cast<float>(r.re), im = static_cast<float>(r.im);
      return overflow_status<report>(re, im, x, y);
    }
    if (!finite || is_nan(re) || is_nan(im) || unless_nearest<float>()) {
      r = to_nearest<function>(Complex{x, y});
      re = static_cast<float>(r.re), im = static_cast<float>(r.im);
    }
    signal_underflow(re, im);
    return overflow_status<report>(re, im, x, y);
  }
};

/// The faster levels of floats: `Fast` computes a pack, and High the lanes that it leaves over.
template <class High, class Fast>
struct FasterFloats : High {
  static constexpr int packs = 2;

  template <class V>
  static MaskOf<V> ordinary(V x, V y, V& re, V& im) {
    const MaskOf<V> left = Fast::ordinary(x, y, re, im);
    if (!any_lane(left)) [[likely]]
      return left;
    V high_re, high_im;
    const MaskOf<V> unfinished = High::ordinary(x, y, high_re, high_im);
    re = select(left, high_re, re), im = select(left, high_im, im);
    return left & unfinished;
  }
};

template <class Formula, auto function, ReportName report = ReportName{}>
void complex_kernel(int32_t n, const ozrComplexDouble* a, ozrComplexDouble* r) {
  kernel<DoubleLevel<Formula, function, report>>(n, a, r);
}
template <class Formula, auto function, ReportName report = ReportName{}>
void complex_kernel(int32_t n, const ozrComplexFloat* a, ozrComplexFloat* r) {
  kernel<FloatLevel<Formula, function, report>>(n, a, r);
}

}  // namespace ozr
