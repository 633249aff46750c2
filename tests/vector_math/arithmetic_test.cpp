#include <gtest/gtest.h>
#include <xmmintrin.h>

#include "support/vector_function.h"
#include "vector_math/control/packs.h"

using namespace test;

namespace {

constexpr double inf = std::numeric_limits<double>::infinity(),
                 largest = std::numeric_limits<double>::max(), invalid = ozr::default_nan<double>,
                 nan = -invalid;
constexpr float inf_f = std::numeric_limits<float>::infinity(), invalid_f = ozr::default_nan<float>,
                nan_f = -invalid_f;

TEST(Arithmetic, RoundsToNearestWhateverTheCallerDoes) {
  const double a[] = {1, 0x1p-1074, 1e308}, b[] = {0x3p-54, 0x1p-1074, 1e308};
  double r[3];
  constexpr uint32_t toward_zero = 0x7F80;
  _mm_setcsr(toward_zero);
  _efndAdd(3, a, b, r);
  const uint32_t control = _mm_getcsr();
  _mm_setcsr(0x1F80);
  EXPECT_EQ(control, toward_zero);
  EXPECT_EQ(r[0], 1 + 0x1p-52);
  EXPECT_EQ(r[1], 0x1p-1073);
  EXPECT_EQ(r[2], inf);
  const uint32_t mode = _efnSetMode(EFN_FLUSH_ON);
  _efndAdd(3, a, b, r);
  _efnSetMode(mode | EFN_FLUSH_OFF);
  EXPECT_EQ(r[1], 0);
}

TEST(Arithmetic, Real) {
  const std::vector<SpecialCase<double>> sums = {
      {1, 2, 3, 0}, {largest, largest, inf, 0}, {inf, -inf, invalid, 0}, {-0.0, -0.0, -0.0, 0}};
  check_special_values("dAdd", common_form(_efndAdd), 1.5, 2.25, sums);
  const std::vector<SpecialCase<float>> differences = {
      {1, 2, -1, 0}, {inf_f, inf_f, invalid_f, 0}, {1, nan_f, nan_f, 0}};
  check_special_values("sSub", common_form(_efnsSub), 1.5f, 2.25f, differences);
  const std::vector<SpecialCase<double>> products = {
      {3, 2, 6, 0}, {1e-200, 1e-200, 0, 0}, {0, inf, invalid, 0}};
  check_special_values("dMul", common_form(_efndMul), 1.5, 2.25, products);
  check_special_values<double, double>(
      "dAbs", _efndAbs, -1.5,
      {{-3.5, 3.5, 0}, {-0.0, 0, 0}, {-inf, inf, 0}, {-nan, -nan, 0}, {-0x1p-1074, 0x1p-1074, 0}});
  check_special_values<float, float>("sAbs", _efnsAbs, -1.5f,
                                     {{-3.5f, 3.5f, 0}, {-0.0f, 0, 0}, {-nan_f, -nan_f, 0}});
}

TEST(Arithmetic, ComplexSumsReportOverflow) {
  const std::vector<SpecialCase<ozrComplexDouble>> sums = {
      {{largest, 0}, {largest, 0}, {inf, 0}, 3}, {{largest, nan}, {largest, 1}, {inf, nan}, 3},
      {{inf, 1}, {1, 1}, {inf, 2}, 0},           {{inf, 0}, {-inf, 0}, {invalid, 0}, 0},
      {{nan, 1}, {1, 1}, {nan, 2}, 0},
  };
  const ozrComplexDouble a = {1, 2}, b = {3, 4};
  check_special_values("zAdd", common_form(_efnzAdd), a, b, sums);
  const std::vector<SpecialCase<ozrComplexFloat>> differences = {
      {{3e38f, 0}, {-3e38f, 0}, {inf_f, 0}, 3}, {{1, inf_f}, {1, 1}, {0, inf_f}, 0}};
  const ozrComplexFloat a_f = {1, 2}, b_f = {3, 4};
  check_special_values("cSub", common_form(_efncSub), a_f, b_f, differences);
}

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
