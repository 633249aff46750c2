// A spline through many points with a given slope at either end, built and asked on threads.
//
// > 1000000 values, largest error 4e-14
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <vector>

#include "ozr_data_fitting.h"
#include "ozr_threads.h"
#include "ozr_vector_math.h"

int main() {
  // The sine from 0 to 10 at 5001 points. Of a uniform partition the task wants the ends only.
  const int64_t nx = 5001, sites = 1000000;
  const double ends[] = {0, 10}, slopes[] = {1, std::cos(10)};
  std::vector<double> y(nx), coefficients(4 * (nx - 1)), x(sites), r(sites), exact(sites);
  for (int64_t i = 0; i < nx; ++i) y[i] = std::sin(10.0 * i / (nx - 1));
  for (int64_t i = 0; i < sites; ++i) x[i] = std::fmod(0.6180339887498949 * i, 10);

  DFTask1D* task = nullptr;
  ozr_df_kernel_dNewTask1D(&task, nx, ends, DF_UNIFORM, 1, y.data(), DF_DEFAULT_LAYOUT, 0);
  ozr_df_kernel_dEditPPSpline1D(task, 4, DF_PLAIN, DF_FIRST_LEFT | DF_FIRST_RIGHT, slopes, 0,
                                nullptr, coefficients.data(), DF_DEFAULT_LAYOUT);
  int32_t status = ozr_df_kernel_dDFNaturalCubicSpline1D(task, 0, 0, &ozr_threads::all);
  const int32_t value_only = 1;
  if (status == DF_OK)
    status = ozr_df_kernel_dDFInterpolate1D(
        task, 0, 0, sites, x.data(), 0, 1, &value_only, nullptr, r.data(), 0, nullptr, nullptr,
        nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, &ozr_threads::all);
  ozr_df_kernel_DeleteTask(&task);
  if (status != DF_OK) return std::printf("status %d\n", status), 1;

  _efndSin(sites, x.data(), exact.data());
  double error = 0;
  for (int64_t i = 0; i < sites; ++i) error = std::max(error, std::fabs(r[i] - exact[i]));
  std::printf("%lld values, largest error %.0e\n", static_cast<long long>(sites), error);
}
