// a^b for complex numbers, b an array or one number. Overflow is reported where every part of a and
// b is finite and not 0.
#include "vector_math/control/complex_kernel.h"

namespace ozr {
namespace {

/// exponent_of(i) is the exponent of element i.
template <ReportName name, class Element>
void powers(int32_t n, const Element* a, const Element* b, Element* r, auto exponent_of) {
  const EnvironmentGuard<extended_environment> guard;
  for (int32_t i = 0; i < n; ++i) {
    const Element x = a[i], y = exponent_of(i);
    const Element power = stored_form<Element>(complex_power({x.re, x.im}, {y.re, y.im}));
    r[i] = power;
    const bool all_plain = is_plain(x.re) && is_plain(x.im) && is_plain(y.re) && is_plain(y.im);
    if (all_plain && (is_infinite(power.re) || is_infinite(power.im)))
      report_error(EFN_STATUS_OVERFLOW, i, a, b, r, r, name.text);
  }
}

template <ReportName name, class Element>
void power(int32_t n, const Element* a, const Element* b, Element* r) {
  powers<name>(n, a, b, r, [=](int32_t i) { return b[i]; });
}

template <ReportName name, class Element>
void power_with_one(int32_t n, const Element* a, Element b, Element* r) {
  powers<name>(n, a, a, r, [=](int32_t) { return b; });
}

}  // namespace

OZR_ONE_KERNEL_FUNCTION(c, Pow, power<"vcPow">, 1077.27f)
OZR_ONE_KERNEL_FUNCTION(z, Pow, power<"vzPow">, 1049.38f)
OZR_ONE_KERNEL_FUNCTION(c, Powx, power_with_one<"vcPowx">, 1071.19f)
OZR_ONE_KERNEL_FUNCTION(z, Powx, power_with_one<"vzPowx">, 1044.89f)

}  // namespace ozr
