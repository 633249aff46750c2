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
#include "random/distributions/negative_binomial_tail.h"
#include "random/distributions/rejection.h"
#include "random/distributions/set_up.h"

namespace ozr {
namespace {

constexpr double least_rejection_mode = 100;

struct NegativeBinomialTable {
  static constexpr int32_t beyond_mode = 64;
  double cumulative[99 + beyond_mode];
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
  double last_mean;

  bool is_for(double wanted_a, double wanted_p) const { return a == wanted_a && p == wanted_p; }
  void renew(double new_a, double new_p) {
    *this = {.a = new_a, .p = new_p, .last_mean = last_mean};
  }
};
static_assert(sizeof(NegativeBinomialSetUp) == 1328 && sizeof(NegativeBinomialHat) == 660 - 16);

/// f(k + 1) / f(k).
double ratio(double a, double q, double k) { return (a + k) * q / (k + 1); }

/// ln f(k) but for a constant, less the level, by Stirling's series. The last two terms with h
/// ought to have the other sign, which matters less than 0.01 and would change the numbers of
/// existing streams.
template <class Real>
Real weight(Real a1, Real q, Real k, Real level) {
  // Next to 0 the series would not do.
  if (k < 8) return weight(a1, q, k + 1, level) - scalar_ln((a1 + 1 + k) * q / (k + 1));
  constexpr Real c1 = 1 / 12.0, c3 = 1 / 360.0, c5 = 1 / 1260.0;
  const Real g = 1 / k, h = 1 / (a1 + k), g2 = g * g, h2 = h * h;
  return scalar_ln(a1 * q * g + q) * (k + Real(0.5)) - level + g * (c1 - g2 * (c3 - g2 * c5)) -
         h * (c1 + h2 * (c3 + h2 * c5)) + a1 * scalar_ln(a1 + k);
}

void fill(NegativeBinomialTable& table, int32_t length, double a, double p) {
  const double q = 1 - p;
  double f = accurate(VectorMath<double>::powx, p, a), sum = 0;
  for (int32_t k = 0; k < length; ++k) {
    table.cumulative[k] = sum += f;
    f = f * q * (a + k) / (k + 1);
  }
}

/// The trapezoid and the tail on one side of the rectangle. Heights are those of f, f(M) being 1.
struct HatSide {
  double begin;   // the last number before the trapezoid on the right, the first one on the left
  double end;     // where the trapezoid ends and the tail begins
  double width;   // of the trapezoid, negative on the left
  double height;  // at `begin`
  double low;     // one whole number before `end`
  double tail;    // of the tail at its begin
  double ln_ratio = 1;  // what a step to the right adds to the logarithm of the tail

