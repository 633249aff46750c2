#include <gtest/gtest.h>
#include <unistd.h>

#include <array>
#include <cstdio>
#include <cstring>
#include <string>

#include "frame/bindings.h"
#include "support/random_stream.h"

namespace {

using test::Stream;
using Bytes = std::vector<char>;

Bytes saved(const rsgStreamState* stream) {
  Bytes bytes(static_cast<size_t>(__rsgGetStreamSize(stream)));
  EXPECT_EQ(__rsgSaveStreamM(stream, bytes.data()), 0);
  return bytes;
}

/// Deletes a loaded stream with its scope.
struct Loaded {
  explicit Loaded(const Bytes& bytes) { status = __rsgLoadStreamM(&stream, bytes.data()); }
  explicit Loaded(const char* file) { status = __rsgLoadStreamF(&stream, file, -1); }
  ~Loaded() {
    if (stream != nullptr) __rsgDeleteStream(&stream);
  }
  Loaded(const Loaded&) = delete;
  rsgStreamState* stream = reinterpret_cast<rsgStreamState*>(1);
  int32_t status;
};

std::vector<double> draw(rsgStreamState* stream, int32_t n) {
  rsgBrngProperties generator;
  __rsgGetBrngProperties(stream->brngId, &generator);
  std::vector<double> r(n);
  generator.dEntry(stream, n, r.data(), 0, 1);
  return r;
}

struct TemporaryFile {
  TemporaryFile() { close(mkstemp(name)); }
  ~TemporaryFile() { std::remove(name); }
  char name[32] = "/tmp/saved_stream_XXXXXX";
};

const std::pair<int32_t, std::vector<uint32_t>> streams[] = {
    {RSG_MCG31M1, {7}},     {RSG_R250, {7}},      {RSG_MRG32K3A, {7}}, {RSG_MCG59, {7}},
    {RSG_WH + 3, {7}},      {RSG_SOBOL, {5}},     {RSG_NIEDERR, {5}},  {RSG_MT19937, {7}},
    {RSG_MT2203 + 17, {7}}, {RSG_SFMT19937, {7}}, {276, {7}}};

TEST(SavedStreams, HaveTheStatedLayout) {
  const unsigned char expected[] = {1, 0, 0, 0, 'R', 'N', 'G', 0, 20, 0, 8,    0,    0,    0,
                                    0, 0, 0, 0, 16,  0,   1,   0, 0,  0, 0x20, 0x6C, 0x80, 0x43};
  const Bytes bytes = saved(Stream(RSG_MCG31M1, {1}));
  ASSERT_EQ(bytes.size(), 28u);
  EXPECT_EQ(std::memcmp(bytes.data(), expected, 28), 0);
}

TEST(SavedStreams, GoOnWhereTheyStood) {
  const TemporaryFile file;
  for (const auto& [id, parameters] : streams) {
    const Stream stream(id, parameters);
    EXPECT_EQ(saved(stream), saved(Stream(id, parameters))) << std::hex << id;
    draw(stream, 701);
    const Bytes bytes = saved(stream);
    EXPECT_EQ(__rsgSaveStreamF(stream, file.name, -1), 0);
    const Loaded from_memory(bytes), from_file(file.name);
    ASSERT_EQ(from_memory.status, 0) << std::hex << id;
    ASSERT_EQ(from_file.status, 0) << std::hex << id;
    EXPECT_EQ(saved(from_memory.stream), bytes);
    const std::vector<double> expected = draw(stream, 1000);
    EXPECT_EQ(draw(from_memory.stream, 1000), expected) << std::hex << id;
    EXPECT_EQ(draw(from_file.stream, 1000), expected) << std::hex << id;
  }
}

TEST(SavedStreams, KeepChunksAndShareWhatCopiesShare) {
  // Direction numbers of the caller lie in two chunks, one of which copies share.
  std::vector<uint32_t> parameters = {41, 1, 4};
  for (uint32_t i = 0; i < 41 * 32; ++i) parameters.push_back(0x80000000 >> i % 32);
  const Stream stream(RSG_SOBOL, parameters);
  ASSERT_EQ(stream.status, 0);
  draw(stream, 100);
  const Bytes bytes = saved(stream);
  {
    const Loaded loaded(bytes);
    ASSERT_EQ(loaded.status, 0);
    EXPECT_EQ(__rsgSearchChunk(loaded.stream, 9), __rsgSearchChunk(stream, 9));
    EXPECT_NE(__rsgSearchChunk(loaded.stream, 13), __rsgSearchChunk(stream, 13));
    EXPECT_EQ(draw(loaded.stream, 500), draw(stream, 500));
    // A forged file gets data of its own under the same key.
    Bytes forged = bytes;
    forged.back() = static_cast<char>(~forged.back());
    const Loaded other(forged);
    ASSERT_EQ(other.status, 0);
    EXPECT_NE(__rsgSearchChunk(other.stream, 9), __rsgSearchChunk(stream, 9));
  }
  Bytes unknown_version = bytes;
  unknown_version[0] = 2;
  const Loaded refused(unknown_version);
  EXPECT_EQ(refused.status, -1103);
  EXPECT_EQ(refused.stream, nullptr);
}

TEST(SavedStreams, RefuseBadHeaders) {
  const Bytes good = saved(Stream(RSG_MCG31M1, {1}));
  const auto status_with = [&](size_t place, char value) {
    Bytes bytes = good;
    bytes[place] = value;
    const Loaded loaded(bytes);
    EXPECT_EQ(loaded.stream == nullptr, loaded.status != 0);
    return loaded.status;
  };
  EXPECT_EQ(status_with(0, 2), 0);  // a version counts for chunks only
  EXPECT_EQ(status_with(4, 'r'), -1200);
  EXPECT_EQ(status_with(8, 19), -1200);
  EXPECT_EQ(status_with(10, 7), -1200);
  EXPECT_EQ(status_with(19, 1), -1200);
  EXPECT_EQ(status_with(23, -1), -1200);  // no value of this generator
  Bytes letters_first = good;
  std::memcpy(letters_first.data(), "RNG\0xyz", 7);
  EXPECT_EQ(Loaded(letters_first).status, 0);
}

/// Any damage leads to a status, or to a stream that can be used.
TEST(SavedStreams, SurviveDamage) {
  const TemporaryFile file;
  const auto load_and_draw = [&](const Bytes& bytes) {
    FILE* out = std::fopen(file.name, "wb");
    std::fwrite(bytes.data(), 1, bytes.size(), out);
    std::fclose(out);
    const Loaded loaded(file.name);
    if (loaded.status != 0) {
      EXPECT_EQ(loaded.stream, nullptr);
      return loaded.status;
    }
    draw(loaded.stream, 1000);
    int32_t numbers[100];
    _rsgiRngHypergeometric(0, loaded.stream, 100, numbers, 1000, 100, 300);
    return 0;
  };
  for (const auto& [id, parameters] : streams) {
    const Stream stream(id, parameters);
    draw(stream, 30);
    int32_t numbers[10];
    _rsgiRngHypergeometric(0, stream, 10, numbers, 1000, 100, 300);
    void* data = ozr::allocate_bytes(40);
    std::memset(data, 1, 40);
    const uint64_t key[2] = {4, static_cast<uint64_t>(id)};
    __rsgAddChunk(stream, 20, key, data, 40);
    const Bytes good = saved(stream);
    EXPECT_EQ(load_and_draw(good), 0) << std::hex << id;
    const size_t step = good.size() / 300 + 1;
    for (size_t place = 0; place < good.size();
         place += place < 60 || place + 120 > good.size() ? 1 : step) {
      Bytes damaged = good;
      damaged[place] = static_cast<char>(~damaged[place]);
      load_and_draw(damaged);
      damaged.resize(place);
      EXPECT_EQ(load_and_draw(damaged), -1103) << std::hex << id << " " << place;
    }
  }
}

TEST(SavedStreams, Files) {
  const TemporaryFile file;
  const Stream stream(RSG_MCG31M1, {5});
  const std::string longer = std::string(file.name) + "more";
  EXPECT_EQ(__rsgSaveStreamF(stream, longer.c_str(), static_cast<int32_t>(std::strlen(file.name))),
            0);
  EXPECT_EQ(Loaded(file.name).status, 0);
  EXPECT_EQ(Loaded("/no/such/file").status, -1101);
  EXPECT_EQ(__rsgSaveStreamF(stream, "/dev/full", -1), -1100);
}

TEST(SavedStreams, RefuseWhatTheHeaderCannotTell) {
  rsgBrngProperties large;
  __rsgGetBrngProperties(RSG_MCG31M1, &large);
  large.stateSize = 70000;
  const Stream stream(__rsgRegisterBrng(&large), {1});
  char memory[20] = {};
  EXPECT_EQ(__rsgSaveStreamM(stream, memory), -1200);
  EXPECT_EQ(memory[0], 0);
  EXPECT_EQ(__rsgSaveStreamF(stream, "/no/such/file", -1), -1102);

  // Nothing is read from chunks that are too large together.
  const Stream heavy(RSG_MCG31M1);
  for (uint32_t id = 20; id < 23; ++id)
    __rsgAddChunk(heavy, id, nullptr, ozr::allocate_bytes(1), 1500000000);
  EXPECT_LT(__rsgGetStreamSize(heavy), 0);
  EXPECT_EQ(__rsgSaveStreamM(heavy, memory), -1200);
}

// ---- Abstract streams ----

struct Calls {
  std::vector<int32_t> answers;  // how many numbers each call gives
  std::vector<std::array<int32_t, 3>> asked;
  uint32_t next = 0;
} calls;

template <class Number>
int32_t count_up(rsgStreamState*, int32_t* n, Number* buffer, int32_t* nmin, int32_t* nmax,
                 int32_t* idx) {
  calls.asked.push_back({*idx, *nmin, *nmax});
  const int32_t count = calls.answers.empty() ? *nmax : calls.answers.front();
  if (!calls.answers.empty()) calls.answers.erase(calls.answers.begin());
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
  expect(20, 21, {{2, 8, 8}, {2, 7, 8}});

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
  const Loaded same(bytes);
  ASSERT_EQ(same.status, 0);
  EXPECT_EQ(__rsgiBRngiAbstract(same.stream, 1, r), 0);
  for (const size_t place : {20, 36, 44}) {
    Bytes forged = bytes;
    forged[place] = static_cast<char>(forged[place] ^ 16);
    const Loaded other(forged);
    ASSERT_EQ(other.status, 0);
    EXPECT_EQ(__rsgiBRngiAbstract(other.stream, 1, r), -5) << place;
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
  ASSERT_EQ(__rsgdNewAbstractStream(&stream, -4, buffer, 0, 1, count_up<double>), 0);
  EXPECT_EQ(__rsgdBRngdAbstract(stream, 1, r, 0, 1), -1120);
  __rsgDeleteStream(&stream);
}

}  // namespace
