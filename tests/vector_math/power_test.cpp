/*
 * Checks vectorised roots, reciprocals, powers and hypotenuses, including complex square roots.
 * Intervals are measured against long double references, and special arguments are run through the
 * kernel tables with their expected status. The remaining tests concern the surroundings of a
 * call: the error callback and errno, flushed subnormal numbers, the rounding direction, the
 * precision of the x87 unit and enabled floating-point traps. Those that change such state put it
 * back before the next test runs, either through a scoped FlushMode or explicitly.
 */
#include <gtest/gtest.h>

#include <cerrno>
#include <cfenv>
#include <cmath>
#include <vector>

#include "support/vector_function.h"

using namespace test;

namespace {

// Status codes for the special cases below; 0 marks a result without an error, even if it
// overflowed.
constexpr int domain = EFN_STATUS_ERRDOM, pole = EFN_STATUS_SING;

long double square(long double x) { return x * x; }
long double inverse(long double x) { return 1 / x; }
long double inverse_root(long double x) { return 1 / sqrtl(x); }
long double inverse_cube_root(long double x) { return 1 / cbrtl(x); }
// Taking the root first keeps negative arguments valid: -8 gives -2 and then 4, whereas powl with
// a fractional exponent would return a NaN.
long double power_2_3(long double x) { return square(cbrtl(x)); }
// Only one rounded root and one rounded product are needed, which keeps this reference closer than
// a general power.
long double power_3_2(long double x) { return x * sqrtl(x); }

TEST(Power, Accuracy) {
  // The intervals are chosen so that the results stay finite: 1e200 to the power 3/2 is 1e300.
  // Where a row has negative bounds, they run from the smaller to the greater magnitude. The
  // narrow rows for powers combine a base near 1 with a huge exponent, which magnifies an error in
  // the logarithm: 1.00052 to 1.36e6 is about exp(707), just below the overflow at exp(709.8).
  const AccuracyRow<double> double_rows[] = {
      {DOUBLE_LEVELS(Sqrt), reference(sqrtl), {{1e-307, 1e308}}, {0.51, 0.51, 1e-15}},
      {DOUBLE_LEVELS(Sqr), reference(square), {{1e-150, 1e150}}, {0.51, 0.51, 1e-15}},
      {DOUBLE_LEVELS(Inv), reference(inverse), {{-1e-300, -1e300}}, {0.51, 0.51, 1e-15}},
      {DOUBLE_LEVELS(InvSqrt), reference(inverse_root), {{1e-307, 1e308}}, {0.51, 0.51, 1e-15}},
      {DOUBLE_LEVELS(InvSqrt), reference(inverse_root), {{1, 4}}, {0.51, 0.51, 1e-15}},
      {DOUBLE_LEVELS(Cbrt), reference(cbrtl), {{-1e-307, -1e308}}, {0.52, 0.52, 1e-15}},
      {DOUBLE_LEVELS(Cbrt), reference(cbrtl), {{1, 8}}, {0.52, 0.52, 1e-15}},
      {DOUBLE_LEVELS(InvCbrt),
       reference(inverse_cube_root),
       {{1e-307, 1e308}},
       {0.54, 0.54, 1e-15}},
      {DOUBLE_LEVELS(Pow2o3), reference(power_2_3), {{-1e-307, -1e308}}, {0.52, 0.52, 1e-15}},
      {DOUBLE_LEVELS(Pow3o2), reference(power_3_2), {{1e-200, 1e200}}, {0.53, 0.53, 1e-15}},
      {DOUBLE_LEVELS(Hypot),
       reference(hypotl),
       {{1e-160, 1e160}, {1e-160, 1e160}},
       {1.2, 0.7, 1e-9}},
      {DOUBLE_LEVELS(Hypot), reference(hypotl), {{-1, 1}, {-1, 1}}, {1.2, 0.7, 1e-9}},
      {DOUBLE_LEVELS(Hypot),
       reference(hypotl),
       {{1e-318, 1e-306}, {1e-318, 1e-306}},
       {1.2, 0.76, 1e-9}},
      {DOUBLE_LEVELS(Pow), reference(powl), {{1e-30, 1e30}, {-10, 10}}, {0.53, 0.53, 1e-6}},
      {DOUBLE_LEVELS(Pow), reference(powl), {{0.1, 10}, {-300, 300}}, {0.53, 0.53, 1e-6}},
      {DOUBLE_LEVELS(Pow), reference(powl), {{0.99, 1.01}, {-7e4, 7e4}}, {0.53, 0.53, 1e-4}},
      {DOUBLE_LEVELS(Pow), reference(powl), {{0, 10}, {-1, 1}}, {0.53, 0.53, 8e-9}},
      {DOUBLE_LEVELS(Pow), reference(powl), {{1.00047, 1.00052}, {-1.36e6, 1.36e6}}, {1, 1, 1e-3}},
  };
  // Here the rows near 1 go to an exponent of 8000, where 1.01 gives about exp(79.6); floats
  // overflow past exp(88.7).
  const AccuracyRow<float> float_rows[] = {
      {FLOAT_LEVELS(Sqrt), reference(sqrtl), {{1e-37, 1e38}}, {0.51, 0.51, 1e-7}},
      {FLOAT_LEVELS(Inv), reference(inverse), {{-1e-37, -1e37}}, {0.51, 0.51, 1e-7}},
      {FLOAT_LEVELS(InvSqrt), reference(inverse_root), {{1e-37, 1e38}}, {0.51, 0.51, 4e-4}},
      {FLOAT_LEVELS(Cbrt), reference(cbrtl), {{-1e-37, -1e38}}, {1.5, 0.51, 1.5e-7}},
      {FLOAT_LEVELS(InvCbrt), reference(inverse_cube_root), {{1e-37, 1e38}}, {1.5, 0.51, 1.5e-7}},
      {FLOAT_LEVELS(Pow2o3), reference(power_2_3), {{1e-37, 1e38}}, {1.5, 0.51, 1.5e-7}},
      {FLOAT_LEVELS(Pow3o2), reference(power_3_2), {{1e-25, 1e25}}, {1.5, 0.51, 1.5e-7}},
      {FLOAT_LEVELS(Hypot), reference(hypotl), {{1e-38, 1e38}, {1e-38, 1e38}}, {1.1, 0.51, 4e-4}},
      {FLOAT_LEVELS(Pow), reference(powl), {{1e-10f, 1e10f}, {-3, 3}}, {0.51, 0.51, 2e-4}},
      {FLOAT_LEVELS(Pow), reference(powl), {{0.99f, 1.01f}, {-8000, 8000}}, {0.52, 0.52, 2e-2}},
      {FLOAT_LEVELS(Pow), reference(powl), {{0.1f, 10}, {-30, 30}}, {0.51, 0.51, 2e-4}},
  };
  for (const auto& row : double_rows) check_accuracy(row);
  for (const auto& row : float_rows) check_accuracy(row);
}

// Only the three NaNs are non-static members. The structured binding in check_roots names exactly
// those three, so another non-static member would break it.
template <class Real>
struct Values {
  static constexpr bool is_double = std::is_same_v<Real, double>;
  static constexpr Real infinity = std::numeric_limits<Real>::infinity();
  static constexpr Real tiny = std::numeric_limits<Real>::denorm_min();
  static constexpr Real normal = std::numeric_limits<Real>::min();
  static constexpr Real greatest = std::numeric_limits<Real>::max();
  // Infinity has an all-zero fraction, so adding 0x1234 to its bits makes a NaN whose quiet bit is
  // clear.
  const Real signalling = ozr::from_bits<Real>(ozr::bits(infinity) + 0x1234);
  // Uses signalling, so it has to be declared after it. The payload is kept, which lets the tests
  // see that a NaN was passed on.
  const Real nan = ozr::quieted(signalling);
  const Real default_nan = ozr::default_nan<Real>;
};

template <class Real>
using Unary = void (*)(int32_t, const Real*, Real*);

// The seven functions share one type, so the compiler does not notice if two are swapped; the
// order must match the CHECK macro.
template <class Real>
void check_roots(int level, Unary<Real> root, Unary<Real> inverse_root, Unary<Real> cube_root,
                 Unary<Real> inverse_cube_root, Unary<Real> pow2o3, Unary<Real> pow3o2,
                 Unary<Real> inverse) {
  const Values<Real> v;
  const auto& [signalling, nan, default_nan] = v;
  constexpr Real infinity = v.infinity, tiny = v.tiny;
  // Expected values for awkward arguments are computed in long double and rounded to Real once at
  // the end.
  const auto rounded = [](long double x) { return static_cast<Real>(x); };
  // False only for floats at level 2, where the inverse root need not give exact results.
  const bool exact = level < 2 || v.is_double;
  // A negative zero is its own root, but the smallest negative subnormal is already outside the
  // domain. A signalling NaN comes back quiet, without a status.
  check_special_values<Real, Real>("Sqrt", root, 4,
                                   {{0, 0, 0},
                                    {-Real{0}, -Real{0}, 0},
                                    {-1, default_nan, domain},
                                    {-tiny, default_nan, domain},
                                    {-infinity, default_nan, domain},
                                    {infinity, infinity, 0},
                                    {signalling, nan, 0},
                                    {tiny, rounded(sqrtl(tiny)), 0}});
  // Both zeros are poles and the sign of the zero goes to the infinity.
  check_special_values<Real, Real>("InvSqrt", inverse_root, 4,
                                   {{0, infinity, pole},
                                    {-Real{0}, -infinity, pole},
                                    {-1, default_nan, domain},
                                    {-infinity, default_nan, domain},
                                    {infinity, 0, 0},
                                    {signalling, nan, 0},
                                    {tiny, rounded(1 / sqrtl(tiny)), 0}});
  // 4 is a power of 4, so its inverse root can be represented and must be met exactly.
  if (exact) {
    const Real four = 4;
    Real half;
    inverse_root(1, &four, &half);
    EXPECT_EQ(half, Real{0.5});
  }
  // The reciprocal of the smallest subnormal overflows, but unlike that of zero it is not
  // reported. The last case goes from a large power of two down to the smallest normal number,
  // 2^1022 to 2^-1022 for doubles.
  check_special_values<Real, Real>("Inv", inverse, 4,
                                   {{0, infinity, pole},
                                    {-Real{0}, -infinity, pole},
                                    {tiny, infinity, 0},
                                    {-infinity, -Real{0}, 0},
                                    {signalling, nan, 0},
                                    {1 / v.normal, v.normal, 0}});
  // Perfect cubes must give their roots exactly, and negative arguments are valid.
  check_special_values<Real, Real>("Cbrt", cube_root, 4,
                                   {{-Real{0}, -Real{0}, 0},
                                    {-infinity, -infinity, 0},
                                    {-27, -3, 0},
                                    {1000, 10, 0},
                                    {signalling, nan, 0},
                                    {tiny, rounded(cbrtl(tiny)), 0}});
  // A negative zero is a pole with a negative infinity, and the reciprocal of a negative infinity
  // is a negative zero.
  check_special_values<Real, Real>("InvCbrt", inverse_cube_root, 4,
                                   {{-Real{0}, -infinity, pole},
                                    {-infinity, -Real{0}, 0},
                                    {-8, -Real{0.5}, 0},
                                    {signalling, nan, 0},
                                    {tiny, rounded(1 / cbrtl(tiny)), 0}});
  // The square removes the sign, so -0 gives 0 and the case for -tiny can take its expected value
  // from tiny.
  check_special_values<Real, Real>("Pow2o3", pow2o3, 4,
                                   {{-Real{0}, 0, 0},
                                    {-infinity, infinity, 0},
                                    {-8, 4, 0},
                                    {27, 9, 0},
                                    {signalling, nan, 0},
                                    {-tiny, rounded(square(cbrtl(tiny))), 0}});
  // Both limits are tight. 2^-700 gives 2^-1050, a subnormal double, and 1.5 * 2^682 gives about
  // 1.84 * 2^1023, which is still finite. For floats the results are 2^-135 and 2^127.5.
  const Real least = v.is_double ? 0x1p-700 : 0x1p-90, last = v.is_double ? 0x1.8p682 : 0x1p85;
  // The result lies at the border of the subnormal numbers: 2^-84 gives 2^-126, the smallest
  // normal float, and the double lands next to 2^-1022.
  const Real barely_normal = v.is_double ? 0x1.965fea7f5a71cp-682 : 0x1p-84;
  // Overflow to infinity and underflow to zero have status 0, as the last two cases show; only
  // negative arguments are reported.
  check_special_values<Real, Real>("Pow3o2", pow3o2, 4,
                                   {{0, 0, 0},
                                    {-infinity, default_nan, domain},
                                    {-tiny, default_nan, domain},
                                    {infinity, infinity, 0},
                                    {9, 27, 0},
                                    {signalling, nan, 0},
                                    {least, rounded(power_3_2(least)), 0},
                                    {barely_normal, rounded(power_3_2(barely_normal)), 0},
                                    {last, rounded(power_3_2(last)), 0},
                                    {v.greatest, infinity, 0},
                                    {v.normal, 0, 0}});
}

TEST(Power, SpecialRoots) {
  for (int level = 0; level < 3; ++level) {
// Pastes the precision letter into the table names and passes the functions in the order of
// check_roots.
#define CHECK(P)                                                                               \
  check_roots(level, ozr_efn_kernel_##P##Sqrt_ttab[level],                                     \
              ozr_efn_kernel_##P##InvSqrt_ttab[level], ozr_efn_kernel_##P##Cbrt_ttab[level],   \
              ozr_efn_kernel_##P##InvCbrt_ttab[level], ozr_efn_kernel_##P##Pow2o3_ttab[level], \
              ozr_efn_kernel_##P##Pow3o2_ttab[level], ozr_efn_kernel_##P##Inv_ttab[level])
    CHECK(d);
    CHECK(s);
#undef CHECK
  }
}

/// Which zeros keep their sign differs between the levels, and by what else is in the block.
TEST(Power, NegativeZeroToThreeHalves) {
  // By plain arithmetic the result is +0, since the root of -0 is -0 and the product of two
  // negative zeros is positive. The third case loses the sign of its first zero but keeps that of
  // its fifth, and in the fourth an infinity among the arguments makes the first zero keep its
  // sign, too.
  const struct {
    Unary<double> function;
    std::vector<double> a, r;
  } cases[] = {{_efndPow3o2, {-0.0, 4}, {0.0, 8}},
               {_efndPow3o2_26, {-0.0, 4}, {-0.0, 8}},
               {_efndPow3o2_50, {-0.0, 4, 1, 1, -0.0}, {0.0, 8, 1, 1, -0.0}},
               {_efndPow3o2_50, {-0.0, 4, 1, INFINITY}, {-0.0, 8, 1, INFINITY}}};
  for (const auto& [function, a, expected] : cases) {
    std::vector<double> r(a.size());
    function(static_cast<int32_t>(a.size()), a.data(), r.data());
    // A comparison of values would take 0 and -0 for equal, so the bytes are compared.
    EXPECT_EQ(std::memcmp(r.data(), expected.data(), sizeof(double) * a.size()), 0) << a.size();
  }
  const float zero = -0.0f;
  // Floats give +0 at each level, which is the pattern with no bit set.
  for (const auto function : ozr_efn_kernel_sPow3o2_ttab) {
    float r;
    function(1, &zero, &r);
    EXPECT_EQ(std::bit_cast<uint32_t>(r), 0u);
  }
}

/// Cases whose results are the same in both precisions.
template <class Real>
std::vector<SpecialCase<Real, Real>> power_cases() {
  const Values<Real> v;
  // The rounded third is not exactly 1/3, so -8 to this power doesn't exist and is a domain error.
  constexpr Real infinity = v.infinity, third = Real{1} / 3, zero = 0;
  // Exponent 0 and base 1 win over a NaN. A zero with a negative exponent gives infinity and is
  // reported as domain, while overflow such as 10 to 400 is not reported. Negative bases need
  // integer exponents: 3 keeps the sign and 0.5 is an error, except for a base of -infinity. The
  // huge exponent 1e30f must not wrap when it is converted to an integer. The last result, 2^-130,
  // is subnormal for floats only.
  return {{v.nan, 0, 1, 0},
          {1, v.nan, 1, 0},
          {2, v.nan, v.nan, 0},
          {v.nan, 2, v.nan, 0},
          {-zero, -3, -infinity, domain},
          {-zero, -2, infinity, domain},
          {zero, -infinity, infinity, domain},
          {-zero, 3, -zero, 0},
          {-zero, 0.5, 0, 0},
          {-1, infinity, 1, 0},
          {-1, 3, -1, 0},
          {-2, 0.5, v.default_nan, domain},
          {-8, third, v.default_nan, domain},
          {-2, 3, -8, 0},
          {0.5, infinity, 0, 0},
          {0.5, -infinity, infinity, 0},
          {2, -infinity, 0, 0},
          {-infinity, 3, -infinity, 0},
          {-infinity, -3, -zero, 0},
          {-infinity, 0.5, infinity, 0},
          {10, 400, infinity, 0},
          {-10, 401, -infinity, 0},
          {10, -400, 0, 0},
          {2, 1e30f, infinity, 0},
          {v.tiny, 1, v.tiny, 0},
          {-2, -130, std::is_same_v<Real, double> ? Real(0x1p-130) : Real(0x1p-130f), 0}};
}

TEST(Power, SpecialPowers) {
  for (int level = 0; level < 3; ++level) {
    check_special_values<double, double>("dPow", common_form(ozr_efn_kernel_dPow_ttab[level]), 3, 2,
                                         power_cases<double>());
    check_special_values<float, float>("sPow", common_form(ozr_efn_kernel_sPow_ttab[level]), 3, 2,
                                       power_cases<float>());
    // Results and bases among the subnormal doubles. 2^-1074.5 is about 0.71 of the smallest one
    // and rounds up to it; the fourth result falls just below the smallest normal number. The last
    // two have a subnormal base: a quarter of -1074 is -268.5, hence 1.414 * 2^-269.
    check_special_values<double, double>("dPow", common_form(ozr_efn_kernel_dPow_ttab[level]), 3, 2,
                                         {{2, -1074.5, 0x1p-1074, 0},
                                          {-2, -1073, -0x1p-1073, 0},
                                          {2, -1030, 0x1p-1030, 0},
                                          {0x1.0020b7d6204b9p+0, -1419308,
                                           0x0.ffeaa8e0b37bbp-1022, 0},
                                          {0x1p-1074, 0.5, 0x1p-537, 0},
                                          {0x1p-1074, 0.25, 0x1.6a09e667f3bcdp-269, 0}});
  }
  // The fastest level of doubles centres its errors, and misses 1.
  const double a = 3, b = 0;
  // The pinned value is about 7.2e-9 below 1, within the 8e-9 that the rows for small exponents
  // name.
  double r;
  _efndPow_26(1, &a, &b, &r);
  EXPECT_EQ(r, from_bits(uint64_t{0x3FEFFFFFFC27DD9E}));
}

TEST(Power, SpecialPowersOfOneExponent) {
  // The levels are kept apart where they differ. For 1.1 to the power 4 they disagree in the last
  // digits, and a negative zero to -3 is a pole at levels 0 and 2 but a domain error at level 1.
  // Slots 5 therefore means levels 0 and 2, and slots 2 means level 1 alone.
  const struct {
    int slots;  // by bits: LA, HA, EP
    // The exponents nearest to 1/3 and 2/3 count as cube roots here, so -8 gives -2 and 4, while
    // 0.3 is a domain error. The exponent 5e-324 is no integer either and may not be taken for 0.
    double a, b, r;
    int status;
  } cases[] = {
      {7, 1.1, 1, 1.1, 0},
      {7, 1e200, 2, INFINITY, 0},
      {5, 1.1, 4, 1.4641000000000006, 0},
      {2, 1.1, 4, 1.4641000000000004, 0},
      {7, 0, -1, INFINITY, pole},
      {5, -0.0, -3, -INFINITY, pole},
      {2, -0.0, -3, -INFINITY, domain},
      {5, 1e-200, -2, INFINITY, pole},
      {7, -8, 0x1.5555555555555p-2, -2, 0},
      {7, -8, 0x1.5555555555555p-1, 4, 0},
      {7, -1, 0.5, from_bits(uint64_t{0xFFF8000000000000}), domain},
      {7, 4, 1.5, 8, 0},
      {3, 5, 0, 1, 0},
      {4, 5, 0, from_bits(uint64_t{0x3FEFFFFFFC27DD9E}), 0},
      {3, 2, 1010, 0x1p1010, 0},
      {7, -8, 0.3, from_bits(uint64_t{0xFFF8000000000000}), domain},
      {7, -INFINITY, 5, -INFINITY, 0},
      {7, -INFINITY, 6, INFINITY, 0},
      {7, -INFINITY, -2.5, 0, 0},
      {7, -0.0, 5, -0.0, 0},
      {7, -0.0, 2.5, 0, 0},
      {7, -2, -5, -0x1p-5, 0},
      {7, -2, 5e-324, from_bits(uint64_t{0xFFF8000000000000}), domain},
      {7, -2, 0x1p60, INFINITY, 0},
  };
  // The exponent is shared by a whole call, so the case's own base and exponent also serve as the
  // ordinary arguments of the check.
  for (const auto& [slots, a, b, expected, status] : cases)
    for (int level = 0; level < 3; ++level)
      if (slots >> level & 1)
        check_special_values<double, double>("dPowx", common_form(ozr_efn_kernel_dPowx_ttab[level]),
                                             a, b, {{a, b, expected, status}});
  // Here the exponent goes in by value, not as an array. The expected result is about 7.6e-5 below
  // 1.
  const float a = 7, b = 0;
  float r;
  _efnsPowx_11(1, &a, b, &r);
  EXPECT_EQ(r, from_bits(0x3F7FFB0Du));
}

/// Subnormal numbers are zeros then, also as bases.
TEST(Power, PowersOfFlushedNumbers) {
  const FlushMode flushing;
  // The 2 in the middle puts an ordinary base among the flushed ones; its result is not checked.
  // With 5.5 the negative bases would have no power at all if they did not count as zeros.
  const float tiny[5] = {1e-40f, -1e-40f, 2, 1e-40f, -1e-40f};
  for (const float b : {3.0f, 5.0f, 5.5f}) {
    float r[5];
    _efnsPowx(5, tiny, b, r);
    for (const int i : {0, 1, 3, 4}) EXPECT_EQ(r[i], 0) << b << " at " << i;
  }
}

/// Powers that do not exist are reported one by one only where somebody looks.
TEST(Power, CallbacksSeeEveryPowerThatDoesNotExist) {
  // Static, so that the lambda can use it without a capture; only a lambda without captures
  // converts to a plain function pointer.
  static std::vector<int> seen;
  std::vector<double> a(21, 2), b(21, 0.5), r(21);
  // Negative bases with exponent 0.5 and, at place 5, a zero with exponent -1. The last one stands
  // at the very end of the arrays.
  for (const int i : {1, 2, 9, 20}) a[i] = -i;
  a[5] = 0, b[5] = -1;
  const auto callback = [](efnErrorContext* context) {
    seen.push_back(context->index);
    // The base is written back as the result, so the check of r against a shows that the
    // callback's value replaced the NaN or infinity.
    context->r1 = context->a1;
    return 0;
  };
  for (const auto kernel : ozr_efn_kernel_dPow_ttab) {
    seen.clear();
    _efnSetErrorCallBack(callback);
    kernel(21, a.data(), b.data(), r.data());
    // The callback is removed before anything is checked, so that it does not see the next call.
    _efnSetErrorCallBack(nullptr);
    // The list is ordered: errors must be reported once each and by rising index.
    EXPECT_EQ(seen, (std::vector{1, 2, 5, 9, 20}));
    for (const int i : seen) EXPECT_EQ(r[i], a[i]);

    // Cleared first, since a stale value could pass for an error of this call. With no callback
    // the errors show only in errno and in the results, where the root of -9 stays a NaN.
    errno = 0;
    kernel(20, a.data(), b.data(), r.data());
    EXPECT_EQ(errno, EDOM);
    EXPECT_TRUE(std::isnan(r[9]));
  }
}

/// What one exponent asks for is found out before the kernel sets the registers.
TEST(Power, RegistersOfTheCallerDontCountForOneExponent) {
  // An ordinary base, one below 1, a zero, a subnormal number and an infinity, so that registers
  // that flush or round differently would show.
  const double a[5] = {3, 0.7, 0, 5e-324, INFINITY};
  // The old mode is kept and put back at the end of the test.
  const uint32_t mode = _efnSetMode(EFN_ERRMODE_ERRNO);
  fenv_t usual;
  fegetenv(&usual);
  for (const double b : {double{NAN}, 0.0, 5e-324, -5e-324, 2.7, -5.0, 0x1p52, double{INFINITY}}) {
    for (const auto kernel : ozr_efn_kernel_dPowx_ttab) {
      // The expected results come from the same kernel under the usual registers, so this test is
      // about independence and not accuracy.
      double expected[5], r[5];
      kernel(5, a, b, expected);
      _mm_setcsr(_mm_getcsr() | _MM_FLUSH_ZERO_ON | 0x40);  // subnormal arguments, too
      fesetround(FE_TOWARDZERO);
      // Floating-point exceptions now trap, so a kernel that ran with the caller's registers could
      // end the test with a signal.
      feenableexcept(FE_ALL_EXCEPT);
      kernel(5, a, b, r);
      // The registers are restored before the comparison, which would otherwise run with traps and
      // flushing, too.
      fesetenv(&usual);
      for (int i = 0; i < 5; ++i)
        EXPECT_EQ(ozr::bits(r[i]), ozr::bits(expected[i])) << a[i] << "^" << b;
    }
  }
  _efnSetMode(mode);
}

TEST(Power, SpecialHypotenuses) {
  constexpr double infinity = std::numeric_limits<double>::infinity(), tiny = 5e-324;
  const double nan = from_bits(uint64_t{0x7FF8000000001234});
  // Infinity wins over a NaN. The sides 3, 4 and 5 times the smallest subnormal need scaling, as
  // their squares underflow to zero. Two sides of 1.5e308 give about 2.1e308, which overflows
  // without a status.
  for (int level = 0; level < 3; ++level)
    check_special_values<double, double>("dHypot", common_form(ozr_efn_kernel_dHypot_ttab[level]),
                                         3, 4,
                                         {{3, -4, 5, 0},
                                          {-infinity, nan, infinity, 0},
                                          {nan, 1, nan, 0},
                                          {-0.0, -0.0, 0, 0},
                                          {3 * tiny, 4 * tiny, 5 * tiny, 0},
                                          {1.5e308, 1.5e308, infinity, 0}});
  // High accuracy passes on the second NaN, and floats lose its sign.
  const double other = from_bits(uint64_t{0xFFF8000000000022});
  check_special_values<double, double>("dHypot", common_form(_efndHypot_50), 3, 4,
                                       {{nan, other, nan, 0}});
  check_special_values<double, double>("dHypot", common_form(_efndHypot), 3, 4,
                                       {{nan, other, other, 0}});
  // Both NaNs have their sign bit set. One entry point returns the first unchanged; the other
  // returns the second with the sign cleared, 0x7FC00022, which is what -other_f stands for.
  const float nan_f = from_bits(0xFFC01234u), other_f = from_bits(0xFFC00022u);
  check_special_values<float, float>("sHypot", common_form(_efnsHypot_21), 3, 4,
                                     {{nan_f, other_f, nan_f, 0}});
  check_special_values<float, float>(
      "sHypot", common_form(_efnsHypot), 3, 4,
      {{nan_f, other_f, -other_f, 0}, {nan_f, 1, -nan_f, 0}, {INFINITY, nan_f, INFINITY, 0}});
}

TEST(Power, SpecialComplexRoots) {
  constexpr double infinity = std::numeric_limits<double>::infinity(), tiny = 5e-324;
  const double nan = from_bits(uint64_t{0x7FF8000000001234});
  // A root has one argument, so the second member stays empty. The sign of a zero imaginary part
  // chooses the side of the cut: -4 with -0.0 gives -2i. The modulus of the case with 1.7e308
  // overflows although its root is moderate. Half of tiny divided by 0.9487 rounds up to tiny,
  // while exactly half of it, for the real part 1, is a tie that rounds to 0.
  const std::vector<SpecialCase<ozrComplexDouble>> doubles = {
      {{4, 0}, {}, {2, 0}, 0},
      {{-4, -0.0}, {}, {0, -2}, 0},
      {{-3, 4}, {}, {1, 2}, 0},
      {{0, 2}, {}, {1, 1}, 0},
      {{-0.0, -0.0}, {}, {0, -0.0}, 0},
      {{1.7e308, 1.7e308}, {}, {1.4325088230154573e154, 5.933645827121221e153}, 0},
      {{tiny, 0}, {}, {2.2227587494850775e-162, 0}, 0},
      {{0, tiny}, {}, {1.5717277847026288e-162, 1.5717277847026288e-162}, 0},
      {{0.9, tiny}, {}, {0.9486832980505138, tiny}, 0},
      {{1, tiny}, {}, {1, 0}, 0},
      {{nan, -infinity}, {}, {infinity, -infinity}, 0},
      {{-infinity, nan}, {}, {nan, infinity}, 0},
  };
  check_special_values("zSqrt", common_form(_efnzSqrt), {3, 4}, {}, doubles);
  // In the fourth case the imaginary part would be about 5e-57, far below the smallest float, so
  // it becomes 0.
  const std::vector<SpecialCase<ozrComplexFloat>> floats = {
      {{-4, -0.0f}, {}, {0, -2}, 0},          {{-3, -4}, {}, {1, -2}, 0},
      {{0, -0.0f}, {}, {0, -0.0f}, 0},        {{1e38f, 1e-37f}, {}, {1e19f, 0}, 0},
      {{0x1p-148f, 0}, {}, {0x1p-74f, 0}, 0},
  };
  check_special_values("cSqrt", common_form(_efncSqrt), {3, 4}, {}, floats);
}

/// Neither the precision of the x87 unit nor the rounding changes a digit.
TEST(Power, CallersPrecisionAndRoundingDoNotMatter) {
  struct Results {
    double cube, subnormal_power, three_halves;
    float hypotenuse;
    bool operator==(const Results&) const = default;
  };
  // One call of four functions, repeated under each setting. The second and third results are near
  // 5e-309 and so subnormal, where a second rounding can easily change the last digit.
  const auto results = [] {
    const double base = -1.1, cube = 3, tenth = 0.1, large = 308.3, least = 3e-206;
    const float x = 0x1.669318p-118f, y = 0x1.04bed8p-126f;
    Results r;
    _efndPow(1, &base, &cube, &r.cube);
    _efndPow(1, &tenth, &large, &r.subnormal_power);
    _efndPow3o2(1, &least, &r.three_halves);
    _efnsHypot(1, &x, &y, &r.hypotenuse);
    return r;
  };
  const Results usual = results();
  // Pinned first, so that the later comparisons have a known starting point.
  EXPECT_EQ(usual.cube, -1.3310000000000004);
  uint16_t word;
  asm volatile("fnstcw %0" : "=m"(word));
  // The exceptions stay masked and the precision field is zero, which limits x87 results to 24
  // bits instead of the usual 64.
  const uint16_t single_precision = 0x7F;
  asm volatile("fldcw %0" : : "m"(single_precision));
  const Results single = results();
  // The saved control word is loaded again before the assertion, so that only the four functions
  // ran with reduced precision.
  asm volatile("fldcw %0" : : "m"(word));
  EXPECT_TRUE(single == usual);
  for (const int direction : {FE_UPWARD, FE_TOWARDZERO}) {
    std::fesetround(direction);
    const Results directed = results();
    // Rounding goes back to nearest before the comparison and before a failure could print
    // numbers.
    std::fesetround(FE_TONEAREST);
    EXPECT_TRUE(directed == usual) << direction;
  }
}

/// Normal arguments with normal results lose nothing where subnormal numbers count as zeros.
TEST(Power, FlushModeSparesNormalNumbers) {
  const FlushMode flushing;
  // Subnormal arguments count as zeros: the root of 5e-324 is 0 and its inverse root is infinite.
  // A subnormal result is flushed as well, as 2^-690 to the power 3/2 would be 2^-1035. The first
  // and the fourth case have normal arguments and results and must keep their digits.
  const struct {
    Unary<double> function;
    double a, r;
  } cases[] = {
      {_efndSqrt, 0x1.4cccccccccccdp-1010, 1.0884885521574927e-152},
      {_efndSqrt, 5e-324, 0},
      {_efndInvSqrt, 5e-324, std::numeric_limits<double>::infinity()},
      {_efndInv_50, 0x1.8p255, 1.1514891406792592e-77},
      {_efndPow3o2, 0x1p-690, 0},
      {_efndInvCbrt, -5e-324, -std::numeric_limits<double>::infinity()},
      {_efndPow2o3, 5e-324, 0},
  };
  for (const auto& [function, a, expected] : cases) {
    // Nine equal arguments, so a result must not depend on its place in the call.
    const std::vector<double> arguments(9, a);
    std::vector<double> r(9);
    function(9, arguments.data(), r.data());
    EXPECT_EQ(r, std::vector(9, expected)) << a;
  }
  // The square of y is about 0.09 * 2^-1022 and would be flushed if it were formed unscaled. The
  // result would then be x, about 2.972e-154, and not 3.005e-154.
  const double x = 1.9921875 * 0x1p-511, y = 0.3 * 0x1p-511;
  double r;
  _efndHypot(1, &x, &y, &r);
  EXPECT_EQ(r, 3.005187902768598e-154);
  // Some read subnormal numbers as they are all the same.
  const float x_f = 0x3p-149f, y_f = 0x4p-149f;
  float r_f;
  _efnsHypot(1, &x_f, &y_f, &r_f);
  EXPECT_EQ(std::bit_cast<uint32_t>(r_f), 5u);
  const ozrComplexFloat z = {0x1p-148f, 0};
  ozrComplexFloat root;
  _efncSqrt(1, &z, &root);
  EXPECT_EQ(root.re, 0x1p-74f);
  // A negative subnormal number still counts as negative here, so the root is a NaN and not a
  // zero.
  const double negative = -5e-324;
  _efndSqrt(1, &negative, &r);
  EXPECT_TRUE(std::isnan(r));
  // If this exponent were flushed to 0, the result would be 1.
  const double minus_two = -2, least = 5e-324;
  _efndPow(1, &minus_two, &least, &r);
  EXPECT_TRUE(std::isnan(r));
  // The result is about exp(-706), close to the smallest normal double at exp(-708.4). The
  // quotient is compared because an absolute difference of numbers this small would pass with a
  // result of 0.
  const double base = 1.9, exponent = -1100;
  _efndPow(1, &base, &exponent, &r);
  EXPECT_NEAR(r / std::pow(1.9, -1100), 1, 1e-14);
}

}  // namespace
