// Binomial numbers: successes in N trials.
//
// The less probable outcome is counted, with probability p <= 1/2, and the result turned round
// where that is the failure. With s = p / (1 - p) and a = (N + 1) s,
//
//   f(i + 1) / f(i) = a / (i + 1) - s.
//
// Mean below 30: inversion. Else algorithm BTPE of V. Kachitvichyanukul and B. W. Schmeiser, 1988.
#include <cstddef>
#include <iterator>

#include "random/distributions/inversion.h"
#include "random/distributions/set_up.h"
#include "random/distributions/triangular_hat.h"

namespace ozr {
namespace {

constexpr double least_rejection_mean = 30;

struct Trials {
  int32_t N;
  double p, rare, frequent;  // the less probable outcome is counted

  Trials(int32_t N, double p)
      : N(N), p(p), rare(p >= 0.5 ? 1 - p : p), frequent(p >= 0.5 ? p : 1 - p) {}
};

struct BinomialTable {
  static constexpr int32_t beyond_mode = 32;
  double a, s;
  double cumulative[29 + beyond_mode];
};

struct BinomialHat {
  float npq, fm, m;                   // variance, (N + 1) p, mode
  float p1, p2, p3, p4;               // areas up to the end of each part
  float share1, share2, share3;       // the same as shares of the whole
  float xm, xl, xr;                   // the middle of the triangle and its ends
  float rate_left, rate_right;        // of the tails
  float inverse_left, inverse_right;  // of these rates
  float c, inverse_c, inverse_p1, inverse_npq, s;
  float below[32], above[32];  // f(m - 1 - j) / f(m) and f(m + 1 + j) / f(m)
  int32_t N;                   // the parameters before rounding
  double p;
};

/// Kept with the stream; the layout is that of saved streams.
struct BinomialSetUp {
  enum Kind : uint32_t { none, table_kind, hat_kind };
  double N, p;
  union {
    BinomialTable table;
    BinomialHat hat;
  };
  Kind kind;  // N and p don't tell: those of a hat are rounded
  // Calls in a row whose parameters round to the same floats share the hat of the first of them.
  // These are its own parameters.
  int32_t first_N;
  double first_p;  // 0 when the last call had no hat
  double last_mean;

