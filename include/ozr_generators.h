/* For those who write basic generators: the registry, the entries of the generators that stand in
 * it, and data that streams carry along. Usable from C and C++. */
#ifndef OZR_GENERATORS_H
#define OZR_GENERATORS_H

#include "ozr_random.h"

#ifdef __cplusplus
extern "C" {
#endif

/* ---- Basic generators ---- */

/* What an initialisation entry does with the state behind a stream's header. */
enum {
  RSG_INIT_SEED = 0,      /* by n parameters */
  RSG_INIT_LEAPFROG = 1,  /* leaves every n-th number from *params on */
  RSG_INIT_SKIP_AHEAD = 2 /* as many numbers as the two words at params tell */
};
typedef int32_t rsgInitEntry(int32_t method, rsgStreamState* stream, int32_t n,
                             const uint32_t* params);
/* The next n numbers between a and b, or words. All three deliver one sequence. */
typedef int32_t rsgSingleEntry(rsgStreamState* stream, int32_t n, float* r, float a, float b);
typedef int32_t rsgDoubleEntry(rsgStreamState* stream, int32_t n, double* r, double a, double b);
typedef int32_t rsgIntegerEntry(rsgStreamState* stream, int32_t n, uint32_t* r);

typedef struct rsgBrngProperties {
  int32_t stateSize; /* of the whole stream record, its header included */
  int32_t seedCount;
  int32_t zeroInOutput;
  int32_t wordSize; /* bytes of one integer output element: 4, 8 or 16 */
  int32_t bitCount;
  rsgInitEntry* initEntry;
  rsgSingleEntry* sEntry;
  rsgDoubleEntry* dEntry;
  rsgIntegerEntry* iEntry;
} rsgBrngProperties;

/* Adds a generator. The answer is its id, or a negative status. One thread at a time may do so. */
OZR_EXPORT int32_t __rsgRegisterBrng(const rsgBrngProperties* properties);
OZR_EXPORT int32_t __rsgGetBrngProperties(int32_t id, rsgBrngProperties* properties);
OZR_EXPORT int32_t __rsgGetNumRegBrngs(void);

/* The tables behind the ids. One from 0x100000 on is (row + 1) << 20 with a member of the row's
 * family in the low bits, and leads to the second table; smaller ones index the first. */
OZR_EXPORT extern rsgBrngProperties __RegBrngs[512];
OZR_EXPORT extern rsgBrngProperties __RegBrngsNew[512];
OZR_EXPORT rsgBrngProperties* __rsgGetBrngBaseOffset(int32_t id, int32_t* row, int32_t* member);
OZR_EXPORT int32_t __rsgIsBrngValid(const rsgBrngProperties* table, int32_t row, int32_t member);
/* A stream's record, cleared but for its header. */
OZR_EXPORT int32_t __rsgAllocateStream(rsgStreamState** stream, const rsgBrngProperties* table,
                                       int32_t id, int32_t row, int32_t member);

/* The entries of the built-in generators. They don't check the stream, not even for null. */
OZR_EXPORT rsgInitEntry __rsgBRngMCG31M1InitStream, __rsgBRngR250InitStream,
    __rsgBRngMRG32K3AInitStream, __rsgBRngMCG59InitStream, __rsgBRngWHInitStream,
    __rsgBRngSobolInitStream, __rsgBRngNiederrInitStream, __rsgBRngMT19937InitStream,
    __rsgBRngMT2203InitStream, __rsgBRngSFMT19937InitStream, __rsgBRngTRNGInitStream,
    __rsgBRngiAbstractInitStream, __rsgBRngdAbstractInitStream, __rsgBRngsAbstractInitStream;
OZR_EXPORT rsgSingleEntry __rsgsBRngMCG31M1, __rsgsBRngR250, __rsgsBRngMRG32K3A, __rsgsBRngMCG59,
    __rsgsBRngWH, __rsgsBRngSobol, __rsgsBRngNiederr, __rsgsBRngMT19937, __rsgsBRngMT2203,
    __rsgsBRngSFMT19937, __rsgsBRngTRNG, __rsgsBRngiAbstract, __rsgsBRngdAbstract,
    __rsgsBRngsAbstract;
OZR_EXPORT rsgDoubleEntry __rsgdBRngMCG31M1, __rsgdBRngR250, __rsgdBRngMRG32K3A, __rsgdBRngMCG59,
    __rsgdBRngWH, __rsgdBRngSobol, __rsgdBRngNiederr, __rsgdBRngMT19937, __rsgdBRngMT2203,
    __rsgdBRngSFMT19937, __rsgdBRngTRNG, __rsgdBRngiAbstract, __rsgdBRngdAbstract,
    __rsgdBRngsAbstract;
OZR_EXPORT rsgIntegerEntry __rsgiBRngMCG31M1, __rsgiBRngR250, __rsgiBRngMRG32K3A, __rsgiBRngMCG59,
    __rsgiBRngWH, __rsgiBRngSobol, __rsgiBRngNiederr, __rsgiBRngMT19937, __rsgiBRngMT2203,
    __rsgiBRngSFMT19937, __rsgiBRngTRNG, __rsgiBRngiAbstract, __rsgiBRngdAbstract,
    __rsgiBRngsAbstract;

/* Whether the processor has random numbers of its own, for RSG_TRNG. */
OZR_EXPORT int32_t __rsgCPUisRDRAND(void);

/* g^e modulo 2^31 - 1 (for g below 2^31), 2^59 and m. */
OZR_EXPORT uint32_t __rsgiPowMod2P31M1(uint32_t g, uint64_t e);
OZR_EXPORT uint64_t __rsgiPowMod2P59(uint64_t g, uint64_t e);
OZR_EXPORT uint32_t __rsgiPowMod(uint32_t g, uint64_t e, uint32_t m);
/* Takes e steps of the recurrence y[t] = c[0] y[t-1] + c[1] y[t-2] + c[2] y[t-3] mod m; x holds its
 * last three elements, the oldest first. */
OZR_EXPORT void __rsgiVect3PowMod(uint32_t* x, const uint32_t* c, uint32_t m, uint64_t e);

/* ---- Chunks: data of any size that a stream carries along, under a small id ---- */

/* Both keys zero: the node owns its data; otherwise every chunk of the same key shares them. */
typedef struct rsgChunk {
  uint32_t id;
  uint32_t size;
  void* data;
  struct rsgChunk* next;
  uint64_t key0;
  uint64_t key1;
} rsgChunk;

/* key is two words, or null. When data of the same key exist in the process, the new chunk uses
 * those, and the given data stay the caller's. */
OZR_EXPORT int32_t __rsgAddChunk(rsgStreamState* stream, uint32_t id, const uint64_t* key,
                                 void* data, uint32_t size);
OZR_EXPORT void* __rsgSearchChunk(const rsgStreamState* stream, uint32_t id);
OZR_EXPORT uint32_t __rsgGetNumChunks(const rsgStreamState* stream);
OZR_EXPORT void __rsgDeleteChunks(rsgStreamState* stream);
OZR_EXPORT int32_t __rsgCopyChunks(rsgStreamState* destination, const rsgStreamState* source);

/* The data that chunks share, by key. An entry's address holds until the next entry goes. */
typedef struct rsgGlobRODataEntry {
  uint64_t key0;
  uint64_t key1;
  uint32_t refCount;
  void* data;
} rsgGlobRODataEntry;
OZR_EXPORT int32_t __rsgFindGlobRODataTableEntry(rsgGlobRODataEntry** entry, const uint64_t* key);
OZR_EXPORT int32_t __rsgCreateGlobRODataTableEntry(rsgGlobRODataEntry** entry, const uint64_t* key,
                                                   void* data);
OZR_EXPORT void __rsgRegisterGlobRODataReference(rsgChunk* chunk, const uint64_t* key);
OZR_EXPORT void __rsgUnregisterGlobRODataReference(const uint64_t* key);
OZR_EXPORT int32_t __rsgGenerateNewGlobalRODataTableEntryId(uint64_t* key, const void* data);

#ifdef __cplusplus
}
#endif

#endif
