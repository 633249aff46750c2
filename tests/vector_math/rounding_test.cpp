/*
 * Puts the double and float rounding functions through the same templated checks, with Functions
 * carrying the pointers. Expected results are tabulated for arguments without a minus sign and
 * mirrored to negative ones before they go to the shared special-value checks. The other tests
 * change the rounding direction or the flush mode around the calls and compare bits, which tells
 * -0.0 from 0.
 */
#include <gtest/gtest.h>
#include <xmmintrin.h>

#include "numeric/formulas.h"
#include "support/vector_function.h"

using namespace test;

namespace {

// MXCSR values that differ only in the rounding field. Their exception flags are clear, which the
// comparison in check_directions relies on.
constexpr uint32_t to_nearest = 0x1F80, down = 0x3F80, up = 0x5F80, to_zero = 0x7F80;

template <class Real>
struct Functions {
  using Unary = void(int32_t, const Real*, Real*);
  Unary *floor, *ceil, *trunc, *round, *rint, *nearby;
  void (*modf)(int32_t, const Real*, Real*, Real*);
  Real c;  // from here on numbers have no fraction
};
// Six members share one type, so two swapped names would still compile: keep the order of the
// struct.
constexpr Functions<double> doubles = {_efndFloor, _efndCeil,      _efndTrunc, _efndRound,
                                       _efndRint,  _efndNearbyInt, _efndModf,  0x1p52};
constexpr Functions<float> floats = {_efnsFloor, _efnsCeil,      _efnsTrunc, _efnsRound,
                                     _efnsRint,  _efnsNearbyInt, _efnsModf,  0x1p23f};

template <class Real>
void check_table(const Functions<Real>& f) {
  using Limits = std::numeric_limits<Real>;
  // below_half is the largest number under 0.5. Adding 0.5 to it rounds to 1, so floor(x + 0.5)
  // would fail its row, where round is 0.
  constexpr Real infinity = Limits::infinity(), tiny = Limits::denorm_min(),
                 below_half = Real(0.5) - Limits::epsilon() / 4;
  // The upper half of this NaN is that of an infinity.
  const Real signalling = ozr::from_bits<Real>(ozr::bits(infinity) + 1),
             quiet = ozr::quieted(signalling);
  const Real c = f.c;
  // Ties separate two columns: 2.5 gives 3 for round, away from zero, but 2 for rint, to even. At
  // the odd c + 1, adding 0.5 would already round to c + 2.
  const struct {
    Real x, floor, ceil, trunc, round, rint, fraction;
  } rows[] = {
      {0, 0, 0, 0, 0, 0, 0},
      {tiny, 0, 1, 0, 0, 0, tiny},
      {below_half, 0, 1, 0, 0, 0, below_half},
      {0.5, 0, 1, 0, 1, 0, 0.5},
      {1.5, 1, 2, 1, 2, 2, 0.5},
      {2.5, 2, 3, 2, 3, 2, 0.5},
      {2.75, 2, 3, 2, 3, 3, 0.75},
      {3, 3, 3, 3, 3, 3, 0},
      {c / 2 - Real(0.5), c / 2 - 1, c / 2, c / 2 - 1, c / 2, c / 2, 0.5},
      {c - Real(0.5), c - 1, c, c - 1, c, c, 0.5},
      {c, c, c, c, c, c, 0},
      {c + 1, c + 1, c + 1, c + 1, c + 1, c + 1, 0},
      {2 * c + 2, 2 * c + 2, 2 * c + 2, 2 * c + 2, 2 * c + 2, 2 * c + 2, 0},
      {infinity, infinity, infinity, infinity, infinity, infinity, 0},
      {quiet, quiet, quiet, quiet, quiet, quiet, quiet},
      {signalling, quiet, quiet, quiet, quiet, quiet, quiet},
  };
  std::vector<UnaryCase<Real>> floor, ceil, trunc, round, rint;
  std::vector<SpecialCase<Real>> fraction;
  for (const auto& row : rows) {
    // Mirroring swaps floor and ceil: the row of 2.5 also yields floor(-2.5) = -3, taken from its
    // ceil column.
    floor.insert(floor.end(), {{row.x, row.floor, 0}, {-row.x, -row.ceil, 0}});
    ceil.insert(ceil.end(), {{row.x, row.ceil, 0}, {-row.x, -row.floor, 0}});
    trunc.insert(trunc.end(), {{row.x, row.trunc, 0}, {-row.x, -row.trunc, 0}});
    round.insert(round.end(), {{row.x, row.round, 0}, {-row.x, -row.round, 0}});
    rint.insert(rint.end(), {{row.x, row.rint, 0}, {-row.x, -row.rint, 0}});
    fraction.insert(fraction.end(), {{row.x, 0, row.fraction, 0}, {-row.x, 0, -row.fraction, 0}});
  }
  check_special_values("floor", f.floor, Real(-1.25), floor);
  check_special_values("ceil", f.ceil, Real(-1.25), ceil);
  check_special_values("trunc", f.trunc, Real(-1.25), trunc);
  check_special_values("round", f.round, Real(-1.25), round);
  check_special_values("rint", f.rint, Real(-1.25), rint);
  check_special_values("nearbyint", f.nearby, Real(-1.25), rint);
  check_special_values("fraction", second_result(f.modf), Real(-1.25), Real(0), fraction);
  std::vector<SpecialCase<Real>> integer;
  // The integer part of modf has to match trunc, signs of zeros included, so those cases serve
  // again.
  for (const auto& row : trunc) integer.push_back({row.a, 0, row.expected, 0});
  check_special_values("integer", first_result(f.modf), Real(-1.25), Real(0), integer);
}

TEST(Rounding, SpecialValues) {
  check_table(doubles);
  check_table(floats);
}

/// The caller's direction counts for rint and nearbyint alone, and is there again afterwards.
template <class Real>
void check_directions(const Functions<Real>& f) {
  const Real x[] = {2.3, -2.7, 0.5, -0.5};
  const struct {
    uint32_t control;
    Real rint[4];
  } rows[] = {{to_nearest, {2, -3, 0, -0.0}},
              {down, {2, -3, -0.0, -1}},
              {up, {3, -2, 1, -0.0}},
              {to_zero, {2, -2, 0, -0.0}}};
  const Real floor[] = {2, -3, 0, -1}, round[] = {2, -3, 1, -1};
  for (const auto& row : rows) {
    Real r[5][4];
    _mm_setcsr(row.control);
    f.floor(4, x, r[0]);
    f.round(4, x, r[1]);
    // The calls may set sticky exception flags, so these are masked off. The read covers floor and
    // round, which ran before it.
    const uint32_t control_after = _mm_getcsr() & ~_MM_EXCEPT_MASK;
    f.rint(4, x, r[2]);
    f.nearby(4, x, r[3]);
    // Back to nearest before the assertions, so that later code does not inherit the direction.
    _mm_setcsr(to_nearest);
    EXPECT_EQ(control_after, row.control);
    EXPECT_EQ(std::memcmp(r[0], floor, sizeof floor), 0);
    EXPECT_EQ(std::memcmp(r[1], round, sizeof round), 0);
    EXPECT_EQ(std::memcmp(r[2], row.rint, sizeof row.rint), 0) << std::hex << row.control;
    EXPECT_EQ(std::memcmp(r[3], row.rint, sizeof row.rint), 0) << std::hex << row.control;
  }
}

TEST(Rounding, OnlyRintFollowsTheCallersDirection) {
  check_directions(doubles);
  check_directions(floats);
}

TEST(Rounding, FlushedArgumentsAreZeros) {
  // In this mode ceil(0x1p-1074) is 0, while check_table expects 1. Bits are compared below
  // because == could take a subnormal for zero here.
  const FlushMode flushing;
  const double x[] = {-0x1p-1074, 0x1p-1074};
  double floor[2], ceil[2], integer[2], fraction[2];
  _efndFloor(2, x, floor);
  _efndCeil(2, x, ceil);
  _efndModf(2, x, integer, fraction);
  const double zeros[] = {-0.0, 0};
  for (const double* r : {floor, ceil, integer, fraction})
    EXPECT_EQ(std::memcmp(r, zeros, sizeof zeros), 0);
}

}  // namespace
