/*
 * Registers double and float rows for the complex kernels beside the std::complex functions. The
 * macros paste the kernel names together, and standard() converts elements to std::complex and
 * back around each call.
 */
#include <complex>

#include "vector_function.h"

/// The standard library's function on the library's elements.
template <class Element, class Function>
auto standard(Function function) {
  using Number = std::complex<decltype(Element::re)>;
  // The decltype checks that the function accepts this many arguments, then takes the type after
  // the comma, Element.
  return [=](auto... x) -> decltype(function(Number(x.re, x.im)...), Element{}) {
    const Number r = function(Number(x.re, x.im)...);
    return Element{r.real(), r.imag()};
  };
}

#define ROWS_OF(F, ...)                                                         \
  bench::add<ozrComplexDouble>("z" #F, ozr_efn_kernel_z##F##_ttab,              \
                               standard<ozrComplexDouble>(__VA_ARGS__), -3, 3); \
  bench::add<ozrComplexFloat>("c" #F, ozr_efn_kernel_c##F##_ttab,               \
                              standard<ozrComplexFloat>(__VA_ARGS__), -3, 3)
// The unqualified call finds std::exp and its kin through the std::complex argument.
#define COMPLEX_ROWS(F, FUNCTION) ROWS_OF(F, []<class T>(std::complex<T> x) { return FUNCTION(x); })

static const bool registered = [] {
  COMPLEX_ROWS(Exp, exp);
  COMPLEX_ROWS(Ln, log);
  COMPLEX_ROWS(Log10, log10);
  COMPLEX_ROWS(Sqrt, sqrt);
  COMPLEX_ROWS(Cosh, cosh);
  COMPLEX_ROWS(Sinh, sinh);
  COMPLEX_ROWS(Tanh, tanh);
  COMPLEX_ROWS(Cos, cos);
  COMPLEX_ROWS(Sin, sin);
  COMPLEX_ROWS(Tan, tan);
  COMPLEX_ROWS(Acosh, acosh);
  COMPLEX_ROWS(Asinh, asinh);
  COMPLEX_ROWS(Atanh, atanh);
  COMPLEX_ROWS(Acos, acos);
  COMPLEX_ROWS(Asin, asin);
  COMPLEX_ROWS(Atan, atan);
  // Pow takes two arguments, so it can't go through COMPLEX_ROWS.
  ROWS_OF(Pow, []<class T>(std::complex<T> a, std::complex<T> b) { return pow(a, b); });
  return true;
}();
