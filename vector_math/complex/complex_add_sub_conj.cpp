// Sums, differences and conjugates of complex numbers.
//
// Their parts do not mix, so they stay side by side in the packs, as they lie in the arrays.
#include "vector_math/complex/complex_arithmetic.h"
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"

namespace ozr {
namespace {

struct Sum {
  static constexpr const char* names[] = {"vcAdd", "vzAdd"};
  template <class V>
  static V of(V a, V b) {
    return a + b;
  }
};

struct Difference {
  static constexpr const char* names[] = {"vcSub", "vzSub"};
  template <class V>
  static V of(V a, V b) {
    return a - b;
  }
};

/// An infinite part is an overflow unless an argument has one.
template <class Operation, bool reporting, class Element>
void combine_one(int32_t i, const Element* a, const Element* b, Element* r) {
  using Real = typename ElementTraits<Element>::Real;
  Element x, y;
  std::memcpy(&x, a + i, sizeof x);
  std::memcpy(&y, b + i, sizeof y);
  const Element value = {Operation::of(x.re, y.re), Operation::of(x.im, y.im)};
  std::memcpy(r + i, &value, sizeof value);
  if (reporting && any_infinite(value.re, value.im) && !any_infinite(x.re, x.im) &&
      !any_infinite(y.re, y.im))
    report_error(EFN_STATUS_OVERFLOW, i, a, b, r, r,
                 Operation::names[std::is_same_v<Real, double>]);
}

/// Not inlined itself: the compiler moves arithmetic across the writes of the control registers.
template <class Operation, bool reporting, class Element>
[[gnu::noipa]] void combine_all(int32_t n, const Element* a, const Element* b, Element* r) {
  using Real = typename ElementTraits<Element>::Real;
  using V = PackOf<Real>;
  constexpr int packs = 4, step = packs * lanes_of<V> / 2;
  int32_t i = 0;
  for (; n - i >= step; i += step) {
    const auto *x = reinterpret_cast<const Real*>(a + i), *y = reinterpret_cast<const Real*>(b + i);
    V value[packs];
    BitsOf<V> suspect{};
#pragma GCC unroll 4
    for (int k = 0; k < packs; ++k) {
      value[k] = Operation::of(load<V>(x + k * lanes_of<V>), load<V>(y + k * lanes_of<V>));
      // Only an exponent whose bits are all set carries into the sign.
      constexpr BitsOf<Real> exponent = bits(infinity<Real>), one = exponent & -exponent;
      if (reporting) suspect |= (bits(value[k]) & exponent) + one;
    }
    if (reporting && any_lane(std::bit_cast<MaskOf<V>>(suspect))) [[unlikely]] {
      for (int32_t j = i; j < i + step; ++j) combine_one<Operation, reporting>(j, a, b, r);
      continue;
    }
#pragma GCC unroll 4
    for (int k = 0; k < packs; ++k)
      store(value[k], reinterpret_cast<Real*>(r + i) + k * lanes_of<V>);
  }
  for (; i < n; ++i) combine_one<Operation, reporting>(i, a, b, r);
}

template <class Operation, bool reporting, class Element>
void combine(int32_t n, const Element* a, const Element* b, Element* r) {
  run_in<Environment{}>(combine_all<Operation, reporting, Element>, n, a, b, r);
}

struct Conjugate {
  static constexpr Environment environment = {.sse = SseRegister::untouched};
  template <class V>
  static void ordinary(V re, V im, V& r_re, V& r_im) {
    r_re = re;
    r_im = flip_sign(im, ~BitsOf<V>{});
  }
};

}  // namespace

#define OZR_COMPLEX_SUM(P, F, OPERATION, REPORTING_COST, SILENT_COST)               \
  OZR_VECTOR_FUNCTION(P, F, (combine<OPERATION, true>), (combine<OPERATION, true>), \
                      (combine<OPERATION, false>), REPORTING_COST, REPORTING_COST, SILENT_COST)

OZR_COMPLEX_SUM(c, Add, Sum, 6.5f, 1.76f)
OZR_COMPLEX_SUM(c, Sub, Difference, 6.5f, 1.76f)
OZR_COMPLEX_SUM(z, Add, Sum, 9.53f, 7.44f)
OZR_COMPLEX_SUM(z, Sub, Difference, 9.53f, 7.44f)
OZR_ONE_KERNEL_FUNCTION(c, Conj, kernel<Conjugate>, 3.11f)
OZR_ONE_KERNEL_FUNCTION(z, Conj, kernel<Conjugate>, 3.63f)

}  // namespace ozr
