#include <gtest/gtest.h>
#include <quadmath.h>

#include "support/vector_function.h"

using namespace test;

namespace {

#define DOUBLE_LEVELS(F) "d" #F, levels(ozr_efn_kernel_d##F##_ttab)
#define FLOAT_LEVELS(F) "s" #F, levels(ozr_efn_kernel_s##F##_ttab)

auto quad(__float128 (*f)(__float128)) {
  return [=](std::array<long double, 1> x, std::array<long double, 1>) {
    return std::array{static_cast<long double>(f(x[0]))};
  };
}
__float128 normal(__float128 x) { return erfcq(-x / M_SQRT2q) / 2; }

TEST(Special, Accuracy) {
  const AccuracyRow<double> double_rows[] = {
      {DOUBLE_LEVELS(Erf), quad(erfq), {{-6, 6}}, {2.5, 0.72, 1e-10}},
      {DOUBLE_LEVELS(Erf), quad(erfq), {{1e-200, 0.1}}, {2.5, 0.72, 1e-10}},
      {DOUBLE_LEVELS(Erfc), quad(erfcq), {{-6, 26}}, {3.5, 0.6, 1e-15}},
      {DOUBLE_LEVELS(Erfc), quad(erfcq), {{-1, 1}}, {3.5, 0.6, 1e-15}},
      {DOUBLE_LEVELS(CdfNorm), quad(normal), {{-37, 8}}, {1, 0.6, 1e-15}},
      {DOUBLE_LEVELS(CdfNorm), quad(normal), {{-1, 1}}, {1, 0.6, 1e-15}},
  };
  const AccuracyRow<float> float_rows[] = {
      {FLOAT_LEVELS(Erf), quad(erfq), {{-4, 4}}, {2, 0.6, 1.5e-4}},
      {FLOAT_LEVELS(Erf), quad(erfq), {{1e-30, 0.1}}, {2, 0.6, 1.5e-4}},
      {FLOAT_LEVELS(Erfc), quad(erfcq), {{-3, 9}}, {2, 0.6, 3e-4}},
      {FLOAT_LEVELS(CdfNorm), quad(normal), {{-12, 5}}, {2, 0.6, 1e-4}},
  };
  for (const auto& row : double_rows) check_accuracy(row);
  for (const auto& row : float_rows) check_accuracy(row);
}

/// The inverse of f at x by one Newton step in quadruple precision from an approximation r.
template <class Real>
void check_inverse(const char* name, const std::array<VectorCall<Real>, 3>& levels, Range range,
                   __float128 (*f)(__float128), __float128 (*slope)(__float128), Bounds bounds) {
  const auto reference = [=](std::array<long double, 1> x, std::array<long double, 1>) {
    __float128 r;
    double start, given = x[0];
    (f == erfq ? _efndErfInv : f == erfcq ? _efndErfcInv : _efndCdfNormInv)(1, &given, &start);
    r = start;
    for (int step = 0; step < 2; ++step) r -= (f(r) - x[0]) / slope(r);
    return std::array{static_cast<long double>(r)};
  };
  check_accuracy(AccuracyRow<Real>{name, levels, reference, {range}, bounds});
}

__float128 erf_slope(__float128 x) { return M_2_SQRTPIq * expq(-x * x); }
__float128 erfc_slope(__float128 x) { return -M_2_SQRTPIq * expq(-x * x); }
__float128 normal_slope(__float128 x) { return expq(-x * x / 2) * M_SQRT1_2q * M_2_SQRTPIq / 2; }

TEST(Special, InverseAccuracy) {
  const Bounds doubles = {3, 0.53, 1e-8}, floats = {1, 0.51, 7e-5};
  for (const Range range : {Range{-1, 1}, {1e-300, 0.1}, {0.99999, 0.9999999}}) {
    check_inverse<double>(DOUBLE_LEVELS(ErfInv), range, erfq, erf_slope, doubles);
    check_inverse<float>(FLOAT_LEVELS(ErfInv), range, erfq, erf_slope, floats);
  }
  for (const Range range : {Range{0, 2}, {1e-15, 1}, {1e-307, 1e-17}}) {
    check_inverse<double>(DOUBLE_LEVELS(ErfcInv), range, erfcq, erfc_slope, doubles);
    const Range half = {range.low / 2, range.high / 2};
    check_inverse<double>(DOUBLE_LEVELS(CdfNormInv), half, normal, normal_slope, doubles);
  }
  check_inverse<float>(FLOAT_LEVELS(ErfcInv), {1e-30, 1}, erfcq, erfc_slope, floats);
  check_inverse<float>(FLOAT_LEVELS(CdfNormInv), {1e-30, 1}, normal, normal_slope, floats);
}

}  // namespace
