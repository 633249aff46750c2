// Spline construction: exact cases in both precisions, layouts, partitions and ways to run;
// polynomials that must come out as they went in; what is refused; and the shares of threads.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <random>
#include <vector>

#include "support/data_fitting.h"
#include "support/threaders.h"

namespace {

using Numbers = std::vector<double>;
using Pieces = std::vector<Numbers>;

// The order counts twice: construct uses a kind as an index into its table, and Problem::type
// takes every kind from hermite on as type 2.
enum Kind { linear, quadratic, default_cubic, hermite, bessel, akima, natural };

/// Which derivatives are given at the ends, the left one before the right one.
constexpr int64_t firsts = DF_FIRST_LEFT | DF_FIRST_RIGHT,
                  seconds = DF_SECOND_LEFT | DF_SECOND_RIGHT,
                  first_second = DF_FIRST_LEFT | DF_SECOND_RIGHT,
                  second_first = DF_SECOND_LEFT | DF_FIRST_RIGHT;

// Runs the construction of the given kind in precision T and returns its status, with no check of
// kind against the length of the table.
template <class T>
int32_t construct(Kind kind, const DFTask1D* task, int64_t method, const ThreaderTable& threader) {
  using Services = test::DataFitting<T>;
  // Must list the services in the order of Kind.
  constexpr decltype(Services::linear) constructions[] = {
      Services::linear,        Services::quadratic,    Services::default_cubic,
      Services::hermite_cubic, Services::bessel_cubic, Services::akima_cubic,
      Services::natural_cubic};
  return constructions[kind](task, 0, method, &threader);
}

/// A spline to build, in doubles; x holds the two ends when nx is given.
struct Problem {
  // The fields are filled by position in the tables of cases below, so their order cannot change
  // without changing those.
  Kind kind;
  Numbers x, y;
  int64_t bc_type = 0;
  // The value for the left end comes first. One number is enough for conditions such as DF_VALUE.
  Numbers bc = {};
  int64_t ic_type = 0;
  // Derivatives at the inner breakpoints only, or knots, depending on the kind of spline.
  Numbers ic = {};
  int64_t nx = 0;

  int64_t breakpoints() const { return nx == 0 ? static_cast<int64_t>(x.size()) : nx; }
  // A uniform partition is computed from its ends: {0, 3} with nx = 4 has breakpoint 2 at 0 + 2 *
  // 3 / 3 = 2.
  double breakpoint(int64_t i) const {
    return nx == 0 ? x[i]
                   : x[0] + static_cast<double>(i) * (x[1] - x[0]) / static_cast<double>(nx - 1);
  }
  // Also the number of coefficients in each piece.
  int64_t order() const { return kind == linear ? 2 : kind == quadratic ? 3 : 4; }
  /// Quadratic splines with internal conditions are those with knots between the breakpoints.
  int64_t type() const { return kind >= hermite ? 2 : kind == quadratic && ic_type != 0; }
  // With knots between the breakpoints every breakpoint has a piece around it, so four breakpoints
  // have four pieces instead of three.
  int64_t pieces() const { return breakpoints() - 1 + (type() == 1); }
};

/// The task of a problem, with `functions` functions of which the problem's is the `place`th. The
/// others are zero.
template <class T>
struct Build {
  // Fills the coefficients beforehand, so that those never written can be recognised.
  static constexpr T untouched = -77;
  // The task is given pointers into these vectors, so they must not be resized while it is in use.
  // One coefficient more than needed is kept at the end of c, to show writing past the end.
  std::vector<T> x, y, bc, ic, c;
  DFTask1D* task = nullptr;
  int64_t size;  // coefficients of a function

