/* Random numbers: streams, distributions, and functions for statistics. Usable from C and C++.
 *
 *   const uint32_t seed = 7;
 *   double r[1000];
 *   rsgStreamState* stream = NULL;
 *   __rsgNewStreamEx(&stream, RSG_MT19937, 1, &seed);
 *   _rsgdRngGaussian(RSG_INVERSION, stream, 1000, r, 10, 3);    mean 10, deviation 3
 *   __rsgDeleteStream(&stream);
 *
 * Streams of the same generator and seeds deliver the same numbers on every machine, but for the
 * last digits of correlated and of Weibull numbers. One stream serves one thread at a time. Who
 * writes generators of his own finds their services in ozr_generators.h. */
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
  RSG_BAD_GENERATOR = -1000, /* no basic generator has this id, or two streams differ in it */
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
  RSG_HARDWARE_NOT_READY = -1131, /* after 10 attempts, or as many as the second seed says */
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

/* ---- Streams ---- */

/* The basic generators, by the ids that make streams of them:
 *
 *                   can leapfrog  can skip  random bits  seeds
 *   RSG_MCG31M1          x           x                     1
 *   RSG_R250                                             250
 *   RSG_MRG32K3A                     x                     6
 *   RSG_MCG59            x           x           x         2
 *   RSG_WH               x           x                     4   add 0 to 272 for one of 273
 *   RSG_MT19937                                  x       624
 *   RSG_MT2203                                   x        69   add 0 to 6023 for one of 6024
 *   RSG_SFMT19937                                x       624
 *   RSG_TRNG                                     x         0   the processor's own random numbers
 *   RSG_SOBOL                        x                         quasi-random, see below
 *   RSG_NIEDERR                      x                         quasi-random, see below
 */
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

/* The header of every stream; the state of its generator follows. */
typedef struct rsgStreamState {
  int32_t brngId;
  uint8_t createdFlag;
  struct rsgChunk* chunks;
} rsgStreamState;

/* Makes a stream from n seeds. Seeds that are missing are chosen by the generator; without any, the
 * stream is that of the seed 1, as it is with some generators for the seed 0.
 *
 * The first numbers of RSG_MCG31M1, RSG_MCG59, RSG_WH and RSG_MRG32K3A follow the seeds: small or
 * missing ones make them extreme. Drop the first ten there.
 *
 * The handle is written as soon as there is a record: a stream that fails after that must be
 * deleted too. Begin with a null handle, which a wrong id leaves as it was. What takes a stream
 * answers RSG_NULL_POINTER to a null one, and checks no other: look at this status first. */
OZR_EXPORT int32_t __rsgNewStreamEx(rsgStreamState** stream, int32_t id, int32_t n,
                                    const uint32_t* seeds);
/* Deletes a stream and clears the handle. */
OZR_EXPORT int32_t __rsgDeleteStream(rsgStreamState** stream);
/* A new stream that goes on like source. */
OZR_EXPORT int32_t __rsgCopyStream(rsgStreamState** stream, const rsgStreamState* source);
/* Lets a stream go on like another one of the same generator. */
OZR_EXPORT int32_t __rsgCopyStreamState(rsgStreamState* stream, const rsgStreamState* source);
/* The id of a stream's generator. */
OZR_EXPORT int32_t __rsgGetStreamStateBrng(const rsgStreamState* stream);

/* These two share one sequence among streams, which are made alike first. Skipping passes over
 * nskip numbers: so each stream gets a stretch of its own. */
OZR_EXPORT int32_t __rsgSkipAheadStream(rsgStreamState* stream, uint64_t nskip);
/* Leapfrogging deals out the numbers: of nstreams streams, number k (from 0 on) gets the elements
 * k, k + nstreams, k + 2 nstreams and so on. With nstreams = 0 it repeats element k. */
OZR_EXPORT int32_t __rsgLeapfrogStream(rsgStreamState* stream, uint32_t k, int32_t nstreams);

/* Saved streams go on where the saved one stood. fname is a file's name of fnamelen characters, or
 * one that ends with a zero where fnamelen is negative. */
