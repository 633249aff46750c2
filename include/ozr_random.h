/* Random numbers: streams, basic generators and distributions. Usable from C and C++. */
#ifndef OZR_RANDOM_H
#define OZR_RANDOM_H

#include "ozr_types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* What the routines return: 0, or one of the negative codes. */
enum {
  RSG_OK = 0,
  RSG_BAD_INIT_METHOD = -2, /* an initialisation entry has methods 0, 1 and 2 */
  RSG_BAD_ARGUMENT = -3,    /* also parameters that leave nothing to be delivered */
  RSG_NO_MEMORY = -4,
  RSG_NULL_POINTER = -5,
  RSG_BAD_GENERATOR = -1000, /* no basic generator has this id */
  RSG_REGISTRY_FULL = -1001,
  RSG_NO_LEAPFROG = -1002,
  RSG_NO_SKIP_AHEAD = -1003,
  /* Registration refuses these members of the record: */
  RSG_BAD_STATE_SIZE = -1008,
  RSG_BAD_WORD_SIZE = -1009,
  RSG_BAD_SEED_COUNT = -1010,
  RSG_BAD_BIT_COUNT = -1011,
  RSG_SEQUENCE_ENDS = -1012, /* a quasi-random one, after 2^32 - 1 points */
  RSG_BAD_STREAM_COUNT = -1013,
  RSG_NO_RANDOM_BITS = -1014, /* not all bits of the generator's words are random */
  /* Saved streams. */
  RSG_CLOSE_FAILED = -1100,
  RSG_OPEN_FAILED = -1101,
  RSG_WRITE_FAILED = -1102,
  RSG_READ_FAILED = -1103,
  RSG_BAD_FILE = -1110,
  RSG_BAD_MEMORY_IMAGE = -1200,
  /* Abstract streams. */
  RSG_BAD_CALLBACK_COUNT = -1120, /* the callback tells of more numbers than it was asked for */
  RSG_NOTHING_FROM_CALLBACK = -1121,
  RSG_WRONG_NUMBER_KIND = -1122, /* the stream holds numbers of another kind */
  /* The processor's random numbers. */
  RSG_NO_HARDWARE_GENERATOR = -1130,
  RSG_HARDWARE_NOT_READY = -1131, /* within the allowed number of attempts */
  /* Data that chunks share. */
  RSG_KEY_NOT_FOUND = -3000,
  RSG_KEY_TABLE_FULL = -3001,
  /* Covariance matrices. */
  RSG_COV_NO_MEMORY = -4000,
  RSG_COV_NOT_POSITIVE = -4033, /* no eigenvalue is large enough to repair the matrix */
  RSG_COV_EIGENVALUES_FAILED = -5040,
  RSG_COV_FACTOR_FAILED = -5041,
  RSG_COV_INVERSE_FAILED = -5042
};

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

/* Stream services. A handle is written when a record is made; a stream that fails later stays in
 * it, to be deleted. */
OZR_EXPORT int32_t __rsgNewStreamEx(rsgStreamState** stream, int32_t id, int32_t n,
                                    const uint32_t* params);
OZR_EXPORT int32_t __rsgLeapfrogStream(rsgStreamState* stream, uint32_t k, int32_t nstreams);
OZR_EXPORT int32_t __rsgSkipAheadStream(rsgStreamState* stream, uint64_t nskip);
OZR_EXPORT int32_t __rsgCopyStream(rsgStreamState** newstream, const rsgStreamState* source);
OZR_EXPORT int32_t __rsgCopyStreamState(rsgStreamState* destination, const rsgStreamState* source);
OZR_EXPORT int32_t __rsgDeleteStream(rsgStreamState** stream);
OZR_EXPORT int32_t __rsgGetStreamStateBrng(const rsgStreamState* stream);

/* Chunks: data of any size hung on a stream under a small id. A key is two words, or null. When
 * data of the same key exist in the process, the new chunk uses those, and the given data stay the
 * caller's. */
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

/* The registry of basic generators. An id from 0x100000 on is (row + 1) << 20 with a member of the
 * row's family in the low bits, and leads to the second table; smaller ones index the first. */
