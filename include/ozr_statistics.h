/* Summary statistics of a matrix of observations. Usable from C and C++.
 *
 * A task remembers where the caller keeps the observations, the parameters and the arrays for the
 * results; a compute routine then fills the results that its estimates name:
 *
 *   const int32_t p = 2, n = 1000, storage = RSG_SS_BY_OBSERVATION;
 *   double mean[2];
 *   rsgSSTask* task = NULL;
 *   __rsgdSSNewTask(&task, &p, &n, &storage, x, NULL, NULL, 0);
 *   __rsgdSSEditTask(task, RSG_SS_ID_MEAN, mean);
 *   _rsgdSSBasic(task, RSG_SS_MEAN, RSG_SS_ONE_PASS, NULL);
 *   __rsgSSDeleteTask(&task);
 *
 * Only addresses are kept: what they lead to must stay in place, and is read when a routine runs. p
 * is the number of variables, n that of observations. Every service stands twice, for tasks of
 * doubles (a d in its name) and of floats (s), and returns 0 or a negative code; nothing is
 * printed. */
#ifndef OZR_STATISTICS_H
#define OZR_STATISTICS_H

#include "ozr_types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* ---- Storage ---- */

enum {
  /* Of observations. */
  RSG_SS_BY_VARIABLE = 0x10000,    /* the n values of one variable stand together */
  RSG_SS_BY_OBSERVATION = 0x20000, /* the p values of one observation stand together */
  /* Of symmetric matrices. */
  RSG_SS_FULL = 0,              /* p rows of p numbers */
  RSG_SS_PACKED_BY_COLUMNS = 1, /* column j holds its rows 0 to j */
  RSG_SS_PACKED_BY_ROWS = 2     /* row i holds its columns i to p - 1 */
};

/* What stands for a missing value, in either precision: a quiet NaN with its sign set, which NAN
 * has not. Only _rsgdSSMissingValues and its twin know of it: fill the gaps before all else. */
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
#define RSG_SS_KURTOSIS 0x80u   /* central moment 4 / variance^2 - 3 */
#define RSG_SS_SKEWNESS 0x100u  /* central moment 3 / variance^(3/2) */
#define RSG_SS_VARIATION 0x200u /* deviation / mean */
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
  RSG_SS_FAST = 0x1,         /* moments from sums of powers: wants means that are not far from 0 */
  RSG_SS_ONE_PASS = 0x2,     /* moments carried along with the mean, which may lie anywhere */
  RSG_SS_KNOWN_MEAN = 0x100, /* moments about the mean that the task holds */
  RSG_SS_CROSS_PRODUCT_TO_COV = 0x200, /* these two: from sums and cross-products to moments */
  RSG_SS_SUM_TO_MOMENTS = 0x400,
  /* Of one routine each. */
  RSG_SS_PARAMETRIZE_COR = 0x4,
  RSG_SS_ROBUST_COV = 0x8,
  RSG_SS_IMPUTE = 0x10,
  RSG_SS_FIND_OUTLIERS = 0x20,
  RSG_SS_STREAM = 0x40,     /* adds the observations, and gives estimates */
  RSG_SS_STREAM_ONLY = 0x80 /* adds the observations */
};

/* ---- The task ---- */

/* Addresses that a task holds. The integers have 32 or 64 bits, as was said when it was made;
 * inputs and results are doubles or floats. */
typedef const void* rsgSSIntegers;
typedef const void* rsgSSInput;
typedef void* rsgSSResult;

typedef struct rsgSSTask rsgSSTask;
typedef void rsgSSCleanupFn(rsgSSTask* task);

