/* Summary statistics of a matrix of observations. Usable from C and C++.
 *
 * A task remembers where the caller keeps the observations, the parameters and the arrays for the
 * results; a compute routine then fills the results that its estimates name. Every service stands
 * twice, for tasks of doubles (a d in its name) and of floats (s), and returns 0 or a negative
 * code. */
#ifndef OZR_STATISTICS_H
#define OZR_STATISTICS_H

#include "ozr_types.h"

/* ---- The task ---- */

/* Addresses that a task holds. The integers have 32 or 64 bits, as was said when it was made;
 * inputs and results are doubles or floats. */
typedef const void* rsgSSIntegers;
typedef const void* rsgSSInput;
typedef void* rsgSSResult;

/* Every slot of a task in its order. A PARAMETER(kind, id, NAME, field, code) is set through the
 * editors under RSG_SS_ID_NAME; where a routine misses it, the status is RSG_SS_NO_NAME, the code.
 * An INNER(kind, field) belongs to the library. p is the number of variables, n of observations. */
#define OZR_SS_SLOTS(PARAMETER, INNER)                                               \
  PARAMETER(Integers, 1, VARIABLES, variables, -4001)                                \
  PARAMETER(Integers, 2, OBSERVATIONS, observations, -4002)                          \
  /* p flags: 0 leaves a variable out */                                             \
  PARAMETER(Integers, 5, INCLUDE, include, -4004)                                    \
  PARAMETER(Input, 3, X, x, -4032)                                                   \
  PARAMETER(Input, 6, WEIGHTS, weights, -4005)                                       \
  /* the sum of the weights seen so far, and that of their squares */                \
  PARAMETER(Result, 23, WEIGHT_SUMS, weight_sums, -4020)                             \
  PARAMETER(Integers, 4, X_STORAGE, x_storage, -4044)                                \
  PARAMETER(Result, 60, PARAMETRIZED_COR, parametrized_cor, -4071)                   \
  PARAMETER(Integers, 61, PARAMETRIZED_COR_STORAGE, parametrized_cor_storage, -4044) \
  PARAMETER(Result, 7, MEAN, mean, -4006)                                            \
  PARAMETER(Result, 8, RAW_MOMENT_2, raw_moment_2, -4007)                            \
  PARAMETER(Result, 9, RAW_MOMENT_3, raw_moment_3, -4008)                            \
  PARAMETER(Result, 10, RAW_MOMENT_4, raw_moment_4, -4009)                           \
  PARAMETER(Result, 11, CENTRAL_MOMENT_2, central_moment_2, -4010)                   \
  PARAMETER(Result, 12, CENTRAL_MOMENT_3, central_moment_3, -4011)                   \
  PARAMETER(Result, 13, CENTRAL_MOMENT_4, central_moment_4, -4012)                   \
  PARAMETER(Result, 67, SUM, sum, -4074)                                             \
  PARAMETER(Result, 68, RAW_SUM_2, raw_sum_2, -4075)                                 \
  PARAMETER(Result, 69, RAW_SUM_3, raw_sum_3, -4076)                                 \
  PARAMETER(Result, 70, RAW_SUM_4, raw_sum_4, -4077)                                 \
  PARAMETER(Result, 71, CENTRAL_SUM_2, central_sum_2, -4078)                         \
  PARAMETER(Result, 72, CENTRAL_SUM_3, central_sum_3, -4079)                         \
  PARAMETER(Result, 73, CENTRAL_SUM_4, central_sum_4, -4080)                         \
  PARAMETER(Result, 14, KURTOSIS, kurtosis, -4013)                                   \
  PARAMETER(Result, 15, SKEWNESS, skewness, -4014)                                   \
  PARAMETER(Result, 18, VARIATION, variation, -4017)                                 \
  PARAMETER(Result, 16, MINIMUM, minimum, -4015)                                     \
  PARAMETER(Result, 17, MAXIMUM, maximum, -4016)                                     \
  PARAMETER(Integers, 20, COV_STORAGE, cov_storage, -4044)                           \
  PARAMETER(Result, 19, COV, cov, -4018)                                             \
  PARAMETER(Integers, 22, COR_STORAGE, cor_storage, -4044)                           \
  PARAMETER(Result, 21, COR, cor, -4019)                                             \
  PARAMETER(Integers, 75, CROSS_PRODUCT_STORAGE, cross_product_storage, -4044)       \
  PARAMETER(Result, 74, CROSS_PRODUCT, cross_product, -4081)                         \
  /* of each observation, from 0 on */                                               \
  PARAMETER(Integers, 28, GROUP_INDICES, group_indices, -4038)                       \
  /* a flag for each group: 1 asks for its mean and covariance */                    \
  PARAMETER(Integers, 32, REQUESTED_GROUPS, requested_groups, -4038)                 \
  PARAMETER(Result, 33, GROUP_MEANS, group_means, -4037)                             \
  PARAMETER(Result, 35, GROUP_COVS, group_covs, -4036)                               \
  PARAMETER(Integers, 34, GROUP_COV_STORAGE, group_cov_storage, -4044)               \
  PARAMETER(Result, 30, POOLED_MEAN, pooled_mean, -4035)                             \
  PARAMETER(Result, 31, POOLED_COV, pooled_cov, -4034)                               \
  PARAMETER(Integers, 29, POOLED_COV_STORAGE, pooled_cov_storage, -4044)             \
  PARAMETER(Integers, 24, QUANTILE_ORDER_COUNT, quantile_order_count, -4022)         \
  PARAMETER(Input, 25, QUANTILE_ORDERS, quantile_orders, -4021)                      \
  PARAMETER(Result, 26, QUANTILES, quantiles, -4023)                                 \
  PARAMETER(Result, 27, ORDER_STATISTICS, order_statistics, -4024)                   \
  PARAMETER(Integers, 44, ORDER_STATISTICS_STORAGE, order_statistics_storage, -4044) \
  PARAMETER(Integers, 64, STREAM_ORDER_COUNT, stream_order_count, -4069)             \
  PARAMETER(Input, 65, STREAM_ORDERS, stream_orders, -4068)                          \
  PARAMETER(Result, 66, STREAM_QUANTILES, stream_quantiles, -4070)                   \
  INNER(Result, stream_state)                                                        \
  PARAMETER(Integers, 62, STREAM_PARAMETER_COUNT, stream_parameter_count, -4066)     \
  /* the accuracy: the error of a quantile's rank, as a part of all ranks */         \
  PARAMETER(Input, 63, STREAM_PARAMETERS, stream_parameters, -4065)                  \
  PARAMETER(Result, 77, MEAN_ABS_DEVIATION, mean_abs_deviation, -4083)               \
  PARAMETER(Result, 76, MEDIAN_ABS_DEVIATION, median_abs_deviation, -4082)           \
  PARAMETER(Integers, 37, ROBUST_PARAMETER_COUNT, robust_parameter_count, -4043)     \
  PARAMETER(Input, 38, ROBUST_PARAMETERS, robust_parameters, -4042)                  \
  PARAMETER(Result, 39, ROBUST_MEAN, robust_mean, -4028)                             \
  PARAMETER(Result, 40, ROBUST_COV, robust_cov, -4027)                               \
  PARAMETER(Integers, 36, ROBUST_COV_STORAGE, robust_cov_storage, -4044)             \
  PARAMETER(Integers, 41, OUTLIER_PARAMETER_COUNT, outlier_parameter_count, -4040)   \
  PARAMETER(Input, 42, OUTLIER_PARAMETERS, outlier_parameters, -4039)                \
  PARAMETER(Result, 43, OUTLIER_WEIGHTS, outlier_weights, -4041)                     \
  PARAMETER(Integers, 45, PARTIAL_INDICES, partial_indices, -4045)                   \
  PARAMETER(Result, 46, PARTIAL_COV, partial_cov, -4046)                             \
  PARAMETER(Integers, 47, PARTIAL_COV_STORAGE, partial_cov_storage, -4044)           \
  PARAMETER(Result, 48, PARTIAL_COR, partial_cor, -4047)                             \
  PARAMETER(Integers, 49, PARTIAL_COR_STORAGE, partial_cor_storage, -4044)           \
  PARAMETER(Integers, 50, MISSING_PARAMETER_COUNT, missing_parameter_count, -4049)   \
  PARAMETER(Input, 51, MISSING_PARAMETERS, missing_parameters, -4048)                \
  PARAMETER(Integers, 52, INITIAL_ESTIMATE_COUNT, initial_estimate_count, -4052)     \
  PARAMETER(Input, 53, INITIAL_ESTIMATES, initial_estimates, -4053)                  \
  PARAMETER(Integers, 58, PRIOR_COUNT, prior_count, -4061)                           \
  PARAMETER(Input, 59, PRIOR, prior, -4062)                                          \
  PARAMETER(Integers, 54, SIMULATED_COUNT, simulated_count, -4055)                   \
  PARAMETER(Result, 55, SIMULATED_VALUES, simulated_values, -4054)                   \
  PARAMETER(Integers, 56, ESTIMATE_COUNT, estimate_count, -4056)                     \
  PARAMETER(Result, 57, ESTIMATES, estimates, -4057)                                 \
  /* Mahalanobis distances of the observations from first to end - 1 */              \
  INNER(Integers, distance_first)                                                    \
  INNER(Integers, distance_end)                                                      \
  INNER(Input, distance_mean)                                                        \
  INNER(Input, distance_inverse_cov)                                                 \
  INNER(Result, distances)                                                           \
  INNER(Result, distance_unused)                                                     \
  INNER(Result, distance_work)                                                       \
  INNER(Integers, distance_work_size)

