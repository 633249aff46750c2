// Moments beside a plain loop, covariances beside the bare matrix multiply, medians beside
// std::sort.
#include <benchmark/benchmark.h>
#include <dlfcn.h>

#include <algorithm>
#include <barrier>
#include <random>
#include <vector>

#include "../tests/support/statistics.h"
#include "../tests/support/threaders.h"

namespace {

/// Eight threads that stay, as those of a program do.
struct Pool {
  // Seven threads and the caller meet here twice for each job, once to start it and once to end
  // it.
  std::barrier<> gate{8};
  int64_t threads = 0;
  void* arguments = nullptr;
  ozrParallelBody* body = nullptr;
  // Declared last, so the threads are joined before the barrier and the fields they use are
  // destroyed.
  std::vector<std::jthread> others;

  Pool() {
    // Counts from 1 because the caller does part 0 itself.
    for (int64_t t = 1; t < 8; ++t)
      others.emplace_back([this, t] {
        for (;;) {
          gate.arrive_and_wait();
          // A null body means leave. The test stands before the second meeting, as the destructor
          // arrives only once.
          if (body == nullptr) return;
          // With 3 threads asked for, only 1 and 2 work here, but the others must still arrive
          // below or the gate would never open.
          if (t < threads) body(t, t, threads, arguments);
          gate.arrive_and_wait();
        }
      });
  }
  ~Pool() { body = nullptr, gate.arrive_and_wait(); }
};
Pool pool;

const ThreaderTable pool_threader = {nullptr, nullptr,
                                     [](int64_t threads, void* arguments, ozrParallelBody* body) {
                                       // The job is written before the gate opens, so the workers
                                       // see it complete. There is one set of fields, so one job
                                       // can run at a time.
                                       pool.threads = threads, pool.arguments = arguments,
                                       pool.body = body;
                                       pool.gate.arrive_and_wait();
                                       body(0, 0, threads, arguments);
                                       // Waits for the workers, so the caller's arguments stay
                                       // valid while they are in use.
                                       pool.gate.arrive_and_wait();
                                     },
                                     nullptr, []() -> int64_t { return 8; }};

std::vector<double> random_values(int64_t count) {
  std::mt19937_64 random(1);
  std::uniform_real_distribution<double> spread(0, 1);
  std::vector<double> values(count);
  for (double& value : values) value = spread(random);
  return values;
}

/// p variables of ten million values together, with room for results.
struct Matrix : test::Data<double> {
  // A member rather than a local, because the task keeps its address.
  int64_t full = RSG_SS_FULL;
  std::vector<double> mean, square, variance, cov;