OZR_EXPORT extern rsgBrngProperties __RegBrngs[512];
OZR_EXPORT extern rsgBrngProperties __RegBrngsNew[512];
OZR_EXPORT rsgBrngProperties* __rsgGetBrngBaseOffset(int32_t id, int32_t* row, int32_t* member);
OZR_EXPORT int32_t __rsgIsBrngValid(const rsgBrngProperties* table, int32_t row, int32_t member);
OZR_EXPORT int32_t __rsgGetBrngProperties(int32_t id, rsgBrngProperties* properties);
OZR_EXPORT int32_t __rsgGetNumRegBrngs(void);
/* The new generator's id, or a negative status. */
OZR_EXPORT int32_t __rsgRegisterBrng(const rsgBrngProperties* properties);
/* A stream's record, cleared but for its header. */
OZR_EXPORT int32_t __rsgAllocateStream(rsgStreamState** stream, const rsgBrngProperties* table,
                                       int32_t id, int32_t row, int32_t member);

/* Ids of the basic generators. RSG_WH and RSG_MT2203 are the first of 273 and of 6024 members. */
enum {
  RSG_MCG31M1 = 0x100000,
  RSG_R250 = 0x200000,
  RSG_MRG32K3A = 0x300000,
  RSG_MCG59 = 0x400000,
  RSG_WH = 0x500000,
  RSG_SOBOL = 0x600000,
  RSG_NIEDERR = 0x700000,
  RSG_MT19937 = 0x800000,
  RSG_MT2203 = 0x900000,
  RSG_SFMT19937 = 0xD00000,
  RSG_TRNG = 0xE00000
};

/* The basic generators. Each delivers one sequence, whichever of its entries draws from it, and
 * goes on where the last call ended. */
#define OZR_BASIC_GENERATOR(NAME)                      \
  OZR_EXPORT rsgInitEntry __rsgBRng##NAME##InitStream; \
  OZR_EXPORT rsgSingleEntry __rsgsBRng##NAME;          \
  OZR_EXPORT rsgDoubleEntry __rsgdBRng##NAME;          \
  OZR_EXPORT rsgIntegerEntry __rsgiBRng##NAME;
OZR_BASIC_GENERATOR(MCG31M1)
OZR_BASIC_GENERATOR(R250)
OZR_BASIC_GENERATOR(MRG32K3A)
OZR_BASIC_GENERATOR(MCG59)
OZR_BASIC_GENERATOR(WH)
OZR_BASIC_GENERATOR(MT19937)
OZR_BASIC_GENERATOR(MT2203)
OZR_BASIC_GENERATOR(SFMT19937)
OZR_BASIC_GENERATOR(TRNG)

OZR_BASIC_GENERATOR(iAbstract)
OZR_BASIC_GENERATOR(dAbstract)
OZR_BASIC_GENERATOR(sAbstract)

/* Abstract streams deliver numbers that the caller makes: words, or numbers between a and b. The
 * buffer of n numbers is a ring. When it is empty, the callback writes at least *nmin and at most
 * *nmax new numbers from position *idx on and returns their count. */
typedef int32_t rsgiAbstractCallback(rsgStreamState* stream, int32_t* n, uint32_t* buffer,
                                     int32_t* nmin, int32_t* nmax, int32_t* idx);
typedef int32_t rsgdAbstractCallback(rsgStreamState* stream, int32_t* n, double* buffer,
                                     int32_t* nmin, int32_t* nmax, int32_t* idx);
typedef int32_t rsgsAbstractCallback(rsgStreamState* stream, int32_t* n, float* buffer,
                                     int32_t* nmin, int32_t* nmax, int32_t* idx);
OZR_EXPORT int32_t __rsgiNewAbstractStream(rsgStreamState** stream, int32_t n, uint32_t* ibuf,
                                           rsgiAbstractCallback* icallback);
OZR_EXPORT int32_t __rsgdNewAbstractStream(rsgStreamState** stream, int32_t n, double* dbuf,
                                           double a, double b, rsgdAbstractCallback* dcallback);
OZR_EXPORT int32_t __rsgsNewAbstractStream(rsgStreamState** stream, int32_t n, float* sbuf, float a,
                                           float b, rsgsAbstractCallback* scallback);

