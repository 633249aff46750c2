#include <gtest/gtest.h>

#include <cstring>
#include <numeric>

#include "random/streams/generators/hardware.h"
#include "support/random_stream.h"

namespace {

using test::Stream;

constexpr int32_t pseudo_random[] = {RSG_MCG31M1, RSG_R250,    RSG_MRG32K3A,   RSG_MCG59,
                                     RSG_WH + 7,  RSG_MT19937, RSG_MT2203 + 5, RSG_SFMT19937};

rsgBrngProperties generator(int32_t id) {
  rsgBrngProperties properties;
  __rsgGetBrngProperties(id, &properties);
  return properties;
}

std::vector<uint32_t> integers(rsgStreamState* stream, int32_t n) {
  const rsgBrngProperties& properties = generator(stream->brngId);
  std::vector<uint32_t> r(static_cast<size_t>(n) * properties.wordSize / 4 + 1, 0xAAAAAAAA);
  EXPECT_EQ(properties.iEntry(stream, n, r.data()), 0);
  EXPECT_EQ(r.back(), 0xAAAAAAAA) << "written past the end";
  r.pop_back();
  return r;
}

std::vector<double> doubles(rsgStreamState* stream, int32_t n, double a = 0, double b = 1) {
  std::vector<double> r(n + 1, -7);
  EXPECT_EQ(generator(stream->brngId).dEntry(stream, n, r.data(), a, b), 0);
  EXPECT_EQ(r.back(), -7) << "written past the end";
  r.pop_back();
  return r;
}

std::vector<char> state(const rsgStreamState* stream) {
  const char* bytes = reinterpret_cast<const char*>(stream);
  return {bytes + 16, bytes + generator(stream->brngId).stateSize};
}

TEST(Generators, DeliverTheirSequences) {
  const struct {
    int32_t id;
    std::vector<uint32_t> seeds;
    uint32_t first[3];
    int32_t later_index;
    uint32_t later;
  } cases[] = {
      // Of the twisters, the rows of four seeds are those published with them.
      {RSG_MCG31M1, {1}, {1, 1132489760, 826537482}, 10000, 378057968},
      {RSG_MRG32K3A, {}, {1458473, 2387489380, 61008550}, 10000, 2359966180},
      {RSG_MT19937,
       {0x123, 0x234, 0x345, 0x456},
       {1067595299, 955945823, 477289528},
       1000,
       3460025646},
      {RSG_MT19937, {1}, {577090037, 2444712010, 3639700191}, 10000, 586364410},
      {RSG_MT2203, {1}, {3730970406, 407315164, 3598643605}, 10000, 1356689020},
      {RSG_MT2203 + 6023, {1}, {2929575932, 950250213, 995773404}, 10000, 2189254865},
      {RSG_SFMT19937,
       {0x1234, 0x5678, 0x9ABC, 0xDEF0},
       {2920711183, 3885745737, 3501893680},
       1000,
       788493625},
      {RSG_SFMT19937, {1}, {3623314098, 983780865, 536092216}, 1000, 512482304},
      {RSG_R250, {1}, {985332332, 2548108996, 1634299164}, 10000, 1100653588},
      {RSG_WH, {}, {1, 1, 1}, 5, 125},
  };
  for (const auto& [id, seeds, first, later_index, later] : cases) {
    const std::vector<uint32_t> r = integers(Stream(id, seeds), later_index);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(r[i], first[i]) << std::hex << id << " " << i;
    EXPECT_EQ(r[later_index - 1], later) << std::hex << id;
  }

  const std::vector<uint32_t> wide = integers(Stream(RSG_MCG59, {1}), 10000);
  const auto element = [&](int i) { return wide[2 * i] | uint64_t{wide[2 * i + 1]} << 32; };
  EXPECT_EQ(element(0), 1u);
  EXPECT_EQ(element(1), 302875106592253u);
  EXPECT_EQ(element(2), 458357793578900489u);
  EXPECT_EQ(element(9999), 113423907277009813u);

  const std::vector<double> u = doubles(Stream(RSG_WH), 10000);
  EXPECT_EQ(u[0], 2.38512172990632e-07);
  EXPECT_EQ(u[1], 2.951588182891795e-05);
  EXPECT_EQ(u[9999], 0.6982604423237428);
}

TEST(Generators, GoOnAlikeHoweverRequestsAreSplit) {
  for (const int32_t id : pseudo_random) {
    const Stream whole(id, {3}), parts(id, {3});
    const std::vector<double> expected = doubles(whole, 6000);
    std::vector<double> got;
    for (const int32_t n : {1, 623, 2, 700, 674, 0, 3, 248, 249, 3000, 500}) {
      const std::vector<double> part = doubles(parts, n);
      got.insert(got.end(), part.begin(), part.end());
    }
    EXPECT_EQ(got, expected) << std::hex << id;
    EXPECT_EQ(doubles(whole, 50), doubles(parts, 50)) << std::hex << id;
    for (const int32_t n : {0, -1}) {
      const std::vector<char> before = state(whole);
      EXPECT_EQ(generator(id).dEntry(whole, n, nullptr, 0, 1), 0);
      EXPECT_EQ(generator(id).sEntry(whole, n, nullptr, 0, 1), 0);
      EXPECT_EQ(generator(id).iEntry(whole, n, nullptr), 0);
      EXPECT_EQ(state(whole), before) << std::hex << id;
    }
  }
}

TEST(Generators, EntriesShareOneSequence) {
  // The same requests with the integer entry leave the same state, and its words are the numbers.
  struct Rule {
    int32_t id;
    double (*number)(const uint32_t* word);
    float (*single)(const uint32_t* word);
  };
  const auto natural = [](const uint32_t* w) { return *w * 0x1p-32; };
  const auto centred = [](const uint32_t* w) { return (*w - 0x1p31) * 0x1p-32 + 0.5; };
  const Rule rules[] = {
      {RSG_MCG31M1, [](const uint32_t* w) { return *w * 0x1.00000002p-31; },
       [](const uint32_t* w) { return static_cast<float>(*w * 0x1.00000002p-31); }},
      {RSG_R250, natural, [](const uint32_t* w) { return static_cast<float>(*w * 0x1p-32); }},
      {RSG_MRG32K3A, [](const uint32_t* w) { return *w * 0x1.000000D10000Bp-32; },
       [](const uint32_t* w) { return static_cast<float>(*w * 0x1.000000D10000Bp-32); }},
      {RSG_MCG59, [](const uint32_t* w) { return (w[0] | int64_t{w[1]} << 32) * 0x1p-59; },
       [](const uint32_t* w) {
         return static_cast<float>((w[0] | int64_t{w[1]} << 32) * 0x1p-59);
       }},
      {RSG_MT19937, natural, [](const uint32_t* w) { return static_cast<float>(*w * 0x1p-32); }},
      {RSG_MT2203, centred, [](const uint32_t* w) { return static_cast<float>(*w * 0x1p-32); }},
  };
  for (const auto& [id, number, single] : rules) {
    const Stream a(id, {5}), b(id, {5}), c(id, {5});
    const size_t size = generator(id).wordSize / 4;
    for (const int32_t n : {3, 1000, 40, 5000, 1}) {
      const std::vector<uint32_t> words = integers(a, n);
      const std::vector<double> numbers = doubles(b, n);
      std::vector<float> singles(n);
      generator(id).sEntry(c, n, singles.data(), 0, 1);
      for (int32_t i = 0; i < n; ++i) {
        ASSERT_EQ(numbers[i], number(&words[i * size])) << std::hex << id << " " << i;
        ASSERT_EQ(singles[i], single(&words[i * size])) << std::hex << id << " " << i;
      }
      EXPECT_EQ(state(a), state(b)) << std::hex << id;
      EXPECT_EQ(state(a), state(c)) << std::hex << id;
    }
  }
}

TEST(Generators, LeaveTheirLastWordsAsTheBlock) {
  const struct {
    int32_t id;
    int32_t size, words, position_at;
  } cases[] = {
      {RSG_MT19937, 624, 1, 2496}, {RSG_MT2203, 69, 1, 276}, {RSG_SFMT19937, 156, 4, 2496}};
  for (const auto& [id, size, words, position_at] : cases) {
    const Stream stream(id, {9});
    const auto position = [&, at = position_at] {
      int32_t value;
      std::memcpy(&value, state(stream).data() + at, sizeof value);
      return value / words;
    };
    integers(stream, size + 1);
    EXPECT_EQ(position(), size);
    integers(stream, size);
    EXPECT_EQ(position(), size);
    integers(stream, 10);
    EXPECT_EQ(position(), 10);
    integers(stream, size);
    EXPECT_EQ(position(), 10);
  }
  const Stream stream(RSG_R250, {9});
  integers(stream, 100);
  const std::vector<uint32_t> last = integers(stream, 250);
  EXPECT_EQ(std::memcmp(state(stream).data(), last.data(), 1000), 0);
  const std::vector<char> bytes = state(stream);
  int32_t places[2];
  std::memcpy(places, bytes.data() + 1000, sizeof places);
  EXPECT_EQ(places[0], 0);
  EXPECT_EQ(places[1], 103);
}

TEST(Generators, SkipAheadAndLeapfrog) {
  for (const int32_t id : pseudo_random) {
    Stream stream(id, {77});
    const std::vector<char> before = state(stream);
    const bool skips =
        id == RSG_MCG31M1 || id == RSG_MCG59 || id == RSG_MRG32K3A || id == RSG_WH + 7;
    const bool leaps = skips && id != RSG_MRG32K3A;
    const std::vector<double> all = doubles(stream.copy(), 3000);

    EXPECT_EQ(generator(id).initEntry(3, stream, 0, nullptr), -2);
    EXPECT_EQ(__rsgSkipAheadStream(stream, 0), skips ? 0 : -1003);
    EXPECT_EQ(__rsgLeapfrogStream(stream, 0, 1), leaps ? 0 : -1002);
    EXPECT_EQ(state(stream), before) << std::hex << id;
    if (skips) {
      const Stream skipped = stream.copy();
      __rsgSkipAheadStream(skipped, 1234);
      EXPECT_EQ(doubles(skipped, 1)[0], all[1234]) << std::hex << id;
      // Far away in two ways.
      const Stream once = stream.copy(), twice = stream.copy();
      __rsgSkipAheadStream(once, 0x500000003);
      __rsgSkipAheadStream(twice, 0x200000001);
      __rsgSkipAheadStream(twice, 0x300000002);
      EXPECT_EQ(state(once), state(twice)) << std::hex << id;
    }
    if (leaps) {
      for (int32_t k = 0; k < 3; ++k) {
        const Stream every_third = stream.copy();
        __rsgLeapfrogStream(every_third, k, 3);
        const std::vector<double> part = doubles(every_third, 100);
        for (int32_t i = 0; i < 100; ++i) EXPECT_EQ(part[i], all[3 * i + k]);
        __rsgSkipAheadStream(every_third, 100);
        EXPECT_EQ(doubles(every_third, 1)[0], all[3 * 200 + k]);
      }
      __rsgLeapfrogStream(stream, 0, 0);
      EXPECT_EQ(doubles(stream, 20), std::vector(20, all[0]));
    }
  }
  const Stream stream(RSG_MRG32K3A);
  __rsgSkipAheadStream(stream, uint64_t{1} << 40);
  EXPECT_EQ(integers(stream, 1)[0], 562440629u);
}

TEST(Generators, TakeAnySeeds) {
  const auto first = [](int32_t id, const std::vector<uint32_t>& seeds) {
    return integers(Stream(id, seeds), 3);
  };
  for (const int32_t id : pseudo_random) EXPECT_EQ(first(id, {}), first(id, {1})) << std::hex << id;
  EXPECT_EQ(first(RSG_MCG31M1, {0}), first(RSG_MCG31M1, {0x7FFFFFFF}));
  EXPECT_EQ(first(RSG_MCG31M1, {0x80000005})[0], 6u);
  EXPECT_EQ(first(RSG_MCG59, {0, 0x08000000}), first(RSG_MCG59, {1}));
  EXPECT_EQ(first(RSG_MCG59, {7, UINT32_MAX})[1], 0x07FFFFFFu);
  EXPECT_EQ(first(RSG_R250, {0, 5}), first(RSG_R250, {1}));
  EXPECT_EQ(first(RSG_WH, {16770647, 2, 3, 4, 5}), first(RSG_WH, {1, 2, 3, 4}));

  const std::vector<uint32_t> residues = {208, 208, 208, 22852, 22852, 22852};
  EXPECT_EQ(first(RSG_MRG32K3A, std::vector(7, UINT32_MAX)), first(RSG_MRG32K3A, residues));
  EXPECT_EQ(first(RSG_MRG32K3A, std::vector(6, 0u)), first(RSG_MRG32K3A, {1, 0, 0, 1, 0, 0}));
  EXPECT_EQ(integers(Stream(RSG_MRG32K3A, std::vector(6, 12345u)), 1)[0], 545508589u);

  // Every seed counts, however many there are.
  for (const int32_t id : {RSG_MT19937, RSG_MT2203, RSG_SFMT19937}) {
    std::vector<uint32_t> seeds(1000);
    std::iota(seeds.begin(), seeds.end(), 0);
    const std::vector<uint32_t> before = first(id, seeds);
    ++seeds.back();
    EXPECT_NE(first(id, seeds), before) << std::hex << id;
  }
}

TEST(SFMT19937, KeepsWhatRealNumbersLeaveOver) {
  const Stream stream(RSG_SFMT19937, {1});
  const std::vector<uint32_t> words = integers(stream.copy(), 3);
  const auto number = [&](int i) { return static_cast<int32_t>(words[i]) * 0x1p-32 + 0.5; };
  EXPECT_EQ(doubles(stream, 1)[0], number(0));
  EXPECT_EQ(integers(stream, 1), std::vector(words.begin() + 4, words.begin() + 8));
  const Stream copy = stream.copy();
  for (const Stream* each : {&stream, &copy})
    EXPECT_EQ(doubles(*each, 4), std::vector({number(1), number(2), number(3), number(8)}));
  float single;
  __rsgsBRngSFMT19937(stream, 1, &single, 2, 4);
  EXPECT_EQ(single, static_cast<float>(static_cast<int32_t>(words[9])) * 0x1p-31f + 3);
}

TEST(SFMT19937, LeavesWhatIsLeftOfAnyLengthAlike) {
  // A request that ends with a whole word doesn't touch the place of the pending ones.
  const Stream stream(RSG_SFMT19937, {1});
  const auto pending = [&] {
    const std::vector<char> bytes = state(stream);
    return std::vector(bytes.begin() + 2500, bytes.begin() + 2516);
  };
  doubles(stream, 1);
  std::vector<char> expected = pending();
  expected[12] = 3;  // all three are used
  doubles(stream, 3 + 4000);
  EXPECT_EQ(pending(), expected);
}

TEST(MCG31M1, SinglesReachTheEndOfTheInterval) {
  for (const uint32_t x : {2147483582u, 2147483583u, 2147483646u}) {
    float single;
    __rsgsBRngMCG31M1(Stream(RSG_MCG31M1, {x}), 1, &single, 0, 1);
    EXPECT_EQ(single == 1, x > 2147483582u);
  }
}

TEST(Powers, KnownValues) {
  EXPECT_EQ(__rsgiPowMod2P31M1(5, 0), 1u);
  EXPECT_EQ(__rsgiPowMod2P31M1(1132489760, 2), 826537482u);
  EXPECT_EQ(__rsgiPowMod2P59(0, 0), 1u);
  EXPECT_EQ(__rsgiPowMod2P59(13, 13), 302875106592253u);
  EXPECT_EQ(__rsgiPowMod(7, 0, 1), 1u);
  EXPECT_EQ(__rsgiPowMod(UINT32_MAX, 2, 0xFFFFFFFB), 16u);
  uint32_t x[3] = {12, 5, 30};
  const uint32_t c[3] = {1, 1, 1};
  __rsgiVect3PowMod(x, c, 10, 0);
  EXPECT_EQ(std::vector(x, x + 3), (std::vector<uint32_t>{2, 5, 0}));
  __rsgiVect3PowMod(x, c, 10, 4);
  EXPECT_EQ(std::vector(x, x + 3), (std::vector<uint32_t>{2, 9, 8}));
}

TEST(HardwareGenerator, UsesEveryDrawOnce) {
  static uint64_t drawn;
  static int failures;
  const ozr::RandomSource processor = ozr::processor_source;
  static const auto is_ready = [] { return failures == 0 || --failures == 0; };
  ozr::processor_source = {
      [] { return true; }, [](uint32_t& word) { return is_ready() && (word = ++drawn, true); },
      [](uint64_t& word) { return is_ready() && (word = ++drawn << 32 | 0xFFFFFFFF, true); }};
  drawn = 0;
  const Stream stream(RSG_TRNG, {5, 3}), patient(RSG_TRNG, {5, 0});
  EXPECT_EQ(integers(stream, 5), (std::vector<uint32_t>{UINT32_MAX, 1, UINT32_MAX, 2, 3}));
  float singles[2];
  EXPECT_EQ(__rsgsBRngTRNG(stream, 2, singles, 0, 1), 0);
  EXPECT_EQ(singles[0], 1);
  EXPECT_EQ(singles[1], 0x1p-30f);
  EXPECT_EQ(doubles(stream, 1, 1, 3)[0], 1 + 0x1.7FFFFFFFp-29);

  uint32_t word;
  failures = 3;
  EXPECT_EQ(__rsgiBRngTRNG(stream, 1, &word), 0);
  failures = 4;
  EXPECT_EQ(__rsgiBRngTRNG(stream, 1, &word), -1131);
  failures = 10;
  EXPECT_EQ(__rsgiBRngTRNG(patient, 1, &word), 0);
  EXPECT_EQ(__rsgLeapfrogStream(stream, 0, 1), -1002);
  EXPECT_EQ(__rsgSkipAheadStream(stream, 1), -1003);

  ozr::processor_source.exists = [] { return false; };
  EXPECT_EQ(__rsgiBRngTRNG(stream, 0, &word), -1130);
  ozr::processor_source = processor;
  if (__rsgCPUisRDRAND() != 0) { EXPECT_NE(integers(stream, 4), integers(stream, 4)); }
}

}  // namespace
