// Cell search and interpolation beside std::upper_bound, spline construction beside copying its
// input and output, and integration.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <random>
#include <vector>

#include "../tests/support/threaders.h"
#include "ozr_data_fitting.h"

namespace {

// The fixed seed makes each call start the same sequence, so runs are comparable. The values lie
// in [0, 1) and are sorted so that they can serve as breakpoints.
std::vector<double> ascending(int64_t n) {
  std::mt19937_64 random(1);
  std::uniform_real_distribution<double> spread(0, 1);
  std::vector<double> x(n);
  for (double& value : x) value = spread(random);
  std::sort(x.begin(), x.end());
  return x;
}

/// A million sites in a hundred thousand cells.
struct Search {
  // 100,001 breakpoints bound 100,000 cells. Both arrays start from the same seed, so each
  // breakpoint also occurs among the sites.
  std::vector<double> x = ascending(100001), site = ascending(1000000);
  std::vector<int32_t> cell = std::vector<int32_t>(site.size());
  DFTask1D* task = nullptr;

  explicit Search(bool sorted) {
    // Both cases hold the same sites and differ only in their order.
    if (!sorted) std::shuffle(site.begin(), site.end(), std::mt19937_64(2));
    ozr_df_kernel_dNewTask1D(&task, static_cast<int64_t>(x.size()), x.data(), DF_GENERAL, 0,
                             nullptr, 0, 0);
  }
  // The body runs before the vectors are destroyed, so the task goes before the arrays it was
  // given.
  ~Search() { ozr_df_kernel_DeleteTask(&task); }
};

void search(benchmark::State& state) {
  // One flag decides both the order of the sites and the hint below, which must agree.
  const bool sorted = state.range(0) != 0;
  Search run(sorted);
  for (auto _ : state)
    ozr_df_kernel_dDFSearch1D(run.task, 0, static_cast<int64_t>(run.site.size()), run.site.data(),
                              sorted ? DF_SORTED_SITES : 0, nullptr, run.cell.data(), nullptr,
                              nullptr, &test::serial_threader);
}
// Stores how many breakpoints are at or below each site: with breakpoints 0.1, 0.4 and 0.9, the
// site 0.5 gives 2.
void upper_bound(benchmark::State& state) {
  Search run(state.range(0) != 0);
  for (auto _ : state) {
    for (size_t i = 0; i < run.site.size(); ++i)
      run.cell[i] = static_cast<int32_t>(std::upper_bound(run.x.begin(), run.x.end(), run.site[i]) -
                                         run.x.begin());
    // Makes the compiler treat the stored cells as read, so that it can't drop the loop.
    benchmark::ClobberMemory();
  }
}
BENCHMARK(search)->ArgName("sorted")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK(upper_bound)->ArgName("sorted")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

/// A million breakpoints.
struct Spline {
  // Members are initialised in the order of declaration, so x must stay first. Four coefficients
  // for each of 999,999 cells need 3,999,996 places of the 4,000,000.
  std::vector<double> x = ascending(1000000), y = x, c = std::vector<double>(4 * x.size());
  DFTask1D* task = nullptr;

  Spline(int64_t order, int64_t bc_type) {
    // Turns y from a copy of x into x(1 - x), so 0.25 becomes 0.1875.
    for (double& value : y) value *= 1 - value;
    ozr_df_kernel_dNewTask1D(&task, static_cast<int64_t>(x.size()), x.data(), DF_GENERAL, 1,
                             y.data(), 0, 0);
    ozr_df_kernel_dEditPPSpline1D(task, order, 0, bc_type, nullptr, 0, nullptr, c.data(), 0);
  }
  ~Spline() { ozr_df_kernel_DeleteTask(&task); }
};

// The task is set up once, outside the timing; each pass computes the same coefficients into c
// again.
void linear(benchmark::State& state) {
  Spline spline(2, 0);
  for (auto _ : state) ozr_df_kernel_dDFLinearSpline1D(spline.task, 0, 0, &test::serial_threader);
}
void natural_cubic(benchmark::State& state) {
  Spline spline(4, DF_FREE_END);
  for (auto _ : state)
    ozr_df_kernel_dDFNaturalCubicSpline1D(spline.task, 0, 0, &test::serial_threader);
}
void akima_cubic(benchmark::State& state) {
  Spline spline(4, DF_NO_CONDITION);
  for (auto _ : state)
    ozr_df_kernel_dDFAkimaCubicSpline1D(spline.task, 0, 0, &test::serial_threader);
}
/// Copies breakpoints, values and the coefficients of cubic splines.
void copy(benchmark::State& state) {
  // Used only for its arrays; no spline is constructed. A pass copies six million doubles, 48 MB.
  Spline spline(4, 0);
  std::vector<double> x = spline.x, y = x, c = spline.c;
  for (auto _ : state) {
    std::copy(spline.x.begin(), spline.x.end(), x.begin());
    std::copy(spline.y.begin(), spline.y.end(), y.begin());
    std::copy(spline.c.begin(), spline.c.end(), c.begin());
    benchmark::ClobberMemory();
  }
}
BENCHMARK(linear)->Unit(benchmark::kMillisecond);
BENCHMARK(natural_cubic)->Unit(benchmark::kMillisecond);
BENCHMARK(akima_cubic)->Unit(benchmark::kMillisecond);
BENCHMARK(copy)->Unit(benchmark::kMillisecond);

/// A cubic spline of 1000 cells at a million sites, beside std::upper_bound and the polynomial.
struct Evaluation {
  // 1001 breakpoints bound 1000 cells of four coefficients, hence 4000. ascending() is merely a
  // source of numbers for c.
  std::vector<double> x = ascending(1001), c = ascending(4000), site = ascending(1000000);
  std::vector<double> r = std::vector<double>(site.size());
  DFTask1D* task = nullptr;