/* Saved streams go on where the saved one stood. A negative length says that the file's name ends
 * with a zero. Memory must hold __rsgGetStreamSize bytes; that is negative where they are too many
 * for memory. */
OZR_EXPORT int32_t __rsgSaveStreamF(const rsgStreamState* stream, const char* fname,
                                    int32_t fnamelen);
OZR_EXPORT int32_t __rsgLoadStreamF(rsgStreamState** stream, const char* fname, int32_t fnamelen);
OZR_EXPORT int32_t __rsgSaveStreamM(const rsgStreamState* stream, char* memptr);
OZR_EXPORT int32_t __rsgLoadStreamM(rsgStreamState** stream, const char* memptr);
OZR_EXPORT int32_t __rsgGetStreamSize(const rsgStreamState* stream);

/* Whether the processor has random numbers of its own, which TRNG delivers. */
OZR_EXPORT int32_t __rsgCPUisRDRAND(void);

/* g^e modulo 2^31 - 1, 2^59 and m. */
OZR_EXPORT uint32_t __rsgiPowMod2P31M1(uint32_t g, uint64_t e);
OZR_EXPORT uint64_t __rsgiPowMod2P59(uint64_t g, uint64_t e);
OZR_EXPORT uint32_t __rsgiPowMod(uint32_t g, uint64_t e, uint32_t m);
/* Takes e steps of the recurrence y[t] = c[0] y[t-1] + c[1] y[t-2] + c[2] y[t-3] mod m; x holds its
 * last three elements, the oldest first. */
OZR_EXPORT void __rsgiVect3PowMod(uint32_t* x, const uint32_t* c, uint32_t m, uint64_t e);

/* Quasi-random generators. Creation takes the dimension first; then, where wanted, 1, an option and
 * data of the caller: polynomials over GF(2), initial values or ready direction numbers.
 * Leapfrogging to 2^31 - 1 streams selects one dimension. */
OZR_BASIC_GENERATOR(Sobol)
OZR_BASIC_GENERATOR(Niederr)
#undef OZR_BASIC_GENERATOR

/* ln |Gamma(x)|; infinite at the poles. */
OZR_EXPORT double __rsgdLGamma(double x);

/* Scalar functions. The logarithm of 0 is that of the least positive number. */
OZR_EXPORT double __rsgdFloor(double x);
OZR_EXPORT double __rsgdLn(double x);
OZR_EXPORT float __rsgsLn(float x);
OZR_EXPORT double __rsgdSqrt(double x);

/* Distributions: n numbers into r, drawn from the stream. The method selects one of several ways
 * where there are several:
 *   Gaussian, GaussianMV  0: one number of each Box-Muller pair, 1: both, 2: inversion
 *   Lognormal             0: both numbers of each Box-Muller pair, 1: inversion
 *   Poisson               0: exact, 1: each from a normal number
 * In it, RSG_METHOD_CLAMP keeps uniform numbers within the closed interval. The status is -3 for an
 * unknown method, and where the parameters leave nothing to be delivered. */
enum { RSG_METHOD_CLAMP = 0x40000000 };

#define OZR_DISTRIBUTION(P, T, NAME, ...)                                                        \
  OZR_EXPORT int32_t _rsg##P##Rng##NAME(int32_t method, rsgStreamState* stream, int32_t n, T* r, \
                                        __VA_ARGS__);
