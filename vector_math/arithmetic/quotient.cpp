// Quotients of doubles and floats. A divisor that is 0 is reported.
//
// High accuracy divides, and so do the other levels of doubles: a processor that divides two
// doubles at once leaves nothing to gain. The other levels of floats multiply by an estimate e of
// 1/b, refined by one step to e (2 - b e) for low accuracy.
//
// The levels differ in what they report: which dividends count, and whether a subnormal divisor
// that the register takes for 0 does.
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

struct PairedQuotient : Quotient<double> {
  static int32_t special(double a, double b, double& r) {
    return r = a / b, is_zero(b) && is_finite(a) ? EFN_STATUS_SING : EFN_STATUS_OK;
  }
};
/// The last one of an odd number reports flushed divisors too.
struct LastQuotient : Quotient<double> {
  static int32_t special(double a, double b, double& r) {
    return r = a / b, is_finite(a) ? EFN_STATUS_SING : EFN_STATUS_OK;
  }
};

/// Whatever the dividend, the mode and the caller's register.
struct PlainQuotient : Quotient<double> {
  static constexpr Environment environment = {.sse = SseRegister::plain};
  static int32_t special(double a, double b, double& r) { return r = a / b, EFN_STATUS_SING; }
};

// ---- Floats ----

struct FloatQuotient : Quotient<float> {
  static int32_t special(float a, float b, float& r) { return r = a / b, EFN_STATUS_SING; }
};

/// The estimate serves divisors from 2^-126 to below 2^126; the others divide.
template <bool refined>
struct EstimatedQuotient {
  static constexpr const char* name = "vsDiv";
  template <class V>
  static MaskOf<V> ordinary(V a, V b, V& r) {
    const V e = reciprocal_estimate(b);
    r = (refined ? e * (2.0f - b * e) : e) * a;
    return top_outside(magnitude(b), 0x00800000, 0x7E7FFFFF);
  }
  static int32_t special(float a, float b, float& r) {
    return r = a / b, is_zero(b) && !is_nan(a) ? EFN_STATUS_SING : EFN_STATUS_OK;
  }
};

}  // namespace

OZR_VECTOR_FUNCTION(d, Div, kernel<PlainQuotient>, (kernel<PairedQuotient, LastQuotient, 2>),
                    kernel<PlainQuotient>, 9.52f, 17.91f, 9.52f)
OZR_VECTOR_FUNCTION(s, Div, kernel<EstimatedQuotient<true>>, kernel<FloatQuotient>,
                    kernel<EstimatedQuotient<false>>, 2.53f, 4.41f, 2.04f)

}  // namespace ozr
