// Sums, differences, products and magnitudes of doubles and floats: one rounded operation for each
// element, and nothing is reported.
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"

namespace ozr {
namespace {

struct Sum {
  template <class V>
  static void ordinary(V a, V b, V& r) {
    r = a + b;
  }
};

struct Difference {
  template <class V>
  static void ordinary(V a, V b, V& r) {
    r = a - b;
  }
};

struct Product {
  template <class V>
  static void ordinary(V a, V b, V& r) {
    r = a * b;
  }
};

/// As a product, so that a NaN keeps its sign and the caller's register decides on subnormals.
struct Magnitude {
  static constexpr Environment environment = {.sse = SseRegister::untouched};
  template <class V>
  static void ordinary(V x, V& r) {
    r = x * with_sign_of(x, all_lanes<V>(1));
  }
};

}  // namespace

OZR_ONE_KERNEL_FUNCTION(d, Add, kernel<Sum>, 1.62f)
OZR_ONE_KERNEL_FUNCTION(d, Sub, kernel<Difference>, 1.62f)
OZR_ONE_KERNEL_FUNCTION(d, Mul, kernel<Product>, 1.62f)
OZR_ONE_KERNEL_FUNCTION(d, Abs, kernel<Magnitude>, 2.26f)
OZR_ONE_KERNEL_FUNCTION(s, Add, kernel<Sum>, 0.92f)
OZR_ONE_KERNEL_FUNCTION(s, Sub, kernel<Difference>, 0.92f)
OZR_ONE_KERNEL_FUNCTION(s, Mul, kernel<Product>, 0.92f)
OZR_ONE_KERNEL_FUNCTION(s, Abs, kernel<Magnitude>, 1.88f)

}  // namespace ozr