/* a is the displacement (of a Gaussian the mean), beta the scale. */
#define OZR_CONTINUOUS_DISTRIBUTIONS(P, T)                                                      \
  OZR_DISTRIBUTION(P, T, Uniform, T a, T b)                                                     \
  OZR_DISTRIBUTION(P, T, Gaussian, T a, T sigma)                                                \
  OZR_DISTRIBUTION(P, T, Lognormal, T a, T sigma, T b, T beta)                                  \
  OZR_DISTRIBUTION(P, T, Exponential, T a, T beta)                                              \
  OZR_DISTRIBUTION(P, T, Laplace, T a, T beta)                                                  \
  OZR_DISTRIBUTION(P, T, Cauchy, T a, T beta)                                                   \
  OZR_DISTRIBUTION(P, T, Gumbel, T a, T beta)                                                   \
  OZR_DISTRIBUTION(P, T, Rayleigh, T a, T beta)                                                 \
  OZR_DISTRIBUTION(P, T, Weibull, T alpha, T a, T beta)                                         \
  OZR_DISTRIBUTION(P, T, Gamma, T alpha, T a, T beta)                                           \
  OZR_DISTRIBUTION(P, T, Beta, T p, T q, T a, T beta)                                           \
  /* n vectors of d numbers; t is a triangular factor of the covariance matrix by rows (storage \
   * 0), packed by columns (1), or its diagonal (2). */                                         \
  OZR_DISTRIBUTION(P, T, GaussianMV, int32_t d, int32_t storage, const T* mean, const T* t)
OZR_CONTINUOUS_DISTRIBUTIONS(d, double)
OZR_CONTINUOUS_DISTRIBUTIONS(s, float)
#undef OZR_CONTINUOUS_DISTRIBUTIONS

/* Integers from a to b - 1. */
OZR_DISTRIBUTION(i, int32_t, Uniform, int32_t a, int32_t b)
OZR_DISTRIBUTION(i, int32_t, Bernoulli, double p)
OZR_DISTRIBUTION(i, int32_t, Geometric, double p)
OZR_DISTRIBUTION(i, int32_t, Binomial, int32_t trials, double p)
/* A sample of s out of l elements, m of which count. */
OZR_DISTRIBUTION(i, int32_t, Hypergeometric, int32_t l, int32_t s, int32_t m)
OZR_DISTRIBUTION(i, int32_t, Negbinomial, double a, double p)
OZR_DISTRIBUTION(i, int32_t, Poisson, double lambda)
/* A mean for each element. */
OZR_DISTRIBUTION(i, int32_t, PoissonV, const double* lambda)
#undef OZR_DISTRIBUTION

/* The generator's own words, of the size that its properties tell; and words of random bits only,
 * which not every generator has. */
OZR_EXPORT int32_t _rsgiRngUniformBits(int32_t method, rsgStreamState* stream, int32_t n,
                                       uint32_t* r);
OZR_EXPORT int32_t _rsgiRngUniformBits32(int32_t method, rsgStreamState* stream, int32_t n,
                                         uint32_t* r);
OZR_EXPORT int32_t _rsgiRngUniformBits64(int32_t method, rsgStreamState* stream, int32_t n,
                                         uint64_t* r);

/* Sorting by comparisons, in place: of n elements, or of every step-th one. Selection returns the
 * element of rank k, counted from 0, and leaves it in place k, between smaller and greater ones. */
#define OZR_SORTING(P, T)                                                \
  OZR_EXPORT int32_t __rsg##P##QSort(int64_t n, T* a);                   \
  OZR_EXPORT int32_t __rsg##P##QSortStep(int64_t n, T* a, int64_t step); \
  OZR_EXPORT T __rsg##P##QSortSelect(int64_t n, T* a, int64_t k);
OZR_SORTING(d, double)
OZR_SORTING(s, float)
#undef OZR_SORTING

/* The chi-square distribution with df degrees of freedom: the probability of at most x, the density
 * at x, and the x of a probability p. */
OZR_EXPORT double __rsgdChi2CDF(double df, double x);
OZR_EXPORT double __rsgdChi2PDF(double df, double x);
OZR_EXPORT double __rsgdChi2ICDF(double df, double p);

/* Covariance matrices of order n, in full. The first routine enlarges the diagonal of a matrix that
 * is not positive definite and destroys what stands below it, by columns; the second replaces the
 * diagonal and what stands above it by those of the inverse. Both return 0 or a negative code. */
OZR_EXPORT int32_t __rsgdTestCovRank(int64_t n, double* a);
OZR_EXPORT int32_t __rsgsTestCovRank(int64_t n, float* a);
OZR_EXPORT int32_t __rsgdInvCov(int64_t n, double* a);
OZR_EXPORT int32_t __rsgsInvCov(int64_t n, float* a);

#ifdef __cplusplus
}
#endif

#endif
