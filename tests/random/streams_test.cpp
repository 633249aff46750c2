/*
 * Tests the registry of generators, the streams made from them and the chunks of data attached to
 * a stream. A chunk added without a key belongs to its stream and is copied with it; one with a
 * key goes into a table of reference counted entries that the whole process shares. Registry and
 * table outlast a test, so the tests use keys of their own, give back the references they take,
 * and fill the registry up in a child process only.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <thread>

#include "frame/bindings.h"
#include "support/fed_stream.h"

namespace {

using test::Stream;

// Makes the data of a chunk. The stream takes the buffer over in __rsgAddChunk unless it uses an
// entry that exists under the same key; then the buffer remains the caller's, to be given to
// ozr::release.
void* block(size_t size, char fill) {
  void* data = ozr::allocate_bytes(static_cast<int64_t>(size));
  std::memset(data, fill, size);
  return data;
}

TEST(Registry, FindsGenerators) {
  rsgBrngProperties properties;
  for (const int32_t id : {int32_t{RSG_SOBOL}, 277}) {
    EXPECT_EQ(__rsgGetBrngProperties(id, &properties), 0);
    EXPECT_EQ(properties.stateSize, 11648);
  }
  EXPECT_EQ(__rsgGetBrngProperties(278, &properties), 0);
  EXPECT_EQ(properties.stateSize, 43280);
  // A refused id must leave the caller's record as it was, so this value has to be there after the
  // loop.
  properties.stateSize = 77;
  for (const int32_t id : {-1, 279, 0xFFFFF, RSG_SOBOL + 1, 0x20000000, INT32_MIN}) {
    EXPECT_EQ(__rsgGetBrngProperties(id, &properties), -1000) << id;
    EXPECT_EQ(Stream(id).status, -1000) << id;
  }
  EXPECT_EQ(properties.stateSize, 77);
  EXPECT_EQ(__rsgIsBrngValid(__RegBrngsNew, 5, -1), -1000);

  int32_t row, member;
  EXPECT_EQ(__rsgGetBrngBaseOffset(276, &row, &member), __RegBrngs);
  EXPECT_EQ(row, 4);
  EXPECT_EQ(member, 272);
}

TEST(Registry, RegistersGenerators) {
  EXPECT_EQ(test::fed_stream({0.5}).status, 0);
  rsgBrngProperties good;
  ASSERT_EQ(__rsgGetBrngProperties(RSG_SOBOL, &good), 0);
  const auto status_with = [&](auto change) {
    rsgBrngProperties properties = good;
    change(properties);
    return __rsgRegisterBrng(&properties);
  };
  // Both fields are bad, as the next line shows for the word size alone, and the state size is the
  // one reported.
  EXPECT_EQ(status_with([](auto& p) { p.stateSize = 15, p.wordSize = 12; }), -1008);
  EXPECT_EQ(status_with([](auto& p) { p.wordSize = 12; }), -1009);
  EXPECT_EQ(status_with([](auto& p) { p.seedCount = 0; }), -1010);
  EXPECT_EQ(status_with([](auto& p) { p.bitCount = 0; }), -1011);
  EXPECT_EQ(status_with([](auto& p) { p.dEntry = nullptr; }), -5);

  const int32_t count = __rsgGetNumRegBrngs();
  const int32_t id = __rsgRegisterBrng(&good);
  // The id carries a running number from bit 20 up. Adding 1 reaches into the bits below, which no
  // member of this generator answers to.
  EXPECT_EQ(id, (count + 1) << 20);
  EXPECT_EQ(Stream(id).status, 0);
  EXPECT_EQ(Stream(id + 1).status, -1000);
  rsgBrngProperties larger = good;
  larger.stateSize += 8;
  EXPECT_EQ(__rsgCopyStreamState(Stream(id), Stream(__rsgRegisterBrng(&larger))), -1000);

  // Nothing leaves the registry again, so another process fills it.
  const auto fill = [&] {
    // Exit code 1 tells that the registry refused before it held 512 generators, 2 that it did not
    // end there with -1001.
    while (__rsgGetNumRegBrngs() < 512)
      if (__rsgRegisterBrng(&good) < 0) std::exit(1);
    std::exit(__rsgRegisterBrng(&good) == -1001 && __rsgGetNumRegBrngs() == 512 ? 0 : 2);
  };
  EXPECT_EXIT(fill(), testing::ExitedWithCode(0), "");
}

TEST(Streams, RefuseNullPointers) {
  rsgStreamState* none = nullptr;
  const Stream stream(RSG_MT19937);
  double r;
  int32_t whole;
  uint64_t word;
  char byte;
  // The whole list is evaluated before the first check, so each call has to return even if one
  // before it gave a wrong status.
  for (const int32_t status : {__rsgDeleteStream(&none),
                               __rsgDeleteStream(nullptr),
                               __rsgNewStreamEx(nullptr, RSG_MT19937, 0, nullptr),
                               __rsgNewStreamEx(&none, RSG_MT19937, 1, nullptr),
                               __rsgCopyStream(&none, nullptr),
                               __rsgCopyStreamState(stream, nullptr),
                               __rsgCopyStreamState(nullptr, stream),
                               __rsgLeapfrogStream(nullptr, 0, 1),
                               __rsgSkipAheadStream(nullptr, 1),
                               __rsgGetStreamStateBrng(nullptr),
                               __rsgGetStreamSize(nullptr),
                               __rsgSaveStreamM(stream, nullptr),
                               __rsgSaveStreamM(nullptr, &byte),
                               __rsgLoadStreamM(&none, nullptr),
                               __rsgSaveStreamF(nullptr, "/no/such/file", -1),
                               __rsgLoadStreamF(nullptr, "/no/such/file", -1),
                               __rsgSaveStreamF(stream, nullptr, -1),
                               __rsgAddChunk(nullptr, 20, nullptr, &byte, 1),
                               __rsgCopyChunks(nullptr, stream),
                               _rsgdRngGaussian(1, nullptr, 1, &r, 0, 1),
                               _rsgdRngBeta(0, nullptr, 1, &r, 2, 3, 0, 1),
                               _rsgiRngPoisson(0, nullptr, 1, &whole, 50),
                               _rsgiRngHypergeometric(0, nullptr, 1, &whole, 90, 30, 40),
                               _rsgiRngUniformBits64(0, nullptr, 1, &word)})
    EXPECT_EQ(status, -5);
  // This generator doesn't read its first seed.
  EXPECT_EQ(__rsgNewStreamEx(&none, RSG_TRNG, 1, nullptr), 0);
  // The call above succeeded, and no Stream owns the result, so it is deleted here.
  __rsgDeleteStream(&none);
}

TEST(Streams, CopyTheirStateOntoEqualOnes) {
  const Stream a(RSG_SOBOL, {3}), b(RSG_SOBOL, {5}), other(RSG_NIEDERR);
  uint32_t expected[7], got[7];
  // Drawing four numbers moves a away from its start; b, made with another seed, must later
  // continue exactly where a stands.
  _rsgiRngUniformBits(0, a, 4, expected);
  // Copying the state replaces the chunks as well: a has no chunk 20, so b loses this one.
  ASSERT_EQ(__rsgAddChunk(b, 20, nullptr, block(8, 1), 8), 0);
  ASSERT_EQ(__rsgAddChunk(b, 21, nullptr, std::calloc(1, 8), 8), 0);  // programs have no other
  EXPECT_EQ(__rsgCopyStreamState(b, a), 0);
  EXPECT_EQ(__rsgSearchChunk(b, 20), nullptr);
  _rsgiRngUniformBits(0, a, 7, expected);
  _rsgiRngUniformBits(0, b, 7, got);
  EXPECT_EQ(std::memcmp(expected, got, sizeof got), 0);
  // A record of another size would overflow, another member go on with the wrong moduli.
  EXPECT_EQ(__rsgCopyStreamState(a, other), -1000);
  EXPECT_EQ(__rsgCopyStreamState(Stream(RSG_WH + 7), Stream(RSG_WH + 3)), -1000);
  EXPECT_EQ(__rsgLeapfrogStream(a, 0, -1), -1013);
}

TEST(Chunks, CopyPrivateDataAndShareTheOthers) {
  Stream stream(RSG_SOBOL);
  EXPECT_EQ(__rsgSearchChunk(stream, 3), nullptr);
  uint64_t key[2];
  void* shared = block(100, 2);
  __rsgGenerateNewGlobalRODataTableEntryId(key, shared);
  ASSERT_EQ(__rsgAddChunk(stream, 9, key, shared, 100), 0);
  ASSERT_EQ(__rsgAddChunk(stream, 3, nullptr, block(50, 3), 50), 0);
  EXPECT_EQ(__rsgGetNumChunks(stream), 2u);

  rsgGlobRODataEntry* entry;
  {
    const Stream copy = stream.copy();
    EXPECT_EQ(__rsgSearchChunk(copy, 9), shared);
    EXPECT_NE(__rsgSearchChunk(copy, 3), __rsgSearchChunk(stream, 3));
    EXPECT_EQ(std::memcmp(__rsgSearchChunk(copy, 3), __rsgSearchChunk(stream, 3), 50), 0);
    ASSERT_EQ(__rsgFindGlobRODataTableEntry(&entry, key), 0);
    EXPECT_EQ(entry->refCount, 2u);

    // The key tells that data are the same; where they are longer it must be wrong.
    void* again = block(100, 4);
    // The stream takes the data of the entry instead, so again stays with the test and is released
    // below. The reference counts all the same: one for stream and two for copy make 3. Longer
    // data under this key stay private and add none.
    ASSERT_EQ(__rsgAddChunk(copy, 21, key, again, 100), 0);
    EXPECT_EQ(__rsgSearchChunk(copy, 21), shared);
    ozr::release(again);
    void* longer = block(200, 2);
    ASSERT_EQ(__rsgAddChunk(copy, 22, key, longer, 200), 0);
    EXPECT_EQ(__rsgSearchChunk(copy, 22), longer);
    EXPECT_EQ(entry->refCount, 3u);
  }
  EXPECT_EQ(entry->refCount, 1u);
  stream = Stream(RSG_SOBOL);
  EXPECT_EQ(__rsgFindGlobRODataTableEntry(&entry, key), -3000);
}

TEST(Chunks, TakeDataThatWereEnteredByHand) {
  const uint64_t key[2] = {3, 3};
  void* data = block(16, 1);
  rsgGlobRODataEntry* entry;
  // Entering data by hand counts as one reference, so the entry outlives the stream and needs the
  // explicit call below to go.
  ASSERT_EQ(__rsgCreateGlobRODataTableEntry(&entry, key, data), 0);
  {
    const Stream stream(RSG_SOBOL);
    ASSERT_EQ(__rsgAddChunk(stream, 20, key, data, 16), 0);
    EXPECT_EQ(entry->refCount, 2u);
  }
  EXPECT_EQ(entry->refCount, 1u);
  __rsgUnregisterGlobRODataReference(key);
  EXPECT_EQ(__rsgFindGlobRODataTableEntry(&entry, key), -3000);
}

TEST(Chunks, EntriesOfOneKeyLoseTheirReferencesTogether) {
  const uint64_t key[2] = {5, 5}, other[2] = {6, 6};
  rsgGlobRODataEntry* entry;
  for (const uint64_t* k : {key, key, other})
    ASSERT_EQ(__rsgCreateGlobRODataTableEntry(&entry, k, block(8, 1)), 0);
  __rsgUnregisterGlobRODataReference(key);
  // The last entry has moved to the place of the first one, and the second is gone, too.
  EXPECT_EQ(__rsgFindGlobRODataTableEntry(&entry, key), -3000);
  ASSERT_EQ(__rsgFindGlobRODataTableEntry(&entry, other), 0);
  EXPECT_EQ(entry->refCount, 1u);
  __rsgUnregisterGlobRODataReference(other);
}

TEST(Chunks, StayPrivateWhenTheTableIsFull) {
  const Stream stream(RSG_SOBOL);
  // The table takes 127 entries: keys 0 to 126 go in, 127 to 129 find it full and their chunks
  // stay private, yet each call succeeds. These numbers hold only if the table was empty before.
  for (int i = 0; i < 130; ++i) {
    const uint64_t key[2] = {1, static_cast<uint64_t>(i)};
    ASSERT_EQ(__rsgAddChunk(stream, i, key, block(8, static_cast<char>(i)), 8), 0);
  }
  rsgGlobRODataEntry* entry;
  const uint64_t last_shared[2] = {1, 126}, first_private[2] = {1, 127};
  EXPECT_EQ(__rsgFindGlobRODataTableEntry(&entry, last_shared), 0);
  EXPECT_EQ(__rsgFindGlobRODataTableEntry(&entry, first_private), -3000);
  const Stream copy = stream.copy();
  EXPECT_EQ(__rsgGetNumChunks(copy), 130u);
}

TEST(Chunks, AreSharedBetweenThreads) {
  const uint64_t key[2] = {2, 2};
  const auto work = [&] {
    for (int i = 0; i < 20000; ++i) {
      Stream stream(RSG_SOBOL);
      void* data = block(64, 5);
      __rsgAddChunk(stream, 9, key, data, 64);
      // Both threads add under one key, so one may find the entry of the other; its own buffer is
      // then not taken and would leak.
      if (__rsgSearchChunk(stream, 9) != data) ozr::release(data);
      const Stream copy = stream.copy();
      stream = Stream(RSG_SOBOL);
      // The stream that added the data is gone by now, so the reference of the copy has to keep
      // them alive. Freed too early, they might no longer read 5.
      if (*static_cast<char*>(__rsgSearchChunk(copy, 9)) != 5) std::abort();
    }
  };
  std::thread a(work), b(work);
  a.join();
  b.join();
  rsgGlobRODataEntry* entry;
  EXPECT_EQ(__rsgFindGlobRODataTableEntry(&entry, key), -3000);
}

}  // namespace