  // Copies the problem into precision T, makes the task and attaches the spline. The y start as
  // zeros, so only the function at `place` gets the data of the problem.
  Build(const Problem& problem, int64_t functions, int64_t place, int64_t yhint)
      : x(problem.x.begin(), problem.x.end()),
        y(problem.y.size() * functions),
        bc(problem.bc.begin(), problem.bc.end()),
        ic(problem.ic.begin(), problem.ic.end()),
        c(functions * problem.pieces() * problem.order() + 1, untouched),
        size(problem.pieces() * problem.order()) {
    const int64_t nx = problem.breakpoints();
    // With three functions and place 1, value i goes to 3i + 1 when interleaved and to nx + i
    // otherwise.
    for (int64_t i = 0; i < nx; ++i)
      y[yhint == DF_INTERLEAVED ? i * functions + place : place * nx + i] =
          static_cast<T>(problem.y[i]);
    using Services = test::DataFitting<T>;
    EXPECT_EQ(Services::new_task(&task, nx, x.data(), problem.nx == 0 ? DF_GENERAL : DF_UNIFORM,
                                 functions, y.data(), yhint, 0),
              0);
    EXPECT_EQ(Services::edit_spline(task, problem.order(), problem.type(), DF_NO_CONDITION,
                                    bc.empty() ? nullptr : bc.data(), ic.empty() ? 0 : 1,
                                    ic.empty() ? nullptr : ic.data(), c.data(), 0),
              0);
    // The kinds of conditions are written straight into the task, so that it is the construction
    // that meets them, even combinations that make no sense.
    task->bc_type = problem.bc_type, task->ic_type = problem.ic_type;
  }
  ~Build() { ozr_df_kernel_DeleteTask(&task); }
};

// Relative for coefficients above 1 and absolute below, as expect_pieces applies it.
template <class T>
constexpr double tolerance = sizeof(T) == sizeof(double) ? 1e-14 : 2e-6;

/// Builds the problem in every way and compares with the expected pieces.
template <class T>
void expect_pieces(const Problem& problem, const Pieces& expected, double scale = 1) {
  // From a single function to enough of them to be shared among threads.
  for (const int64_t functions : {1, 3, 200}) {
    for (const int64_t yhint : {DF_BY_FUNCTION, DF_INTERLEAVED}) {
      SCOPED_TRACE("kind " + std::to_string(problem.kind) + ", condition " +
                   std::to_string(problem.bc_type) + ", functions " + std::to_string(functions) +
                   ", layout " + std::to_string(yhint));
      // The middle one, so that with several functions there are neighbours on both sides.
      const int64_t place = functions / 2;
      Build<T> build(problem, functions, place, yhint);
      ASSERT_EQ(construct<T>(problem.kind, build.task, 0, test::eight_threads), 0);
      const T* c = build.c.data() + place * build.size;
      for (const Numbers& piece : expected)
        for (const double coefficient : piece)
          ASSERT_NEAR(*c++, coefficient,
                      scale * tolerance<T> * std::max(1.0, std::fabs(coefficient)));
      // The spare coefficient behind the last function must be as it was.
      EXPECT_EQ(build.c.back(), build.untouched);
    }
  }
}

/// The cubic pieces with these derivatives at the breakpoints.
Pieces cubics(const Problem& problem, const Numbers& d) {
  Pieces pieces;
  for (int64_t i = 0; i + 1 < problem.breakpoints(); ++i) {
    const double h = problem.breakpoint(i + 1) - problem.breakpoint(i);
    const double m = (problem.y[i + 1] - problem.y[i]) / h;
    pieces.push_back({problem.y[i], d[i], (3 * m - 2 * d[i] - d[i + 1]) / h,
                      (d[i] + d[i + 1] - 2 * m) / (h * h)});
  }
  return pieces;
}

template <class T>
class Spline : public testing::Test {};
using Precisions = testing::Types<double, float>;
TYPED_TEST_SUITE(Spline, Precisions);

TYPED_TEST(Spline, HasTheExactPieces) {
  const double third = 1.0 / 3;
  const Numbers x = {0, 1, 3, 4}, y = {0, 2, 0, 1};
  // Worked by hand. DF_VALUE fixes the value in the middle of the first interval: {0, 6, -4} gives
  // 3 - 1 = 2 at 0.5, as asked. DF_END_KNOTS names only the knots next to the ends, 0.25 and 2.75,
  // and must give the same pieces as the full list with 1.5 between them. Second derivatives are
  // given whole, so 6 appears as the coefficient 3.
  const std::pair<Problem, Pieces> cases[] = {
      {{linear, {0, 1, 3}, {0, 2, -1}}, {{0, 2}, {2, -1.5}}},
      {{linear, {0, 3}, {0, 2, 0, 1}, DF_NO_CONDITION, {}, 0, {}, 4}, {{0, 2}, {2, -2}, {0, 1}}},
      {{quadratic, x, y, DF_VALUE, {2}}, {{0, 6, -4}, {2, -2, 0.5}, {0, 0, 1}}},
      {{quadratic, {0, 3}, {0, 2, 0, 1}, DF_VALUE, {2}, 0, {}, 4},
       {{0, 6, -4}, {2, -2, 0}, {0, -2, 3}}},
      {{quadratic, {0, 3}, {0, 1, 0, 2}, firsts, {0, 0}, DF_KNOTS, {}, 4},
       {{0, 0, 72. / 35}, {1, -4. / 35, -76. / 35}, {0, 24. / 35, 104. / 35}, {2, 0, -128. / 35}}},
      {{quadratic,
        {0, 1, 2, 3},
        {0, 1, 0, 2},
        firsts,
        {0, 0},
        DF_KNOTS | DF_END_KNOTS,
        {0.25, 2.75}},
       {{0, 0, 58. / 13}, {1, -4. / 13, -22. / 13}, {0, 4. / 13, 30. / 13}, {2, 0, -98. / 13}}},
      {{quadratic, {0, 1, 2, 3}, {0, 1, 0, 2}, firsts, {0, 0}, DF_KNOTS, {0, 0.25, 1.5, 2.75, 3}},
       {{0, 0, 58. / 13}, {1, -4. / 13, -22. / 13}, {0, 4. / 13, 30. / 13}, {2, 0, -98. / 13}}},
      {{default_cubic, x, y, DF_NOT_A_KNOT, {}, DF_SECOND_DERIVATIVES, {6, -3}},
       {{0, -2.5, 5.25, -0.75}, {2, -4, 3, -0.75}, {0, 3.25, -1.5, -0.75}}},
      {{default_cubic, x, y, firsts, {1, -1}, DF_SECOND_DERIVATIVES, {6, -3}},
       {{0, 1, 0, 1}, {2, -4, 3, -0.75}, {0, 2.75, -1.5, -0.25}}},
      {{default_cubic, x, y, second_first, {1, -1}, DF_SECOND_DERIVATIVES, {6, -3}},
       {{0, 2 * third, 0.5, 2.5 * third}, {2, -4, 3, -0.75}, {0, 2.75, -1.5, -0.25}}},
      {{default_cubic, {0, 1, 3}, {0, 2, 0}, DF_NOT_A_KNOT, {}, DF_SECOND_DERIVATIVES, {2}},
       {{0, 1, 1, 0}, {2, -3, 1, 0}}},
      {{hermite, {0, 1, 3}, {0, 2, 0}, firsts, {4, -2}, DF_FIRST_DERIVATIVES, {1}},
       {{0, 4, -3, 1}, {2, 1, -1.5, 0.25}}},
      {{natural, {0, 3}, {0, 1, 0, 2}, DF_FREE_END, {}, 0, {}, 4},
       {{0, 26. / 15, 0, -11. / 15}, {1, -7. / 15, -2.2, 5. / 3}, {0, 2. / 15, 2.8, -14. / 15}}},
      {{natural, {0, 3}, {0, 1, -1, 0}, DF_PERIODIC, {}, 0, {}, 4},
       {{0, 2, 0, -1}, {1, -1, -3, 2}, {-1, -1, 3, -1}}},
  };
  for (const auto& [problem, pieces] : cases) expect_pieces<TypeParam>(problem, pieces);
}

TYPED_TEST(Spline, HasTheExactDerivatives) {
  const Numbers x5 = {0, 1, 3, 4, 6}, y5 = {0, 2, 0, 1, 5}, x4 = {0, 1, 3, 4}, y4 = {0, 1, 0, 2};
  const double third = 1.0 / 3;
  // Here slopes at the breakpoints are listed, not pieces. For bessel at x = 1 the slopes beside
  // it are 2 and -1 over widths 1 and 2: (2 * 2 + 1 * -1) / 3 = 1. For akima at x = 3 the slopes
  // around are 2, -1, 1, 2, with weights |2 - 1| = 1 and |-1 - 2| = 3: (-1 + 3) / 4 = 0.5. The
  // periodic hermite case uses the left end value 5 at both ends and ignores the 9.
  const std::pair<Problem, Numbers> cases[] = {
      {{bessel, x5, y5, DF_NOT_A_KNOT}, {3, 1, third, 4 * third, 8 * third}},
      {{bessel, x5, y5, DF_FREE_END}, {2.5, 1, third, 4 * third, 7 * third}},
      {{bessel, x5, y5, first_second, {1, 2}}, {1, 1, third, 4 * third, 10 * third}},
      {{bessel, x5, y5, second_first, {1, 2}}, {2.25, 1, third, 4 * third, 2}},
      {{bessel, x5, {0, 2, 0, 1, 0}, DF_PERIODIC}, {7. / 6, 1, third, 0.5, 7. / 6}},
      {{bessel, {0, 3}, {0, 1, 2, 3}, DF_NOT_A_KNOT, {}, 0, {}, 4}, {1, 1, 1, 1}},
      {{akima, {0, 1, 3, 4, 6, 7}, {0, 2, 0, 1, 5, 4}, DF_NO_CONDITION},
       {3.5, 0.2, 0.5, 1.4, 1.25, -2.5}},
      {{akima, {0, 1, 2, 3, 4}, {0, 1, 4, 3, 0}, DF_PERIODIC}, {-1, 5 * third, 1, -7 * third, -1}},
      {{akima, {0, 4}, {0, 1, 4, 3, 0}, DF_PERIODIC, {}, 0, {}, 5},
       {-1, 5 * third, 1, -7 * third, -1}},
      {{akima, {0, 1, 2, 3, 4}, {0, 2, 4, 6, 8}, DF_NO_CONDITION}, {2, 2, 2, 2, 2}},
      // Products of these slopes are too large for a float.
      {{akima, {0, 1, 3, 4, 6, 7}, {0, 2e20, 0, 1e20, 5e20, 4e20}, DF_NO_CONDITION},
       {3.5e20, 0.2e20, 0.5e20, 1.4e20, 1.25e20, -2.5e20}},
      {{hermite, x4, {0, 2, 1, 0}, DF_PERIODIC, {5, 9}, DF_FIRST_DERIVATIVES, {1, 2}},
       {5, 1, 2, 5}},
      {{natural, x4, y4, DF_NOT_A_KNOT}, {2.5, -1. / 6, 0.5, 23. / 6}},
      {{natural, x4, y4, DF_FREE_END}, {23. / 16, 0.125, 0.875, 41. / 16}},
      {{natural, x4, y4, firsts, {1, -1}}, {1, 1. / 14, 29. / 14, -1}},
      {{natural, x4, y4, first_second, {1, -1}}, {1, 15. / 58, 55. / 58, 66. / 29}},
      {{natural, x4, y4, second_first, {1, -1}}, {73. / 58, -1. / 58, 121. / 58, -1}},
      {{natural, x4, y4, seconds, {1, -1}}, {55. / 48, 5. / 24, 23. / 24, 109. / 48}},
      {{natural, x4, {0, 1, -1, 0}, DF_PERIODIC}, {1.5, 0, 0, 1.5}},
      // Squares of these widths are too large for a float.
      {{natural, {0, 1e20, 3e20, 4e20}, {0, 1e20, 3e20, 4e20}, DF_FREE_END}, {1, 1, 1, 1}},
  };
  // The slopes go through cubics() to become full pieces, and the wider tolerance leaves room for
  // the rounding of that step.
  for (const auto& [problem, derivatives] : cases)
    expect_pieces<TypeParam>(problem, cubics(problem, derivatives), 4);
}

/// Between slopes of 0 and w, with changes of 2w on one side only: their mean while 2w is small. In
/// the middle of large tasks, doubles on the limit count as small.
TYPED_TEST(Spline, OfAkimasKindTakesPlainMeansWhereSlopesHardlyChange) {
  using T = TypeParam;
  constexpr bool wide = sizeof(T) == sizeof(double);
  // The bound on the sum of both changes below which the plain mean is taken.
  const T limit = wide ? T(1e-10) : T(1e-6);
  for (const size_t nx : {16, 600})
    for (const int steps : {-1, 0, 1}) {
      // The limit itself, or the next number of type T just below or just above it.
      const T changes = steps == 0 ? limit : std::nextafter(limit, static_cast<T>(steps));
      Problem problem{akima, Numbers(nx), Numbers(nx), DF_NO_CONDITION};
      for (size_t i = 0; i < nx; ++i) problem.x[i] = static_cast<double>(i);
      // A single value other than zero makes the slopes 0, 0, w, -w around breakpoint 6, with w =
      // changes / 2. To its left nothing changes, to its right the slope changes by 2w, which is
      // exactly `changes`.
      problem.y[7] = changes / 2;
      const Build<T> build(problem, 1, 0, DF_BY_FUNCTION);
      EXPECT_EQ(construct<T>(akima, build.task, 0, test::serial_threader), DF_OK);
      // On the limit itself floats take the mean at both sizes, doubles only with 600 breakpoints.
      const bool small = steps < 0 || (steps == 0 && (!wide || nx == 600));
      // The slope at breakpoint 6. The mean of 0 and w is changes / 4, while Akima's weights give
      // everything to the slope on the quiet side, which is 0.
      EXPECT_EQ(build.c[4 * 6 + 1], small ? changes / 4 : 0) << nx << " " << steps;
    }
}

/// Data of a polynomial, with the boundary values that it has, give the polynomial back.
TYPED_TEST(Spline, ReproducesPolynomials) {
  std::mt19937 random(5);
  std::uniform_real_distribution<double> spread(0.5, 1.5);
  // p(x) = 1 + 2 x - x^2 + r x^3
  for (const Kind kind : {natural, hermite, default_cubic, bessel, quadratic}) {
    // These two kinds do not reproduce cubics, so they are tested with a parabola.
    const double r = kind == bessel || kind == quadratic ? 0 : 0.5;
    const auto p = [r](double x) { return 1 + x * (2 + x * (r * x - 1)); };
    const auto p1 = [r](double x) { return 2 + x * (3 * r * x - 2); };
    const auto p2 = [r](double x) { return 6 * r * x - 2; };
    const int64_t conditions[] = {DF_NOT_A_KNOT, firsts, second_first, first_second, seconds};
    for (const int64_t bc_type : conditions) {
      for (const int64_t nx : {4, 5, 9}) {
        for (const bool uniform : {false, true}) {
          if (kind == quadratic && bc_type == DF_NOT_A_KNOT) continue;
          Problem problem{kind, {-1}, {}, bc_type};
          while (static_cast<int64_t>(problem.x.size()) < nx)
            problem.x.push_back(problem.x.back() + spread(random) / static_cast<double>(nx));
          // Replaces the random breakpoints by two ends, after which breakpoint() computes all of
          // them. This has to happen before the ends are read below.
          if (uniform) problem.nx = nx, problem.x = {-1, 0.5};
          const double ends[] = {problem.breakpoint(0), problem.breakpoint(nx - 1)};
          // At each end the first or the second derivative is given, as bc_type asks. Conditions
          // that need no numbers get them all the same.
          problem.bc = {(bc_type & DF_FIRST_LEFT) != 0 ? p1(ends[0]) : p2(ends[0]),
                        (bc_type & DF_FIRST_RIGHT) != 0 ? p1(ends[1]) : p2(ends[1])};
          Pieces pieces;
          for (int64_t i = 0; i < nx; ++i) {
            const double x = problem.breakpoint(i);
            problem.y.push_back(p(x));
            // Only inner breakpoints have internal conditions: slopes for hermite, second
            // derivatives for default_cubic.
            if (i > 0 && i < nx - 1 && (kind == hermite || kind == default_cubic))
              problem.ic.push_back(kind == hermite ? p1(x) : p2(x));
            // The Taylor coefficients of p at the breakpoint. For a quadratic spline the last one,
            // r, is 0 and is cut off by the resize.
            Numbers piece = {p(x), p1(x), p2(x) / 2, r};
            piece.resize(problem.order());
            pieces.push_back(piece);
          }
          if (kind == quadratic) {
            // Setting ic_type also changes type() and pieces(): the spline now has one piece
            // around every breakpoint, so the last piece is kept.
            problem.ic_type = DF_KNOTS;
            problem.ic = {ends[0]};
            // One knot for each interval. The fraction (s - 0.4) / 1.2, with s from 0.5 to 1.5,
            // lies between about 0.08 and 0.92, so no knot falls on a breakpoint. With the two
            // ends that makes nx + 1 knots.
            for (int64_t i = 0; i + 1 < nx; ++i)
              problem.ic.push_back(problem.breakpoint(i) +
                                   (spread(random) - 0.4) *
                                       (problem.breakpoint(i + 1) - problem.breakpoint(i)) / 1.2);
            problem.ic.push_back(ends[1]);
          } else {
            // Other kinds have a piece for each interval only, so the one that begins at the last
            // breakpoint goes.
            pieces.pop_back();
          }
          // The large factor allows for short intervals, whose widths the coefficients of higher
          // order are divided by.
          expect_pieces<TypeParam>(problem, pieces, 2000);
        }
      }
    }
  }
}

/// On many cells the second derivative is continuous, however the functions are shared out.
TYPED_TEST(Spline, OfTheNaturalKindBendsContinuously) {
  using T = TypeParam;
  std::mt19937 random(7);
  std::uniform_real_distribution<double> spread(0.5, 1.5);
  // Starts with one point at the origin. The two boundary values serve every condition that needs
  // numbers, whether as slopes or as second derivatives.
  Problem problem{natural, {0}, {0}, DF_NO_CONDITION, {0.5, -0.25}};
  for (int i = 1; i < 1000; ++i) {
    problem.x.push_back(problem.x.back() + spread(random));
    problem.y.push_back(spread(random));
  }
  // Makes the last value equal to the first, without which the periodic condition would be
  // refused.
  problem.y.back() = 0;
  const int64_t conditions[] = {DF_NOT_A_KNOT, DF_FREE_END, firsts,     first_second,
                                second_first,  seconds,     DF_PERIODIC};
  for (const int64_t bc_type : conditions) {
    problem.bc_type = bc_type;
    Build<T> serial(problem, 4, 2, DF_INTERLEAVED), threaded(problem, 4, 2, DF_INTERLEAVED);
    // The empty table leaves this run without any threader to call; the other one gets eight
    // threads, and the coefficients must be identical.
    ASSERT_EQ(construct<T>(natural, serial.task, 0, {}), 0);
    ASSERT_EQ(construct<T>(natural, threaded.task, 0, test::eight_threads), 0);
    EXPECT_EQ(serial.c, threaded.c);
    // Function 2 is the one with data; the other three are zero.
    const T* const c = serial.c.data() + 2 * serial.size;
    const auto bend = [&](int64_t i) { return 2 * c[4 * i + 2]; };
    // The second derivative at the right end of piece i: 2 c2 + 6 c3 h, with h the width of the
    // piece.
    const auto bend_at_end = [&](int64_t i) {
      return bend(i) + 6 * c[4 * i + 3] * (serial.x[i + 1] - serial.x[i]);
    };
    // With 1000 breakpoints there are 999 pieces and 998 joints, and the bend must be the same on
    // both sides of each.
    for (int64_t i = 0; i < 998; ++i) ASSERT_NEAR(bend_at_end(i), bend(i + 1), 100 * tolerance<T>);
    if (bc_type == DF_FREE_END || bc_type == seconds) {
      EXPECT_NEAR(bend(0), bc_type == DF_FREE_END ? 0 : 0.5, 100 * tolerance<T>);
      EXPECT_NEAR(bend_at_end(998), bc_type == DF_FREE_END ? 0 : -0.25, 100 * tolerance<T>);
    }
    // The curve closes on itself, so the end must bend like the beginning.
    if (bc_type == DF_PERIODIC) { EXPECT_NEAR(bend_at_end(998), bend(0), 100 * tolerance<T>); }
  }
}

TYPED_TEST(Spline, RefusesBadTasksInOrder) {
  using T = TypeParam;
  const Numbers x = {0, 1, 2, 3, 4}, y = {0, 1, 0, 2, 1},
                neighbours = {0, 1, 1 + std::numeric_limits<T>::epsilon(), 2, 3};
  // Makes a function that sets one field of a task. The arrays keep the size of the unspoiled
  // problem, so nx can be made smaller this way.
  const auto change = [](int64_t DFTask1D::*field, int64_t value) {
    return [=](DFTask1D& task) { task.*field = value; };
  };
  const auto nothing = [](DFTask1D&) {};
  const auto nx = [&](int64_t n) { return change(&DFTask1D::nx, n); };
  const auto bad_layout = change(&DFTask1D::yhint, 64);
  const auto default_type = change(&DFTask1D::s_type, 0);
  // A problem, the change that spoils its task, and the status expected. Most cases need no method
  // and leave it at 0.
  const struct {
    Problem problem;
    std::function<void(DFTask1D&)> spoil;
    int32_t status;
    int64_t method = 0;
  } cases[] = {
      {{linear, x, y}, bad_layout, DF_BAD_METHOD, 1},
      {{linear, x, y}, nx(1), DF_BAD_NX},
      {{linear, x, y}, bad_layout, DF_BAD_YHINT},
      {{linear, x, y, DF_PERIODIC}, nothing, DF_NOT_PERIODIC},
      {{natural, x, y, DF_FIRST_LEFT}, bad_layout, DF_BAD_METHOD, 1},
      {{natural, x, y, DF_NOT_A_KNOT}, nx(2), DF_BAD_NX},
      {{natural, x, y, DF_NOT_A_KNOT}, nx(3), DF_SINGULAR},
      {{natural, {0, 1, 1, 2}, {0, 1, 1, 2}, DF_NOT_A_KNOT}, nothing, DF_SINGULAR},
      {{natural, x, y, DF_FIRST_LEFT}, bad_layout, DF_BAD_YHINT},
      {{natural, x, y, DF_FIRST_LEFT | DF_SECOND_LEFT}, nothing, DF_BAD_BC_TYPE},
      {{natural, x, y, DF_NO_CONDITION}, nothing, DF_BAD_BC_TYPE},
      {{natural, x, y, first_second}, nothing, DF_BAD_BC},
      {{natural, x, y, DF_PERIODIC}, default_type, DF_BAD_BC},
      {{natural, x, y, DF_PERIODIC}, nothing, DF_NOT_PERIODIC},
      {{hermite, x, y, DF_NOT_A_KNOT, {}, DF_FIRST_DERIVATIVES, {1, 2, 3}}, nx(2), DF_BAD_NX},
      {{hermite, x, y, DF_NOT_A_KNOT}, nothing, DF_BAD_IC},
      {{hermite, x, y, DF_PERIODIC, {}, DF_FIRST_DERIVATIVES, {1, 2, 3}}, nothing, DF_BAD_BC},
      {{default_cubic, x, y, DF_NOT_A_KNOT}, nothing, DF_BAD_IC},
      {{default_cubic, x, y, DF_PERIODIC, {1}, DF_SECOND_DERIVATIVES, {1, 2, 3}},
       nothing,
       DF_NOT_PERIODIC},
      {{bessel, x, y, DF_NOT_A_KNOT}, nx(3), DF_BAD_NX},
      {{bessel, x, y, DF_PERIODIC}, nothing, DF_NOT_PERIODIC},
      {{akima, x, y, DF_NO_CONDITION}, nx(4), DF_BAD_NX},
      {{akima, x, y, DF_VALUE}, nothing, DF_BAD_BC_TYPE},
      {{quadratic, x, y, firsts}, change(&DFTask1D::s_type, 2), DF_BAD_METHOD},
      {{quadratic, x, y, firsts}, nothing, DF_BAD_BC_TYPE},
      {{quadratic, x, y, DF_VALUE}, nothing, DF_BAD_BC},
      {{quadratic, x, y, DF_NOT_A_KNOT, {}, DF_END_KNOTS, {1, 2}}, nothing, DF_BAD_IC_TYPE},
      {{quadratic, x, y, DF_PERIODIC, {}, DF_KNOTS, {1, 2}}, nothing, DF_BAD_BC_TYPE},
      {{quadratic, x, y, firsts, {}, DF_KNOTS, {1, 2}}, nothing, DF_BAD_BC},
      {{quadratic, x, y, firsts, {0, 0}, DF_KNOTS, {1, 2}}, nx(2), DF_BAD_NX},
      // The number of functions grew, or none has values or coefficients.
      {{akima, x, y, DF_NO_CONDITION}, change(&DFTask1D::ny, 2), DF_BAD_Y},
      {{akima, x, y, DF_NO_CONDITION},
       [](DFTask1D& task) { task.scoeff[0] = nullptr; },
       DF_BAD_SCOEFF},
      // Knots on breakpoints, and ends that are not the partition's.
      {{quadratic, x, y, firsts, {0, 0}, DF_KNOTS, {0, 0.5, 2, 2.5, 3.5, 4}}, nothing, DF_BAD_IC},
      {{quadratic, x, y, firsts, {0, 0}, DF_KNOTS, {0, 0.5, 1.5, 2.5, 4, 4}}, nothing, DF_BAD_IC},
      {{quadratic, x, y, firsts, {0, 0}, DF_KNOTS, {1e-7, 0.5, 1.5, 2.5, 3.5, 4}},
       nothing,
       DF_BAD_IC},
      {{quadratic, x, y, firsts, {0, 0}, DF_KNOTS | DF_END_KNOTS, {0, 3.5}}, nothing, DF_BAD_IC},
      // No knot finds a place halfway between neighbouring numbers.
      {{quadratic, neighbours, y, firsts, {0, 0}, DF_KNOTS}, nothing, DF_BAD_IC},
  };
  for (const auto& test : cases) {
    Build<T> build(test.problem, 1, 0, 0);
    // Spoiled only after the build, whose own checks still see a sound task.
    test.spoil(*build.task);
    const auto untouched = build.c;
    EXPECT_EQ(construct<T>(test.problem.kind, build.task, test.method, test::serial_threader),
              test.status)
        << "kind " << test.problem.kind << ", condition " << test.problem.bc_type;
    // A refusal must leave the coefficients alone. The default_cubic kind is left out, since it
    // writes some of them before it notices that the data are not periodic.
    if (test.problem.kind != default_cubic) { EXPECT_EQ(build.c, untouched); }
  }
  for (const Kind kind : {linear, quadratic, default_cubic, hermite, bessel, akima, natural})
    EXPECT_EQ(construct<T>(kind, nullptr, 0, test::serial_threader), DF_NO_TASK);
}

/// The last breakpoint of a uniform partition is computed, and misses the given one a little.
TYPED_TEST(Spline, AcceptsEndKnotsOnTheEndsOfUniformPartitions) {
  const bool wide = sizeof(TypeParam) == sizeof(double);
  const auto status = [](const Numbers& ends, int64_t nx, double off) {
    // The first knot is off by the given amount and the last is exactly the given end; between
    // them one knot is added in the middle of each interval, nx + 1 in all.
    Problem problem{quadratic, ends, Numbers(nx), firsts, {0, 0}, DF_KNOTS, {ends[0] + off}, nx};
    for (int64_t k = 1; k < nx; ++k)
      problem.ic.push_back((problem.breakpoint(k - 1) + problem.breakpoint(k)) / 2);
    problem.ic.push_back(ends[1]);
    Build<TypeParam> build(problem, 1, 0, 0);
    return construct<TypeParam>(quadratic, build.task, 0, test::serial_threader);
  };
  EXPECT_EQ(status({0, 49000}, 50, 0), 0);
  EXPECT_EQ(status({0, 5000}, 8, 0), 0);
  // The allowed distance lies between these two for each precision, so the first knot passes and
  // the second, twice as far off, is refused.
  EXPECT_EQ(status({0, 1}, 5, wide ? 0x1p-40 : 0x1p-12), 0);
  EXPECT_EQ(status({0, 1}, 5, wide ? 0x1p-39 : 0x1p-11), DF_BAD_IC);
}

/// One function of four does not close: alone in a task run on threads, otherwise with all others.
TYPED_TEST(Spline, LeavesFunctionsThatAreNotPeriodic) {
  const struct {
    Kind kind;
    int64_t nx;
    bool before, after;  // which functions around the failing one are built
  } cases[] = {{natural, 100, false, false},
               {natural, 600, true, true},
               {akima, 600, false, false},
               {default_cubic, 5, true, false}};
  for (const auto& test : cases) {
    // All fields in order: a uniform partition of [0, 1], zeros for the values and zeros for every
    // condition. Setting y[0] to 1 then makes the ends differ, but only in function 2.
    Problem problem{test.kind, {0, 1}, Numbers(test.nx), DF_PERIODIC,
                    {0},       2,      Numbers(test.nx), test.nx};
    problem.y[0] = 1;
    Build<TypeParam> build(problem, 4, 2, 0);
    EXPECT_EQ(construct<TypeParam>(test.kind, build.task, 0, test::eight_threads), DF_NOT_PERIODIC);
    // Judges a function by its last coefficient: still at the filling value means not built.
    const auto built = [&](int64_t f) {
      return build.c[(f + 1) * build.size - 1] != build.untouched;
    };
    EXPECT_EQ(built(1), test.before) << test.kind << " " << test.nx;
    EXPECT_FALSE(built(2));
    EXPECT_EQ(built(3), test.after) << test.kind << " " << test.nx;
    if (test.kind != default_cubic) continue;
    const TypeParam u = build.untouched;
    const auto refused = build.c.begin() + 2 * build.size;
    // What default_cubic leaves of the refused function: the two inner pieces are complete, since
    // they depend on given second derivatives alone. The first piece has only its value and the
    // last only its value and second coefficient; what depends on the boundary is missing.
    EXPECT_EQ(std::vector<TypeParam>(refused, refused + build.size),
              (std::vector<TypeParam>{1, u, u, u, 0, 0, 0, 0, 0, 0, 0, 0, 0, u, 0, u}));
  }
}

TYPED_TEST(Spline, SharesLargeTasksAmongThreads) {
  // The threads on offer, followed by what the recording threader must have seen: how often it was
  // asked, into how many items the work was cut, and how many threads were launched.
  const struct {
    Kind kind;
    int64_t nx, functions, offered, questions, items, threads;
  } cases[] = {
      {linear, 7, 18, 4, 0, 0, 0},         {linear, 7, 20, 9, 1, 5, 5},
      {linear, 4097, 1, 4, 0, 0, 0},       {linear, 4098, 1, 4, 1, 5, 4},
      {bessel, 511, 1, 4, 1, 0, 0},        {bessel, 512, 1, 0, 1, 1, 1},
      {bessel, 2051, 1, 4, 1, 1, 1},       {bessel, 2052, 5, 3, 1, 4, 3},
      {akima, 2053, 1, 4, 1, 1, 1},        {akima, 2054, 1, 4, 1, 2, 2},
      {hermite, 3, 200, 8, 1, 50, 8},      {quadratic, 900, 9, 8, 0, 0, 0},
      {default_cubic, 900, 9, 8, 0, 0, 0}, {natural, 299, 8, 8, 1, 0, 0},
      {natural, 300, 8, 8, 1, 8, 8},       {natural, 300, 8, 7, 1, 0, 0},
      {natural, 600, 5, 16, 1, 5, 5},      {natural, 900, 1, 8, 1, 0, 0},
      {natural, 900, 2, -1, 1, 0, 0},
  };
  for (const auto& test : cases) {
    Problem problem{test.kind,
                    {0, 1},
                    {},
                    test.kind == quadratic ? int64_t{DF_VALUE} : firsts,
                    {0, 0},
                    2,
                    Numbers(test.nx),
                    test.nx};
    // Without this the ic_type of 2 would make it a quadratic spline with knots between the
    // breakpoints.
    if (test.kind == quadratic) problem.ic_type = 0, problem.ic = {};
    std::mt19937 random(9);
    for (int64_t i = 0; i < test.nx; ++i) problem.y.push_back(random() % 10);
    Build<TypeParam> shared(problem, test.functions, 0, 0), whole(problem, test.functions, 0, 0);
    // A reference to the global record, reset here, so the numbers read below belong to this case
    // alone.
    auto& record = test::threader_record = {test.offered, 0, 0, 0};
    EXPECT_EQ(construct<TypeParam>(test.kind, shared.task, 0, test::recording_threader), 0);
    EXPECT_EQ(record.questions, test.questions) << test.kind << " " << test.nx;
    EXPECT_EQ(record.items, test.items) << test.kind << " " << test.nx;
    EXPECT_EQ(record.threads, test.threads) << test.kind << " " << test.nx;
    // The same problem on eight real threads; however the work is cut, the coefficients must match
    // bit for bit.
    EXPECT_EQ(construct<TypeParam>(test.kind, whole.task, 0, test::eight_threads), 0);
    EXPECT_EQ(shared.c, whole.c);
    // Only the spare coefficient at the end still has the filling value, so no share of the work
    // was left out.
    EXPECT_EQ(std::count(shared.c.begin(), shared.c.end(), shared.untouched), 1);
  }
}

}  // namespace