struct rsgSSTask {
  int32_t wide_integers; /* 0: the caller's integers have 32 bits, else 64 */
  uint8_t kind;
  int32_t precision; /* 1: doubles, 0: floats */
  /* What is observed. */
  rsgSSIntegers variables;
  rsgSSIntegers observations;
  rsgSSIntegers include;   /* p flags: 0 leaves a variable out */
  rsgSSInput x;            /* the n p observations */
  rsgSSInput weights;      /* n, or null: all 1 */
  rsgSSResult weight_sums; /* the sum of the weights seen so far, and that of their squares */
  rsgSSIntegers x_storage;
  /* A repaired correlation matrix. */
  rsgSSResult parametrized_cor;
  rsgSSIntegers parametrized_cor_storage;
  /* Moments and sums. */
  rsgSSResult mean;
  rsgSSResult raw_moment_2;
  rsgSSResult raw_moment_3;
  rsgSSResult raw_moment_4;
  rsgSSResult central_moment_2;
  rsgSSResult central_moment_3;
  rsgSSResult central_moment_4;
  rsgSSResult sum;
  rsgSSResult raw_sum_2;
  rsgSSResult raw_sum_3;
  rsgSSResult raw_sum_4;
  rsgSSResult central_sum_2;
  rsgSSResult central_sum_3;
  rsgSSResult central_sum_4;
  rsgSSResult kurtosis;
  rsgSSResult skewness;
  rsgSSResult variation;
  /* Extremes. */
  rsgSSResult minimum;
  rsgSSResult maximum;
  /* Covariance, correlation and cross-products. */
  rsgSSIntegers cov_storage;
  rsgSSResult cov;
  rsgSSIntegers cor_storage;
  rsgSSResult cor;
  rsgSSIntegers cross_product_storage;
  rsgSSResult cross_product;
  /* Groups of observations. */
  rsgSSIntegers group_indices;    /* of each observation, from 0 on */
  rsgSSIntegers requested_groups; /* a flag for each group: 1 asks for its mean and covariance */
  rsgSSResult group_means;
  rsgSSResult group_covs;
  rsgSSIntegers group_cov_storage;
  rsgSSResult pooled_mean;
  rsgSSResult pooled_cov;
  rsgSSIntegers pooled_cov_storage;
  /* Quantiles and sorted observations. */
  rsgSSIntegers quantile_order_count;
  rsgSSInput quantile_orders;
  rsgSSResult quantiles;
  rsgSSResult order_statistics;
  rsgSSIntegers order_statistics_storage;
  /* Quantiles of a stream. */
  rsgSSIntegers stream_order_count;
  rsgSSInput stream_orders;
  rsgSSResult stream_quantiles;
  rsgSSResult stream_state; /* the library's own */
  rsgSSIntegers stream_parameter_count;
  rsgSSInput stream_parameters; /* the accuracy */
  /* Absolute deviations. */
  rsgSSResult mean_abs_deviation;
  rsgSSResult median_abs_deviation;
  /* Robust estimates. */
  rsgSSIntegers robust_parameter_count;
  rsgSSInput robust_parameters;
  rsgSSResult robust_mean;
  rsgSSResult robust_cov;
  rsgSSIntegers robust_cov_storage;
  /* Outliers. */
  rsgSSIntegers outlier_parameter_count;
  rsgSSInput outlier_parameters;
  rsgSSResult outlier_weights;
  /* Partial covariance. */
  rsgSSIntegers partial_indices;
  rsgSSResult partial_cov;
  rsgSSIntegers partial_cov_storage;
  rsgSSResult partial_cor;
  rsgSSIntegers partial_cor_storage;
  /* Missing values. */
  rsgSSIntegers missing_parameter_count;
  rsgSSInput missing_parameters;
  rsgSSIntegers initial_estimate_count;
  rsgSSInput initial_estimates;
  rsgSSIntegers prior_count;
  rsgSSInput prior;
  rsgSSIntegers simulated_count;
  rsgSSResult simulated_values;
  rsgSSIntegers estimate_count;
  rsgSSResult estimates;
  /* Mahalanobis distances of the observations from distance_first to distance_end - 1. */
  rsgSSIntegers distance_first;
  rsgSSIntegers distance_end;
  rsgSSInput distance_mean;
  rsgSSInput distance_inverse_cov;
  rsgSSResult distances;
  rsgSSResult distance_unused;
  rsgSSResult distance_work;
  rsgSSIntegers distance_work_size;
  /* Called when the task is deleted; the count is 0 or 1. */
  int32_t cleanup_count;
  rsgSSCleanupFn* cleanup;
};