OZR_EXPORT int32_t __rsgSaveStreamF(const rsgStreamState* stream, const char* fname,
                                    int32_t fnamelen);
OZR_EXPORT int32_t __rsgLoadStreamF(rsgStreamState** stream, const char* fname, int32_t fnamelen);
/* The same in memory, of as many bytes as __rsgGetStreamSize answers. */
OZR_EXPORT int32_t __rsgSaveStreamM(const rsgStreamState* stream, char* memptr);
OZR_EXPORT int32_t __rsgLoadStreamM(rsgStreamState** stream, const char* memptr);
OZR_EXPORT int32_t __rsgGetStreamSize(const rsgStreamState* stream);

/* ---- Quasi-random streams ----
 *
 * They fill a cube of some dimension evenly. The one seed is the dimension, up to 40 for RSG_SOBOL
 * and 318 for RSG_NIEDERR; beyond, the points have one dimension only, without an error. Numbers
 * are the coordinates of one point after another. Distributions that take several uniform numbers
 * for a result, or reject some, spoil the evenness: normal numbers want RSG_INVERSION.
 *
 * __rsgLeapfrogStream(stream, k, RSG_ONE_DIMENSION) leaves coordinate k alone. Skipping counts
 * numbers.
 *
 * For other dimensions the seeds are: the dimension d, 1, one of the values below, and its data.
 * Where some of the data are missing, the built-in ones serve. */
enum { RSG_ONE_DIMENSION = 0x7FFFFFFF };
enum {
  /* A polynomial over GF(2) for each dimension, the lowest coefficient in bit 0. Niederreiter:
   * irreducible ones. Sobol: primitive ones, none for the first dimension, and up to 40
   * dimensions. */
  RSG_POLYNOMIALS = 1,
  /* Sobol, up to 40 dimensions: the number v of values of a dimension, then v initial values for
   * each but the first. */
  RSG_INITIAL_VALUES = 2,
  /* Sobol: the polynomials, v, and the values; with FROM_FIRST for the first dimension too. */
  RSG_POLYNOMIALS_AND_VALUES = 3,
  RSG_POLYNOMIALS_AND_VALUES_FROM_FIRST = 11,
  /* 32 direction numbers for each dimension, as they are used. */
  RSG_DIRECTION_NUMBERS = 4
};

/* ---- Streams of the caller's numbers ----
 *
 * A callback makes them: words, or numbers between a and b. The buffer of n numbers is a ring. When
 * it is empty, the callback writes at least *nmin and at most *nmax new numbers from position *idx
 * on, and returns their count. Words serve _rsgiRngUniformBits alone, numbers the distributions of
 * their precision; of those of integers some take doubles and some floats. Saved streams go on in
 * the same process only. */
typedef int32_t rsgiAbstractCallback(rsgStreamState* stream, int32_t* n, uint32_t* buffer,
                                     int32_t* nmin, int32_t* nmax, int32_t* idx);
typedef int32_t rsgdAbstractCallback(rsgStreamState* stream, int32_t* n, double* buffer,
                                     int32_t* nmin, int32_t* nmax, int32_t* idx);
typedef int32_t rsgsAbstractCallback(rsgStreamState* stream, int32_t* n, float* buffer,
                                     int32_t* nmin, int32_t* nmax, int32_t* idx);
OZR_EXPORT int32_t __rsgiNewAbstractStream(rsgStreamState** stream, int32_t n, uint32_t* buffer,
                                           rsgiAbstractCallback* callback);
OZR_EXPORT int32_t __rsgdNewAbstractStream(rsgStreamState** stream, int32_t n, double* buffer,
                                           double a, double b, rsgdAbstractCallback* callback);
OZR_EXPORT int32_t __rsgsNewAbstractStream(rsgStreamState** stream, int32_t n, float* buffer,
                                           float a, float b, rsgsAbstractCallback* callback);

