// Functions of vector math for random numbers: blocks of numbers go through the fast kernels,
// values that are computed once through the accurate ones.
//
//   using Math = VectorMath<Real>;
//   Math::block(Math::ln, n, u, y);          under an ErrorGuard, or a SubnormalGuard
//   const Real y = accurate(Math::ln, u);
//
// The first guard is for functions that may report something, which the distribution replaces. The
// second is for the others, and where the caller should hear of the error.
//
// Many programs draw one number at a time. Then the way through a kernel takes longer than its
// formula: where a distribution is compiled for single numbers, they take that in place, and leave
// the kernel what the formula leaves over.
#pragma once

#include <limits>

#include "vector_math/control/environment.h"
#include "vector_math/control/kernel_calls.h"
#include "vector_math/exp_log/exp_levels.h"
#include "vector_math/exp_log/natural_log.h"
#include "vector_math/power/short_power.h"
#include "vector_math/special/inverse_erf.h"
#include "vector_math/trig/half_turns.h"
#include "vector_math/trig/sine_cosine.h"

namespace ozr {

/// The formulas of the fast kernels for single numbers. Each answers whether x is in its range:
/// only there it raises no exceptions, which the caller may trap.
struct LnInPlace {
  static bool compute(double x, double& r) {
    if (outside(x, std::numeric_limits<double>::min(), std::numeric_limits<double>::max()))
      return false;
    return r = short_log<ShortLn>(x), true;
  }
  static bool compute(float x, float& r) {
    if (outside(x, std::numeric_limits<float>::min(), std::numeric_limits<float>::max()))
      return false;
    return r = low_log(x), true;
  }
};
struct ExpInPlace {
  static bool compute(double x, double& r) {
    if (magnitude_from(x, 708.3964185322642)) return false;
    return r = shifted_exp<ExpFast>(x), true;
  }
  static bool compute(float x, float& r) {
    if (magnitude_from(x, 87.3365478515625f)) return false;
    return r = shifted_exp<FloatExpLow>(x), true;
  }
};
struct SqrtInPlace {
  template <class Real>
  static bool compute(Real x, Real& r) {
    if (top_of(x) < 0) return false;
    return r = square_root(x), true;
  }
};
struct ErfInvInPlace {
  template <class V>
  static bool compute(V x, V& r) {
    if (any_lane(magnitude_from(x, 1.0))) return false;
    return r = short_inverse<ErfInv, 7>(x), true;
  }
  static bool compute(float x, float& r) {
    if (magnitude_from(x, 1.0f)) return false;
    return r = in_double([](double wide) { return short_inverse<ErfInv, 6>(wide); }, x), true;
  }
};
template <Wave wave>
struct WaveInPlace {
  static bool compute(double x, double& r) {
    if (magnitude_from(x, 0x1p23)) return false;
    return r = fast_wave<wave>(x), true;
  }
  static bool compute(float x, float& r) {
    if (magnitude_from(x, 10000.0f)) return false;
    return r = low_wave<wave>(x), true;
  }
};
struct SinCosInPlace {
  static bool compute(double x, double& sine, double& cosine) {
    if (SineCosineFast::left_over(x)) return false;
    return SineCosineFast::ordinary(x, sine, cosine), true;
  }
  static bool compute(float x, float& sine, float& cosine) {
    if (FloatSineCosineLow::left_over(x)) return false;
    return FloatSineCosineLow::ordinary(x, sine, cosine), true;
  }
};

struct PowxInPlace {
  template <class Real>
  static bool compute(Real x, Real exponent, Real& r) {
    // No power of these leaves the range of floats. Some exponents have functions of their own, all
    // of them sixths.
    if (outside(x, Real(0x1p-30), Real(0x1p30)) || outside(exponent, Real(0x1p-10), Real(4)))
      return false;
    const Real sixths = 6 * exponent;
    if (nearest_integer(sixths).value == sixths) return false;
    std::conditional_t<sizeof(Real) == sizeof(double), FastPower, FloatPower>::power(x, exponent,
                                                                                     r);
    return true;
  }
};

/// Computes a pair in place, or by the kernel where that is needed. Only for the inverse error
/// function: Gaussian vectors of two are made by it.
template <class InPlace, class Kernel, class Real>
inline bool done_as_pair(Kernel kernel, int32_t n, const Real* x, Real* r) {
  if constexpr (std::is_same_v<InPlace, ErfInvInPlace>) {
    if (!__builtin_constant_p(n) || n != 2) return false;
    using V = std::conditional_t<sizeof(Real) == sizeof(double), Double2, Real>;
    V first, last;  // one and the same for doubles, whose pack holds both
    constexpr int second = 2 - lanes_of<V>;
    if (!InPlace::compute(load<V>(x), first) || !InPlace::compute(load<V>(x + second), last) ||
        !rounds_to_nearest()) [[unlikely]]
      return kernel(2, x, r), true;
    return store(first, r), store(last, r + second), true;
  }
  return false;
}

/// Computes a single number in place, or by the kernel where that is needed. Only where the
/// compiler knows the count: else the formulas would stand behind every call. The result passes on
/// in a register; a number that went through memory would come some cycles later.
template <class InPlace, class Kernel, class Real>
inline bool done_singly(Kernel kernel, int32_t n, const Real* x, Real* r) {
  if (!__builtin_constant_p(n) || n != 1) return done_as_pair<InPlace>(kernel, n, x, r);
  Real value;
  if (!InPlace::compute(*x, value) || !rounds_to_nearest()) [[unlikely]] {
    Real exact;
    kernel(1, x, &exact);
    value = exact;
  }
  return *r = value, true;
}
template <class InPlace, class Kernel, class Real>
inline bool done_singly(Kernel kernel, int32_t n, const Real* x, Real* r1, Real* r2) {
  if (!__builtin_constant_p(n) || n != 1) return false;
  Real values[2];
  if (!InPlace::compute(*x, values[0], values[1]) || !rounds_to_nearest()) [[unlikely]] {
    Real exact[2];
    kernel(1, x, exact, exact + 1);
    values[0] = exact[0], values[1] = exact[1];
  }
  return *r1 = values[0], *r2 = values[1], true;
}
/// The same for powers, whose exponent stands before the results.
template <class InPlace, class Kernel, class Real>
inline bool done_singly(Kernel kernel, int32_t n, const Real* x, Real exponent, Real* r) {
  if (!__builtin_constant_p(n) || n != 1) return false;
  Real value;
  if (!InPlace::compute(*x, exponent, value) || !rounds_to_nearest()) [[unlikely]] {
    Real exact;
    kernel(1, x, exponent, &exact);
    value = exact;
  }
  return *r = value, true;
}

/// Functions that have no such formula here.
struct NeverInPlace {
  static bool compute(auto&&...) { return false; }
};

/// A function by its table of kernels.
template <auto& kernels, class InPlace = NeverInPlace>
struct KernelFunction {
  constexpr auto operator[](int slot) const { return kernels[slot]; }
};

/// What both precisions share: blocks of numbers go through the fast kernels.
template <KernelSlot slot>
struct FastMath {
  static constexpr KernelSlot fast = slot;

