/*
 * Checks vectorised arcsine, arccosine, arctangent and two-argument arctangent in both precisions.
 * Rows of intervals are compared with long double references, first in the usual mode and then,
 * for the two-argument form, with subnormal numbers flushed. Selected results are pinned exactly,
 * and one template runs the same list of end points, zeros, infinities and NaNs over the kernel
 * tables of either precision.
 */
#include <gtest/gtest.h>

#include "support/vector_function.h"

using namespace test;

namespace {

TEST(InverseTrig, Accuracy) {
  // Functions of two arguments have two intervals, one for each. Arccosine has a row next to 1
  // because its result goes to zero there, and a value formed as pi/2 minus the arcsine would lose
  // digits. The last row lies partly below 2.2e-308, where the arguments are subnormal and have
  // fewer digits.
  const AccuracyRow<double> double_rows[] = {
      {DOUBLE_LEVELS(Asin), reference(asinl), {{-1, 1}}, {3, 1.2, 0x1p-29}},
      {DOUBLE_LEVELS(Asin), reference(asinl), {{1e-300, 1e-3}}, {3, 1.2, 0x1p-29}},
      {DOUBLE_LEVELS(Acos), reference(acosl), {{-1, 1}}, {3, 1.2, 1e-9}},
      {DOUBLE_LEVELS(Acos), reference(acosl), {{0.999, 1}}, {3, 1.2, 1e-9}},
      {DOUBLE_LEVELS(Atan), reference(atanl), {{-10, 10}}, {3.3, 0.8, 2.5e-9}},
      {DOUBLE_LEVELS(Atan), reference(atanl), {{1, 1.01}}, {3.3, 0.8, 2.5e-9}},
      {DOUBLE_LEVELS(Atan), reference(atanl), {{1e-300, 1e300}}, {4, 0.8, 2.5e-9}},
      {DOUBLE_LEVELS(Atan2), reference(atan2l), {{-1, 1}, {-1, 1}}, {3, 0.8, 2.5e-9}},
      {DOUBLE_LEVELS(Atan2),
       reference(atan2l),
       {{1e-150, 1e150}, {1e-150, 1e150}},
       {4, 0.8, 2.5e-9}},
      {DOUBLE_LEVELS(Atan2),
       reference(atan2l),
       {{1e-318, 1e-300}, {1e-318, 1e-300}},
       {0.8, 0.8, 0x1p-52}},
  };
  // The last row again crosses into subnormal arguments, which for floats begin below about
  // 1.2e-38.
  const AccuracyRow<float> float_rows[] = {
      {FLOAT_LEVELS(Asin), reference(asinl), {{-1, 1}}, {3, 1.2, 0x1p-13}},
      {FLOAT_LEVELS(Acos), reference(acosl), {{-1, 1}}, {3, 1.2, 5e-5}},
      {FLOAT_LEVELS(Acos), reference(acosl), {{0.99, 1}}, {3, 1.2, 5e-5}},
      {FLOAT_LEVELS(Atan), reference(atanl), {{-10, 10}}, {4, 1, 4e-4}},
      {FLOAT_LEVELS(Atan2), reference(atan2l), {{-1, 1}, {-1, 1}}, {4, 0.8, 3e-4}},
      {FLOAT_LEVELS(Atan2), reference(atan2l), {{1e-15, 1e15}, {1e-15, 1e15}}, {4, 0.8, 3e-4}},
      {FLOAT_LEVELS(Atan2),
       reference(atan2l),
       {{1e-44, 1e-38}, {1e-44, 1e-38}},
       {0.6, 0.6, 0x1p-23}},
  };
  for (const auto& row : double_rows) check_accuracy(row);
  for (const auto& row : float_rows) check_accuracy(row);

  // Next to the smallest normal numbers nothing may get lost when the mode flushes smaller ones.
  const FlushMode flushing;
  // The arguments start just above the smallest normal double and the angles stay normal, down to
  // about 1e-22. The product of two such arguments underflows, however, so a method that needs one
  // has to scale first. FlushMode acts until the end of the test, which is why these rows come
  // last.
  check_accuracy(AccuracyRow<double>{DOUBLE_LEVELS(Atan2),
                                     reference(atan2l),
                                     {{1e-307, 1e-285}, {1e-307, 1e-285}},
                                     {3, 0.8, 2.5e-9}});
  // The same for floats: 2e-38 is only just normal, and the smallest angle is about 2e-10.
  check_accuracy(AccuracyRow<float>{
      FLOAT_LEVELS(Atan2), reference(atan2l), {{2e-38, 1e-28}, {2e-38, 1e-28}}, {3.5, 0.9, 3e-4}});
}

TEST(InverseTrig, Bits) {
  // The arcsine of 0.5 is pi/6, and both entry points must agree on its bits. The result for
  // 1e-300 is pinned with a relative error of about 2.4e-9, just inside the 2.5e-9 in the
  // arctangent rows.
  check_exact<double>({
      {_efndAsin, 0.5, from_bits(0x3FE0C152382D7366u)},
      {_efndAsin_50, 0.5, from_bits(0x3FE0C152382D7366u)},
      {_efndAtan_26, 1e-300, 9.999999975964406e-301},
  });
  // The last result is 312 units in the last place below the other two, about 1.9e-5, and is
  // expected to be exactly that.
  check_exact<float>({
      {_efnsAsin, 0.5f, from_bits(0x3F060A92u)},
      {_efnsAsin_21, 0.5f, from_bits(0x3F060A92u)},
      {_efnsAsin_11, 0.5f, from_bits(0x3F06095Au)},
  });
  // The order is a over b, so 3 and 4 give atan(0.75). With 3e-310 and 1e-320 the quotient is near
  // 3e10, and the angle falls short of pi/2 by 3.3e-11 although both arguments are subnormal.
  const struct {
    double a, b, r;
  } angles[] = {
      {3, 4, 0.6435011087932844},
      {0.4375, 1, 0.4124104415973873},
      {2.4375, 1, 1.1814796049617557},
      {3e-310, 1e-320, 1.5707963267615637},
      {5e-324, 1, 5e-324},
  };
  for (const auto& test : angles) {
    double r;
    _efndAtan2(1, &test.a, &test.b, &r);
    EXPECT_EQ(r, test.r) << test.a << ", " << test.b;
  }
}

// The tables are taken as references to arrays of three, so a table of another length does not
// compile. T must come out the same from the NaNs and from the four tables.
template <class T>
void check_ends(T nan, T default_nan, void (*const (&acos)[3])(int32_t, const T*, T*),
                void (*const (&asin)[3])(int32_t, const T*, T*),
                void (*const (&atan)[3])(int32_t, const T*, T*),
                void (*const (&atan2)[3])(int32_t, const T*, const T*, T*)) {
  constexpr T infinity = std::numeric_limits<T>::infinity();
  // The constants are rounded once to T, and beyond is the first value outside the domain of
  // arcsine and arccosine.
  const T pi = T(3.1415926535897931), pi_2 = T(1.5707963267948966),
          beyond = std::nextafter(T(1), T(2));
  for (int level = 0; level < 3; ++level) {
    // Both ends of the domain are valid; the error starts one step further.
    check_special_values<T, T>("acos", acos[level], T(0.5),
                               {{1, 0, 0},
                                {-1, pi, 0},
                                {beyond, default_nan, EFN_STATUS_ERRDOM},
                                {-infinity, default_nan, EFN_STATUS_ERRDOM},
                                {nan, nan, 0}});
    check_special_values<T, T>("asin", asin[level], T(0.5),
                               {{1, pi_2, 0},
                                {-1, -pi_2, 0},
                                {-T(0), -T(0), 0},
                                {-beyond, default_nan, EFN_STATUS_ERRDOM},
                                {infinity, default_nan, EFN_STATUS_ERRDOM},
                                {nan, nan, 0}});
    // Infinite arguments are no error here, since the arctangent tends to pi/2.
    check_special_values<T, T>(
        "atan", atan[level], T(0.5),
        {{infinity, pi_2, 0}, {-infinity, -pi_2, 0}, {-T(0), -T(0), 0}, {nan, nan, 0}});
    // A typed zero is needed for the signs below: negating the integer 0 gives plain 0, while
    // -zero is a negative zero.
    const T zero = 0, tiny = std::numeric_limits<T>::denorm_min();
    // None of these cases is an error, not even two zeros or two infinities. The sign of a zero
    // decides the side: zero over -zero gives pi, -zero over 1 stays -zero. Equal subnormal
    // arguments must still give pi/4, so their quotient may not be lost.
    check_special_values<T, T>("atan2", common_form(atan2[level]), T(0), T(1),
                               {{nan, 1, nan, 0},
                                {1, nan, nan, 0},
                                {infinity, infinity, T(0.78539816339744828), 0},
                                {-infinity, -infinity, -T(2.3561944901923448), 0},
                                {infinity, 1, pi_2, 0},
                                {1, infinity, 0, 0},
                                {-1, -infinity, -pi, 0},
                                {zero, -zero, pi, 0},
                                {-zero, -1, -pi, 0},
                                {-zero, 1, -zero, 0},
                                {-1, zero, -pi_2, 0},
                                {tiny, tiny, T(0.78539816339744828), 0}});
  }
}

TEST(InverseTrig, SpecialValues) {
  // The template argument follows from the width of the bit patterns, 64 bits here and 32 in the
  // next call.
  check_ends(from_bits(0x7FF8123400000000u), from_bits(0xFFF8000000000000u),
             ozr_efn_kernel_dAcos_ttab, ozr_efn_kernel_dAsin_ttab, ozr_efn_kernel_dAtan_ttab,
             ozr_efn_kernel_dAtan2_ttab);
  check_ends(from_bits(0x7FC01234u), from_bits(0xFFC00000u), ozr_efn_kernel_sAcos_ttab,
             ozr_efn_kernel_sAsin_ttab, ozr_efn_kernel_sAtan_ttab, ozr_efn_kernel_sAtan2_ttab);
}

}  // namespace
