/*
 * Checks the Sobol and Niederreiter streams through the calls that draw, skip ahead and select one
 * dimension. Values come point by point, coordinate after coordinate, and begin with point 1, as
 * point 0 would be all zeros. Helpers draw from a stream and recover its direction numbers from
 * its output alone, so that they can be fed in again as data of the caller. Later tests lead
 * copies of a stream to the same place by different ways, run into the end of the sequence and
 * pass faulty parameters. A draw moves its stream on even through a const reference, so copies are
 * made before it.
 */
#include <gtest/gtest.h>

#include <cstring>
#include <numeric>

#include "random/quasi_random/polynomials.h"
#include "support/random_stream.h"

namespace {

using test::Stream;
using Words = std::vector<uint32_t>;
using Doubles = std::vector<double>;

Doubles draw(const Stream& stream, int32_t n) {
  Doubles r(n);
  EXPECT_EQ(_rsgdRngUniform(0, stream, n, r.data(), 0, 1), 0);
  return r;
}

// The raw 32-bit words behind the uniform numbers: on the interval from 0 to 1 a number is its
// word times 2^-32.
Words draw_words(const Stream& stream, int32_t n) {
  Words r(n);
  EXPECT_EQ(_rsgiRngUniformBits(0, stream, n, r.data()), 0);
  return r;
}

/// The direction numbers by dimension: the last change before point 2^k is in bit k.
Words directions_of(int32_t id, uint32_t dimensions) {
  // Dimension d owns the 32 words from 32 * d on, the same order in which the caller passes
  // direction numbers.
  Words directions(32 * dimensions);
  for (int k = 0; k < 32; ++k) {
    const Stream stream(id, {dimensions});
    Words before(dimensions);
    if (k > 0) {
      // Output starts at point 1, so skipping 2^k - 2 points makes point 2^k - 1 the next one. For
      // k = 3 six points go by, and points 7 and 8 are drawn. In Gray code order they differ in
      // direction number 3 alone, which their exclusive or yields. For k = 0 the point before is
      // point 0, hence the zeros in `before`.
      EXPECT_EQ(__rsgSkipAheadStream(stream, ((uint64_t{1} << k) - 2) * dimensions), 0);
      before = draw_words(stream, static_cast<int32_t>(dimensions));
    }
    const Words after = draw_words(stream, static_cast<int32_t>(dimensions));
    for (uint32_t d = 0; d < dimensions; ++d) directions[32 * d + k] = before[d] ^ after[d];
  }
  return directions;
}

/// Parameters of a stream with the caller's direction numbers.
Words with_directions(uint32_t dimensions, const Words& directions) {
  Words parameters = {dimensions, 1, RSG_DIRECTION_NUMBERS};
  parameters.insert(parameters.end(), directions.begin(), directions.end());
  return parameters;
}

TEST(QuasiRandom, FirstPoints) {
  EXPECT_EQ(draw(Stream(RSG_SOBOL, {3}), 24),
            (Doubles{.5,   .5,   .5,   .75,  .25,  .75,  .25,  .75,  .25,  .375,  .375,  .625,
                     .875, .875, .125, .625, .125, .375, .125, .625, .875, .1875, .3125, .3125}));
  EXPECT_EQ(draw(Stream(RSG_NIEDERR), 8), (Doubles{.5, .75, .25, .375, .875, .625, .125, .1875}));
  // With direction number k equal to 2^k each word shows which numbers went into it. The words are
  // thus the Gray codes n ^ (n >> 1) of n = 1 to 8: point 4 gives 4 ^ 2 = 6, point 8 gives 8 ^ 4 =
  // 12.
  EXPECT_EQ(draw_words(Stream(RSG_SOBOL, with_directions(1,
                                                         [] {
                                                           Words powers(32);
                                                           for (int k = 0; k < 32; ++k)
                                                             powers[k] = 1u << k;
                                                           return powers;
                                                         }())),
                       8),
            (Words{1, 3, 2, 6, 7, 5, 4, 12}));
}

/// The digests come from a program of its own, which began with the published Sobol table and with
/// the powers of the irreducible polynomials.
TEST(QuasiRandom, DirectionNumbers) {
  // Folds in one word at a time, modulo 2^64. The multiplication after each word makes the result
  // depend on the order of the words too.
  const auto digest = [](const Words& words) {
    return std::accumulate(words.begin(), words.end(), 0xCBF29CE484222325,
                           [](uint64_t h, uint32_t w) { return (h ^ w) * 0x100000001B3; });
  };
  EXPECT_EQ(digest(directions_of(RSG_SOBOL, 40)), 3356117173383557997);
  const Words built_in = directions_of(RSG_NIEDERR, 318);
  EXPECT_EQ(digest(built_in), 2584895725534104999);

  // The next polynomials come from the caller; their powers are kept to 32 coefficients.
  Words parameters = {320, 1, RSG_POLYNOMIALS};
  parameters.insert(parameters.end(), std::begin(ozr::niederreiter_polynomials),
                    std::end(ozr::niederreiter_polynomials));
  parameters.insert(parameters.end(), {0xBED, 0xC0B});
  const Stream stream(RSG_NIEDERR, parameters);
  const auto* v = static_cast<const uint32_t*>(__rsgSearchChunk(stream, 10));
  EXPECT_EQ(Words(v, v + 32 * 318), built_in);
  EXPECT_EQ(Words(v + 32 * 318, v + 32 * 318 + 3), (Words{0xFFE00000, 0xFFC00400, 0xFF800C00}));
  // Dimension 319 is the last one; its numbers 24 and 31 are spot checks far into its row.
  EXPECT_EQ(v[32 * 319 + 24], 0x763CF3FE);
  EXPECT_EQ(v[32 * 319 + 31], 0x1CD99B77);
}

/// Streams of every kind of storage: dimensions, direction numbers in the state and in chunks.
std::vector<Stream> all_kinds() {
  std::vector<Stream> streams;
  // 40 is the most that Sobol streams have built in; 1 makes every value a whole point.
  for (const uint32_t dimensions : {1, 3, 5, 16, 40}) {
    streams.emplace_back(RSG_SOBOL, Words{dimensions});
    streams.emplace_back(RSG_SOBOL,
                         with_directions(dimensions, directions_of(RSG_SOBOL, dimensions)));
    streams.emplace_back(RSG_NIEDERR, Words{dimensions});
  }
  Words directions(32 * 319);
  // One dimension more than is built in. The count gives every direction number a different value,
  // so that a mixed-up index changes the output; 32 * 319 = 10208 steps do not wrap round.
  std::iota(directions.begin(), directions.end(), 0xFFFF0000);
  streams.emplace_back(RSG_NIEDERR, with_directions(319, directions));
  return streams;
}

TEST(QuasiRandom, SplitsAndOutputsAgree) {
  const std::vector<Stream> streams = all_kinds();
  for (const Stream& stream : streams) {
    // The second pass goes on with the same stream, 3000 words further, which for 16 dimensions is
    // in the middle of a point.
    for (const bool one_dimension : {false, true}) {
      SCOPED_TRACE(&stream - streams.data());
      if (one_dimension) {
        // One value is drawn first, so that the selection starts behind coordinate 0 and has to
        // move on to the next point.
        draw(stream, 1);
        EXPECT_EQ(__rsgLeapfrogStream(stream, 0, RSG_ONE_DIMENSION), 0);
      }
      // All copies are taken before the 3000 words are drawn and therefore start at the same place
      // as `stream`.
      const Stream reals = stream.copy(), singles = stream.copy(), parts = stream.copy();
      const Stream begin = stream.copy();
      const Words words = draw_words(stream, 3000);
      Doubles r(3000);
      std::vector<float> s(3000);
      EXPECT_EQ(_rsgdRngUniform(0, reals, 3000, r.data(), -1, 2), 0);
      EXPECT_EQ(_rsgsRngUniform(0, singles, 3000, s.data(), 0, 1), 0);
      Words joined;
      // The parts add up to 3000. They include an empty draw, which must leave the position alone,
      // and lengths that end inside a point.
      for (const int32_t n : {1, 7, 1023, 0, 319, 1650}) {
        const Words part = draw_words(parts, n);
        joined.insert(joined.end(), part.begin(), part.end());
      }
      EXPECT_EQ(words, joined);
      for (int i = 0; i < 3000; ++i) {
        // Exact comparison is justified: a word times 3 has at most 34 bits, so that neither the
        // scaling nor the subtraction rounds in a double. Only the float below is rounded, once.
        ASSERT_EQ(r[i], words[i] * (3 * 0x1p-32) - 1);
        ASSERT_EQ(s[i], static_cast<float>(words[i] * 0x1p-32));
      }
      for (const int32_t n : {1, 3, 5, 16, 40, 319}) {  // one of them a whole point
        const Stream points = begin.copy();
        // Three draws of n values each; `r` is refilled whenever i reaches a multiple of n. The
        // longest run, 3 * 319 = 957, stays within `words`.
        for (int i = 0; i < 3 * n; ++i) {
          if (i % n == 0) r = draw(points, n);
          ASSERT_EQ(r[i % n], words[i] * 0x1p-32);
        }
      }
    }
  }
}

TEST(QuasiRandom, SkippingEqualsDropping) {
  for (const Stream& stream : all_kinds()) {
    // Two values put the streams with three or more dimensions inside a point, so that a skip has
    // to finish a partial point first.
    draw(stream, 2);
    // The lengths lie around the sizes of a point: 39 to 41 about 40 dimensions, 317 to 319 about
    // 319, and 957 is three points of 319.
    for (const int32_t skipped : {0, 1, 2, 3, 4, 5, 39, 40, 41, 317, 318, 319, 957}) {
      const Stream skips = stream.copy(), drops = stream.copy();
      EXPECT_EQ(__rsgSkipAheadStream(skips, skipped), 0);
      draw(drops, skipped);
      ASSERT_EQ(draw_words(skips, 700), draw_words(drops, 700)) << skipped;
    }
  }
}

TEST(QuasiRandom, SelectsOneDimension) {
  const Stream stream(RSG_SOBOL, {3});
  // Four values are the whole first point and coordinate 0 of the second.
  draw(stream, 4);
  // Dimensions count from 0, so 3 is out of range here. Neither refused call moves the stream, as
  // the values below show.
  EXPECT_EQ(__rsgLeapfrogStream(stream, 3, RSG_ONE_DIMENSION), -1002);
  EXPECT_EQ(__rsgLeapfrogStream(stream, 0, 2), -1002);
  // Coordinate 0 of the second point has been drawn already.
  EXPECT_EQ(__rsgLeapfrogStream(stream, 0, RSG_ONE_DIMENSION), 0);
  // Coordinate 0 of points 3 and 4.
  EXPECT_EQ(draw(stream, 2), (Doubles{.25, .375}));
  EXPECT_EQ(__rsgLeapfrogStream(stream, 0, RSG_ONE_DIMENSION), 0);
  // Another dimension begins one point later.
  EXPECT_EQ(__rsgLeapfrogStream(stream, 2, RSG_ONE_DIMENSION), 0);
  // Points 4 and before are used up; point 5 is passed over by the change of dimension, so these
  // are coordinate 2 of points 6 and 7.
  EXPECT_EQ(draw(stream, 2), (Doubles{.375, .875}));
}

TEST(QuasiRandom, EndsBeforeTheLastPoint) {
  for (const int32_t id : {RSG_SOBOL, RSG_NIEDERR}) {
    const Stream stream(id);
    // The refused skip leaves the stream at its start. The next one passes 2^32 - 4 points, after
    // which exactly two can still be drawn.
    EXPECT_EQ(__rsgSkipAheadStream(stream, UINT32_MAX - uint64_t{1}), -1003);
    EXPECT_EQ(__rsgSkipAheadStream(stream, UINT32_MAX - uint64_t{3}), 0);
    // The -1 marks show that a draw that asks for too much writes nothing. It takes nothing
    // either, since the two remaining values still come afterwards.
    Doubles r(3, -1);
    EXPECT_EQ(_rsgdRngUniform(0, stream, 3, r.data(), 0, 1), -1012);
    EXPECT_EQ(r, Doubles(3, -1));
    EXPECT_EQ(_rsgdRngUniform(0, stream, 2, r.data(), 0, 1), 0);
    EXPECT_EQ(_rsgdRngUniform(0, stream, 1, r.data(), 0, 1), -1012);
  }
  // Selecting other dimensions moves on, but not past the end.
  const Stream stream(RSG_SOBOL, {3});
  EXPECT_EQ(__rsgSkipAheadStream(stream, 3 * (UINT32_MAX - uint64_t{3})), 0);
  // Two points are left. The changes to dimensions 1 and 2 use them up, and the last change still
  // returns 0 although it has nowhere to go.
  for (const uint32_t k : {0, 1, 2, 0})
    EXPECT_EQ(__rsgLeapfrogStream(stream, k, RSG_ONE_DIMENSION), 0);
  uint32_t word;
  EXPECT_EQ(_rsgiRngUniformBits(0, stream, 1, &word), -1012);
}

TEST(QuasiRandom, ChecksDataOfTheCaller) {
  const auto numbers = [](Words begin, size_t count, uint32_t value) {
    begin.resize(begin.size() + count, value);
    return begin;
  };
  // `dimension` and `in_chunks` describe the stream after its creation: the dimension count it
  // settled on and whether its direction numbers lie in a chunk.
  struct Case {
    const char* what;
    int32_t id;
    Words parameters;
    int32_t status;
    int32_t dimension;
    bool in_chunks;
  };
  // The third parameter adds up options: 1 for polynomials, 2 for initial values, 4 for direction
  // numbers, 8 for data that cover dimension 0 too. Data of the wrong length are ignored with
  // status 0, and the built-in numbers serve, with one dimension if too many were asked for. Data
  // that are complete but impossible give -3 and dimension 0. For 2^27 dimensions the 32 * 2^27
  // words needed are 2^32, which would wrap to 0 in 32 bits and look complete.
  const Case cases[] = {
      {"no parameters", RSG_SOBOL, {}, 0, 1, false},
      {"too many dimensions", RSG_SOBOL, {41}, 0, 1, false},
      {"too many dimensions", RSG_NIEDERR, {319}, 0, 1, false},
      {"a negative dimension", RSG_NIEDERR, {0xFFFFFFFB}, 0, 1, false},
      {"an unknown option", RSG_SOBOL, {5, 1, 5, 0}, 0, 5, false},
      {"polynomials", RSG_SOBOL, {3, 1, 1, 7, 11}, 0, 3, false},
      {"one polynomial too few", RSG_SOBOL, {3, 1, 1, 7}, 0, 3, false},
      {"a degree above 8", RSG_SOBOL, {2, 1, 1, 512}, -3, 0, false},
      {"a polynomial without x", RSG_SOBOL, {2, 1, 1, 1}, -3, 0, false},
      {"initial values", RSG_SOBOL, {3, 1, 2, 2, 1, 0, 1, 3}, 0, 3, false},
      {"fewer initial values than the degree", RSG_SOBOL, {3, 1, 2, 1, 1, 1}, -3, 0, false},
      {"both", RSG_SOBOL, {3, 1, 3, 3, 7, 2, 1, 0, 1, 1}, 0, 3, true},
      {"both, one word too few", RSG_SOBOL, {3, 1, 3, 3, 7, 2, 1, 0, 1}, 0, 3, false},
      {"both, a degree above the values", RSG_SOBOL, {3, 1, 3, 3, 7, 1, 1, 1}, -3, 0, false},
      {"both, for dimension 0 too", RSG_SOBOL, {2, 1, 11, 3, 7, 2, 1, 0, 1, 1}, 0, 2, true},
      {"directions", RSG_SOBOL, numbers({41, 1, 4}, 32 * 41, 1), 0, 41, true},
      {"directions, one too few", RSG_SOBOL, numbers({41, 1, 4}, 32 * 41 - 1, 1), 0, 1, false},
      {"polynomials", RSG_NIEDERR, {2, 1, 1, 7, 11}, 0, 2, false},
      {"a polynomial without x", RSG_NIEDERR, {2, 1, 1, 7, 1}, -3, 0, false},
      {"directions of 2^27 dimensions", RSG_NIEDERR, {1 << 27, 1, 4}, 0, 1, false},
      {"directions", RSG_NIEDERR, numbers({319, 1, 4}, 32 * 319, 1), 0, 319, true},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(testing::Message()
                 << c.what << (c.id == RSG_SOBOL ? ", Sobol" : ", Niederreiter"));
    const Stream stream(c.id, c.parameters);
    EXPECT_EQ(stream.status, c.status);
    int32_t dimension;
    // Reads the dimension count from its fixed place in the state, 20 bytes in; a change of that
    // layout has to be followed here.
    std::memcpy(&dimension,
                reinterpret_cast<const char*>(static_cast<rsgStreamState*>(stream)) + 20,
                sizeof dimension);
    EXPECT_EQ(dimension, c.dimension);
    const bool in_chunks = __rsgSearchChunk(stream, c.id == RSG_SOBOL ? 13 : 10) != nullptr;
    EXPECT_EQ(in_chunks, c.in_chunks);
    double r;
    // After a refused set-up, dimension 0 makes the stream unusable: drawing and skipping fail
    // with the codes of an exhausted sequence.
    EXPECT_EQ(_rsgdRngUniform(0, stream, 1, &r, 0, 1), dimension > 0 ? 0 : -1012);
    EXPECT_EQ(__rsgSkipAheadStream(stream, 1), dimension > 0 ? 0 : -1003);
  }
  // The caller's polynomials and values give the built-in sequence when they are the built-in ones.
  EXPECT_EQ(draw(Stream(RSG_SOBOL, {3, 1, 3, 3, 7, 2, 1, 0, 1, 1}), 90),
            draw(Stream(RSG_SOBOL, {3}), 90));
  // With option 8 the first polynomial goes to dimension 0 instead of dimension 1. The values are
  // therefore coordinates 1 and 2 of the ordinary points: .5 and .5, then .25 and .75.
  EXPECT_EQ(draw(Stream(RSG_SOBOL, {2, 1, 11, 3, 7, 2, 1, 0, 1, 1}), 4),
            (Doubles{.5, .5, .25, .75}));
}

}  // namespace
