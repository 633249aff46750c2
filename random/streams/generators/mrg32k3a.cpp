// MRG32K3A: the difference of two recurrences,
//
//   x[t] = 1403580 x[t-2] -  810728 x[t-3] mod m1,   m1 = 2^32 - 209
//   y[t] =  527612 y[t-1] - 1370589 y[t-3] mod m2,   m2 = 2^32 - 22853
//   z[t] = x[t] - y[t] mod m1
//
// P. L'Ecuyer, Good parameters and implementations for combined multiple recursive random number
// generators, 1999.
//
// Long requests take steps of 16, by the first row of the 16th power of a recurrence's matrix: two
// elements then fit a register and none waits for the one before. Skipping ahead takes the powers
// whose exponents are powers of two from a table.
#include <bit>

#include "random/streams/generators/generator.h"
#include "random/streams/loaded_states.h"

namespace ozr {
namespace {

struct MRG32K3AState {
  rsgStreamState stream;
  uint32_t x[3], y[3];  // the last elements, the oldest first; never all 0
};
static_assert(sizeof(MRG32K3AState) == 40);

/// The next element is c[0] v[t-lag] + c[1] v[t-lag+1] + c[2] v[t-lag+2] mod 2^32 - gap.
struct Recurrence {
  uint32_t gap;
  int64_t c[3];
};
constexpr Recurrence x_step = {209, {-810728, 1403580, 0}};
constexpr Recurrence y_step = {22853, {-1370589, 0, 527612}};
constexpr Recurrence x_16_steps = {209, {0x2BE4D11D, -0x4F76450B, 0x1464380F}};
constexpr Recurrence y_16_steps = {22853, {0x30C751B6, -0x1E0D0594, -0x2CDBC50E}};

constexpr uint32_t modulus(const Recurrence& r) { return 0 - r.gap; }
constexpr double one_over_m1 = 0x1.000000D10000Bp-32;

uint64_t multiply(uint64_t x, uint32_t c) { return x * c; }
Wide2 multiply(Wide2 x, uint32_t c) { return multiply_low(x, Wide2{} + c); }

/// A difference of two residues, which can be negative, as a residue.
template <class Wide>
Wide from_difference(Wide x, uint32_t modulus) {
  return x + ((0 - (x >> 63)) & modulus);
}

template <const Recurrence& r, class Wide>
Wide combine(Wide v0, Wide v1, Wide v2) {
  // Multiples of the modulus keep the sum positive; it stays below 2^64.
  constexpr uint64_t negative =
      (r.c[0] < 0 ? -r.c[0] : 0) + (r.c[1] < 0 ? -r.c[1] : 0) + (r.c[2] < 0 ? -r.c[2] : 0);
  Wide sum = Wide{} + negative * modulus(r);
  const auto add = [&](Wide v, int64_t c) {
    if (c > 0) sum += multiply(v, static_cast<uint32_t>(c));
    if (c < 0) sum -= multiply(v, static_cast<uint32_t>(-c));
  };
  add(v0, r.c[0]);
  add(v1, r.c[1]);
  add(v2, r.c[2]);
  // 2^32 = gap mod m: folded twice, the sum lies below 2 m.
  for (int i = 0; i < 2; ++i) sum = (sum & 0xFFFFFFFF) + multiply(sum >> 32, r.gap);
  return from_difference<Wide>(sum - modulus(r), modulus(r));
}

template <const Recurrence& r>
uint64_t advance(uint32_t (&v)[3]) {
  const auto next = combine<r, uint64_t>(v[0], v[1], v[2]);
  v[0] = v[1], v[1] = v[2], v[2] = static_cast<uint32_t>(next);
  return next;
}

/// The last 16 elements, and room for two that follow them.
struct History {
  uint64_t v[18];

