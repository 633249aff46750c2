#include <gtest/gtest.h>

#include "support/vector_function.h"

using namespace test;

TEST(ExpLog, Accuracy) {
  const AccuracyRow<double> double_rows[] = {
      {"dExp",
       levels(ozr_efn_kernel_dExp_ttab),
       reference(expl),
       {{-708, 709}},
       {4, 0.52, 0x1p-28}},
      {"dExp", levels(ozr_efn_kernel_dExp_ttab), reference(expl), {{-1, 1}}, {4, 0.52, 0x1p-28}},
      {"dExpm1", levels(ozr_efn_kernel_dExpm1_ttab), reference(expm1l), {{-40, 709}}, {4, 1, 0x1p-26}},
      {"dExpm1", levels(ozr_efn_kernel_dExpm1_ttab), reference(expm1l), {{-1, 1}}, {4, 1, 0x1p-26}},
      {"dExpm1", levels(ozr_efn_kernel_dExpm1_ttab), reference(expm1l), {{1e-300, 1e-2}}, {4, 1, 0x1p-26}},
      {"dLn", levels(ozr_efn_kernel_dLn_ttab), reference(logl), {{1e-320, 1e308}}, {1, 1, 0x1p-26}},
      {"dLn", levels(ozr_efn_kernel_dLn_ttab), reference(logl), {{0.5, 2}}, {1, 1, 0x1p-21}},
      {"dLn", levels(ozr_efn_kernel_dLn_ttab), reference(logl), {{0.999, 1.001}}, {1, 1, 0x1p-21}},
      {"dLog10", levels(ozr_efn_kernel_dLog10_ttab), reference(log10l), {{1e-320, 1e308}}, {1, 1, 0x1p-26}},
      {"dLog10", levels(ozr_efn_kernel_dLog10_ttab), reference(log10l), {{0.5, 2}}, {1, 1, 0x1p-21}},
      {"dLog10", levels(ozr_efn_kernel_dLog10_ttab), reference(log10l), {{0.999, 1.001}}, {1, 1, 0x1p-21}},
  };
  const AccuracyRow<float> float_rows[] = {
      {"sExp", levels(ozr_efn_kernel_sExp_ttab), reference(expl), {{-87, 88}}, {2, 0.55, 0x1p-12}},
      {"sExp", levels(ozr_efn_kernel_sExp_ttab), reference(expl), {{-1, 1}}, {2, 0.55, 0x1p-12}},
      {"sExpm1", levels(ozr_efn_kernel_sExpm1_ttab), reference(expm1l), {{-20, 88.7}}, {2, 1, 0x1p-11}},
      {"sExpm1", levels(ozr_efn_kernel_sExpm1_ttab), reference(expm1l), {{-1, 1}}, {2, 1, 0x1p-11}},
      {"sLn", levels(ozr_efn_kernel_sLn_ttab), reference(logl), {{1e-44, 1e38}}, {4, 1, 0x1p-11}},
      {"sLn", levels(ozr_efn_kernel_sLn_ttab), reference(logl), {{0.5, 2}}, {4, 1, 0x1p-10}},
      {"sLog10", levels(ozr_efn_kernel_sLog10_ttab), reference(log10l), {{1e-44, 1e38}}, {4, 1, 0x1p-11}},
      {"sLog10", levels(ozr_efn_kernel_sLog10_ttab), reference(log10l), {{0.5, 2}}, {4, 1, 0x1p-10}},
      {"sLog10", levels(ozr_efn_kernel_sLog10_ttab), reference(log10l), {{0.99, 1.01}}, {4, 1, 0x1p-10}},
  };
  for (const auto& row : double_rows) check_accuracy(row);
  for (const auto& row : float_rows) check_accuracy(row);
}