  template <auto& kernels, class InPlace, class Real, class... Arguments>
  static void block(KernelFunction<kernels, InPlace>, int32_t n, const Real* x, Arguments... r) {
    const auto kernel = [](auto... all) { kernels[fast](all...); };
    if (!done_singly<InPlace>(kernel, n, x, r...)) kernel(n, x, r...);
  }
};

template <class Real>
struct VectorMath;

#define OZR_DISTRIBUTION_MATH(P, REAL, FAST)                                                       \
  template <>                                                                                      \
  struct VectorMath<REAL> : FastMath<FAST> {                                                       \
    static constexpr KernelFunction<ozr_efn_kernel_##P##Exp_ttab, ExpInPlace> exp = {};            \
    static constexpr KernelFunction<ozr_efn_kernel_##P##Ln_ttab, LnInPlace> ln = {};               \
    static constexpr KernelFunction<ozr_efn_kernel_##P##Inv_ttab> inv = {};                        \
    static constexpr KernelFunction<ozr_efn_kernel_##P##Sqrt_ttab, SqrtInPlace> sqrt = {};         \
    static constexpr KernelFunction<ozr_efn_kernel_##P##Powx_ttab, PowxInPlace> powx = {};         \
    static constexpr KernelFunction<ozr_efn_kernel_##P##Sin_ttab, WaveInPlace<Wave::sine>> sin =   \
        {};                                                                                        \
    static constexpr KernelFunction<ozr_efn_kernel_##P##Cos_ttab, WaveInPlace<Wave::cosine>> cos = \
        {};                                                                                        \
    static constexpr KernelFunction<ozr_efn_kernel_##P##SinCos_ttab, SinCosInPlace> sin_cos = {};  \
    static constexpr KernelFunction<ozr_efn_kernel_##P##Tan_ttab> tan = {};                        \
    static constexpr KernelFunction<ozr_efn_kernel_##P##Erf_ttab> erf = {};                        \
    static constexpr KernelFunction<ozr_efn_kernel_##P##ErfInv_ttab, ErfInvInPlace> erfinv = {};   \
  };
OZR_DISTRIBUTION_MATH(d, double, ep_slot)
OZR_DISTRIBUTION_MATH(s, float, la_slot)
#undef OZR_DISTRIBUTION_MATH

template <auto& kernels, class InPlace, class Real, class... More>
inline Real accurate(KernelFunction<kernels, InPlace>, Real x, More... more) {
  return accurate(kernels, x, more...);
}

}  // namespace ozr
