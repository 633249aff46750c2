// Robust estimates, and distances beside the bare matrix multiply of their size.
#include <benchmark/benchmark.h>
#include <dlfcn.h>

#include "../tests/support/statistics.h"
#include "../tests/support/threaders.h"

namespace {

using test::Data;
using test::normal_numbers;

/// 100,000 observations of 50 variables.
constexpr int64_t p = 50, n = 100000, none = 0;
// The benchmark argument is an index into this array, so the order must match the name
// by_variable: 0 is by observation, 1 by variable.
constexpr int64_t storages[] = {RSG_SS_BY_OBSERVATION, RSG_SS_BY_VARIABLE};

void distances(benchmark::State& state) {
  // Two doubles for each value, here ten million or 80 MB, allocated before the timing starts.
  const int64_t work_size = 2 * p * n;
  Data<double> data(p, n, storages[state.range(0)], normal_numbers<double>(p * n));
  const std::vector<double> mean(p), inverse = normal_numbers<double>(p * p);
  std::vector<double> work(work_size), distances(n);
  // The task takes pointers even to single numbers, so the locals it points to must live until the
  // loop ends.
  rsgSSTask& task = data.task;
  // The range runs from 0 to n, which covers all the observations.
  task.distance_first = &none, task.distance_end = &n;
  task.distance_mean = mean.data(), task.distance_inverse_cov = inverse.data();
  task.distances = distances.data();
  task.distance_work = work.data(), task.distance_work_size = &work_size;
  for (auto _ : state) _rsgdSSMahDistance(&task, 0, 0, nullptr);
}
BENCHMARK(distances)->ArgName("by_variable")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

// Multiplies a p by p matrix by a p by n one, 50 * 50 * 100,000 = 250 million multiply-adds.
void matrix_multiply(benchmark::State& state) {
  using Gemm = void(const char*, const char*, const int64_t*, const int64_t*, const int64_t*,
                    const double*, const double*, const int64_t*, const double*, const int64_t*,
                    const double*, double*, const int64_t*, int32_t, int32_t);
  void* const layer = dlopen("libozr_sequential.so", RTLD_NOW);
  // A library that can't be loaded and a name that isn't in it both end in null, and the row then
  // reports an error instead of calling it.
  const auto gemm = reinterpret_cast<Gemm*>(layer ? dlsym(layer, "ozr_blas_dgemm") : nullptr);
  if (gemm == nullptr) return state.SkipWithError("no matrix multiply");
  const auto x = normal_numbers<double>(p * n), a = normal_numbers<double>(p * p);
  std::vector<double> product(p * n);
  // The factor zero makes each pass overwrite the product rather than add to it.
  const double one = 1, zero = 0;
  for (auto _ : state)
    gemm("N", "N", &p, &n, &p, &one, a.data(), &p, x.data(), &p, &zero, product.data(), &p, 1, 1);
}
BENCHMARK(matrix_multiply)->Unit(benchmark::kMillisecond);

/// 10,000 observations of 20 variables.
void robust_covariance(benchmark::State& state) {
  // These p and n hide the larger ones of the namespace. Full storage needs the p * p places of
  // cov.
  const int64_t p = 20, n = 10000, full = RSG_SS_FULL;
  Data<double> data(p, n, storages[state.range(0)], normal_numbers<double>(p * n));
  std::vector<double> mean(p), cov(p * p);
  data.task.robust_mean = mean.data();
  data.task.robust_cov = cov.data(), data.task.robust_cov_storage = &full;
  for (auto _ : state)
    _rsgdSSRobustCovariance(&data.task, 0, RSG_SS_ROBUST_COV, &test::serial_threader);
}
BENCHMARK(robust_covariance)->ArgName("by_variable")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

void outliers(benchmark::State& state) {
  // Uses the namespace's p and n, 50 by 100,000, with one weight for each observation.
  Data<double> data(p, n, RSG_SS_BY_OBSERVATION, normal_numbers<double>(p * n));
  std::vector<double> weights(n);
  data.task.outlier_weights = weights.data();
  for (auto _ : state)
    _rsgdSSOutliersDetection(&data.task, 0, RSG_SS_FIND_OUTLIERS, &test::serial_threader);
}
BENCHMARK(outliers)->Unit(benchmark::kMillisecond);

}  // namespace