/* The ids under which the editors set these fields. */
typedef enum rsgSSParamId {
  RSG_SS_ID_VARIABLES = 1,
  RSG_SS_ID_OBSERVATIONS = 2,
  RSG_SS_ID_X = 3,
  RSG_SS_ID_X_STORAGE = 4,
  RSG_SS_ID_INCLUDE = 5,
  RSG_SS_ID_WEIGHTS = 6,
  RSG_SS_ID_MEAN = 7,
  RSG_SS_ID_RAW_MOMENT_2 = 8,
  RSG_SS_ID_RAW_MOMENT_3 = 9,
  RSG_SS_ID_RAW_MOMENT_4 = 10,
  RSG_SS_ID_CENTRAL_MOMENT_2 = 11,
  RSG_SS_ID_CENTRAL_MOMENT_3 = 12,
  RSG_SS_ID_CENTRAL_MOMENT_4 = 13,
  RSG_SS_ID_KURTOSIS = 14,
  RSG_SS_ID_SKEWNESS = 15,
  RSG_SS_ID_MINIMUM = 16,
  RSG_SS_ID_MAXIMUM = 17,
  RSG_SS_ID_VARIATION = 18,
  RSG_SS_ID_COV = 19,
  RSG_SS_ID_COV_STORAGE = 20,
  RSG_SS_ID_COR = 21,
  RSG_SS_ID_COR_STORAGE = 22,
  RSG_SS_ID_WEIGHT_SUMS = 23,
  RSG_SS_ID_QUANTILE_ORDER_COUNT = 24,
  RSG_SS_ID_QUANTILE_ORDERS = 25,
  RSG_SS_ID_QUANTILES = 26,
  RSG_SS_ID_ORDER_STATISTICS = 27,
  RSG_SS_ID_GROUP_INDICES = 28,
  RSG_SS_ID_POOLED_COV_STORAGE = 29,
  RSG_SS_ID_POOLED_MEAN = 30,
  RSG_SS_ID_POOLED_COV = 31,
  RSG_SS_ID_REQUESTED_GROUPS = 32,
  RSG_SS_ID_GROUP_MEANS = 33,
  RSG_SS_ID_GROUP_COV_STORAGE = 34,
  RSG_SS_ID_GROUP_COVS = 35,
  RSG_SS_ID_ROBUST_COV_STORAGE = 36,
  RSG_SS_ID_ROBUST_PARAMETER_COUNT = 37,
  RSG_SS_ID_ROBUST_PARAMETERS = 38,
  RSG_SS_ID_ROBUST_MEAN = 39,
  RSG_SS_ID_ROBUST_COV = 40,
  RSG_SS_ID_OUTLIER_PARAMETER_COUNT = 41,
  RSG_SS_ID_OUTLIER_PARAMETERS = 42,
  RSG_SS_ID_OUTLIER_WEIGHTS = 43,
  RSG_SS_ID_ORDER_STATISTICS_STORAGE = 44,
  RSG_SS_ID_PARTIAL_INDICES = 45,
  RSG_SS_ID_PARTIAL_COV = 46,
  RSG_SS_ID_PARTIAL_COV_STORAGE = 47,
  RSG_SS_ID_PARTIAL_COR = 48,
  RSG_SS_ID_PARTIAL_COR_STORAGE = 49,
  RSG_SS_ID_MISSING_PARAMETER_COUNT = 50,
  RSG_SS_ID_MISSING_PARAMETERS = 51,
  RSG_SS_ID_INITIAL_ESTIMATE_COUNT = 52,
  RSG_SS_ID_INITIAL_ESTIMATES = 53,
  RSG_SS_ID_SIMULATED_COUNT = 54,
  RSG_SS_ID_SIMULATED_VALUES = 55,
  RSG_SS_ID_ESTIMATE_COUNT = 56,
  RSG_SS_ID_ESTIMATES = 57,
  RSG_SS_ID_PRIOR_COUNT = 58,
  RSG_SS_ID_PRIOR = 59,
  RSG_SS_ID_PARAMETRIZED_COR = 60,
  RSG_SS_ID_PARAMETRIZED_COR_STORAGE = 61,
  RSG_SS_ID_STREAM_PARAMETER_COUNT = 62,
  RSG_SS_ID_STREAM_PARAMETERS = 63,
  RSG_SS_ID_STREAM_ORDER_COUNT = 64,
  RSG_SS_ID_STREAM_ORDERS = 65,
  RSG_SS_ID_STREAM_QUANTILES = 66,
  RSG_SS_ID_SUM = 67,
  RSG_SS_ID_RAW_SUM_2 = 68,
  RSG_SS_ID_RAW_SUM_3 = 69,
  RSG_SS_ID_RAW_SUM_4 = 70,
  RSG_SS_ID_CENTRAL_SUM_2 = 71,
  RSG_SS_ID_CENTRAL_SUM_3 = 72,
  RSG_SS_ID_CENTRAL_SUM_4 = 73,
  RSG_SS_ID_CROSS_PRODUCT = 74,
  RSG_SS_ID_CROSS_PRODUCT_STORAGE = 75,
  RSG_SS_ID_MEDIAN_ABS_DEVIATION = 76,
  RSG_SS_ID_MEAN_ABS_DEVIATION = 77
} rsgSSParamId;

