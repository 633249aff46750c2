// A cubic spline through a few points, its values and slopes between them, and its integral.
//
// > s(0.5) = 0.664062, s'(0.5) = 1.10938
// > s(1) = 1, s'(1) = 0.125
// > s(2) = 0.3125, s'(2) = -1
// > s(3.5) = 0.789062, s'(3.5) = 2.14062
// > integral from 0 to 4: 2.21875
#include <cstdio>
#include <vector>

#include "ozr_data_fitting.h"
#include "ozr_threads.h"

int main() {
  const std::vector<double> x = {0, 1, 3, 4}, y = {0, 1, 0, 2};
  std::vector<double> coefficients(4 * (x.size() - 1));
  // If no task can be made, the calls below answer with a status.
  DFTask1D* task = nullptr;
  ozr_df_kernel_dNewTask1D(&task, static_cast<int64_t>(x.size()), x.data(), DF_GENERAL, 1, y.data(),
                           DF_DEFAULT_LAYOUT, 0);
  ozr_df_kernel_dEditPPSpline1D(task, 4, DF_PLAIN, DF_FREE_END, nullptr, 0, nullptr,
                                coefficients.data(), DF_DEFAULT_LAYOUT);
  int32_t status = ozr_df_kernel_dDFNaturalCubicSpline1D(task, 0, 0, &ozr_threads::all);

  const std::vector<double> sites = {0.5, 1, 2, 3.5};
  const int32_t orders[] = {1, 1};  // the value and the first derivative
  std::vector<double> r(2 * sites.size());
  if (status == DF_OK)
    status = ozr_df_kernel_dDFInterpolate1D(
        task, 0, 0, static_cast<int64_t>(sites.size()), sites.data(), DF_SORTED_SITES, 2, orders,
        nullptr, r.data(), DF_ORDERS_TOGETHER, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
        nullptr, nullptr, nullptr, &ozr_threads::all);

  const double from = 0, to = 4;
  double integral = 0;
  if (status == DF_OK)
    status = ozr_df_kernel_dDFIntegrate1D(task, 0, 1, &from, 0, &to, 0, nullptr, nullptr, &integral,
                                          0, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                                          nullptr, nullptr, &ozr_threads::all);
  ozr_df_kernel_DeleteTask(&task);
  if (status != DF_OK) {
    std::printf("status %d\n", status);
    return 1;
  }

  for (size_t i = 0; i < sites.size(); ++i)
    std::printf("s(%g) = %g, s'(%g) = %g\n", sites[i], r[2 * i], sites[i], r[2 * i + 1]);
  std::printf("integral from %g to %g: %g\n", from, to, integral);
}
