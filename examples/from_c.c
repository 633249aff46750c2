// Statistics from C, on the calling thread alone: the shortest functions that the library can hand
// its work to.
//
// > mean 20.10, variance 0.40
#include <stdio.h>

#include "ozr_statistics.h"

static void run_items(int64_t items, int64_t threads, void* arguments, ozrParallelBody* body) {
  (void)threads;
  for (int64_t item = 0; item < items; ++item) body(item, 0, 1, arguments);
}
static void run_region(int64_t threads, void* arguments, ozrParallelBody* body) {
  for (int64_t t = 0; t < threads; ++t) body(t, t, threads, arguments);
}
static void run_exclusively(int64_t item, int64_t thread, int64_t count, void* arguments,
                            ozrParallelBody* body) {
  body(item, thread, count, arguments);
}
static int64_t thread_count(void) { return 1; }

static const ThreaderTable here = {run_items, run_items, run_region, run_exclusively, thread_count};

int main(void) {
  // Temperatures, the third of which counts twice.
  const double x[] = {19.5, 20.1, 20.7, 19.5}, weights[] = {1, 1, 2, 1};
  const int32_t variables = 1, observations = 4, storage = RSG_SS_BY_OBSERVATION;
  double mean, square, variance;

  rsgSSTask* task = NULL;
  __rsgdSSNewTask(&task, &variables, &observations, &storage, x, weights, NULL, 0);
  __rsgdSSEditMoments(task, &mean, &square, NULL, NULL, &variance, NULL, NULL);
  const int32_t status =
      _rsgdSSBasic(task, RSG_SS_MEAN | RSG_SS_CENTRAL_MOMENT_2, RSG_SS_ONE_PASS, &here);
  __rsgSSDeleteTask(&task);
  if (status != RSG_SS_OK) return printf("status %d\n", status), 1;
  printf("mean %.2f, variance %.2f\n", mean, variance);
}
