// Interpolation in both precisions: every kind of spline, few sites and many, on one thread and on
// several, with the caller's own pieces, and what is refused.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <limits>
#include <random>
#include <vector>

#include "support/data_fitting.h"
#include "support/threaders.h"

namespace {

/// A task, and the arguments of its interpolation with their usual values.
template <class T>
struct Request : test::SplineTask<T> {
  using test::SplineTask<T>::SplineTask, test::SplineTask<T>::task;
  // Left empty, this goes to the call as a null pointer.
  std::vector<T> data_hint;
  // Entry k, when not zero, asks for the derivative of order k, where order 0 is the value. The
  // default asks for the value alone.
  std::vector<int32_t> orders = {1};
  int64_t type = 0, sitehint = 0, rhint = DF_BY_FUNCTION;
  // Refilled on every call, so a test that compares two runs must copy it in between.
  std::vector<int32_t> cells;
  // Each callback gets this Request as its parameter, so that a lambda without captures can still
  // reach the spline.
  DFInterpCallback *left = nullptr, *inside = nullptr, *right = nullptr;
  DFSearchCallback* search = nullptr;
  const ThreaderTable* threader = nullptr;
  int32_t status = 0;

  // Runs the interpolation and returns the results; status and cells stay behind in the members.
  // An n must be given where the vector does not list every site, as with uniform sites, of which
  // only the two ends are passed. Results and cells start as -77, so that a test can tell what was
  // written from what was left alone.
  std::vector<T> operator()(const std::vector<T>& sites, int64_t n = 0) {
    if (n == 0) n = static_cast<int64_t>(sites.size());
    int64_t slots = 0;
    // Only the orders asked for take room: {1, 0, 1} needs two slots for each site and function.
    // Without any order one slot remains, because the value is delivered then.
    for (const int32_t wanted : orders) slots += wanted != 0;
    std::vector<T> r(
        static_cast<size_t>(n * std::max<int64_t>(slots, 1) * std::max<int64_t>(task->ny, 1)), -77);
    cells.assign(static_cast<size_t>(n), -77);
    // The callbacks go in as left, right, inside and search, each followed by its parameter. That
    // is not the order in which the members are declared.
    status = test::DataFitting<T>::interpolate(
        task, type, 0, n, sites.data(), sitehint, static_cast<int64_t>(orders.size()),
        orders.data(), data_hint.empty() ? nullptr : data_hint.data(), r.data(), rhint,
        cells.data(), left, this, right, this, inside, this, search, this, threader);
    return r;
  }
};

// Holds no state; it only lets each typed test run once with double and once with float.
template <class T>
class Interpolation : public testing::Test {};
using Precisions = testing::Types<double, float>;
TYPED_TEST_SUITE(Interpolation, Precisions);

TYPED_TEST(Interpolation, PolynomialPieces) {
  using T = TypeParam;
  using Numbers = std::vector<T>;
  // One piece, 1 + 2t + 3t^2 + 4t^3 on [0, 2]. Sites outside continue the nearest piece: at 3 the
  // value is 1 + 6 + 27 + 108 = 142 and the second derivative 6 + 24 * 3 = 78. The order beyond
  // the degree gives 0.
  Request<T> cubic({0, 2}, 4, 0, {1, 2, 3, 4});
  cubic.orders = {1, 1, 1, 1, 1};
  EXPECT_EQ(cubic({-1, 0, 1, 3}),
            (Numbers{-2, 8, -18, 24, 0, 1, 2, 6, 24, 0, 10, 20, 30, 24, 0, 142, 128, 78, 24, 0}));
  EXPECT_EQ(cubic({1}), (Numbers{10, 20, 30, 24, 0}));
  // Orders that are not wanted leave no gap, so the second derivatives stand side by side.
  cubic.orders = {0, 0, 1};
  EXPECT_EQ(cubic({1, 3}), (Numbers{30, 78}));
  // An empty list of orders means the value, not nothing.
  cubic.orders = {};
  EXPECT_EQ(cubic({1}), Numbers{10});
  cubic.orders = {1, 1, 0, 1};
  EXPECT_EQ(cubic({1}), (Numbers{10, 20, 24}));
  cubic.orders = {1, 1};
  // In this layout all the values come first and then all the first derivatives, instead of both
  // together for each site.
  cubic.rhint = DF_DEFAULT_LAYOUT;
  EXPECT_EQ(cubic({-1, 0, 1}), (Numbers{-2, 1, 10, 8, 2, 20}));

  // Order 5 has no cubic form. At 2 the value is 1 + 4 + 12 + 32 + 80 = 129. The same site is
  // repeated, few times and many, so that every row must be the same.
  Request<T> general({0, 5}, 5, 0, {1, 2, 3, 4, 5});
  general.orders = {1, 1, 1, 1, 1, 1};
  for (const int64_t n : {2, 40}) {
    const Numbers r = general(Numbers(n, 2));
    for (int64_t i = 0; i < n; ++i)
      EXPECT_EQ(Numbers(&r[6 * i], &r[6 * i] + 6), (Numbers{129, 222, 294, 264, 120, 0}));
  }

  // At order 2 the spline type 9 is accepted. A site on an inner breakpoint belongs to the piece
  // that begins there: at 1 the result is 5, not the 1 with which the first piece ends.
  Request<T> linear({0, 1, 3}, 2, 9, {0, 1, 5, -2});
  EXPECT_EQ(linear({0.5, 1, 2, 4}), (Numbers{0.5, 5, 3, -1}));
  Request<T> parabola({0, 1}, 3, 0, {1, 2, 3});
  parabola.orders = {1, 1, 1};
  EXPECT_EQ(parabola({2, 2}), (Numbers{17, 14, 6, 17, 14, 6}));
}

TYPED_TEST(Interpolation, QuadraticsWithKnots) {
  using T = TypeParam;
  // Two intervals have three pieces here, each written around its own breakpoint while the changes
  // happen at knots between them. At 1.25 the second piece counts, with t = 1.25 - 1: 3 + 0.25 +
  // 0.125 = 3.375. The site 1.5 is a knot and takes the piece on its right, t = -0.5: 5 + 0.5 +
  // 0.5 = 6; the piece on its left would give 4.
  Request<T> spline({0, 1, 2}, 3, DF_BETWEEN_POINTS, {1, 2, 4, 3, 1, 2, 5, -1, 2});
  const std::vector<T> sites = {0.25, 0.5, 1.25, 1.5}, expected = {1.75, 3, 3.375, 6};
  EXPECT_EQ(spline(sites), expected);  // knots halfway
  // The same knots given outright, with the two ends of the partition among them, so the results
  // must not change.
  std::vector<T> knots = {0, 0.5, 1.5, 2};
  Request<T>::Services::edit_array(spline.task, DF_ATTR_IC, knots.data());
  ozr_df_kernel_iEditVal(spline.task, DF_ATTR_IC_TYPE, DF_KNOTS);
  EXPECT_EQ(spline(sites), expected);
}

TYPED_TEST(Interpolation, StepsAndLookUp) {
  using T = TypeParam;
  using Numbers = std::vector<T>;
  // The sites include breakpoints, where the two kinds of steps differ: at 1 the one from the
  // right already has 20, the one from the left still 10.
  const Numbers sites = {-1, 0, 0.5, 1, 1.5, 3, 4};
  const auto expect_steps = [&](Request<T>& steps, int64_t type) {
    const Numbers expected = type == DF_STEPS_FROM_RIGHT ? Numbers{10, 10, 10, 20, 20, 40, 40}
                                                         : Numbers{10, 10, 10, 10, 20, 30, 40};
    EXPECT_EQ(steps(sites), expected);
    // Writes what the library itself gives left of the partition, so the expected numbers hold
    // with and without the callback.
    steps.left = [](const int64_t* n, const int64_t*, const void*, void* r, void*) {
      std::fill_n(static_cast<T*>(r), *n, T(10));
      return 0;
    };
    EXPECT_EQ(steps(sites), expected);
  };
  for (const int64_t type : {DF_STEPS_FROM_RIGHT, DF_STEPS_FROM_LEFT}) {
    Request<T> listed({0, 1, 2, 3}, 0, type, {0}, {10, 20, 30, 40});
    expect_steps(listed, type);
    // A uniform partition is given by its two ends and a count: {0, 3} with 4 has the breakpoints
    // 0, 1, 2 and 3, like the listed one.
    Request<T> uniform({0, 3}, 0, type, {0}, {10, 20, 30, 40}, DF_UNIFORM, 4);
    expect_steps(uniform, type);
  }

  Request<T> table({0, 4}, 0, DF_LOOK_UP, {0}, {1, 2, 3, 4, 5}, DF_UNIFORM, 5);
  // Distances on either side of what still counts as hitting a breakpoint, which depends on the
  // precision.
  const T near = sizeof(T) == 8 ? T(0x1p-41) : T(0x1p-13),
          off = sizeof(T) == 8 ? T(0x1p-39) : T(0x1p-11);
  EXPECT_EQ(table({3 + near, 1, 2 - near}), (Numbers{4, 2, 3}));
  // One site that misses spoils the whole call: even the good site 1 gets no 2. In this layout the
  // results are cleared to 0, while in the default layout below they are left as they were.
  EXPECT_EQ(table({1, 3 + off}), (Numbers{0, 0}));
  table.rhint = DF_DEFAULT_LAYOUT;
  EXPECT_EQ(table({1, 3 + off}), (Numbers{-77, -77}));
  EXPECT_EQ(table.status, DF_NOT_A_BREAKPOINT);
  // A table has no derivatives. A site off the breakpoints is reported before the excess of
  // orders, and the orders are judged even when there are no sites.
  table.orders = {1, 1};
  table({1, 2.5});
  EXPECT_EQ(table.status, DF_NOT_A_BREAKPOINT);
  table({1, 2});
  EXPECT_EQ(table.status, DF_ONE_ORDER_ONLY);
  table({});
  EXPECT_EQ(table.status, DF_ONE_ORDER_ONLY);
  table.orders = {0, 1};
  table({1, 2});
  EXPECT_EQ(table.status, DF_VALUE_ONLY);

  Request<T> listed({0, 1, 3}, 0, DF_LOOK_UP, {0}, {1, 2, 3});
  // This search finds nothing and says so by returning 0, after which the library must look for
  // the cells itself.
  listed.search = [](const int64_t*, const void*, int64_t*, uint32_t*, void*) { return 0; };
  EXPECT_EQ(listed({0, 3}), (Numbers{1, 3}));
}

/// Two functions over a few hundred irregular cells, at sites inside and outside.
template <class T>
struct Sample {
  // Kept as doubles whatever T is, because the tasks are built from doubles; only the sites are
  // made in the precision tested.
  std::vector<double> x, c;
  std::vector<T> sites;
  // The seed is fixed, so samples with the same arguments are identical. There are 300
  // breakpoints, hence 299 cells, with four coefficients per cell for each of the two functions,
  // 2392 in all.
  explicit Sample(int64_t n, bool sorted) {
    std::mt19937_64 random(3);
    std::uniform_real_distribution<double> step(0.1, 1), coefficient(-1, 1);
    for (double at = 0; x.size() < 300; at += step(random)) x.push_back(at);
    for (size_t i = 0; i < 2 * 4 * (x.size() - 1); ++i) c.push_back(coefficient(random));
    // The first breakpoint is 0, so sites may lie up to 2 before it and up to 2 behind the last.
    std::uniform_real_distribution<double> spread(-2, x.back() + 2);
    for (int64_t i = 0; i < n; ++i) sites.push_back(static_cast<T>(spread(random)));
    if (sorted) std::sort(sites.begin(), sites.end());
  }
};

// Results must agree to the last bit whether the sites are taken by one thread, by eight or as a
// short list of their own.
TYPED_TEST(Interpolation, SplitsChangeNothing) {
  using T = TypeParam;
  for (const bool sorted : {false, true}) {
    const Sample<T> sample(1100, sorted);
    Request<T> spline(sample.x, 4, 0, sample.c, {}, 0, 0, 2);
    spline.sitehint = sorted ? DF_SORTED_SITES : 0;
    spline.orders = {1, 0, 1};
    spline.type = DF_WANT_CELLS;
    const std::vector<T> expected = spline(sample.sites);
    const std::vector<int32_t> cells = spline.cells;
    // A cell is the number of breakpoints not above the site: 0 left of the partition, and 300
    // from the last breakpoint on.
    for (size_t i = 0; i < cells.size(); ++i)
      ASSERT_EQ(cells[i], std::upper_bound(spline.x.begin(), spline.x.end(), sample.sites[i]) -
                              spline.x.begin());
    spline.threader = &test::eight_threads;
    EXPECT_EQ(spline(sample.sites), expected);
    EXPECT_EQ(spline.cells, cells);

    // The same numbers rearranged: here all sites of one order follow each other, within a
    // function, where before the two orders of one site did.
    spline.rhint = DF_INTERLEAVED;
    const std::vector<T> by_order = spline(sample.sites);
    for (size_t f = 0; f < 2; ++f)
      for (size_t i = 0; i < 1100; ++i)
        for (size_t k = 0; k < 2; ++k)
          ASSERT_EQ(by_order[(f * 2 + k) * 1100 + i], expected[(f * 1100 + i) * 2 + k]);

    spline.rhint = DF_BY_FUNCTION;
    // Twenty sites out of the middle, evaluated alone, must match their stretch of the large run.
    // Each function has 40 results there, two for each site.
    const std::vector<T> few(sample.sites.begin() + 500, sample.sites.begin() + 520);
    const std::vector<T> r = spline(few);
    for (size_t f = 0; f < 2; ++f)
      EXPECT_TRUE(std::equal(&r[f * 40], &r[f * 40] + 40, &expected[(f * 1100 + 500) * 2]));
  }
}

TYPED_TEST(Interpolation, CallersPiecesTakeTheirPlaces) {
  using T = TypeParam;
  // The callback computes the same spline, so that every result must be as without it.
  constexpr DFInterpCallback* same = [](const int64_t* n, const int64_t* piece, const void* site,
                                        void* r, void* params) {
    // The parameter is the Request itself, which Request::operator() passes along.
    auto& spline = *static_cast<Request<T>*>(params);
    for (int64_t f = 0; f < 2; ++f)
      for (int64_t i = 0; i < *n; ++i) {
        // Pieces are counted from 0 here, and the coefficients of the second function begin after
        // all pieces of the first.
        const T* c = &spline.c[4 * (f * (spline.x.size() - 1) + piece[i])];
        const T t = static_cast<const T*>(site)[i] - spline.x[piece[i]];
        // Callbacks write the orders of a site together, function after function, whatever layout
        // the caller chose; the loop below asks for two layouts and expects both to come out
        // right.
        T* row = static_cast<T*>(r) + (f * *n + i) * 2;
        // The order of these operations matters, since the results are compared exactly with those
        // of the library.
        row[0] = ((c[3] * t + c[2]) * t + c[1]) * t + c[0];
        row[1] = T(6) * c[3] * t + T(2) * c[2];
      }
    return 0;
  };
  for (const bool sorted : {false, true})
    for (const int64_t n : {20, 200})
      for (const int64_t layout : {DF_BY_FUNCTION, DF_DEFAULT_LAYOUT}) {
        const Sample<T> sample(n, sorted);
        Request<T> spline(sample.x, 4, 0, sample.c, {}, 0, 0, 2);
        spline.sitehint = sorted ? DF_SORTED_SITES : 0;
        spline.orders = {1, 0, 1};
        spline.rhint = layout;
        const std::vector<T> expected = spline(sample.sites);
        // Each bit hands one region to the callback: 1 the left, 2 the inside, 4 the right. The
        // library does the others itself, so both must write into their own places of the same
        // results.
        for (const unsigned given : {1, 2, 4, 7}) {
          spline.left = given & 1 ? same : nullptr;
          spline.inside = given & 2 ? same : nullptr;
          spline.right = given & 4 ? same : nullptr;
          EXPECT_EQ(spline(sample.sites), expected) << given << " " << n;
        }
      }
}

/// Where nobody asks for the cells, pieces are found without them.
TYPED_TEST(Interpolation, CellsChangeNoResults) {
  using T = TypeParam;
  const Sample<T> sample(300, false);
  for (const int64_t nx : {2, 3, 12, 30, 290})
    for (const int64_t xhint : {DF_GENERAL, DF_UNIFORM})
      for (const int64_t sitehint : {DF_LOOSE_SITES, DF_SORTED_SITES, DF_UNIFORM_SITES})
        for (const int64_t n : {2, 20, 300}) {
          std::vector<double> x(sample.x.begin(), sample.x.begin() + nx);
          // For a uniform partition only the ends are passed, and nx tells how many breakpoints
          // lie between and on them.
          if (xhint == DF_UNIFORM) x = {x.front(), x.back()};
          Request<T> spline(x, 4, 0, sample.c, {}, xhint, nx);
          spline.sitehint = sitehint;
          spline.orders = {1, 0, 0, 1};
          std::vector<T> sites(sample.sites.begin(), sample.sites.begin() + n);
          // Shrinks the sites to the shorter partition, so that some still fall into it and some
          // beside it.
          for (T& site : sites) site *= spline.x.back() / static_cast<T>(sample.x.back());
          // Compares a run that asks for cells with one that does not. NaN differs from itself, so
          // two NaNs are accepted as equal explicitly.
          const auto expect_same = [&] {
            spline.type = DF_WANT_CELLS;
            const std::vector<T> expected = spline(sites, n);
            spline.type = 0;
            const std::vector<T> r = spline(sites, n);
            for (size_t i = 0; i < r.size(); ++i)
              ASSERT_TRUE(r[i] == expected[i] || (r[i] != r[i] && expected[i] != expected[i]))
                  << nx << " " << xhint << " " << sitehint << " " << n << " " << i;
          };
          // The sites are in random order here, so the hints about sorted sites are not true; even
          // then both runs must agree. Sorted sites follow, and last a NaN among them.
          expect_same();
          std::sort(sites.begin(), sites.end());
          expect_same();
          sites[n / 2] = std::numeric_limits<T>::quiet_NaN();
          expect_same();
        }
}

// One entry of the log: which callback ran and how many sites it was given.
struct Call {
  char who;
  int64_t sites;
  bool operator==(const Call&) const = default;
};
// Shared by all callbacks and never emptied by them, so a test has to clear it before the calls it
// wants to check.
std::vector<Call> calls;

// Letter and status are template arguments because callbacks are plain function pointers, and
// their parameter is already taken by the Request. Results are not written.
template <char who, int32_t status>
int32_t record(const int64_t* n, const int64_t*, const void*, void*, void*) {
  calls.push_back({who, *n});
  return status;
}

TYPED_TEST(Interpolation, OrderOfCallbacks) {
  using T = TypeParam;
  // Site 9 lies to the right and -1 to the left; the search is asked only about the three between.
  const std::vector<T> sites = {9, 0, 0.5, 2, -1};
  Request<T> spline({0, 1, 2}, 2, 0, {1, 1, 2, 2});
  spline.type = DF_WANT_CELLS;
  spline.left = record<'l', 5>, spline.inside = record<'i', 3>, spline.right = record<'r', 1>;
  spline.search = [](const int64_t* n, const void*, int64_t* cell, uint32_t*, void*) {
    calls.push_back({'s', *n});
    // The answers are taken as they are: the site 2, on the last breakpoint, gets cell 3 and still
    // goes to the inside callback.
    cell[0] = cell[1] = 1, cell[2] = 3;
    return int32_t{DF_ALL_CELLS_FINAL};
  };
  calls.clear();
  EXPECT_EQ(spline(sites), std::vector<T>(5, 0));  // results that no callback writes
  // The callbacks return 5, 3 and 1 in the order in which they run, and the status is that of the
  // right one, which runs last.
  EXPECT_EQ(spline.status, 1);
  EXPECT_EQ(calls, (std::vector<Call>{{'l', 1}, {'s', 3}, {'i', 3}, {'r', 1}}));
  EXPECT_EQ(spline.cells, (std::vector<int32_t>{3, 1, 1, 3, 0}));

  spline.search = nullptr;
  spline.sitehint = DF_SORTED_SITES;
  calls.clear();
  spline(sites);
  // With the library's own search the precisions share out the sites differently: doubles send one
  // more to the right callback and one less to the inside one.
  const bool is_double = sizeof(T) == sizeof(double);
  EXPECT_EQ(calls,
            (std::vector<Call>{{'l', 1}, {'i', is_double ? 2 : 3}, {'r', is_double ? 2 : 1}}));

  // A negative status ends the work at once: neither the inside nor the right callback is called.
  // The default layout then leaves the results alone, whereas DF_BY_FUNCTION has them cleared.
  spline.left = record<'l', -7>;
  spline.rhint = DF_DEFAULT_LAYOUT;
  calls.clear();
  EXPECT_EQ(spline(sites), std::vector<T>(5, -77));
  EXPECT_EQ(spline.status, -7);
  EXPECT_EQ(calls, (std::vector<Call>{{'l', 1}}));
  spline.rhint = DF_BY_FUNCTION;
  EXPECT_EQ(spline(sites), std::vector<T>(5, 0));
  spline.rhint = DF_DEFAULT_LAYOUT;

  // What the others have written does not arrive.
  spline.left = nullptr, spline.right = record<'r', -8>;
  for (const size_t n : {5, 40}) {
    std::vector<T> more(n - 1, 0.5);
    more.push_back(9);
    EXPECT_EQ(spline(more), std::vector<T>(n, -77));
    EXPECT_EQ(spline.status, -8);
  }
}

/// Linear pieces that hold the squares of the breakpoints.
TYPED_TEST(Interpolation, SortedSitesGoOn) {
  using T = TypeParam;
  Request<T> line({0, 1, 2, 3}, 2, 0, {0, 1, 1, 3, 4, 5});
  line.sitehint = DF_SORTED_SITES, line.type = DF_WANT_CELLS;
  const T nan = std::numeric_limits<T>::quiet_NaN();
  // A NaN must not spoil the search for the sites after it, whether it stands in the middle or, as
  // below, in front.
  const std::vector<T> r = line({0.5, nan, 1.5, 2.5});
  EXPECT_TRUE(r[1] != r[1]);
  EXPECT_EQ((std::vector<T>{r[0], r[2], r[3]}), (std::vector<T>{0.5, 2.5, 6.5}));
  EXPECT_EQ(line({nan, 0.5})[1], T(0.5));
  // A site that goes back stays in the cell of the one before.
  EXPECT_EQ(line({0.5, 2.5, 0.75}), (std::vector<T>{0.5, 6.5, -2.25}));
  // From cell 3, which begins at 2, the site 0.75 gives 4 + 5 * (0.75 - 2) = -2.25.
  EXPECT_EQ(line.cells, (std::vector<int32_t>{1, 3, 3}));
}

/// Alone, a site is looked for from a guess on: far off among uneven breakpoints, and where the
/// bins belong to others. Every piece has its index for value.
TYPED_TEST(Interpolation, SingleSitesFindTheirPieces) {
  using T = TypeParam;
  const int64_t nx = 2000;
  std::vector<double> x, c;
  for (int64_t i = 0; i < nx; ++i) {
    // Steps of 1 up to 999, then a jump to 1000000 and growing gaps, so that a guess from even
    // spacing lands far off.
    x.push_back(static_cast<double>(i < 1000 ? i : i * i));
    c.insert(c.end(), {static_cast<double>(i), 0});
  }
  Request<T> steps(x, 2, 0, c);
  for (const T factor : {3, 1}) {
    for (int64_t i = 1; i < nx; ++i) {
      // A breakpoint belongs to the piece that starts there, except the last one, which falls to
      // the last piece, nx - 2. The number just below it must still be found in the piece before.
      EXPECT_EQ(steps({steps.x[i]}), std::vector<T>{T(std::min(i, nx - 2))});
      EXPECT_EQ(steps({std::nextafter(steps.x[i], T(-9999))}), std::vector<T>{T(i - 1)});
    }
    // Moves the breakpoints in place for the second round. The largest becomes 3 * 1999^2 - 9000 =
    // 11979003, which a float still holds exactly, and the smallest is -9000, so nextafter towards
    // -9999 keeps going down.
    for (T& breakpoint : steps.x) breakpoint = factor * breakpoint - 9000;
  }
}

TYPED_TEST(Interpolation, ResultsMayStandWhereTheSitesWere) {
  using T = TypeParam;
  const std::vector<double> c = {1, 2, 3, 4, 5, 6};
  const int32_t orders[] = {1, 1};
  const int64_t n = 100;
  for (const int64_t order : {2, 4, 6})
    for (const int64_t hint : {DF_LOOSE_SITES, DF_UNIFORM_SITES, DF_SORTED_SITES}) {
      test::SplineTask<T> spline({0, 1}, order, 0, c);
      // Two orders are wanted at 100 sites, so 200 results are written, of which the first half
      // may cover the sites still to be read.
      const auto evaluate = [&](const T* site, T* r) {
        test::DataFitting<T>::interpolate(spline.task, 0, 0, n, site, hint, 2, orders, nullptr, r,
                                          DF_SITES_TOGETHER, nullptr, nullptr, nullptr, nullptr,
                                          nullptr, nullptr, nullptr, nullptr, nullptr,
                                          &test::serial_threader);
      };
      std::vector<T> elsewhere(2 * n), there(2 * n);
      for (int64_t i = 0; i < n; ++i) there[i] = static_cast<T>(i) / n;
      // The separate run must come first, since the second one overwrites the sites.
      evaluate(there.data(), elsewhere.data());
      evaluate(there.data(), there.data());
      EXPECT_EQ(there, elsewhere) << order << " " << hint;
    }
}

TYPED_TEST(Interpolation, CellsOfAFailedSearch) {
  Request<TypeParam> line({0, 1, 2, 3}, 2, 0, {0, 1, 1, 3, 4, 5});
  line.type = DF_WANT_CELLS;
  line.search = [](const int64_t*, const void*, int64_t* cell, uint32_t*, void*) {
    // Fills in only the second cell before failing. Doubles hand that 7 on to the caller, floats
    // do not.
    cell[1] = 7;
    return int32_t{-5};
  };
  line({0.5, 1.5});
  EXPECT_EQ(line.status, -5);
  EXPECT_EQ(line.cells, (std::vector<int32_t>{0, sizeof(TypeParam) == sizeof(double) ? 7 : 0}));
  // With pieces of the caller's, cells are handed over once all of a block are known.
  line.right = record<'r', 0>;
  for (const size_t n : {2, 40}) {
    line(std::vector<TypeParam>(n, 0.5));
    EXPECT_EQ(line.status, -5);
    EXPECT_EQ(line.cells, std::vector<int32_t>(n, -77));
  }
}

TYPED_TEST(Interpolation, CallbacksGetPiecesThatBeginABreakpoint) {
  Request<TypeParam> steps({0, 1, 2}, 0, DF_STEPS_FROM_RIGHT, {0}, {10, 20, 30});
  // Static, because a lambda without captures can store the piece nowhere else.
  static int64_t piece;
  steps.inside = [](const int64_t*, const int64_t* p, const void*, void*, void*) {
    return piece = *p, 0;
  };
  steps({2, 2});
  // The site is the last breakpoint. Doubles name the last piece, 1, and floats the index of the
  // breakpoint itself, 2, so a callback has to be ready for both.
  EXPECT_EQ(piece, sizeof(TypeParam) == sizeof(double) ? 1 : 2);
}

TYPED_TEST(Interpolation, TakesNoSites) {
  Request<TypeParam> spline({0, 1}, 2, 0, {0, 1});
  spline.sitehint = DF_SORTED_SITES;
  spline({});
  EXPECT_EQ(spline.status, 0);
  // The search callback is called even for no sites, and its failure becomes the status.
  spline.search = [](const int64_t* n, const void*, int64_t*, uint32_t*, void*) {
    calls.push_back({'s', *n});
    return int32_t{-5};
  };
  calls.clear();
  spline({});
  EXPECT_EQ(spline.status, -5);
  EXPECT_EQ(calls, (std::vector<Call>{{'s', 0}}));
}

TYPED_TEST(Interpolation, SharesOfThreads) {
  using T = TypeParam;
  Request<T> spline({0, 1}, 2, 0, {0, 1});
  spline.threader = &test::recording_threader;
  const struct {
    int64_t sites, offered;
    std::vector<std::array<int64_t, 2>> launches;
  } cases[] = {{512, 8, {}},       {513, 8, {{1, 1}, {3, 1}}},  {700, 4, {{2, 2}, {0, 0}}},
               {640, 4, {{2, 2}}}, {1100, 8, {{3, 3}, {2, 2}}}, {1100, 0, {}}};
  for (const auto& test : cases) {
    test::threader_record = {test.offered, 0, 0, 0};
    std::vector<T> sites(test.sites);
    // The spline is the identity on [0, 1], and multiples of 1/2048 are exact in both precisions,
    // so the results must equal the sites wherever the work is split.
    for (size_t i = 0; i < sites.size(); ++i) sites[i] = static_cast<T>(i) / 2048;
    EXPECT_EQ(spline(sites), sites);
    EXPECT_EQ(test::threader_record.launches, test.launches) << test.sites;
  }
  spline.threader = nullptr;  // never asked below 32 sites
  EXPECT_EQ(spline(std::vector<T>(31, 0.5)), std::vector<T>(31, 0.5));
}

TYPED_TEST(Interpolation, RefusesWhatItCannotDo) {
  using T = TypeParam;
  // Builds a spline that is sound apart from order and type, lets change spoil one thing, and
  // returns the status of interpolating at two sites.
  const auto status = [](int64_t order, int64_t type, auto change) {
    Request<T> spline({0, 1, 2}, order, type, std::vector<double>(20), {1, 2, 3});
    change(spline);
    spline({0.5, 1.5});
    return spline.status;
  };
  const auto nothing = [](auto&) {};
  EXPECT_EQ(status(4, 1, nothing), DF_BAD_S_TYPE);
  EXPECT_EQ(status(1, 0, nothing), DF_BAD_S_TYPE);
  EXPECT_EQ(status(0, 5, [](auto& s) { s.left = s.right = record<'x', 0>; }), DF_BAD_S_TYPE);
  // An unknown type passes once callbacks cover the left, the inside and the right, for then the
  // library has nothing to evaluate; with the inside missing it is refused.
  EXPECT_EQ(status(0, 5, [](auto& s) { s.left = s.inside = s.right = record<'x', 0>; }), 0);
  EXPECT_EQ(status(4, 0, [](auto& s) { s.data_hint = {0, 0.5, 0, 0, 1}; }), DF_BAD_DATA_HINT);
  EXPECT_EQ(status(4, 0, [](auto& s) { s.rhint = 5; }), DF_BAD_RHINT);
  EXPECT_EQ(status(4, 0, [](auto& s) { s.task->scoeff[0] = nullptr; }), DF_BAD_SCOEFF);
  EXPECT_EQ(status(0, DF_LOOK_UP, [](auto& s) { s.task->y[0] = nullptr; }), DF_BAD_Y);
  T r;
  EXPECT_EQ(test::DataFitting<T>::interpolate(nullptr, 0, 0, 1, &r, 0, 0, nullptr, nullptr, &r, 0,
                                              nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                                              nullptr, nullptr, nullptr, nullptr),
            DF_NO_TASK);
}

TYPED_TEST(Interpolation, SpreadSites) {
  using T = TypeParam;
  Request<T> line({0, 1}, 2, 0, {0, 1});
  line.sitehint = DF_UNIFORM_SITES;
  const T first = T(0.1), last = T(0.7), step = (last - first) / 99;
  // Two numbers stand for 100 sites, with 99 steps between them. The spline is the identity, so
  // each result shows the site as it was computed, multiplication before addition.
  const std::vector<T> r = line({first, last}, 100);
  for (int i = 0; i < 100; ++i) EXPECT_EQ(r[i], static_cast<T>(i) * step + first);
  // Whatever else is said of it, a single one isn't taken for a listed site: layouts are checked.
  line.rhint = 5;
  for (const int64_t others : {0, 1, 64}) {
    line.sitehint = DF_UNIFORM_SITES | others;
    line({first, last}, 1);
    EXPECT_EQ(line.status, DF_BAD_RHINT) << others;
  }
}

/// Orders of operations that show in the last digit.
TEST(InterpolationBits, SingleSitesMultiplyInAnotherOrder) {
  // The second derivative of 0.1 t^3 is 0.6 t, near 0.54 at 0.9. A site on its own and the same
  // site in a pair differ by one unit in the last place, and both results are pinned.
  Request<double> wide({0, 1}, 4, 0, {0, 0, 0, 0.1});
  Request<float> narrow({0, 1}, 4, 0, {0, 0, 0, 0.1});
  wide.orders = narrow.orders = {0, 0, 1};
  EXPECT_EQ(wide({0.9})[0], std::bit_cast<double>(0x3FE147AE147AE148));
  EXPECT_EQ(wide({0.9, 0.9})[0], std::bit_cast<double>(0x3FE147AE147AE149));
  EXPECT_EQ(narrow({0.9f})[0], std::bit_cast<float>(0x3F0A3D70));
  EXPECT_EQ(narrow({0.9f, 0.9f})[0], std::bit_cast<float>(0x3F0A3D71));
  // The product 0.1 * 0.1 is rounded before -0.01 is added, which leaves exactly one unit in the
  // last place of 0.01: 2^-59 for doubles and 2^-30 for floats. A fused multiply-add would leave
  // another number.
  EXPECT_EQ(Request<double>({0, 1}, 2, 0, {-0.01, 0.1})({0.1, 0})[0],
            std::bit_cast<double>(0x3C40000000000000));
  EXPECT_EQ(Request<float>({0, 1}, 2, 0, {-0.01, 0.1})({0.1f, 0})[0],
            std::bit_cast<float>(0x30800000));
}

TEST(InterpolationOnQuasiUniformPartitions, FirstBreakpointBelongsToTheFirstPiece) {
  Request<double> spline({0, 1, 2}, 2, 0, {3, 1, 4, 1}, {}, DF_QUASI_UNIFORM);
  EXPECT_EQ(spline({0}), std::vector<double>{3});
}

TEST(InterpolationOfCallersWith64BitIntegers, CountsMoreThanTwoBillionBreakpoints) {
  const double ends[] = {0, 2147483646}, sites[] = {-1, 0.5, 2147483645.5, 3e9};
  DFTask1D* task = nullptr;
  // The final 1 marks a caller with 64-bit integers, so orders and cells are arrays of int64_t.
  // The breakpoints are 0, 1, 2 and so on, which makes the cell of 0.5 equal to 1. No spline is
  // attached; callbacks stand in for all three regions.
  ozr_df_kernel_dNewTask1D(&task, 2147483647, ends, DF_UNIFORM, 0, nullptr, 0, 1);
  const int64_t orders[] = {0, 1};
  double r[4];
  int64_t cells[4];
  EXPECT_EQ(ozr_df_kernel_dDFInterpolate1D(task, DF_WANT_CELLS, 0, 4, sites, 0, 2, orders, nullptr,
                                           r, 0, cells, record<'x', 0>, nullptr, record<'x', 0>,
                                           nullptr, record<'x', 0>, nullptr, nullptr, nullptr,
                                           &test::serial_threader),
            0);
  EXPECT_EQ(std::vector<int64_t>(cells, cells + 4),
            (std::vector<int64_t>{0, 1, 2147483646, 2147483647}));
  ozr_df_kernel_DeleteTask(&task);

  // The orders of a single site have 64 bits, too.
  Request<double> line({0, 1}, 2, 0, {5, 7});
  // Sets by hand the mark that the task above got when it was made. The orders {0, 1} then ask for
  // the slope, 7; the value at -1 would be -2.
  line.task->flags = 1;
  ozr_df_kernel_dDFInterpolate1D(line.task, 0, 0, 1, sites, 0, 2, orders, nullptr, r, 0, nullptr,
                                 nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                                 nullptr, nullptr);
  EXPECT_EQ(r[0], 7);
}

}  // namespace
