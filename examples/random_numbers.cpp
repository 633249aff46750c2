// Estimates pi on two threads from one sequence of random numbers, and the price of an option from
// another.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <thread>
#include <vector>

#include "ozr_random.h"
#include "ozr_vector_math.h"

rsgStreamState* new_stream(int32_t generator) {
  const uint32_t seed = 2026;
  rsgStreamState* stream;
  const int32_t status = __rsgNewStreamEx(&stream, generator, 1, &seed);
  if (status != 0) {
    std::printf("no stream: status %d\n", status);
    std::exit(1);
  }
  return stream;
}

int main() {
  // Each thread draws from its own half of the same sequence.
  constexpr int32_t points = 1 << 20;
  rsgStreamState* halves[] = {new_stream(RSG_MCG59), new_stream(RSG_MCG59)};
  __rsgSkipAheadStream(halves[1], uint64_t{2} * points);
  int64_t inside[2];
  const auto count = [&](int32_t part) {
    std::vector<double> x(points), y(points), r(points);
    _rsgdRngUniform(0, halves[part], points, x.data(), 0, 1);
    _rsgdRngUniform(0, halves[part], points, y.data(), 0, 1);
    _efndHypot(points, x.data(), y.data(), r.data());
    inside[part] = std::count_if(r.begin(), r.end(), [](double distance) { return distance < 1; });
    __rsgDeleteStream(&halves[part]);
  };
  std::thread other(count, 1);
  count(0);
  other.join();
  std::printf("pi is about %.3f\n", 4.0 * (inside[0] + inside[1]) / (2.0 * points));

  // A call at 100 on a share at 100, in a year of 20 % volatility and 5 % interest.
  rsgStreamState* stream = new_stream(RSG_MT19937);
  std::vector<double> price(points);
  _rsgdRngLognormal(0, stream, points, price.data(), std::log(100) + 0.05 - 0.02, 0.2, 0, 1);
  double sum = 0;
  for (const double p : price) sum += std::fmax(p - 100, 0);
  std::printf("the option is worth %.1f\n", std::exp(-0.05) * sum / points);
  __rsgDeleteStream(&stream);
}
