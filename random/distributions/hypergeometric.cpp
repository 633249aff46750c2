// Hypergeometric numbers: how many of m marked elements are in a sample of s out of l.
//
// The smaller class (N1 elements, the other N2) is counted in the smaller one of the sample and
// what it leaves (k elements), so that the number x goes from 0 to R = min(N1, k), and
//
//   f(x + 1) / f(x) = (N1 - x) (k - x) / ((x + 1) (N2 - k + x + 1)).
//
// Mode below 40: inversion. From 40 on: algorithm H2PE of V. Kachitvichyanukul and B. W. Schmeiser,
// 1985, whose hat is a rectangle and two exponential tails.
#include <cmath>
#include <limits>
#include <utility>

#include "random/distributions/inversion.h"
#include "random/distributions/rejection.h"

namespace ozr {
namespace {

constexpr int32_t least_rejection_mode = 40;

struct Population {
  int32_t l, N1, N2, k, R, mode;

  Population(int32_t l, int32_t s, int32_t m)
      : l(l),
        N1(std::min(m, l - m)),
        N2(std::max(m, l - m)),
        k(std::min(s, l - s)),
        R(std::min(N1, k)) {
    mode = truncate((N1 + 1.0f) * (k + 1.0f) / (l + 2.0f));
  }

  /// f(x + 1) / f(x) and f(x - 1) / f(x); the second has no divisor that could be 0.
  template <class Real>
  Real ratio_up(Real x) const {
    return (N1 - x) * (k - x) / ((x + 1) * (static_cast<Real>(N2 - k) + x + 1));
  }
  float ratio_down(float x) const {
    return x * (static_cast<float>(N2 - k) + x) / ((N1 + 1 - x) * (k + 1 - x));
  }
};

/// The set-up is kept with the stream; the layouts are those of saved streams.
struct HypergeometricKey {
  double l, m, s;
  bool operator==(const HypergeometricKey&) const = default;
};

struct HypergeometricTable {
  HypergeometricKey key;
  double length, mode;
  double cumulative[];  // as many as there are values, most of them beyond the length
};

enum HatPart : int { rectangle, left_tail, right_tail };

struct HypergeometricHat {
  HypergeometricKey key;
  float p1, p2, p3;             // areas up to the end of each part
  float xl, xr;                 // ends of the rectangle
  float xm, xn, xk, nm;         // what the factorials of f are taken of at the mode, plus 1/2
  float rate_left, rate_right;  // of the tails
  float inverse_left, inverse_right;
  uint32_t reserved;
  double a;                    // ln of the factorials at the mode
  float below[64], above[64];  // f(mode - 1 - j) / f(mode) and f(mode + 1 + j) / f(mode)
};
static_assert(sizeof(HypergeometricHat) == 600);

double ln_factorial(double j) {
  if (j < 16) {
    double product = 1;
    for (; j > 1; --j) product *= j;
    return __rsgdLn(product);
  }
  const double r = 1 / j;
  return 0.9189385332 - j + (j + 0.5) * __rsgdLn(j) + r * (1 / 12.0 - 1 / 360.0 * (r * r));
}

/// -ln f(x) but for a constant. In it, l counts as the nearest float, as saved streams have it.
double ln_factorials(const Population& p, double x) {
  const double rounding = p.l - double{static_cast<float>(p.l)};
  return ln_factorial(x) + ln_factorial(p.N1 - x) + ln_factorial(p.k - x) +
         ln_factorial(p.N2 - p.k + x) + rounding;
}

/// The table ends where the probabilities no longer count; what is left is summed from 1 downwards.
void fill(HypergeometricTable& table, const Population& p) {
  const double l = p.l;
  const double ln_f0 =
      ln_factorial(p.N2) + ln_factorial(l - p.k) - ln_factorial(p.N2 - p.k) - ln_factorial(l);
  double* cumulative = table.cumulative;
  double f = accurate(VectorMath<double>::exp, ln_f0), sum = f;
  cumulative[0] = sum;
  int32_t i = 0;
  for (; i < p.mode; ++i) {
    f *= p.ratio_up<double>(i);
    cumulative[i + 1] = sum += f;
  }
  for (; i < p.R; ++i) {
    f *= p.ratio_up<double>(i);
    if (f < std::numeric_limits<double>::epsilon()) break;
    cumulative[i + 1] = f;
  }
  table.length = i + 1;
  table.mode = p.mode;
  double rest = std::exchange(cumulative[i], 1);
  while (--i > p.mode) rest = std::exchange(cumulative[i], cumulative[i + 1] - rest);
}

int32_t by_inversion(const HypergeometricTable& table, const Population& p, rsgStreamState* stream,
                     int32_t n, int32_t* r) {
  const int32_t length = truncate(table.length);
  const auto nothing = [](auto...) {};  // the table ends with 1
  return make_from_uniform<double>(stream, n, r, [&](int32_t count, double* u, int32_t* to) {
    find_in_table<Tie::goes_up>(count, u, to, table.cumulative, length, p.mode, nothing);
  });
}

void fill(HypergeometricHat& h, const Population& p) {
  using Math = VectorMath<float>;
  const auto N1 = static_cast<float>(p.N1), N2_k = static_cast<float>(p.N2 - p.k);
  const auto k = static_cast<float>(p.k), M = static_cast<float>(p.mode);
  const float variance = N1 * p.N2 * (p.l - p.k) * k / (p.l - 1.0f);
  const auto deviation = static_cast<float>(square_root(double{variance}) / p.l);
  const float d = std::trunc(1.5f * deviation) + 0.5f;
  h.xm = M + 0.5f;
  h.xl = h.xm - d;
  h.xr = h.xm + d;
  h.a = ln_factorials(p, p.mode);
  const auto height = [&](float x) {
    return accurate(Math::exp, static_cast<float>(h.a - ln_factorials(p, x)));
  };
  const float left = height(std::trunc(h.xl)), right = height(std::trunc(h.xr) - 1);
  const auto rate = [](float ratio) { return static_cast<float>(-__rsgdLn(ratio)); };
  h.rate_left = rate((h.xl + N2_k) * h.xl / (N1 + 1 - h.xl) / (k + 1 - h.xl));
  h.rate_right = rate((N1 + 1 - h.xr) * (k + 1 - h.xr) / h.xr / (h.xr + N2_k));
  h.inverse_left = 1 / h.rate_left;
  h.inverse_right = 1 / h.rate_right;
  h.p1 = 2 * d;
  h.p2 = left * h.inverse_left + h.p1;
  h.p3 = right * h.inverse_right + h.p2;
  h.xn = N1 + 0.5f - M;
  h.xk = k + 0.5f - M;
  h.nm = h.xm + N2_k;
  float above = 1, below = 1;
  for (int32_t j = 0; j < 64; ++j) {
    h.above[j] = above *= p.ratio_up<float>(M + j);
    h.below[j] = below *= p.ratio_down(M - j);
  }
}

/// Whether v is at most f(y) / f(mode).
class HypergeometricTest {
 public:
  HypergeometricTest(const HypergeometricHat& hat, const Population& population)
      : h(hat), p(population) {}

