// Negative binomial numbers: failures before the a-th success, a > 0 being any number.
//
// With q = 1 - p the probability of k is
//
//   f(k) = Gamma(a + k) / (Gamma(a) k!) p^a q^k,  f(k + 1) / f(k) = (a + k) q / (k + 1),
//
// and the mode M is the whole part of (a - 1) q / p.
//
// M below 100: inversion. From 100 on: rejection from a hat of five parts, a rectangle around the
// mode, a trapezoid on each side of it and an exponential tail behind each of these.
#include <cmath>

#include "random/distributions/inversion.h"
#include "random/distributions/rejection.h"

namespace ozr {
namespace {

constexpr double least_rejection_mode = 100;

struct NegativeBinomialTable {
  static constexpr int32_t beyond_mode = 64;
  double cumulative[100 + beyond_mode];
};

/// A trapezoid falls from the rectangle's end, where f has the given height, to 0 at its own end.
/// Its places are found by the square root of a multiple of u.
struct Trapezoid {
  float root_slope, root_shift;  // the root's argument as a function of u
  float zero, width;             // the place as a function of the root
  float height;
  float slope, shift;  // a line below f, as a function of the place
};

struct Tail {
  float inverse_ln_ratio;  // ratio: f(k + 1) / f(k) from the tail's beginning on
  float begin;
  float scale;  // height of a point for its u
};

enum HatPart : int {
  rectangle,
  right_trapezoid,
  left_trapezoid,
  right_exponential,
  left_exponential
};

struct NegativeBinomialHat {
  float M;
  float end[5];                // shares of the whole up to the end of each part
  float below[64], above[64];  // f(M - 1 - j) / f(M) and f(M + 1 + j) / f(M)
  float weight;                // ln f(M) but for a constant
  float width, left;           // of the rectangle; the width for the whole u
  float slope_right, shift_right, slope_left, shift_left;  // lines below f
  Trapezoid right_side, left_side;
  Tail right_tail, left_tail;
};

/// Kept with the stream; the layout is that of saved streams.
struct NegativeBinomialSetUp {
  double a, p;
  union {
    NegativeBinomialTable table;
    NegativeBinomialHat hat;
  };
};
static_assert(sizeof(NegativeBinomialSetUp) == 1328 && sizeof(NegativeBinomialHat) == 660 - 16);

/// Ratio f(k + 1) / f(k).
double ratio(double a, double q, double k) { return (a + k) * q / (k + 1); }

/// ln f(k) but for a constant, by Stirling's series. Only differences count; in floats they would
/// drown. The last two terms ought to have the other signs, which matters less than 0.01 and would
/// change the numbers of existing streams.
double weight(double a, double q, double k) {
  // Next to 0 the series would not do.
  if (k < 8) return weight(a, q, k + 1) - __rsgdLn(ratio(a, q, k));
  const double n = a - 1 + k, g = 1 / k, h = 1 / n, g2 = g * g, h2 = h * h;
  return __rsgdLn(n / k * q) * (k + 0.5) + (a - 1) * __rsgdLn(n) +
         g * (1 / 12.0 - g2 * (1 / 360.0 - g2 * (1 / 1260.0))) -
         h * (1 / 12.0 + h2 * (1 / 360.0 + h2 * (1 / 1260.0)));
}

void fill(NegativeBinomialTable& table, int32_t length, double a, double p) {
  const double q = 1 - p;
  double f = accurate(VectorMath<double>::powx, p, a), sum = 0;
  for (int32_t k = 0; k < length; ++k) {
    table.cumulative[k] = sum += f;
    f = f * q * (a + k) / (k + 1);
  }
}

void fill(NegativeBinomialHat& h, double a, double p) {
  using Math = VectorMath<double>;
  const double q = 1 - p;
  const float a1 = static_cast<float>(a - 1), aq = a1 * static_cast<float>(q);
  const float peak = static_cast<float>(aq / p);
  const double M = std::trunc(peak);
  h.M = static_cast<float>(M);
  h.weight = static_cast<float>(weight(a, q, M));
  double above = 1, below = 1;
  for (int32_t j = 0; j < 64; ++j) {
    h.above[j] = static_cast<float>(above *= ratio(a, q, M + j));
    h.below[j] = static_cast<float>(below /= ratio(a, q, M - j - 1));
  }
  // f(k) / f(M).
  const auto height = [&](double k) -> double {
    const double steps = k - M;
    if (steps > 0 && steps <= 64) return h.above[static_cast<int32_t>(steps) - 1];
    if (steps < 0 && steps >= -64) return h.below[static_cast<int32_t>(-steps) - 1];
    return accurate(Math::exp, weight(a, q, k) - weight(a, q, M));
  };

  // The rectangle goes from left + 1 to right. A trapezoid ends where the line through f at left or
  // right and one step further out reaches 0; on the left that is one more, too.
  const double deviation = square_root(peak / p + 0.25);
  const double right = std::ceil(peak - 0.5 + deviation);
  const double right_end = (right + 1) / (right + 1 - (a + right) * q) + right;
  double left = std::trunc(peak - 0.5 - deviation);
  double left_end = (a - 1 + left) * q / (left - (a - 1 + left) * q) + left + 1;
  // With a up to about 2 the trapezoid would end below 0. There the rectangle begins at 0 and has
  // nothing on its left.
  const bool has_left_side = left >= 1 && left_end >= 1;
  if (!has_left_side) left = -1, left_end = 1;
  const double last = std::trunc(right_end), first = std::trunc(left_end);
  const double height_right = height(right), height_left = has_left_side ? height(left) : 0;
  const double height_last = height(last), height_first = has_left_side ? height(first) : 0;
  // Next to the trapezoids' ends, on the side of the mode.
  const double inner_right = height_last / ratio(a, q, last - 1);
  const double inner_left = height_first * ratio(a, q, first);

  const double ratio_right = ratio(a, q, last), ratio_left = ratio(a, q, first - 1);
  const double tail_right = accurate(Math::powx, ratio_right, right_end - 1 - last) * height_last;
  const double tail_left = accurate(Math::powx, ratio_left, left_end - first) * height_first;
  const double ln_right = __rsgdLn(ratio_right), ln_left = __rsgdLn(ratio_left);

  const double width = right - (left + 1), width_right = right_end - right;
  const double width_left = left + 1 - left_end;
  const double areas[] = {width, (0.5 * height_right + inner_right) * width_right,
                          (0.5 * height_left + inner_left) * width_left, -tail_right / ln_right,
                          tail_left / ln_left};
  double sum = 0, sums[5];
  for (int32_t i = 0; i < 5; ++i) sums[i] = sum += static_cast<float>(areas[i]);
  for (int32_t i = 0; i < 5; ++i) h.end[i] = static_cast<float>(sums[i] / sum);

  h.width = static_cast<float>(width / h.end[0]);
  h.left = static_cast<float>(left + 1);
  h.slope_right = static_cast<float>((1 - height_right) / (M - right));
  h.shift_right = static_cast<float>(1 - h.slope_right * M);
  h.slope_left = static_cast<float>((1 - height_left) / (M - left));
  h.shift_left = static_cast<float>(1 - (M + 1) * h.slope_left);

  const auto side = [&](int32_t part, double outer_end, double signed_width, double height,
                        double inner) {
    const double r = inner / height, slope = (2 * r + 1) / (h.end[part] - h.end[part - 1]);
    return Trapezoid{.root_slope = static_cast<float>(slope),
                     .root_shift = static_cast<float>(r * r - h.end[part - 1] * slope),
                     .zero = static_cast<float>(outer_end + r * signed_width),
                     .width = static_cast<float>(signed_width),
                     .height = static_cast<float>(height),
                     .slope = static_cast<float>(-height / signed_width),
                     .shift = static_cast<float>(height * outer_end / signed_width)};
  };
  h.right_side = side(right_trapezoid, right_end, width_right, height_right, inner_right);
  const auto tail = [&](int32_t part, double begin, double height, double ln_ratio) {
    return Tail{.inverse_ln_ratio = static_cast<float>(1 / ln_ratio),
                .begin = static_cast<float>(begin),
                .scale = static_cast<float>(height / (h.end[part] - h.end[part - 1]))};
  };
  h.right_tail = tail(right_exponential, right_end, tail_right, ln_right);
  if (!has_left_side) return;
  h.left_side = side(left_trapezoid, left_end, -width_left, height_left, inner_left);
  h.left_tail = tail(left_exponential, left_end, tail_left, ln_left);
}

int32_t by_inversion(const NegativeBinomialTable& table, int32_t length, rsgStreamState* stream,
                     int32_t n, int32_t* r, double a, double q) {
  const int32_t mode = length - NegativeBinomialTable::beyond_mode;
  const auto term = [=](double t, int32_t k) { return (a + (k - 1)) * q / k * t; };
  return invert<Tie::stays>(stream, n, r, table.cumulative, length, mode, term);
}

int32_t by_rejection(const NegativeBinomialHat& h, rsgStreamState* stream, int32_t n, int32_t* r,
                     double a, double q) {
  using Math = VectorMath<float>;
  const double weight_at_mode = weight(a, q, h.M);
  const auto accepts = [&](int32_t y, float v) {
    const double steps = y - double{h.M};
    if (steps == 0) return v <= 1;
    if (steps > 0 && steps <= 64) return v <= h.above[static_cast<int32_t>(steps) - 1];
    if (steps < 0 && steps >= -64) return v <= h.below[static_cast<int32_t>(-steps) - 1];
    return __rsgsLn(v) <= weight(a, q, y) - weight_at_mode;
  };
  const auto part_of = [&](float u) {
    return (u > h.end[0]) + (u > h.end[1]) + (u > h.end[2]) + (u > h.end[3]);
  };
  const auto test = [&](int part, Candidates<float, int32_t>& c) {
    const int32_t n = c.count;
    const Trapezoid& side = part == right_trapezoid ? h.right_side : h.left_side;
    const Tail& tail = part == right_exponential ? h.right_tail : h.left_tail;
    float w[most_pairs];
    if (part == right_trapezoid || part == left_trapezoid) {
      transform(n, c.u, w, [&](auto u) { return u * side.root_slope + side.root_shift; });
      Math::block(Math::sqrt, n, w, w);
    } else if (part != rectangle) {
      Math::block(Math::ln, n, c.v, w);
    }
    for (int32_t i = 0; i < n; ++i) {
      double place;
      float v = c.v[i];    // the height of the point under the hat
      float below_f = -1;  // a height that f reaches there
      if (part == rectangle) {
        place = moved(h.left, c.u[i] * h.width);
        const auto x = static_cast<float>(place);
        below_f =
            x > h.M + 0.5f ? h.slope_right * x + h.shift_right : h.slope_left * x + h.shift_left;
      } else if (part <= left_trapezoid) {
        place = moved(side.zero, -side.width * w[i]);
        v = w[i] * side.height * v;
        below_f = static_cast<float>(place) * side.slope + side.shift;
      } else {
        place = moved(tail.begin, w[i] * tail.inverse_ln_ratio);
        v = (c.u[i] - h.end[part - 1]) * tail.scale * v;
      }
      const int32_t y = truncate(place);
      c.result[i] = y;
      // In a tail, 0 stands for many small v at places far out, where f is much smaller still.
      const bool is_possible = y >= 0 && (part <= left_trapezoid || v > 0);
      c.accepted[i] = is_possible && (v <= below_f || accepts(y, v));
    }
  };
  return reject<5, float>(stream, n, r, part_of, test);
}

}  // namespace
}  // namespace ozr

int32_t _rsgiRngNegbinomial(int32_t, rsgStreamState* stream, int32_t n, int32_t* r, double a,
                            double p) {
  using namespace ozr;
  const double q = 1 - p, mode = (a - 1) * q / p;
  if (!(a * q / p < 0x1p31)) return -3;  // a mean that no number can reach
  NegativeBinomialSetUp* set_up;
  const int32_t status = find_or_add(stream, negative_binomial_set_up, set_up);
  if (status < 0) return status;

  const bool is_new = set_up->a != a || set_up->p != p;
  if (is_new) *set_up = {.a = a, .p = p};
  if (mode < least_rejection_mode) {
    const int32_t length = std::max(truncate(mode), 0) + NegativeBinomialTable::beyond_mode;
    if (is_new) fill(set_up->table, length, a, p);
    return by_inversion(set_up->table, length, stream, n, r, a, q);
  }
  const ErrorGuard guard(replace_singular_logarithm<float>);
  if (is_new) fill(set_up->hat, a, p);
  return by_rejection(set_up->hat, stream, n, r, a, q);
}