/* ---- Distributions ----
 *
 * Each writes n numbers to r. A count below 1 does nothing, and answers 0, but RSG_NIEDERR may
 * answer RSG_SEQUENCE_ENDS to a negative one. Where there is no choice of methods the method is 0.
 * Parameters are not checked but where a line says so: numbers of a negative deviation, say, are
 * what the formula gives.
 *
 * Doubles that take a logarithm or the like are right to about half of their digits. Cut into calls
 * of other lengths, a sequence stays the same, but for the later digits of normal pairs. */
enum {
  /* Normal numbers, from pairs of uniform ones by the transform of Box and Muller: one number of
   * each pair, or both. */
  RSG_BOX_MULLER = 0,
  RSG_BOX_MULLER_PAIRS = 1,
  /* From one uniform number each, by the inverse of the distribution function. */
  RSG_INVERSION = 2,
  /* Lognormal numbers: both numbers of each pair, or inversion. */
  RSG_LOGNORMAL_PAIRS = 0,
  RSG_LOGNORMAL_INVERSION = 1,
  /* Poisson numbers: exactly, or each from a normal number, which is nearly right and faster. */
  RSG_POISSON_EXACT = 0,
  RSG_POISSON_FROM_NORMAL = 1,
  /* Uniform numbers: joined to the method, this keeps within the ends what rounding carries past
   * them. */
  RSG_METHOD_CLAMP = 0x40000000
};

/* Evenly between a and b, a included, and b only where rounding leads there. */
OZR_EXPORT int32_t _rsgdRngUniform(int32_t method, rsgStreamState* stream, int32_t n, double* r,
                                   double a, double b);
OZR_EXPORT int32_t _rsgsRngUniform(int32_t method, rsgStreamState* stream, int32_t n, float* r,
                                   float a, float b);

/* Normal: the mean a, the deviation sigma. Three methods. */
OZR_EXPORT int32_t _rsgdRngGaussian(int32_t method, rsgStreamState* stream, int32_t n, double* r,
                                    double a, double sigma);
OZR_EXPORT int32_t _rsgsRngGaussian(int32_t method, rsgStreamState* stream, int32_t n, float* r,
                                    float a, float sigma);

/* b + beta e^g, where g is normal with the mean a and the deviation sigma. Two methods. */
OZR_EXPORT int32_t _rsgdRngLognormal(int32_t method, rsgStreamState* stream, int32_t n, double* r,
                                     double a, double sigma, double b, double beta);
OZR_EXPORT int32_t _rsgsRngLognormal(int32_t method, rsgStreamState* stream, int32_t n, float* r,
                                     float a, float sigma, float b, float beta);

/* Density e^(-y) / beta for y = (x - a) / beta >= 0. Mean a + beta. */
OZR_EXPORT int32_t _rsgdRngExponential(int32_t method, rsgStreamState* stream, int32_t n, double* r,
                                       double a, double beta);
OZR_EXPORT int32_t _rsgsRngExponential(int32_t method, rsgStreamState* stream, int32_t n, float* r,
                                       float a, float beta);

/* Density e^(-|y|) / (2 beta) for y = (x - a) / beta. Mean a, deviation sqrt(2) beta. */
OZR_EXPORT int32_t _rsgdRngLaplace(int32_t method, rsgStreamState* stream, int32_t n, double* r,
                                   double a, double beta);
OZR_EXPORT int32_t _rsgsRngLaplace(int32_t method, rsgStreamState* stream, int32_t n, float* r,
                                   float a, float beta);

/* Density 1 / (pi beta (1 + y^2)) for y = (x - a) / beta. Median a; there is no mean. */
OZR_EXPORT int32_t _rsgdRngCauchy(int32_t method, rsgStreamState* stream, int32_t n, double* r,
                                  double a, double beta);
OZR_EXPORT int32_t _rsgsRngCauchy(int32_t method, rsgStreamState* stream, int32_t n, float* r,
                                  float a, float beta);

/* The distribution of minima: density e^(y - e^y) / beta for y = (x - a) / beta. Mean a - 0.577
 * beta. */
