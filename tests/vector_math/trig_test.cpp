#include <gtest/gtest.h>
#include <quadmath.h>

#include "support/vector_function.h"

using namespace test;

namespace {

#define DOUBLE_LEVELS(F) "d" #F, levels(ozr_efn_kernel_d##F##_ttab)

/// The C library's long double functions are not good enough for the largest arguments.
long double sine(long double x) { return static_cast<long double>(sinq(x)); }
long double cosine(long double x) { return static_cast<long double>(cosq(x)); }

long double tangent(long double x) { return static_cast<long double>(tanq(x)); }

TEST(Trig, Accuracy) {
  const AccuracyRow<double> double_rows[] = {
      {DOUBLE_LEVELS(Sin), reference(sine), {{-100, 100}}, {4, 0.6, 1}},
      {DOUBLE_LEVELS(Sin), reference(sine), {{1e-300, 1e308}}, {4, 0.6, 1}},
      {DOUBLE_LEVELS(Sin), reference(sine), {{65530, 65570}}, {4, 0.6, 1}},
      {DOUBLE_LEVELS(Cos), reference(cosine), {{-100, 100}}, {4, 0.6, 1}},
      {DOUBLE_LEVELS(Cos), reference(cosine), {{1e-300, 1e308}}, {4, 0.6, 1}},
      {DOUBLE_LEVELS(Cos), reference(cosine), {{65530, 65570}}, {4, 0.6, 1}},
  };
  const auto sines = first_results(ozr_efn_kernel_dSinCos_ttab);
  const auto cosines = second_results(ozr_efn_kernel_dSinCos_ttab);
  const AccuracyRow<double> more[] = {
      {"dSinCos s", sines, reference(sine), {{-100, 100}}, {4, 0.6, 1}},
      {"dSinCos c", cosines, reference(cosine), {{-100, 100}}, {4, 0.6, 1}},
      {"dSinCos s", sines, reference(sine), {{1e-300, 1e308}}, {4, 1, 1}},
      {"dSinCos c", cosines, reference(cosine), {{1e-300, 1e308}}, {4, 1, 1}},
      {DOUBLE_LEVELS(Tan), reference(tangent), {{-100, 100}}, {4, 1, 0x1p-30}},
      {DOUBLE_LEVELS(Tan), reference(tangent), {{1e-300, 1e308}}, {4, 1, 0x1p-30}},
  };
  for (const auto& row : more) check_accuracy(row);
  for (const auto& row : double_rows) check_accuracy(row);
}

}  // namespace
