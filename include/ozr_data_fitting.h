/* Data fitting: tasks, cell search, and the construction, interpolation and integration of splines.
 * Usable from C and C++.
 *
 * A task describes a partition of an interval by breakpoints, functions given by their values
 * there, and the splines through them. Every service stands twice, for tasks of doubles (a d in its
 * name) and of floats (s), and returns 0 or a negative code. */
#ifndef OZR_DATA_FITTING_H
#define OZR_DATA_FITTING_H

#include "ozr_types.h"

enum {
  DF_OK = 0,
  DF_NO_TASK = -1000,
  DF_NO_MEMORY = -1001,
  DF_BAD_METHOD = -1002,
  DF_BAD_NX = -1004,
  DF_BAD_X = -1005,
  DF_BAD_XHINT = -1006,
  DF_BAD_NY = -1007,
  DF_BAD_Y = -1008,
  DF_BAD_YHINT = -1009,
  DF_BAD_S_ORDER = -1010,
  DF_BAD_S_TYPE = -1011,
  DF_BAD_IC_TYPE = -1012,
  DF_BAD_IC = -1013,
  DF_BAD_BC_TYPE = -1014,
  DF_BAD_BC = -1015,
  DF_BAD_SCOEFF = -1016,
  DF_BAD_SCOEFFHINT = -1017,
  DF_NOT_PERIODIC = -1018, /* the first and the last value of a function differ */
  DF_BAD_ATTRIBUTE = -1019,
  DF_BAD_INDEX = -1020,
  DF_NOT_A_BREAKPOINT = -1022, /* a site of a look-up */
  DF_ONE_ORDER_ONLY = -1024,   /* look-ups have values, and no derivatives */
  DF_VALUE_ONLY = -1025,
  DF_BAD_DATA_HINT = -1026,
  DF_BAD_RHINT = -1028,
  DF_BAD_INTEGRAL_RHINT = -1034,
  DF_BAD_ATTR23 = -1036,
  DF_SINGULAR = -1500 /* the system of equations of a spline has no solution */
};

/* ---- The task ---- */

/* Partitions. */
enum {
  DF_GENERAL = 0,
  DF_GENERAL_REBUILD = 1, /* as 0; setting it also rebuilds the bin index */
  DF_QUASI_UNIFORM = 2,
  DF_UNIFORM = 4 /* x holds the two ends only */
};

/* Layouts of function values and of coefficients. */
enum {
  DF_DEFAULT_LAYOUT = 0,   /* by function */
  DF_BY_FUNCTION = 16,     /* one array, function after function */
  DF_INTERLEAVED = 32,     /* one array, the values of all functions breakpoint after breakpoint */
  DF_SEPARATE_ARRAYS = 128 /* an array for each function, set by EditIdxPtr */
};

/* Boundary conditions. bc[0] belongs to the left end and bc[1] to the right end. */
enum {
  DF_NO_CONDITION = 0,
  DF_NOT_A_KNOT = 1,
  DF_FREE_END = 2,
  DF_FIRST_LEFT = 4, /* these four go in pairs, one for each end */
  DF_FIRST_RIGHT = 8,
  DF_SECOND_LEFT = 16,
  DF_SECOND_RIGHT = 32,
  DF_PERIODIC = 64,
  DF_VALUE = 128 /* quadratic splines: the value bc[0] halfway through the first cell */
};

/* Internal conditions, as bits. */
enum {
  DF_FIRST_DERIVATIVES = 1,
  DF_SECOND_DERIVATIVES = 2,
  DF_END_KNOTS = 4, /* with DF_KNOTS: ic holds the first and the last inner knot only */
  DF_KNOTS = 8
};

/* Functions given by their values alone: s_type of splines of order 0. */
enum {
  DF_LOOK_UP = 6, /* defined at the breakpoints only */
  DF_STEPS_FROM_RIGHT = 7,
  DF_STEPS_FROM_LEFT = 8 /* continuous from the left */
};

/* Breakpoint indices between which the cells of a bin lie: above lower, up to upper. */
typedef struct DFBin {
  uint64_t lower, upper;
} DFBin;

enum { DF_MAX_BINS = 1024 };

/* The span of the breakpoints in equal bins: one for 16 breakpoints, at least 16, at most 1024. */
typedef struct DFCellBins {
  DFBin bin[DF_MAX_BINS];
} DFCellBins;

typedef struct DFTask1D {
  uint32_t flags; /* 0: the caller's cell indices have 32 bits, else 64 */
  uint8_t kind;
  int32_t precision; /* 1: doubles, 0: floats, in every array below */
  int32_t dimension;
  int64_t nx; /* breakpoints */
  const void* x;
  int64_t xhint;
  int64_t ny; /* functions */
  const void** y;
  int64_t yhint;
  int64_t s_order; /* coefficients of each cell */
  int64_t s_type;
  int64_t ic_type;
  const void* ic;
  int64_t bc_type;
  const void* bc;
  void** scoeff;
  int64_t scoeffhint;
  uint32_t attr23; /* kept for the caller */
  DFCellBins* bins;
  union {
    double d;
    float s;
  } inv_bin_width;
  /* Addresses that y and scoeff have room for: ny may have grown since they were set. */
  int64_t y_slots;
  int64_t scoeff_slots;
} DFTask1D;

