/* Two normal numbers with the correlation 0.8, and the logarithm of e. */
#include <ozr_random.h>
#include <ozr_vector_math.h>
#include <stdio.h>

int main(void) {
  const double mean[2] = {0, 0}, factor[4] = {1, 0, 0.8, 0.6}, e = 2.718281828459045;
  double r[2], one;
  rsgStreamState* stream;
  int32_t status = __rsgNewStreamEx(&stream, RSG_MT19937, 0, NULL);
  if (status == 0) status = _rsgdRngGaussianMV(2, stream, 1, r, 2, 0, mean, factor);
  if (status != 0) return 1;
  __rsgDeleteStream(&stream);
  _efndLn(1, &e, &one);
  printf("%g %g, %g\n", r[0], r[1], one);
  return one == 1 ? 0 : 2;
}