OZR_EXPORT int32_t _rsgdRngGumbel(int32_t method, rsgStreamState* stream, int32_t n, double* r,
                                  double a, double beta);
OZR_EXPORT int32_t _rsgsRngGumbel(int32_t method, rsgStreamState* stream, int32_t n, float* r,
                                  float a, float beta);

/* Density 2 y e^(-y^2) / beta for y = (x - a) / beta >= 0. Mean a + 0.886 beta: the length of a
 * vector of two normal numbers with the deviation s is the one with a = 0, beta = sqrt(2) s. */
OZR_EXPORT int32_t _rsgdRngRayleigh(int32_t method, rsgStreamState* stream, int32_t n, double* r,
                                    double a, double beta);
OZR_EXPORT int32_t _rsgsRngRayleigh(int32_t method, rsgStreamState* stream, int32_t n, float* r,
                                    float a, float beta);

/* Density alpha y^(alpha - 1) e^(-y^alpha) / beta for y = (x - a) / beta >= 0. */
OZR_EXPORT int32_t _rsgdRngWeibull(int32_t method, rsgStreamState* stream, int32_t n, double* r,
                                   double alpha, double a, double beta);
OZR_EXPORT int32_t _rsgsRngWeibull(int32_t method, rsgStreamState* stream, int32_t n, float* r,
                                   float alpha, float a, float beta);

/* Density y^(alpha - 1) e^(-y) / (Gamma(alpha) beta) for y = (x - a) / beta >= 0. Mean a + alpha
 * beta. */
OZR_EXPORT int32_t _rsgdRngGamma(int32_t method, rsgStreamState* stream, int32_t n, double* r,
                                 double alpha, double a, double beta);
OZR_EXPORT int32_t _rsgsRngGamma(int32_t method, rsgStreamState* stream, int32_t n, float* r,
                                 float alpha, float a, float beta);

/* Density y^(p - 1) (1 - y)^(q - 1) / (B(p, q) beta) for y = (x - a) / beta from 0 to 1. Mean a
 * + beta p / (p + q). */
OZR_EXPORT int32_t _rsgdRngBeta(int32_t method, rsgStreamState* stream, int32_t n, double* r,
                                double p, double q, double a, double beta);
OZR_EXPORT int32_t _rsgsRngBeta(int32_t method, rsgStreamState* stream, int32_t n, float* r,
                                float p, float q, float a, float beta);

/* n vectors of d normal numbers, one vector after the other, with the given means. t is the lower
 * triangular factor T of the covariance matrix T T^t. Methods as for Gaussian. */
enum {
  RSG_FACTOR_BY_ROWS = 0, /* d rows of d numbers; those above the diagonal are not read */
  /* Column after column, column j from row j on. Packed matrices of statistics differ. */
  RSG_FACTOR_PACKED = 1,
  RSG_FACTOR_DIAGONAL = 2 /* the deviations of independent numbers */
};
OZR_EXPORT int32_t _rsgdRngGaussianMV(int32_t method, rsgStreamState* stream, int32_t n, double* r,
                                      int32_t d, int32_t storage, const double* mean,
                                      const double* t);
OZR_EXPORT int32_t _rsgsRngGaussianMV(int32_t method, rsgStreamState* stream, int32_t n, float* r,
                                      int32_t d, int32_t storage, const float* mean,
                                      const float* t);

/* Integers from a to b - 1. */
OZR_EXPORT int32_t _rsgiRngUniform(int32_t method, rsgStreamState* stream, int32_t n, int32_t* r,
                                   int32_t a, int32_t b);

/* 1 with probability p, else 0. */
OZR_EXPORT int32_t _rsgiRngBernoulli(int32_t method, rsgStreamState* stream, int32_t n, int32_t* r,
                                     double p);

/* Failures before the first success, which has probability p: from 0 on, mean (1 - p) / p. Numbers
 * beyond 2^31 - 1 come as -2^31. */
OZR_EXPORT int32_t _rsgiRngGeometric(int32_t method, rsgStreamState* stream, int32_t n, int32_t* r,
                                     double p);