#define OZR_SS_NOTHING(...)

typedef struct rsgSSTask rsgSSTask;
typedef void rsgSSCleanupFn(rsgSSTask* task);

#define OZR_SS_FIELD(KIND, ID, NAME, FIELD, CODE) rsgSS##KIND FIELD;
#define OZR_SS_INNER_FIELD(KIND, FIELD) rsgSS##KIND FIELD;
struct rsgSSTask {
  int32_t wide_integers; /* 0: the caller's integers have 32 bits, else 64 */
  uint8_t kind;
  int32_t precision; /* 1: doubles, 0: floats */
  OZR_SS_SLOTS(OZR_SS_FIELD, OZR_SS_INNER_FIELD)
  /* Called when the task is deleted; the count is 0 or 1. */
  int32_t cleanup_count;
  rsgSSCleanupFn* cleanup;
};
#undef OZR_SS_FIELD
#undef OZR_SS_INNER_FIELD

#define OZR_SS_ID(KIND, ID, NAME, FIELD, CODE) RSG_SS_ID_##NAME = ID,
typedef enum rsgSSParamId { OZR_SS_SLOTS(OZR_SS_ID, OZR_SS_NOTHING) } rsgSSParamId;
#undef OZR_SS_ID

#define OZR_SS_CODE(KIND, ID, NAME, FIELD, CODE) RSG_SS_NO_##NAME = CODE,
enum {
  RSG_SS_OK = 0,
  RSG_SS_BAD_ID = -3,
  RSG_SS_NO_MEMORY = -4000,
  RSG_SS_BAD_STORAGE = -4003,
  RSG_SS_FEW_INLIERS = -4026, /* too few observations keep a weight */
  RSG_SS_BAD_METHOD = -4029,
  RSG_SS_NO_GROUPS = -4030, /* of the observations, or requested ones */
  RSG_SS_NO_TASK = -4031,
  RSG_SS_BAD_GROUP = -4038,
  /* Parameters of the estimation of missing values: */
  RSG_SS_BAD_MISSING_PARAMETER_COUNT = -4050,
  RSG_SS_BAD_MISSING_PARAMETERS = -4051,
  RSG_SS_BAD_SIMULATED_COUNT = -4058,
  RSG_SS_BAD_ESTIMATE_COUNT = -4059,
  RSG_SS_NOTHING_TO_ESTIMATE = -4060,
  RSG_SS_BAD_MISSING_COUNT = -4063, /* another number of values is missing */
  RSG_SS_NO_STREAM_ACCURACY_COUNT = -4064,
  RSG_SS_BAD_STREAM_ACCURACY = -4067,
  RSG_SS_NO_EIGENVALUES = -4072, /* none is large enough to repair a correlation matrix */
  RSG_SS_BAD_PARTITION = -4073,  /* no variables, or none to condition on */
  RSG_SS_ROBUST_EIGENVALUES_FAILED = -5000,
  RSG_SS_PARTIAL_FACTOR_FAILED = -5010,
  RSG_SS_PARTIAL_INVERSE_FAILED = -5011,
  RSG_SS_GAPS_NOT_POSITIVE = -5021, /* the covariance of what an observation misses */
  RSG_SS_IMPUTATION_FAILED = -5022, /* the random numbers of the imputation; */
  RSG_SS_POSTERIOR_FAILED = -5023,  /* those of the model */
  RSG_SS_POSTERIOR_NOT_POSITIVE = -5024,
  RSG_SS_POSTERIOR_SINGULAR = -5025,
  RSG_SS_COR_EIGENVALUES_FAILED = -5030,
  OZR_SS_SLOTS(OZR_SS_CODE, OZR_SS_NOTHING)
};
#undef OZR_SS_CODE
#undef OZR_SS_NOTHING

