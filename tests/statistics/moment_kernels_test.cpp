/*
 * Compares the moments that the kernels make with constants to the last bit, with small sums done
 * by hand, and with each other across layouts, weights and splits. A Fold owns the arrays that a
 * kernel writes; add looks up which moments a method keeps at a level, picks the kernel for them
 * and runs it over a range of observations. Further calls of add go on from the moments so far, so
 * the ranges have to follow one another. For a known mean, the mean must be in its array before
 * the first call.
 */
#include "statistics/moments/moment_kernels.h"

#include <gtest/gtest.h>

#include <array>
#include <bit>
#include <cmath>
#include <cstring>
#include <limits>
#include <numeric>
#include <random>
#include <vector>

namespace {

using namespace ozr;

/// Observations with room behind each row, and the moments that a kernel makes of them.
template <class T>
struct Fold {
  Observations<T> data;
  // Points into the vectors below. Moving a Fold keeps the pointers valid, since the vectors hand
  // over their storage; a copy would still write into the original.
  Moments<T> moments{};
  std::vector<std::vector<T>> arrays;
  std::vector<T> cross, distances;

  explicit Fold(const Observations<T>& observations) : data(observations) {
    const int64_t p = data.variables;
    // One element more than there are variables, so that a write behind the last one shows.
    arrays.assign(moment_count, std::vector<T>(p + 1));
    cross.resize(p * p), distances.resize(moment_tile * p);
    for (int k = 0; k < moment_count; ++k) moments.of[k] = arrays[k].data();
    moments.cross = cross.data(), moments.distances = distances.data();
  }
  void add(MomentMethod method, int level, bool cross_products, int64_t first, int64_t end) {
    // Bit k says whether moment k is kept.
    const uint8_t kept = kept_moments[static_cast<int>(method)][level];
    moment_kernel<T>(method, kept, data.weights != nullptr, cross_products)(data, first, end,
                                                                            moments);
  }
  bool operator==(const Fold& other) const {
    // Compares bytes, so zeros of different sign differ and NaNs of the same encoding are equal.
    // The distances are left out of the comparison.
    const auto same = [](const std::vector<T>& a, const std::vector<T>& b) {
      return std::memcmp(a.data(), b.data(), a.size() * sizeof(T)) == 0;
    };
    bool all = moments.weight == other.moments.weight &&
               moments.squared_weight == other.moments.squared_weight && same(cross, other.cross);
    for (int k = 0; k < moment_count; ++k) all = all && same(arrays[k], other.arrays[k]);
    return all;
  }
};

template <class T>
class MomentKernels : public testing::Test {};
using Precisions = testing::Types<double, float>;
TYPED_TEST_SUITE(MomentKernels, Precisions);

constexpr double values[3][5] = {
    {0.1, 0.7, 0.2, 1.9, 0.3}, {1, 2.5, -1, 0.3, 0.8}, {-3, 0.4, 0.9, 2.2, -0.6}};

// Made from the formulas at the head of the kernels, one rounding at a time. One fused operation
// would change the last bits.
TEST(MomentKernelValues, KeepTheirLastBits) {
  // One zero stands at the head and one in the middle. The weights sum to 3.75 and their squares
  // to 0.25 + 4 + 1.5625 = 5.8125.
  const double weights[] = {0, 0.5, 2, 0, 1.25};
  // The numbers are the mean, the raw moments 2 to 4 and the central sums of powers 2 to 4. The
  // first mean is 3.2 / 5 = 0.64; one_pass and fast differ in its last digit, a against b. The
  // fast cases list four numbers, so the other three are zero and the kernel has to leave them so.
  const struct {
    MomentMethod method;
    const double* weights;
    double weight, squared_weight;
    std::array<double, 7> moments;
  } cases[] = {
      {MomentMethod::one_pass,
       nullptr,
       5,
       5,
       {0x1.47ae147ae147ap-1, 0x1.b22d0e5604189p-1, 0x1.7295e9e1b089ap+0, 0x1.5404ea4a8c154p+1,
        0x1.189374bc6a7efp+1, 0x1.b7f8ca8198f1cp+0, 0x1.5403a82b2cd47p+1}},
      {MomentMethod::one_pass,
       weights,
       3.75,
       5.8125,
       {0x1.3333333333334p-2, 0x1.ddddddddddddep-4, 0x1.e353f7ced9167p-5, 0x1.235cb4c527753p-5,
        0x1.9999999999998p-4, 0x1.eb851eb851eb9p-6, 0x1.a9fbe76c8b439p-7}},
      {MomentMethod::fast,
       nullptr,
       5,
       5,
       {0x1.47ae147ae147bp-1, 0x1.b22d0e5604188p-1, 0x1.7295e9e1b089ap+0, 0x1.5404ea4a8c154p+1}},
      {MomentMethod::fast,
       weights,
       3.75,
       5.8125,
       {0x1.3333333333333p-2, 0x1.dddddddddddddp-4, 0x1.e353f7ced9167p-5, 0x1.235cb4c527753p-5}},
  };
  for (const auto& test : cases) {
    Fold<double> fold({values[0], 5, 1, 1, test.weights});
    fold.add(test.method, levels - 1, false, 0, 5);
    EXPECT_EQ(fold.moments.weight, test.weight);
    EXPECT_EQ(fold.moments.squared_weight, test.squared_weight);
    for (int k = 0; k < moment_count; ++k) EXPECT_EQ(fold.arrays[k][0], test.moments[k]) << k;
  }

  float narrow[5];
  for (int i = 0; i < 5; ++i) narrow[i] = static_cast<float>(values[0][i]);
  Fold<float> fold({narrow, 5, 1, 1, nullptr});
  fold.add(MomentMethod::one_pass, levels - 1, false, 0, 5);
  // The first word is one unit above the float nearest to 0.64, 0x3F23D70A: what is held fast is
  // the path of the roundings, not the best result.
  const uint32_t bits[] = {0x3F23D70B, 0x3F591686, 0x3FB94AF4, 0x402A0276,
                           0x400C49BA, 0x3FDBFC64, 0x402A01D3};
  for (int k = 0; k < moment_count; ++k)
    EXPECT_EQ(std::bit_cast<uint32_t>(fold.arrays[k][0]), bits[k]) << k;
}

TEST(MomentKernelValues, OfCrossProductsKeepTheirLastBits) {
  Fold<double> fold({values[0], 5, 1, 3, nullptr});
  fold.add(MomentMethod::one_pass, 0, true, 0, 5);
  const double lower[3][3] = {{0x1.189374bc6a7efp+1},
                              {0x1.3f7ced9168728p-3, 0x1.98d4fdf3b6459p+2},
                              {0x1.0e5604189374cp+2, -0x1.52f1a9fbe76c9p+1, 0x1.e5604189374bcp+3}};
  // Only the lower triangle with its diagonal is compared. Its first entry is the same sum of
  // squared deviations that the one-pass case above gives for this variable.
  for (int j = 0; j < 3; ++j)
    for (int k = 0; k <= j; ++k) EXPECT_EQ(fold.cross[j * 3 + k], lower[j][k]) << j << k;
}

TYPED_TEST(MomentKernels, TakeAMeanThatIsGiven) {
  using T = TypeParam;
  const T x[] = {1, 2, 3, 4}, weights[] = {0, 1, 2, 1};
  // Raw moments are divided by the weight, central ones are plain sums: 30 / 4 = 7.5, but 2.25 +
  // 0.25 + 0.25 + 2.25 = 5. The weighted mean would be 12 / 4 = 3, so the second case shows that
  // the given 2.5 is used.
  const struct {
    const T* weights;
    T weight, squared_weight;
    std::array<T, 7> moments;
  } cases[] = {{nullptr, 4, 4, {2.5, 7.5, 25, 88.5, 5, 0, 10.25}},
               {weights, 4, 6, {2.5, 9.5, 31.5, 108.5, 3, 3.5, 5.25}}};
  for (const auto& test : cases) {
    Fold<T> fold({x, 4, 1, 1, test.weights});
    fold.arrays[mean][0] = 2.5;
    fold.add(MomentMethod::known_mean, levels - 1, false, 0, 4);
    EXPECT_EQ(fold.moments.weight, test.weight);
    EXPECT_EQ(fold.moments.squared_weight, test.squared_weight);
    for (int k = 0; k < moment_count; ++k) EXPECT_EQ(fold.arrays[k][0], test.moments[k]) << k;
  }
}

/// All kernels on 1 to 17 variables, and on many: what must not make a difference makes none in any
/// bit.
TYPED_TEST(MomentKernels, DependOnTheValuesOnly) {
  using T = TypeParam;
  constexpr int64_t n = 70, padding = 3;
  constexpr T nan = std::numeric_limits<T>::quiet_NaN();
  std::mt19937 random(1);
  std::normal_distribution<T> normal(1, 2);
  for (int64_t p = 1; p <= 600; p += p < 17 ? 1 : 583) {
    // NaNs fill the padding, so a kernel that takes in anything behind a row spoils its moments.
    std::vector<T> by_variable(n * p), by_observation(n * (p + padding), nan), ones(n, 1);
    for (int64_t v = 0; v < p; ++v)
      for (int64_t i = 0; i < n; ++i)
        by_variable[v * n + i] = by_observation[i * (p + padding) + v] = normal(random);
    std::vector<int64_t> places(p);
    std::iota(places.begin(), places.end(), 0);
    std::vector<T> weights(n);
    for (T& w : weights) w = std::fabs(normal(random));
    // A negative zero at the head has to count as a zero weight. The other zero lies inside the
    // range, behind weights that count.
    weights[0] = -T{0}, weights[40] = 0;
    for (const MomentMethod method :
         {MomentMethod::one_pass, MomentMethod::fast, MomentMethod::known_mean}) {
      for (int level = 0; level < levels; ++level) {
        for (const bool cross : {false, true}) {
          if (cross && method != MomentMethod::one_pass) continue;
          SCOPED_TRACE(testing::Message() << p << " variables, method " << static_cast<int>(method)
                                          << ", level " << level << ", cross " << cross);
          const auto fold = [&](const T* w, bool rows, std::vector<int64_t> cuts,
                                const int64_t* chosen = nullptr) {
            Fold<T> result(
                rows ? Observations<T>{by_observation.data(), 1, p + padding, p, w, chosen}
                     : Observations<T>{by_variable.data(), n, 1, p, w});
            if (method == MomentMethod::known_mean) result.arrays[mean].assign(p + 1, T{0.5});
            for (size_t k = 1; k < cuts.size(); ++k)
              result.add(method, level, cross, cuts[k - 1], cuts[k]);
            return result;
          };
          const auto plain = fold(nullptr, false, {0, n}),
                     heavy = fold(weights.data(), false, {0, n});
          EXPECT_TRUE(plain == fold(nullptr, true, {0, n}));
          EXPECT_TRUE(heavy == fold(weights.data(), true, {0, n}));
          EXPECT_TRUE(heavy == fold(weights.data(), true, {0, n}, places.data()));
          EXPECT_TRUE(plain == fold(ones.data(), false, {0, n}));
          if (method == MomentMethod::one_pass) {
            // An empty range and a cut at 35 must leave no trace in the result.
            EXPECT_TRUE(heavy == fold(weights.data(), true, {0, 0, 35, n}));
          }
          const uint8_t kept = kept_moments[static_cast<int>(method)][level];
          for (int k = 0; k < moment_count; ++k) {
            const bool given = method == MomentMethod::known_mean && k == mean;
            // A moment that the level does not keep stays at its starting zero, while a given mean
            // stands in its array at every level.
            EXPECT_EQ(heavy.arrays[k][0] != 0, (kept >> k & 1) != 0 || given) << k;
            EXPECT_EQ(heavy.arrays[k][p], given ? T{0.5} : 0) << "behind the variables";
          }
        }
      }
    }
  }
}

TYPED_TEST(MomentKernels, SkipOnlyTheFirstZeroWeights) {
  using T = TypeParam;
  const T infinity = std::numeric_limits<T>::infinity();
  const T x[] = {infinity, 1, 3}, first[] = {0, 2, 2}, second[] = {2, 0, 2};
  const T y[] = {1, infinity, 3};
  // Zero weights at the head are passed over, so the infinity in x never enters and the mean is (2
  // * 1 + 2 * 3) / 4 = 2. A later zero weight is folded like any other, and 0 times infinity makes
  // the mean NaN. A range of nothing but leading zeros leaves the moments as they began.
  Fold<T> skipped({x, 3, 1, 1, first}), folded({y, 3, 1, 1, second}), none({x, 3, 1, 1, first});
  skipped.add(MomentMethod::one_pass, 1, false, 0, 3);
  folded.add(MomentMethod::one_pass, 1, false, 0, 3);
  none.add(MomentMethod::one_pass, 1, false, 0, 1);
  EXPECT_EQ(skipped.arrays[mean][0], 2);
  EXPECT_TRUE(std::isnan(folded.arrays[mean][0]));
  EXPECT_TRUE(none == Fold<T>({x, 3, 1, 1, first}));
}

TEST(MomentKernelValues, KeepTheirDigitsFarFromZero) {
  constexpr int64_t n = 1000;
  std::vector<double> x(n);
  std::mt19937 random(2);
  std::uniform_real_distribution<double> spread(0, 1);
  // The raw sum of squares is near 1e19, where doubles lie 2048 apart, while the sum of squared
  // deviations is only about 1000 / 12 = 83. A difference of raw sums in double would lose it
  // entirely.
  long double sum = 0, squares = 0;
  for (double& value : x) value = 1e8 + spread(random), sum += value;
  for (const double value : x) squares += (value - sum / n) * (value - sum / n);
  Fold<double> fold({x.data(), n, 1, 1, nullptr});
  fold.add(MomentMethod::one_pass, 1, false, 0, n);
  EXPECT_NEAR(fold.arrays[central_2][0] / static_cast<double>(squares), 1, 1e-7);
}

}  // namespace
