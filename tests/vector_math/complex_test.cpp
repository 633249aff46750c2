/*
 * Checks complex elementary functions, both the array kernels and the functions of one number they
 * must agree with. Constructing a Tested object runs the checks for one function: samples from
 * several regions against quadruple precision, then a grid of special operands on which a kernel
 * is compared with the function of one number. Separate tests cover powers, sines with cosines,
 * tables of special values, the caller's rounding and flush modes, and error callbacks. Those that
 * change the SSE register or install a callback must undo it before checking, since this state
 * outlives the call.
 */
#include <gtest/gtest.h>
#include <quadmath.h>

#include <complex>
#include <set>
#include <string_view>

#include "support/vector_function.h"
#include "vector_math/complex/one_number.h"

using namespace test;

namespace {

constexpr double infinity = std::numeric_limits<double>::infinity();
constexpr double pi = 3.141592653589793;

/// A function of quadruple precision as a reference: long doubles hold its results well enough.
auto quad(__complex128 (*f)(__complex128)) {
  // The parts are assigned one by one because building the number by arithmetic could lose the
  // sign of a zero. The second operand is ignored and exists only to match the signature of
  // references with two operands.
  return [=](std::array<long double, 2> z, std::array<long double, 2>) {
    __complex128 w;
    __real__ w = z[0];
    __imag__ w = z[1];
    w = f(w);
    return std::array{static_cast<long double>(__real__ w), static_cast<long double>(__imag__ w)};
  };
}

// The divisor is real, so both parts are just scaled by 1 / ln 10.
__complex128 log10_of(__complex128 z) { return clogq(z) / M_LN10q; }

/// NaNs agree whatever their payload; zeros must have the expected sign.
bool agree(double got, double expected) {
  // Equality comes first because infinity / infinity and 0 / 0 are NaNs and would fail the ratio.
  // An expected zero therefore needs an exact zero. The tolerance is about 4.5 units of 2^-52, but
  // for a subnormal such as 5.77e-311 a single step is already 8.6e-14 of the value, so there only
  // equality passes.
  if (std::isnan(expected)) return std::isnan(got);
  return (got == expected || std::fabs(got / expected - 1) < 1e-15) &&
         std::signbit(got) == std::signbit(expected);
}

/// The function of one number as a kernel.
template <ozr::Complex (*function)(ozr::Complex)>
void one_by_one(int32_t n, const ozrComplexDouble* a, ozrComplexDouble* r) {
  // Each operand is passed by itself, so no result depends on its neighbours. The function is a
  // template argument, which makes every instance a plain function that fits an array of kernels.
  for (int32_t i = 0; i < n; ++i) r[i] = function(a[i]);
}

// The type serves only for its constructor; it keeps no fields, and the object can be discarded at
// once.
template <ozr::Complex (*function)(ozr::Complex)>
struct Tested {
  using DoubleKernel = void (*)(int32_t, const ozrComplexDouble*, ozrComplexDouble*);
  using FloatKernel = void (*)(int32_t, const ozrComplexFloat*, ozrComplexFloat*);