/* Attributes, for the editors. */
enum {
  DF_ATTR_X = 1,
  DF_ATTR_Y = 2,
  DF_ATTR_IC = 3,
  DF_ATTR_BC = 4,
  DF_ATTR_SCOEFF = 5,
  DF_ATTR_NX = 14,
  DF_ATTR_XHINT = 15,
  DF_ATTR_NY = 16,
  DF_ATTR_YHINT = 17,
  DF_ATTR_S_ORDER = 18,
  DF_ATTR_S_TYPE = 19,
  DF_ATTR_IC_TYPE = 20,
  DF_ATTR_BC_TYPE = 21,
  DF_ATTR_SCOEFFHINT = 22,
  DF_ATTR_23 = 23
};

/* ---- Cell search ---- */

/* The cell of a site is the number of breakpoints that are not greater than it: 0 left of the
 * partition, nx right of it. */

/* The caller's own search, called with runs of sites (doubles or floats, as the task). It writes
 * cells, and sets settled[i] where cell[i] is the answer; where it leaves 0, the library goes on
 * from cell[i]. Negative answers end the search, 1000 says that all cells are final. */
typedef int32_t DFSearchCallback(const int64_t* n, const void* site, int64_t* cell,
                                 uint32_t* settled, void* params);

/* Hints about the sites, and the answer by which a search callback declares all cells final. */
enum { DF_UNIFORM_SITES = 4, DF_SORTED_SITES = 64, DF_ALL_CELLS_FINAL = 1000 };

/* The methods, X(P, T, name), and the four entries of each: cells as the flags say, of 32 bits, of
 * 64 bits, and of 64 bits for partitions of less than 2^31 - 1 breakpoints. */
#define OZR_SEARCH_METHODS(X, P, T) \
  X(P, T, Uniform)                  \
  X(P, T, QuasiUniform)             \
  X(P, T, Sorted)                   \
  X(P, T, Peak)                     \
  X(P, T, Hybrid)                   \
  X(P, T, UserDef)                  \
  X(P, T, UniUserDef)

/* state: the cell where a sorted search goes on. parameter: the inverse of the step (uniform), of
 * the mean step (quasi-uniform) or of the bin width (hybrid), or the index of the peak. cell:
 * 32-bit integers where bit 1 of flags is set and bit 0 is clear, else 64-bit ones. */
#define OZR_SEARCH_ARGUMENTS(T)                                                    \
  (int64_t nx, const T* x, int64_t nsite, const T* site, void* state, T parameter, \
   const void* data_hint, const DFCellBins* bins, void* cell, int64_t flags,       \
   DFSearchCallback* callback, void* callback_params, uint32_t* settled)

#define OZR_DECLARE_SEARCH(P, T, NAME)                                                \
  OZR_EXPORT int32_t ozr_df_kernel_##P##DF##NAME##Search1D OZR_SEARCH_ARGUMENTS(T);   \
  OZR_EXPORT int32_t ozr_df_kernel_##P##DF##NAME##Search1D32 OZR_SEARCH_ARGUMENTS(T); \
  OZR_EXPORT int32_t ozr_df_kernel_##P##DF##NAME##Search1D64 OZR_SEARCH_ARGUMENTS(T); \
  OZR_EXPORT int32_t ozr_df_kernel_##P##DF##NAME##Search1D64Pack OZR_SEARCH_ARGUMENTS(T);

/* ---- Spline construction ---- */

/* Each builds the coefficients of every function of a task. A cell's coefficients stand together,
 * lowest power of the distance from its left breakpoint first: 2 for linear splines, 3 for
 * quadratic and 4 for cubic ones. The method must be 0 for linear and natural cubic splines. */
#define OZR_SPLINE_ARGUMENTS \
  (const DFTask1D* task, int64_t, int64_t method, const ThreaderTable* threader)

#define OZR_SPLINES(X, P)                                                      \
  X(P, Linear)                                                                 \
  X(P, Quadratic)    /* s_type 1: with knots between the breakpoints */        \
  X(P, DefaultCubic) /* second derivatives at the inner breakpoints from ic */ \
  X(P, HermiteCubic) /* first derivatives at the inner breakpoints from ic */  \
  X(P, BesselCubic)  /* derivatives of the parabolas through three points */   \
  X(P, AkimaCubic)   /* derivatives that resist outliers */                    \
  X(P, NaturalCubic) /* continuous second derivatives */

#define OZR_DECLARE_SPLINE(P, NAME) \
  OZR_EXPORT int32_t ozr_df_kernel_##P##DF##NAME##Spline1D OZR_SPLINE_ARGUMENTS;

/* ---- Interpolation ---- */

/* The caller's own spline, called with runs of sites (doubles or floats, as the task) and their
 * pieces. Result k of function f at site i goes to r[(f * n + i) * orders + k]. Negative answers
 * end the interpolation. */
typedef int32_t DFInterpCallback(const int64_t* n, const int64_t* piece, const void* site, void* r,
                                 void* params);

