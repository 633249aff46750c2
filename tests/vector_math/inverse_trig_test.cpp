#include <gtest/gtest.h>

#include "support/vector_function.h"

using namespace test;

namespace {

#define DOUBLE_LEVELS(F) "d" #F, levels(ozr_efn_kernel_d##F##_ttab)
#define FLOAT_LEVELS(F) "s" #F, levels(ozr_efn_kernel_s##F##_ttab)

TEST(InverseTrig, Accuracy) {
  const AccuracyRow<double> double_rows[] = {
      {DOUBLE_LEVELS(Asin), reference(asinl), {{-1, 1}}, {3, 1.2, 0x1p-29}},
      {DOUBLE_LEVELS(Asin), reference(asinl), {{1e-300, 1e-3}}, {3, 1.2, 0x1p-29}},
      {DOUBLE_LEVELS(Acos), reference(acosl), {{-1, 1}}, {3, 1.2, 1e-9}},
      {DOUBLE_LEVELS(Acos), reference(acosl), {{0.999, 1}}, {3, 1.2, 1e-9}},
  };
  const AccuracyRow<float> float_rows[] = {
      {FLOAT_LEVELS(Asin), reference(asinl), {{-1, 1}}, {3, 1.2, 0x1p-13}},
      {FLOAT_LEVELS(Acos), reference(acosl), {{-1, 1}}, {3, 1.2, 5e-5}},
      {FLOAT_LEVELS(Acos), reference(acosl), {{0.99, 1}}, {3, 1.2, 5e-5}},
  };
  for (const auto& row : double_rows) check_accuracy(row);
  for (const auto& row : float_rows) check_accuracy(row);
}

}  // namespace
