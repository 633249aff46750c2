// Robust estimates, and distances beside the bare matrix multiply of their size.
#include <benchmark/benchmark.h>
#include <dlfcn.h>

#include <random>
#include <vector>

#include "ozr_statistics.h"

namespace {

std::vector<double> normal_numbers(int64_t count) {
  std::mt19937_64 random(1);
  std::normal_distribution<double> normal;
  std::vector<double> x(count);
  for (double& value : x) value = normal(random);
  return x;
}

/// 100,000 observations of 50 variables.
constexpr int64_t p = 50, n = 100000, none = 0;

void distances(benchmark::State& state) {
  const int64_t storage = state.range(0) != 0 ? RSG_SS_BY_VARIABLE : RSG_SS_BY_OBSERVATION;
  const int64_t work_size = 2 * p * n;
  const std::vector<double> x = normal_numbers(p * n), mean(p), inverse = normal_numbers(p * p);
  std::vector<double> work(work_size), distances(n);
  rsgSSTask task = {.wide_integers = 1, .variables = &p, .observations = &n};
  task.x = x.data(), task.x_storage = &storage;
  task.distance_first = &none, task.distance_end = &n;
  task.distance_mean = mean.data(), task.distance_inverse_cov = inverse.data();
  task.distances = distances.data();
  task.distance_work = work.data(), task.distance_work_size = &work_size;
  for (auto _ : state) _rsgdSSMahDistance(&task, 0, 0, nullptr);
}
BENCHMARK(distances)->ArgName("by_variable")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

void matrix_multiply(benchmark::State& state) {
  using Gemm = void(const char*, const char*, const int64_t*, const int64_t*, const int64_t*,
                    const double*, const double*, const int64_t*, const double*, const int64_t*,
                    const double*, double*, const int64_t*, int32_t, int32_t);
  void* const layer = dlopen("libozr_sequential.so", RTLD_NOW);
  const auto gemm = reinterpret_cast<Gemm*>(layer ? dlsym(layer, "ozr_blas_dgemm") : nullptr);
  if (gemm == nullptr) return state.SkipWithError("no matrix multiply");
  const std::vector<double> x = normal_numbers(p * n), a = normal_numbers(p * p);
  std::vector<double> product(p * n);
  const double one = 1, zero = 0;
  for (auto _ : state)
    gemm("N", "N", &p, &n, &p, &one, a.data(), &p, x.data(), &p, &zero, product.data(), &p, 1, 1);
}
BENCHMARK(matrix_multiply)->Unit(benchmark::kMillisecond);

const ThreaderTable one_thread = {
    [](int64_t items, int64_t, void* arguments, ozrParallelBody* body) {
      for (int64_t item = 0; item < items; ++item) body(item, 0, 1, arguments);
    },
    nullptr,
    [](int64_t threads, void* arguments, ozrParallelBody* body) {
      for (int64_t thread = 0; thread < threads; ++thread) body(thread, thread, threads, arguments);
    },
    nullptr, []() -> int64_t { return 1; }};

/// 10,000 observations of 20 variables.
void robust_covariance(benchmark::State& state) {
  const int64_t p = 20, n = 10000, full = RSG_SS_FULL;
  const int64_t storage = state.range(0) != 0 ? RSG_SS_BY_VARIABLE : RSG_SS_BY_OBSERVATION;
  const std::vector<double> x = normal_numbers(p * n);
  std::vector<double> mean(p), cov(p * p), weights(n);
  rsgSSTask task = {.wide_integers = 1, .variables = &p, .observations = &n};
  task.x = x.data(), task.x_storage = &storage;
  task.robust_mean = mean.data(), task.robust_cov = cov.data(), task.robust_cov_storage = &full;
  for (auto _ : state) _rsgdSSRobustCovariance(&task, 0, RSG_SS_ROBUST_COV, &one_thread);
}
BENCHMARK(robust_covariance)->ArgName("by_variable")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

void outliers(benchmark::State& state) {
  const int64_t storage = RSG_SS_BY_OBSERVATION;
  const std::vector<double> x = normal_numbers(p * n);
  std::vector<double> weights(n);
  rsgSSTask task = {.wide_integers = 1, .variables = &p, .observations = &n};
  task.x = x.data(), task.x_storage = &storage, task.outlier_weights = weights.data();
  for (auto _ : state) _rsgdSSOutliersDetection(&task, 0, RSG_SS_FIND_OUTLIERS, &one_thread);
}
BENCHMARK(outliers)->Unit(benchmark::kMillisecond);

}  // namespace
