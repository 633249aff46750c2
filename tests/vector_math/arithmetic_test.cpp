/*
 * Checks vector arithmetic on real and complex numbers in two main ways. Tables of special
 * operands, each row with its expected result and status, go to check_special_values, while ranges
 * with a reference in higher precision and three error bounds go to check_accuracy. The remaining
 * tests call the functions directly after changing state that outlives a call: the SSE control
 * register, the x87 control word, the error status or the error callback. Such a test has to put
 * the usual state back, 0x1F80 for the SSE register, or later tests would run under it; FlushMode
 * is used as a scoped object for the same reason.
 */
#include <gtest/gtest.h>
#include <xmmintrin.h>

#include "numeric/formulas.h"
#include "support/vector_function.h"

using namespace test;

namespace {

// Negation flips only the sign bit, so nan and invalid are two distinct NaNs. The tables expect
// invalid where the operation itself makes a NaN, as in inf - inf, and nan where an operand
// already was one.
constexpr double inf = std::numeric_limits<double>::infinity(),
                 largest = std::numeric_limits<double>::max(), invalid = ozr::default_nan<double>,
                 nan = -invalid;
constexpr float inf_f = std::numeric_limits<float>::infinity(), invalid_f = ozr::default_nan<float>,
                nan_f = -invalid_f;

// The first sum tells the rounding modes apart: 0x3p-54 is three quarters of the last digit of 1,
// so rounding to nearest gives 1 + 2^-52 and rounding toward zero would give 1. The third would
// stop at the largest double instead of reaching infinity.
TEST(Arithmetic, RoundsToNearestWhateverTheCallerDoes) {
  const double a[] = {1, 0x1p-1074, 1e308}, b[] = {0x3p-54, 0x1p-1074, 1e308};
  double r[3];
  // 0x1F80 masks the exceptions, 0x6000 selects rounding toward zero and 0x22 raises the inexact
  // and denormal flags beforehand. Flags are sticky, so the later comparison ignores these two but
  // still fails if the third sum leaves its overflow flag behind.
  constexpr uint32_t toward_zero = 0x7FA2;  // the two flags are up that every call may raise
  _mm_setcsr(toward_zero);
  _efndAdd(3, a, b, r);
  const uint32_t control = _mm_getcsr();
  // The usual register returns before the comparisons, so that they and the second call start from
  // rounding to nearest.
  _mm_setcsr(0x1F80);
  EXPECT_EQ(control, toward_zero);
  EXPECT_EQ(r[0], 1 + 0x1p-52);
  EXPECT_EQ(r[1], 0x1p-1073);
  EXPECT_EQ(r[2], inf);
  // Unlike the rounding mode, flushing does reach the sum: 2^-1074 + 2^-1074 was 2^-1073 above and
  // becomes 0 from here on.
  const FlushMode flushing;
  _efndAdd(3, a, b, r);
  EXPECT_EQ(r[1], 0);
}

// A row holds the operands, the result and the status. Overflow of a real sum and underflow of a
// real product are expected with status 0, whereas the complex sums further down expect 3 when
// finite parts overflow.
TEST(Arithmetic, SpecialRealValues) {
  const std::vector<SpecialCase<double>> sums = {
      {1, 2, 3, 0}, {largest, largest, inf, 0}, {inf, -inf, invalid, 0}, {-0.0, -0.0, -0.0, 0}};
  check_special_values("dAdd", common_form(_efndAdd), 1.5, 2.25, sums);
  const std::vector<SpecialCase<float>> differences = {
      {1, 2, -1, 0}, {inf_f, inf_f, invalid_f, 0}, {1, nan_f, nan_f, 0}};
  check_special_values("sSub", common_form(_efnsSub), 1.5f, 2.25f, differences);
  const std::vector<SpecialCase<double>> products = {
      {3, 2, 6, 0}, {1e-200, 1e-200, 0, 0}, {0, inf, invalid, 0}};
  check_special_values("dMul", common_form(_efndMul), 1.5, 2.25, products);
  // Rows for one operand leave out the second. The NaN is listed as coming back with the sign it
  // had, and the smallest subnormal loses its sign but not its value.
  check_special_values<double, double>(
      "dAbs", _efndAbs, -1.5,
      {{-3.5, 3.5, 0}, {-0.0, 0, 0}, {-inf, inf, 0}, {-nan, -nan, 0}, {-0x1p-1074, 0x1p-1074, 0}});
  check_special_values<float, float>("sAbs", _efnsAbs, -1.5f,
                                     {{-3.5f, 3.5f, 0}, {-0.0f, 0, 0}, {-nan_f, -nan_f, 0}});
}

// Status 2 belongs to a zero divisor of either sign, even for 0 / 0. Infinity by infinity also
// gives a NaN, and 1 / 2^-1074 = 2^1074 also gives infinity, but their divisors are not zero and
// the status stays 0.
TEST(Arithmetic, QuotientsReportZeroDivisors) {
  std::vector<SpecialCase<double>> doubles = {
      {1, 0, inf, 2},         {-1, 0, -inf, 2},   {1, -0.0, -inf, 2},
      {0, 0, invalid, 2},     {1, -inf, -0.0, 0}, {inf, inf, invalid, 0},
      {1, 0x1p-1074, inf, 0}, {nan, 2, nan, 0},   {1, 3, 1.0 / 3, 0}};
  // The quotient 2^-127 is subnormal and 2^-126 is the smallest normal float, so both sides of
  // that border are covered. In the last row 2^-10 / 2^-140 = 2^130 exceeds the float range
  // although both operands are finite and nonzero.
  std::vector<SpecialCase<float>> floats = {{1, 0, inf_f, 2},
                                            {0, -0.0f, invalid_f, 2},
                                            {1, inf_f, 0, 0},
                                            {1, 0x1p127f, 0x1p-127f, 0},
                                            {1, 0x1p126f, 0x1p-126f, 0},
                                            {0x1p-10f, 0x1p-140f, inf_f, 0}};
  // The table is indexed directly because the levels disagree on the status when the dividend is
  // infinite or NaN. The shared rows are copied afresh for each level, so rows added for one level
  // do not carry over to the next.
  for (int level = 0; level < 3; ++level) {
    const bool high = level == 1;
    auto double_cases = doubles;
    // For doubles the level at index 1 stays silent when infinity or a NaN is divided by zero, and
    // the other two report it.
    double_cases.push_back({inf, 0, inf, high ? 0 : 2});
    double_cases.push_back({nan, 0, nan, high ? 0 : 2});
    check_special_values("dDiv", common_form(ozr_efn_kernel_dDiv_ttab[level]), 1.5, 2.25,
                         double_cases);
    auto float_cases = floats;
    // Floats behave differently: infinity by zero is reported at each of the three levels, and a
    // NaN by zero only at index 1, the reverse of the doubles.
    float_cases.push_back({inf_f, 0, inf_f, 2});
    float_cases.push_back({nan_f, 0, nan_f, high ? 2 : 0});
    check_special_values("sDiv", common_form(ozr_efn_kernel_sDiv_ttab[level]), 1.5f, 2.25f,
                         float_cases);
  }
}

// The ranges keep quotients normal and divisors away from zero. For doubles the extremes are 1e150
// / 1e-150 = 1e300 and 1e-300, for floats 1e30 and 1e-30. The third bound is much looser for
// floats, 2^-11 against 2^-53.
TEST(Arithmetic, AccuracyOfQuotients) {
  const auto quotient = [](std::array<long double, 1> a, std::array<long double, 1> b) {
    return std::array{a[0] / b[0]};
  };
  check_accuracy(AccuracyRow<double>{"dDiv",
                                     levels(ozr_efn_kernel_dDiv_ttab),
                                     quotient,
                                     {{-1e150, -1e-150}, {1e-150, 1e150}},
                                     {0.5, 0.5, 0x1p-53}});
  check_accuracy(AccuracyRow<float>{"sDiv",
                                    levels(ozr_efn_kernel_sDiv_ttab),
                                    quotient,
                                    {{-1e15, -1e-15}, {1e-15, 1e15}},
                                    {0.5, 0.5, 0x1p-11}});
  // With scales of 1 and shifts of 0 the linear fraction (a * 1 + 0) / (b * 1 + 0) is a plain
  // quotient, so the same reference serves. The lambda fixes these four numbers to fit the common
  // signature, and it fills all three level slots because a single entry point is tested.
  const VectorCall<float> fraction = [](int32_t n, const float* a, const float* b, float* r) {
    _efnsLinearFrac(n, a, b, 1, 0, 1, 0, r);
  };
  check_accuracy(AccuracyRow<float>{"sLinearFrac",
                                    {fraction, fraction, fraction},
                                    quotient,
                                    {{-1e15, -1e-15}, {1e-15, 1e15}},
                                    {3.5, 3.5, 0x1p-21}});
}

/// What a subnormal divisor is under the flush mode depends on the level, and for the last one of
/// an odd number of doubles on its place.
TEST(Arithmetic, FlushedDivisors) {
  // The mode has to last for the whole test, since each call below depends on it.
  const FlushMode flushing;
  // The result cannot show whether the divisor was taken as zero: 1 / 2^-1074 overflows to
  // infinity and 1 / 0 is infinity too. Only the status tells them apart, so it is cleared first
  // to belong to this call alone. The arrays hold three elements, which limits n to 3.
  const auto status = [](auto function, auto divisor, int32_t n) {
    const decltype(divisor) a[] = {1, 1, 1}, b[] = {divisor, divisor, divisor};
    decltype(divisor) r[3];
    _efnClearErrStatus();
    function(n, a, b, r);
    EXPECT_EQ(r[0], inf);
    return _efnGetErrStatus();
  };
  // One element reports a zero divisor, two do not, and three do again, so it is the unpaired last
  // double that is treated as divided by zero. The _50 variant stays silent even for a single
  // element.
  EXPECT_EQ(status(_efndDiv, 0x1p-1074, 1), 2);
  EXPECT_EQ(status(_efndDiv, 0x1p-1074, 2), 0);
  EXPECT_EQ(status(_efndDiv, 0x1p-1074, 3), 2);
  EXPECT_EQ(status(_efndDiv_50, 0x1p-1074, 1), 0);
  // Floats show the same split between variants with an even count: the default entry reports the
  // flushed divisor and the _21 variant does not.
  EXPECT_EQ(status(_efnsDiv, 0x1p-149f, 2), 2);
  EXPECT_EQ(status(_efnsDiv_21, 0x1p-149f, 2), 0);
}

// Each row is (a * scalea + shifta) / (b * scaleb + shiftb). A zero scale, of either sign, must
// drop its operand altogether: the first row is (3 * 2 + 1) / 4 = 1.75, while multiplying the NaN
// by 0 would spoil it. The row with 2^-1000 has the subnormal denominator 2^-1050 and still yields
// 2^50.
TEST(Arithmetic, LinearFractions) {
  // 19 is not a multiple of 2, 4, 8 or 16, so packs of any such width leave a remainder, and both
  // ways through a kernel must give the same value.
  constexpr int32_t n = 19;
  const struct {
    double a, b, scalea, shifta, scaleb, shiftb, expected;
  } cases[] = {
      {3, nan, 2, 1, 0, 4, 1.75},
      {3, nan, 2, 1, -0.0, 4, 1.75},
      {inf, 4, 0, 1, 1, 0, 0.25},
      {1, 1, 2, 1, 4, -2, 1.5},
      {1, 3, 1, 0, 1, 0, 1.0 / 3},
      {1, 0, 1, 0, 1, 0, inf},
      {1, 0x1p-1000, 0x1p-1000, 0, 0x1p-50, 0, 0x1p50},
      {1, 0x1p1000, 1, 0, 0x1p23, 0, 0x1p-1023},
      {1, -inf, 1, 0, 1, 0, -0.0},
  };
  for (const auto& test : cases) {
    const std::vector<double> a(n, test.a), b(n, test.b);
    std::vector<double> r(n);
    _efndLinearFrac(n, a.data(), b.data(), test.scalea, test.shifta, test.scaleb, test.shiftb,
                    r.data());
    EXPECT_EQ(r, std::vector<double>(n, test.expected));
  }
  const std::vector<float> a(n, 3), b(n, 5);
  std::vector<float> r(n);
  // Both sides are 7, 3 * 2 + 1 over 5 * 1 + 2, but the float version may miss the last digits,
  // hence a tolerance instead of equality.
  _efnsLinearFrac(n, a.data(), b.data(), 2, 1, 1, 2, r.data());
  for (const float x : r) EXPECT_NEAR(x, 1, 1e-6);
  // An operand whose scale is 0 may be a null pointer, because it is not read: the quotient is 7 /
  // 2 = 3.5.
  _efnsLinearFrac(n, a.data(), nullptr, 2, 1, 0, 2, r.data());
  EXPECT_EQ(r, std::vector<float>(n, 3.5));
  // Here the denominator is 5 - 5 = 0, and floats are expected to give a NaN where the double
  // table above has infinity for 1 / 0.
  _efnsLinearFrac(n, nullptr, b.data(), 0, 1, 1, -5, r.data());
  for (const float x : r) EXPECT_TRUE(std::isnan(x));
}

// Status 3 needs a part that overflows from finite operands, and a NaN in the other part does not
// suppress it. An infinity that was already in an operand is passed on with status 0.
TEST(Arithmetic, ComplexSumsReportOverflow) {
  const std::vector<SpecialCase<ozrComplexDouble>> sums = {
      {{largest, 0}, {largest, 0}, {inf, 0}, 3}, {{largest, nan}, {largest, 1}, {inf, nan}, 3},
      {{inf, 1}, {1, 1}, {inf, 2}, 0},           {{inf, 0}, {-inf, 0}, {invalid, 0}, 0},
      {{nan, 1}, {1, 1}, {nan, 2}, 0},
  };
  const ozrComplexDouble a = {1, 2}, b = {3, 4};
  check_special_values("zAdd", common_form(_efnzAdd), a, b, sums);
  // 3e38 - (-3e38) = 6e38 lies above the largest float, about 3.4e38, so a difference overflows
  // just as a sum does.
  const std::vector<SpecialCase<ozrComplexFloat>> differences = {
      {{3e38f, 0}, {-3e38f, 0}, {inf_f, 0}, 3}, {{1, inf_f}, {1, 1}, {0, inf_f}, 0}};
  const ozrComplexFloat a_f = {1, 2}, b_f = {3, 4};
  check_special_values("cSub", common_form(_efncSub), a_f, b_f, differences);
}

/// a b, or a b*, in quadruple precision, where the products are exact.
template <int sign>
std::array<long double, 2> exact_product(std::array<long double, 2> a,
                                         std::array<long double, 2> b) {
  // Two doubles of 53 bits multiply to at most 106 bits, which fit the 113 of quadruple precision.
  // Having c and d in that type also lifts the long double factors into it before they multiply. A
  // sign of -1 negates the imaginary part of b, which gives the conjugate.
  const __float128 c = b[0], d = sign * b[1];
  return {static_cast<long double>(a[0] * c - a[1] * d),
          static_cast<long double>(a[1] * c + a[0] * d)};
}

// The ranges straddle zero, so some samples make the two products of a part nearly cancel. A bound
// of 0.501 leaves little room beyond correct rounding, even there.
TEST(Arithmetic, AccuracyOfProducts) {
  const std::vector<Range> plane = {{-4, 4}, {-4, 4}, {-4, 4}, {-4, 4}};
  check_accuracy(AccuracyRow<ozrComplexDouble>{
      "zMul", levels(ozr_efn_kernel_zMul_ttab), exact_product<1>, plane, {0.501, 0.501, 1e-10}});
  check_accuracy(AccuracyRow<ozrComplexDouble>{"zMulByConj",
                                               levels(ozr_efn_kernel_zMulByConj_ttab),
                                               exact_product<-1>,
                                               plane,
                                               {0.501, 0.501, 1e-10}});
  check_accuracy(AccuracyRow<ozrComplexFloat>{
      "cMul", levels(ozr_efn_kernel_cMul_ttab), exact_product<1>, plane, {0.501, 0.501, 1e-2}});
  check_accuracy(AccuracyRow<ozrComplexFloat>{"cMulByConj",
                                              levels(ozr_efn_kernel_cMulByConj_ttab),
                                              exact_product<-1>,
                                              plane,
                                              {0.501, 0.501, 1e-2}});
}

// Choosing c = b * d / a makes a * c and b * d agree except for the rounding of c, so the real
// part consists of digits that a plain double product has already lost. The result must equal the
// rounded exact difference, not just lie near it. The fixed seed repeats the same 20000 samples on
// each run.
TEST(Arithmetic, CancellationCostsNoDigits) {
  std::mt19937_64 random(1);
  std::uniform_real_distribution<double> spread(1, 2);
  for (int i = 0; i < 20000; ++i) {
    const double a = spread(random), b = spread(random), d = spread(random), c = b * d / a;
    const ozrComplexDouble x = {a, b}, y = {c, d};
    ozrComplexDouble r;
    _efnzMul(1, &x, &y, &r);
    ASSERT_EQ(r.re, static_cast<double>(__float128{a} * c - __float128{b} * d));
  }
}

// The control word 0x27F limits the x87 unit to the 53 bits of a double, and 0x37F is the usual
// 64. The call must give the full-precision result under the shorter setting and also hand that
// setting back. The operands are a tie-breaking case from the table of special products.
TEST(Arithmetic, TheCallersExtendedPrecisionDoesNotMatter) {
  const ozrComplexDouble a = {(1 + 0x1p-52) * 0x1p-500, 0x1p-100}, b = {0x1.8p300, 0x1.8p-179};
  ozrComplexDouble r;
  const uint16_t usual = 0x37F, doubles = 0x27F;
  uint16_t after;
  asm volatile("fldcw %0" : : "m"(doubles));
  _efnzMul(1, &a, &b, &r);
  asm volatile("fnstcw %0" : "=m"(after));
  // The usual word is restored before the checks, since long double references elsewhere depend on
  // the 64-bit setting.
  asm volatile("fldcw %0" : : "m"(usual));
  EXPECT_EQ(after, doubles);
  EXPECT_EQ(r.re, (1.5 + 0x1p-52) * 0x1p-200);
}

TEST(Arithmetic, SpecialProducts) {
  // Parts are formed as if the exponent had no limit: for 2^600 (1 + i) times 2^600 (1 - i) the
  // imaginary part is 2^1200 - 2^1200 = 0, not the NaN of infinity minus infinity. In the tie rows
  // 1.5 (1 + 2^-52) lies midway between 1.5 + 2^-52 and 1.5 + 2^-51. Subtracting a product 2^-79
  // as large tips it down, while at 2^-80 the tie goes to the even neighbour above.
  const std::vector<SpecialCase<ozrComplexDouble>> products = {
      {{1, 2}, {3, 4}, {-5, 10}, 0},
      {{1 + 0x1p-30, 1}, {1 - 0x1p-30, 1}, {-0x1p-60, 2}, 0},
      {{2, 0}, {3, 0}, {6, 0}, 0},
      {{1e300, 0}, {1e300, 0}, {inf, 0}, 3},
      {{0x1p600, 0x1p600}, {0x1p600, -0x1p600}, {inf, 0}, 3},
      {{1e-200, 1e-200}, {1e-200, 1e-200}, {0, 0}, 0},
      {{3e-310, 1}, {3e-310, 1}, {-1, 6e-310}, 0},
      {{1e-300, 1}, {1e-300, 1e300}, {-1e300, 1}, 0},
      {{-0.0, 1}, {0, -1}, {1, 0}, 0},
      {{0, 3e-310}, {1.5, 3e-310}, {-0.0, 4.5e-310}, 0},
      {{inf, 0}, {1, 0}, {inf, invalid}, 0},
      {{inf, 2}, {3, 4}, {inf, inf}, 0},
      {{1.5, -2.5}, {inf, inf}, {inf, -inf}, 0},
      {{1.5, inf}, {1.5, inf}, {-inf, invalid}, 0},
      {{nan, 0}, {inf, 0}, {nan, nan}, 0},
      {{1, nan}, {2, 3}, {nan, nan}, 0},
      {{0, 0}, {inf, 1}, {invalid, invalid}, 0},
      // The smaller product breaks a tie, but only down to 2^-79 of the greater one.
      {{(1 + 0x1p-52) * 0x1p-500, 0x1p-100},
       {0x1.8p300, 0x1.8p-179},
       {(1.5 + 0x1p-52) * 0x1p-200, 0x1.8p200},
       0},
      {{(1 + 0x1p-52) * 0x1p-500, 0x1p-100},
       {0x1.8p300, 0x1.8p-180},
       {(1.5 + 0x1p-51) * 0x1p-200, 0x1.8p200},
       0},
  };
  const ozrComplexDouble a = {1, 2}, b = {3, 4};
  check_special_values("zMul", common_form(_efnzMul), a, b, products);
  // (1 + 2i)(3 - 4i) = 3 + 8 + (6 - 4)i = 11 + 2i. With the conjugate taken, it is equal operands
  // whose imaginary products cancel, so squaring 2^600 (1 + i) this way gives {inf, 0} and status
  // 3.
  const std::vector<SpecialCase<ozrComplexDouble>> by_conjugate = {
      {{1, 2}, {3, 4}, {11, 2}, 0},          {{0x1p600, 0x1p600}, {0x1p600, 0x1p600}, {inf, 0}, 3},
      {{3e-310, 1}, {3e-310, 1}, {1, 0}, 0}, {{inf, inf}, {1, -1}, {invalid, inf}, 0},
      {{inf, 2}, {3, 4}, {inf, -inf}, 0},
  };
  check_special_values("zMulByConj", common_form(_efnzMulByConj), a, b, by_conjugate);

  // The square of 1 + 2^-12 is 1 + 2^-11 + 2^-24, one bit more than a float holds. The real part
  // keeps that last term after 1 is subtracted only if the products are formed in a wider type.
  const std::vector<SpecialCase<ozrComplexFloat>> floats = {
      {{1 + 0x1p-12f, 1}, {1 + 0x1p-12f, 1}, {0x1p-11f + 0x1p-24f, 2 + 0x1p-11f}, 0},
      {{3e38f, 0}, {2, 0}, {inf_f, 0}, 3},
      {{inf_f, 2}, {3, 4}, {inf_f, inf_f}, 0},
      {{0, 0}, {inf_f, 0}, {invalid_f, invalid_f}, 0},
      {{1e-30f, 1e-30f}, {1e-30f, 1e-30f}, {0, 0}, 0},
  };
  const ozrComplexFloat a_f = {1, 2}, b_f = {3, 4};
  check_special_values("cMul", common_form(_efncMul), a_f, b_f, floats);
  check_special_values(
      "cMulByConj", common_form(_efncMulByConj), a_f, b_f,
      {{{3e38f, 3e38f}, {3e38f, 3e38f}, {inf_f, 0}, 3}, {{inf_f, 2}, {3, 4}, {inf_f, -inf_f}, 0}});
}

std::array<long double, 2> exact_quotient(std::array<long double, 2> a,
                                          std::array<long double, 2> b) {
  // The quadruple exponent range is far wider than that of doubles, so the norm neither overflows
  // nor vanishes for the sampled operands. The products in the numerators are exact for double
  // parts, so cancellation between them costs no digits. The divisor must not be zero.
  const __float128 x = a[0], y = a[1], u = b[0], v = b[1], norm = u * u + v * v;
  return {static_cast<long double>((x * u + y * v) / norm),
          static_cast<long double>((y * u - x * v) / norm)};
}

// The second place puts operands of very different sizes together. In the last check the norm
// reaches 2^1020 + 2^1020 = 2^1021, whose inverse 2^-1021 is only one step in exponent above the
// smallest normal double.
TEST(Arithmetic, AccuracyOfComplexQuotients) {
  const std::vector<Range> places[] = {
      {{-4, 4}, {-4, 4}, {-4, 4}, {-4, 4}},
      {{1e-10, 1e20}, {-1e20, -1e-10}, {1e-15, 1e10}, {1e-15, 1e10}}};
  for (const auto& place : places) {
    check_accuracy(AccuracyRow<ozrComplexDouble>{
        "zDiv", levels(ozr_efn_kernel_zDiv_ttab), exact_quotient, place, {1, 1, 1e-10}});
    check_accuracy(AccuracyRow<ozrComplexFloat>{
        "cDiv", levels(ozr_efn_kernel_cDiv_ttab), exact_quotient, place, {0.501, 0.501, 1e-2}});
  }
  // The inverse of the greatest norms is nearly subnormal.
  check_accuracy(
      AccuracyRow<ozrComplexDouble>{"zDiv",
                                    levels(ozr_efn_kernel_zDiv_ttab),
                                    exact_quotient,
                                    {{1, 2}, {1, 2}, {0x1p509, 0x1p510}, {0x1p509, 0x1p510}},
                                    {1, 1, 1e-10}});
}

// A zero divisor carries no status here, unlike in real division. Each part of the dividend is
// then divided by the real part of the divisor, so its sign counts: {-1, 2} by {-0.0, -0.0} is
// {inf, -inf}, and a zero part turns into a NaN. Among the finite overflows, those with a zero
// part have status 0 and those with four nonzero parts have 3.
TEST(Arithmetic, SpecialComplexQuotients) {
  const std::vector<SpecialCase<ozrComplexDouble>> quotients = {
      {{1, 2}, {3, 4}, {0.44, 0.08}, 0},
      {{1, 2}, {0, 0}, {inf, inf}, 0},
      {{1, 2}, {-0.0, 0}, {-inf, -inf}, 0},
      {{-1, 2}, {-0.0, -0.0}, {inf, -inf}, 0},
      {{0, 0}, {0, 0}, {invalid, invalid}, 0},
      {{1, 0}, {0, 0}, {inf, invalid}, 0},
      {{0, 2}, {0, 0}, {invalid, inf}, 0},
      {{3, 4}, {0, 2}, {2, -1.5}, 0},
      {{0, 4}, {0, 2}, {2, 0}, 0},
      {{3, 0}, {0, 2}, {0, -1.5}, 0},
      {{-3, 0}, {0, 2}, {0, 1.5}, 0},
      {{3, 4}, {2, 0}, {1.5, 2}, 0},
      {{0, 4}, {2, 0}, {0, 2}, 0},
      {{-0.0, 4}, {-2, 0}, {0, -2}, 0},
      {{0, 0}, {2, 3}, {0, 0}, 0},
      {{-0.0, -0.0}, {2, 3}, {-0.0, 0}, 0},
      {{1, 0}, {2, 3}, {2 / 13.0, -3 / 13.0}, 0},
      {{inf, 1}, {2, 3}, {inf, -inf}, 0},
      {{inf, inf}, {2, 3}, {inf, -inf}, 0},
      {{inf, nan}, {2, 3}, {inf, -inf}, 0},
      {{inf, 1}, {0, 3}, {invalid, -inf}, 0},
      {{1, 2}, {inf, 3}, {0, 0}, 0},
      {{-1, 2}, {inf, 3}, {-0.0, 0}, 0},
      {{1, 2}, {3, -inf}, {-0.0, 0}, 0},
      {{1, 2}, {inf, nan}, {0, 0}, 0},
      {{1, 2}, {nan, inf}, {0, -0.0}, 0},
      {{largest, largest}, {inf, inf}, {0, 0}, 0},
      {{inf, 1}, {inf, 1}, {invalid, invalid}, 0},
      {{nan, 1}, {0, 0}, {nan, nan}, 0},
      {{inf, nan}, {0, 0}, {inf, nan}, 0},
      {{1e300, 0}, {1e-300, 1e-300}, {inf, -inf}, 0},
      {{1, 2}, {0x1p-1074, 0}, {inf, inf}, 0},
      {{1e300, 2e300}, {3e-300, 4e-300}, {inf, inf}, 3},
      {{1e300, 1e300}, {1e-10, 1e-10}, {inf, 0}, 3},
      {{1, 1}, {1e200, 1e200}, {1e-200, 0}, 0},
  };
  const ozrComplexDouble a = {1, 2}, b = {3, 4};
  check_special_values("zDiv", common_form(_efnzDiv), a, b, quotients);

  // Squaring 1e-30 or 1e30 leaves the float range, yet both quotients must be exactly 1. Overflow
  // is reported here even though the divisor has a zero part, which differs from the doubles.
  const std::vector<SpecialCase<ozrComplexFloat>> floats = {
      {{1, 0}, {0, 0}, {inf_f, invalid_f}, 0},
      {{0, 0}, {0, 0}, {invalid_f, invalid_f}, 0},
      {{3e38f, 3e38f}, {1e-5f, 0}, {inf_f, inf_f}, 3},
      {{3e38f, 3e38f}, {inf_f, inf_f}, {0, 0}, 0},
      {{1, 2}, {-inf_f, 0}, {-0.0f, -0.0f}, 0},
      {{1e-30f, 0}, {1e-30f, 0}, {1, 0}, 0},
      {{1e30f, 0}, {1e30f, 0}, {1, 0}, 0},
  };
  const ozrComplexFloat a_f = {1, 2}, b_f = {3, 4};
  check_special_values("cDiv", common_form(_efncDiv), a_f, b_f, floats);
  // The _11 variant must return the same values for the same rows but never sets a status, so the
  // table is copied with each status cleared.
  auto silent = floats;
  for (auto& test : silent) test.status = 0;
  check_special_values("cDiv, fastest", common_form(_efncDiv_11), a_f, b_f, silent);
}

/// Complex quotients run under the caller's register: rounded down, 0 - 0 is -0.
TEST(Arithmetic, QuotientsOfZeroFollowTheCallersRounding) {
  // One divisor has two nonzero parts and the other lies on the real axis. In both cases the real
  // part is a sum of positive zeros, which stays +0 in any rounding mode, while the imaginary part
  // is a difference of zeros.
  const ozrComplexDouble zero = {0, 0}, divisors[] = {{2, 3}, {2, 0}};
  for (const auto& divisor : divisors) {
    ozrComplexDouble r;
    _mm_setcsr(0x3F80);  // down
    _efnzDiv(1, &zero, &divisor, &r);
    _mm_setcsr(0x1F80);
    EXPECT_FALSE(std::signbit(r.re));
    EXPECT_TRUE(std::signbit(r.im));
  }
}

/// An element may differ in its last digit beside one that is computed in another way.
TEST(Arithmetic, QuotientsGoInPairs) {
  // The imaginary part of the tested quotient is (69 - 97 * 68) / (69^2 + 68^2) = -6527 / 9385,
  // which is inexact and so can show a change of method in its last digit.
  const ozrComplexDouble tested = {97, 1}, by = {69, 68}, zero_part = {1, 0}, other = {3, 4};
  const auto imaginary_part = [&](std::vector<ozrComplexDouble> a,
                                  std::vector<ozrComplexDouble> b) {
    std::vector<ozrComplexDouble> r(a.size());
    _efnzDiv(static_cast<int32_t>(a.size()), a.data(), b.data(), r.data());
    return r[0].im;
  };
  const double alone = imaginary_part({tested}, {by});
  // Ordinary neighbours leave the digit alone. A neighbour with a zero part changes it when four
  // elements are given but not when three are, so the result depends on the count as well as on
  // the neighbour.
  EXPECT_EQ(imaginary_part({tested, other, other, other}, {by, other, other, other}), alone);
  EXPECT_NE(imaginary_part({tested, zero_part, other, other}, {by, other, other, other}), alone);
  EXPECT_EQ(imaginary_part({tested, zero_part, other}, {by, other, other}), alone);
}

// The second parameter is ignored; it is there because the accuracy check passes two operands to
// its reference. hypotl scales internally, so large parts do not overflow.
template <class Real>
auto modulus(std::array<Real, 2> z, std::array<Real, 2>) {
  return std::array{hypotl(z[0], z[1])};
}

// The first place covers the four quadrants, the second spreads the two parts over 35 powers of
// ten with a negative imaginary part. atan2l takes the imaginary part first.
TEST(Arithmetic, AccuracyOfModuliAndArguments) {
  const std::vector<Range> places[] = {{{-4, 4}, {-4, 4}}, {{1e-15, 1e20}, {-1e20, -1e-15}}};
  const auto argument = [](std::array<long double, 2> z, std::array<long double, 2>) {
    return std::array{atan2l(z[1], z[0])};
  };
  for (const auto& place : places) {
    check_accuracy(AccuracyRow<ozrComplexDouble, double>{"zAbs",
                                                         levels(ozr_efn_kernel_zAbs_ttab),
                                                         modulus<long double>,
                                                         place,
                                                         {1.5, 0.51, 0x1p-52}});
    check_accuracy(AccuracyRow<ozrComplexFloat, float>{"cAbs",
                                                       levels(ozr_efn_kernel_cAbs_ttab),
                                                       modulus<long double>,
                                                       place,
                                                       {1.5, 0.51, 0x1p-11}});
    check_accuracy(AccuracyRow<ozrComplexDouble, double>{
        "zArg", levels(ozr_efn_kernel_zArg_ttab), argument, place, {3.6, 0.75, 0x1p-28}});
    check_accuracy(AccuracyRow<ozrComplexFloat, float>{
        "cArg", levels(ozr_efn_kernel_cArg_ttab), argument, place, {3, 0.8, 0x1p-12}});
  }
}

// An infinite part outweighs a NaN in the other. The squares of 1e308 overflow although the
// modulus 1.41e308 does not, and the 3-4-5 row in units of 2^-1074 must be exact though its
// squares vanish. A modulus that is really too large becomes infinite with status 0.
TEST(Arithmetic, SpecialModuli) {
  const std::vector<SpecialCase<ozrComplexDouble, double>> doubles = {
      {{0, -0.0}, {}, 0, 0},
      {{3, -4}, {}, 5, 0},
      {{inf, nan}, {}, inf, 0},
      {{nan, -inf}, {}, inf, 0},
      {{-nan, 1}, {}, -nan, 0},
      {{1e308, 1e308}, {}, 1.4142135623730951e308, 0},
      {{largest, largest}, {}, inf, 0},
      {{-0x3p-1074, 0x4p-1074}, {}, 0x5p-1074, 0},
      {{0x1p33, 0}, {}, 0x1p33, 0},
  };
  const std::vector<SpecialCase<ozrComplexFloat, float>> floats = {
      {{0, -0.0f}, {}, 0, 0},
      {{inf_f, nan_f}, {}, inf_f, 0},
      {{nan_f, 1}, {}, nan_f, 0},
      {{3e38f, 3e38f}, {}, inf_f, 0},
      {{3e-20f, 4e-20f}, {}, 5e-20f, 0},
      {{0x3p-149f, 0x4p-149f}, {}, 0x5p-149f, 0},
      {{3e30f, 4e30f}, {}, 5e30f, 0},
  };
  const ozrComplexDouble ordinary = {1, 2};
  const ozrComplexFloat ordinary_f = {1, 2};
  // Each level runs the same table, so even the least accurate one has to get these values right.
  for (const auto& level : levels(ozr_efn_kernel_zAbs_ttab))
    check_special_values("zAbs", level, ordinary, ordinary, doubles);
  for (const auto& level : levels(ozr_efn_kernel_cAbs_ttab))
    check_special_values("cAbs", level, ordinary_f, ordinary_f, floats);
}

// The sign of a zero imaginary part picks the side of the negative axis: {-1, 0} gives pi and
// {-0.0, -0.0} gives -pi. Two infinite parts count as a diagonal, hence -3 pi / 4.
TEST(Arithmetic, SpecialArguments) {
  constexpr double pi = 3.141592653589793;
  const std::vector<SpecialCase<ozrComplexDouble, double>> cases = {
      {{1, -0.0}, {}, -0.0, 0},
      {{-1, 0}, {}, pi, 0},
      {{0, 0}, {}, 0, 0},
      {{-0.0, -0.0}, {}, -pi, 0},
      {{0, -5}, {}, -pi / 2, 0},
      {{-inf, 1}, {}, pi, 0},
      {{-inf, -inf}, {}, -2.356194490192345, 0},
      {{1, inf}, {}, pi / 2, 0},
      {{1, nan}, {}, nan, 0},
      {{-1e300, 1e-320}, {}, pi, 0},
  };
  // The float table is derived by conversion. In the last row -1e300 becomes -inf and 1e-320
  // becomes 0, which is still the upper side of the negative axis, so pi remains the answer.
  std::vector<SpecialCase<ozrComplexFloat, float>> floats;
  for (const auto& test : cases)
    floats.push_back({{static_cast<float>(test.a.re), static_cast<float>(test.a.im)},
                      {},
                      static_cast<float>(test.expected),
                      0});
  const ozrComplexDouble ordinary = {1, 2};
  const ozrComplexFloat ordinary_f = {1, 2};
  for (const auto& level : levels(ozr_efn_kernel_zArg_ttab))
    check_special_values("zArg", level, ordinary, ordinary, cases);
  for (const auto& level : levels(ozr_efn_kernel_cArg_ttab))
    check_special_values("cArg", level, ordinary_f, ordinary_f, floats);

  // pi / 4 rounds to 0x3F490FDB as a float. The _21 variant is pinned to the neighbour one step
  // below, so a change in either method shows up.
  const ozrComplexFloat diagonal = {1, 1};
  float low, high;
  _efncArg_21(1, &diagonal, &low);
  _efncArg(1, &diagonal, &high);
  EXPECT_EQ(ozr::bits(low), 0x3F490FDAu);
  EXPECT_EQ(ozr::bits(high), 0x3F490FDBu);
}

// Without flushing, 2^-1074 * 2^1000 = 2^-74, the modulus 1.41 * 2^-1074 rounds to one unit, and
// the angle is pi / 4. With flushing both parts count as 0, so all three results are 0. The first
// comparison has to precede the FlushMode object.
TEST(Arithmetic, FlushedPartsAreZeros) {
  const ozrComplexDouble tiny = {0x1p-1074, 0x1p-1074}, large = {0x1p1000, 0};
  const auto results = [&] {
    ozrComplexDouble product;
    double modulus, angle;
    _efnzMul(1, &tiny, &large, &product);
    _efnzAbs(1, &tiny, &modulus);
    _efnzArg(1, &tiny, &angle);
    return std::array{product.re, modulus, angle};
  };
  EXPECT_EQ(results(), (std::array{0x1p-74, 0x1p-1074, 0.7853981633974483}));
  const FlushMode flushing;
  EXPECT_EQ(results(), (std::array{0.0, 0.0, 0.0}));
}

/// The low halves of the smallest normal parts are subnormal, and so are the last digits of small
/// products, which break ties.
TEST(Arithmetic, FlushingSparesNormalParts) {
  // near_half * tiny is (2 + 3 * 2^-52 - 2^-103) * 2^-947. Its first two terms lie midway between
  // two doubles, and the last, 2^-1050, decides for the lower one. That term is subnormal, so a
  // method that lets it be flushed rounds up to the even neighbour.
  const double small = 0x1.123456789ABCDp-1020, near_half = 1 + 0x1p-51,
               tiny = 0x1.FFFFFFFFFFFFFp-947;
  const ozrComplexDouble a = {small, small}, shift = {0x1p100, 0}, one = {1, 1},
                         beside = {near_half, 1}, by = {0, tiny};
  ozrComplexDouble product, near_tie, quotient;
  {
    const FlushMode flushing;
    _efnzMul(1, &a, &shift, &product);
    _efnzMul(1, &beside, &by, &near_tie);
  }
  // The flushing scope has closed, so the expected products are formed under the usual register.
  EXPECT_EQ(product.re, small * 0x1p100);
  EXPECT_EQ(near_tie.im, near_half * tiny);
  // Quotients run under the caller's register.
  _mm_setcsr(0x9FC0);
  // 0x9FC0 adds flushing of subnormal results and operands, 0x8000 and 0x40, to the usual 0x1F80.
  // The quotient of 1 + i by small (1 + i) is simply 1 / small, although the squares of small are
  // far below the double range.
  _efnzDiv(1, &one, &a, &quotient);
  _mm_setcsr(0x1F80);
  EXPECT_EQ(quotient.re, 1 / small);
  // The real part (1 + s) / (1 + s^2) equals 1 / s to well beyond double precision. The norms are
  // about 2^980 and 2^1006, so their inverses are normal, but digits 53 places further down fall
  // below 2^-1022 and would be flushed.
  for (const double size : {0x1.000001p490, 0x1.123456789ABCDp503}) {
    const ozrComplexDouble large = {1, size};
    _mm_setcsr(0x9FC0);
    _efnzDiv(1, &one, &large, &quotient);
    _mm_setcsr(0x1F80);
    EXPECT_EQ(quotient.re, 1 / size);
  }
}

// The callback captures nothing, so it can leave the indices only in a variable outside the test.
std::vector<int32_t> reported;

// Doubling the largest double overflows the real part at index 1 and the imaginary part at index
// 5. One overflowing part is enough for a report, and the callback then replaces both parts with 1
// and 2. Untouched elements are 1 + 1 = 2 in each part.
TEST(Arithmetic, CallbacksReplaceOverflownSums) {
  reported.clear();
  _efnSetErrorCallBack([](efnErrorContext* context) {
    EXPECT_EQ(std::string(context->name, context->name_length), "vzAdd");
    reported.push_back(context->index);
    context->r1 = 1, context->r1_im = 2;
    return 0;
  });
  std::vector<ozrComplexDouble> a(7, {1, 1}), r(7);
  a[1].re = a[5].im = largest;
  _efnzAdd(7, a.data(), a.data(), r.data());
  // The callback is removed before the checks, or later tests that overflow would still call it.
  _efnClearErrorCallBack();
  EXPECT_EQ(reported, (std::vector<int32_t>{1, 5}));
  for (int i = 0; i < 7; ++i) {
    const bool replaced = i == 1 || i == 5;
    EXPECT_EQ(r[i].re, replaced ? 1 : 2);
    EXPECT_EQ(r[i].im, 2);
  }
}

// The pattern is a NaN with its quiet bit clear. Arithmetic on it would set that bit, so the
// expected values demand that the real part is copied and the imaginary part only has its sign
// flipped.
TEST(Arithmetic, ConjugatesFlipOneBit) {
  const double signalling = ozr::from_bits<double>(0x7FF0000000000001);
  const ozrComplexDouble ordinary = {1, 2};
  check_special_values<ozrComplexDouble, ozrComplexDouble>(
      "zConj", _efnzConj, ordinary,
      {{{1, 0}, {1, -0.0}, 0}, {{signalling, signalling}, {signalling, -signalling}, 0}});
  const ozrComplexFloat ordinary_f = {1, 2};
  check_special_values<ozrComplexFloat, ozrComplexFloat>("cConj", _efncConj, ordinary_f,
                                                         {{{-0.0f, -0.0f}, {-0.0f, 0}, 0}});
}

}  // namespace
