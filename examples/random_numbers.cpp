// Estimates pi on two threads from one sequence of random numbers, and the price of an option from
// another.
#include <cmath>
#include <cstdio>
#include <thread>
#include <vector>

#include "ozr_random.h"
#include "ozr_vector_math.h"

int main() {
  // Each thread draws from its own half of the same sequence.
  constexpr int32_t points = 1 << 20;
  const uint32_t seed = 2026;
  int32_t inside[2] = {};
  const auto count = [&](int32_t part) {
    rsgStreamState* stream;
    __rsgNewStreamEx(&stream, RSG_MCG59, 1, &seed);
    __rsgSkipAheadStream(stream, uint64_t{2} * points * part);
    std::vector<double> x(points), y(points), r(points);
    _rsgdRngUniform(0, stream, points, x.data(), 0, 1);
    _rsgdRngUniform(0, stream, points, y.data(), 0, 1);
    _efndHypot(points, x.data(), y.data(), r.data());
    for (const double distance : r) inside[part] += distance < 1;
    __rsgDeleteStream(&stream);
  };
  std::thread other(count, 1);
  count(0);
  other.join();
  std::printf("pi is about %.3f\n", 4.0 * (inside[0] + inside[1]) / (2.0 * points));

  // A call at 100 on a share at 100, in a year of 20 % volatility and 5 % interest.
  rsgStreamState* stream;
  if (__rsgNewStreamEx(&stream, RSG_MT19937, 1, &seed) != 0) return 1;
  std::vector<double> price(points);
  _rsgdRngLognormal(0, stream, points, price.data(), std::log(100) + 0.05 - 0.02, 0.2, 0, 1);
  double sum = 0;
  for (const double p : price) sum += std::fmax(p - 100, 0);
  std::printf("the option is worth %.1f\n", std::exp(-0.05) * sum / points);
  __rsgDeleteStream(&stream);
}
