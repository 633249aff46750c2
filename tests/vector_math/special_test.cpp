/*
 * Tests error functions, the normal distribution, their inverses and the gamma functions at
 * several accuracy levels. Accuracy tables pair each function with a more precise reference and an
 * argument range; for the inverses, check_inverse builds that reference by refining a computed
 * result. The remaining tests pin single results together with the error status, mostly at the
 * edges where results become subnormal, zero or infinite, and repeat some of them in flush mode.
 */
#include <gtest/gtest.h>
#include <quadmath.h>

#include "support/vector_function.h"

using namespace test;

namespace {

// Adapts a quadruple precision function to the two-argument form of a reference; the second
// argument is ignored. The result is rounded to long double only at the end.
auto quad(__float128 (*f)(__float128)) {
  return [=](std::array<long double, 1> x, std::array<long double, 1>) {
    return std::array{static_cast<long double>(f(x[0]))};
  };
}
// Going through erfc keeps the lower tail: at -37 the result is about 6e-300, which 1 + erf(x /
// sqrt(2)) would cancel to zero even in quadruple precision.
__float128 normal(__float128 x) { return erfcq(-x / M_SQRT2q) / 2; }

TEST(Special, Accuracy) {
  // Ranges stop short of subnormal or overflowing results: erfc ends at 26, and tgamma at 171.
  // Log-gamma is hardest near its zeros, where a small absolute error is a large relative one.
  // {0.5, 3} contains those at 1 and 2, and {-8.01, -8} contains one about 1/8! = 2.5e-5 below the
  // pole at -8.
  const AccuracyRow<double> double_rows[] = {
      {DOUBLE_LEVELS(Erf), quad(erfq), {{-6, 6}}, {2.5, 0.72, 1e-10}},
      {DOUBLE_LEVELS(Erf), quad(erfq), {{1e-200, 0.1}}, {2.5, 0.72, 1e-10}},
      {DOUBLE_LEVELS(Erfc), quad(erfcq), {{-6, 26}}, {3.5, 0.6, 1e-15}},
      {DOUBLE_LEVELS(Erfc), quad(erfcq), {{-1, 1}}, {3.5, 0.57, 1e-15}},
      {DOUBLE_LEVELS(CdfNorm), quad(normal), {{-37, 8}}, {1, 0.6, 1e-15}},
      {DOUBLE_LEVELS(CdfNorm), quad(normal), {{-1, 1}}, {1, 0.6, 1e-15}},
      {DOUBLE_LEVELS(LGamma), reference(lgammal), {{0.5, 1024}}, {0.8, 0.8, 1e-15}},
      {DOUBLE_LEVELS(LGamma), reference(lgammal), {{0.5, 3}}, {0.8, 0.8, 1e-15}},
      {DOUBLE_LEVELS(LGamma), reference(lgammal), {{-600, 0.5}}, {0.8, 0.8, 1e-15}},
      {DOUBLE_LEVELS(LGamma), quad(lgammaq), {{0.125, 0.5}}, {1, 1, 1e-15}},
      {DOUBLE_LEVELS(LGamma), quad(lgammaq), {{-16, 0.5}}, {1, 1, 1e-15}},
      {DOUBLE_LEVELS(LGamma), quad(lgammaq), {{-8.01, -8}}, {1, 1, 1e-15}},
      {DOUBLE_LEVELS(LGamma), reference(lgammal), {{1024, 1e300}}, {0.8, 0.8, 1e-15}},
      {DOUBLE_LEVELS(TGamma), quad(tgammaq), {{0, 171}}, {0.8, 0.8, 1e-15}},
      {DOUBLE_LEVELS(TGamma), quad(tgammaq), {{-170, 0}}, {0.8, 0.8, 1e-15}},
      {DOUBLE_LEVELS(TGamma), quad(tgammaq), {{-5, 5}}, {0.8, 0.8, 1e-15}},
  };
  // Erf needs no wider range than 4: there it differs from 1 by 1.5e-8, less than half the gap of
  // 6e-8 below 1, and rounds to 1.
  const AccuracyRow<float> float_rows[] = {
      {FLOAT_LEVELS(LGamma), reference(lgammal), {{0, 1e3}}, {0.6, 0.6, 1e-7}},
      {FLOAT_LEVELS(LGamma), reference(lgammal), {{-1, 3}}, {0.6, 0.6, 1e-7}},
      {FLOAT_LEVELS(TGamma), quad(tgammaq), {{-30, 35}}, {0.6, 0.6, 1e-7}},
      {FLOAT_LEVELS(Erf), quad(erfq), {{-4, 4}}, {2, 0.6, 1.5e-4}},
      {FLOAT_LEVELS(Erf), quad(erfq), {{1e-30, 0.1}}, {2, 0.6, 1.5e-4}},
      {FLOAT_LEVELS(Erfc), quad(erfcq), {{-3, 9}}, {2, 0.6, 3e-4}},
      {FLOAT_LEVELS(CdfNorm), quad(normal), {{-12, 5}}, {2, 0.6, 1e-4}},
  };
  for (const auto& row : double_rows) check_accuracy(row);
  for (const auto& row : float_rows) check_accuracy(row);
}

/// The inverse of f by Newton's method in quadruple precision, which begins at the result itself.
template <class Real>
void check_inverse(const char* name, const std::array<VectorCall<Real>, 3>& levels, Range range,
                   __float128 (*f)(__float128), __float128 (*slope)(__float128), Bounds bounds) {
  // Starting from the result of level 1 is no circular check, since each step moves r toward the
  // root of f(r) = x[0], wherever it started. Newton's method roughly doubles the correct digits,
  // so two steps take a float's 7 to about 28, more than long double can hold. The function is
  // called with given but the residual uses x[0], so the argument must be exactly a Real.
  const auto reference = [=](std::array<long double, 1> x, std::array<long double, 1>) {
    const Real given = x[0];
    Real start;
    levels[1](1, &given, nullptr, &start);
    __float128 r = start;
    for (int step = 0; step < 2; ++step) r -= (f(r) - x[0]) / slope(r);
    return std::array{static_cast<long double>(r)};
  };
  check_accuracy(AccuracyRow<Real>{name, levels, reference, {range}, bounds});
}

__float128 erf_slope(__float128 x) { return M_2_SQRTPIq * expq(-x * x); }
__float128 erfc_slope(__float128 x) { return -M_2_SQRTPIq * expq(-x * x); }
// The constants multiply to 1 / sqrt(2 pi), about 0.3989, the density at 0.
__float128 normal_slope(__float128 x) { return expq(-x * x / 2) * M_SQRT1_2q * M_2_SQRTPIq / 2; }

TEST(Special, InverseAccuracy) {
  const Bounds doubles = {3, 0.53, 1e-8}, floats = {1, 0.51, 7e-5};
  for (const Range range : {Range{-1, 1}, {1e-300, 0.1}, {0.99999, 0.9999999}}) {
    check_inverse<double>(DOUBLE_LEVELS(ErfInv), range, erfq, erf_slope, doubles);
    check_inverse<float>(FLOAT_LEVELS(ErfInv), range, erfq, erf_slope, floats);
  }
  for (const Range range : {Range{0, 2}, {1e-15, 1}, {1e-307, 1e-17}}) {
    check_inverse<double>(DOUBLE_LEVELS(ErfcInv), range, erfcq, erfc_slope, doubles);
    // The normal distribution at x is erfc(-x / sqrt(2)) / 2, so its inverse takes half the
    // argument of the erfc inverse: {0, 2} becomes {0, 1}.
    const Range half = {range.low / 2, range.high / 2};
    check_inverse<double>(DOUBLE_LEVELS(CdfNormInv), half, normal, normal_slope, doubles);
  }
  check_inverse<float>(FLOAT_LEVELS(ErfcInv), {1e-30, 1}, erfcq, erfc_slope, floats);
  check_inverse<float>(FLOAT_LEVELS(CdfNormInv), {1e-30, 1}, normal, normal_slope, floats);
}

/// Next to the smallest normal numbers nothing may get lost when the mode flushes smaller ones.
TEST(Special, LeastArgumentsWithFlushing) {
  // Results stay normal too: the inverse multiplies by about 0.886, and 3e-308 becomes 2.66e-308,
  // still above 2.23e-308. A small correction term, such as 0.128 * x for erf, would be subnormal
  // and vanish.
  const Range least = {3e-308, 1e-290};
  const FlushMode flushing;
  check_accuracy(AccuracyRow<double>{DOUBLE_LEVELS(Erf), quad(erfq), {least}, {2.5, 0.72, 1e-10}});
  check_inverse<double>(DOUBLE_LEVELS(ErfInv), least, erfq, erf_slope, {3, 0.53, 1e-8});
}

constexpr double infinity = std::numeric_limits<double>::infinity(), tiny = 5e-324;
constexpr int domain = EFN_STATUS_ERRDOM, pole = EFN_STATUS_SING, overflow = EFN_STATUS_OVERFLOW,
              underflow = EFN_STATUS_UNDERFLOW;

TEST(Special, Bits) {
  // Level 0 is compared with low, level 1 with high and level 2 with fast, unlike the order of the
  // fields. At 6 erf is within 2.2e-17 of 1, so it rounds to 1.
  const struct {
    double x, fast, low, high;
  } erf_cases[] = {
      {1.3, from_bits(uint64_t{0x3FEDE364A138A7FE}), 0.9340079449406524, 0.9340079449406524},
      {-0.0, 0.0, -0.0, -0.0},
      {6, 1, 1, 1},
      {-infinity, -1, -1, -1}};
  for (const auto& test : erf_cases) {
    double r[3];
    for (int level = 0; level < 3; ++level) ozr_efn_kernel_dErf_ttab[level](1, &test.x, &r[level]);
    EXPECT_EQ(std::bit_cast<uint64_t>(r[0]), std::bit_cast<uint64_t>(test.low)) << test.x;
    EXPECT_EQ(std::bit_cast<uint64_t>(r[1]), std::bit_cast<uint64_t>(test.high)) << test.x;
    // Compared by value, so the sign of a zero is left open at this level, unlike the two above.
    EXPECT_EQ(r[2], test.fast) << test.x;
  }
  const float x[] = {0.0f, -0.0f};
  float r[2];
  // The exact result is 1 for both zeros. This variant is off by about 2.1e-4, and the second
  // value is 2 minus the first, as erfc(-x) = 2 - erfc(x).
  _efnsErfc_11(2, x, r);
  EXPECT_EQ(r[0], 0.9997934699058533f);
  EXPECT_EQ(r[1], 1.000206470489502f);
}

TEST(Special, SpecialDoubles) {
  // quiet carries a payload that has to come back unchanged, while nan, with its sign bit set, is
  // what an invalid operation yields on x86.
  const double quiet = from_bits(uint64_t{0x7FF8000000001234}),
               nan = from_bits(uint64_t{0xFFF8000000000000});
  // The status changes between neighbouring doubles: 27.226017111108362 still gives the least
  // subnormal silently, and the next one gives 0 with underflow. At infinity 0 is exact and
  // reports nothing.
  check_special_values<double, double>("dErfc", _efndErfc, 0.5,
                                       {{26.546695222442391, 1.8537358092621331e-308, 0},
                                        {27.226017111108362, tiny, 0},
                                        {27.226017111108366, 0, underflow},
                                        {1e300, 0, underflow},
                                        {infinity, 0, 0},
                                        {-infinity, 2, 0},
                                        {-quiet, -quiet, 0},
                                        {-1, 1.8427007929497148, 0}});
  check_special_values<double, double>("dCdfNorm", _efndCdfNorm, 0.5,
                                       {{1.3, from_bits(uint64_t{0x3FECE702AB8EF8A4}), 0},
                                        {-37.525237293210544, 1.7857358183485049e-308, 0},
                                        {-37.61, from_bits(uint64_t{0x000087CE1876AF77}), 0},
                                        {-38.485408335567335, tiny, 0},
                                        {-38.48540833556735, 0, underflow},
                                        {-infinity, 0, 0},
                                        {-quiet, -quiet, 0},
                                        {infinity, 1, 0}});
  check_special_values<double, double>("dErfInv", _efndErfInv, 0.5,
                                       {{0.49972810944170726, 0.47663381852230308, 0}});
  for (int level = 0; level < 3; ++level) {
    // Near zero the result is x * sqrt(pi) / 2, so an argument just inside the normal range
    // already has a subnormal result.
    check_special_values<double, double>("dErfInv", ozr_efn_kernel_dErfInv_ttab[level], 0.5,
                                         {{-0.0, -0.0, 0},
                                          {-2.2286083833094614e-308, -1.9750527555785855e-308, 0},
                                          {1e-30, 8.862269254527581e-31, 0},
                                          {-1, -infinity, pole},
                                          {2, nan, domain},
                                          {quiet, quiet, 0}});
    check_special_values<double, double>("dErfcInv", ozr_efn_kernel_dErfcInv_ttab[level], 0.5,
                                         {{1, -0.0, 0},
                                          {1e-20, 6.601580622355143, 0},
                                          {1e-300, 26.209469960516124, 0},
                                          {-0.0, infinity, pole},
                                          {2, -infinity, pole},
                                          {-tiny, nan, domain}});
    // The result for tiny is not the -38.485 of the dCdfNorm table: there the true value is only
    // about half of tiny and rounds up to it.
    check_special_values<double, double>("dCdfNormInv", ozr_efn_kernel_dCdfNormInv_ttab[level],
                                         0.25,
                                         {{0.5, 0.0, 0},
                                          {tiny, -38.467405617144344, 0},
                                          {1, infinity, pole},
                                          {infinity, nan, domain}});
    // One step below the pole at -17 the distance is 3.55e-15, so the result is -ln(17! *
    // 3.55e-15) = -0.234.
    check_special_values<double, double>("dLGamma", ozr_efn_kernel_dLGamma_ttab[level], 0.5,
                                         {{1, 0, 0},
                                          {2, 0, 0},
                                          {-2.4570247382208006, 5.619192358950097e-17, 0},
                                          {-17.000000000000004, -0.2340087832595242, 0},
                                          {tiny, 744.4400719213812, 0},
                                          {2.5599833278516383e+305, 1.7976931348623157e+308, 0},
                                          {2.5599833278516388e+305, infinity, overflow},
                                          {-3, infinity, pole},
                                          {-infinity, infinity, 0}});
    // Between negative integers the sign alternates and survives in a zero: -184.5 gives -0.0, and
    // -185.5 gives 0.0. Both zeros are expected without a status.
    check_special_values<double, double>("dTGamma", ozr_efn_kernel_dTGamma_ttab[level], 0.5,
                                         {{1, 1, 0},
                                          {-2.5, -0.9453087204829419, 0},
                                          {171.62437695630274, infinity, overflow},
                                          {-170.25, -1.6938387496514192e-307, 0},
                                          {-172.5, -1.11978350329e-312, 0},
                                          {-184.5, -0.0, 0},
                                          {-185.5, 0.0, 0},
                                          {-1, nan, domain},
                                          {-0.0, -infinity, pole},
                                          {tiny, infinity, overflow}});
  }
}

/// Underflow of the low level is reported by place: a subnormal result is silent in a block.
TEST(Special, UnderflowBehindTheBlocks) {
  const double x[] = {27, 1, 1, 1, 27};
  double r[5];
  // A status left by an earlier call would spoil the first expectation.
  _efnClearErrStatus();
  _efndErfc_50(4, x, r);
  EXPECT_EQ(_efnGetErrStatus(), 0);
  // The fifth element falls behind the block of four, so the same 27 now reports underflow, though
  // both places must give the same result.
  _efndErfc_50(5, x, r);
  EXPECT_EQ(_efnGetErrStatus(), underflow);
  EXPECT_EQ(r[0], r[4]);
}

/// Also where they stand beside results that are normal numbers.
TEST(Special, SubnormalResultsAreFlushed) {
  const double x[] = {26.6, 5.5, 26.53, 27};
  double plain[4], flushed[4];
  _efndErfc(4, x, plain);
  // Starts only after the plain results are taken. Of the arguments, 26.6 and 27 have subnormal
  // results, while 26.53 stays just within the normal range and must not change.
  const FlushMode flushing;
  _efndErfc(4, x, flushed);
  const double expected[] = {0, plain[1], plain[2], 0};
  EXPECT_EQ(std::memcmp(flushed, expected, sizeof expected), 0);
}

TEST(Special, FlushedResultsKeepTheirSign) {
  // Both results are subnormal, about -1.8e-39 and 5e-41, so only their signs remain.
  const float x[] = {-34.5f, -35.5f};
  float r[2];
  const FlushMode flushing;
  _efnsTGamma(2, x, r);
  const float zeros[] = {-0.0f, 0};
  EXPECT_EQ(std::memcmp(r, zeros, sizeof zeros), 0);
}

TEST(Special, SpecialFloats) {
  const float inf = std::numeric_limits<float>::infinity(), nan = from_bits(uint32_t{0xFFC00000});
  for (const auto erf : ozr_efn_kernel_sErf_ttab)
    check_special_values<float, float>("sErf", erf, 0.5f,
                                       {{-0.0f, -0.0f, 0}, {-5, -1, 0}, {inf, 1, 0}});
  for (const auto inverse : ozr_efn_kernel_sErfInv_ttab)
    check_special_values<float, float>("sErfInv", inverse, 0.5f,
                                       {{1e-30f, 8.86226914e-31f, 0}, {-0.0f, -0.0f, 0}});
  check_special_values<float, float>("sErfcInv", _efnsErfcInv, 0.5f,
                                     {{1e-45f, 10.0198343f, 0}, {0, inf, pole}, {3, nan, domain}});
  check_special_values<float, float>(
      "sCdfNorm", _efnsCdfNorm, 0.5f,
      {{1.3f, from_bits(uint32_t{0x3F673815}), 0}, {-15, 0, underflow}, {-inf, 0, 0}});
  // 1e-45f is the least subnormal, 2^-149, so its result is 149 * ln 2 = 103.279.
  check_special_values<float, float>(
      "sLGamma", _efnsLGamma, 0.5f,
      {{1e-45f, 103.27893f, 0}, {1, 0, 0}, {2, 0, 0}, {-4, inf, pole}, {1e38f, inf, overflow}});
  // Unlike the double table at -185.5, a result too small for float is expected to report
  // underflow here.
  check_special_values<float, float>(
      "sTGamma", _efnsTGamma, 0.5f,
      {{35.1f, inf, overflow}, {-43.5f, 0, underflow}, {-inf, nan, domain}});
}

}  // namespace
