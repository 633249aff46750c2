// Random numbers on eight threads: the price of an option, by simulation and by the closed formula.
//
// > simulated 10.44, exact 10.45
#include <cmath>
#include <cstdio>
#include <thread>
#include <vector>

#include "ozr_random.h"
#include "ozr_vector_math.h"

// The right to buy a share at 100 in a year, when it costs 100 now, at 5 % interest and 20 %
// volatility.
constexpr double price = 100, strike = 100, interest = 0.05, volatility = 0.2;

constexpr int32_t threads = 8, paths = 1 << 20, block = 4096;

/// What the paths of one thread pay on the average. All threads draw from one sequence, each from
/// its own part: what comes out does not depend on how fast they run.
void simulate(int32_t thread, double& payment) {
  const uint32_t seed = 2026;
  rsgStreamState* stream = nullptr;
  int32_t status = __rsgNewStreamEx(&stream, RSG_MRG32K3A, 1, &seed);
  // Inversion takes one number of the sequence for each normal one.
  if (status == 0) status = __rsgSkipAheadStream(stream, uint64_t{paths} * thread);
  double sum = 0, shares[block];
  for (int32_t done = 0; status == 0 && done < paths; done += block) {
    status = _rsgdRngGaussian(RSG_INVERSION, stream, block, shares,
                              std::log(price) + interest - volatility * volatility / 2, volatility);
    _efndExp(block, shares, shares);
    for (const double share : shares) sum += std::fmax(share - strike, 0);
  }
  __rsgDeleteStream(&stream);
  payment = status == 0 ? sum / paths : NAN;
}

int main() {
  double payments[threads], simulated = 0;
  std::vector<std::thread> pool;
  for (int32_t t = 0; t < threads; ++t) pool.emplace_back(simulate, t, std::ref(payments[t]));
  for (std::thread& thread : pool) thread.join();
  for (const double payment : payments) simulated += std::exp(-interest) * payment / threads;

  const double d = (std::log(price / strike) + interest) / volatility;
  const double ends[] = {d + volatility / 2, d - volatility / 2};
  double probability[2];
  _efndCdfNorm(2, ends, probability);
  const double exact = price * probability[0] - std::exp(-interest) * strike * probability[1];
  std::printf("simulated %.2f, exact %.2f\n", simulated, exact);
}