  bool has_table_for(double wanted_N, double wanted_p) const {
    return kind == table_kind && N == wanted_N && p == wanted_p;
  }
  void renew(double new_N, double new_p, Kind new_kind) {
    *this = {.N = new_N,
             .p = new_p,
             .kind = new_kind,
             .first_N = first_N,
             .first_p = first_p,
             .last_mean = last_mean};
  }
};
static_assert(sizeof(BinomialSetUp) == 544 && offsetof(BinomialSetUp, kind) == 520);

void fill(BinomialTable& table, int32_t length, int32_t N, double p, double q) {
  table.s = p / q;
  table.a = (N + 1.0) * table.s;
  double f[std::size(BinomialTable{}.cumulative)];
  f[0] = accurate(VectorMath<double>::powx, q, static_cast<double>(N));
  // What rounding took from q counts N times: of 2e9 trials the table would end 1e-7 below 1. Up
  // to a million that is below 1e-10, and tables keep their bits.
  if (N >= 1000000) f[0] *= 1 + N * (1 - q - p) / q;
  for (int32_t i = 1; i < length; ++i) f[i] = f[i - 1] * (table.a / i - table.s);
  // Summed from the small end.
  double sum = 0;
  for (int32_t i = length - 1; i >= 0; --i) {
    table.cumulative[i] = sum;
    sum += f[i];
  }
  for (int32_t i = 0; i < length; ++i) table.cumulative[i] = sum - table.cumulative[i];
}

int32_t by_inversion(BinomialSetUp& set_up, bool one_off, rsgStreamState* stream, int32_t n,
                     int32_t* r, const Trials& t) {
  set_up.first_p = 0;
  const int32_t mode = std::max(truncate(t.N * t.rare), 0);
  const int32_t length = mode + BinomialTable::beyond_mode;
  const BinomialTable& table = set_up.table;
  const auto set_up_table = [&] {
    set_up.renew(t.N, t.p, BinomialSetUp::table_kind);
    fill(set_up.table, length, t.N, t.rare, t.frequent);
  };
  const auto find = [&](int32_t count, double* u, int32_t* to) {
    const auto term = [&](double f, int32_t i) { return f * (table.a / i - table.s); };
    find_in_table<Tie::goes_up>(count, u, to, table.cumulative, length, mode,
                                walk_on(table.cumulative, length, term));
    // Rounding can leave something above N.
    for (int32_t i = 0; i < count; ++i) to[i] = std::min(to[i], t.N);
  };
  const auto find_one = [&](double u) {
    double f0;
    call(VectorMath<double>::powx[ep_slot], 1, &t.frequent, t.N, &f0);
    const double s = t.rare / t.frequent, a = (t.N + 1.0) * s;
    const auto term = [=](double f, int32_t i) { return f * (a / i - s); };
    return std::min(find_by_sums(u, f0, term), t.N);
  };
  if (!set_up.has_table_for(t.N, t.p)) {
    if (one_off) return invert_one(stream, r, find_one, set_up_table, find);
    set_up_table();
  }
  return make_from_uniform<double>(stream, n, r, find);
}

void fill(BinomialHat& h, const Trials& t) {
  const int32_t N = t.N;
  const double p = t.rare;
  h.N = N;
  h.p = t.p;
  const auto np = static_cast<float>(N * p), q = static_cast<float>(1 - p);
  h.npq = np * q;
  h.inverse_npq = 1 / h.npq;
  h.fm = static_cast<float>(np + p);
  h.m = std::trunc(h.fm);
  h.s = static_cast<float>(p / q);
  h.p1 = std::trunc(static_cast<float>(2.195 * square_root(double{h.npq}) - 4.6 * q)) + 0.5f;
  h.c = static_cast<float>(0.134 + 20.5 / (h.m + 15.3));
  h.xm = h.m + 0.5f;
  h.xl = h.xm - h.p1;
  h.xr = h.xm + h.p1;
  const auto rate = [](float a) { return static_cast<float>(a * (1 + 0.5 * a)); };
  h.rate_left = rate(static_cast<float>((h.fm - h.xl) / (h.fm - p * h.xl)));
  h.rate_right = rate((h.xr - h.fm) / (q * h.xr));
  h.inverse_left = 1 / h.rate_left;
  h.inverse_right = 1 / h.rate_right;
  h.p2 = static_cast<float>(h.p1 * (1.0 + h.c + h.c));
  h.p3 = h.p2 + h.c * h.inverse_left;
  h.p4 = h.p3 + h.c * h.inverse_right;
  const float inverse_p4 = 1 / h.p4;
  h.share1 = h.p1 * inverse_p4;
  h.share2 = h.p2 * inverse_p4;
  h.share3 = h.p3 * inverse_p4;
  h.inverse_c = 1 / h.c;
  h.inverse_p1 = 1 / h.p1;
}

/// Fills `below` and `above`, whose first ones are 0 until then. Only candidates near the mode ask
/// for them: a hat for one number may do without.
void need_ratios(BinomialHat& h, float next_N) {
  if (h.above[0] != 0) return;
  // Packs of quotients first: one by one, they would take twice as long as the products.
  const float a = next_N * h.s;
  for (int32_t j = 0; j < 32; j += 4) {
    const Float4 steps = Float4{0, 1, 2, 3} + static_cast<float>(j);
    const Float4 up = h.m + 1 + steps, down = h.m - steps;
    store(a / up - h.s, h.above + j);
    store(down / (a - h.s * down), h.below + j);
  }
  float above = 1, below = 1;
  for (int32_t j = 0; j < 32; ++j) {
    h.above[j] = above *= h.above[j];
    h.below[j] = below *= h.below[j];
  }
}

/// What Stirling's formula leaves of ln (x - 1)!.
template <class Real>
Real stirling_correction(Real x) {
  const Real r = 1 / x, h = r * r;
  return r * (1 / Real(12) -
              h * (1 / Real(360) - h * (1 / Real(1260) - h * (1 / Real(1680) - h / Real(1188)))));
}

/// ln f(y) / f(m). Two of the four corrections ought to be subtracted. That matters less than 0.01,
/// and would change the numbers of existing streams.
template <class Real>
Real ln_ratio(const BinomialHat& h, Real next_N, int32_t y) {
  const Real f1 = h.m + Real(1), z = next_N - h.m, x1 = y + Real(1), w = next_N - y;
  return stirling_correction(x1) + (stirling_correction(f1) + stirling_correction(z)) +
         stirling_correction(w) + (z - Real(0.5)) * scalar_ln(z / w) + h.xm * scalar_ln(f1 / x1) +
         (y - h.m) * scalar_ln(w * h.s / x1);
}

/// Whether v is at most f(y) / f(m).
class BinomialTest {
 public:
  BinomialTest(BinomialHat& hat, int32_t N) : h(hat), next_N(static_cast<float>(N + 1.0)) {}

