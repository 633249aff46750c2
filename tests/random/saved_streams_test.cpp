/*
 * Checks that a stream written to memory or to a file comes back with the same state, the same
 * chunks and the same numbers to follow. Most tests save a stream, load the bytes, often after
 * changing some, and compare the result with the original, which must be saved before it is drawn
 * from again. Chunks with a key are shared between streams that live at the same time, and chunks
 * without one are copied. Damaged or impossible data must end in a status and a null stream, or in
 * a stream that still works.
 */
#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdio>
#include <cstring>
#include <string>

#include "frame/bindings.h"
#include "support/random_stream.h"

namespace {

using test::saved;
using test::Stream;
using Bytes = std::vector<char>;

// Calls the generator's own entry for doubles, found by the id in the state, so that one helper
// serves all the families in `streams`.
std::vector<double> draw(rsgStreamState* stream, int32_t n) {
  rsgBrngProperties generator;
  __rsgGetBrngProperties(stream->brngId, &generator);
  std::vector<double> r(n);
  generator.dEntry(stream, n, r.data(), 0, 1);
  return r;
}

// mkstemp replaces the X's in `name` and creates the file. Only the descriptor is closed; the
// empty file stays for the tests to overwrite until the destructor removes it.
struct TemporaryFile {
  TemporaryFile() { close(mkstemp(name)); }
  ~TemporaryFile() { std::remove(name); }
  char name[32] = "/tmp/saved_stream_XXXXXX";
};

// One stream for each kind of state. Where a family has many members, the number added picks one
// other than the first.
const std::pair<int32_t, std::vector<uint32_t>> streams[] = {
    {RSG_MCG31M1, {7}},     {RSG_R250, {7}},      {RSG_MRG32K3A, {7}}, {RSG_MCG59, {7}},
    {RSG_WH + 3, {7}},      {RSG_SOBOL, {5}},     {RSG_NIEDERR, {5}},  {RSG_MT19937, {7}},
    {RSG_MT2203 + 17, {7}}, {RSG_SFMT19937, {7}}, {276, {7}}};

TEST(SavedStreams, HaveTheStatedLayout) {
  const unsigned char expected[] = {1, 0, 0, 0, 'R', 'N', 'G', 0, 20, 0, 8,    0,    0,    0,
                                    0, 0, 0, 0, 16,  0,   1,   0, 0,  0, 0x20, 0x6C, 0x80, 0x43};
  const Bytes bytes = saved(Stream(RSG_MCG31M1, {1}));
  // Asserted, not expected, because the comparison below reads 28 bytes.
  ASSERT_EQ(bytes.size(), 28u);
  EXPECT_EQ(std::memcmp(bytes.data(), expected, 28), 0);
}

TEST(SavedStreams, GoOnWhereTheyStood) {
  const TemporaryFile file;
  for (const auto& [id, parameters] : streams) {
    const Stream stream(id, parameters);
    // Two equal streams must give equal bytes, so nothing uninitialised or dependent on addresses
    // may reach the output.
    EXPECT_EQ(saved(stream), saved(Stream(id, parameters))) << std::hex << id;
    // An odd count, so that generators that work in blocks are saved in the middle of one.
    draw(stream, 701);
    const Bytes bytes = saved(stream);
    // A length of -1 means that the name ends at its null character.
    EXPECT_EQ(__rsgSaveStreamF(stream, file.name, -1), 0);
    const Stream from_memory = Stream::loaded(bytes), from_file = Stream::loaded(file.name);
    ASSERT_EQ(from_memory.status, 0) << std::hex << id;
    ASSERT_EQ(from_file.status, 0) << std::hex << id;
    EXPECT_EQ(saved(from_memory), bytes);
    // Drawn only after both ways of saving, since it moves the original on.
    const std::vector<double> expected = draw(stream, 1000);
    EXPECT_EQ(draw(from_memory, 1000), expected) << std::hex << id;
    EXPECT_EQ(draw(from_file, 1000), expected) << std::hex << id;
  }
}

TEST(SavedStreams, KeepChunksAndShareWhatCopiesShare) {
  // Direction numbers of the caller lie in two chunks, one of which copies share.
  std::vector<uint32_t> parameters = {41, 1, 4};
  // Every dimension gets the 32 single bits from the highest down; % binds before >>. 41
  // dimensions are one more than is built in, so the numbers need chunks.
  for (uint32_t i = 0; i < 41 * 32; ++i) parameters.push_back(0x80000000 >> i % 32);
  const Stream stream(RSG_SOBOL, parameters);
  ASSERT_EQ(stream.status, 0);
  draw(stream, 100);
  const Bytes bytes = saved(stream);
  {
    const Stream loaded = Stream::loaded(bytes);
    ASSERT_EQ(loaded.status, 0);
    // Chunk 9 has a key and is found again while `stream` holds it, so both have the same address.
    // Chunk 13 is private and comes back as a copy.
    EXPECT_EQ(__rsgSearchChunk(loaded, 9), __rsgSearchChunk(stream, 9));
    EXPECT_NE(__rsgSearchChunk(loaded, 13), __rsgSearchChunk(stream, 13));
    EXPECT_EQ(draw(loaded, 500), draw(stream, 500));
    // A forged file gets data of its own under the same key.
    Bytes forged = bytes;
    // Inverts the last byte, which belongs to the data of the shared chunk. A match of the key
    // alone must not lead to the original's data, as they now differ.
    forged.back() = static_cast<char>(~forged.back());
    const Stream other = Stream::loaded(forged);
    ASSERT_EQ(other.status, 0);
    EXPECT_NE(__rsgSearchChunk(other, 9), __rsgSearchChunk(stream, 9));
  }
  Bytes unknown_version = bytes;
  // This stream has chunks, so a version that is not known is refused; without chunks it would not
  // matter, as RefuseBadHeaders shows.
  unknown_version[0] = 2;
  const Stream refused = Stream::loaded(unknown_version);
  EXPECT_EQ(refused.status, -1103);
  EXPECT_TRUE(refused == nullptr);
}

TEST(SavedStreams, ShareKeyedDataOfPrograms) {
  // Programs may use ids of their own, and 0 is a valid one.
  for (const uint32_t id : {0u, 14u}) {
    const Stream stream(RSG_MCG31M1);
    void* data = std::memset(ozr::allocate_bytes(8), 5, 8);
    uint64_t key[2];
    __rsgGenerateNewGlobalRODataTableEntryId(key, data);
    __rsgAddChunk(stream, id, key, data, 8);
    Bytes bytes = saved(stream);
    // The original still holds the data, so the loaded stream points to the very same bytes.
    EXPECT_EQ(__rsgSearchChunk(Stream::loaded(bytes), id), data) << id;
    // Version 0 has no keys. Behind the end stand zeros.
    bytes[0] = 0, bytes.erase(bytes.begin() + 32, bytes.begin() + 48), bytes.resize(60);
    const Stream old = Stream::loaded(bytes);
    ASSERT_EQ(__rsgGetStreamSize(old), __rsgGetStreamSize(stream));
    EXPECT_EQ(std::memcmp(__rsgSearchChunk(old, id), data, 8), 0);
  }
}

TEST(SavedStreams, KeepTheSetUpsOfDistributions) {
  const Stream stream(RSG_MT19937, {7});
  int32_t r[50], expected[50];
  // Each of these four distributions leaves its set-up in the stream as a chunk, to be used again
  // with equal parameters. The numbers themselves do not matter here.
  _rsgiRngPoisson(0, stream, 50, r, 50);
  _rsgiRngNegbinomial(0, stream, 50, r, 500, 0.3);
  _rsgiRngBinomial(0, stream, 50, r, 1000, 0.3);
  _rsgiRngHypergeometric(0, stream, 50, r, 1000, 500, 300);
  const Bytes bytes = saved(stream);
  const Stream loaded = Stream::loaded(bytes), copy = loaded.copy();
  // Each loading turns the order of the chunks round, as copying does.
  EXPECT_EQ(saved(Stream::loaded(saved(loaded))), bytes);
  EXPECT_EQ(saved(copy), bytes);

  // A forged set-up is not used. The last chunk is that of the Poisson numbers.
  Bytes forged = bytes;
  // The newest chunk is saved first, so that of the first call, Poisson, stands at the end, and
  // its 692 bytes become zero.
  std::fill(forged.end() - 692, forged.end(), 0);
  // `stream` has not moved since it was saved, so these are the numbers that both loaded streams
  // must give, the forged one after making its set-up anew.
  _rsgiRngPoisson(0, stream, 50, expected, 50);
  for (const Bytes& from : {bytes, forged}) {
    EXPECT_EQ(_rsgiRngPoisson(0, Stream::loaded(from).copy(), 50, r, 50), 0);
    EXPECT_EQ(std::memcmp(r, expected, sizeof r), 0);
  }
}

TEST(SavedStreams, RefuseASecondChunkOfTheLibrary) {
  const Stream stream(RSG_MCG31M1);
  // Adding does not object to the second chunk with the same id; loading does.
  for (const uint32_t id : {13u, 13u})
    __rsgAddChunk(stream, id, nullptr, ozr::allocate_bytes(8), 8);
  const Stream loaded = Stream::loaded(saved(stream));
  EXPECT_EQ(loaded.status, -1200);
  EXPECT_TRUE(loaded == nullptr);
}

TEST(SavedStreams, RefuseBadHeaders) {
  const Bytes good = saved(Stream(RSG_MCG31M1, {1}));
  // Changes one byte of a good stream and returns the status of loading it. On the way it checks
  // that the stream is null exactly if the status is not 0.
  const auto status_with = [&](size_t place, char value) {
    Bytes bytes = good;
    bytes[place] = value;
    const Stream loaded = Stream::loaded(bytes);
    EXPECT_EQ(loaded == nullptr, loaded.status != 0);
    return loaded.status;
  };
  EXPECT_EQ(status_with(0, 2), 0);  // a version counts for chunks only
  EXPECT_EQ(status_with(4, 'r'), -1200);
  EXPECT_EQ(status_with(8, 19), -1200);
  EXPECT_EQ(status_with(10, 7), -1200);
  EXPECT_EQ(status_with(19, 1), -1200);
  EXPECT_EQ(status_with(23, -1), -1200);  // no value of this generator
  Bytes even_multiplier = saved(Stream(RSG_MCG59));
  // Puts an even number where the multiplier of this generator begins.
  even_multiplier[28] = 2;
  EXPECT_EQ(Stream::loaded(even_multiplier).status, -1200);
  Bytes letters_first = good;
  // The tag and the version may stand in either order. Byte 7 stays 0, and the odd version xyz
  // does no harm as there are no chunks.
  std::memcpy(letters_first.data(), "RNG\0xyz", 7);
  EXPECT_EQ(Stream::loaded(letters_first).status, 0);
}

/// Any damage leads to a status, or to a stream that can be used.
TEST(SavedStreams, SurviveDamage) {
  const TemporaryFile file;
  // Loading alone would not show damage that a generator or a set-up trips over later, so whatever
  // loads is also drawn from, directly and through a distribution with a stored set-up.
  const auto load_and_draw = [&](const Bytes& bytes) {
    FILE* out = std::fopen(file.name, "wb");
    std::fwrite(bytes.data(), 1, bytes.size(), out);
    std::fclose(out);
    const Stream loaded = Stream::loaded(file.name);
    if (loaded.status != 0) {
      EXPECT_TRUE(loaded == nullptr);
      return loaded.status;
    }
    draw(loaded, 1000);
    int32_t numbers[100];
    _rsgiRngHypergeometric(0, loaded, 100, numbers, 1000, 100, 300);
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
    // Adds a keyed chunk of the program, so that this form is damaged as well.
    __rsgAddChunk(stream, 20, key, data, 40);
    const Bytes good = saved(stream);
    EXPECT_EQ(load_and_draw(good), 0) << std::hex << id;
    // Tries the first 60 and about the last 120 bytes one by one, and between them at most some
    // 300 places: 2500 bytes give 2500 / 300 + 1 = 9 as the step.
    const size_t step = good.size() / 300 + 1;
    for (size_t place = 0; place < good.size();
         place += place < 60 || place + 120 > good.size() ? 1 : step) {
      Bytes damaged = good;
      damaged[place] = static_cast<char>(~damaged[place]);
      load_and_draw(damaged);
      // Cuts off the inverted byte too, so that what remains is an intact beginning of the good
      // data, at first an empty file. Every such beginning must be reported as too short.
      damaged.resize(place);
      EXPECT_EQ(load_and_draw(damaged), -1103) << std::hex << id << " " << place;
    }
  }
}

TEST(SavedStreams, TakeFileNamesByLengthAndReportFailures) {
  const TemporaryFile file;
  const Stream stream(RSG_MCG31M1, {5});
  // The length passed leaves out "more", so the stream must arrive under the shorter name.
  const std::string longer = std::string(file.name) + "more";
  EXPECT_EQ(__rsgSaveStreamF(stream, longer.c_str(), static_cast<int32_t>(std::strlen(file.name))),
            0);
  EXPECT_EQ(Stream::loaded(file.name).status, 0);
  EXPECT_EQ(Stream::loaded("/no/such/file").status, -1101);
  // This Linux device can be opened, but every write to it fails for want of space.
  EXPECT_EQ(__rsgSaveStreamF(stream, "/dev/full", -1), -1100);
}

TEST(SavedStreams, RefuseWhatTheHeaderCannotTell) {
  rsgBrngProperties large;
  __rsgGetBrngProperties(RSG_MCG31M1, &large);
  // 70000 is above 65535, the most that two bytes can hold.
  large.stateSize = 70000;
  const Stream stream(__rsgRegisterBrng(&large), {1});
  // Far smaller than the stream: the refusal must come before the first byte is written.
  char memory[20] = {};
  EXPECT_EQ(__rsgSaveStreamM(stream, memory), -1200);
  EXPECT_EQ(memory[0], 0);
  EXPECT_EQ(__rsgSaveStreamF(stream, "/no/such/file", -1), -1102);

  // Nothing is read from chunks that are too large together.
  const Stream heavy(RSG_MCG31M1);
  // Only one byte stands behind each stated size, so copying would run far out of bounds. The
  // sizes add up to 4500000000, which would wrap to the harmless-looking 205032704 in 32 bits.
  for (uint32_t id = 20; id < 23; ++id)
    __rsgAddChunk(heavy, id, nullptr, ozr::allocate_bytes(1), 1500000000);
  EXPECT_LT(__rsgGetStreamSize(heavy), 0);
  EXPECT_EQ(__rsgSaveStreamM(heavy, memory), -1200);
}

}  // namespace