/* Storage words: of the observations, and of symmetric matrices. */
enum {
  RSG_SS_BY_VARIABLE = 0x10000,    /* the n values of one variable stand together */
  RSG_SS_BY_OBSERVATION = 0x20000, /* the p values of one observation stand together */
  RSG_SS_FULL = 0,
  RSG_SS_PACKED_BY_COLUMNS = 1, /* column j holds its rows 0 to j */
  RSG_SS_PACKED_BY_ROWS = 2     /* row i holds its columns i to p - 1 */
};

/* What stands for a missing value, in either precision: a quiet NaN with its sign set. */
#define RSG_SS_MISSING (-__builtin_nan(""))

/* ---- Estimates and methods ---- */

/* Sets of estimates, to be joined by |. */
typedef uint64_t rsgSSEstimateMask;
#define RSG_SS_MEAN 0x1u
#define RSG_SS_RAW_MOMENT_2 0x2u
#define RSG_SS_RAW_MOMENT_3 0x4u
#define RSG_SS_RAW_MOMENT_4 0x8u
#define RSG_SS_CENTRAL_MOMENT_2 0x10u /* the unbiased variance */
#define RSG_SS_CENTRAL_MOMENT_3 0x20u
#define RSG_SS_CENTRAL_MOMENT_4 0x40u
#define RSG_SS_KURTOSIS 0x80u
#define RSG_SS_SKEWNESS 0x100u
#define RSG_SS_VARIATION 0x200u
#define RSG_SS_MINIMUM 0x400u
#define RSG_SS_MAXIMUM 0x800u
#define RSG_SS_COV 0x1000u
#define RSG_SS_COR 0x2000u        /* with the variances on its diagonal */
#define RSG_SS_POOLED_COV 0x4000u /* with the pooled mean */
#define RSG_SS_GROUP_COVS 0x8000u /* with the groups' means */
#define RSG_SS_QUANTILES 0x10000u
#define RSG_SS_ORDER_STATISTICS 0x20000u
#define RSG_SS_PARTIAL_COV 0x100000u
#define RSG_SS_PARTIAL_COR 0x200000u /* with the partial variances on its diagonal */
#define RSG_SS_SUM 0x2000000u
#define RSG_SS_RAW_SUM_2 0x4000000u
#define RSG_SS_RAW_SUM_3 0x8000000u
#define RSG_SS_RAW_SUM_4 0x10000000u
#define RSG_SS_CENTRAL_SUM_2 0x20000000u
#define RSG_SS_CENTRAL_SUM_3 0x40000000u
#define RSG_SS_CENTRAL_SUM_4 0x80000000u
#define RSG_SS_CROSS_PRODUCT 0x100000000u        /* of the deviations from the means */
#define RSG_SS_MEDIAN_ABS_DEVIATION 0x200000000u /* the median of |x - median| */
#define RSG_SS_MEAN_ABS_DEVIATION 0x400000000u   /* the mean of |x - mean| */

