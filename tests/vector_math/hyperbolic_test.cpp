#include <gtest/gtest.h>

#include "support/vector_function.h"

using namespace test;

namespace {

#define DOUBLE_LEVELS(F) "d" #F, levels(ozr_efn_kernel_d##F##_ttab)
#define FLOAT_LEVELS(F) "s" #F, levels(ozr_efn_kernel_s##F##_ttab)

TEST(Hyperbolic, Accuracy) {
  const AccuracyRow<double> double_rows[] = {
      {DOUBLE_LEVELS(Cosh), reference(coshl), {{-710, 710}}, {2, 0.8, 1e-10}},
      {DOUBLE_LEVELS(Cosh), reference(coshl), {{-1, 1}}, {2, 0.8, 1e-10}},
      {DOUBLE_LEVELS(Sinh), reference(sinhl), {{-710, 710}}, {2, 0.8, 1e-10}},
      {DOUBLE_LEVELS(Sinh), reference(sinhl), {{-1, 1}}, {2, 1.3, 1e-10}},
      {DOUBLE_LEVELS(Sinh), reference(sinhl), {{1e-300, 1e-1}}, {2, 0.8, 1e-10}},
      {DOUBLE_LEVELS(Tanh), reference(tanhl), {{-22, 22}}, {2, 1, 1e-10}},
      {DOUBLE_LEVELS(Tanh), reference(tanhl), {{-1, 1}}, {2, 1, 1e-10}},
      {DOUBLE_LEVELS(Tanh), reference(tanhl), {{1e-300, 1e-1}}, {2, 1, 1e-10}},
  };
  const AccuracyRow<float> float_rows[] = {
      {FLOAT_LEVELS(Cosh), reference(coshl), {{-89, 89}}, {2, 1, 1e-4}},
      {FLOAT_LEVELS(Cosh), reference(coshl), {{-1, 1}}, {2, 1, 1e-4}},
      {FLOAT_LEVELS(Sinh), reference(sinhl), {{-89, 89}}, {2, 1, 1e-4}},
      {FLOAT_LEVELS(Sinh), reference(sinhl), {{-1, 1}}, {2, 1, 1e-4}},
      {FLOAT_LEVELS(Tanh), reference(tanhl), {{-10, 10}}, {1.1, 0.55, 3e-4}},
      {FLOAT_LEVELS(Tanh), reference(tanhl), {{-0.2, 0.2}}, {1, 0.55, 3e-4}},
  };
  for (const auto& row : double_rows) check_accuracy(row);
  for (const auto& row : float_rows) check_accuracy(row);
}

}  // namespace
