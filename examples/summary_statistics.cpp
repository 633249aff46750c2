// Moments, correlation and quantiles of a matrix of observations.
//
// > height: mean 171.98, variance 81.30, median 171.97, nine of ten from 157.2 to 186.8
// > weight: mean 72.37, variance 104.37, median 72.37, nine of ten from 55.6 to 89.2
// > correlation 0.621
#include <cstdio>
#include <random>
#include <vector>

#include "ozr_statistics.h"
#include "ozr_threads.h"

int main() {
  // 100,000 people: their heights and, depending on them, their weights, one person after another.
  const int32_t variables = 2, people = 100000, storage = RSG_SS_BY_OBSERVATION;
  std::vector<double> x;
  std::mt19937 random(2024);
  std::normal_distribution<double> normal;
  for (int i = 0; i < people; ++i) {
    x.push_back(172 + 9 * normal(random));
    x.push_back(0.7 * x.back() - 48 + 8 * normal(random));
  }

  // The task remembers where things are. Its integers have 32 bits. If none can be made, the calls
  // below answer with a status.
  rsgSSTask* task = nullptr;
  __rsgdSSNewTask(&task, &variables, &people, &storage, x.data(), nullptr, nullptr, 0);
  double mean[2], square[2], variance[2], cor[4], quantiles[2][3];
  const int32_t full = RSG_SS_FULL, order_count = 3;
  const double orders[] = {0.05, 0.5, 0.95};
  __rsgdSSEditMoments(task, mean, square, nullptr, nullptr, variance, nullptr, nullptr);
  __rsgdSSEditCovCor(task, nullptr, nullptr, nullptr, cor, &full);
  __rsgdSSEditQuantiles(task, &order_count, orders, quantiles[0], nullptr, nullptr);

  int32_t status = _rsgdSSBasic(task, RSG_SS_MEAN | RSG_SS_CENTRAL_MOMENT_2 | RSG_SS_COR,
                                RSG_SS_ONE_PASS, &ozr_threads::all);
  if (status == 0)
    status = _rsgdSSQuantiles(task, RSG_SS_QUANTILES, RSG_SS_FAST, &ozr_threads::all);
  __rsgSSDeleteTask(&task);
  if (status != 0) {
    std::printf("status %d\n", status);
    return 1;
  }

  const char* names[] = {"height", "weight"};
  for (int v = 0; v < variables; ++v)
    std::printf("%s: mean %.2f, variance %.2f, median %.2f, nine of ten from %.1f to %.1f\n",
                names[v], mean[v], variance[v], quantiles[v][1], quantiles[v][0], quantiles[v][2]);
  std::printf("correlation %.3f\n", cor[1]);
}
