// Scalar functions for set-ups and single tests, which report no errors.
//
// The logarithm of x = 2^k m, with a short c near 1/m from a table:
//
//   ln x = k ln 2 - ln c + ln(1 + r), r = m c - 1,
//
// and a polynomial for the last term. Within 0.54 units in the last place.
#include "numeric/formulas.h"
#include "ozr_random.h"
#include "vector_math/exp_log/log_tables.h"

double __rsgdLn(double x) {
  using namespace ozr;
  if (x == 0) return -744.4400719213812;  // ln 2^-1074
  const bool subnormal = bits(x) >> fraction_bits<double> == 0;
  const auto [m, k] = subnormal ? decompose(x * 0x1p52, -52) : decompose(x);

  // The nearest integer to 64 (m - 1).
  const uint64_t j = bits(m + (0x1p42 - 0.99267578125)) >> 4 & 0x7F;
  const auto [c, high, low] = ln_short_64[j];
  const double m_high = from_bits<double>(bits(m) >> 21 << 21);
  const double r_high = m_high * c - 1, r_low = (m - m_high) * c, r = r_low + r_high;

  const double sum_high = high + r_high + k * ln_2_high<double>;
  const double sum_low = low + k * ln_2_low<double>;
  const double r2 = r * r;
  const double p5 = (0.1428709072311373 * r - 0.1666800146149218) * r + 0.1999999994995557;
  const double p2 = (-0.24999999959276006 * r + 0.33333333333333787) * r - 0.5000000000000031;
  const double p = p5 * (r2 * r2 * r) + p2 * r2;
  // Near 1 the small part of r is no longer small beside the result.
  if (j == 0 && k == 0) return p + sum_low + (sum_high + r_low);
  return p + (sum_low + r_low) + sum_high;
}

float __rsgsLn(float x) { return static_cast<float>(__rsgdLn(x)); }

double __rsgdSqrt(double x) { return ozr::square_root(x); }

double __rsgdFloor(double x) {
  if (!(ozr::magnitude(x) < 0x1p52)) return x + 0;  // whole, infinite or a NaN
  const double cut = static_cast<double>(static_cast<int64_t>(x));
  return ozr::with_sign_of(x, cut > x ? cut - 1 : cut);
}
