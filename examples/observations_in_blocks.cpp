// Observations that arrive in blocks: the task carries on what it has seen, and no block is kept.
//
// > 100000 observations: mean 5.00, variance 4.03, median 5.0
#include <cstdio>
#include <vector>

#include "ozr_random.h"
#include "ozr_statistics.h"
#include "ozr_threads.h"

int main() {
  const int32_t variables = 1, block = 1000, storage = RSG_SS_BY_OBSERVATION;
  std::vector<double> x(block);
  rsgStreamState* stream = nullptr;
  if (__rsgNewStreamEx(&stream, RSG_MT19937, 0, nullptr) != 0) return 1;

  // If no task can be made, the calls below answer with a status.
  rsgSSTask* task = nullptr;
  __rsgdSSNewTask(&task, &variables, &block, &storage, x.data(), nullptr, nullptr, 0);

  // With sums of the weights in the task, moments go on from the earlier blocks.
  double weight_sums[2] = {0, 0}, mean = 0, square = 0, variance = 0;
  __rsgdSSEditTask(task, RSG_SS_ID_WEIGHT_SUMS, weight_sums);
  __rsgdSSEditMoments(task, &mean, &square, nullptr, nullptr, &variance, nullptr, nullptr);

  // Quantiles of a stream are right to one part in a thousand of all ranks.
  const int32_t order_count = 1, parameter_count = 1;
  const double order = 0.5, accuracy = 1e-3;
  double median = 0;
  __rsgdSSEditStreamQuantiles(task, &order_count, &order, &median, &parameter_count, &accuracy);

  int32_t status = 0;
  for (int b = 0; b < 100 && status == 0; ++b) {
    _rsgdRngGaussian(RSG_INVERSION, stream, block, x.data(), 5, 2);
    status = _rsgdSSBasic(task, RSG_SS_MEAN | RSG_SS_CENTRAL_MOMENT_2, RSG_SS_ONE_PASS,
                          &ozr_threads::all);
    if (status == 0)
      status = _rsgdSSStreamQuantiles(task, RSG_SS_QUANTILES, RSG_SS_STREAM, &ozr_threads::all);
  }
  __rsgSSDeleteTask(&task);
  __rsgDeleteStream(&stream);
  if (status != 0) return std::printf("status %d\n", status), 1;
  std::printf("%.0f observations: mean %.2f, variance %.2f, median %.1f\n", weight_sums[0], mean,
              variance, median);
}
