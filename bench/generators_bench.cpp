// Blocks of 1000 numbers between 0 and 1, against the standard library's 64-bit Mersenne Twister.
#include <benchmark/benchmark.h>

#include <random>

#include "ozr_random.h"

namespace {

constexpr int32_t count = 1000;

void standard(benchmark::State& state) {
  std::mt19937_64 engine;
  std::uniform_real_distribution<double> uniform;
  double r[count];
  for (auto _ : state) {
    for (double& number : r) number = uniform(engine);
    benchmark::DoNotOptimize(r);
  }
  state.SetItemsProcessed(state.iterations() * count);
}
BENCHMARK(standard);

template <class Real>
void generator(benchmark::State& state, int32_t id) {
  rsgStreamState* stream;
  rsgBrngProperties properties;
  __rsgNewStreamEx(&stream, id, 0, nullptr);
  __rsgGetBrngProperties(id, &properties);
  Real r[count];
  for (auto _ : state) {
    if constexpr (sizeof(Real) == sizeof(double))
      properties.dEntry(stream, count, r, 0, 1);
    else
      properties.sEntry(stream, count, r, 0, 1);
    benchmark::DoNotOptimize(r);
  }
  state.SetItemsProcessed(state.iterations() * count);
  __rsgDeleteStream(&stream);
}

const bool registered = [] {
  const struct {
    const char* name;
    int32_t id;
  } generators[] = {{"MCG31M1", 0x100000}, {"R250", 0x200000},         {"MRG32K3A", 0x300000},
                    {"MCG59", 0x400000},   {"WichmannHill", 0x500000}, {"MT19937", 0x800000},
                    {"MT2203", 0x900000},  {"SFMT19937", 0xD00000},    {"Sobol", 0x600000},
                    {"hardware", 0xE00000}};
  for (const auto& [name, id] : generators) {
    benchmark::RegisterBenchmark((name + std::string("/double")).c_str(), generator<double>, id);
    benchmark::RegisterBenchmark((name + std::string("/float")).c_str(), generator<float>, id);
  }
  return true;
}();

}  // namespace