  bool operator()(int32_t y, float v) const { return p.R <= 16000 ? near(y, v) : far(y, v); }

 private:
  bool near(int32_t y, float v) const {
    const auto M = static_cast<float>(p.mode);
    const auto up = [&](int32_t i) { return p.ratio_up<float>(M + i); };
    const auto down = [&](int32_t i) { return p.ratio_down(M - i); };
    const int32_t steps = y - p.mode;
    return steps >= 0 ? below_ratio(v, steps, h.above, up) : below_ratio(v, -steps, h.below, down);
  }

  /// Bounds on both sides of the logarithm of the ratio spare most of the exact tests. Large
  /// multiples of small differences meet here, so floats would not do.
  bool far(int32_t y, float v) const {
    const double M = p.mode, y1 = y + 1.0, ym = y - M, yn = p.N1 + 1.0 - y, yk = p.k + 1.0 - y;
    const double nk = p.N2 - p.k + y1;
    const double g = yn * yk / (nk * y1) - 1, g2 = g * g;
    const double upper = g * (1 - 0.5 * g + g2 / 3);
    const double lower = upper - 0.25 * (g2 * g2) / (g < 0 ? 1 + g : 1);
    double bound = y * upper + 0.0034 - M * lower, slack = 0;
    const auto add = [&](double weight, double e) {
      bound += weight * e * (1 + e * (e / 3 - 0.5));
      slack += weight * (e * e * e * e) / (e < 0 ? 1 + e : 1);
    };
    add(h.xm, -ym / y1);
    add(h.xn, ym / yn);
    add(h.xk, ym / yk);
    add(h.nm, -ym / nk);
    const double ln_v = __rsgsLn(v);
    if (ln_v > bound) return false;
    if (ln_v < (y + M) * (lower - upper) - 0.0078 + bound - 0.25 * slack) return true;
    return !(ln_v > h.a - ln_factorials(p, y));
  }