  explicit Evaluation(bool sorted) {
    if (!sorted) std::shuffle(site.begin(), site.end(), std::mt19937_64(2));
    ozr_df_kernel_dNewTask1D(&task, static_cast<int64_t>(x.size()), x.data(), DF_GENERAL, 0,
                             nullptr, 0, 0);
    // The task was made with a count of 0 and no values, so the number of functions is set before
    // the coefficients are attached.
    ozr_df_kernel_iEditVal(task, DF_ATTR_NY, 1);
    ozr_df_kernel_dEditPPSpline1D(task, 4, 0, 0, nullptr, 0, nullptr, c.data(), 0);
  }
  ~Evaluation() { ozr_df_kernel_DeleteTask(&task); }
};

void interpolate(benchmark::State& state) {
  Evaluation spline(state.range(0) != 0);
  const int32_t value_only = 1;
  for (auto _ : state) {
    ozr_df_kernel_dDFInterpolate1D(spline.task, 0, 0, static_cast<int64_t>(spline.site.size()),
                                   spline.site.data(), state.range(0) != 0 ? DF_SORTED_SITES : 0, 1,
                                   &value_only, nullptr, spline.r.data(), 0, nullptr, nullptr,
                                   nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                                   &test::serial_threader);
    benchmark::ClobberMemory();
  }
}
BENCHMARK(interpolate)->ArgName("sorted")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

void interpolate_by_upper_bound(benchmark::State& state) {
  Evaluation spline(state.range(0) != 0);
  // The binding must name every member of Evaluation in order, so a new member has to be added
  // here too. The names are const, which is why results go through spline.r.
  const auto& [x, c, site, r, task] = spline;
  for (auto _ : state) {
    for (size_t i = 0; i < site.size(); ++i) {
      const auto above = std::upper_bound(x.begin(), x.end(), site[i]) - x.begin();
      // The cell starts one breakpoint before the one above the site. A site below the first
      // breakpoint gives -1 and is moved to cell 0; one at or past the last gives 1000 and is
      // moved to 999.
      const auto piece = std::clamp<int64_t>(above - 1, 0, static_cast<int64_t>(x.size()) - 2);
      // The polynomial is in the distance from the left breakpoint, with the lowest power first.
      // Coefficients 1, 2, 3, 4 at t = 2 give ((4*2+3)*2+2)*2+1 = 49.
      const double t = site[i] - x[piece], *k = &c[4 * piece];
      spline.r[i] = ((k[3] * t + k[2]) * t + k[1]) * t + k[0];
    }
    benchmark::ClobberMemory();
  }
}
BENCHMARK(interpolate_by_upper_bound)
    ->ArgName("sorted")
    ->Arg(0)
    ->Arg(1)
    ->Unit(benchmark::kMillisecond);

/// From every site to the next one of a million: few cells lie between sorted ones, hundreds
/// between shuffled ones.
void integrate(benchmark::State& state) {
  Evaluation spline(state.range(0) != 0);
  const int64_t hint = state.range(0) != 0 ? DF_SORTED_SITES : 0;
  // A million sites form 999,999 neighbouring pairs. The lower limits start at site[0] and the
  // upper ones at site[1] of the same array, so n must stay one less than its size.
  const auto n = static_cast<int64_t>(spline.site.size()) - 1;
  for (auto _ : state) {
    ozr_df_kernel_dDFIntegrate1D(spline.task, 0, n, &spline.site[0], hint, &spline.site[1], hint,
                                 nullptr, nullptr, spline.r.data(), 0, nullptr, nullptr, nullptr,
                                 nullptr, nullptr, nullptr, nullptr, nullptr,
                                 &test::serial_threader);
    benchmark::ClobberMemory();
  }
}
BENCHMARK(integrate)->ArgName("sorted")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

}  // namespace