  // The tables are taken by reference to arrays of three, so one of another length does not
  // compile. The default float bounds of 0.51 and 0x1.02p-24 are barely above half a unit, which
  // is close to correct rounding.
  Tested(const char* name, DoubleKernel (&doubles)[3], FloatKernel (&floats)[3],
         __complex128 (*exact)(__complex128), Bounds for_doubles = {1, 1, 0x1p-52},
         Bounds for_floats = {0.51, 0.51, 0x1.02p-24}) {
    // The plane, large angles, next to 1 and i, far out with tiny parts, and next to the axes.
    const std::set<std::string_view> of_angles = {"Sin", "Cos", "Tan"};
    // For exponential and hyperbolic functions the imaginary part is the angle, so it gets the
    // range up to 1e12 while the real part stays small enough not to overflow. Sine, cosine and
    // tangent take their angle from the real part, hence the swap.
    std::vector<Range> large_angles = {{0.1, 4}, {1e4, 1e12}};
    if (of_angles.contains(name)) std::swap(large_angles[0], large_angles[1]);
    const std::vector<Range> places[] = {{{-4, 4}, {-4, 4}},
                                         large_angles,
                                         {{0.99999, 1.00001}, {1e-20, 1e-3}},
                                         {{1e-20, 1e-3}, {-1.00001, -0.99999}},
                                         {{1e-30, 20}, {1e-30, 20}},
                                         {{1e100, 1e160}, {1e-150, 1e-145}},
                                         {{1e-320, 1e-300}, {0.5, 1.5}},
                                         {{0.5, 1.5}, {1e-320, 1e-300}}};
    // The function of one number has no levels, so it fills all three slots. It is held to 0.51
    // and 0x1.02p-53 whatever looser bounds the kernels are given.
    DoubleKernel scalar[] = {one_by_one<function>, one_by_one<function>, one_by_one<function>};
    for (const auto& place : places) {
      check_accuracy(AccuracyRow<ozrComplexDouble>{std::string("z") + name, levels(doubles),
                                                   quad(exact), place, for_doubles, 4000});
      check_accuracy(AccuracyRow<ozrComplexDouble>{std::string("one ") + name,
                                                   levels(scalar),
                                                   quad(exact),
                                                   place,
                                                   {0.51, 0.51, 0x1.02p-53},
                                                   4000});
    }
    // Floats are sampled in two places only; some of the others, with parts of 1e160 or 1e-320,
    // lie outside their range.
    for (const auto& place : {places[0], large_angles}) {
      check_accuracy(AccuracyRow<ozrComplexFloat>{std::string("c") + name, levels(floats),
                                                  quad(exact), place, for_floats, 4000});
    }
    // What the packs cannot compute must not stay with them.
    const double parts[] = {0, -0.0, 1, -1, 1e300, infinity, -infinity, std::nan("")};
    // The 8 values in both parts make 64 operands. Each is given alone to the kernel at index 1
    // and must match the function of one number, including the signs of zeros.
    for (const double x : parts) {
      for (const double y : parts) {
        const ozr::Complex z = {x, y}, expected = function(z);
        ozrComplexDouble r;
        doubles[1](1, &z, &r);
        EXPECT_TRUE(agree(r.re, expected.re) && agree(r.im, expected.im))
            << "z" << name << " of " << describe(z) << " is " << describe(r);
      }
    }
  }
};

// F is pasted into the names of both tables, so Exp selects the zExp and cExp kernels. It also
// becomes the name string, which the constructor compares with Sin, Cos and Tan, so the spelling
// matters. The remaining arguments are the reference and, if given, the two sets of bounds.
#define TESTED(F, FUNCTION, ...) \
  Tested<ozr::FUNCTION>(#F, ozr_efn_kernel_z##F##_ttab, ozr_efn_kernel_c##F##_ttab, __VA_ARGS__)

// Exp, Ln and Sqrt bring their own, partly looser bounds; the other rows must meet the defaults of
// the constructor.
TEST(Complex, Accuracy) {
  TESTED(Exp, complex_exp, cexpq, {4, 1, 0x1p-50}, {4, 0.51, 0x1p-21});
  TESTED(Ln, complex_ln, clogq, {4, 1, 0x1p-34}, {4, 0.51, 0x1p-12});
  TESTED(Log10, complex_log10, log10_of);
  TESTED(Sqrt, complex_root, csqrtq, {1, 1, 0x1p-52}, {3, 0.51, 0x1p-22});
  TESTED(Cosh, complex_cosh, ccoshq);
  TESTED(Sinh, complex_sinh, csinhq);
  TESTED(Tanh, complex_tanh, ctanhq);
  TESTED(Cos, complex_cos, ccosq);
  TESTED(Sin, complex_sin, csinq);
  TESTED(Tan, complex_tan, ctanq);
  TESTED(Acosh, complex_acosh, cacoshq);
  TESTED(Asinh, complex_asinh, casinhq);
  TESTED(Atanh, complex_atanh, catanhq);
  TESTED(Acos, complex_acos, cacosq);
  TESTED(Asin, complex_asin, casinq);
  TESTED(Atan, complex_atan, catanq);
}

// The reference is only a long double, so the double test stays where it is reliable. There the
// angle of the result, the imaginary exponent times ln |a| plus the real exponent times the angle
// of a, runs from about 0.03 to 0.48, which keeps sine and cosine away from zero.
TEST(Complex, AccuracyOfPowers) {
  const auto power = [](std::array<long double, 2> a, std::array<long double, 2> b) {
    const std::complex<long double> r =
        std::pow(std::complex(a[0], a[1]), std::complex(b[0], b[1]));
    return std::array{r.real(), r.imag()};
  };
  // Where no part comes near 0.
  const std::vector<Range> place = {{1, 1.5}, {0.1, 0.2}, {0.5, 2}, {0.1, 0.2}};
  check_accuracy(AccuracyRow<ozrComplexDouble>{
      "zPow", levels(ozr_efn_kernel_zPow_ttab), power, place, {8, 8, 1e-15}});
  // A float needs 24 of the 64 bits in the reference, which leaves enough to spare for samples
  // from the whole plane.
  const std::vector<Range> plane = {{-4, 4}, {-4, 4}, {-4, 4}, {-4, 4}};
  check_accuracy(AccuracyRow<ozrComplexFloat>{
      "cPow", levels(ozr_efn_kernel_cPow_ttab), power, plane, {0.51, 0.51, 1e-7}});
}

// The power of 1000 + i is of the order of 1e60 and overflows with either exponent. It is reported
// for the exponent 20 + i but not for 20, whose imaginary part is zero.
TEST(Complex, SpecialPowers) {
  constexpr float inf = std::numeric_limits<float>::infinity();
  const std::vector<SpecialCase<ozrComplexFloat>> cases = {
      {{1, 2}, {3, -1}, {-27.436382f, 19.789310f}, 0},
      {{1000, 1}, {20, 1}, {inf, inf}, EFN_STATUS_OVERFLOW},
      {{1000, 1}, {20, 0}, {inf, inf}, 0},
      {{1e-30f, 0}, {1, 0}, {1e-30f, 0}, 0},
      {{0, 0}, {2, 1}, {0, -0.0f}, 0},
  };
  check_special_values("cPow", common_form(_efncPow), {1, 2}, {0.5, 1}, cases);
  // This function takes one exponent for all elements, so the row reused here must have the same
  // 20 + i that is passed as the ordinary exponent.
  check_special_values("cPowx", common_form(_efncPowx), {1, 2}, {20, 1}, {cases[1]});
}

// e^89 = 4.49e38 exceeds the largest float, but times cos 1 = 0.54 it is 2.43e38 and fits, while
// times sin 1 = 0.84 it does not. The parts must therefore be multiplied before they are narrowed.
// The level at index 1 does not report this half overflow. At -104 both parts round to zero and
// keep their signs.
TEST(Complex, SpecialExponentials) {
  constexpr float inf = std::numeric_limits<float>::infinity();
  for (int level = 0; level < 3; ++level) {
    const std::vector<UnaryCase<ozrComplexFloat>> cases = {
        {{89, 1}, {2.4257482e38f, inf}, level == 1 ? 0 : EFN_STATUS_OVERFLOW},
        {{512, 1}, {inf, inf}, EFN_STATUS_OVERFLOW},
        {{512, 0}, {inf, 0}, 0},
        {{-104, -0.5f}, {0, -0.0f}, 0},
    };
    check_special_values("cExp", ozr_efn_kernel_cExp_ttab[level], {1, 2}, cases);
  }
}

// ln |z| for 1e-20 + i is about 5e-41, subnormal as a float, so only the angle pi / 2 survives. In
// the exponential e^-708.3959960937 is just above the smallest normal double, but the factors cos
// 0.5 and sin 0.5 take both parts below it.
TEST(Complex, SmallResultsInFlushMode) {
  const FlushMode flushing;
  for (const auto& level : ozr_efn_kernel_cLn_ttab)
    check_special_values<ozrComplexFloat>("cLn", level, {1, 2},
                                          {{{1e-20f, 1}, {0, 1.57079637f}, 0}});
  check_special_values<ozrComplexDouble>("zExp", _efnzExp_50, {1, 2},
                                         {{{-708.3959960937, 0.5}, {0, 0}, 0}});
}

// The cosine of 2^-70 is 1 - 2^-141 and the sine is smaller than its argument by a similarly tiny
// share. Directed rounding could turn either correction into a whole last digit, so the results
// must be exactly 1 and the angle itself.
TEST(Complex, TinyAnglesWhateverTheCallersRounding) {
  const ozrComplexDouble a = {1, -0x1p-70}, one = {1, 0};
  const ozrComplexFloat angle = {0, -0x1p-70f};
  for (const uint32_t rounding : {_MM_ROUND_DOWN, _MM_ROUND_UP, _MM_ROUND_TOWARD_ZERO}) {
    ozrComplexDouble r, cis;
    ozrComplexFloat e;
    _mm_setcsr(0x1F80 | rounding);
    _efnzPow(1, &a, &one, &r);
    _efndSinCos_26(1, &a.im, &cis.im, &cis.re);
    _efncExp_21(1, &angle, &e);
    // Nearest rounding returns before the comparisons, and the loop sets the next mode afresh.
    _mm_setcsr(0x1F80);
    EXPECT_EQ(r.re, 1);
    EXPECT_EQ(r.im, a.im);
    EXPECT_EQ(cis.im, a.im);
    EXPECT_EQ(e.im, angle.im);
  }
}

// The cosine is the real part, so it comes first in the reference. The ranges reach 1e30, where
// nearly everything in the result depends on how the angle is reduced.
TEST(Complex, AccuracyOfCis) {
  const auto cis = [](std::array<long double, 1> x, std::array<long double, 1>) {
    return std::array{cosl(x[0]), sinl(x[0])};
  };
  // With the worst arguments that long searches found.
  constexpr double worst = -0x1.d5502d8ac4605p+15, worst_float = 0x1.146b4p+13;
  // The last two ranges start and end at the same number, so they test that one argument. Both
  // precisions run all four ranges.
  for (const Range range :
       {Range{-1e4, 1e4}, {1e-30, 1e30}, {worst, worst}, {worst_float, worst_float}}) {
    check_accuracy(AccuracyRow<double, ozrComplexDouble>{
        "zCIS", levels(ozr_efn_kernel_zCIS_ttab), cis, {range}, {4, 0.6, 1e-7}});
    check_accuracy(AccuracyRow<float, ozrComplexFloat>{
        "cCIS", levels(ozr_efn_kernel_cCIS_ttab), cis, {range}, {3, 0.8, 1e-3}});
  }
}

TEST(Complex, SpecialValues) {
  using namespace ozr;
  constexpr double nan = std::numeric_limits<double>::quiet_NaN(), inf = infinity;
  // The rows call the functions of one number directly. The sign of a zero selects the side of a
  // branch cut: the root of {-4, 0} is 2i and that of {-4, -0.0} is -2i. Others need scaling
  // inside: e^1450 overflows by itself, yet times the smallest subnormal it is 2.6e306.
  const struct {
    const char* name;
    Complex (*function)(Complex);
    Complex z, expected;
  } cases[] = {
      {"exp", complex_exp, {2048, 1}, {inf, inf}},
      {"exp", complex_exp, {-2048, -1}, {0, -0.0}},
      {"exp", complex_exp, {5, -0.0}, {148.4131591025766, -0.0}},
      {"exp", complex_exp, {-inf, -inf}, {0, -0.0}},
      {"exp", complex_exp, {-inf, nan}, {0, 0}},
      {"exp", complex_exp, {inf, nan}, {inf, nan}},
      {"exp", complex_exp, {1, inf}, {nan, nan}},
      {"exp", complex_exp, {nan, -0.0}, {nan, -0.0}},
      {"exp", complex_exp, {1450, 5e-324}, {inf, 2.6350169706336343e+306}},
      {"ln", complex_ln, {1, 1e-10}, {5.0000000000000005e-21, 1e-10}},
      {"ln", complex_ln, {0, 0}, {-inf, 0}},
      {"ln", complex_ln, {-0.0, -0.0}, {-inf, -pi}},
      {"ln", complex_ln, {-inf, 3}, {inf, pi}},
      {"ln", complex_ln, {inf, -inf}, {inf, -pi / 4}},
      {"ln", complex_ln, {nan, inf}, {inf, nan}},
      {"ln", complex_ln, {5e-324, 0}, {-744.4400719213812, 0}},
      {"log10", complex_log10, {-0.0, -0.0}, {-inf, -1.3643763538418414}},
      {"log10", complex_log10, {-inf, inf}, {inf, 1.0232822653813811}},
      {"root", complex_root, {-4, 0}, {0, 2}},
      {"root", complex_root, {-4, -0.0}, {0, -2}},
      {"root", complex_root, {0, -0.0}, {0, -0.0}},
      {"root", complex_root, {nan, inf}, {inf, inf}},
      {"root", complex_root, {-inf, -1}, {0, -inf}},
      {"root", complex_root, {-1e300, 1e300}, {4.550898605622274e+149, 1.09868411346781e+150}},
      {"cosh", complex_cosh, {3000, 1}, {inf, inf}},
      {"cosh", complex_cosh, {-3000, 1}, {inf, -inf}},
      {"cosh", complex_cosh, {720, 1.5707963267948966}, {1.5065301609522462e+296, inf}},
      {"cosh", complex_cosh, {-0.0, inf}, {nan, -0.0}},
      {"cosh", complex_cosh, {0, nan}, {nan, -0.0}},
      {"cosh", complex_cosh, {inf, nan}, {inf, nan}},
      {"cosh", complex_cosh, {-inf, 0}, {inf, -0.0}},
      {"sinh", complex_sinh, {0, inf}, {0, nan}},
      {"sinh", complex_sinh, {-inf, -0.0}, {-inf, -0.0}},
      {"tanh", complex_tanh, {600, 2}, {1, -0.0}},
      {"tanh", complex_tanh, {inf, nan}, {1, 0}},
      {"tanh", complex_tanh, {-inf, 3}, {-1, -0.0}},
      {"tanh", complex_tanh, {0, inf}, {nan, nan}},
      {"sin", complex_sin, {-0.0, 0}, {-0.0, 0}},
      {"acos", complex_acos, {2, 0}, {0, -1.3169578969248168}},
      {"acos", complex_acos, {2, -0.0}, {0, 1.3169578969248168}},
      {"acos", complex_acos, {-2, 0}, {pi, -1.3169578969248168}},
      {"acos", complex_acos, {0.5, 0}, {1.0471975511965979, -0.0}},
      {"acos", complex_acos, {0, nan}, {pi / 2, nan}},
      {"acos", complex_acos, {nan, inf}, {nan, -inf}},
      {"acos", complex_acos, {-inf, inf}, {3 * pi / 4, -inf}},
      {"acos", complex_acos, {2, 1e-310}, {5.773502691896e-311, -1.3169578969248168}},
      {"acosh", complex_acosh, {-0.0, -0.0}, {0, -pi / 2}},
      {"acosh", complex_acosh, {0, 2}, {1.4436354751788103, pi / 2}},
      {"acosh", complex_acosh, {-inf, -1}, {inf, -pi}},
      {"asinh", complex_asinh, {-0.0, 0.5}, {-0.0, 0.5235987755982989}},
      {"asinh", complex_asinh, {0, 2}, {1.3169578969248168, pi / 2}},
      {"asinh", complex_asinh, {-1e-310, 2}, {-1.3169578969248168, pi / 2}},
      {"asinh", complex_asinh, {inf, -inf}, {inf, -pi / 4}},
      {"atanh", complex_atanh, {1, 0}, {inf, 0}},
      {"atanh", complex_atanh, {2, -0.0}, {0.5493061443340549, -pi / 2}},
      {"atanh", complex_atanh, {-0.0, nan}, {-0.0, nan}},
      {"atanh", complex_atanh, {nan, inf}, {0, pi / 2}},
      {"atanh", complex_atanh, {0.6, 0.8}, {0.34657359027997264, pi / 4}},
      {"atanh", complex_atanh, {1e308, -1e308}, {5e-309, -pi / 2}},
      {"asin", complex_asin, {2, -0.0}, {pi / 2, -1.3169578969248168}},
      {"atan", complex_atan, {0, 2}, {pi / 2, 0.5493061443340549}},
  };
  // All rows share this one assertion, so the message has to name the function and its operand.
  for (const auto& test : cases) {
    const Complex r = test.function(test.z);
    EXPECT_TRUE(agree(r.re, test.expected.re) && agree(r.im, test.expected.im))
        << test.name << " of " << describe(test.z) << " is " << describe(r);
  }
}

/// The register of the caller decides how floats are stored, but not how they are computed.
TEST(Complex, FloatsAreStoredAsTheCallersRegisterSays) {
  // The first operand gives parts that are inexact as floats, so the rounding mode shows in them;
  // the second gives a subnormal float. The double results are computed before the register is
  // changed and serve as the reference in each mode.
  const ozrComplexFloat a[] = {{1, 0x1p-37f}, {0x1p-140f, 0}};
  const ozrComplexDouble wide[] = {{1, 0x1p-37}, {0x1p-140, 0}};
  ozrComplexDouble exact[2];
  _efnzSinh(2, wide, exact);
  // The values are rounding to nearest, down, up and toward zero, and last nearest with subnormal
  // operands and results flushed.
  for (const uint32_t sse : {0x1F80u, 0x3F80u, 0x5F80u, 0x7F80u, 0x9FC0u}) {
    SCOPED_TRACE(sse);
    ozrComplexFloat r[2], rounded[2];
    _mm_setcsr(sse);
    _efncSinh(2, a, r);
    // Loading the register above cleared the flags, so this one belongs to the call. It must be
    // read before the conversions below, which may raise flags themselves.
    const bool underflow = (_mm_getcsr() & _MM_EXCEPT_UNDERFLOW) != 0;
    // The reference is narrowed under the same register as the call, so both round or flush alike.
    for (int i = 0; i < 2; ++i)
      rounded[i] = {static_cast<float>(exact[i].re), static_cast<float>(exact[i].im)};
    // The empty statement claims to read the array, which forces the compiler to finish the
    // conversions before the register is reset. Otherwise they could move past it and round to
    // nearest.
    asm volatile("" : : "m"(rounded));
    _mm_setcsr(0x1F80);
    // Comparing bytes also catches a zero of the wrong sign, which == would accept.
    EXPECT_EQ(std::memcmp(r, rounded, sizeof r), 0);
    EXPECT_EQ(underflow, sse != 0x9FC0);  // the subnormal result, unless it is flushed
  }
}

// The callback captures nothing and stores a copy of each context here for inspection after the
// calls.
std::vector<efnErrorContext> reports;

// Two operands in each call give infinite results, but only one is reported. cosh 100 is about
// 1.3e43, too large for a float, and is reported for {100, 1} but not for {100, 0}, which has a
// zero part. Likewise |10 + i|^400 is about 1e401 and is reported, while 1e200 on the real axis is
// not.
TEST(Complex, OverflowIsReportedWhereEveryPartIsPlain) {
  reports.clear();
  _efnSetErrorCallBack([](efnErrorContext* context) {
    reports.push_back(*context);
    return 0;
  });
  const ozrComplexFloat a[] = {{100, 1}, {100, 0}, {1, 1}};
  ozrComplexFloat r[3];
  _efncCosh(3, a, r);
  const ozrComplexDouble b[] = {{10, 1}, {1e200, 0}}, exponent = {400, 1};
  ozrComplexDouble p[2];
  _efnzPowx(2, b, exponent, p);
  _efnClearErrorCallBack();
  // The assertion ends the test here if the count differs, because the lines below index both
  // reports.
  ASSERT_EQ(reports.size(), 2u);
  EXPECT_STREQ(reports[0].name, "vcCosh");
  EXPECT_EQ(reports[0].index, 0);
  EXPECT_EQ(reports[0].status, EFN_STATUS_OVERFLOW);
  EXPECT_STREQ(reports[1].name, "vzPowx");
  EXPECT_EQ(reports[1].a2, 10);
  // The elements without a report must still hold infinity, so silence does not mean that the
  // overflow went unnoticed in the result.
  EXPECT_EQ(r[1].re, infinity);
  EXPECT_TRUE(std::isinf(p[1].re));
}

}  // namespace
