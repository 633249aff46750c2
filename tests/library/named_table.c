/* The costs stand behind the kernels in programs too that were linked to a copy of the table. */
#include "ozr_vector_tables.h"

static void seven(int32_t n, const double* a, double* r) { *r = n + *a + 5; }

int main(void) {
  const float* volatile costs = (const float*)(ozr_efn_kernel_dExp_ttab + 3);
  const double one = 1;
  double r = 0;
  if (costs[0] <= 0 || costs[1] <= 0 || costs[2] <= 0 || costs[3] != 0) return 1;
  /* The library reads the same copy. */
  ozr_efn_kernel_dExp_ttab[1] = seven;
  _efndExp(1, &one, &r);
  return r == 7 ? 0 : 2;
}