typedef uint64_t rsgSSMethod;
enum {
  RSG_SS_FAST = 0x1,     /* moments from sums of powers: wants means that are not far from 0 */
  RSG_SS_ONE_PASS = 0x2, /* moments carried along with the mean, which may lie anywhere */
  RSG_SS_PARAMETRIZE_COR = 0x4,
  RSG_SS_ROBUST_COV = 0x8,
  RSG_SS_IMPUTE = 0x10,
  RSG_SS_FIND_OUTLIERS = 0x20,
  RSG_SS_STREAM = 0x40,      /* streaming quantiles: adds the observations, gives estimates */
  RSG_SS_STREAM_ONLY = 0x80, /* adds the observations */
  RSG_SS_KNOWN_MEAN = 0x100, /* moments about the mean that the task holds */
  RSG_SS_CROSS_PRODUCT_TO_COV = 0x200, /* these two: from sums and cross-products to moments */
  RSG_SS_SUM_TO_MOMENTS = 0x400
};

/* ---- Services ---- */

#ifdef __cplusplus
extern "C" {
#endif

typedef int32_t rsgSSRoutine(rsgSSTask* task, rsgSSEstimateMask estimates, rsgSSMethod method,
                             const ThreaderTable* threader);

#define OZR_DECLARE_STATISTICS(P, T)                                                               \
  /* Makes a task. Without x, the storage and the observations may be set later. */                \
  OZR_EXPORT int32_t __rsg##P##SSNewTask(                                                          \
      rsgSSTask** task, const void* variables, const void* observations, const void* x_storage,    \
      const T* x, const T* weights, const void* include, int32_t wide_integers);                   \
  /* Sets an input or a result by its id. */                                                       \
  OZR_EXPORT int32_t __rsg##P##SSEditTask(rsgSSTask* task, int64_t id, const void* address);       \
  /* These set what belongs together; a null address leaves its slot alone. */                     \
  OZR_EXPORT int32_t __rsg##P##SSEditMoments(rsgSSTask* task, T* mean, T* raw_2, T* raw_3,         \
                                             T* raw_4, T* central_2, T* central_3, T* central_4);  \
  OZR_EXPORT int32_t __rsg##P##SSEditSums(rsgSSTask* task, T* sum, T* raw_2, T* raw_3, T* raw_4,   \
                                          T* central_2, T* central_3, T* central_4);               \
  OZR_EXPORT int32_t __rsg##P##SSEditCovCor(                                                       \
      rsgSSTask* task, T* mean, T* cov, const void* cov_storage, T* cor, const void* cor_storage); \
  OZR_EXPORT int32_t __rsg##P##SSEditCP(rsgSSTask* task, T* mean, T* sum, T* cross_product,        \
                                        const void* storage);                                      \
  OZR_EXPORT int32_t __rsg##P##SSEditQuantiles(rsgSSTask* task, const void* order_count,           \
                                               const T* orders, T* quantiles, T* order_statistics, \
                                               const void* order_statistics_storage);              \
  OZR_EXPORT int32_t __rsg##P##SSEditStreamQuantiles(                                              \
      rsgSSTask* task, const void* order_count, const T* orders, T* quantiles,                     \
      const void* parameter_count, const T* parameters);                                           \
  OZR_EXPORT int32_t __rsg##P##SSEditPooledCovariance(                                             \
      rsgSSTask* task, const void* group_indices, T* pooled_mean, T* pooled_cov,                   \
      const void* requested_groups, T* group_means, T* group_covs);                                \
  OZR_EXPORT int32_t __rsg##P##SSEditPartialCovCor(                                                \
      rsgSSTask* task, const void* indices, const T* cov, const void* cov_storage, const T* cor,   \
      const void* cor_storage, T* partial_cov, const void* partial_cov_storage, T* partial_cor,    \
      const void* partial_cor_storage);                                                            \
  OZR_EXPORT int32_t __rsg##P##SSEditRCov(rsgSSTask* task, const void* storage,                    \
                                          const void* parameter_count, const T* parameters,        \
                                          T* mean, T* cov);                                        \
  OZR_EXPORT int32_t __rsg##P##SSEditOutDetect(rsgSSTask* task, const void* parameter_count,       \
                                               const T* parameters, T* weights);                   \
  OZR_EXPORT int32_t __rsg##P##SSEditMissingVals(                                                  \
      rsgSSTask* task, const void* parameter_count, const T* parameters,                           \
      const void* initial_estimate_count, const T* initial_estimates, const void* prior_count,     \
      const T* prior, const void* simulated_count, T* simulated_values,                            \
      const void* estimate_count, T* estimates);                                                   \
  OZR_EXPORT int32_t __rsg##P##SSEditMtxParametrz(rsgSSTask* task, const T* cor,                   \
                                                  const void* cor_storage, T* parametrized_cor,    \
                                                  const void* parametrized_cor_storage);           \
  /* Moments, sums, variances, covariances and correlations. With weight sums in the task, which   \
   * begin with two zeros, the results of earlier calls are carried on; in one pass, central       \
   * moments of lower order are then written too where the task has room for them. */              \
  OZR_EXPORT rsgSSRoutine _rsg##P##SSBasic;                                                        \
  /* Minima and maxima, by the method RSG_SS_FAST or RSG_SS_ONE_PASS. The results take part: they  \
   * begin with infinities, or with the extremes of earlier observations. */                       \
  OZR_EXPORT rsgSSRoutine _rsg##P##SSMinmax;                                                       \
  /* Quantiles and sorted observations, by the method RSG_SS_FAST. The results of the variables    \
   * that are included stand one after another. */                                                 \
  OZR_EXPORT rsgSSRoutine _rsg##P##SSQuantiles;                                                    \
  /* Quantiles of observations that come block by block, near enough for the accuracy in the       \
   * task's one parameter. The variables are those of the first call. */                           \
  OZR_EXPORT rsgSSRoutine _rsg##P##SSStreamQuantiles;                                              \
  /* The quantile of the first order for every variable, by the weights of the observations. Reads \
   * neither estimates nor method nor include flags. */                                            \
  OZR_EXPORT rsgSSRoutine _rsg##P##SSWMedian;