/* What the services return. RSG_SS_NO_... tells which field a routine misses, or finds wrong. */
enum {
  RSG_SS_OK = 0,
  RSG_SS_BAD_ID = -3,
  RSG_SS_NO_MEMORY = -4000,
  RSG_SS_NO_VARIABLES = -4001,
  RSG_SS_NO_OBSERVATIONS = -4002,
  RSG_SS_BAD_STORAGE = -4003,
  RSG_SS_NO_INCLUDE = -4004,
  RSG_SS_NO_WEIGHTS = -4005,
  RSG_SS_NO_MEAN = -4006,
  RSG_SS_NO_RAW_MOMENT_2 = -4007,
  RSG_SS_NO_RAW_MOMENT_3 = -4008,
  RSG_SS_NO_RAW_MOMENT_4 = -4009,
  RSG_SS_NO_CENTRAL_MOMENT_2 = -4010,
  RSG_SS_NO_CENTRAL_MOMENT_3 = -4011,
  RSG_SS_NO_CENTRAL_MOMENT_4 = -4012,
  RSG_SS_NO_KURTOSIS = -4013,
  RSG_SS_NO_SKEWNESS = -4014,
  RSG_SS_NO_MINIMUM = -4015,
  RSG_SS_NO_MAXIMUM = -4016,
  RSG_SS_NO_VARIATION = -4017,
  RSG_SS_NO_COV = -4018,
  RSG_SS_NO_COR = -4019,
  RSG_SS_NO_WEIGHT_SUMS = -4020,
  RSG_SS_NO_QUANTILE_ORDERS = -4021,
  RSG_SS_NO_QUANTILE_ORDER_COUNT = -4022,
  RSG_SS_NO_QUANTILES = -4023,
  RSG_SS_NO_ORDER_STATISTICS = -4024,
  RSG_SS_FEW_INLIERS = -4026, /* too few observations keep a weight */
  RSG_SS_NO_ROBUST_COV = -4027,
  RSG_SS_NO_ROBUST_MEAN = -4028,
  RSG_SS_BAD_METHOD = -4029,
  RSG_SS_NO_GROUPS = -4030, /* of the observations, or requested ones */
  RSG_SS_NO_TASK = -4031,
  RSG_SS_NO_X = -4032,
  RSG_SS_COV_NOT_POSITIVE = -4033, /* a covariance matrix that had to be inverted */
  RSG_SS_NO_POOLED_COV = -4034,
  RSG_SS_NO_POOLED_MEAN = -4035,
  RSG_SS_NO_GROUP_COVS = -4036,
  RSG_SS_NO_GROUP_MEANS = -4037,
  RSG_SS_BAD_GROUP = -4038,
  RSG_SS_NO_GROUP_INDICES = -4038,
  RSG_SS_NO_REQUESTED_GROUPS = -4038,
  RSG_SS_NO_OUTLIER_PARAMETERS = -4039,
  RSG_SS_NO_OUTLIER_PARAMETER_COUNT = -4040,
  RSG_SS_NO_OUTLIER_WEIGHTS = -4041,
  RSG_SS_NO_ROBUST_PARAMETERS = -4042,
  RSG_SS_NO_ROBUST_PARAMETER_COUNT = -4043,
  RSG_SS_NO_X_STORAGE = -4044,
  RSG_SS_NO_PARAMETRIZED_COR_STORAGE = -4044,
  RSG_SS_NO_COV_STORAGE = -4044,
  RSG_SS_NO_COR_STORAGE = -4044,
  RSG_SS_NO_CROSS_PRODUCT_STORAGE = -4044,
  RSG_SS_NO_GROUP_COV_STORAGE = -4044,
  RSG_SS_NO_POOLED_COV_STORAGE = -4044,
  RSG_SS_NO_ORDER_STATISTICS_STORAGE = -4044,
  RSG_SS_NO_ROBUST_COV_STORAGE = -4044,
  RSG_SS_NO_PARTIAL_COV_STORAGE = -4044,
  RSG_SS_NO_PARTIAL_COR_STORAGE = -4044,
  RSG_SS_NO_PARTIAL_INDICES = -4045,
  RSG_SS_NO_PARTIAL_COV = -4046,
  RSG_SS_NO_PARTIAL_COR = -4047,
  RSG_SS_NO_MISSING_PARAMETERS = -4048,
  RSG_SS_NO_MISSING_PARAMETER_COUNT = -4049,
  RSG_SS_BAD_MISSING_PARAMETER_COUNT = -4050,
  RSG_SS_BAD_MISSING_PARAMETERS = -4051,
  RSG_SS_NO_INITIAL_ESTIMATE_COUNT = -4052,
  RSG_SS_NO_INITIAL_ESTIMATES = -4053,
  RSG_SS_NO_SIMULATED_VALUES = -4054,
  RSG_SS_NO_SIMULATED_COUNT = -4055,
  RSG_SS_NO_ESTIMATE_COUNT = -4056,
  RSG_SS_NO_ESTIMATES = -4057,
  RSG_SS_BAD_SIMULATED_COUNT = -4058,
  RSG_SS_BAD_ESTIMATE_COUNT = -4059,
  RSG_SS_NOTHING_TO_ESTIMATE = -4060,
  RSG_SS_NO_PRIOR_COUNT = -4061,
  RSG_SS_NO_PRIOR = -4062,
  RSG_SS_BAD_MISSING_COUNT = -4063, /* another number of values is missing */
  RSG_SS_NO_STREAM_ACCURACY_COUNT = -4064,
  RSG_SS_NO_STREAM_PARAMETERS = -4065,
  RSG_SS_NO_STREAM_PARAMETER_COUNT = -4066,
  RSG_SS_BAD_STREAM_ACCURACY = -4067,
  RSG_SS_NO_STREAM_ORDERS = -4068,
  RSG_SS_NO_STREAM_ORDER_COUNT = -4069,
  RSG_SS_NO_STREAM_QUANTILES = -4070,
  RSG_SS_NO_PARAMETRIZED_COR = -4071,
  RSG_SS_NO_EIGENVALUES = -4072, /* none is large enough to repair a correlation matrix */
  RSG_SS_BAD_PARTITION = -4073,  /* no variables, or none to condition on */
  RSG_SS_NO_SUM = -4074,
  RSG_SS_NO_RAW_SUM_2 = -4075,
  RSG_SS_NO_RAW_SUM_3 = -4076,
  RSG_SS_NO_RAW_SUM_4 = -4077,
  RSG_SS_NO_CENTRAL_SUM_2 = -4078,
  RSG_SS_NO_CENTRAL_SUM_3 = -4079,
  RSG_SS_NO_CENTRAL_SUM_4 = -4080,
  RSG_SS_NO_CROSS_PRODUCT = -4081,
  RSG_SS_NO_MEDIAN_ABS_DEVIATION = -4082,
  RSG_SS_NO_MEAN_ABS_DEVIATION = -4083,
  RSG_SS_ROBUST_EIGENVALUES_FAILED = -5000,
  RSG_SS_PARTIAL_FACTOR_FAILED = -5010,
  RSG_SS_PARTIAL_INVERSE_FAILED = -5011,
  RSG_SS_GAPS_NOT_POSITIVE = -5021, /* the covariance of what an observation misses */
  RSG_SS_IMPUTATION_FAILED = -5022, /* the random numbers of missing values */
  RSG_SS_POSTERIOR_FAILED = -5023,  /* those of mean and covariance */
  RSG_SS_POSTERIOR_NOT_POSITIVE = -5024,
  RSG_SS_POSTERIOR_SINGULAR = -5025,
  RSG_SS_COR_EIGENVALUES_FAILED = -5030,
  RSG_SS_COV_EIGENVALUES_FAILED = -5040, /* these three in inverting one */
  RSG_SS_COV_FACTOR_FAILED = -5041,
  RSG_SS_COV_INVERSE_FAILED = -5042
};

