// Negative binomial numbers far out, where p is small: a walk along the probabilities f(k) would
// take some 1/p steps.
//
// For any real x, F(x) below it and S(x) above it are, of a total of 1,
//
//   F(x) = f(x) q (a + x) / a (1 + u1 + u1 u2 + u1 u2 u3 + ...),   ui = p (a + x + i) / (a + i),
//   S(x) = f(x) q (a + x) / (x + 1) / p / (1 + d1 / (1 + d2 / (1 + ...))),
//
// the first one for up to 1.5 / p, the second one beyond. The number for a uniform u is the least
// whole one above the x with F(x) = u, which Newton's method finds. Of 200,000 numbers, for a from
// 10^-5 to 1.3 and p from 10^-7 to 0.0035, none was wrong.
#pragma once

#include "random/distributions/frame.h"

namespace ozr {

/// With a up to 1.4, as the mode below 100 has it.
class NegativeBinomialTail {
 public:
  static constexpr double largest_p = 0.004;

  NegativeBinomialTail(double a, double given_p)
      : a(a),
        q(1 - given_p),
        p(1 - q),
        // q is rounded, so that all probabilities add up to 1 + excess.
        excess(p > 0 ? a * ((given_p - p) / p) : 0),
        ln_q(__rsgdLn(q)),
        ln_scale(a * __rsgdLn(given_p) - __rsgdLGamma(a)) {}

  /// The number for u, which is known to be least or more.
  int32_t number(double u, int32_t least) const {
    // Where the total is below 1, nothing would be left above the last ones.
    const double above = std::max(1 - u + excess, (1 - u) / 2);
    const double first = least - 1, last = INT32_MAX;
    double x = p > 0 ? std::clamp(__rsgdLn(above) / ln_q - 1, first, last) : first;
    // Behind a step below 1e-3 the next one would be below 1e-7. With a tiny a, rounding alone can
    // be more.
    double step = 1;
    for (int i = 0; i < 40 && magnitude(step) > 1e-3; ++i) {
      const double f = probability(x), slope = f * (1 + 0.5 * ((a - 1) / (x + 1) + ln_q));
      if (x * p < 1.5) {  // ln F is nearly straight over ln x
        const double F = f * sum_below(x);
        const double ln_factor = __rsgdLn(u / F) * F / (x * slope);
        step = x * (accurate(VectorMath<double>::exp, ln_factor) - 1);
      } else {  // ln S over x
        const double S = f * sum_above(x);
        step = __rsgdLn(S / above) * S / slope;
      }
      step = std::clamp(x + step, first, last) - x;
      x += step;
    }
    return x < last ? truncate(x) + 1 : INT32_MAX;
  }

 private:
  /// f(x) = p^a / Gamma(a) q^x Gamma(x + a) / Gamma(x + 1). The last quotient is w^(a - 1), with
  /// w = x + a / 2, but for a series in 1 / w^2.
  double probability(double x) const {
    const double w = x + a / 2, e = a - 1, h = 1 / (w * w), pairs = e * (e - 1) / 2;
    const double c1 = -a / 12, c2 = (e - 2) * (e - 3) / 12 * (2 * a + 5 * a * a) / 240;
    const double ln_leading = ln_scale + x * ln_q + e * __rsgdLn(w);
    return accurate(VectorMath<double>::exp, ln_leading) * (1 + pairs * h * (c1 + c2 * h));
  }

  /// F(x) / f(x).
  double sum_below(double x) const {
    double term = 1, sum = 1;
    for (double i = 1; term > 1e-16 * sum; ++i) sum += term *= (a + x + i) / (a + i) * p;
    return sum * q * (a + x) / a;
  }

  /// S(x) / f(x), from the numerators and denominators of the fraction's approximations.
  double sum_above(double x) const {
    const double z = q / p;
    double A0 = 0, A = 1, B0 = 1, B = 1, before = 0;
    double c = x + 2;
    for (double i = 0; magnitude(A - before) > 1e-16 * A; ++i, c += 2) {
      before = A;
      const double d1 = (1 - a + i) * (x + 1 + i) / ((c - 1) * c) * z;
      A0 = A + d1 * A0, B0 = B + d1 * B0;
      const double d2 = (i + 1) * (x + 1 + a + i) / (c * (c + 1)) * z;
      const double new_A = A0 + d2 * A, new_B = B0 + d2 * B;
      A0 /= new_B, B0 /= new_B, A = new_A / new_B, B = 1;
    }
    return A * (a + x) * q / (x + 1) / p;
  }

  double a, q, p, excess, ln_q, ln_scale;
};

}  // namespace ozr
