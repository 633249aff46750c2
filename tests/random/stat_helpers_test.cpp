/*
 * Checks the chi-square functions, the covariance helpers, the log-gamma function and the scalar
 * logarithm and floor against known values, limiting inputs and refused ones. Expected numbers are
 * tabulated, follow from a matrix whose inverse has a closed form, or come back through the
 * inverse function. The tests do not depend on each other, but the log-gamma one looks at an error
 * status and at floating-point flags that outlive a call, so it clears each before the calls it
 * judges.
 */
#include <gtest/gtest.h>

#include <cfenv>
#include <cmath>
#include <limits>
#include <vector>

#include "ozr_random.h"
#include "ozr_vector_math.h"

namespace {

constexpr double infinity = std::numeric_limits<double>::infinity();
constexpr double nan = std::numeric_limits<double>::quiet_NaN();

TEST(ChiSquare, ProbabilityDensityAndQuantile) {
  const struct {
    double df, x, probability, density;
  } cases[] = {{1, 3.5, 0.93863117086059783, 0.037056184523748123},
               {2, 1, 0.39346934028736658, 0.30326532985631671},
               {5, 5, 0.58411981300449208, 0.12204152134938739},
               {7, 30, 0.99990504027491866, 4.0105572021449393e-5},
               {40, 25, 0.030594128926996579, 0.010628809089229768},
               {1000, 1010, 0.59396684905226404, 0.0086142167177086088},
               {2e+06, 1.99e+06, 2.7495803592700708e-7, 7.1649340115261005e-10},
               {4e+16, 4e+16, 0.50000000094031597, 1.4104739588693907e-9}};
  for (const auto& test : cases) {
    // Dividing by the expected value makes the tolerance relative. The density 7.16e-10 in the
    // table would pass an absolute tolerance of 1e-12 with hardly three right digits.
    EXPECT_NEAR(__rsgdChi2CDF(test.df, test.x) / test.probability, 1, 1e-12);
    EXPECT_NEAR(__rsgdChi2PDF(test.df, test.x) / test.density, 1, 1e-12);
    EXPECT_NEAR(__rsgdChi2ICDF(test.df, test.probability) / test.x, 1, 1e-11);
  }
  // The quantile goes back through the distribution function, which needs no table and reaches
  // probabilities as small as 1e-40, where again only a ratio tells anything.
  for (const double p : {1e-40, 1e-10, 0.3, 0.999999})
    for (const double df : {0.3, 1., 10., 300.})
      EXPECT_NEAR(__rsgdChi2CDF(df, __rsgdChi2ICDF(df, p)) / p, 1, 1e-11) << df << " " << p;
}

TEST(ChiSquare, EndsAtTheLimits) {
  EXPECT_EQ(__rsgdChi2CDF(3, infinity), 1);
  EXPECT_EQ(__rsgdChi2CDF(3, 0), 0);
  EXPECT_EQ(__rsgdChi2CDF(0, 3), 0);
  EXPECT_EQ(__rsgdChi2CDF(5e-324, 3), 0);  // half of it is 0
  EXPECT_LE(__rsgdChi2CDF(1e-300, 0.1), 1);
  EXPECT_EQ(__rsgdChi2CDF(infinity, 3), 0);
  EXPECT_EQ(__rsgdChi2CDF(1e17, 1e16), 0);
  EXPECT_EQ(__rsgdChi2CDF(1e16, 1e17), 1);
  EXPECT_TRUE(std::isnan(__rsgdChi2CDF(3, nan)));
  EXPECT_EQ(__rsgdChi2PDF(3, 0), 0);
  EXPECT_EQ(__rsgdChi2PDF(3, infinity), 0);
  // With 4 degrees of freedom the density is x exp(-x/2) / 4, so 1e-200 gives 0.25e-200.
  EXPECT_NEAR(__rsgdChi2PDF(4, 1e-200) / 0.25e-200, 1, 1e-12);
  EXPECT_EQ(__rsgdChi2ICDF(3, 0), 0);
  EXPECT_EQ(__rsgdChi2ICDF(3, 1), infinity);
  for (const double p : {-0.1, 1.1, nan}) EXPECT_TRUE(std::isnan(__rsgdChi2ICDF(3, p)));
}

TEST(CovarianceHelpers, InvertsWhatIsPositiveDefinite) {
  for (const int64_t n : {1, 2, 3, 4, 9}) {
    // 2 on the diagonal and 1 beside it: the inverse is (I - J/(n + 1)), J full of ones. What
    // stands below the diagonal, by columns, stays.
    std::vector<double> a(n * n, 77);
    for (int64_t j = 0; j < n; ++j)
      for (int64_t i = 0; i <= j; ++i) a[j * n + i] = i == j ? 2 : 1;
    ASSERT_EQ(__rsgdInvCov(n, a.data()), 0);
    // For n = 2 this expects 2/3 on the diagonal, -1/3 above it and the filler 77 below.
    for (int64_t j = 0; j < n; ++j)
      for (int64_t i = 0; i < n; ++i)
        EXPECT_NEAR(a[j * n + i], i > j ? 77 : (i == j) - 1. / (n + 1), 1e-14);
    std::fill(a.begin(), a.end(), 1);
    if (n > 1) { EXPECT_EQ(__rsgdInvCov(n, a.data()), -5041); }
  }
  // The NaN stands at index 12, row 0 of column 3, in the triangle that is read. The diagonal
  // entries are all 1, so it has to be noticed from beside the diagonal.
  double unknown[] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, nan, 0, 0, 1};
  EXPECT_EQ(__rsgdInvCov(4, unknown), -5041);
  EXPECT_EQ(__rsgdInvCov(0, nullptr), 0);
  EXPECT_EQ(__rsgdTestCovRank(0, nullptr), 0);
}