/* ---- Making and setting tasks ---- */

/* Makes a task, whose address should begin as null: a refusal may leave it as it is, and all other
 * routines refuse a null task. include holds a flag for each variable, or is null: all count. With
 * wide_integers 0 the integers of the caller have 32 bits, else 64. Without x, the storage and the
 * number of observations may be set later. */
OZR_EXPORT int32_t __rsgdSSNewTask(rsgSSTask** task, const void* variables,
                                   const void* observations, const void* x_storage, const double* x,
                                   const double* weights, const void* include,
                                   int32_t wide_integers);
OZR_EXPORT int32_t __rsgsSSNewTask(rsgSSTask** task, const void* variables,
                                   const void* observations, const void* x_storage, const float* x,
                                   const float* weights, const void* include,
                                   int32_t wide_integers);
OZR_EXPORT int32_t __rsgSSDeleteTask(rsgSSTask** task);

/* Sets one field by its id: an input or a result, or with the i integers, in tasks of either
 * precision. A null address is refused. */
OZR_EXPORT int32_t __rsgdSSEditTask(rsgSSTask* task, int64_t id, const void* address);
OZR_EXPORT int32_t __rsgsSSEditTask(rsgSSTask* task, int64_t id, const void* address);
OZR_EXPORT int32_t __rsgiSSEditTask(rsgSSTask* task, int64_t id, const void* address);

