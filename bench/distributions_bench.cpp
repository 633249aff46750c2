// Distributions drawn from MT19937, in blocks of 1,000 and number by number, beside the standard
// library's over std::mt19937_64.
#include <benchmark/benchmark.h>

#include <random>
#include <string>
#include <vector>

#include "ozr_random.h"

namespace {

constexpr int32_t n = 1000;

// count is how many numbers one call makes, and turns the time of a call into that of a number:
// 2,000 calls of 1,000 numbers in a second give 500 ns.
template <class Call>
void add(const std::string& name, int32_t count, Call call) {
  // Mutable because the calls change the buffers and generators that they hold by value.
  benchmark::RegisterBenchmark(name.c_str(), [=](benchmark::State& state) mutable {
    for (auto _ : state) {
      call();
      benchmark::ClobberMemory();
    }
    // Printed as time for each number.
    state.counters["each"] =
        benchmark::Counter(static_cast<double>(count * state.iterations()),
                           benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
  });
}

// The parameters are deduced apart from the entry's own types, so integers such as 0 and 1 can be
// passed and are converted at the call.
template <class T, class... P, class... Q>
void ours(const std::string& name, int32_t (*entry)(int32_t, rsgStreamState*, int32_t, T*, P...),
          int32_t method, Q... parameters) {
  // The benchmarks run after this function has returned and keep a copy of the pointer, so the
  // stream must outlive it. Both rows draw from the one stream, the second going on where the
  // first stopped.
  const uint32_t seed = 1;
  rsgStreamState* stream;
  __rsgNewStreamEx(&stream, RSG_MT19937, 1, &seed);
  for (const int32_t count : {n, 1})
    add(name + (count == 1 ? "/one by one" : ""), count, [=, r = std::vector<T>(n)]() mutable {
      entry(method, stream, count, r.data(), parameters...);
    });
}

template <class Distribution>
void standard(const std::string& name, Distribution distribution) {
  // The lambda owns the buffer, the engine and a copy of the distribution, whose state carries
  // over from one pass to the next.
  add(name + "/standard library", n,
      [=, r = std::vector<typename Distribution::result_type>(n),
       generator = std::mt19937_64(1)]() mutable {
        for (auto& x : r) x = distribution(generator);
      });
}

const bool registered = [] {
  ours("uniform", _rsgdRngUniform, 0, 0, 1);
  standard("uniform", std::uniform_real_distribution<double>());
  ours("integers", _rsgiRngUniform, 0, 0, 100);
  // The upper bound is inclusive here, so 0 and 99 mean a hundred values.
  standard("integers", std::uniform_int_distribution<int32_t>(0, 99));
  for (const int32_t method : {0, 1, 2})
    ours("Gaussian/method " + std::to_string(method), _rsgdRngGaussian, method, 0, 1);
  ours("Gaussian/float", _rsgsRngGaussian, 2, 0, 1);
  standard("Gaussian", std::normal_distribution<double>());
  ours("exponential", _rsgdRngExponential, 0, 0, 1);
  standard("exponential", std::exponential_distribution<double>());
  ours("gamma", _rsgdRngGamma, 0, 3, 0, 1);
  // The scale defaults to 1, so only the shape is given.
  standard("gamma", std::gamma_distribution<double>(3));
  // The standard library has no beta distribution to set beside it; the same holds for the
  // hypergeometric one below.
  ours("beta", _rsgdRngBeta, 0, 2, 3, 0, 1);
  ours("geometric", _rsgiRngGeometric, 0, 0.1);
  standard("geometric", std::geometric_distribution<int32_t>(0.1));
  ours("binomial of mean 5", _rsgiRngBinomial, 0, 50, 0.1);
  // The mean is 50 * 0.1 = 5, and 1000 * 0.1 = 100 for the next pair.
  standard("binomial of mean 5", std::binomial_distribution<int32_t>(50, 0.1));
  ours("binomial of mean 100", _rsgiRngBinomial, 0, 1000, 0.1);
  standard("binomial of mean 100", std::binomial_distribution<int32_t>(1000, 0.1));
  ours("Poisson of mean 5", _rsgiRngPoisson, 0, 5);
  standard("Poisson of mean 5", std::poisson_distribution<int32_t>(5));
  ours("Poisson of mean 100", _rsgiRngPoisson, 0, 100);
  ours("Poisson of mean 100/from normal numbers", _rsgiRngPoisson, 1, 100);
  standard("Poisson of mean 100", std::poisson_distribution<int32_t>(100));
  ours("hypergeometric", _rsgiRngHypergeometric, 0, 1000, 300, 400);
  ours("negative binomial", _rsgiRngNegbinomial, 0, 500, 0.3);
  standard("negative binomial", std::negative_binomial_distribution<int32_t>(500, 0.3));
  ours("negative binomial, long tail", _rsgiRngNegbinomial, 0, 1, 1e-6);
  // The mean is (1 - p) / p, here 999,999.
  standard("negative binomial, long tail", std::negative_binomial_distribution<int32_t>(1, 1e-6));
  return true;
}();

}  // namespace
