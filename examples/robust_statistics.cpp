// Mean and covariance of measurements of which some are wrong, and which those are.
//
// > observation 7 is an outlier
// > observation 30 is an outlier
// > mean (10.03, 20.09), variances 6.53 and 27.44, covariance 13.20
#include <cmath>
#include <cstdio>
#include <vector>

#include "ozr_statistics.h"
#include "ozr_threads.h"

int main() {
  // 40 pairs near a line; two were written down wrongly.
  const int64_t p = 2, n = 40, by_observation = RSG_SS_BY_OBSERVATION, full = RSG_SS_FULL;
  std::vector<double> x;
  for (int i = 0; i < n; ++i) {
    const double a = 10 + 3 * std::sin(2.4 * i);
    x.insert(x.end(), {a, 2 * a + std::cos(7 * i)});
  }
  x[2 * 7] *= 10, x[2 * 30 + 1] = 0;

  // If no task can be made, the calls below answer with a status.
  rsgSSTask* task = nullptr;
  __rsgdSSNewTask(&task, &p, &n, &by_observation, x.data(), nullptr, nullptr, 1);
  std::vector<double> weights(n), mean(p), cov(p * p);
  __rsgdSSEditOutDetect(task, nullptr, nullptr, weights.data());
  int32_t status = _rsgdSSOutliersDetection(task, 0, RSG_SS_FIND_OUTLIERS, &ozr_threads::all);
  __rsgdSSEditRCov(task, &full, nullptr, nullptr, mean.data(), cov.data());
  if (status == RSG_SS_OK)
    status = _rsgdSSRobustCovariance(task, 0, RSG_SS_ROBUST_COV, &ozr_threads::all);
  __rsgSSDeleteTask(&task);
  if (status != RSG_SS_OK) {
    std::printf("status %d\n", status);
    return 1;
  }

  for (int i = 0; i < n; ++i)
    if (weights[i] == 0) std::printf("observation %d is an outlier\n", i);
  std::printf("mean (%.2f, %.2f), variances %.2f and %.2f, covariance %.2f\n", mean[0], mean[1],
              cov[0], cov[3], cov[1]);
}
