// What the distribution generators share.
//
// A generator draws blocks of uniform numbers from its stream, passes them through vector-math
// kernels and finishes each element with a short formula. Generators that exist in both precisions
// are written once, as templates over Real.
#pragma once

#include <algorithm>
#include <cstdint>
#include <type_traits>
#include <utility>

#include "numeric/loops.h"
#include "ozr_random.h"
#include "random/distributions/functions.h"
#include "random/streams/chunks.h"
#include "random/streams/registry.h"

namespace ozr {

/// Numbers of one block; all scratch memory lies on the stack.
inline constexpr int32_t block_size = 1024;

/// Calls draw_block(first, count) for one block after the other, until one fails.
template <class DrawBlock>
inline int32_t by_blocks(int32_t n, DrawBlock draw_block) {
  int32_t first = 0;
  for (; n - first > block_size; first += block_size) {
    const int32_t status = draw_block(first, block_size);
    if (status < 0) return status;
  }
  return draw_block(first, n - first);
}

// ---- Uniform numbers ----

/// The stream's next n uniform numbers from a on and below b. Rounding can deliver b itself.
inline int32_t draw(rsgStreamState* stream, int32_t n, double* r, double a = 0, double b = 1) {
  if (stream == nullptr) [[unlikely]]
    return RSG_NULL_POINTER;
  return generator_of(stream).dEntry(stream, n, r, a, b);
}
inline int32_t draw(rsgStreamState* stream, int32_t n, float* r, float a = 0, float b = 1) {
  if (stream == nullptr) [[unlikely]]
    return RSG_NULL_POINTER;
  return generator_of(stream).sEntry(stream, n, r, a, b);
}

/// Makes n numbers of as many uniform ones between a and b: make(count, u, r) makes those of a
/// block.
template <class Uniform, class Make>
inline int32_t make_from_uniform(rsgStreamState* stream, int32_t n, int32_t* r, const Make& make,
                                 Uniform a = 0, Uniform b = 1) {
  Uniform u[block_size];
  int32_t status = 0;
  for (int32_t count; n > 0; n -= count, r += count) {
    count = std::min(n, block_size);
    status = draw(stream, count, u, a, b);
    if (status < 0) return status;
    make(count, u, r);
  }
  return status;
}

/// The logarithm for single tests, which reports nothing.
inline double scalar_ln(double x) { return __rsgdLn(x); }
inline float scalar_ln(float x) { return __rsgsLn(x); }

/// Takes n pairs apart: the first numbers and the second ones.
template <class Real>
inline void split_pairs(int32_t n, const Real* pairs, Real* first, Real* second) {
  for (int32_t i = 0; i < n; ++i) {
    first[i] = pairs[2 * i];
    second[i] = pairs[2 * i + 1];
  }
}

// ---- Element errors ----

/// What takes the place of an infinite result: the function's value next to its singularity.
template <class Real>
inline constexpr Real ln_of_zero = -744.4400719213812;  // ln 2^-1074
template <>
inline constexpr float ln_of_zero<float> = -103.2789306640625f;  // ln 2^-149
template <class Real>
inline constexpr Real erfinv_of_one = 5.8635847487551676;  // at 1 - 2^-53
template <>
inline constexpr float erfinv_of_one<float> = 3.8325068950653076f;  // at 1 - 2^-24

/// Error callbacks. The logarithm's replaces the result whatever the error, or singular results
/// only.
template <class Real>
int32_t replace_logarithm(efnErrorContext* error);
template <class Real>
int32_t replace_singular_logarithm(efnErrorContext* error);
template <class Real>
int32_t replace_inverse_error_function(efnErrorContext* error);

/// While it stands, element errors go to the generator's callback alone, and kernels keep subnormal
/// numbers. The caller hears of no error and finds the thread's mode and callback as they were; a
/// mode that said nothing of subnormal numbers says then that they stay.
class ErrorGuard {
 public:
  enum Start { at_once, by_call };
  explicit ErrorGuard(efnErrorCallBack* callback, Start start = at_once) : callback_(callback) {
    if (start == at_once) go_up();
  }
  ~ErrorGuard() {
    if (state_ == nullptr) return;
    state_->callback = callback_;
    state_->mode = (mode_ & EFN_FLUSH_MASK) != 0 ? mode_ : mode_ | EFN_FLUSH_OFF;
  }
  ErrorGuard(const ErrorGuard&) = delete;
  ErrorGuard& operator=(const ErrorGuard&) = delete;

  void go_up() {
    if (state_ != nullptr) return;
    state_ = &efn_GetThreadState();
    mode_ = state_->mode != 0 ? state_->mode : _efnGetMode();
    std::swap(callback_, state_->callback);
    state_->mode = (mode_ & ~(error_field | EFN_FLUSH_MASK)) | EFN_ERRMODE_CALLBACK | EFN_FLUSH_OFF;
  }

