// Quotients of doubles and floats. A divisor that is 0 is reported.
//
// All levels divide, since processors that divide a whole pack leave little to gain; the fastest
// one of floats multiplies by an estimate of 1/b.
//
// The levels differ in what they report: which dividends count, and whether a subnormal divisor
// that the register takes for 0 does.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dDiv: 0.5 at -0x1.57b2fa1395bebp+368, 0x1.a6d33641631fbp-402
//   sDiv: 0.5 at -0x1.1b681p-7, 0x1.56a22cp-13, fastest 2^-11.6 at -0x1.13a252p-38,
//     0x1.31eff2p-1
#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"

namespace ozr {
namespace {

/// IEEE quotients; `special` is left to the levels.
template <class Real>
struct Quotient {
  static constexpr const char* name = std::is_same_v<Real, double> ? "vdDiv" : "vsDiv";
  template <class V>
  static MaskOf<V> ordinary(V a, V b, V& r) {
    return r = a / b, b == V{};
  }
};

// ---- Doubles ----

/// The last one of an odd number reports flushed divisors too.
struct LastHighQuotient : Quotient<double> {
  static int32_t special(double a, double b, double& r) {
    return r = a / b, is_finite(a) ? EFN_STATUS_SING : EFN_STATUS_OK;
  }
};
struct HighQuotient : Quotient<double> {
  using Last = LastHighQuotient;
  static int32_t special(double a, double b, double& r) {
    return r = a / b, is_zero(b) && is_finite(a) ? EFN_STATUS_SING : EFN_STATUS_OK;
  }
};

/// Reports divisors of 0 whatever the dividend; subnormal ones are never read as 0.
struct LowQuotient : Quotient<double> {
  static constexpr Environment environment = {.sse = SseRegister::plain};
  static int32_t special(double a, double b, double& r) { return r = a / b, EFN_STATUS_SING; }
};

// ---- Floats ----

struct HighFloatQuotient : Quotient<float> {
  static int32_t special(float a, float b, float& r) { return r = a / b, EFN_STATUS_SING; }
};

struct LowFloatQuotient : Quotient<float> {
  static int32_t special(float a, float b, float& r) {
    return r = a / b, is_zero(b) && !is_nan(a) ? EFN_STATUS_SING : EFN_STATUS_OK;
  }
};

/// The estimate serves divisors from 2^-126 to below 2^126.
struct FastFloatQuotient : LowFloatQuotient {
  template <class V>
  static MaskOf<V> ordinary(V a, V b, V& r) {
    return r = reciprocal_estimate(b) * a, outside(magnitude(b), 0x1p-126f, 0x1.FFFFFEp125f);
  }
};

}  // namespace

OZR_VECTOR_FUNCTION(d, Div, kernel<LowQuotient>, kernel<HighQuotient>, kernel<LowQuotient>, 9.52f,
                    17.91f, 9.52f)
OZR_VECTOR_FUNCTION(s, Div, kernel<LowFloatQuotient>, kernel<HighFloatQuotient>,
                    kernel<FastFloatQuotient>, 2.53f, 4.41f, 2.04f)

}  // namespace ozr
