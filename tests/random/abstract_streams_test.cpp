/*
 * A callback supplies the numbers of the streams tested here, and the tests watch when and how the
 * library asks for them. count_up writes consecutive numbers into the buffer, notes each request
 * in calls and takes the length of its answers from there, so a lost or repeated number shows in
 * the results. The tests that use it share calls and reset it first.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <vector>

#include "support/random_stream.h"

namespace {

using test::saved;
using test::Stream;
using Bytes = std::vector<char>;

struct Calls {
  std::vector<int32_t> answers;  // how many numbers each call gives
  // Start place, least and greatest count of each request, in this order.
  std::vector<std::array<int32_t, 3>> asked;
  uint32_t next = 0;
} calls;

template <class Number>
int32_t count_up(rsgStreamState*, int32_t* n, Number* buffer, int32_t* nmin, int32_t* nmax,
                 int32_t* idx) {
  calls.asked.push_back({*idx, *nmin, *nmax});
  const int32_t count = calls.answers.empty() ? *nmax : calls.answers.front();
  if (!calls.answers.empty()) calls.answers.erase(calls.answers.begin());
  // Numbers wrap round the end of the buffer: from place 2, eight go to 2 to 7, then 0 and 1. The
  // limit keeps an answer of 9 from writing more than the buffer holds.
  for (int32_t i = 0; i < std::min(count, *n); ++i)
    buffer[(*idx + i) % *n] = static_cast<Number>(calls.next++);
  *n = *nmin = *nmax = *idx = -5;  // working copies, of no effect
  return count;
}

TEST(AbstractStreams, AskForNumbersWhenTheyNeedThem) {
  calls = {};
  uint32_t buffer[8], r[20];
  rsgStreamState* stream = nullptr;
  ASSERT_EQ(__rsgiNewAbstractStream(&stream, 8, buffer, count_up<uint32_t>), 0);
  const auto expect = [&](int32_t n, uint32_t first,
                          const std::vector<std::array<int32_t, 3>>& asked) {
    calls.asked.clear();
    EXPECT_EQ(__rsgiBRngiAbstract(stream, n, r), 0);
    for (int32_t i = 0; i < n; ++i) EXPECT_EQ(r[i], first + i);
    EXPECT_EQ(calls.asked, asked);
  };
  expect(5, 0, {{0, 5, 8}});
  expect(6, 5, {{0, 3, 8}});
  expect(5, 11, {});
  calls.answers = {2, 8};
  expect(5, 16, {{0, 5, 8}, {2, 3, 8}});
  // Five numbers are left, so 15 are missing; the least count is capped at the buffer's 8, and
  // then 7 remain to be asked for.
  expect(20, 21, {{2, 8, 8}, {2, 7, 8}});

  // One number is still left over when each of these draws starts; the equal bytes show that a
  // refused answer doesn't use it up.
  for (const auto& [answer, status] : {std::pair{9, -1120}, {-1, -1120}, {0, -1121}}) {
    calls.answers = {answer};
    const Bytes before = saved(stream);
    EXPECT_EQ(__rsgiBRngiAbstract(stream, 20, r), status);
    EXPECT_EQ(saved(stream), before);
  }
  EXPECT_EQ(__rsgsBRngiAbstract(stream, 1, nullptr, 0, 1), -1122);
  EXPECT_EQ(__rsgLeapfrogStream(stream, 0, 1), -1002);
  EXPECT_EQ(__rsgSkipAheadStream(stream, 1), -1003);

  // The process that made a stream can load it again. Other addresses are never called.
  const Bytes bytes = saved(stream);
  // Many streams made and deleted in between, one of them with the same size, buffer and callback,
  // must not make the library forget this one.
  for (int32_t size = 1; size <= 5000; ++size) {
    rsgStreamState* other = nullptr;
    ASSERT_EQ(__rsgiNewAbstractStream(&other, size, buffer, count_up<uint32_t>), 0);
    __rsgDeleteStream(&other);
  }
  const Stream same = Stream::loaded(bytes);
  ASSERT_EQ(same.status, 0);
  EXPECT_EQ(__rsgiBRngiAbstract(same, 1, r), 0);
  // Loading accepts the changed bytes; the refusal comes with the first draw.
  for (const size_t place : {20, 36, 44}) {
    Bytes forged = bytes;
    forged[place] = static_cast<char>(forged[place] ^ 16);
    const Stream other = Stream::loaded(forged);
    ASSERT_EQ(other.status, 0);
    EXPECT_EQ(__rsgiBRngiAbstract(other, 1, r), -5) << place;
  }
  __rsgDeleteStream(&stream);
}

TEST(AbstractStreams, MapTheirInterval) {
  calls = {};
  double buffer[4], r[4];
  float single_buffer[4], s[2];
  rsgStreamState* stream = nullptr;
  ASSERT_EQ(__rsgdNewAbstractStream(&stream, 4, buffer, 0, 4, count_up<double>), 0);
  EXPECT_EQ(__rsgdBRngdAbstract(stream, 4, r, 10, 20), 0);
  EXPECT_EQ(std::vector(r, r + 4), (std::vector<double>{10, 12.5, 15, 17.5}));
  __rsgDeleteStream(&stream);
  calls.next = 1;
  ASSERT_EQ(__rsgsNewAbstractStream(&stream, 4, single_buffer, 0, 4, count_up<float>), 0);
  EXPECT_EQ(__rsgsBRngsAbstract(stream, 2, s, 0, 1), 0);
  EXPECT_EQ(s[1], 0.5f);
  __rsgDeleteStream(&stream);

  EXPECT_EQ(__rsgdNewAbstractStream(&stream, 4, buffer, 1, 1, count_up<double>), -3);
  EXPECT_EQ(__rsgdNewAbstractStream(&stream, 0, buffer, 0, 1, count_up<double>), -3);
  EXPECT_EQ(__rsgdNewAbstractStream(&stream, 4, nullptr, 0, 1, count_up<double>), -3);
  EXPECT_EQ(stream, nullptr);
  // A negative size passes at creation, unlike 0, and fails only when numbers are drawn.
  ASSERT_EQ(__rsgdNewAbstractStream(&stream, -4, buffer, 0, 1, count_up<double>), 0);
  EXPECT_EQ(__rsgdBRngdAbstract(stream, 1, r, 0, 1), -1120);
  __rsgDeleteStream(&stream);
}

/// A distribution keeps to itself what its kernels report, and no more.
TEST(AbstractStreams, LetTheCallerSeeWhyTheyFail) {
  double buffer[4], r = 7;
  rsgStreamState* stream = nullptr;
  rsgdAbstractCallback* const fail = [](auto, auto, auto, auto, auto, auto) {
    // The comma sets errno first and then returns 0, the answer that ends in -1121.
    return errno = EIO, 0;
  };
  ASSERT_EQ(__rsgdNewAbstractStream(&stream, 4, buffer, 0, 1, fail), 0);
  errno = 0;
  EXPECT_EQ(_rsgdRngExponential(0, stream, 1, &r, 0, 1), -1121);
  EXPECT_EQ(errno, EIO);
  EXPECT_EQ(r, 7);
  __rsgDeleteStream(&stream);
}

}  // namespace
