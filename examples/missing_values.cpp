// Filling gaps: missing values are replaced by numbers that fit the others, several times over, so
// that estimates can tell how much the gaps leave open.
//
// > status 0
// > beside -1.11: -1.50 to -0.79, was -0.92
// > beside  0.98: -0.23 to  1.13, was  0.76
// > beside -1.95: -2.29 to -0.82, was -1.59
// > covariance 0.90
#include <cmath>
#include <cstdio>
#include <vector>

#include "ozr_random.h"
#include "ozr_statistics.h"
#include "ozr_threads.h"

int main() {
  // 1000 pairs with means 0 and 0, variances 1 and covariance 0.9. Every tenth pair has lost its
  // second number.
  const int32_t variables = 2, observations = 1000, storage = RSG_SS_BY_OBSERVATION;
  const double mean[] = {0, 0}, factor[] = {1, 0, 0.9, 0.43588989435406739};
  std::vector<double> x(2 * observations);
  rsgStreamState* stream = nullptr;
  if (__rsgNewStreamEx(&stream, RSG_MT19937, 0, nullptr) != 0) return 1;
  _rsgdRngGaussianMV(RSG_INVERSION, stream, observations, x.data(), 2, RSG_FACTOR_BY_ROWS, mean,
                     factor);
  __rsgDeleteStream(&stream);
  std::vector<double> lost;
  for (int i = 0; i < observations; i += 10) {
    lost.push_back(x[2 * i + 1]);
    x[2 * i + 1] = RSG_SS_MISSING;
  }

  rsgSSTask* task = nullptr;
  __rsgdSSNewTask(&task, &variables, &observations, &storage, x.data(), nullptr, nullptr, 0);
  const int32_t copies = 5, iterations = 10, gaps = static_cast<int32_t>(lost.size());
  const double parameters[] = {50, iterations, 1e-4, copies, static_cast<double>(gaps)};
  const int32_t parameter_count = 5, values = copies * gaps, no_numbers = 0;
  const int32_t estimates = copies * iterations * 5;  // two means, three covariances
  std::vector<double> filled(values), found(estimates);
  __rsgdSSEditMissingVals(task, &parameter_count, parameters, &no_numbers, nullptr, &no_numbers,
                          nullptr, &values, filled.data(), &estimates, found.data());
  const int32_t status = _rsgdSSMissingValues(task, 0, RSG_SS_IMPUTE, &ozr_threads::all);
  __rsgSSDeleteTask(&task);
  std::printf("status %d\n", status);

  // The observations hold the last copy now. All copies together tell how sure a number is.
  for (const int32_t g : {0, 1, 2}) {
    double least = filled[g], most = filled[g];
    for (int32_t c = 1; c < copies; ++c) {
      least = std::fmin(least, filled[c * gaps + g]);
      most = std::fmax(most, filled[c * gaps + g]);
    }
    std::printf("beside %5.2f: %5.2f to %5.2f, was %5.2f\n", x[20 * g], least, most, lost[g]);
  }
  std::printf("covariance %.2f\n", found[estimates - 2]);
}