  // The total stays at ten million: 10 variables have 1,000,000 observations, 100 have 100,000.
  Matrix(int64_t p, int64_t storage)
      : Data(p, 10000000 / p, storage, random_values(10000000)),
        mean(p),
        square(p),
        variance(p),
        cov(p * p) {
    // The task points into this object's own vectors, so a Matrix is to be used where it was
    // built.
    task.mean = mean.data(), task.raw_moment_2 = square.data();
    task.central_moment_2 = variance.data();
    task.cov = cov.data(), task.cov_storage = &full;
  }
};

/// Arguments: variables, storage, method, threads.
void mean_and_variance(benchmark::State& state) {
  Matrix matrix(state.range(0), state.range(1));
  const ThreaderTable& threader = state.range(3) == 1 ? test::serial_threader : pool_threader;
  for (auto _ : state)
    _rsgdSSBasic(&matrix.task, RSG_SS_MEAN | RSG_SS_CENTRAL_MOMENT_2,
                 static_cast<rsgSSMethod>(state.range(2)), &threader);
}

/// The same in two passes over the values, as one would write it.
__attribute__((optimize("O3"))) void plain_loop(benchmark::State& state) {
  Matrix matrix(state.range(0), state.range(1));
  const int64_t p = matrix.p, n = matrix.n;
  // __restrict promises that the arrays don't overlap, which lets the compiler vectorise the
  // loops.
  const double* __restrict x = matrix.x.data();
  double* __restrict mean = matrix.mean.data(), * __restrict variance = matrix.variance.data();
  for (auto _ : state) {
    // The branch by observation adds into these arrays, so they must start at zero in each pass.
    std::fill_n(mean, p, 0), std::fill_n(variance, p, 0);
    if (matrix.storage == RSG_SS_BY_VARIABLE) {
      for (int64_t v = 0; v < p; ++v) {
        // Values of a variable are adjacent here, so it is finished before the next one. For 1, 2,
        // 3 the mean is 2, the squares sum to 2 and the variance is 2 / 2 = 1.
        double sum = 0, squares = 0;
        for (int64_t i = 0; i < n; ++i) sum += x[v * n + i];
        const double m = sum / static_cast<double>(n);
        for (int64_t i = 0; i < n; ++i) squares += (x[v * n + i] - m) * (x[v * n + i] - m);
        mean[v] = m, variance[v] = squares / static_cast<double>(n - 1);
      }
    } else {
      // Here the variables of an observation are adjacent, so the outer loop runs over
      // observations to read memory in order.
      for (int64_t i = 0; i < n; ++i)
        for (int64_t v = 0; v < p; ++v) mean[v] += x[i * p + v];
      for (int64_t v = 0; v < p; ++v) mean[v] /= static_cast<double>(n);
      for (int64_t i = 0; i < n; ++i)
        for (int64_t v = 0; v < p; ++v)
          variance[v] += (x[i * p + v] - mean[v]) * (x[i * p + v] - mean[v]);
      for (int64_t v = 0; v < p; ++v) variance[v] /= static_cast<double>(n - 1);
    }
    benchmark::ClobberMemory();
  }
}

// Defined above the registrations that read them, since statics of one source file are initialised
// in order.
const std::vector<int64_t> shapes = {10, 100},
                           storages = {RSG_SS_BY_VARIABLE, RSG_SS_BY_OBSERVATION};
BENCHMARK(plain_loop)
    ->ArgNames({"p", "storage"})
    ->ArgsProduct({shapes, storages})
    ->Unit(benchmark::kMillisecond);
// Real time is reported because the CPU time of the calling thread would leave out the pool's
// work.
BENCHMARK(mean_and_variance)
    ->ArgNames({"p", "storage", "method", "threads"})
    ->ArgsProduct({shapes, storages, {RSG_SS_FAST, RSG_SS_ONE_PASS}, {1, 8}})
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

void covariance(benchmark::State& state) {
  Matrix matrix(100, state.range(0));
  for (auto _ : state)
    _rsgdSSBasic(&matrix.task, RSG_SS_COV, static_cast<rsgSSMethod>(state.range(1)),
                 &test::serial_threader);
}
BENCHMARK(covariance)
    ->ArgNames({"storage", "method"})
    ->ArgsProduct({storages, {RSG_SS_FAST, RSG_SS_ONE_PASS}})
    ->Unit(benchmark::kMillisecond);

/// X^T X by the routine that the library binds for it.
void matrix_multiply(benchmark::State& state) {
  using Syrk = void(const char*, const char*, const int64_t*, const int64_t*, const double*,
                    const double*, const int64_t*, const double*, double*, const int64_t*);
  void* const layer = dlopen("libozr_sequential.so", RTLD_NOW);
  const auto syrk = reinterpret_cast<Syrk*>(layer ? dlsym(layer, "ozr_blas_dsyrk") : nullptr);
  if (syrk == nullptr) return state.SkipWithError("no matrix multiply");
  Matrix matrix(100, state.range(0));
  // The routine reads matrices by column. By variable the columns are variables and "T" gives X^T
  // X; by observation they are observations and "N" gives the same p by p result. "U" fills just
  // the upper triangle.
  const bool by_variable = matrix.storage == RSG_SS_BY_VARIABLE;
  const double one = 1, zero = 0;
  for (auto _ : state)
    syrk("U", by_variable ? "T" : "N", &matrix.p, &matrix.n, &one, matrix.x.data(),
         by_variable ? &matrix.n : &matrix.p, &zero, matrix.cov.data(), &matrix.p);
}
BENCHMARK(matrix_multiply)
    ->ArgName("storage")
    ->ArgsProduct({storages})
    ->Unit(benchmark::kMillisecond);

void median(benchmark::State& state) {
  test::Data<double> data(1, 1000000, RSG_SS_BY_VARIABLE, random_values(1000000));
  const int64_t order_count = 1;
  // The median is the quantile of order 0.5.
  const double order = 0.5;
  double result = 0;
  data.task.quantile_order_count = &order_count, data.task.quantile_orders = &order;
  data.task.quantiles = &result;
  for (auto _ : state)
    _rsgdSSQuantiles(&data.task, RSG_SS_QUANTILES, RSG_SS_FAST, &test::serial_threader);
}
void standard_sort(benchmark::State& state) {
  const std::vector<double> x = random_values(1000000);
  for (auto _ : state) {
    // Sorting works in place, so each pass needs a fresh copy, and the time includes making it.
    std::vector<double> sorted = x;
    std::sort(sorted.begin(), sorted.end());
    // The upper of the two middle values of a million.
    benchmark::DoNotOptimize(sorted[500000]);
  }
}
BENCHMARK(median)->Unit(benchmark::kMillisecond);
BENCHMARK(standard_sort)->Unit(benchmark::kMillisecond);

}  // namespace
