// Integration in both precisions: every kind of spline, any limits, in blocks and on threads, with
// the caller's own parts, and what is refused.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <bit>
#include <cfenv>
#include <cmath>
#include <limits>
#include <vector>

#include "support/data_fitting.h"
#include "support/threaders.h"

namespace {

/// A task, and the arguments of its integration with their usual values.
template <class T>
struct Request : test::SplineTask<T> {
  using test::SplineTask<T>::SplineTask, test::SplineTask<T>::task;
  // An empty vector is passed on as a null address, meaning no hint.
  std::vector<T> left_hint, right_hint;  // data hints
  int64_t llimhint = 0, rlimhint = 0, rhint = 0;
  // Each callback, and the search, gets this Request as its user data.
  DFIntegrCallback *left = nullptr, *inside = nullptr, *right = nullptr;
  DFSearchCallback* search = nullptr;
  const ThreaderTable* threader = nullptr;
  int32_t status = 0;

  /// The integrals from a[j] to b[j], as rhint orders them.
  std::vector<T> operator()(const std::vector<T>& a, const std::vector<T>& b, int64_t n = -1) {
    if (n < 0) n = static_cast<int64_t>(a.size());
    std::vector<T> r(static_cast<size_t>(n * task->ny), -77);
    status = test::DataFitting<T>::integrate(task, 0, n, a.data(), llimhint, b.data(), rlimhint,
                                             left_hint.empty() ? nullptr : left_hint.data(),
                                             right_hint.empty() ? nullptr : right_hint.data(),
                                             r.data(), rhint, left, this, right, this, inside, this,
                                             search, this, threader);
    return r;
  }
  // Returns the first function's integral only, even when the task has more.
  T between(T a, T b) { return (*this)(std::vector<T>{a}, std::vector<T>{b})[0]; }
};

template <class T>
class Integration : public testing::Test {};
using Precisions = testing::Types<double, float>;
TYPED_TEST_SUITE(Integration, Precisions);

// Relative to the size of the integral; tests multiply it by that size and sometimes by a small
// factor.
template <class T>
constexpr double tolerance = sizeof(T) == sizeof(double) ? 1e-14 : 4e-6;

TYPED_TEST(Integration, EveryKind) {
  using T = TypeParam;
  struct Pair {
    double a, b, integral;
  };
  const double t = 0.5;
  const struct {
    const char* name;
    // With DF_UNIFORM these are only the two ends, and nx tells how many breakpoints lie between
    // and on them.
    std::vector<double> x;
    int64_t order, type;
    // c holds the pieces one after another, each with its coefficients in rising powers of the
    // distance from its left breakpoint. y holds the values of step functions, one per breakpoint.
    std::vector<double> c, y;
    // Limits outside the partition continue the first or last piece. For "linear", 0 to 3 gives 1
    // + 2 = 3, the stretch from -1 to 0 adds -1 and that from 3 to 4 adds -0.5, which makes 1.5.
    // Steps continue with the first and last values of y instead: 10 + 50 + 30 = 90 from the
    // right.
    std::vector<Pair> pairs;
    int64_t xhint = 0, nx = 0;
  } splines[] = {
      {"linear", {0, 1, 3}, 2, 0, {0, 2, 2, -1}, {}, {{0, 3, 3}, {-1, 4, 1.5}, {0.5, 1, 0.75}}},
      {"even linear",
       {0, 4},
       2,
       0,
       {1, 2, 3, 2, 5, 2, 7, 2},
       {},
       {{0, 4, 20}, {-1, 5, 30}, {0.5, 3.5, 15}},
       DF_UNIFORM,
       5},
      {"parabola",
       {0, 1, 3},
       3,
       0,
       {1, 2, 3, 6, 8, 3},
       {},
       {{0, 3, 39}, {-1, 4, 85}, {1, 1.5, 4.125}}},
      {"cubic",
       {0, 1, 2, 3},
       4,
       0,
       {0, 26. / 15, 0, -11. / 15, 1, -7. / 15, -11. / 5, 5. / 3, 0, 2. / 15, 14. / 5, -14. / 15},
       {},
       {{0, 3, 1.9}, {-1, 4, 89. / 20}, {0.5, 2.5, 67. / 64}}},
      // The fourth power of such a step is too large for a float.
      {"even cubic, huge steps",
       {0, 3e10},
       4,
       0,
       {1, 0, 0, 0, 3, 0, 0, 0, 5, 0, 0, 0},
       {},
       {{0, 3e10, 9e10}},
       DF_UNIFORM,
       4},
      {"any order",
       {0, 1, 3},
       6,
       0,
       std::vector<double>(12, 1),
       {},
       {{0, t, t + t * t / 2 + t * t * t / 3 + pow(t, 4) / 4 + pow(t, 5) / 5 + pow(t, 6) / 6}}},
      {"steps from the right",
       {0, 1, 3},
       0,
       DF_STEPS_FROM_RIGHT,
       {},
       {10, 20, 30},
       {{0, 3, 50}, {-1, 4, 90}, {0.5, 0.75, 2.5}, {1, 3, 40}}},
      {"steps from the left",
       {0, 1, 3},
       0,
       DF_STEPS_FROM_LEFT,
       {},
       {10, 20, 30},
       {{0, 3, 80}, {-1, 4, 120}, {0.5, 0.75, 5}, {1, 3, 60}}},
      {"even steps from the right",
       {0, 3},
       0,
       DF_STEPS_FROM_RIGHT,
       {},
       {10, 20, 30, 40},
       {{0, 3, 60}, {-1, 4, 110}, {1, 2, 20}},
       DF_UNIFORM,
       4},
      {"even steps from the left",
       {0, 3},
       0,
       DF_STEPS_FROM_LEFT,
       {},
       {10, 20, 30, 40},
       {{0, 3, 90}, {-1, 4, 140}, {1, 2, 30}},
       DF_UNIFORM,
       4}};
  for (const auto& spline : splines) {
    Request<T> request(spline.x, spline.order, spline.type, spline.c, spline.y, spline.xhint,
                       spline.nx);
    for (const auto& [a, b, integral] : spline.pairs) {
      SCOPED_TRACE(testing::Message() << spline.name << " from " << a << " to " << b);
      const T r = request.between(static_cast<T>(a), static_cast<T>(b));
      EXPECT_NEAR(r, integral, 8 * tolerance<T> * std::fabs(integral));
      // Exact equality is meant: swapping the limits may change the sign and nothing else, not
      // even the rounding.
      EXPECT_EQ(request.between(static_cast<T>(b), static_cast<T>(a)), -r);
      EXPECT_EQ(request.between(static_cast<T>(a), static_cast<T>(a)), 0);
      EXPECT_TRUE(
          std::isnan(request.between(std::numeric_limits<T>::quiet_NaN(), static_cast<T>(b))));
    }
  }
}

/// Knots between the breakpoints, in every form that the construction takes.
TYPED_TEST(Integration, QuadraticsWithKnots) {
  using T = TypeParam;
  // 1 + 2x + 3x^2 around each breakpoint.
  Request<T> spline({0, 1, 2.5}, 3, DF_BETWEEN_POINTS, {1, 2, 3, 6, 8, 3, 24.75, 17, 3});
  // The same two inner knots in two forms: once with the outer breakpoints around them, once
  // alone.
  std::vector<T> all = {0, 0.25, 1.375, 2.5}, ends = {0.25, 1.375};
  const struct {
    const T* ic;
    int64_t type;
  } forms[] = {{nullptr, 0}, {all.data(), DF_KNOTS}, {ends.data(), DF_KNOTS + DF_END_KNOTS}};
  // All three pieces are the same parabola, so moving the knots between them must leave the
  // integrals unchanged: x + x^2 + x^3 gives 21.984 - 0.111 = 21.873.
  for (const auto& form : forms) {
    test::DataFitting<T>::edit_array(spline.task, DF_ATTR_IC, form.ic);
    // The editor refuses a null address, so the form without knots has to be stored directly.
    spline.task->ic = form.ic;
    ozr_df_kernel_iEditVal(spline.task, DF_ATTR_IC_TYPE, form.type);
    // The callback always fails, so it would show if it were called for limits inside the
    // partition. The second interval begins left of it and is therefore left out.
    for (const auto only_left : {false, true}) {
      spline.left = nullptr;
      if (only_left)
        spline.left = [](const int64_t*, const int64_t*, const void*, const int64_t*, const void*,
                         void*, void*) -> int32_t { return -1; };
      EXPECT_NEAR(spline.between(T(0.1), T(2.4)), 21.873, 22 * tolerance<T>);
      if (only_left) continue;
      EXPECT_NEAR(spline.between(T(-0.5), T(3.3)), 50.502, 51 * tolerance<T>);
    }
  }
  // Pieces that differ: a knot decides which one a limit belongs to.
  Request<T> levels({0, 1, 2}, 3, DF_BETWEEN_POINTS, {1, 0, 0, 10, 0, 0, 100, 0, 0});
  // Without knots the pieces meet halfway between breakpoints: 0.25 of level 1 up to 0.5, a width
  // of 1 at level 10, and 0.5 at level 100.
  EXPECT_NEAR(levels.between(T(0.25), T(2)), 0.25 + 10 + 50, 61 * tolerance<T>);
  all = {0, 0.25, 1.75, 2};
  // The four knots are still read as a complete list: 0.25 at level 1, 1.5 at level 10 and 0.25 at
  // level 100.
  levels.task->ic = all.data(), levels.task->ic_type = DF_END_KNOTS;  // of no account alone
  EXPECT_NEAR(levels.between(T(0), T(2)), 0.25 + 15 + 25, 41 * tolerance<T>);
  Request<T> single_knot({0, 1}, 3, DF_BETWEEN_POINTS, {1, 0, 0, 10, 0, 0});
  // Two breakpoints have a single knot between them, so both entries name the same one: 0.25 * 1 +
  // 0.75 * 10 = 7.75.
  ends = {0.25, 0.25};
  single_knot.task->ic = ends.data(), single_knot.task->ic_type = DF_KNOTS + DF_END_KNOTS;
  EXPECT_NEAR(single_knot.between(0, 1), 7.75, 8 * tolerance<T>);
}

/// x^3 on 100 breakpoints.
std::vector<double> cubes(bool several_functions) {
  // The piece from k holds (k + t)^3 expanded in t. The flag serves as the loop bound, so true
  // adds a second function with doubled coefficients.
  std::vector<double> c;
  for (int f = 0; f <= several_functions; ++f)
    for (double k = 0; k < 99; ++k)
      for (const double value : {k * k * k, 3 * k * k, 3 * k, 1.0}) c.push_back((f + 1) * value);
  return c;
}

TYPED_TEST(Integration, LongRunsAndSpans) {
  using T = TypeParam;
  std::vector<double> x(100);
  // The pairs mix intervals within one piece, across a few and across most, with ends on and
  // between breakpoints, and one that leaves the partition on both sides.
  for (size_t i = 0; i < x.size(); ++i) x[i] = static_cast<double>(i);
  const std::array<double, 2> pairs[] = {{0.5, 95.5}, {9.5, 30},    {12.25, 15.75}, {40, 41.5},
                                         {8.5, 9.5},  {13, 17.25},  {9.5, 16},      {50, 90},
                                         {-2, 101},   {11.5, 20.5}, {2, 9}};
  for (const bool uniform : {false, true})
    for (const bool user : {false, true})
      for (const double peak : {0, 20, 100}) {
        // The evenly spaced form and the list describe the same breakpoints, so both must give the
        // same integrals.
        Request<T> spline(uniform ? std::vector<double>{0, 99} : x, 4, 0, cubes(true), {},
                          uniform ? DF_UNIFORM : 0, 100, 2);
        // With a peak of 0 both hints stay empty. The others may influence how the work is done,
        // but not the result beyond its tolerance.
        if (peak > 0)
          spline.left_hint = {0, 1, 0, 0, 10}, spline.right_hint = {0, 1, 0, 0, T(peak)};
        if (user)  // for the part right of the partition, the spline itself
          spline.right = [](const int64_t*, const int64_t*, const void* a, const int64_t*,
                            const void* b, void* r, void*) -> int32_t {
            // The limits arrive in rising order even when the caller swapped them. Only the first
            // function's integral is written, the one that between() returns.
            const double from = *static_cast<const T*>(a), to = *static_cast<const T*>(b);
            *static_cast<T*>(r) = static_cast<T>((pow(to, 4) - pow(from, 4)) / 4);
            return 0;
          };
        for (const auto& [a, b] : pairs) {
          // Of a piece outside the interval nothing arrives.
          spline.c[4 * 18] =
              a < 19 && b > 18 ? T(18 * 18 * 18) : std::numeric_limits<T>::quiet_NaN();
          // The error is measured against b^4 / 4 rather than the integral, because a short
          // interval far from zero is a small difference of large values.
          const double exact = (pow(b, 4) - pow(a, 4)) / 4, scale = pow(b, 4) / 4;
          const T r = spline.between(static_cast<T>(a), static_cast<T>(b));
          EXPECT_NEAR(r, exact, 10 * tolerance<T> * scale) << a << " to " << b << ", " << peak;
          EXPECT_EQ(spline.between(static_cast<T>(b), static_cast<T>(a)), -r);
        }
      }
}

/// Many pairs take the integrals of whole pieces from a list, and long ones go in fours; a pair
/// alone does neither.
TYPED_TEST(Integration, SplitsChangeNothing) {
  using T = TypeParam;
  // The left limits run from -2 to 100 and the right ones from 0 to 102, so the pairs come in both
  // orders and leave the partition on either side.
  constexpr size_t n = 1301;
  std::vector<T> a(n), b(n);
  for (size_t i = 0; i < n; ++i)
    a[i] = static_cast<T>(i % 103) - 2, b[i] = static_cast<T>((i * 37) % 1021) / 10;
  std::vector<double> listed(100);
  // Every other breakpoint is moved by 0.3, which makes the steps alternate between 1.3 and 0.7.
  for (size_t i = 0; i < listed.size(); ++i) listed[i] = static_cast<double>(i) + 0.3 * (i % 2);
  const struct {
    int64_t order, xhint;
    bool user;
  } cases[] = {{2, DF_UNIFORM}, {3, DF_UNIFORM}, {4, DF_UNIFORM}, {4, DF_UNIFORM, true},
               {2, DF_GENERAL}, {3, DF_GENERAL}, {4, DF_GENERAL}, {4, DF_GENERAL, true}};
  for (const auto& [order, xhint, user] : cases) {
    SCOPED_TRACE(testing::Message() << order << " terms, hint " << xhint << ", user " << user);
    // At orders below 4 the coefficients no longer describe cubes. That doesn't matter, since
    // results are compared only with one another.
    Request<T> spline(xhint == DF_UNIFORM ? std::vector<double>{0, 99} : listed, order, 0,
                      cubes(true), {}, xhint, 100, 2);
    if (user)
      spline.left = [](const int64_t*, const int64_t*, const void* low, const int64_t*, const void*,
                       void* r, void*) -> int32_t {
        // Writes the lower limit for both functions, so a result that landed at the wrong pair
        // would show. The positive status must not stop the integration.
        std::fill_n(static_cast<T*>(r), 2, *static_cast<const T*>(low));
        return 2;
      };
    spline.rhint = DF_INTERLEAVED;
    // This run, without a threader, is the reference. The comparisons below are exact, so
    // splitting the work may not change even the rounding.
    const std::vector<T> expected = spline(a, b);
    for (size_t i = 0; i < n; i += 100) {
      const std::vector<T> alone = spline({a[i]}, {b[i]});
      EXPECT_TRUE(std::equal(alone.begin(), alone.end(), &expected[2 * i])) << i;
    }
    spline.threader = &test::eight_threads;
    EXPECT_EQ(spline(a, b), expected);
    spline.rhint = DF_BY_FUNCTION;
    const std::vector<T> by_function = spline(a, b);
    // Function f of pair i lies at 2 * i + f when interleaved and at f * n + i when ordered by
    // function.
    for (size_t i = 0; i < n; ++i)
      for (size_t f = 0; f < 2; ++f) ASSERT_EQ(by_function[f * n + i], expected[2 * i + f]);
  }
}

/// Callers may trap exceptions.
TYPED_TEST(Integration, OfNoPairsComputesNothing) {
  std::vector<double> x(200);
  for (size_t i = 0; i < x.size(); ++i) x[i] = static_cast<double>(i);
  Request<TypeParam> spline(x, 2, 0, std::vector<double>(2 * x.size(), 1));
  // Building the task may raise flags of its own, so they are cleared just before the call.
  std::feclearexcept(FE_ALL_EXCEPT);
  spline({}, {});
  // Even a harmless inexact operation would leave a flag here.
  EXPECT_EQ(std::fetestexcept(FE_ALL_EXCEPT), 0);
  EXPECT_EQ(spline.status, DF_OK);
}

TYPED_TEST(Integration, SpreadLimits) {
  using T = TypeParam;
  Request<T> constant({0, 1}, 2, 0, {1, 0});
  // Each side is now given by its first and last limit only, from which the 300 are spread.
  constant.llimhint = constant.rlimhint = DF_UNIFORM_SITES;
  const T first = T(0.1), step = (T(0.7) - first) / 299;
  const std::vector<T> r = constant({first, T(0.7)}, {0, 0}, 300);
  // The spline is 1 and the right limit 0, so each integral is minus its left limit. This exposes
  // the exact formula for the spread: i * step + first, in the precision of T.
  for (int i = 0; i < 300; ++i) EXPECT_EQ(r[i], -(static_cast<T>(i) * step + first));
  // Of one side only.
  constant.rlimhint = 0;
  // The right side now needs all 300 limits in full. The last pair runs from 0.7 to 1.
  std::vector<T> right(300);
  right.back() = 1;
  EXPECT_NEAR(constant({first, T(0.7)}, right, 300).back(), 0.3, tolerance<T>);
}

TYPED_TEST(Integration, SortedLimitsGoOnBehindANaN) {
  using T = TypeParam;
  Request<T> line({0, 1, 2, 3}, 2, 0, {0, 1, 1, 3, 4, 5});
  // The hint promises rising limits, which the NaN breaks. The limit 1 after it must still find
  // its piece: 1 + 3t from 0 to 1 gives 2.5.
  line.llimhint = line.rlimhint = DF_SORTED_SITES;
  const std::vector<T> r = line({0, std::numeric_limits<T>::quiet_NaN(), 1}, {0.5, 1, 2});
  EXPECT_TRUE(r[1] != r[1]);
  EXPECT_EQ((std::vector<T>{r[0], r[2]}), (std::vector<T>{0.125, 2.5}));
}

// One call of a caller's part: which part, the cells of the two limits, and the limits themselves.
struct Call {
  char who;
  int64_t lcell, rcell;
  double a, b;
  bool operator==(const Call&) const = default;
};
// Global because record is a plain function without state. Tests clear it before the calls they
// want to compare.
std::vector<Call> calls;

/// Notes the call and answers with integrals of 100.
template <class T, char who, int32_t status>
int32_t record(const int64_t* n, const int64_t* lcell, const void* a, const int64_t* rcell,
               const void* b, void* r, void*) {
  // A part is asked for one pair at a time.
  EXPECT_EQ(*n, 1);
  calls.push_back({who, *lcell, *rcell, *static_cast<const T*>(a), *static_cast<const T*>(b)});
  *static_cast<T*>(r) = 100;
  // The status is a template argument, so each use picks whether the part succeeds, warns or
  // fails.
  return status;
}

TYPED_TEST(Integration, CallersPartsTakeTheirPlaces) {
  using T = TypeParam;
  Request<T> spline({0, 1, 3}, 2, 0, {0, 2, 2, -1});
  spline.left = record<T, 'l', 0>;
  // Only the stretch left of 0 is replaced by 100. The spline supplies 3 inside and -0.5 on the
  // right.
  EXPECT_EQ(spline.between(-1, 4), T(102.5));
  EXPECT_EQ(spline.between(4, -1), T(-102.5));
  spline.right = record<T, 'r', 0>, spline.inside = record<T, 'i', 2>;
  calls.clear();
  // Three parts of 100 each, negated because the limits are swapped.
  EXPECT_EQ(spline.between(4, -1), -300);
  EXPECT_EQ(spline.status, 2);
  // The outer parts are called before the inner one, with limits in rising order and cut at the
  // ends of the partition. The inner call nevertheless keeps cells 0 and 3, which belong to the
  // uncut limits -1 and 4.
  EXPECT_EQ(calls, (std::vector<Call>{{'l', 0, 0, -1, 0}, {'r', 3, 3, 3, 4}, {'i', 0, 3, 0, 3}}));
  calls.clear();
  EXPECT_EQ(spline({-2, 4, 1}, {-1, 5, 2}), (std::vector<T>{100, 100, 100}));
  // A pair that lies wholly on one side needs a single call. The limits 1 and 2 both fall in cell
  // 2, so a breakpoint counts with the cell to its right.
  EXPECT_EQ(calls, (std::vector<Call>{{'l', 0, 0, -2, -1}, {'r', 3, 3, 4, 5}, {'i', 2, 2, 1, 2}}));
  EXPECT_TRUE(std::isnan(spline.between(2, std::numeric_limits<T>::quiet_NaN())));

  spline.inside = record<T, 'i', -5>;
  // A negative status ends the integration before any result is stored, even those of the two
  // pairs whose parts had succeeded. A positive one, as above, is only passed back.
  EXPECT_EQ(spline({-2, 3, 1}, {-1, 5, 2}), std::vector<T>(3, -77));
  EXPECT_EQ(spline.status, -5);

  // Right of the partition, steps go on with the value of the last cell.
  for (const auto& [type, rest] : {std::pair{DF_STEPS_FROM_RIGHT, 70}, {DF_STEPS_FROM_LEFT, 110}}) {
    Request<T> steps({0, 1, 3}, 0, type, {}, {10, 20, 30});
    steps.left = record<T, 'l', 0>;
    EXPECT_EQ(steps.between(-1, 4), 100 + rest);
  }
}

/// Whatever cells a search claims, the integral of 1 stays in the arrays.
TYPED_TEST(Integration, CellsOfTheCallersSearchAreBroughtIntoRange) {
  using T = TypeParam;
  const struct {
    int64_t order, type;
  } kinds[] = {
      {3, DF_PLAIN}, {3, DF_BETWEEN_POINTS}, {0, DF_STEPS_FROM_LEFT}, {0, DF_STEPS_FROM_RIGHT}};
  for (const auto& [order, type] : kinds) {
    Request<T> spline({0, 1, 2}, order, type, {1, 0, 0, 1, 0, 0, 1, 0, 0}, {1, 1, 1});
    spline.search = [](const int64_t* n, const void* site, int64_t* cell, uint32_t*, void*) {
      // The numbers are so far off that using them as an index unchecked would leave the arrays.
      // The site 1 is sent far to the right and the others far to the left.
      for (int64_t i = 0; i < *n; ++i)
        cell[i] = static_cast<const T*>(site)[i] == 1 ? 1000000000000 : -1000000000000;
      return int32_t{DF_ALL_CELLS_FINAL};
    };
    EXPECT_EQ(spline({0, 1}, {1, 2}), (std::vector<T>{1, 1})) << order << " " << type;
    // Writes no cells at all and doesn't claim to be final; the integrals must come out right all
    // the same.
    spline.search = [](const int64_t*, const void*, int64_t*, uint32_t*, void*) { return 3; };
    EXPECT_EQ(spline({0, 1}, {1, 2}), (std::vector<T>{1, 1})) << order << " " << type;
    EXPECT_EQ(spline.status, 0);  // what a search answers isn't passed on
  }
}

TYPED_TEST(Integration, SharesOfThreads) {
  using T = TypeParam;
  Request<T> spline({0, 1}, 2, 0, {1, 0});
  spline.threader = &test::recording_threader;
  // The first numbers for 600 and 1000 pairs, 4 and 7, match whole shares of 128 pairs; 255 pairs
  // hold only one such share and launch nothing. Sorted limits aren't shared out either, nor is
  // anything when no threads are offered.
  const struct {
    size_t pairs;
    int64_t offered, rlimhint;
    std::vector<std::array<int64_t, 2>> launches;
  } cases[] = {{1300, 2, 0, {{2, 2}, {0, 0}}},
               {1280, 2, 0, {{2, 2}}},
               {1000, 4, 0, {{7, 4}}},
               {600, 4, 0, {{4, 4}}},
               {600, 4, DF_SORTED_SITES, {}},
               {255, 4, 0, {}},
               {1000, 0, 0, {}}};
  for (const auto& test : cases) {
    // Resets the shared record, since launches of an earlier case would otherwise still be listed.
    test::threader_record = {test.offered, 0, 0, 0};
    spline.rlimhint = test.rlimhint;
    EXPECT_EQ(spline(std::vector<T>(test.pairs, 0), std::vector<T>(test.pairs, 0.5)),
              std::vector<T>(test.pairs, 0.5));
    EXPECT_EQ(test::threader_record.launches, test.launches) << test.pairs;
  }
  // Callbacks write to memory of their thread, which must be there for all of them.
  test::threader_record.offered = std::numeric_limits<int32_t>::max();
  // Set directly, so no coefficients need to exist for these functions. With no pairs none are
  // read, and the result array stays empty.
  spline.task->ny = 1 << 20;
  spline.left = spline.inside = spline.right = record<T, 'x', 0>;
  spline({}, {});
  // The callbacks' memory is claimed before the pairs are counted out, so the call fails even
  // though there is nothing to integrate.
  EXPECT_EQ(spline.status, DF_NO_MEMORY);
}

TYPED_TEST(Integration, RefusesWhatItCannotDo) {
  using T = TypeParam;
  // Builds a valid task, lets the change spoil it, and returns the status of a single integration.
  const auto status = [](int64_t order, int64_t type, auto change) {
    Request<T> spline({0, 1, 2}, order, type, std::vector<double>(20), {1, 2, 3});
    change(spline);
    spline.between(0, 1);
    return spline.status;
  };
  const auto nothing = [](auto&) {};
  const auto all_parts = [](auto& s) { s.left = s.inside = s.right = record<T, 'x', 0>; };
  EXPECT_EQ(status(3, 2, nothing), DF_BAD_S_TYPE);
  EXPECT_EQ(status(4, 1, nothing), DF_BAD_S_TYPE);
  EXPECT_EQ(status(0, DF_LOOK_UP, all_parts), DF_BAD_S_TYPE);
  EXPECT_EQ(status(0, 0, nothing), DF_BAD_S_TYPE);
  // Order 0 without a step type can't be integrated by the library itself, but it passes once the
  // caller supplies all three parts. DF_LOOK_UP is refused even then.
  EXPECT_EQ(status(0, 0, all_parts), DF_OK);
  EXPECT_EQ(status(4, 0, [](auto& s) { s.rhint = 64; }), DF_BAD_INTEGRAL_RHINT);
  EXPECT_EQ(status(4, 0,
                   [](auto& s) {
                     // Both the result order and the data hint are wrong, and the answer shows
                     // that the hint is checked first.
                     s.rhint = 64;
                     s.right_hint = {0, 0.5, 0, 0, 1};
                   }),
            DF_BAD_DATA_HINT);
  EXPECT_EQ(status(4, 0, [](auto& s) { s.task->scoeff[0] = nullptr; }), DF_BAD_SCOEFF);
  EXPECT_EQ(status(0, DF_STEPS_FROM_LEFT, [](auto& s) { s.task->y[0] = nullptr; }), DF_BAD_Y);
  // Request always brings a task, so the missing one needs a direct call.
  T limit = 0, r;
  EXPECT_EQ(test::DataFitting<T>::integrate(nullptr, 0, 1, &limit, 0, &limit, 0, nullptr, nullptr,
                                            &r, 0, nullptr, nullptr, nullptr, nullptr, nullptr,
                                            nullptr, nullptr, nullptr, &test::serial_threader),
            DF_NO_TASK);
}

/// How floats are summed shows in the last digit.
TEST(IntegrationBits, SumsOfFloats) {
  const auto breakpoints = [](int n, float step) {
    std::vector<double> x;
    // The product is rounded as a float before it is stored, so the breakpoints are the ones a
    // float caller would compute.
    for (int k = 0; k < n; ++k) x.push_back(static_cast<float>(k) * step);
    return x;
  };
  std::vector<double> ones, ramps;
  for (int k = 0; k < 15; ++k) ones.insert(ones.end(), {1, 0});
  Request<float> linear(breakpoints(16, 0.1f), 2, 0, ones);
  // The exact integral is 1.5, and the expected bits are the float just below it. Adding the 15
  // pieces in another order or grouping could round differently.
  EXPECT_EQ(linear.between(linear.x.front(), linear.x.back()), std::bit_cast<float>(0x3FBFFFFF));
  for (int k = 0; k < 5; ++k) ramps.insert(ramps.end(), {1, 2, 3});
  // Each piece gives 0.7 + 0.49 + 0.343 = 1.533, so the result is close to 7.665.
  Request<float> quadratic(breakpoints(6, 0.7f), 3, 0, ramps);
  EXPECT_EQ(quadratic.between(quadratic.x.front(), quadratic.x.back()),
            std::bit_cast<float>(0x40F547AD));
  Request<float> steps(breakpoints(5, 0.7f), 0, DF_STEPS_FROM_RIGHT, {}, {1.1, 2.2, 3.3, 4.4, 5.5});
  // The first four values times 0.7 give 7.7; the expected bits lie one float above the nearest to
  // it.
  EXPECT_EQ(steps.between(steps.x.front(), steps.x.back()), std::bit_cast<float>(0x40F66667));
}

}  // namespace
