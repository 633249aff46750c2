/*
 * Holds the sine, cosine and tangent functions, in double and in float, to four kinds of test.
 * Accuracy hands rows of function, quad precision reference, range and bounds to check_accuracy,
 * while the tables of exact results pin single values to the last bit. A further test takes one
 * argument whose cosine almost vanishes, and the last one sends infinities, a NaN, negative zero
 * and the smallest denormal through check_ends. The combined sine and cosine kernels go through
 * the same checks as the single functions, by way of adapters that pick one of their two results.
 * The error status outlives a call, so it is cleared before the call whose status is read.
 */
#include <gtest/gtest.h>
#include <quadmath.h>

#include "support/vector_function.h"

using namespace test;

namespace {

/// The C library's long double functions are not good enough for the largest arguments.
long double sine(long double x) { return static_cast<long double>(sinq(x)); }
// The argument is widened to quad precision before the reduction by pi, and only the finished
// result is rounded to long double.
long double cosine(long double x) { return static_cast<long double>(cosq(x)); }
long double tangent(long double x) { return static_cast<long double>(tanq(x)); }

/// The worst argument that long searches found, over all floats up to 10000 and many doubles.
std::vector<Range> worst(double x) { return {{x, x}}; }

TEST(Trig, Accuracy) {
  // The kernel delivers two results for an argument. Each adapter passes on one of them, so that
  // the first can be held against sine and the second against cosine.
  const auto sines = first_results(ozr_efn_kernel_dSinCos_ttab);
  const auto cosines = second_results(ozr_efn_kernel_dSinCos_ttab);
  // The range from 65530 to 65570 has 65536, which is 2^16, inside it, so both sides of that power
  // are sampled closely. The ranges from 1e-300 to 1e308 take in nearly all magnitudes of a
  // double.
  const AccuracyRow<double> double_rows[] = {
      {DOUBLE_LEVELS(Sin), reference(sine), {{-100, 100}}, {4, 0.6, 0x1p-26}},
      {DOUBLE_LEVELS(Sin), reference(sine), {{1e-300, 1e308}}, {4, 0.6, 0x1p-26}},
      {DOUBLE_LEVELS(Sin), reference(sine), {{65530, 65570}}, {4, 0.6, 0x1p-26}},
      {DOUBLE_LEVELS(Cos), reference(cosine), {{-100, 100}}, {4, 0.6, 0x1p-26}},
      {DOUBLE_LEVELS(Cos), reference(cosine), {{1e-300, 1e308}}, {4, 0.6, 0x1p-26}},
      {DOUBLE_LEVELS(Cos), reference(cosine), {{65530, 65570}}, {4, 0.6, 0x1p-26}},
      {"dSinCos s", sines, reference(sine), {{-100, 100}}, {4, 0.6, 0x1p-26}},
      {"dSinCos c", cosines, reference(cosine), {{-100, 100}}, {4, 0.6, 0x1p-26}},
      {"dSinCos s", sines, reference(sine), {{1e-300, 1e308}}, {4, 1, 0x1p-26}},
      {"dSinCos c", cosines, reference(cosine), {{1e-300, 1e308}}, {4, 1, 0x1p-26}},
      {DOUBLE_LEVELS(Tan), reference(tangent), {{-100, 100}}, {4, 1, 0x1p-30}},
      {DOUBLE_LEVELS(Tan), reference(tangent), {{1e-300, 1e308}}, {4, 1.3, 0x1p-30}},
      {DOUBLE_LEVELS(Tan), reference(tangent), {{1e18, 1e22}}, {4, 1.3, 0x1p-30}},
      {DOUBLE_LEVELS(Sin), reference(sine), worst(0x1.df60494cf01e4p+16), {4, 0.6, 0x1p-26}, 16},
      {DOUBLE_LEVELS(Cos), reference(cosine), worst(-0x1.34bdff0ede7a4p+21), {4, 0.6, 0x1p-26}, 16},
      {DOUBLE_LEVELS(Tan),
       reference(tangent),
       worst(-0x1.4b62001c179c5p+15),
       {4.3, 1, 0x1p-26},
       16},
      {DOUBLE_LEVELS(Tan),
       reference(tangent),
       worst(-0x1.6312611c6a05ap+22),
       {1.3, 1.3, 0x1p-26},
       16},
  };
  const auto float_sines = first_results(ozr_efn_kernel_sSinCos_ttab);
  const auto float_cosines = second_results(ozr_efn_kernel_sSinCos_ttab);
  const AccuracyRow<float> float_rows[] = {
      {FLOAT_LEVELS(Sin), reference(sine), {{-100, 100}}, {4, 1, 0x1p-12}},
      {FLOAT_LEVELS(Sin), reference(sine), {{1e-30, 1e38}}, {4, 1, 0x1p-12}},
      {FLOAT_LEVELS(Cos), reference(cosine), {{-100, 100}}, {4, 1, 0x1p-12}},
      {FLOAT_LEVELS(Cos), reference(cosine), {{1e-30, 1e38}}, {4, 1, 0x1p-12}},
      {"sSinCos s", float_sines, reference(sine), {{-100, 100}}, {4, 1, 0x1p-12}},
      {"sSinCos c", float_cosines, reference(cosine), {{-100, 100}}, {4, 1, 0x1p-12}},
      {FLOAT_LEVELS(Tan), reference(tangent), {{-100, 100}}, {4, 1, 0x1p-12}},
      {FLOAT_LEVELS(Tan), reference(tangent), {{1e-30, 1e38}}, {4, 1, 0x1p-12}},
      {FLOAT_LEVELS(Sin), reference(sine), worst(0x1.1f8bccp+13), {2.5, 1, 0x1p-12}, 16},
      {FLOAT_LEVELS(Cos), reference(cosine), worst(0x1.0e874ap+13), {2.4, 1, 0x1p-12}, 16},
      {FLOAT_LEVELS(Tan), reference(tangent), worst(0x1.1a4f48p+13), {4, 1, 0x1p-12}, 16},
  };
  for (const auto& row : double_rows) check_accuracy(row);
  for (const auto& row : float_rows) check_accuracy(row);
}

/// Results to the last bit. Low accuracy takes another way for a whole block that holds a large
/// argument, which shows in the last place.
TEST(Trig, Bits) {
  // Only element 3 differs between calls and only element 0 is returned, so a changed result can
  // come only from the way taken for the whole block, not from the argument itself.
  const auto cosine_beside = [](double x, double neighbour) {
    std::vector<double> a(16, x), r(16);
    a[3] = neighbour;
    _efndCos_50(16, a.data(), r.data());
    return r[0];
  };
  // The two patterns end in 8B and 8C, one unit in the last place apart, for the same argument 1.
  EXPECT_EQ(cosine_beside(1, 1), from_bits(0x3FE14A280FB5068Bu));
  EXPECT_EQ(cosine_beside(1, 1e22), from_bits(0x3FE14A280FB5068Cu));

  // These are the results the functions give, not the correctly rounded ones. The cosines of
  // -8388608 and 8388608 differ in the last digit although cosine is even, and _efndCos_26 gives 1
  // + 6.05e-9 at 0, which is still below 2^-26, about 1.49e-8.
  check_exact<double>({
      {_efndCos_50, 1e22, 0.523214785395139},
      {_efndSin_50, 1e22, -0.8522008497671888},
      {_efndSin_50, 1e300, -0.8178819121159085},
      {_efndSin_50, 16777216.0, -0.7795636732177779},
      {_efndCos_50, -8388608.0, -0.9017546737587592},
      {_efndCos_50, 8388608.0, -0.9017546737587593},
      {_efndCos, 65550.5, -0.39081190116802494},
      {_efndCos_26, 0, 1.0000000060538703},
      {_efndSin_26, 5.3193726483265414e255, 1},
      {_efndTan_50, 0.7853981633974483, 0.9999999999999999},
      {_efndTan_26, 0.7853981633974483, 0.9999999999779128},
      {_efndTan_50, 1.5707963267948966, 1.633123935319537e16},
      {_efndTan_26, 1.5707963267948966, 1.633123935283468e16},
  });
  // At 10000 the two levels give different bits, and at the next float, 10000.001f, the same bits,
  // so results are pinned on both sides of that step. The tangent is negative because the float
  // 1.5707963705 lies just above pi/2.
  check_exact<float>({
      {_efnsCos_11, 0, from_bits(0x3F800473u)},
      {_efnsCos_21, 0, from_bits(0x3F800000u)},
      {_efnsCos_11, 10000, from_bits(0xBF73BA2Fu)},
      {_efnsCos_21, 10000, from_bits(0xBF73C074u)},
      {_efnsCos_11, 10000.001f, from_bits(0xBF73ACDDu)},
      {_efnsCos_21, 10000.001f, from_bits(0xBF73ACDDu)},
      {_efnsCos_11, 1, from_bits(0x3F0A555Fu)},
      {_efnsCos_21, 1, from_bits(0x3F0A5140u)},
      {_efnsCos_21, 3.4e38f, from_bits(0x3F7841CAu)},
      {_efnsTan, 1.5707963705062866f, from_bits(0xCBAE8A4Au)},
  });
}

/// The double argument that comes nearest to a multiple of pi/2.
TEST(Trig, NearestToAQuarterTurn) {
  // The integer is below 2^53, so it and the scaling by 2^797 are exact.
  const double x = std::ldexp(6381956970095103.0, 797);
  double r;
  for (const auto cosine : {_efndCos, _efndCos_50, _efndCos_26}) {
    cosine(1, &x, &r);
    // Dividing by the expected value turns the tolerance into a relative one. Compared directly, a
    // result of 0 would pass, since 4.7e-19 is far below 1e-15.
    EXPECT_NEAR(r / -4.687165924254624e-19, 1, 1e-15);
  }
}

// One function at its three accuracy levels, with the symmetry that decides what check_ends
// expects of it near zero.
template <class T>
struct Periodic {
  const char* name;
  std::array<VectorCall<T>, 3> levels;
  bool odd;
};

template <class T>
void check_ends(const std::vector<Periodic<T>>& functions, T nan, T default_nan) {
  constexpr T infinity = std::numeric_limits<T>::infinity();
  for (const auto& [name, levels, odd] : functions)
    for (const auto& level : levels) {
      // Either infinity must give default_nan and a domain error.
      check_special_values<T, T>(name, level, T(0.5), T(0),
                                 {{infinity, 0, default_nan, EFN_STATUS_ERRDOM},
                                  {-infinity, 0, default_nan, EFN_STATUS_ERRDOM}},
                                 Neighbours::move);
      T r;
      // Without this, a status left by an earlier call could be taken for one raised by the NaN. A
      // NaN argument must pass through without any error.
      _efnClearErrStatus();
      level(1, &nan, &nan, &r);
      EXPECT_TRUE(std::isnan(r));
      EXPECT_EQ(_efnGetErrStatus(), 0);
      const T zero = -T(0), tiny = std::numeric_limits<T>::denorm_min();
      level(1, &zero, &zero, &r);
      // An odd function keeps the sign of -0, while cosine gives 1, whose sign bit is clear.
      EXPECT_EQ(std::signbit(r), odd) << name;
      level(1, &tiny, &tiny, &r);
      // An odd function must return the smallest denormal unchanged, so flushing it to zero fails
      // here.
      if (odd) { EXPECT_EQ(r, tiny) << name; }
    }
}

// The NaN passed in is quiet and carries the payload 0x1234. The one expected for infinities has
// its sign bit set, as x86 makes it for invalid operations.
TEST(Trig, SpecialValues) {
  check_ends<double>({{DOUBLE_LEVELS(Sin), true},
                      {DOUBLE_LEVELS(Cos), false},
                      {"dSinCos s", first_results(ozr_efn_kernel_dSinCos_ttab), true},
                      {"dSinCos c", second_results(ozr_efn_kernel_dSinCos_ttab), false},
                      {DOUBLE_LEVELS(Tan), true}},
                     from_bits(0x7FF8000000001234u), from_bits(0xFFF8000000000000u));
  check_ends<float>({{FLOAT_LEVELS(Sin), true},
                     {FLOAT_LEVELS(Cos), false},
                     {"sSinCos s", first_results(ozr_efn_kernel_sSinCos_ttab), true},
                     {"sSinCos c", second_results(ozr_efn_kernel_sSinCos_ttab), false},
                     {FLOAT_LEVELS(Tan), true}},
                    from_bits(0x7FC01234u), from_bits(0xFFC00000u));
}

}  // namespace
