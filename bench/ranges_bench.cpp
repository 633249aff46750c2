// The vector functions over whole ranges of arguments: a row for each level of every function, and
// a column for each range, in nanoseconds for an element. A column that stands out is a slow path.
//
//   ranges_bench --benchmark_counters_tabular=true --benchmark_filter=dSin
#include <benchmark/benchmark.h>

#include <chrono>
#include <cmath>
#include <limits>
#include <random>
#include <type_traits>
#include <vector>

#include "ozr_vector_tables.h"
#include "vector_math/control/function_list.h"

namespace {

constexpr int elements = 1000;

/// Magnitudes whose logarithms are spread evenly, between powers of the largest or least normal
/// number; where `negative` is set they have that sign.
struct Range {
  const char* name;
  double from, to;
  bool negative = false;
};

constexpr Range ranges[] = {
    {"1 subnormal", -1.02, -1},
    {"2 tiny", -1, -0.5},
    {"3 small", -0.1, -0.01},
    {"4 middle", -0.003, 0.003},
    {"5 negative", -0.003, 0.003, true},
    {"6 large", 0.01, 0.1},
    {"7 huge", 0.5, 1},
    {"8 specials", -0.003, 0.003},
    {"9 underflow", 0, 0},
};

template <class Real>
Real draw(const Range& range, int i, std::mt19937& random) {
  using Limits = std::numeric_limits<Real>;
  const double largest = std::log(Limits::max()), least = std::log(Limits::denorm_min());
  const double share = std::uniform_real_distribution<double>(range.from, range.to)(random);
  // From where e^x is subnormal to where it vanishes.
  if (range.from == range.to) return static_cast<Real>(least + (-largest - least) * i / elements);
  const double specials[] = {0, -0.0, INFINITY, -INFINITY, NAN, Limits::denorm_min()};
  if (range.name[0] == '8' && i % 10 == 0) return static_cast<Real>(specials[i / 10 % 6]);
  const auto x = static_cast<Real>(std::exp(share * largest));
  return range.negative ? -x : x;
}

template <class T>
std::vector<T> arguments(const Range& range, int seed) {
  std::mt19937 random(seed);
  std::vector<T> x(elements);
  for (int i = 0; i < elements; ++i) {
    if constexpr (std::is_arithmetic_v<T>)
      x[i] = draw<T>(range, i, random);
    else
      x[i] = {draw<decltype(T::re)>(range, i, random), draw<decltype(T::re)>(range, i, random)};
  }
  return x;
}

/// One row: the least of several runs for each range.
template <class T, class Call>
void measure(benchmark::State& state, Call call) {
  _efnSetMode(EFN_ERRMODE_IGNORE);
  std::vector<std::vector<T>> a, b;
  for (const Range& range : ranges)
    a.push_back(arguments<T>(range, 1)), b.push_back(arguments<T>(range, 2));
  std::vector<double> least(std::size(ranges), 1);
  for (auto _ : state) {
    for (size_t k = 0; k < std::size(ranges); ++k) {
      const auto start = std::chrono::steady_clock::now();
      call(a[k].data(), b[k].data());
      const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
      least[k] = std::min(least[k], time.count());
    }
  }
  for (size_t k = 0; k < std::size(ranges); ++k)
    state.counters[ranges[k].name] = least[k] / elements * 1e9;
}

// The forms of kernels that are measured; the others gather, scatter or take factors.
template <class T, class Out>
void add(const char* name, void (*kernel)(int32_t, const T*, Out*)) {
  benchmark::RegisterBenchmark(name, [=](benchmark::State& state) {
    std::vector<Out> r(elements);
    measure<T>(state, [&](const T* a, const T*) { kernel(elements, a, r.data()); });
  })->Iterations(20);
}
template <class T>
void add(const char* name, void (*kernel)(int32_t, const T*, const T*, T*)) {
  benchmark::RegisterBenchmark(name, [=](benchmark::State& state) {
    std::vector<T> r(elements);
    measure<T>(state, [&](const T* a, const T* b) { kernel(elements, a, b, r.data()); });
  })->Iterations(20);
}
template <class T>
void add(const char* name, void (*kernel)(int32_t, const T*, T*, T*)) {
  benchmark::RegisterBenchmark(name, [=](benchmark::State& state) {
    std::vector<T> r(elements), second(elements);
    measure<T>(state, [&](const T* a, const T*) { kernel(elements, a, r.data(), second.data()); });
  })->Iterations(20);
}
template <class... Others>
void add(const char*, void (*)(Others...)) {}

const bool registered = [] {
#define ROWS(P, F, ...)                              \
  add(#P #F "/LA", ozr_efn_kernel_##P##F##_ttab[0]); \
  add(#P #F "/HA", ozr_efn_kernel_##P##F##_ttab[1]); \
  add(#P #F "/EP", ozr_efn_kernel_##P##F##_ttab[2]);
  OZR_VECTOR_FUNCTIONS(ROWS)
#undef ROWS
  return true;
}();

}  // namespace
