// Blocks of 1000 numbers between 0 and 1, against the standard library's 64-bit Mersenne Twister;
// and what it takes to make a stream, and to skip numbers.
#include <benchmark/benchmark.h>

#include <random>

#include "ozr_generators.h"

namespace {

constexpr int32_t count = 1000;

void standard(benchmark::State& state) {
  std::mt19937_64 engine;
  std::uniform_real_distribution<double> uniform;
  // The same array is filled again in each pass, so no allocation is timed.
  double r[count];
  for (auto _ : state) {
    for (double& number : r) number = uniform(engine);
    // Counts the array as used, so the compiler must produce the numbers.
    benchmark::DoNotOptimize(r);
  }
  state.SetItemsProcessed(state.iterations() * count);
}
BENCHMARK(standard);

// Fetches the generator's block entry from its properties and calls it directly, with the bounds 0
// and 1.
template <class Real>
void generator(benchmark::State& state, int32_t id) {
  rsgStreamState* stream;
  rsgBrngProperties properties;
  __rsgNewStreamEx(&stream, id, 0, nullptr);
  __rsgGetBrngProperties(id, &properties);
  Real r[count];
  for (auto _ : state) {
    // Decided at compile time, because r is an array of Real and suits only the entry for that
    // type.
    if constexpr (sizeof(Real) == sizeof(double))
      properties.dEntry(stream, count, r, 0, 1);
    else
      properties.sEntry(stream, count, r, 0, 1);
    benchmark::DoNotOptimize(r);
  }
  state.SetItemsProcessed(state.iterations() * count);
  __rsgDeleteStream(&stream);
}

// Deletes each stream in the pass that made it, so the time covers both and streams don't pile up.
void make(benchmark::State& state, int32_t id) {
  for (auto _ : state) {
    rsgStreamState* stream;
    __rsgNewStreamEx(&stream, id, 0, nullptr);
    __rsgDeleteStream(&stream);
  }
}

void skip(benchmark::State& state, int32_t id) {
  rsgStreamState* stream;
  __rsgNewStreamEx(&stream, id, 0, nullptr);
  // Each pass skips about 8.2 * 10^16 numbers onward from where the last one stopped.
  for (auto _ : state) __rsgSkipAheadStream(stream, 0x123456789ABCDEF);
  __rsgDeleteStream(&stream);
}

const bool registered = [] {
  const struct {
    const char* name;
    int32_t id;
  } generators[] = {{"MCG31M1", RSG_MCG31M1},   {"R250", RSG_R250},
                    {"MRG32K3A", RSG_MRG32K3A}, {"MCG59", RSG_MCG59},
                    {"WichmannHill", RSG_WH},   {"MT19937", RSG_MT19937},
                    {"MT2203", RSG_MT2203},     {"SFMT19937", RSG_SFMT19937},
                    {"Sobol", RSG_SOBOL},       {"hardware", RSG_TRNG}};
  // The id is handed to RegisterBenchmark after the function, which receives it as its second
  // argument. A generator added to the table gets its three rows here.
  for (const auto& [name, id] : generators) {
    benchmark::RegisterBenchmark((name + std::string("/double")).c_str(), generator<double>, id);
    benchmark::RegisterBenchmark((name + std::string("/float")).c_str(), generator<float>, id);
    benchmark::RegisterBenchmark((name + std::string("/made and deleted")).c_str(), make, id);
  }
  benchmark::RegisterBenchmark("MCG59/skip", skip, RSG_MCG59);
  benchmark::RegisterBenchmark("MRG32K3A/skip", skip, RSG_MRG32K3A);
  return true;
}();

}  // namespace
