// Statistics from C. Given no threads, the library does all work on the calling one.
//
// > mean 20.10, variance 0.40
#include <stdio.h>

#include "ozr_statistics.h"

int main(void) {
  // Temperatures, the third of which counts twice.
  const double x[] = {19.5, 20.1, 20.7, 19.5}, weights[] = {1, 1, 2, 1};
  const int32_t variables = 1, observations = 4, storage = RSG_SS_BY_OBSERVATION;
  double mean, square, variance;

  rsgSSTask* task = NULL;
  __rsgdSSNewTask(&task, &variables, &observations, &storage, x, weights, NULL, 0);
  __rsgdSSEditMoments(task, &mean, &square, NULL, NULL, &variance, NULL, NULL);
  const int32_t status =
      _rsgdSSBasic(task, RSG_SS_MEAN | RSG_SS_CENTRAL_MOMENT_2, RSG_SS_ONE_PASS, NULL);
  __rsgSSDeleteTask(&task);
  if (status != RSG_SS_OK) return printf("status %d\n", status), 1;
  printf("mean %.2f, variance %.2f\n", mean, variance);
}
