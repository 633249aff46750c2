// The kernels of the complex functions that go element by element through a function of one complex
// number. That function computes with 64-bit significands, so one kernel serves all levels:
//
//   OZR_ONE_KERNEL_FUNCTION(c, Cosh, (complex_kernel<complex_cosh, "vcCosh">), 503.15f)
//
// A kernel with a name reports overflow under it: an infinite part where every part of the
// arguments is finite and not 0.
#pragma once

#include <algorithm>
#include <limits>

#include "vector_math/control/environment.h"
#include "vector_math/control/function_record.h"
#include "vector_math/control/packs.h"
#include "vector_math/control/report.h"
#include "vector_math/scalar/complex_functions.h"

namespace ozr {

/// A function's name as a template argument; empty for functions that report nothing.
struct ReportName {
  char text[8] = {};
  constexpr ReportName() = default;
  template <size_t length>
  constexpr ReportName(const char (&name)[length]) {
    std::copy_n(name, length, text);
  }
};

/// Neither 0 nor infinite nor a NaN.
template <class Real>
inline bool plain_number(Real x) {
  const auto b = bits(magnitude(x));
  return b != 0 && b < bits(std::numeric_limits<Real>::infinity());
}

/// Rounds to the precision of the array, in the caller's environment, where a result of the x87
/// unit that comes out subnormal has to raise the underflow flag yet.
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

/// The function's arguments are the elements behind the pointers, and a value that stands for all
/// elements.
template <auto function, ReportName name, class Element, class... Inputs>
inline void walk_complex(int32_t n, const Element* a, const Element* b, Element* r,
                         Inputs... inputs) {
  const EnvironmentGuard<extended_environment> guard;
  const auto widened = [](Element x) { return Complex{x.re, x.im}; };
  for (int32_t i = 0; i < n; ++i) {
    const auto at = [i](auto input) {
      if constexpr (std::is_pointer_v<decltype(input)>)
        return input[i];
      else
        return input;
    };
    const bool all_plain = ((plain_number(at(inputs).re) && plain_number(at(inputs).im)) && ...);
    const Element value = stored_form<Element>(function(widened(at(inputs))...));
    r[i] = value;
    if constexpr (name.text[0] != 0) {
      const auto infinite = [](auto x) { return !is_nan(x) && !plain_number(x) && x != 0; };
      if (all_plain && (infinite(value.re) || infinite(value.im)))
        report_error(EFN_STATUS_OVERFLOW, i, a, b, r, r, name.text);
    }
  }
}

template <auto function, ReportName name = ReportName{}, class Element>
void complex_kernel(int32_t n, const Element* a, Element* r) {
  walk_complex<function, name>(n, a, a, r, a);
}

template <auto function, ReportName name, class Element>
void complex_kernel(int32_t n, const Element* a, const Element* b, Element* r) {
  walk_complex<function, name>(n, a, b, r, a, b);
}

template <auto function, ReportName name, class Element>
void complex_kernel(int32_t n, const Element* a, Element b, Element* r) {
  walk_complex<function, name>(n, a, a, r, a, b);
}

}  // namespace ozr