/* These set what belongs together. A null address leaves its field alone. */
OZR_EXPORT int32_t __rsgdSSEditMoments(rsgSSTask* task, double* mean, double* raw_2, double* raw_3,
                                       double* raw_4, double* central_2, double* central_3,
                                       double* central_4);
OZR_EXPORT int32_t __rsgsSSEditMoments(rsgSSTask* task, float* mean, float* raw_2, float* raw_3,
                                       float* raw_4, float* central_2, float* central_3,
                                       float* central_4);
OZR_EXPORT int32_t __rsgdSSEditSums(rsgSSTask* task, double* sum, double* raw_2, double* raw_3,
                                    double* raw_4, double* central_2, double* central_3,
                                    double* central_4);
OZR_EXPORT int32_t __rsgsSSEditSums(rsgSSTask* task, float* sum, float* raw_2, float* raw_3,
                                    float* raw_4, float* central_2, float* central_3,
                                    float* central_4);
OZR_EXPORT int32_t __rsgdSSEditCovCor(rsgSSTask* task, double* mean, double* cov,
                                      const void* cov_storage, double* cor,
                                      const void* cor_storage);
OZR_EXPORT int32_t __rsgsSSEditCovCor(rsgSSTask* task, float* mean, float* cov,
                                      const void* cov_storage, float* cor, const void* cor_storage);
OZR_EXPORT int32_t __rsgdSSEditCP(rsgSSTask* task, double* mean, double* sum, double* cross_product,
                                  const void* storage);
OZR_EXPORT int32_t __rsgsSSEditCP(rsgSSTask* task, float* mean, float* sum, float* cross_product,
                                  const void* storage);
OZR_EXPORT int32_t __rsgdSSEditQuantiles(rsgSSTask* task, const void* order_count,
                                         const double* orders, double* quantiles,
                                         double* order_statistics,
                                         const void* order_statistics_storage);
OZR_EXPORT int32_t __rsgsSSEditQuantiles(rsgSSTask* task, const void* order_count,
                                         const float* orders, float* quantiles,
                                         float* order_statistics,
                                         const void* order_statistics_storage);
OZR_EXPORT int32_t __rsgdSSEditStreamQuantiles(rsgSSTask* task, const void* order_count,
                                               const double* orders, double* quantiles,
                                               const void* parameter_count,
                                               const double* parameters);
OZR_EXPORT int32_t __rsgsSSEditStreamQuantiles(rsgSSTask* task, const void* order_count,
                                               const float* orders, float* quantiles,
                                               const void* parameter_count,
                                               const float* parameters);
OZR_EXPORT int32_t __rsgdSSEditPooledCovariance(rsgSSTask* task, const void* group_indices,
                                                double* pooled_mean, double* pooled_cov,
                                                const void* requested_groups, double* group_means,
                                                double* group_covs);
OZR_EXPORT int32_t __rsgsSSEditPooledCovariance(rsgSSTask* task, const void* group_indices,
                                                float* pooled_mean, float* pooled_cov,
                                                const void* requested_groups, float* group_means,
                                                float* group_covs);
OZR_EXPORT int32_t __rsgdSSEditPartialCovCor(rsgSSTask* task, const void* indices,
                                             const double* cov, const void* cov_storage,
                                             const double* cor, const void* cor_storage,
                                             double* partial_cov, const void* partial_cov_storage,
                                             double* partial_cor, const void* partial_cor_storage);
OZR_EXPORT int32_t __rsgsSSEditPartialCovCor(rsgSSTask* task, const void* indices, const float* cov,
                                             const void* cov_storage, const float* cor,
                                             const void* cor_storage, float* partial_cov,
                                             const void* partial_cov_storage, float* partial_cor,
                                             const void* partial_cor_storage);
OZR_EXPORT int32_t __rsgdSSEditRCov(rsgSSTask* task, const void* storage,
                                    const void* parameter_count, const double* parameters,
                                    double* mean, double* cov);
OZR_EXPORT int32_t __rsgsSSEditRCov(rsgSSTask* task, const void* storage,
                                    const void* parameter_count, const float* parameters,
                                    float* mean, float* cov);
OZR_EXPORT int32_t __rsgdSSEditOutDetect(rsgSSTask* task, const void* parameter_count,
                                         const double* parameters, double* weights);
OZR_EXPORT int32_t __rsgsSSEditOutDetect(rsgSSTask* task, const void* parameter_count,
                                         const float* parameters, float* weights);
OZR_EXPORT int32_t __rsgdSSEditMissingVals(rsgSSTask* task, const void* parameter_count,
                                           const double* parameters,
                                           const void* initial_estimate_count,
                                           const double* initial_estimates, const void* prior_count,
                                           const double* prior, const void* simulated_count,
                                           double* simulated_values, const void* estimate_count,
                                           double* estimates);
