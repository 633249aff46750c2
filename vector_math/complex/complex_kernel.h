// The kernels of the complex functions of one argument. One serves all levels of a function:
//
//   OZR_ONE_KERNEL_FUNCTION(c, Cosh, (complex_kernel<formulas::Cosh, complex_cosh, "vcCosh">),
//   503.15f)
//
// It computes packs by a formula and leaves to a function of one number what the formula cannot
// finish. With a name, overflow is reported under it: an infinite part where every part of the
// argument is finite and not 0.
#pragma once

#include <algorithm>
#include <limits>

#include "numeric/formulas.h"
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

/// Rounds to the precision of the array. The x87 unit's underflow flag is not that of the SSE unit,
/// which a subnormal result has to raise yet.
template <class Element>
inline Element stored_form(Complex value) {
  using Real = decltype(Element::re);
  const Element r = {static_cast<Real>(value.re), static_cast<Real>(value.im)};
  if (is_subnormal(r.re) || is_subnormal(r.im)) {
    volatile Real least = std::numeric_limits<Real>::min();
    least = least * least;
  }
  return r;
}

/// The packs keep rounding errors, for which the SSE unit must round to nearest; single numbers
/// need the 64-bit significands of the x87 unit. The caller's register stays for floats: it decides
/// how their results are rounded and flushed.
template <class Real>
inline constexpr Environment complex_environment = {
    .sse = std::is_same_v<Real, double> ? SseRegister::plain : SseRegister::untouched,
    .x87 = 0x300};

/// Where a formula might overflow on the way, or lose the rounding errors of its smallest products.
template <Reach reach, class V>
inline MaskOf<V> beyond(V x) {
  using Real = RealOf<V>;
  constexpr bool wide = std::is_same_v<Real, double>;
  constexpr double exponent = wide ? 300 : 88, angle = 90112;
  constexpr double square = wide ? 0x1p250 : std::numeric_limits<float>::max();
  constexpr double end = reach == Reach::angle ? angle : reach == Reach::square ? square : exponent;
  const MaskOf<V> far = magnitude_from(x, static_cast<Real>(end));
  if constexpr (!wide || reach == Reach::exponent) return far;  // e^x next to 0 is 1
  const auto small = [](auto top) { return (top & 0x7FFFFFFF) < top_of(0x1p-250); };
  return far | (test_tops(small, x) & (x != V{}));
}

/// All lanes where the register that stayed does not round to nearest.
template <class V>
inline MaskOf<V> unless_nearest() {
  const bool nearest = _MM_GET_ROUNDING_MODE() == _MM_ROUND_NEAREST;
  return all_lanes<V>(nearest) == V{};
}

/// The value of a function of single numbers, whose steps are rounded to nearest too. Not inlined:
/// the compiler would let the guard reach over what is done with the value.
template <auto function, class... Numbers>
[[gnu::noipa]] Complex to_nearest(Numbers... z) {
  const EnvironmentGuard<Environment{.sse = SseRegister::plain}> guard;
  return function(z...);
}

template <class Formula, auto function, ReportName report, class Element>
struct ComplexLevel {
  using Real = decltype(Element::re);
  static constexpr const char* name = report.text;
  // The logarithm alone rounds floats to nearest for every caller.
  static constexpr Environment environment =
      complex_environment<std::conditional_t<std::is_same_v<Formula, formulas::Ln>, double, Real>>;

  template <class V>
  static MaskOf<V> ordinary(V x, V y, V& re, V& im) {
    const auto formula = [](auto a, auto b, auto& r, auto& i) {
      const auto value = Formula::template of<PairNumbers<decltype(a)>>(a, b);
      r = value.re, i = value.im;
    };
    MaskOf<V> left = beyond<Formula::reach[0]>(x) | beyond<Formula::reach[1]>(y);
    if constexpr (std::is_same_v<Real, double>) {
      formula(x, y, re, im);
    } else {
      in_double(re, im, formula, x, y);
      // Subnormal results have to raise a flag.
      left |= subnormal_floats(re) | subnormal_floats(im) | unless_nearest<V>();
    }
    return left | (re != re) | (im != im);
  }

  static int32_t special(Real x, Real y, Real& re, Real& im) {
    const Element r = stored_form<Element>(to_nearest<function>(Complex{x, y}));
    re = r.re, im = r.im;
    const bool overflow =
        report.given() && is_plain(x) && is_plain(y) && (is_infinite(re) || is_infinite(im));
    return overflow ? EFN_STATUS_OVERFLOW : EFN_STATUS_OK;
  }
};

template <class Formula, auto function, ReportName report = ReportName{}, class Element>
void complex_kernel(int32_t n, const Element* a, Element* r) {
  kernel<ComplexLevel<Formula, function, report, Element>>(n, a, r);
}

}  // namespace ozr