 private:
  efnThreadState* state_ = nullptr;  // while it stands
  uint32_t mode_ = 0;
  efnErrorCallBack* callback_;  // the caller's while it stands, before that the generator's
};

/// Vector math under an ErrorGuard that goes up where a kernel is called: single numbers mostly
/// need none. Take it for a distribution that makes these in place; where kernels run in any case,
/// as for integers by rejection, take the ErrorGuard itself.
class GuardedMath {
 public:
  explicit GuardedMath(efnErrorCallBack* callback) : guard_(callback, ErrorGuard::by_call) {
    // Whether or not the guard goes up, the caller finds the same mode word afterwards.
    if ((efn_GetThreadState().mode & EFN_FLUSH_MASK) == 0) [[unlikely]]
      _efnSetMode(EFN_FLUSH_OFF);
  }

  template <auto& kernels, class InPlace, class X, class... Arguments>
  void block(KernelFunction<kernels, InPlace>, int32_t n, X* x, Arguments... r) {
    const auto kernel = [this](auto... all) {
      guard_.go_up();
      kernels[VectorMath<std::remove_const_t<X>>::fast](all...);
    };
    if (!done_singly<InPlace>(kernel, n, x, r...)) kernel(n, x, r...);
  }
  /// Calls what calls kernels itself.
  template <class Call>
  void run(Call call) {
    guard_.go_up();
    call();
  }
  template <class Function, class Real>
  Real accurate(Function function, Real x) {
    guard_.go_up();
    return ozr::accurate(function, x);
  }

  /// r[i] = x[i]^power, given the logarithms of x. High powers of most numbers vanish. No callback
  /// replaces these, and to tell each would take longer than the power.
  template <class Real>
  void power_from_log(int32_t n, const Real* ln_x, std::type_identity_t<Real> power, Real* r) {
    transform(n, ln_x, r, [=](auto l) { return l * power; });
    const auto exp = [this](int32_t n, const Real* x, Real* r) {
      guard_.go_up();
      uint32_t& mode = efn_GetThreadState().mode;
      const uint32_t telling = std::exchange(mode, (mode & ~error_field) | EFN_ERRMODE_IGNORE);
      VectorMath<Real>::exp[VectorMath<Real>::fast](n, x, r);
      mode = telling;
    };
    if (!done_singly<ExpInPlace>(exp, n, r, r)) exp(n, r, r);
  }

 private:
  ErrorGuard guard_;
};

// ---- Entries ----

template <auto function, class... Arguments>
[[gnu::noinline]] int32_t call_apart(Arguments... arguments) {
  return function(arguments...);
}

// A distribution of both precisions is written once: a template over Real that takes the method,
// the stream, the count, the results and the parameters. For single numbers, and for pairs where
// they are common, it is compiled once more, and all loops and lists go away.

template <auto distribution, int32_t count, class Real, class... Parameters>
[[gnu::noinline, gnu::flatten]] int32_t draw_few(int32_t method, rsgStreamState* stream, Real* r,
                                                 Parameters... parameters) {
  return distribution(method, stream, count, r, parameters...);
}
template <auto distribution, class Real, class... Parameters>
inline int32_t draw_from(int32_t method, rsgStreamState* stream, int32_t n, Real* r,
                         Parameters... parameters) {
  if (n == 1) return draw_few<distribution, 1>(method, stream, r, parameters...);
  return call_apart<distribution>(method, stream, n, r, parameters...);
}

/// Defines both entries of a distribution of so many parameters.
#define OZR_ENTRIES(NAME, FUNCTION, COUNT)                                            \
  OZR_ENTRY(d, double, NAME, FUNCTION, OZR_PARAMETERS_##COUNT, OZR_ARGUMENTS_##COUNT) \
  OZR_ENTRY(s, float, NAME, FUNCTION, OZR_PARAMETERS_##COUNT, OZR_ARGUMENTS_##COUNT)
#define OZR_ENTRY(P, REAL, NAME, FUNCTION, DECLARED, PASSED)                             \
  int32_t _rsg##P##Rng##NAME(int32_t method, rsgStreamState* stream, int32_t n, REAL* r, \
                             DECLARED(REAL)) {                                           \
    return ozr::draw_from<FUNCTION<REAL>>(method, stream, n, r, PASSED);                 \
  }
#define OZR_PARAMETERS_2(REAL) REAL x1, REAL x2
#define OZR_PARAMETERS_3(REAL) REAL x1, REAL x2, REAL x3
#define OZR_PARAMETERS_4(REAL) REAL x1, REAL x2, REAL x3, REAL x4
#define OZR_ARGUMENTS_2 x1, x2
#define OZR_ARGUMENTS_3 x1, x2, x3
#define OZR_ARGUMENTS_4 x1, x2, x3, x4

}  // namespace ozr
