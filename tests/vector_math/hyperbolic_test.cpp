/*
 * Checks vectorised hyperbolic functions and their inverses in double and single precision.
 * Sampled arguments are compared with long double references through tables of rows, a few
 * arguments are pinned to exact results, and limits such as infinities, NaNs, signed zeros and
 * domain ends are run with the status they must report. The limit tests index the kernel tables
 * directly, so the same cases run at three levels; where the levels return different NaNs, the
 * level index picks the expected one.
 */
#include <gtest/gtest.h>

#include "support/vector_function.h"

using namespace test;

namespace {

TEST(Hyperbolic, Accuracy) {
  // The wide intervals reach towards the ends of the range: cosh and sinh overflow a little above
  // 710.47, and tanh rounds to 1 well before 22. The narrow ones stay near zero, where a
  // difference such as exp(x) - exp(-x) would cancel its leading digits. Acosh starts at 1 and
  // atanh ends at 1 because the functions are not real beyond.
  const AccuracyRow<double> double_rows[] = {
      {DOUBLE_LEVELS(Cosh), reference(coshl), {{-710, 710}}, {2, 0.8, 1e-10}},
      {DOUBLE_LEVELS(Cosh), reference(coshl), {{-1, 1}}, {2, 0.8, 1e-10}},
      {DOUBLE_LEVELS(Sinh), reference(sinhl), {{-710, 710}}, {2, 0.8, 1e-10}},
      {DOUBLE_LEVELS(Sinh), reference(sinhl), {{-1, 1}}, {2, 0.8, 1e-10}},
      {DOUBLE_LEVELS(Sinh), reference(sinhl), {{-0.05, 0.05}}, {2, 0.8, 1e-10}},
      {DOUBLE_LEVELS(Sinh), reference(sinhl), {{1e-300, 1e-1}}, {2, 0.8, 1e-10}},
      {DOUBLE_LEVELS(Tanh), reference(tanhl), {{-22, 22}}, {2, 1, 1e-10}},
      {DOUBLE_LEVELS(Tanh), reference(tanhl), {{-1, 1}}, {2, 1, 1e-10}},
      {DOUBLE_LEVELS(Tanh), reference(tanhl), {{1e-300, 1e-1}}, {2, 1, 1e-10}},
      {DOUBLE_LEVELS(Acosh), reference(acoshl), {{1, 1e300}}, {3.5, 0.6, 1e-10}},
      {DOUBLE_LEVELS(Acosh), reference(acoshl), {{1, 2}}, {3.5, 0.6, 1e-10}},
      {DOUBLE_LEVELS(Asinh), reference(asinhl), {{-5, 5}}, {2, 0.6, 1e-10}},
      {DOUBLE_LEVELS(Asinh), reference(asinhl), {{1e-300, 1e300}}, {2, 0.6, 1e-10}},
      {DOUBLE_LEVELS(Atanh), reference(atanhl), {{-1, 1}}, {4, 0.6, 1e-10}},
      {DOUBLE_LEVELS(Atanh), reference(atanhl), {{0.59, 0.61}}, {4.3, 0.6, 1e-10}},
      {DOUBLE_LEVELS(Atanh), reference(atanhl), {{1e-300, 1e-1}}, {3, 0.6, 1e-10}},
  };
  // Floats overflow sooner, so cosh and sinh stop at 89, just short of the limit near 89.416. For
  // tanh 10 is enough: 1 - tanh(10) is about 4e-9, less than half the spacing of floats below 1.
  const AccuracyRow<float> float_rows[] = {
      {FLOAT_LEVELS(Cosh), reference(coshl), {{-89, 89}}, {2, 1, 1e-4}},
      {FLOAT_LEVELS(Cosh), reference(coshl), {{-1, 1}}, {2, 1, 1e-4}},
      {FLOAT_LEVELS(Sinh), reference(sinhl), {{-89, 89}}, {2, 1, 1e-4}},
      {FLOAT_LEVELS(Sinh), reference(sinhl), {{-1, 1}}, {2, 1, 1e-4}},
      {FLOAT_LEVELS(Tanh), reference(tanhl), {{-10, 10}}, {1.1, 0.55, 3e-4}},
      {FLOAT_LEVELS(Tanh), reference(tanhl), {{-0.2, 0.2}}, {1, 0.55, 3e-4}},
      {FLOAT_LEVELS(Acosh), reference(acoshl), {{1, 1e38}}, {1, 1, 1e-3}},
      {FLOAT_LEVELS(Acosh), reference(acoshl), {{1, 2}}, {1, 1, 1e-3}},
      {FLOAT_LEVELS(Asinh), reference(asinhl), {{-5, 5}}, {4, 1, 1e-3}},
      {FLOAT_LEVELS(Asinh), reference(asinhl), {{1e-38, 1e38}}, {4, 1, 1e-3}},
      {FLOAT_LEVELS(Atanh), reference(atanhl), {{-1, 1}}, {3, 1, 1e-3}},
  };
  for (const auto& row : double_rows) check_accuracy(row);
  for (const auto& row : float_rows) check_accuracy(row);
}

TEST(Hyperbolic, Bits) {
  // These arguments sit where a plain formula fails. Just above 1, acosh is about sqrt(2 * 2^-52)
  // = 2.1e-08; at the greatest double it is log(2x), although 2x itself overflows. The two results
  // for that argument are neighbours, since doubles near 710 lie 2^-43 apart. For tanh(19.5) the
  // distance to 1 is about 2.3e-17, which rounds away.
  check_exact<double>({
      {_efndAcosh, 1 + 0x1p-52, 2.1073424255447014e-08},
      {_efndAcosh, std::numeric_limits<double>::max(), 710.47586007394398},
      {_efndAcosh_50, std::numeric_limits<double>::max(), 710.47586007394386},
      {_efndAsinh_50, 0.5625, 0.53640417613795821},
      {_efndAtanh, 1 - 0x1p-53, 18.714973875118524},
      {_efndTanh, 0.125, 0.12435300177159621},
      {_efndTanh, 19.5, 1},
  });
}

/// The smallest normal arguments are their own results when the mode flushes subnormal numbers.
TEST(Hyperbolic, TinyArgumentsInFlushMode) {
  const FlushMode flushing;
  // A normal number, but its square is near 2^-1996 and underflows. The four functions differ from
  // x only by a term in x cubed, so the correctly rounded result is x itself.
  const double x = 0x1.dbd6d1ffd2f6cp-999;
  // Cosh and acosh are left out, as they don't return small arguments unchanged. The braced list
  // turns each table into a pointer to its first entry, so the bound 3 has to be written out.
  for (const auto& table : {ozr_efn_kernel_dSinh_ttab, ozr_efn_kernel_dTanh_ttab,
                            ozr_efn_kernel_dAsinh_ttab, ozr_efn_kernel_dAtanh_ttab})
    for (int level = 0; level < 3; ++level) {
      double r;
      table[level](1, &x, &r);
      EXPECT_EQ(r, x);
    }
  // The smallest normal float is 2^-126, so this one is subnormal, and the expected result is
  // still the argument while the flush mode is in force.
  const float subnormal = 0x1p-140f;
  float r;
  _efnsAsinh(1, &subnormal, &r);
  EXPECT_EQ(r, subnormal);
}

// Short names for the status that closes a special case; 0 there means that no error is expected.
constexpr int domain = EFN_STATUS_ERRDOM, pole = EFN_STATUS_SING, overflow = EFN_STATUS_OVERFLOW;

TEST(Hyperbolic, SpecialDoubles) {
  constexpr double infinity = std::numeric_limits<double>::infinity(), tiny = 5e-324;
  // The payload 0x1234 tells a NaN that was passed on from one that was newly made. The greatest
  // argument with a finite cosh and sinh is last, and beyond is the very next double, so the pair
  // pins the overflow limit to one step.
  const double nan = from_bits(0x7FF8000000001234u), all_ones = from_bits(0x7FFFFFFFFFFFFFFFu),
               default_nan = from_bits(0xFFF8000000000000u), last = from_bits(0x408633CE8FB9F87Du),
               beyond = std::nextafter(last, infinity);
  for (int level = 0; level < 3; ++level) {
    // Entry 1 of the tables returns other NaN bits than its neighbours for some sinh and atanh
    // arguments.
    const bool high = level == 1;
    // Overflow is reported for a finite argument only: the infinite cosh of an infinity is exact
    // and has status 0.
    check_special_values<double, double>("dCosh", ozr_efn_kernel_dCosh_ttab[level], 0.5,
                                         {{0, 1, 0},
                                          {last, 1.7976931348621744e+308, 0},
                                          {-beyond, infinity, overflow},
                                          {-infinity, infinity, 0},
                                          {nan, nan, 0}});
    // Sinh is odd, so unlike cosh it carries the sign into zero, overflow and infinity.
    check_special_values<double, double>("dSinh", ozr_efn_kernel_dSinh_ttab[level], 0.5,
                                         {{-0.0, -0.0, 0},
                                          {last, 1.7976931348621744e+308, 0},
                                          {-beyond, -infinity, overflow},
                                          {-infinity, -infinity, 0},
                                          {nan, high ? from_bits(~uint64_t{0}) : nan, 0}});
    // At 1e300 the result must be 1 without an overflow on the way, and the smallest subnormal
    // must survive.
    check_special_values<double, double>(
        "dTanh", ozr_efn_kernel_dTanh_ttab[level], 0.5,
        {{-0.0, -0.0, 0}, {-infinity, -1, 0}, {1e300, 1, 0}, {tiny, tiny, 0}, {nan, nan, 0}});
    // The domain begins at 1, so 0.5 and even -0.0 are errors. That is also why 2.0 is passed here
    // where the other functions get 0.5.
    check_special_values<double, double>("dAcosh", ozr_efn_kernel_dAcosh_ttab[level], 2.0,
                                         {{1, 0, 0},
                                          {0.5, default_nan, domain},
                                          {-0.0, default_nan, domain},
                                          {-infinity, default_nan, domain},
                                          {infinity, infinity, 0},
                                          {nan, nan, 0}});
    check_special_values<double, double>(
        "dAsinh", ozr_efn_kernel_dAsinh_ttab[level], 0.5,
        {{-0.0, -0.0, 0}, {-infinity, -infinity, 0}, {tiny, tiny, 0}, {nan, nan, 0}});
    // Only the ends -1 and 1 are poles; beyond them, infinity included, the argument is outside
    // the domain.
    check_special_values<double, double>("dAtanh", ozr_efn_kernel_dAtanh_ttab[level], 0.5,
                                         {{-0.0, -0.0, 0},
                                          {-1, -infinity, pole},
                                          {1.5, high ? all_ones : default_nan, domain},
                                          {infinity, high ? all_ones : default_nan, domain},
                                          {nan, high ? all_ones : nan, 0}});
  }
}

TEST(Hyperbolic, SpecialFloats) {
  constexpr float infinity = std::numeric_limits<float>::infinity();
  // As with doubles, last and beyond are neighbours on the two sides of the overflow limit.
  const float nan = from_bits(0x7FC01234u), default_nan = from_bits(0xFFC00000u),
              last = from_bits(0x42B2D4FCu), beyond = from_bits(0x42B2D4FDu);
  for (int level = 0; level < 3; ++level) {
    check_special_values<float, float>(
        "sCosh", ozr_efn_kernel_sCosh_ttab[level], 0.5f,
        {{-beyond, infinity, overflow}, {-infinity, infinity, 0}, {nan, nan, 0}});
    // No exact value is demanded at the limit, only a finite one, so the kernel is called
    // directly.
    float r;
    ozr_efn_kernel_sCosh_ttab[level](1, &last, &r);
    EXPECT_LT(r, infinity);
    check_special_values<float, float>("sSinh", ozr_efn_kernel_sSinh_ttab[level], 0.5f,
                                       {{-0.0f, -0.0f, 0},
                                        {-beyond, -infinity, overflow},
                                        {-infinity, -infinity, 0},
                                        {nan, nan, 0}});
    // The last argument is a signalling NaN. Setting its quiet bit, 0x00400000, turns 0x7F801234
    // into 0x7FC01234, which is the expected nan with the payload kept.
    check_special_values<float, float>(
        "sTanh", ozr_efn_kernel_sTanh_ttab[level], 0.5f,
        {{-0.0f, -0.0f, 0}, {-infinity, -1, 0}, {1e30f, 1, 0}, {from_bits(0x7F801234u), nan, 0}});
    // Level 2 answers arguments below 1 with the default NaN, the other two with a positive NaN
    // that has all its fraction bits set.
    const float below_one = level == 2 ? default_nan : from_bits(0x7FFFFFFFu);
    check_special_values<float, float>("sAcosh", ozr_efn_kernel_sAcosh_ttab[level], 5.0f,
                                       {{1, 0, 0},
                                        {0.5f, below_one, domain},
                                        {-infinity, below_one, domain},
                                        {infinity, infinity, 0},
                                        {nan, nan, 0}});
    check_special_values<float, float>(
        "sAsinh", ozr_efn_kernel_sAsinh_ttab[level], 5.0f,
        {{-0.0f, -0.0f, 0}, {-infinity, -infinity, 0}, {nan, nan, 0}});
    // Unlike the doubles, floats give the same NaN for a domain error at each of the three levels.
    check_special_values<float, float>("sAtanh", ozr_efn_kernel_sAtanh_ttab[level], 0.5f,
                                       {{-0.0f, -0.0f, 0},
                                        {-1, -infinity, pole},
                                        {1.5f, default_nan, domain},
                                        {infinity, default_nan, domain},
                                        {nan, nan, 0}});
  }
}

}  // namespace