/* Successes in so many trials, each with probability p. */
OZR_EXPORT int32_t _rsgiRngBinomial(int32_t method, rsgStreamState* stream, int32_t n, int32_t* r,
                                    int32_t trials, double p);

/* How many of m marked elements are in a sample of s out of l. RSG_BAD_ARGUMENT where s or m
 * exceeds l. */
OZR_EXPORT int32_t _rsgiRngHypergeometric(int32_t method, rsgStreamState* stream, int32_t n,
                                          int32_t* r, int32_t l, int32_t s, int32_t m);

/* Failures before the a-th success, which has probability p; a may be any positive number. Mean
 * a (1 - p) / p. */
OZR_EXPORT int32_t _rsgiRngNegbinomial(int32_t method, rsgStreamState* stream, int32_t n,
                                       int32_t* r, double a, double p);

/* Events where lambda are expected. Two methods. */
OZR_EXPORT int32_t _rsgiRngPoisson(int32_t method, rsgStreamState* stream, int32_t n, int32_t* r,
                                   double lambda);

/* The same with a lambda for each element, by the second method. */
OZR_EXPORT int32_t _rsgiRngPoissonV(int32_t method, rsgStreamState* stream, int32_t n, int32_t* r,
                                    const double* lambda);

/* The generator's own words, of the size that its properties tell (ozr_generators.h). */
OZR_EXPORT int32_t _rsgiRngUniformBits(int32_t method, rsgStreamState* stream, int32_t n,
                                       uint32_t* r);
/* Words whose bits are all random, from the generators that have them. */
OZR_EXPORT int32_t _rsgiRngUniformBits32(int32_t method, rsgStreamState* stream, int32_t n,
                                         uint32_t* r);
OZR_EXPORT int32_t _rsgiRngUniformBits64(int32_t method, rsgStreamState* stream, int32_t n,
                                         uint64_t* r);

/* ---- Functions for statistics ---- */

/* The chi-square distribution with df degrees of freedom: the probability of at most x, the density
 * at x, and the x of a probability p. */
OZR_EXPORT double __rsgdChi2CDF(double df, double x);
OZR_EXPORT double __rsgdChi2PDF(double df, double x);
OZR_EXPORT double __rsgdChi2ICDF(double df, double p);

/* ln |Gamma(x)|; infinite at the poles. */
OZR_EXPORT double __rsgdLGamma(double x);

/* Functions of one number, which report nothing. The logarithm of 0 is that of the least positive
 * number. */
OZR_EXPORT double __rsgdLn(double x);
OZR_EXPORT float __rsgsLn(float x);
OZR_EXPORT double __rsgdSqrt(double x);
OZR_EXPORT double __rsgdFloor(double x);

/* Sorts n elements in place, ascending. */
OZR_EXPORT int32_t __rsgdQSort(int64_t n, double* a);
OZR_EXPORT int32_t __rsgsQSort(int64_t n, float* a);
/* The same for every step-th element. */
OZR_EXPORT int32_t __rsgdQSortStep(int64_t n, double* a, int64_t step);
OZR_EXPORT int32_t __rsgsQSortStep(int64_t n, float* a, int64_t step);
/* The element of rank k, from 0 on. It is left in place k, between smaller and greater ones. */
OZR_EXPORT double __rsgdQSortSelect(int64_t n, double* a, int64_t k);
OZR_EXPORT float __rsgsQSortSelect(int64_t n, float* a, int64_t k);

/* Covariance matrices of order n, in full. The first enlarges the diagonal of a matrix that is not
 * positive definite, and destroys what stands below it, by columns. */
OZR_EXPORT int32_t __rsgdTestCovRank(int64_t n, double* a);
OZR_EXPORT int32_t __rsgsTestCovRank(int64_t n, float* a);
/* Replaces the diagonal and what stands above it, by columns too, by those of the inverse. */
OZR_EXPORT int32_t __rsgdInvCov(int64_t n, double* a);
OZR_EXPORT int32_t __rsgsInvCov(int64_t n, float* a);

#ifdef __cplusplus
}
#endif

#endif
