// Trials that succeed with probability p: 1 for a success, 0 for a failure.
#include <bit>
#include <cstring>

#include "random/distributions/frame.h"

int32_t _rsgiRngBernoulli(int32_t, rsgStreamState* stream, int32_t n, int32_t* r, double p) {
  // The uniform numbers stand where the results go. None of them has a sign, so that their bits
  // have the order of their values.
  const int32_t status = ozr::draw(stream, n, reinterpret_cast<float*>(r));
  if (status < 0) return status;
  const auto bound = static_cast<float>(p);
  // Rounding can deliver 1 itself; sure successes must stay above it.
  const int32_t above = bound >= 1 ? INT32_MAX : std::bit_cast<int32_t>(bound);
  for (int32_t i = 0; i < n; ++i) {
    int32_t u;
    std::memcpy(&u, r + i, sizeof u);
    r[i] = above > u;
  }
  return status;
}