  double trapezoid_area() const { return (0.5 * height + low) * magnitude(width); }
  double tail_area() const { return tail / magnitude(ln_ratio); }
};

/// Fills `below` and `above`, whose first ones are 0 until then. Only candidates near the mode ask
/// for them: a hat for one number may do without.
void need_ratios(NegativeBinomialHat& h, double a, double q) {
  if (h.above[0] != 0) return;
  double above = 1, below = 1;
  for (int32_t j = 0; j < 64; ++j) {
    h.above[j] = static_cast<float>(above *= ratio(a, q, double{h.M} + j));
    h.below[j] = static_cast<float>(below /= ratio(a, q, double{h.M} - j - 1));
  }
}

/// f(k) / f(M) for up to 64 steps from M to k.
float near_mode(NegativeBinomialHat& h, double a, double q, double steps) {
  if (steps == 0) return 1;
  need_ratios(h, a, q);
  const auto j = static_cast<int32_t>(magnitude(steps)) - 1;
  return steps > 0 ? h.above[j] : h.below[j];
}

/// A trapezoid ends where the line through f at its begin and one step further out reaches 0.
template <class Height>
HatSide right_side(const Height& height, double a, double q, double begin) {
  const double end = (begin + 1) / (begin + 1 - (a + begin) * q) + begin, last = std::trunc(end);
  const double at_last = height(last), step = ratio(a, q, last);
  return {.begin = begin,
          .end = end,
          .width = end - begin,
          .height = height(begin),
          .low = at_last / ratio(a, q, last - 1),
          .tail = accurate(VectorMath<double>::powx, step, end - 1 - last) * at_last,
          .ln_ratio = __rsgdLn(step)};
}

/// On the left it ends one step further out. With a up to about 2 that would be below 0: then there
/// is nothing on the left, and the rectangle begins at 0.
template <class Height>
HatSide left_side(const Height& height, double a, double q, double begin) {
  const double end = (a - 1 + begin) * q / (begin - (a - 1 + begin) * q) + begin + 1;
  if (!(begin >= 1 && end >= 1)) return {.begin = -1};
  const double last = std::trunc(end);
  const double at_last = height(last), step = ratio(a, q, last - 1);
  return {.begin = begin,
          .end = end,
          .width = end - (begin + 1),
          .height = height(begin),
          .low = at_last * ratio(a, q, last),
          .tail = accurate(VectorMath<double>::powx, step, end - last) * at_last,
          .ln_ratio = __rsgdLn(step)};
}

/// The part has the shares from `from` to `to`.
Trapezoid trapezoid(const HatSide& side, float from, float to) {
  const double r = side.low / side.height, slope = (2 * r + 1) / (to - from);
  return {.root_slope = static_cast<float>(slope),
          .root_shift = static_cast<float>(r * r - from * slope),
          .zero = static_cast<float>(side.end + r * side.width),
          .width = static_cast<float>(side.width),
          .height = static_cast<float>(side.height),
          .slope = static_cast<float>(-side.height / side.width),
          .shift = static_cast<float>(side.height * side.end / side.width)};
}
Tail tail(const HatSide& side, float from, float to) {
  return {.inverse_ln_ratio = static_cast<float>(1 / side.ln_ratio),
          .begin = static_cast<float>(side.end),
          .scale = static_cast<float>(side.tail / (to - from))};
}

void fill(NegativeBinomialHat& h, double a, double p) {
  const double q = 1 - p;
  const auto a1 = static_cast<float>(a - 1), single_q = static_cast<float>(q);
  const auto peak = static_cast<float>(a1 * single_q / p);
  const double M = std::trunc(peak);
  h.M = static_cast<float>(M);
  h.weight = weight<float>(a1, single_q, h.M, 0);

  const double weight_at_mode = weight<double>(a - 1, q, M, 0);
  const auto height = [&](double k) -> double {  // f(k) / f(M)
    if (magnitude(k - M) <= 64) return near_mode(h, a, q, k - M);
    return accurate(VectorMath<double>::exp, weight<double>(a - 1, q, k, 0) - weight_at_mode);
  };
  const double deviation = square_root(peak / p + 0.25);
  const HatSide right = right_side(height, a, q, std::ceil(peak - 0.5 + deviation));
  const HatSide left = left_side(height, a, q, std::trunc(peak - 0.5 - deviation));
  const double width = right.begin - (left.begin + 1);
  const double areas[] = {width, right.trapezoid_area(), left.trapezoid_area(), right.tail_area(),
                          left.tail_area()};
  double sum = 0, sums[5];
  for (int32_t i = 0; i < 5; ++i) sums[i] = sum += static_cast<float>(areas[i]);
  for (int32_t i = 0; i < 5; ++i) h.end[i] = static_cast<float>(sums[i] / sum);

  h.width = static_cast<float>(width / h.end[0]);
  h.left = static_cast<float>(left.begin + 1);
  h.slope_right = static_cast<float>((1 - right.height) / (M - right.begin));
  h.shift_right = static_cast<float>(1 - h.slope_right * M);
  h.slope_left = static_cast<float>((1 - left.height) / (M - left.begin));
  h.shift_left = static_cast<float>(1 - (M + 1) * h.slope_left);
  h.right_side = trapezoid(right, h.end[rectangle], h.end[right_trapezoid]);
  h.right_tail = tail(right, h.end[left_trapezoid], h.end[right_exponential]);
  if (left.width == 0) return;
  h.left_side = trapezoid(left, h.end[right_trapezoid], h.end[left_trapezoid]);
  h.left_tail = tail(left, h.end[right_exponential], h.end[left_exponential]);
}

int32_t by_inversion(NegativeBinomialSetUp& set_up, bool one_off, rsgStreamState* stream, int32_t n,
                     int32_t* r, double a, double p, double mode) {
  const double q = 1 - p;
  const int32_t first = truncate(std::max(mode, 0.0));
  const int32_t length = first + NegativeBinomialTable::beyond_mode;
  const double* table = set_up.table.cumulative;
  const bool is_long = p < NegativeBinomialTail::largest_p;
  const auto term = [&](double t, int32_t k) { return (a + (k - 1)) * q / k * t; };
  const auto leap = [&](int32_t count, const double* u, const int32_t* place, int32_t* to) {
    const NegativeBinomialTail tail(a, p);
    for (int32_t i = 0; i < count; ++i) to[place[i]] = tail.number(u[place[i]], length);
  };
  const auto set_up_table = [&] {
    set_up.renew(a, p);
    fill(set_up.table, length, a, p);
  };
  const auto find = [&](int32_t count, double* u, int32_t* to) {
    if (is_long)
      find_in_table<Tie::stays>(count, u, to, table, length, first, leap);
    else
      find_in_table<Tie::stays>(count, u, to, table, length, first, walk_on(table, length, term));
  };
  const auto find_one = [&](double u) {
    double f0;
    call(VectorMath<double>::powx[ep_slot], 1, &p, a, &f0);
    return find_by_sums(u, f0, term);
  };
  if (!set_up.is_for(a, p)) {
    if (one_off && !is_long) return invert_one(stream, r, find_one, set_up_table, find);
    set_up_table();
  }
  return make_from_uniform<double>(stream, n, r, find);
}

int32_t by_rejection(NegativeBinomialHat& h, rsgStreamState* stream, int32_t n, int32_t* r,
                     double a, double q) {
  using Math = VectorMath<float>;
  // Below this, streams have always been tested in floats. Beyond it their rounding would decide.
  const bool in_floats = a < 0x1p16 * (1 - q);  // a and the mean together
  const auto a1 = static_cast<float>(a - 1), single_q = static_cast<float>(q);
  const double weight_at_mode = in_floats ? 0 : weight<double>(a - 1, q, h.M, 0);
  const auto accepts = [&](int32_t y, float v) {
    const double steps = y - double{h.M};
    if (magnitude(steps) <= 64) return v <= near_mode(h, a, q, steps);
    if (in_floats) return __rsgsLn(v) <= weight<float>(a1, single_q, y, h.weight);
    return __rsgsLn(v) <= weight<double>(a - 1, q, y, weight_at_mode);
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
  if (!(a * q / p < 0x1p31)) return RSG_BAD_ARGUMENT;  // a mean that no number can reach
  NegativeBinomialSetUp* set_up;
  const int32_t status = find_or_add(stream, negative_binomial_set_up, set_up);
  if (status < 0) return status;

  const bool one_off = is_one_off(n, a * q / p, set_up->last_mean);
  if (mode < least_rejection_mode) return by_inversion(*set_up, one_off, stream, n, r, a, p, mode);
  const ErrorGuard guard(replace_singular_logarithm<float>);
  if (!set_up->is_for(a, p)) {
    if (one_off) {
      NegativeBinomialHat hat = {};
      fill(hat, a, p);
      return by_rejection(hat, stream, n, r, a, q);
    }
    set_up->renew(a, p);
    fill(set_up->hat, a, p);
    need_ratios(set_up->hat, a, q);
  }
  return by_rejection(set_up->hat, stream, n, r, a, q);
}
