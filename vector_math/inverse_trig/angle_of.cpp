// The angle of any point, in two-part arithmetic:
//
//   a/b = c + ..., arctan(a/b) = arctan c + arctan t,   t = (a - c b) / (b + c a)
//
// with c in the middle of the half octave in which the ratio lies; below 1/8, c = 0. Then
// arctan t = t (1 + s Q(s)), s = t^2.
#include <algorithm>
#include <cmath>

#include "vector_math/inverse_trig/arc_tangent.h"
#include "vector_math/inverse_trig/inverse_trig_tables.h"

namespace ozr {
namespace {

constexpr TwoPart<double> quarter_pi = {0.78539816339744828, 3.061616997868383e-17},
                          half_pi = {1.5707963267948966, 6.123233995736766e-17},
                          three_quarters_pi = {2.3561944901923448, 9.1848509936051484e-17},
                          whole_pi = {3.1415926535897931, 1.2246467991473532e-16};

/// arctan(a/b) for positive numbers within 2^54 of each other.
TwoPart<double> arc_of_ratio(double a, double b) {
  const double ratio = a / b;
  // Both scaled so that products neither overflow nor lose bits.
  const double scale = a > 0x1p400 ? 0x1p-600 : a < 0x1p-400 ? 0x1p600 : 1;
  const TwoPart<double> y = {a * scale, 0}, x = {b * scale, 0};

  TwoPart<double> start = {0, 0}, t;
  if (ratio < 0.125) {
    t = y / x;
  } else {
    const auto half_octave = static_cast<uint32_t>((bits(ratio) >> 32) - 0x3FC00000) >> 19;
    const auto& row = arc_rows[std::min(half_octave, 113u)];
    start = {row[0], row[1]};
    const double c =
        from_bits<double>((bits(ratio) & 0xFFF8000000000000) | uint64_t{0x00040000} << 32);
    t = (y + -(x * TwoPart<double>{c, 0})) / (x + y * TwoPart<double>{c, 0});
  }
  const double s = t.high * t.high;
  const double series = s * horner(s, -0.063136887768996452, 0.076835397697038191,
                                   -0.090907955961158596, 0.11111110301985087, -0.14285714282625969,
                                   0.19999999999994408, -0.33333333333333331);
  return start + (t + t * TwoPart<double>{series, 0});
}

}  // namespace

double angle_of(double a, double b) {
  // Through a product, a subnormal number is read as the registers ask, and a NaN quieted.
  a = a * 1.0, b = b * 1.0;
  if (is_nan(a) || is_nan(b)) return a + b;
  const bool left = std::signbit(b);
  const double y = magnitude(a), x = magnitude(b);
  const auto signed_angle = [=](double angle) { return std::copysign(angle, a); };
  if (y == infinity<double>) {
    if (x < infinity<double>) return signed_angle(value_of(half_pi));
    return signed_angle(value_of(left ? three_quarters_pi : quarter_pi));
  }
  if (x == infinity<double> || y == 0) return signed_angle(left ? value_of(whole_pi) : 0);
  if (x == 0) return signed_angle(value_of(half_pi));

  const auto exponent_field = [](double v) { return static_cast<int>(bits(v) >> 52); };
  const int distance = exponent_field(y) - exponent_field(x);
  if (distance <= -54) return signed_angle(left ? value_of(whole_pi) : y / x);
  if (distance >= 74) return signed_angle(value_of(half_pi));
  if (distance >= 54) return signed_angle((half_pi.low - b / y) + half_pi.high);

  const TwoPart<double> arc = arc_of_ratio(y, x);
  return signed_angle(value_of(left ? whole_pi + -arc : arc));
}

}  // namespace ozr