OZR_EXPORT int32_t __rsgsSSEditMissingVals(rsgSSTask* task, const void* parameter_count,
                                           const float* parameters,
                                           const void* initial_estimate_count,
                                           const float* initial_estimates, const void* prior_count,
                                           const float* prior, const void* simulated_count,
                                           float* simulated_values, const void* estimate_count,
                                           float* estimates);
OZR_EXPORT int32_t __rsgdSSEditMtxParametrz(rsgSSTask* task, const double* cor,
                                            const void* cor_storage, double* parametrized_cor,
                                            const void* parametrized_cor_storage);
OZR_EXPORT int32_t __rsgsSSEditMtxParametrz(rsgSSTask* task, const float* cor,
                                            const void* cor_storage, float* parametrized_cor,
                                            const void* parametrized_cor_storage);

/* ---- Compute routines ----
 *
 * Results have one number for each variable unless a line says more. Field include leaves variables
 * out of moments, extremes, quantiles, absolute deviations and groups, where their results stay as
 * they are; the other routines take all variables. The threader may be null (ozr_types.h). */

typedef int32_t rsgSSRoutine(rsgSSTask* task, rsgSSEstimateMask estimates, rsgSSMethod method,
                             const ThreaderTable* threader);

/* Moments, sums, variances, covariances and correlations, by RSG_SS_ONE_PASS, RSG_SS_FAST or
 * RSG_SS_KNOWN_MEAN, or one of the two conversions. Variances and covariances are divided by
 * W - W2/W, W being the sum of the weights and W2 that of their squares, so by n - 1 without
 * weights, about a known mean too (there a single observation by W); all other moments by W. In
 * floats, one pass may leave a mean off by some millionths of itself, and a variance by a
 * thousandth where the mean is 10000 deviations from 0: a mean by RSG_SS_FAST, and a variance about
 * it by RSG_SS_KNOWN_MEAN, keep these digits. The correlations of a constant variable are noise.
 * Fourth moments of floats take values below 4e9 and deviations above 1e-9: scale others, or take
 * doubles.
 *
 * Results are made from others, whose fields must be set too: covariances, correlations, central
 * sums and cross-products from the mean; central moments of order k from the mean and the raw
 * moments up to k, as with RSG_SS_FAST central sums; variation, skewness and kurtosis from the
 * mean and the raw and central moments of order 2, of 2 and 3, and of 2 to 4 (central: 2 and 4).
 * Conversions take the mean for these three from its field, as it is, unless RSG_SS_MEAN is asked
 * for as well.
 *
 * Field weight_sums, which begins as two zeros, lets results go on from call to call: those of
 * earlier observations are read first, and in one pass central moments of lower order are written
 * along where the task has room for them. Set central_moment_2 for a third one, and
 * central_moment_3 for a fourth one or a kurtosis, from the first call on: else raw moments must
 * tell them, which they don't when the mean is far from 0. From 30 observations on, a call that
 * would spoil a fourth moment or a kurtosis in this way changes nothing, and its status names the
 * field. */
OZR_EXPORT rsgSSRoutine _rsgdSSBasic, _rsgsSSBasic;

/* Minima and maxima, by RSG_SS_FAST or RSG_SS_ONE_PASS. The results take part: they begin as
 * infinities, as a first observation, or as the extremes of earlier ones. */
OZR_EXPORT rsgSSRoutine _rsgdSSMinmax, _rsgsSSMinmax;

/* Quantiles and sorted observations, by RSG_SS_FAST, without weights. Orders q lie between 0 and 1,
 * and stand for the rank (n - 1) q from 0 on, linearly between neighbours; the order_count
 * quantiles of one variable stand together. The results of included variables stand one after
 * another; observations sorted by observation keep p places each. */
OZR_EXPORT rsgSSRoutine _rsgdSSQuantiles, _rsgsSSQuantiles;

/* Quantiles of observations that come block by block, by RSG_SS_STREAM or RSG_SS_STREAM_ONLY.
 * The one parameter is the accuracy e, 0 < e <= 1: the rank of a quantile of n observations may be
 * off by some e n, and by about 2 e n + 2 while n is no more than a few times 1/e. Included
 * variables and the precision are those of the first call; results stand as those of
 * _rsgdSSQuantiles. */
OZR_EXPORT rsgSSRoutine _rsgdSSStreamQuantiles, _rsgsSSStreamQuantiles;

/* Quantiles of the first order q for every variable: up to there, the sorted observations have the
 * part q of all weight, about linearly between neighbours. Wants weights. Estimates, method and
 * include do not matter. */