  bool operator()(int32_t y, float v) const {
    const auto d = static_cast<float>(y - double{h.m});
    const float k = std::fabs(d);
    if (k <= 20 || k >= h.npq * 0.5f - 1) {
      need_ratios(h, next_N);
      const float a = next_N * h.s;
      const auto up = [&](int32_t i) { return a / (h.m + 1 + i) - h.s; };
      const auto down = [&](int32_t i) { return (h.m - i) / (a - h.s * (h.m - i)); };
      const auto steps = static_cast<int32_t>(k);
      return d > 0 ? below_ratio(v, steps, h.above, up) : below_ratio(v, steps, h.below, down);
    }
    // Bounds on both sides of the logarithm of the ratio spare most of the exact tests.
    const float spread =
        k * h.inverse_npq * ((k * (k * (1 / 3.0f) + 0.625f) + 1 / 6.0f) * h.inverse_npq + 0.5f);
    const float middle = (0 - 0.5f * k) * k * h.inverse_npq;
    const float ln_v = __rsgsLn(v);
    if (ln_v < middle - spread) return true;
    if (ln_v > middle + spread) return false;
    // Large multiples of small logarithms: with many trials floats would decide by their rounding.
    if (next_N < 0x1p16f) return !(ln_v > ln_ratio(h, next_N, y));
    return !(ln_v > ln_ratio<double>(h, next_N, y));
  }

 private:
  BinomialHat& h;
  float next_N;  // N + 1
};

int32_t by_rejection(BinomialHat& h, rsgStreamState* stream, int32_t n, int32_t* r, int32_t N) {
  const auto part_of = [&](float u) { return (u > h.share1) + (u > h.share2) + (u > h.share3); };
  const BinomialTest accepts(h, N);
  const SubnormalGuard guard;
  const auto test = [&](int part, Candidates<float, int32_t>& c) {
    place_candidates(h, part, c);
    for (int32_t i = 0; i < c.count; ++i) {
      const int32_t y = c.result[i];
      const float v = c.v[i];
      c.accepted[i] = part == triangle || (v <= 1 && y >= 0 && y <= N && accepts(y, v));
    }
  };
  return reject<4, float>(stream, n, r, part_of, test);
}

int32_t by_rejection(BinomialSetUp& set_up, bool one_off, rsgStreamState* stream, int32_t n,
                     int32_t* r, const Trials& t) {
  const auto rounded_N = static_cast<float>(t.N), rounded_p = static_cast<float>(t.p);
  Trials first(set_up.first_N, set_up.first_p);
  // Next to 1, equal floats can leave failures quite different probabilities.
  const bool is_shared = static_cast<float>(first.N) == rounded_N &&
                         static_cast<float>(first.p) == rounded_p &&
                         std::fabs(first.rare - t.rare) <= 1e-6 * t.rare;
  if (is_shared) {
    one_off = false;
  } else {
    first = t;
    set_up.first_N = t.N;
    set_up.first_p = t.p;
  }
  const BinomialHat& kept = set_up.hat;
  if (set_up.kind != BinomialSetUp::hat_kind || kept.N != first.N || kept.p != first.p) {
    if (one_off) {
      BinomialHat hat = {};
      fill(hat, first);
      return by_rejection(hat, stream, n, r, t.N);
    }
    set_up.renew(rounded_N, rounded_p, BinomialSetUp::hat_kind);
    fill(set_up.hat, first);
    need_ratios(set_up.hat, static_cast<float>(first.N + 1.0));
  }
  return by_rejection(set_up.hat, stream, n, r, t.N);
}

}  // namespace
}  // namespace ozr

int32_t _rsgiRngBinomial(int32_t, rsgStreamState* stream, int32_t n, int32_t* r, int32_t trials,
                         double p) {
  using namespace ozr;
  BinomialSetUp* set_up;
  int32_t status = find_or_add(stream, binomial_set_up, set_up);
  if (status < 0) return status;
  const Trials t(trials, p);
  const double mean = t.N * t.rare;
  const bool one_off = is_one_off(n, mean, set_up->last_mean);
  status = mean < least_rejection_mean ? by_inversion(*set_up, one_off, stream, n, r, t)
                                       : by_rejection(*set_up, one_off, stream, n, r, t);
  if (status < 0 || !(p >= 0.5)) return status;
  for (int32_t i = 0; i < n; ++i) r[i] = trials - r[i];
  return status;
}
