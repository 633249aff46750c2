// Benchmarks of vector functions: every level of a kernel table beside a loop over the C library's
// function, for a thousand elements (in the nearest cache) and a hundred thousand.
#pragma once

#include <benchmark/benchmark.h>

#include <random>
#include <string>
#include <type_traits>
#include <vector>

#include "ozr_vector_tables.h"

namespace bench {

template <class Call>
void register_run(const std::string& name, Call call) {
  for (const int64_t n : {1000, 100000}) {
    benchmark::RegisterBenchmark(
        (name + "/" + std::to_string(n)).c_str(), [=](benchmark::State& state) mutable {
          call.prepare(n);
          for (auto _ : state) {
            call.run(n);
            benchmark::ClobberMemory();
          }
          // Printed as time for each element.
          state.counters["each"] =
              benchmark::Counter(static_cast<double>(n * state.iterations()),
                                 benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
        });
  }
}

/// The arrays of one function: arguments, or their parts, spread evenly over [low, high], and
/// results.
template <class T, class Out, class Function>
struct Run {
  Function function;
  double low, high;
  std::vector<T> a, b;
  std::vector<Out> r, r2;

  void prepare(int64_t n) {
    std::mt19937_64 random(1);
    std::uniform_real_distribution<double> spread(low, high);
    const auto draw = [&](auto& x) { x = static_cast<std::decay_t<decltype(x)>>(spread(random)); };
    a.resize(n), b.resize(n), r.resize(n), r2.resize(n);
    for (std::vector<T>* array : {&a, &b}) {
      for (T& x : *array) {
        if constexpr (std::is_arithmetic_v<T>)
          draw(x);
        else
          draw(x.re), draw(x.im);
      }
    }
  }
  void run(int64_t n) {
    const auto count = static_cast<int32_t>(n);
    if constexpr (std::is_invocable_v<Function, int32_t, const T*, Out*>) {
      function(count, a.data(), r.data());
    } else if constexpr (std::is_invocable_v<Function, int32_t, const T*, T, Out*>) {
      function(count, a.data(), b[0], r.data());
    } else if constexpr (std::is_invocable_v<Function, int32_t, const T*, const T*, Out*>) {
      function(count, a.data(), b.data(), r.data());
    } else if constexpr (std::is_invocable_v<Function, int32_t, const T*, Out*, Out*>) {
      function(count, a.data(), r.data(), r2.data());
    } else if constexpr (std::is_invocable_v<Function, T>) {
      for (int64_t i = 0; i < n; ++i) r[i] = function(a[i]);
    } else {
      for (int64_t i = 0; i < n; ++i) r[i] = function(a[i], b[i]);
    }
  }
};

/// library is the C library's function of the same precision. Out is the type of the results.
template <class T, class Out = T, class Kernel, class Library>
void add(const std::string& name, Kernel (&table)[3], Library library, double low, double high) {
  const char* levels[] = {"/LA", "/HA", "/EP"};
  for (int level = 0; level < 3; ++level)
    register_run(name + levels[level],
                 Run<T, Out, Kernel>{table[level], low, high, {}, {}, {}, {}});
  register_run(name + "/C library", Run<T, Out, Library>{library, low, high, {}, {}, {}, {}});
}

}  // namespace bench
