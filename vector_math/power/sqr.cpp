// x^2 for doubles and floats: one correctly rounded operation at every level.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dSqr: 0.5 at 0x1.ea6e3b4ff9696p-151
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"

namespace ozr {
namespace {

struct Square {
  template <class V>
  static void ordinary(V x, V& r) {
    r = x * x;
  }
};

}  // namespace

OZR_ONE_KERNEL_FUNCTION(d, Sqr, kernel<Square>, 0.75f)
OZR_ONE_KERNEL_FUNCTION(s, Sqr, kernel<Square>, 0.52f)

}  // namespace ozr
