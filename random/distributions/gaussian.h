// Gaussian numbers of either precision, for distributions that are made from them.
#pragma once

#include "ozr_random.h"

namespace ozr {

inline int32_t draw_gaussian(int32_t method, rsgStreamState* stream, int32_t n, double* r, double a,
                             double sigma) {
  return _rsgdRngGaussian(method, stream, n, r, a, sigma);
}
inline int32_t draw_gaussian(int32_t method, rsgStreamState* stream, int32_t n, float* r, float a,
                             float sigma) {
  return _rsgsRngGaussian(method, stream, n, r, a, sigma);
}

}  // namespace ozr
