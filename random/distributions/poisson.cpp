// Poisson numbers of one mean. Method 1 takes each from a normal number; method 0 is exact.
//
// Mean below 27: inversion. From 27 on: algorithm PTPE of V. Kachitvichyanukul and B. W. Schmeiser.
// With the mode M, f(i + 1) / f(i) = mean / (i + 1).
#include "random/distributions/inversion.h"
#include "random/distributions/poisson_v.h"
#include "random/distributions/set_up.h"
#include "random/distributions/triangular_hat.h"

namespace ozr {
namespace {

constexpr double least_rejection_mean = 27;

struct PoissonHat {
  float mean;                            // 0 in a new record
  float M, inverse_M, inverse_M3, ln_M;  // the mode, 1 / M, 1 / M^3, ln(M / mean)
  float p1, p2, p3, p4;                  // areas up to the end of each part
  float c, inverse_c, inverse_p1;
  float xm, xl, xr;                   // the middle of the triangle and its ends
  float rate_left, rate_right;        // of the tails
  float inverse_left, inverse_right;  // of these rates
  float level;                        // what doesn't depend on y in the logarithm of f(y) / f(M)
  float below[32], above[32];         // f(M - 1 - j) / f(M) and f(M + 1 + j) / f(M)
};

struct PoissonTable {
  static constexpr int32_t beyond_mode = 16;
  double mean;
  double cumulative[26 + beyond_mode];  // all 0 in a new record
  double last_mean;
  uint64_t reserved;
};

/// Kept with the stream; the layout is that of saved streams.
struct PoissonSetUp {
  PoissonHat hat;
  PoissonTable table;
};
static_assert(sizeof(PoissonSetUp) == 696);

void fill(PoissonTable& table, int32_t length, double mean) {
  table.mean = mean;
  double f = accurate(VectorMath<double>::exp, 0 - mean), sum = f;
  table.cumulative[0] = sum;
  for (int32_t k = 1; k < length; ++k) {
    f *= mean / k;
    table.cumulative[k] = sum += f;
  }
}

int32_t by_inversion(PoissonTable& table, rsgStreamState* stream, int32_t n, int32_t* r,
                     double mean) {
  const int32_t mode = std::max(truncate(mean), 0), length = mode + PoissonTable::beyond_mode;
  const auto term = [=](double t, int32_t k) { return t * (mean / k); };
  const auto set_up_table = [&] { fill(table, length, mean); };
  const auto find = [&](int32_t count, double* u, int32_t* to) {
    find_in_table<Tie::stays>(count, u, to, table.cumulative, length, mode,
                              walk_on(table.cumulative, length, term));
  };
  const auto find_one = [&](double u) {
    double f0 = 0 - mean;
    VectorMath<double>::block(VectorMath<double>::exp, 1, &f0, &f0);
    return find_by_sums(u, f0, term);
  };
  const bool one_off = is_one_off(n, mean, table.last_mean);
  if (table.mean != mean || table.cumulative[0] == 0) {
    if (one_off) return invert_one(stream, r, find_one, set_up_table, find);
    set_up_table();
  }
  return make_from_uniform<double>(stream, n, r, find);
}

void fill(PoissonHat& h, double mean) {
  h.mean = static_cast<float>(mean);
  h.M = static_cast<float>(std::trunc(mean));
  h.inverse_M = 1 / h.M;
  h.inverse_M3 = h.inverse_M * h.inverse_M * h.inverse_M;
  h.ln_M = static_cast<float>(__rsgdLn(h.M / mean));
  const auto width = static_cast<float>(double{2.195f} * square_root(double{h.M}) - double{2.2f});
  h.p1 = std::trunc(width) + 0.5f;
  h.c = static_cast<float>(double{8.56f} / (double{6.83f} + mean) + double{0.133f});
  h.inverse_p1 = 1 / h.p1;
  h.inverse_c = 1 / h.c;
  h.xm = h.M + 0.5f;
  h.xl = h.xm - h.p1;
  h.xr = h.p1 + h.xm;
  const auto left = static_cast<float>((mean - h.xl) / mean);
  const auto right = static_cast<float>((h.xr - mean) / h.xr);
  h.rate_left = left * (0.5f * left + 1);
  h.rate_right = static_cast<float>(right * (0.5 * right + 1));
  h.inverse_left = 1 / h.rate_left;
  h.inverse_right = 1 / h.rate_right;
  h.p2 = (1 + 2 * h.c) * h.p1;
  const double height_left = double{8.25f} / (double{10.86f} + mean) + double{0.109f};
  h.p3 = static_cast<float>(h.p2 + height_left / h.rate_left);
  h.p4 = h.p3 + h.c / h.rate_right;
  h.level = 1 / 12.0f * h.inverse_M - h.M + h.xm * h.ln_M - 1 / 360.0f * h.inverse_M3;
  double above = 1, below = 1;
  for (int32_t j = 0; j < 32; ++j) {
    h.above[j] = static_cast<float>(above *= h.mean / (double{h.M} + 1 + j));
    h.below[j] = static_cast<float>(below *= (double{h.M} - j) / h.mean);
  }
}

/// Clears the mark of each candidate whose v is above f(y) / f(M), by the logarithms:
///
///   ln f(y) / f(M) = (y + 1/2) ln(mean / y) + y - 1 / 12 y + 1 / 360 y^3 + level.
template <class Real>
void test_by_logarithms(Candidates<float, int32_t>& c, Real mean, Real level) {
  using Math = VectorMath<Real>;
  // Doubles are there for their digits, so their kernels are the accurate ones.
  constexpr KernelSlot slot = sizeof(Real) == sizeof(float) ? la_slot : ha_slot;
  const int32_t n = c.count;
  Real ln_v[most_pairs], inverse[most_pairs], ln_ratio[most_pairs];
  for (int32_t i = 0; i < n; ++i) {
    ln_v[i] = c.v[i];
    inverse[i] = static_cast<Real>(c.result[i]);
  }
  call(Math::ln[slot], n, ln_v, ln_v);
  call(Math::inv[slot], n, inverse, inverse);
  transform(n, inverse, ln_ratio, [=](auto q) { return q * mean; });
  call(Math::ln[slot], n, ln_ratio, ln_ratio);
  for (int32_t i = 0; i < n; ++i) {
    const Real y = static_cast<Real>(c.result[i]), q = inverse[i];
    const Real correction = Real(1 / 12.0) * q - Real(1 / 360.0) * (q * q * q);
    const Real bound = (Real(0.5) + y) * ln_ratio[i] + y - correction + level;
    c.accepted[i] = c.accepted[i] && !(bound < ln_v[i]);
  }
}

void test_by_ratios(Candidates<float, int32_t>& c, const PoissonHat& h) {
  const float inverse_mean = 1 / h.mean;
  const auto up = [&](int32_t i) { return h.mean / (h.M + 1 + i); };
  const auto down = [&](int32_t i) { return inverse_mean * (h.M - i); };
  for (int32_t i = 0; i < c.count; ++i) {
    if (!c.accepted[i]) continue;
    const int32_t steps = c.result[i] - static_cast<int32_t>(h.M);
    c.accepted[i] = steps > 0 ? below_ratio(c.v[i], steps, h.above, up)
                              : below_ratio(c.v[i], -steps, h.below, down);
  }
}

int32_t by_rejection(const PoissonHat& h, rsgStreamState* stream, int32_t n, int32_t* r,
                     double mean) {
  const auto part_of = [&](float u) {
    return (u * h.p4 > h.p1) + (u * h.p4 > h.p2) + (u * h.p4 > h.p3);
  };
  const auto test = [&](int part, Candidates<float, int32_t>& c) {
    place_candidates(h, part, c);
    // In a tail, 0 stands for many small v at places far out, where f is much smaller still.
    for (int32_t i = 0; i < c.count; ++i)
      c.accepted[i] =
          c.result[i] > 0 && (part == triangle || c.v[i] <= 1) && (part < left_tail || c.v[i] > 0);
    if (part == triangle) return;  // it lies below f
    if (h.mean <= 100) {
      test_by_ratios(c, h);
    } else if (h.mean < 0x1p16f) {
      test_by_logarithms(c, h.mean, h.level);
    } else {
      // Large multiples of small logarithms: floats would let the numbers spread too far.
      const double M = h.M, level = 1 / (12 * M) - M + (M + 0.5) * __rsgdLn(M / mean);
      test_by_logarithms(c, mean, level);
    }
  };
  return reject<4, float>(stream, n, r, part_of, test);
}

int32_t poisson(rsgStreamState* stream, int32_t n, int32_t* r, double mean) {
  if (!(mean < 0x1p31)) return RSG_BAD_ARGUMENT;  // no number would ever be accepted
  const ErrorGuard guard(replace_singular_logarithm<float>);
  PoissonSetUp* set_up;
  const int32_t status = find_or_add(stream, poisson_set_up, set_up);
  if (status < 0) return status;
  auto& [hat, table] = *set_up;
  if (mean < least_rejection_mean) return by_inversion(table, stream, n, r, mean);
  // A mean that no float holds is set up at every call: the hat can't tell it from its neighbours.
  if (hat.mean != mean) fill(hat, mean);
  return by_rejection(hat, stream, n, r, mean);
}

}  // namespace
}  // namespace ozr

int32_t _rsgiRngPoisson(int32_t method, rsgStreamState* stream, int32_t n, int32_t* r,
                        double lambda) {
  switch (method) {
    case RSG_POISSON_EXACT:
      return ozr::poisson(stream, n, r, lambda);
    case RSG_POISSON_FROM_NORMAL:
      return ozr::poisson_from_normal(stream, n, r, lambda);
  }
  return RSG_BAD_ARGUMENT;
}
