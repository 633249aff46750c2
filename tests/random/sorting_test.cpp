/*
 * Checks the sorting helpers for double and float: a plain sort, a sort of elements a fixed step
 * apart, and a selection of the element of a given rank. Each test is written once and runs for
 * both types, with the functions chosen through a small template. The standard library judges the
 * results.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <vector>

#include "ozr_random.h"

namespace {

// Left undefined, so that a type without helpers does not compile.
template <class T>
struct Sorting;
template <>
struct Sorting<double> {
  static constexpr auto sort = __rsgdQSort;
  static constexpr auto sort_step = __rsgdQSortStep;
  static constexpr auto select = __rsgdQSortSelect;
};
template <>
struct Sorting<float> {
  static constexpr auto sort = __rsgsQSort;
  static constexpr auto sort_step = __rsgsQSortStep;
  static constexpr auto select = __rsgsQSortSelect;
};

template <class T>
class SortingHelpers : public testing::Test {};
using Precisions = testing::Types<double, float>;
TYPED_TEST_SUITE(SortingHelpers, Precisions);

TYPED_TEST(SortingHelpers, PutEveryElementInItsPlace) {
  using T = TypeParam;
  // The fixed seed gives the same values in every run.
  std::mt19937 random(1);
  for (int64_t n = 0; n <= 40; ++n) {
    for (const int kinds : {3, 1000}) {  // with many equal values, and with few
      // Three times as many as are sorted, so that the sort with a step has neighbours to leave
      // alone.
      std::vector<T> values(3 * n);
      for (T& value : values) value = static_cast<T>(random() % kinds);
      std::vector<T> sorted(values.begin(), values.begin() + n), strided = values;
      EXPECT_EQ(Sorting<T>::sort(n, sorted.data()), 0);
      EXPECT_TRUE(std::is_sorted(sorted.begin(), sorted.end()));
      EXPECT_TRUE(std::is_permutation(sorted.begin(), sorted.end(), values.begin()));

      // Sorts the places 1, 4, 7 and so on; the two values between them must stay.
      EXPECT_EQ(Sorting<T>::sort_step(n, strided.data() + 1, 3), 0);
      for (int64_t i = 0; i < n; ++i) {
        EXPECT_EQ(strided[3 * i], values[3 * i]);
        EXPECT_EQ(strided[3 * i + 2], values[3 * i + 2]);
        if (i > 0) { EXPECT_LE(strided[3 * i - 2], strided[3 * i + 1]); }
      }
      for (int64_t k = 0; k < n; ++k) {
        std::vector<T> rearranged(values.begin(), values.begin() + n);
        // Ranks count from 0. Selection also splits the array: nothing before place k is greater
        // than the result, nothing behind it smaller.
        EXPECT_EQ(Sorting<T>::select(n, rearranged.data(), k), sorted[k]);
        for (int64_t i = 0; i < n; ++i) {
          EXPECT_TRUE(i < k ? rearranged[i] <= sorted[k] : rearranged[i] >= sorted[k]);
        }
      }
    }
  }
}

TYPED_TEST(SortingHelpers, TouchNothingForNegativeCounts) {
  using T = TypeParam;
  // Any access through the null pointer would crash, and even subtracting 1 from this count would
  // overflow.
  EXPECT_EQ(Sorting<T>::sort(INT64_MIN, nullptr), 0);
  EXPECT_EQ(Sorting<T>::sort_step(INT64_MIN, nullptr, 3), 0);
  EXPECT_EQ(Sorting<T>::select(INT64_MIN, nullptr, 0), 0);
}

TYPED_TEST(SortingHelpers, KeepTheirPaceOnOrderedValues) {
  using T = TypeParam;
  // Quadratic work would mean some 4.5 * 10^10 comparisons. Floats still hold all these integers
  // exactly.
  constexpr int64_t n = 300000;
  for (const int slope : {-1, 0, 1}) {
    std::vector<T> values(n);
    for (int64_t i = 0; i < n; ++i) values[i] = static_cast<T>(slope * i);
    // For the falling values 0 to -299999, rank 100000 is -(299999 - 100000) = -199999.
    EXPECT_EQ(Sorting<T>::select(n, values.data(), n / 3),
              slope < 0 ? -(n - 1 - n / 3) : slope * (n / 3));
    Sorting<T>::sort(n, values.data());
    EXPECT_TRUE(std::is_sorted(values.begin(), values.end()));
  }
}

}  // namespace