OZR_DECLARE_STATISTICS(d, double)
OZR_DECLARE_STATISTICS(s, float)

#define OZR_DECLARE_ROBUST_STATISTICS(P)                                                        \
  /* Median and mean absolute deviations of every variable. */                                  \
  OZR_EXPORT rsgSSRoutine _rsg##P##SSMAD;                                                       \
  /* Means and covariances of groups of observations, and the pooled covariance within them. */ \
  OZR_EXPORT rsgSSRoutine _rsg##P##SSPooledCovariance;                                          \
  /* Covariance and correlation of the variables of index 1 without the influence of those of   \
   * index -1, from the covariance or correlation that the task holds. */                       \
  OZR_EXPORT rsgSSRoutine _rsg##P##SSPartialCovariance;                                         \
  /* Repairs a correlation matrix that is not positive definite. */                             \
  OZR_EXPORT rsgSSRoutine _rsg##P##SSCorParametrization;                                        \
  /* Distances sqrt((x - m)^T A (x - m)) of a range of observations, as the task's inner        \
   * slots say. Estimates and method are not looked at. */                                      \
  OZR_EXPORT rsgSSRoutine _rsg##P##SSMahDistance;                                               \
  /* Weights that are 0 for outliers, and for others their own or 1. The parameters are the     \
   * start (1: near the mean, 2: near the median), the share of good observations that may be   \
   * taken for outliers, and the relative change of the number of the others at which it        \
   * ends. */                                                                                   \
  OZR_EXPORT rsgSSRoutine _rsg##P##SSOutliersDetection;                                         \
  /* Mean and covariance that wrong observations do not spoil. The parameters are the share     \
   * of wrong ones that it stands, the share of good ones that may be rejected, the accuracy    \
   * of the weights, and the largest number of iterations. */                                   \
  OZR_EXPORT rsgSSRoutine _rsg##P##SSRobustCovariance;                                          \
  /* Replaces missing values by random numbers that fit the others, and estimates mean and      \
   * covariance of the whole. The parameters are the largest number of iterations of the        \
   * first estimate, the number of iterations for each copy of the missing values, the          \
   * accuracy of the first estimate, the number of copies, and the number of missing values.    \
   * Simulated values are those of one copy after another. An estimate is the p means, then the \
   * covariances packed by rows; there is one for every iteration of every copy. The prior is   \
   * the means, the number of observations that they count for, the degrees of freedom and the  \
   * scale matrix of the covariance, packed by rows. */                                         \
  OZR_EXPORT rsgSSRoutine _rsg##P##SSMissingValues;

OZR_DECLARE_ROBUST_STATISTICS(d)
OZR_DECLARE_ROBUST_STATISTICS(s)

/* Forgets what the task has seen of a stream. Deleting the task does so too. */
OZR_EXPORT rsgSSCleanupFn __rsgSQuantilesFreeBuffers;
/* Sets integers by their id, in tasks of either precision. */
OZR_EXPORT int32_t __rsgiSSEditTask(rsgSSTask* task, int64_t id, const void* address);
OZR_EXPORT int32_t __rsgSSDeleteTask(rsgSSTask** task);

#ifdef __cplusplus
}
#endif

#endif
