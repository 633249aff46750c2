// The hat of the binomial and the Poisson distribution: a triangle below f, the parallelogram above
// it and two exponential tails.
#pragma once

#include <cmath>

#include "random/distributions/rejection.h"

namespace ozr {

enum TriangularHatPart : int { triangle, parallelogram, left_tail, right_tail };

/// Turns the pairs of a part into points under the hat: the whole part of the place goes to the
/// result, the height, as a share of f at the mode, to v. Heights in the triangle don't matter.
template <class Hat>
void place_candidates(const Hat& h, int part, Candidates<float, int32_t>& c) {
  using Math = VectorMath<float>;
  const int32_t n = c.count;
  float ln_v[most_pairs];
  if (part >= left_tail) Math::block(Math::ln, n, c.v, ln_v);
  for (int32_t i = 0; i < n; ++i) {
    const float u = c.u[i] * h.p4;
    float& v = c.v[i];
    double x;
    switch (part) {
      case triangle:
        x = moved(moved(h.xm, -h.p1 * v), u);
        break;
      case parallelogram:
        x = moved(h.xl, (u - h.p1) * h.inverse_c);
        v = h.c * v + 1 - std::fabs(static_cast<float>(h.xm - x)) * h.inverse_p1;
        break;
      case left_tail:
        x = moved(h.xl, ln_v[i] * h.inverse_left);
        v = (u - h.p2) * v * h.rate_left;
        break;
      default:  // the right tail
        x = moved(h.xr, -ln_v[i] * h.inverse_right);
        v = (u - h.p3) * v * h.rate_right;
    }
    c.result[i] = truncate(x);
  }
}

}  // namespace ozr
