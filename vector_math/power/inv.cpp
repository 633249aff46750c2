// 1/x for doubles and floats: one correctly rounded operation at every level.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dInv: 0.5 at -0x1.4030daefb16bdp+854
//   sInv: 0.5 at -0x1.a87a86p+18
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"

namespace ozr {
namespace {

template <class Real>
struct Reciprocal {
  static constexpr const char* name = std::is_same_v<Real, double> ? "vdInv" : "vsInv";

  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    r = 1 / x;
    return test_tops([](auto top) { return (top & 0x7FFFFFFF) == 0; }, x);
  }

  /// Zeros by their encoding: a subnormal number that is read as zero is not reported.
  static int32_t special(Real x, Real& r) {
    r = 1 / x;
    return is_zero(x) ? EFN_STATUS_SING : EFN_STATUS_OK;
  }
};

}  // namespace

OZR_VECTOR_FUNCTION(d, Inv, kernel<Reciprocal<double>>, kernel<Reciprocal<double>>,
                    kernel<Reciprocal<double>>, 6.61f, 15.7f, 6.61f)
OZR_VECTOR_FUNCTION(s, Inv, kernel<Reciprocal<float>>, kernel<Reciprocal<float>>,
                    kernel<Reciprocal<float>>, 2.06f, 4.42f, 1.46f)

}  // namespace ozr
