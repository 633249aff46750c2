/* Random numbers: streams, basic generators and distributions. Usable from C and C++. */
#ifndef OZR_RANDOM_H
#define OZR_RANDOM_H

#include "ozr_types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* A node of a stream's list of additional data. Both keys zero: the node owns its data; otherwise
 * the data is shared with every chunk of the same key. */
typedef struct rsgChunk {
  uint32_t id;
  uint32_t size;
  void* data;
  struct rsgChunk* next;
  uint64_t key0;
  uint64_t key1;
} rsgChunk;

/* The header of every random stream; the generator's state follows it directly. */
typedef struct rsgStreamState {
  int32_t brngId;
  uint8_t createdFlag;
  rsgChunk* chunks;
} rsgStreamState;

/* Entries of a basic generator. The initialisation entry takes method 0 (seeding), 1 (leapfrog) or
 * 2 (skip-ahead). */
typedef int32_t rsgInitEntry(int32_t method, rsgStreamState* stream, int32_t n,
                             const uint32_t* params);
typedef int32_t rsgSingleEntry(rsgStreamState* stream, int32_t n, float* r, float a, float b);
typedef int32_t rsgDoubleEntry(rsgStreamState* stream, int32_t n, double* r, double a, double b);
typedef int32_t rsgIntegerEntry(rsgStreamState* stream, int32_t n, uint32_t* r);

/* What the registry knows of a basic generator. */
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

/* Stream services. */
OZR_EXPORT int32_t __rsgNewStreamEx(rsgStreamState** stream, int32_t id, int32_t n,
                                    const uint32_t* params);
OZR_EXPORT int32_t __rsgLeapfrogStream(rsgStreamState* stream, uint32_t k, int32_t nstreams);
OZR_EXPORT int32_t __rsgSkipAheadStream(rsgStreamState* stream, uint64_t nskip);
OZR_EXPORT int32_t __rsgCopyStream(rsgStreamState** newstream, const rsgStreamState* source);
OZR_EXPORT int32_t __rsgCopyStreamState(rsgStreamState* destination, const rsgStreamState* source);
OZR_EXPORT int32_t __rsgDeleteStream(rsgStreamState** stream);

/* Chunks: data of any size hung on a stream under a small id. A key is two words, or null. */
OZR_EXPORT int32_t __rsgAddChunk(rsgStreamState* stream, uint32_t id, const uint64_t* key,
                                 void* data, uint32_t size);
OZR_EXPORT void* __rsgSearchChunk(const rsgStreamState* stream, uint32_t id);
OZR_EXPORT int32_t __rsgGenerateNewGlobalRODataTableEntryId(uint64_t* key, const void* data);

/* The registry of basic generators. */
OZR_EXPORT int32_t __rsgGetBrngProperties(int32_t id, rsgBrngProperties* properties);

#ifdef __cplusplus
}
#endif

#endif
