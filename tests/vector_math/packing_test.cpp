/*
 * Checks that packing and unpacking by stride, index list or mask copies elements without changing
 * a bit, for real and complex types in both precisions. Each call works on the middle of two
 * arrays of recognisable elements, and afterwards the whole destination is compared with a copy in
 * which only the listed places were changed. That also exposes writes outside the intended places.
 */
#include <gtest/gtest.h>

#include <array>
#include <cstring>
#include <tuple>
#include <vector>

#include "ozr_vector_tables.h"

namespace {

/// Elements whose low bits name them; as numbers they are signalling NaNs and subnormals.
template <class T>
T element(int name) {
  T x = {};
  // Bytes in between stay zero. As a float, name 3 becomes 0x7F900003 and name 4 becomes
  // 0x00010004; arithmetic on the first, or flushing the second, would change the bits.
  const uint16_t low = static_cast<uint16_t>(name), high = name % 2 ? 0x7F90 : 0x0001;
  std::memcpy(&x, &low, 2);
  std::memcpy(reinterpret_cast<char*>(&x) + sizeof x - 2, &high, 2);
  return x;
}

// Places from -10 to 9 can be used, and the old elements have names 90 to 109, which never meet
// the names -10 to 9 of the source.
constexpr int middle = 10, old = 100;

/// Calls a function on arrays a of elements ..., -1, 0, 1, ... and y of elements that are old, and
/// compares y with the given changes {place, name}.
template <class T, class Call>
void expect_changes(const char* name, const std::vector<std::array<int, 2>>& changes, Call call) {
  std::vector<T> a, y, expected;
  for (int i = -middle; i < middle; ++i) {
    a.push_back(element<T>(i));
    y.push_back(element<T>(old + i));
  }
  expected = y;
  // Changes apply in order, so for a place listed twice the last one stays.
  for (const auto& [place, from] : changes) expected[middle + place] = element<T>(from);
  call(a.data() + middle, y.data() + middle);
  // Bytes are compared because a NaN is not equal to itself.
  EXPECT_EQ(std::memcmp(y.data(), expected.data(), y.size() * sizeof(T)), 0) << name;
}

template <class T, class Integer, class Functions, class... Flag>
void check(const Functions& functions, Flag... flag) {
  // The order must be the one in which FORMS lists the functions.
  const auto [pack_i, pack_v, pack_m, unpack_i, unpack_v, unpack_m] = functions;
  // Five steps of -2 reach back to place -8, still inside the arrays. With stride 0, packing
  // repeats element 0 and unpacking leaves element 4 in place 0.
  for (const int stride : {1, 2, -2, 0}) {
    std::vector<std::array<int, 2>> packed, unpacked;
    for (int i = 0; i < 5; ++i) {
      packed.push_back({i, i * stride});
      unpacked.push_back({i * stride, i});
    }
    expect_changes<T>("PackI", packed, [&](const T* a, T* y) { pack_i(5, a, stride, y, flag...); });
    expect_changes<T>("UnpackI", unpacked,
                      [&](const T* a, T* y) { unpack_i(5, a, y, stride, flag...); });
  }
  // Index 4 occurs twice: packing reads it twice, while unpacking writes place 4 first with
  // element 0 and then with 2, which remains.
  const Integer which[] = {4, -3, 4, 0, 7};
  expect_changes<T>("PackV", {{0, 4}, {1, -3}, {2, 4}, {3, 0}, {4, 7}},
                    [&](const T* a, T* y) { pack_v(5, a, which, y, flag...); });
  expect_changes<T>("UnpackV", {{4, 2}, {-3, 1}, {0, 3}, {7, 4}},
                    [&](const T* a, T* y) { unpack_v(5, a, y, which, flag...); });
  // Anything but zero selects an element, even if only the top bit is set, so places 3, 4, 6 and 8
  // count.
  constexpr Integer highest_bit = Integer{1} << (sizeof(Integer) * 8 - 1);
  const Integer mask[] = {0, 0, 0, highest_bit, 5, 0, -5, 0, 1, 0};
  expect_changes<T>("PackM", {{0, 3}, {1, 4}, {2, 6}, {3, 8}},
                    [&](const T* a, T* y) { pack_m(10, a, mask, y, flag...); });
  expect_changes<T>("UnpackM", {{3, 0}, {4, 1}, {6, 2}, {8, 3}},
                    [&](const T* a, T* y) { unpack_m(10, a, y, mask, flag...); });
  // Source and destination may be the same array. Place i takes the old element 2i, and place 0
  // keeps its own.
  expect_changes<T>("PackI in place", {{1, old + 2}, {2, old + 4}, {3, old + 6}, {4, old + 8}},
                    [&](const T*, T* y) { pack_i(5, y, 2, y, flag...); });
  expect_changes<T>("PackM in place", {{0, old + 3}, {1, old + 4}, {2, old + 6}, {3, old + 8}},
                    [&](const T*, T* y) { pack_m(10, y, mask, y, flag...); });
  // Zero and negative counts must leave the destination untouched.
  for (const int n : {0, -1})
    expect_changes<T>("nothing", {}, [&](const T* a, T* y) {
      pack_i(n, a, 1, y, flag...);
      unpack_v(n, a, y, which, flag...);
    });
}

#define FORMS(NAME)                                                                    \
  std::make_tuple(NAME(PackI), NAME(PackV), NAME(PackM), NAME(UnpackI), NAME(UnpackV), \
                  NAME(UnpackM))
// The kernels take a last argument that goes with the index type, 1 for 32-bit and 0 for 64-bit;
// the entry points have none.
#define CHECK_PACKING(T, P)                \
  check<T, int32_t>(FORMS(ENTRY_##P));     \
  check<T, int32_t>(FORMS(KERNEL_##P), 1); \
  check<T, int64_t>(FORMS(KERNEL_##P), 0)
#define ENTRY_s(F) _efns##F
#define ENTRY_d(F) _efnd##F
#define ENTRY_c(F) _efnc##F
#define ENTRY_z(F) _efnz##F
// The four types use different table entries, so that levels 0, 1 and 2 each occur.
#define KERNEL_s(F) ozr_efn_kernel_s##F##_ttab[0]
#define KERNEL_d(F) ozr_efn_kernel_d##F##_ttab[1]
#define KERNEL_c(F) ozr_efn_kernel_c##F##_ttab[2]
#define KERNEL_z(F) ozr_efn_kernel_z##F##_ttab[0]

TEST(Packing, MovesElementsBitForBit) {
  CHECK_PACKING(float, s);
  CHECK_PACKING(double, d);
  CHECK_PACKING(ozrComplexFloat, c);
  CHECK_PACKING(ozrComplexDouble, z);
}

}  // namespace
