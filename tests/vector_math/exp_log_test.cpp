/*
 * Checks the exponential and logarithm kernels in double and float at three accuracy levels. Error
 * limits over ranges, exact result bits, and values with their statuses at special arguments are
 * written as rows and handed to the check functions of the support header. The special cases run
 * through the kernel tables slot by slot, and rows whose expectation depends on the slot are built
 * inside that loop. A last test repeats the critical ends of the range while subnormal numbers are
 * flushed.
 */
#include <gtest/gtest.h>

#include "support/vector_function.h"

using namespace test;

namespace {

constexpr double infinity = std::numeric_limits<double>::infinity();
constexpr float infinity_f = std::numeric_limits<float>::infinity();

TEST(ExpLog, Accuracy) {
  // Each row has the three kernels, a long double reference, the range and one limit per level.
  // The narrow ranges sit where formulas are weakest: -708.3964 is just above ln(2^-1022), the end
  // of the normal results, logarithms vanish near 1, and for tiny x a plain exp(x) - 1 would
  // cancel to 0.
  const AccuracyRow<double> double_rows[] = {
      {DOUBLE_LEVELS(Exp), reference(expl), {{-708, 709}}, {4, 0.52, 0x1p-28}},
      {DOUBLE_LEVELS(Exp), reference(expl), {{-1, 1}}, {4, 0.52, 0x1p-28}},
      {DOUBLE_LEVELS(Exp), reference(expl), {{-708.3964, -708.396}}, {4, 0.52, 0x1p-28}},
      {DOUBLE_LEVELS(Expm1), reference(expm1l), {{-40, 709}}, {3, 0.6, 0x1p-30}},
      {DOUBLE_LEVELS(Expm1), reference(expm1l), {{-1, 1}}, {3, 0.6, 0x1p-30}},
      {DOUBLE_LEVELS(Expm1), reference(expm1l), {{1e-300, 1e-2}}, {3, 0.6, 0x1p-30}},
      {DOUBLE_LEVELS(Expm1), reference(expm1l), {{1e-3, 4e-3}}, {3, 0.62, 0x1p-30}},
      {DOUBLE_LEVELS(Ln), reference(logl), {{1e-320, 1e308}}, {0.6, 0.6, 0x1p-26}},
      {DOUBLE_LEVELS(Ln), reference(logl), {{0.5, 2}}, {0.6, 0.6, 0x1p-21}},
      {DOUBLE_LEVELS(Ln), reference(logl), {{0.999, 1.001}}, {0.6, 0.6, 0x1p-21}},
      {DOUBLE_LEVELS(Log10), reference(log10l), {{1e-320, 1e308}}, {0.6, 0.6, 0x1p-26}},
      {DOUBLE_LEVELS(Log10), reference(log10l), {{0.5, 2}}, {0.6, 0.6, 0x1p-21}},
      {DOUBLE_LEVELS(Log10), reference(log10l), {{0.999, 1.001}}, {0.6, 0.6, 0x1p-21}},
      {DOUBLE_LEVELS(Log1p), reference(log1pl), {{1e-300, 1e308}}, {2, 0.8, 0x1p-30}},
      {DOUBLE_LEVELS(Log1p), reference(log1pl), {{-0.9999, 2}}, {2, 0.8, 0x1p-30}},
      {DOUBLE_LEVELS(Log1p), reference(log1pl), {{-0.01, 0.01}}, {2, 0.8, 0x1p-30}},
      {DOUBLE_LEVELS(Log1p), reference(log1pl), {{4.88e-4, 4.92e-4}}, {2.6, 0.8, 0x1p-30}},
  };
  // The references are the same long double functions as for double, so their own rounding hardly
  // counts. Ranges from 1e-44 include subnormal arguments.
  const AccuracyRow<float> float_rows[] = {
      {FLOAT_LEVELS(Exp), reference(expl), {{-87, 88}}, {2, 0.55, 0x1p-12}},
      {FLOAT_LEVELS(Exp), reference(expl), {{-1, 1}}, {2, 0.55, 0x1p-12}},
      {FLOAT_LEVELS(Expm1), reference(expm1l), {{-20, 88.7}}, {0.6, 0.6, 0x1p-15}},
      {FLOAT_LEVELS(Expm1), reference(expm1l), {{-1, 1}}, {0.6, 0.6, 0x1p-15}},
      {FLOAT_LEVELS(Ln), reference(logl), {{1e-44, 1e38}}, {4, 0.9, 0x1p-10}},
      {FLOAT_LEVELS(Ln), reference(logl), {{0.5, 2}}, {4, 0.9, 0x1p-10}},
      {FLOAT_LEVELS(Ln), reference(logl), {{0.87, 0.9}}, {4, 0.9, 0x1p-10}},
      {FLOAT_LEVELS(Ln), reference(logl), {{1.333, 1.336}}, {4, 1, 0x1p-10}},
      {FLOAT_LEVELS(Log10), reference(log10l), {{1e-44, 1e38}}, {2, 0.8, 0x1p-13}},
      {FLOAT_LEVELS(Log10), reference(log10l), {{0.5, 2}}, {2, 0.8, 0x1p-13}},
      {FLOAT_LEVELS(Log10), reference(log10l), {{0.99, 1.01}}, {2, 0.8, 0x1p-13}},
      {FLOAT_LEVELS(Log10), reference(log10l), {{1.3, 1.35}}, {3, 0.8, 0x1p-13}},
      {FLOAT_LEVELS(Log1p), reference(log1pl), {{1e-30, 1e38}}, {2, 1, 0x1p-12}},
      {FLOAT_LEVELS(Log1p), reference(log1pl), {{-0.999, 2}}, {2, 1, 0x1p-12}},
  };
  for (const auto& row : double_rows) check_accuracy(row);
  for (const auto& row : float_rows) check_accuracy(row);
}

TEST(ExpLog, Bits) {
  // Pins results to the last bit, so any change to a formula or table shows even within the
  // accuracy limits. For exp(-20.25) the default entry is one unit in the last place below _50,
  // while _26 is about 20.8 million units off, a relative error near 2.7e-9.
  check_exact<double>({
      {_efndExp_50, -20.25, from_bits(0x3E1B93DE1E27CA3Cu)},
      {_efndExp, -20.25, from_bits(0x3E1B93DE1E27CA3Bu)},
      {_efndExp_26, -20.25, from_bits(0x3E1B93DE1F64B046u)},
      {_efndExpm1_50, 0.6, from_bits(0x3FEA4ECC162353DEu)},
      {_efndExpm1, 0.6, from_bits(0x3FEA4ECC162353DEu)},
      {_efndExpm1_26, 0.6, from_bits(0x3FEA4ECC1623501Fu)},
      {_efndLn_50, 0.7, from_bits(0xBFD6D3C324E13F50u)},
      {_efndLn, 0.7, from_bits(0xBFD6D3C324E13F50u)},
      {_efndLn_26, 0.7, from_bits(0xBFD6D3C324DF3DCEu)},
      {_efndLog10_50, 0.7, from_bits(0xBFC3D3D3D21CCF04u)},
      {_efndLog10, 0.7, from_bits(0xBFC3D3D3D21CCF04u)},
      {_efndLog10_26, 0.7, from_bits(0xBFC3D3D3D21B145Au)},
  });
  check_exact<float>({
      {_efnsExp_21, 0.6f, from_bits(0x3FE93B30u)},
      {_efnsExp, 0.6f, from_bits(0x3FE93B31u)},
      {_efnsExp_11, 0.6f, from_bits(0x3FE93CDAu)},
      {_efnsLn_21, 0.7f, from_bits(0xBEB69E1Cu)},
      {_efnsLn, 0.7f, from_bits(0xBEB69E1Au)},
      {_efnsLn_11, 0.7f, from_bits(0xBEB6A0E9u)},
  });
}

// A quiet NaN with a payload, a signalling one (quiet bit clear) and the negative quiet NaN that
// x86 arithmetic yields for an invalid operation. In float, nan_argument_f is exactly signalling_f
// with its quiet bit set, so it serves as the expected quieted result.
const double nan_argument = from_bits(0x7FF8000000001234u);
const double signalling = from_bits(0x7FF0000000001234u);
const double domain_nan = from_bits(0xFFF8000000000000u);
const float nan_argument_f = from_bits(0x7FC01234u);
const float signalling_f = from_bits(0x7F801234u);
const float domain_nan_f = from_bits(0xFFC00000u);

template <class T>
using Cases = std::vector<UnaryCase<T>>;

TEST(ExpLog, SpecialDoubles) {
  // Rows hold argument, result and status. 709.7827128933841 is the first double above the
  // logarithm of the largest finite number, and at -745.1332191019412 the result is half the
  // smallest subnormal and becomes 0. Infinite arguments give exact limits and no status.
  const Cases<double> exp_ends = {
      {0, 1, 0},
      {-0.0, 1, 0},
      {infinity, infinity, 0},
      {-infinity, 0, 0},
      {709.7827128933841, infinity, EFN_STATUS_OVERFLOW},
      {1e300, infinity, EFN_STATUS_OVERFLOW},
      {-745.1332191019412, 0, EFN_STATUS_UNDERFLOW},
      {-1e300, 0, EFN_STATUS_UNDERFLOW},
  };
  for (int level = 0; level < 3; ++level) {
    const auto kernel = ozr_efn_kernel_dExp_ttab[level];
    check_special_values("dExp", kernel, 0.5, exp_ends);
    // Slot 1 answers a NaN with all bits set, whereas the other two hand back the argument with
    // its payload.
    const double of_nan = level == 1 ? from_bits(~uint64_t{0}) : nan_argument;
    check_special_values("dExp", kernel, 0.5, Cases<double>{{nan_argument, of_nan, 0}});
  }
  // The last argument before overflow still gives a finite result. A subnormal result, as for
  // -740, counts as underflow although it is not 0.
  check_special_values("dExp", _efndExp, 0.5,
                       Cases<double>{{709.782712893384, 1.7976931348622732e308, 0},
                                     {-740, 4.199558e-322, EFN_STATUS_UNDERFLOW}});
  // The one-part ln 2 of the fastest level reaches the end a little earlier.
  check_special_values("dExp", _efndExp_26, 0.5, Cases<double>{{709.782712893384, infinity, 0}});

  // Small arguments return themselves, including the sign of zero. exp(-40) is about 4e-18, less
  // than half a step next to -1, so the result is exactly -1, and no underflow is reported however
  // far down the argument goes.
  const Cases<double> expm1_ends = {
      {0, 0, 0},
      {-0.0, -0.0, 0},
      {1e-300, 1e-300, 0},
      {-40, -1, 0},
      {-1000, -1, 0},
      {-infinity, -1, 0},
      {infinity, infinity, 0},
      {nan_argument, nan_argument, 0},
      {709.782712893384, 1.7976931348622732e308, 0},
      {709.7827128933841, infinity, EFN_STATUS_OVERFLOW},
  };
  for (const auto kernel : ozr_efn_kernel_dExpm1_ttab)
    check_special_values("dExpm1", kernel, 0.5, expm1_ends);

  // Both zeros are poles; -0.0 does not count as negative. A negative number is a domain error
  // even when subnormal. A signalling NaN comes back unchanged, while the float logarithms below
  // quiet it.
  const Cases<double> log_ends = {
      {1, 0, 0},
      {0, -infinity, EFN_STATUS_SING},
      {-0.0, -infinity, EFN_STATUS_SING},
      {-1, domain_nan, EFN_STATUS_ERRDOM},
      {-1e-310, domain_nan, EFN_STATUS_ERRDOM},
      {-infinity, domain_nan, EFN_STATUS_ERRDOM},
      {infinity, infinity, 0},
      {signalling, signalling, 0},
  };
  // In the braced list the arrays decay to pointers, so the number of slots is lost and has to be
  // written out.
  for (const auto& table : {ozr_efn_kernel_dLn_ttab, ozr_efn_kernel_dLog10_ttab})
    for (int level = 0; level < 3; ++level)
      check_special_values("dLn, dLog10", table[level], 0.5, log_ends);

  for (int level = 0; level < 3; ++level) {
    // Built per level because slot 2 loses the sign of -0.0. -1.0000000000000002 is the next
    // double below the pole at -1 and already a domain error. For the largest double, adding 1
    // changes nothing, so the result is its plain logarithm.
    const Cases<double> log1p_ends = {
        {0, 0, 0},
        {-0.0, level == 2 ? 0.0 : -0.0, 0},
        {1e-300, 1e-300, 0},
        {-1, -infinity, EFN_STATUS_SING},
        {-1.0000000000000002, domain_nan, EFN_STATUS_ERRDOM},
        {-infinity, domain_nan, EFN_STATUS_ERRDOM},
        {infinity, infinity, 0},
        {nan_argument, nan_argument, 0},
        {std::numeric_limits<double>::max(), 709.782712893384, 0},
    };
    check_special_values("dLog1p", ozr_efn_kernel_dLog1p_ttab[level], 0.5, log1p_ends);
  }
}

TEST(ExpLog, SpecialFloats) {
  for (int level = 0; level < 3; ++level) {
    // 88.72283935546875 is the first float past the overflow limit. exp(-103.5) is about 0.8 of
    // the smallest subnormal 0x1p-149f: slot 1 returns 0, the others that subnormal, all with the
    // same status. Only slot 2 leaves a signalling NaN unquieted.
    const Cases<float> exp_ends = {
        {0, 1, 0},
        {infinity_f, infinity_f, 0},
        {-infinity_f, 0, 0},
        {88.72283935546875f, infinity_f, EFN_STATUS_OVERFLOW},
        {88.7225f, 0x1.ffd40ap127f, 0},
        {-103.0f, 0x1p-149f, EFN_STATUS_UNDERFLOW},
        {-103.5f, level == 1 ? 0 : 0x1p-149f, EFN_STATUS_UNDERFLOW},
        {-200, 0, EFN_STATUS_UNDERFLOW},
        {signalling_f, level == 2 ? signalling_f : from_bits(0x7FC01234u), 0},
    };
    check_special_values("sExp", ozr_efn_kernel_sExp_ttab[level], 0.5f, exp_ends);
  }
  const Cases<float> expm1_ends = {
      {-0.0f, -0.0f, 0},
      {1e-30f, 1e-30f, 0},
      {-20, -1, 0},
      {-infinity_f, -1, 0},
      {infinity_f, infinity_f, 0},
      {88.72283935546875f, infinity_f, EFN_STATUS_OVERFLOW},
  };
  for (const auto kernel : ozr_efn_kernel_sExpm1_ttab)
    check_special_values("sExpm1", kernel, 0.5f, expm1_ends);

  const Cases<float> log_ends = {
      {1, 0, 0},
      {-0.0f, -infinity_f, EFN_STATUS_SING},
      {-1e-40f, domain_nan_f, EFN_STATUS_ERRDOM},
      {-infinity_f, domain_nan_f, EFN_STATUS_ERRDOM},
      {infinity_f, infinity_f, 0},
      {signalling_f, nan_argument_f, 0},
  };
  for (const auto& table : {ozr_efn_kernel_sLn_ttab, ozr_efn_kernel_sLog10_ttab})
    for (int level = 0; level < 3; ++level)
      check_special_values("sLn, sLog10", table[level], 0.5f, log_ends);

  // Here -0.0f keeps its sign in all three slots, unlike in double.
  const Cases<float> log1p_ends = {
      {-0.0f, -0.0f, 0},
      {-1, -infinity_f, EFN_STATUS_SING},
      {-2, domain_nan_f, EFN_STATUS_ERRDOM},
      {infinity_f, infinity_f, 0},
      {nan_argument_f, nan_argument_f, 0},
      {std::numeric_limits<float>::max(), 88.72283935546875f, 0},
  };
  for (const auto kernel : ozr_efn_kernel_sLog1p_ttab)
    check_special_values("sLog1p", kernel, 0.5f, log1p_ends);
}

/// When the mode flushes subnormal numbers in arithmetic, the smallest normal results keep their
/// digits, and subnormal arguments their logarithms.
TEST(ExpLog, EndsOfTheRangeInFlushMode) {
  const FlushMode flushing;
  // Both ranges begin just above ln(2^-1022), about -708.3964, so the results are the smallest
  // normal numbers. An intermediate value below that limit would be flushed and cost digits.
  for (const Range range : {Range{-708.39, -690}, {-708.3964, -708.396}}) {
    check_accuracy(
        AccuracyRow<double>{DOUBLE_LEVELS(Exp), reference(expl), {range}, {4, 0.6, 0x1p-28}});
  }
  // Both arguments are subnormal. Flushed to 0 they would give minus infinity instead of about
  // -744.44 and -713.80.
  const double x[] = {5e-324, 1e-310};
  double r[2];
  for (const auto kernel : ozr_efn_kernel_dLn_ttab) {
    kernel(2, x, r);
    EXPECT_NEAR(r[0], -744.4400719213812, 1e-6);
    EXPECT_NEAR(r[1], -713.8013788281419, 1e-6);
  }
}

}  // namespace