TEST(CovarianceHelpers, InvertsNumbersOfAnySize) {
  const auto check = [](auto invert, auto unit) {
    decltype(unit) a[] = {2 * unit, 0, 0, unit, 2 * unit, 0, unit, unit, 2 * unit};
    ASSERT_EQ(invert(3, a), 0);
    EXPECT_FLOAT_EQ(a[0] * unit, 0.75f);
    EXPECT_FLOAT_EQ(a[3] * unit, -0.25f);
  };
  // The determinant is 4 unit³, which leaves the range of float for 1e-20 and 1e20 alike. For
  // doubles, 1e-107 takes it down to subnormal numbers, and the square of 1e155 is infinite
  // already.
  for (const float unit : {1e-20f, 1e20f}) check(__rsgsInvCov, unit);
  for (const double unit : {1e-107, 1e155}) check(__rsgdInvCov, unit);
}

TEST(CovarianceHelpers, EnlargesTheDiagonalOfOthers) {
  std::vector<float> a = {-1, 0, 0, 0, 2, 0, 0, 0, 3};
  EXPECT_EQ(__rsgsTestCovRank(3, a.data()), 0);
  EXPECT_FLOAT_EQ(a[0], -0.98f);
  EXPECT_FLOAT_EQ(a[4], 2.02f);
  EXPECT_FLOAT_EQ(a[8], 3.02f);
  a.assign(9, 0);
  EXPECT_EQ(__rsgsTestCovRank(3, a.data()), -4033);

  std::vector<double> good = {2, 1, 1, 2};
  EXPECT_EQ(__rsgdTestCovRank(2, good.data()), 0);
  EXPECT_EQ(good[0], 2);
  EXPECT_EQ(good[2], 1);
  EXPECT_EQ(good[3], 2);
  for (const double variance : {0., -1e-322}) {
    double one = variance;
    EXPECT_EQ(__rsgdTestCovRank(1, &one), 0);
    EXPECT_EQ(one, 1000 * std::numeric_limits<double>::denorm_min());
  }
  double negative = -1;
  EXPECT_EQ(__rsgdTestCovRank(1, &negative), -4033);
}

TEST(LogGamma, KnownValues) {
  const double cases[][2] = {{1, 0},
                             {2, 0},
                             {-2.6, -0.11801163280539748},
                             {-2.7476826467274127, 1.733509244024501e-16},
                             {-14.99999999999923, -0.0057972644039529665},
                             {-15.5, -28.133024629191414},
                             {-17.5, -33.798585891027415},
                             {-600.5, -3244.32969497413},
                             {5e-324, 744.4400719213812},
                             {-5e-324, 744.4400719213812},
                             {-3, infinity},
                             {-0.0, infinity},
                             {-infinity, infinity},
                             {2.56e305, infinity}};
  _efnClearErrStatus();
  for (const auto& [x, expected] : cases) {
    const double r = __rsgdLGamma(x);
    // Equality comes first because infinity minus infinity is NaN. Where 0 is expected the
    // tolerance is 0 as well, so 1 and 2 must give exactly 0.
    EXPECT_TRUE(r == expected || std::fabs(r - expected) <= 0x1p-52 * std::fabs(expected))
        << x << ": " << r;
  }
  // The poles and the overflow above leave this status at 0; they show in the floating-point
  // flags, which the next loop reads.
  EXPECT_EQ(_efnGetErrStatus(), 0);
  for (const auto& [x, flag] : {std::pair{-3.0, FE_DIVBYZERO}, {1e306, FE_OVERFLOW}}) {
    std::feclearexcept(FE_ALL_EXCEPT);
    EXPECT_EQ(__rsgdLGamma(x), HUGE_VAL);
    EXPECT_NE(std::fetestexcept(flag), 0) << x;
  }
}

TEST(ScalarFunctions, KnownValues) {
  EXPECT_EQ(__rsgdLn(1), 0);
  // The logarithm of 0 is finite here: it is that of the smallest subnormal double, 2^-1074. The
  // float version gives the same number rounded to float.
  EXPECT_EQ(__rsgdLn(0), -744.4400719213812);
  EXPECT_EQ(__rsgsLn(0), -744.4400634765625f);
  EXPECT_EQ(__rsgdLn(2), 0.6931471805599453);
  for (double x = 1e-310; x < 1e308; x *= 1.37)
    ASSERT_NEAR(__rsgdLn(x), std::log(x), 0x1p-52 * std::fabs(std::log(x))) << x;
  const double floors[][2] = {{-0.5, -1},
                              {-0.0, -0.0},
                              {2.5, 2},
                              {-2.5, -3},
                              {0.99, 0.0},
                              {1e300, 1e300},
                              {0x1p51 + 0.5, 0x1p51},
                              {-3, -3},
                              {-0x1p51 - 0.5, -0x1p51 - 1}};
  for (const auto& [x, expected] : floors) {
    EXPECT_EQ(__rsgdFloor(x), expected) << x;
    // The comparison above takes -0.0 for equal to 0.0, so the sign is checked apart.
    EXPECT_EQ(std::signbit(__rsgdFloor(x)), std::signbit(expected)) << x;
  }
}

}  // namespace