  /// Makes the elements i and i + 1 of the next 16.
  template <const Recurrence& r>
  Wide2 renew(int i) {
    const auto two = [this](int k) {
      Wide2 x;
      std::memcpy(&x, v + k, sizeof x);
      return x;
    };
    const Wide2 next = combine<r>(two(i), two(i + 1), two(i + 2));
    std::memcpy(v + i, &next, sizeof next);
    if (i == 0) std::memcpy(v + 16, &next, sizeof next);
    return next;
  }
};

void next(rsgStreamState* stream, int32_t n, uint32_t* r) {
  auto& [header, x, y] = *reinterpret_cast<MRG32K3AState*>(stream);
  const auto one = [&](uint64_t& new_x, uint64_t& new_y) {
    new_x = advance<x_step>(x);
    new_y = advance<y_step>(y);
    return static_cast<uint32_t>(from_difference(new_x - new_y, modulus(x_step)));
  };
  if (n >= 32) {
    History old_x, old_y;
    for (int i = 0; i < 16; ++i) *r++ = one(old_x.v[i], old_y.v[i]);
    for (n -= 16; n >= 16; n -= 16, r += 16) {
      for (int i = 0; i < 16; i += 2) {
        const Wide2 difference = old_x.renew<x_16_steps>(i) - old_y.renew<y_16_steps>(i);
        const Wide2 z = from_difference(difference, modulus(x_step));
        const __m128i words = _mm_shuffle_epi32(__m128i(z), 0x08);
        _mm_storel_epi64(reinterpret_cast<__m128i*>(r + i), words);
      }
    }
    std::copy_n(old_x.v + 13, 3, x);
    std::copy_n(old_y.v + 13, 3, y);
  }
  for (uint64_t unused[2]; n > 0; --n) *r++ = one(unused[0], unused[1]);
}

/// From the seeds first, first + 1 and first + 2, where there are so many.
void seed(uint32_t (&v)[3], int32_t first, int32_t n, const uint32_t* seeds, uint32_t modulus) {
  for (int32_t i = 0; i < 3; ++i) v[i] = first + i < n ? seeds[first + i] % modulus : 1;
  if ((v[0] | v[1] | v[2]) == 0) v[0] = 1;
}

struct Matrix {
  uint32_t rows[3][3];
};

/// a[0] b[0] + a[1] b[1] + a[2] b[2] mod m.
constexpr uint32_t inner_product(const uint32_t (&a)[3], uint32_t b0, uint32_t b1, uint32_t b2,
                                 uint32_t m) {
  return static_cast<uint32_t>(
      (uint64_t{a[0]} * b0 % m + uint64_t{a[1]} * b1 % m + uint64_t{a[2]} * b2 % m) % m);
}

constexpr Matrix multiply(const Matrix& a, const Matrix& b, uint32_t m) {
  Matrix product = {};
  for (int i = 0; i < 3; ++i)
    for (int k = 0; k < 3; ++k)
      product.rows[i][k] = inner_product(a.rows[i], b.rows[0][k], b.rows[1][k], b.rows[2][k], m);
  return product;
}

/// Applies the matrix to the last three elements.
constexpr void apply(const Matrix& a, uint32_t (&v)[3], uint32_t m) {
  const uint32_t old[3] = {v[0], v[1], v[2]};
  for (int i = 0; i < 3; ++i) v[i] = inner_product(a.rows[i], old[0], old[1], old[2], m);
}

/// A step of the recurrence leads from the last three elements, the oldest first, to those one
/// later.
struct Leaps {
  Matrix by_power[64];  // 2^k steps
};
template <const Recurrence& r>
constexpr Leaps leaps = [] {
  constexpr uint32_t m = modulus(r);
  const auto residue = [](int64_t c) { return static_cast<uint32_t>(c < 0 ? c + m : c); };
  Leaps result = {};
  Matrix step = {{{0, 1, 0}, {0, 0, 1}, {residue(r.c[0]), residue(r.c[1]), residue(r.c[2])}}};
  for (Matrix& power : result.by_power) {
    power = step;
    step = multiply(step, step, m);
  }
  return result;
}();

template <const Recurrence& r>
void skip(uint32_t (&v)[3], uint64_t steps) {
  for (; steps != 0; steps &= steps - 1)
    apply(leaps<r>.by_power[std::countr_zero(steps)], v, modulus(r));
}

}  // namespace

bool check_mrg32k3a(rsgStreamState* stream) {
  const auto& [header, x, y] = *reinterpret_cast<MRG32K3AState*>(stream);
  const auto are_residues = [](const uint32_t(&v)[3], uint32_t m) {
    return v[0] < m && v[1] < m && v[2] < m && (v[0] | v[1] | v[2]) != 0;
  };
  return are_residues(x, modulus(x_step)) && are_residues(y, modulus(y_step));
}

}  // namespace ozr

int32_t __rsgBRngMRG32K3AInitStream(int32_t method, rsgStreamState* stream, int32_t n,
                                    const uint32_t* params) {
  auto& [header, x, y] = *reinterpret_cast<ozr::MRG32K3AState*>(stream);
  constexpr uint32_t m1 = ozr::modulus(ozr::x_step), m2 = ozr::modulus(ozr::y_step);
  if (method == RSG_INIT_SEED) {
    ozr::seed(x, 0, n, params, m1);
    ozr::seed(y, 3, n, params, m2);
    return 0;
  }
  if (method != RSG_INIT_SKIP_AHEAD) return ozr::refuse_to_move(method);
  const uint64_t steps = ozr::skipped_numbers(params);
  ozr::skip<ozr::x_step>(x, steps);
  ozr::skip<ozr::y_step>(y, steps);
  return 0;
}

int32_t __rsgiBRngMRG32K3A(rsgStreamState* stream, int32_t n, uint32_t* r) {
  ozr::next(stream, n, r);
  return 0;
}
int32_t __rsgdBRngMRG32K3A(rsgStreamState* stream, int32_t n, double* r, double a, double b) {
  return ozr::scaled_numbers<ozr::next>(stream, n, r, a, b, ozr::one_over_m1);
}
int32_t __rsgsBRngMRG32K3A(rsgStreamState* stream, int32_t n, float* r, float a, float b) {
  return ozr::scaled_numbers<ozr::next>(stream, n, r, a, b, ozr::one_over_m1);
}

void __rsgiVect3PowMod(uint32_t* x, const uint32_t* c, uint32_t m, uint64_t e) {
  using ozr::Matrix;
  const Matrix step = {{{0, 1, 0}, {0, 0, 1}, {c[2], c[1], c[0]}}};
  const Matrix none = {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
  const auto multiply = [m](const Matrix& a, const Matrix& b) { return ozr::multiply(a, b, m); };
  uint32_t v[3] = {x[0], x[1], x[2]};
  ozr::apply(ozr::power(step, e, none, multiply), v, m);
  std::copy_n(v, 3, x);
}

uint32_t __rsgiPowMod(uint32_t g, uint64_t e, uint32_t m) {
  return ozr::power(g, e, uint32_t{1}, [m](uint32_t a, uint32_t b) {
    return static_cast<uint32_t>(uint64_t{a} * b % m);
  });
}