OZR_EXPORT rsgSSRoutine _rsgdSSWMedian, _rsgsSSWMedian;

/* The median of |x - median|, by RSG_SS_FAST, and the mean of |x - mean|, by RSG_SS_FAST or
 * RSG_SS_KNOWN_MEAN. */
OZR_EXPORT rsgSSRoutine _rsgdSSMAD, _rsgsSSMAD;

/* Means and covariances of groups of observations, and the covariance within them, by
 * RSG_SS_ONE_PASS alone. Groups count from 0, and one without observations makes the covariance
 * within groups a NaN. Fields group_cov_storage and pooled_cov_storage tell the storage; packed
 * matrices have no places for variables that are left out. Results of requested groups stand one
 * after another. */
OZR_EXPORT rsgSSRoutine _rsgdSSPooledCovariance, _rsgsSSPooledCovariance;

/* Covariance and correlation of the variables of index 1 without the influence of those of index
 * -1, by RSG_SS_FAST, from the covariance that the task holds, else from its correlation. */
OZR_EXPORT rsgSSRoutine _rsgdSSPartialCovariance, _rsgsSSPartialCovariance;

/* Repairs a correlation matrix that is not positive definite, by RSG_SS_PARAMETRIZE_COR:
 * eigenvalues below 1e-14 (floats 1e-6) are raised to it. */
OZR_EXPORT rsgSSRoutine _rsgdSSCorParametrization, _rsgsSSCorParametrization;

/* Weights that are 0 for outliers, and for others their own or 1, by RSG_SS_FIND_OUTLIERS. Takes
 * n > 5 p. The three parameters are the start (1: near the mean, else near the median, the
 * default), the share of good observations beyond the limit (0.05), and the relative change of
 * the number of inliers at which it ends (0.005). The limit moves inwards with what it leaves out:
 * of many clean observations, a share of 0.05 marks 19 % with one variable, 12 % with two, 10 %
 * with three and 9 % with five. A share of 0.05 / n leaves all but one in twenty clean samples
 * without a mark. */
OZR_EXPORT rsgSSRoutine _rsgdSSOutliersDetection, _rsgsSSOutliersDetection;

/* Mean and covariance that wrong observations do not spoil, by RSG_SS_ROBUST_COV. Takes n > 2 p.
 * The four parameters are the share of wrong observations that it stands, at most (n - p) / 2n,
 * the default; the share of good ones that get no weight (0.001); the accuracy of the weights
 * (0.001); and the largest number of iterations (100). */
OZR_EXPORT rsgSSRoutine _rsgdSSRobustCovariance, _rsgsSSRobustCovariance;

/* Replaces missing values by random numbers that fit the others, several times over, and estimates
 * mean and covariance each time, by RSG_SS_IMPUTE. The last copy is written into the observations
 * themselves. Values are the same in every call. Weights are not read, and wrong observations spoil
 * the filling: fill the gaps, find outliers with a share of 1e-5, mark their values and the gaps as
 * missing, and fill again.
 *
 * The five parameters are the largest number of iterations of the first estimate (50), the
 * iterations for each copy (30), the accuracy of the first estimate (0.001), the number of copies,
 * and that of missing values, which must be right. simulated_values holds the missing values of one
 * copy after another, observation by observation; estimates one record for every iteration of every
 * copy: p means, then the covariances packed by rows. Both have exactly as many numbers as their
 * counts say.
 *
 * An initial estimate is such a record. A prior is p means, the number of observations that they
 * count for, the degrees of freedom, and the scale matrix of the covariance packed by rows. Their
 * counts are of numbers too, and 0 without them.
 *
 * Each iteration goes on from what the last one has learnt, so the estimates draw together: their
 * spread doesn't tell how sure they are. Hardly more observations than variables may leave the
 * covariance open: then the call fails, or gives numbers of absurd size. */
OZR_EXPORT rsgSSRoutine _rsgdSSMissingValues, _rsgsSSMissingValues;

/* Distances sqrt((x - m)^T A (x - m)) of a range of observations, A being full, from the fields
 * distance_... of the task, which have no ids. The first goes to distances[0]; the work area may be
 * null. Estimates and method do not matter. */
OZR_EXPORT rsgSSRoutine _rsgdSSMahDistance, _rsgsSSMahDistance;

/* Forgets what the task has seen of a stream. Deleting the task does so too. */
OZR_EXPORT rsgSSCleanupFn __rsgSQuantilesFreeBuffers;

#ifdef __cplusplus
}
#endif

#endif