enum { DF_WANT_CELLS = 2 };

/* ---- Integration ---- */

/* The caller's own integrals from *llim to *rlim (doubles or floats, as the task), which lie in the
 * cells *lcell and *rcell: that of function f goes to r[f]. n holds 1. Negative answers end the
 * integration. */
typedef int32_t DFIntegrCallback(const int64_t* n, const int64_t* lcell, const void* llim,
                                 const int64_t* rcell, const void* rlim, void* r, void* params);

/* ---- The services of both precisions ---- */

#define OZR_DECLARE_DATA_FITTING(P, T)                                                             \
  /* Makes a task. y may be null when ny is 0. */                                                  \
  OZR_EXPORT int32_t ozr_df_kernel_##P##NewTask1D(DFTask1D** task, int64_t nx, const T* x,         \
                                                  int64_t xhint, int64_t ny, const T* y,           \
                                                  int64_t yhint, uint32_t flags);                  \
  /* Sets attribute 1 to 5. */                                                                     \
  OZR_EXPORT int32_t ozr_df_kernel_##P##EditPtr(DFTask1D* task, int64_t attribute,                 \
                                                const void* address);                              \
  /* Sets the values (attribute 2) or the coefficients (5) of one function. */                     \
  OZR_EXPORT int32_t ozr_df_kernel_##P##EditIdxPtr(DFTask1D* task, int64_t attribute,              \
                                                   int64_t index, const void* address);            \
  /* Sets all that concerns the spline. */                                                         \
  OZR_EXPORT int32_t ozr_df_kernel_##P##EditPPSpline1D(                                            \
      DFTask1D* task, int64_t s_order, int64_t s_type, int64_t bc_type, const T* bc,               \
      int64_t ic_type, const T* ic, T* scoeff, int64_t scoeffhint);                                \
  /* Finds the cells of sites by the method that suits the task and the hints. data_hint: null,    \
   * or element 1 holds 1 and element 4 the index of the breakpoint where sites gather. */         \
  OZR_EXPORT int32_t ozr_df_kernel_##P##DFSearch1D(                                                \
      const DFTask1D* task, int64_t method, int64_t nsite, const T* site, int64_t sitehint,        \
      const T* data_hint, void* cell, DFSearchCallback* callback, void* callback_params,           \
      const ThreaderTable* threader);                                                              \
  /* Values and derivatives of every function at nsite sites. With DF_UNIFORM_SITES, site holds    \
   * the first and the last one. dorder[k] is 1 where the derivative of order k is wanted (order   \
   * 0 is the value); its entries are as wide as cells. With DF_WANT_CELLS in type, cell gets the  \
   * cells. rhint: 0 or 32 gives all sites of an order together, 16 or 128 all orders of a site.   \
   * le, i_cb and re serve the sites left of the partition, in it and right of it. */              \
  OZR_EXPORT int32_t ozr_df_kernel_##P##DFInterpolate1D(                                           \
      const DFTask1D* task, int64_t type, int64_t method, int64_t nsite, const T* site,            \
      int64_t sitehint, int64_t ndorder, const void* dorder, const T* datahint, T* r,              \
      int64_t rhint, void* cell, DFInterpCallback* le, void* le_params, DFInterpCallback* re,      \
      void* re_params, DFInterpCallback* i_cb, void* i_params, DFSearchCallback* search_cb,        \
      void* search_params, const ThreaderTable* threading);                                        \
  /* Integrals of every function from llim[j] to rlim[j], for nlim pairs of limits. With           \
   * DF_UNIFORM_SITES, a limit array holds the first and the last one. rhint: 0 or 32 gives all    \
   * functions of a pair together, 16 or 128 all pairs of a function. le, i_cb and re serve the    \
   * parts left of the partition, in it and right of it. */                                        \
  OZR_EXPORT int32_t ozr_df_kernel_##P##DFIntegrate1D(                                             \
      const DFTask1D* task, int64_t method, int64_t nlim, const T* llim, int64_t llimhint,         \
      const T* rlim, int64_t rlimhint, const T* ldatahint, const T* rdatahint, T* r,               \
      int64_t rhint, DFIntegrCallback* le, void* le_params, DFIntegrCallback* re, void* re_params, \
      DFIntegrCallback* i_cb, void* i_params, DFSearchCallback* search_cb, void* search_params,    \
      const ThreaderTable* threading);                                                             \
  OZR_SEARCH_METHODS(OZR_DECLARE_SEARCH, P, T)                                                     \
  OZR_SPLINES(OZR_DECLARE_SPLINE, P)

#ifdef __cplusplus
extern "C" {
#endif

OZR_DECLARE_DATA_FITTING(d, double)
OZR_DECLARE_DATA_FITTING(s, float)

/* Sets attribute 14 to 23 of a task of either precision. */
OZR_EXPORT int32_t ozr_df_kernel_iEditVal(DFTask1D* task, int64_t attribute, int64_t value);
OZR_EXPORT int32_t ozr_df_kernel_DeleteTask(DFTask1D** task);

#ifdef __cplusplus
}
#endif

#endif