  const HypergeometricHat& h;
  const Population& p;
};

int32_t by_rejection(const HypergeometricHat& h, const Population& p, rsgStreamState* stream,
                     int32_t n, int32_t* r) {
  using Math = VectorMath<float>;
  const auto part_of = [&](float u) { return (u * h.p3 > h.p1) + (u * h.p3 > h.p2); };
  const HypergeometricTest accepts(h, p);
  const auto test = [&](int part, Candidates<float, int32_t>& c) {
    float logarithm[most_pairs];
    if (part != rectangle) Math::block(Math::ln, c.count, c.v, logarithm);
    for (int32_t i = 0; i < c.count; ++i) {
      const float u = c.u[i] * h.p3;
      float height = c.v[i];  // of the point under the hat
      double x;
      switch (part) {
        case rectangle:
          x = moved(h.xl, u);
          break;
        case left_tail:
          x = moved(h.xl, logarithm[i] * h.inverse_left);
          height = h.rate_left * height * (u - h.p1);
          break;
        default:  // the right tail
          x = moved(h.xr, -logarithm[i] * h.inverse_right);
          height = h.rate_right * height * (u - h.p2);
      }
      c.result[i] = truncate(x);
      // In a tail, 0 stands for many small heights far out, where f is much smaller still.
      c.accepted[i] =
          x >= 0 && x <= p.R && (part == rectangle || height > 0) && accepts(c.result[i], height);
    }
  };
  return reject<3, float>(stream, n, r, part_of, test);
}

/// The stream's set-up for the key, a new one if it has another.
template <class SetUp>
int32_t find_or_fill(rsgStreamState* stream, const HypergeometricKey& key, uint32_t size,
                     const Population& p, SetUp*& set_up) {
  const auto fits = [=](uint32_t found) { return found == size; };
  void* data = find_usable_data(stream, hypergeometric_set_up, fits);
  if (data != nullptr && *static_cast<const HypergeometricKey*>(data) == key) {
    set_up = static_cast<SetUp*>(data);
    return 0;
  }
  const int32_t status = renew_chunk(stream, hypergeometric_set_up, size, data);
  if (status < 0) return status;
  set_up = static_cast<SetUp*>(data);
  set_up->key = key;
  fill(*set_up, p);
  return status;
}

int32_t count_smaller_class(rsgStreamState* stream, int32_t n, int32_t* r, const Population& p,
                            const HypergeometricKey& key) {
  if (p.R <= 0) {
    std::fill_n(r, std::max(n, 0), 0);
    return 0;
  }
  if (p.mode < least_rejection_mode) {
    HypergeometricTable* table;
    const auto size = static_cast<uint32_t>(sizeof *table + 8 * (int64_t{p.R} + 1));
    const int32_t status = find_or_fill(stream, key, size, p, table);
    if (status < 0) return status;
    return by_inversion(*table, p, stream, n, r);
  }
  HypergeometricHat* hat;
  const int32_t status = find_or_fill(stream, key, sizeof *hat, p, hat);
  if (status < 0) return status;
  return by_rejection(*hat, p, stream, n, r);
}

}  // namespace
}  // namespace ozr

int32_t _rsgiRngHypergeometric(int32_t, rsgStreamState* stream, int32_t n, int32_t* r, int32_t l,
                               int32_t s, int32_t m) {
  using namespace ozr;
  if (s < 0 || s > l || m < 0 || m > l) return RSG_BAD_ARGUMENT;
  const ErrorGuard guard(replace_singular_logarithm<float>);
  const HypergeometricKey key = {double(l), double(m), double(s)};
  const int32_t status = count_smaller_class(stream, n, r, Population(l, s, m), key);
  if (status < 0) return status;

  const bool other_class = m > l - m, rest = s >= l - s;
  for (int32_t i = 0; i < n; ++i) {
    // Of the marked elements those that the sample leaves are counted when it is the larger part.
    const int32_t x = other_class ? (rest ? l - s - r[i] : s - r[i]) : r[i];
    r[i] = rest ? m - x : x;
  }
  return status;
}
