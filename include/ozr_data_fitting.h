/* Data fitting: splines through points, their values, derivatives and integrals, and the search of
 * cells. Usable from C and C++.
 *
 * A task describes a partition of an interval by nx breakpoints x, ny functions given by their
 * values y there, and the splines through them. Construction writes the splines' coefficients into
 * an array of the caller; interpolation and integration read them:
 *
 *   double x[4] = {0, 1, 3, 4}, y[4] = {0, 1, 0, 2}, coefficients[3 * 4];
 *   DFTask1D* task = NULL;
 *   ozr_df_kernel_dNewTask1D(&task, 4, x, DF_GENERAL, 1, y, DF_BY_FUNCTION, 0);
 *   ozr_df_kernel_dEditPPSpline1D(task, 4, DF_PLAIN, DF_FREE_END, NULL, 0, NULL, coefficients, 0);
 *   ozr_df_kernel_dDFNaturalCubicSpline1D(task, 0, 0, NULL);
 *
 * Only addresses are kept: the arrays must stay in place. Every service stands twice, for tasks of
 * doubles (a d in its name) and of floats (s), and returns 0 or a negative code. Where the threader
 * is null, as here, the calling thread does the work (ozr_types.h). */
#ifndef OZR_DATA_FITTING_H
#define OZR_DATA_FITTING_H

#include "ozr_types.h"

#ifdef __cplusplus
extern "C" {
#endif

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

/* ---- What a task is told ---- */

/* xhint: the partition, whose breakpoints ascend. This is not checked. */
enum {
  DF_GENERAL = 0,
  /* As 0; setting it again after x has changed brings the search up to date. */
  DF_GENERAL_REBUILD = 1,
  /* The cells are nearly of one width. A site on a breakpoint, the last one too, may count to the
   * cell left of it: steps have that cell's value there then. */
  DF_QUASI_UNIFORM = 2,
  DF_UNIFORM = 4 /* the cells are of one width, and x holds the two ends only */
};

/* yhint and scoeffhint: where the values and the coefficients of several functions stand. */
enum {
  DF_DEFAULT_LAYOUT = 0, /* by function */
  DF_BY_FUNCTION = 16,   /* one array, function after function */
  /* One array, the values of all functions breakpoint after breakpoint. Coefficients stand by
   * function all the same. */
  DF_INTERLEAVED = 32,
  DF_SEPARATE_ARRAYS = 128 /* an array for each function, set by ..._EditIdxPtr */
};

/* s_type. s_order is the number of coefficients of a piece, not the degree: 2 for linear, 3 for
 * quadratic and 4 for cubic splines, and more for polynomials whose coefficients are the caller's.
 * Construction writes as many as its spline has, whatever s_order says: beyond the end of an array
 * that has room for fewer. */
enum {
  DF_PLAIN = 0,          /* pieces meet at the breakpoints: what all splines below take */
  DF_BETWEEN_POINTS = 1, /* quadratic: they meet at knots between the breakpoints */
  /* For periodic natural, Bessel and Akima splines: with DF_PLAIN they ask for a bc that they don't
   * read. */
  DF_PERIODIC_TYPE = 2,
  /* Functions given by their values alone, with s_order 0. Steps have y[0] left of the partition
   * and y[nx - 1] right of it. */
  DF_LOOK_UP = 6, /* defined at the breakpoints only */
  /* y[i] from x[i] up to, but without, x[i + 1]. Integrals with callbacks take y[nx - 2] right of
   * the partition. */
  DF_STEPS_FROM_RIGHT = 7,
  /* Values: y[i] behind x[i] up to x[i + 1]. Integrals take y[i + 1] there. */
  DF_STEPS_FROM_LEFT = 8
};

/* bc_type: the boundary conditions, whose values stand in bc[0] for the left end and in bc[1] for
 * the right one. Every function has the same. */
enum {
  DF_NO_CONDITION = 0,
  /* Natural and default cubics: the third derivative goes on over the first and the last inner
   * breakpoint. The others take the end's slope from the same equation, and it may jump there. */
  DF_NOT_A_KNOT = 1,
  DF_FREE_END = 2, /* the second derivative is 0 */
  /* Given derivatives: one for each end, joined by |. */
  DF_FIRST_LEFT = 4,
  DF_FIRST_RIGHT = 8,
  DF_SECOND_LEFT = 16,
  DF_SECOND_RIGHT = 32,
  DF_PERIODIC = 64, /* y begins and ends with the same value */
  DF_VALUE = 128    /* quadratic splines: bc[0] is the value halfway through the first cell */
};

/* ic_type: the inner conditions in ic, the same for every function. */
enum {
  DF_FIRST_DERIVATIVES = 1,  /* at the nx - 2 inner breakpoints */
  DF_SECOND_DERIVATIVES = 2, /* there too */
  DF_KNOTS = 8,              /* nx + 1 knots, see the quadratic splines */
  /* Joined to DF_KNOTS: ic holds two numbers, the first and the last inner knot. The others lie
   * evenly between them, and each must fall into its own cell. */
  DF_END_KNOTS = 4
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
  uint32_t flags; /* 0: the caller's cells and orders have 32 bits, 1: 64 */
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

/* ---- Making and setting tasks ---- */

/* Makes a task. Without values, ny is 0 and y null. With flags 0 the caller's cells and orders
 * of derivatives are integers of 32 bits, with 1 of 64. */
OZR_EXPORT int32_t ozr_df_kernel_dNewTask1D(DFTask1D** task, int64_t nx, const double* x,
                                            int64_t xhint, int64_t ny, const double* y,
                                            int64_t yhint, uint32_t flags);
OZR_EXPORT int32_t ozr_df_kernel_sNewTask1D(DFTask1D** task, int64_t nx, const float* x,
                                            int64_t xhint, int64_t ny, const float* y,
                                            int64_t yhint, uint32_t flags);
OZR_EXPORT int32_t ozr_df_kernel_DeleteTask(DFTask1D** task);

/* Sets all that concerns the spline. scoeff has room for s_order coefficients of each of the nx
 * - 1 cells, of every function; of nx pieces with DF_BETWEEN_POINTS. */
OZR_EXPORT int32_t ozr_df_kernel_dEditPPSpline1D(DFTask1D* task, int64_t s_order, int64_t s_type,
                                                 int64_t bc_type, const double* bc, int64_t ic_type,
                                                 const double* ic, double* scoeff,
                                                 int64_t scoeffhint);
OZR_EXPORT int32_t ozr_df_kernel_sEditPPSpline1D(DFTask1D* task, int64_t s_order, int64_t s_type,
                                                 int64_t bc_type, const float* bc, int64_t ic_type,
                                                 const float* ic, float* scoeff,
                                                 int64_t scoeffhint);

/* What these set, one at a time. */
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

/* DF_ATTR_X to DF_ATTR_SCOEFF. */
OZR_EXPORT int32_t ozr_df_kernel_dEditPtr(DFTask1D* task, int64_t attribute, const void* address);
OZR_EXPORT int32_t ozr_df_kernel_sEditPtr(DFTask1D* task, int64_t attribute, const void* address);
/* DF_ATTR_Y or DF_ATTR_SCOEFF of one function, from 0 on. */
OZR_EXPORT int32_t ozr_df_kernel_dEditIdxPtr(DFTask1D* task, int64_t attribute, int64_t index,
                                             const void* address);
OZR_EXPORT int32_t ozr_df_kernel_sEditIdxPtr(DFTask1D* task, int64_t attribute, int64_t index,
                                             const void* address);
/* The others, in tasks of either precision. */
OZR_EXPORT int32_t ozr_df_kernel_iEditVal(DFTask1D* task, int64_t attribute, int64_t value);

/* ---- Spline construction ----
 *
 * Each writes the coefficients of every function. Those of a piece stand together, lowest power
 * first: the spline is c[0] + c[1] t + c[2] t^2 + ..., where t is the distance from the breakpoint
 * at the left of the cell. The second argument is not read, and the method is 0. */
typedef int32_t DFSplineRoutine(const DFTask1D* task, int64_t unused, int64_t method,
                                const ThreaderTable* threader);

/* Straight lines. nx is 2 or more. Takes no conditions. */
OZR_EXPORT DFSplineRoutine ozr_df_kernel_dDFLinearSpline1D, ozr_df_kernel_sDFLinearSpline1D;

/* Parabolas whose first derivative is continuous. With DF_PLAIN: nx is 2 or more, and bc_type
 * DF_VALUE. With DF_BETWEEN_POINTS: nx is 3 or more, with given derivatives at both ends, and
 * ic_type DF_KNOTS with nx + 1 knots, the first and the last on the ends of the partition, and one
 * in each cell; halfway, where ic_type was set by ..._iEditVal and there is no ic. There are nx
 * pieces then, 3 nx coefficients for each function, and t is the distance from the breakpoint that
 * lies in the piece. */
OZR_EXPORT DFSplineRoutine ozr_df_kernel_dDFQuadraticSpline1D, ozr_df_kernel_sDFQuadraticSpline1D;

/* Cubics whose first and second derivatives are continuous. nx is 3 or more. Takes DF_NOT_A_KNOT
 * (nx 4 or more), DF_FREE_END, given derivatives, or DF_PERIODIC with s_type DF_PERIODIC_TYPE. */
OZR_EXPORT DFSplineRoutine ozr_df_kernel_dDFNaturalCubicSpline1D,
    ozr_df_kernel_sDFNaturalCubicSpline1D;

/* Cubics from given first derivatives: ic_type DF_FIRST_DERIVATIVES. nx is 3 or more. Boundary
 * conditions as for natural cubics; with DF_PERIODIC bc[0] is the derivative at the ends. */
OZR_EXPORT DFSplineRoutine ozr_df_kernel_dDFHermiteCubicSpline1D,
    ozr_df_kernel_sDFHermiteCubicSpline1D;

/* Cubics from given second derivatives: ic_type DF_SECOND_DERIVATIVES. nx is 3 or more. The first
 * derivative is continuous only where these are a natural cubic's. Boundary conditions as for
 * natural cubics; with DF_PERIODIC bc[0] is the second derivative at the ends. */
OZR_EXPORT DFSplineRoutine ozr_df_kernel_dDFDefaultCubicSpline1D,
    ozr_df_kernel_sDFDefaultCubicSpline1D;

/* Cubics with the derivatives of the parabolas through three neighbours. nx is 4 or more.
 * Boundary conditions as for natural cubics. */
OZR_EXPORT DFSplineRoutine ozr_df_kernel_dDFBesselCubicSpline1D,
    ozr_df_kernel_sDFBesselCubicSpline1D;

/* Cubics whose derivatives lean to the side where the slope changes less, so that outliers do
 * little harm. nx is 5 or more. Boundary conditions as for natural cubics, or DF_NO_CONDITION. */
OZR_EXPORT DFSplineRoutine ozr_df_kernel_dDFAkimaCubicSpline1D, ozr_df_kernel_sDFAkimaCubicSpline1D;

/* ---- Sites ----
 *
 * sitehint, llimhint and rlimhint tell what is known of sites and limits. */
enum {
  DF_LOOSE_SITES = 0,
  DF_UNIFORM_SITES = 4, /* evenly spread: the array holds the first and the last one only */
  DF_SORTED_SITES = 64  /* ascending */
};

/* The cell of a site is the number of breakpoints that are not greater than it: 0 left of the
 * partition, nx right of it. data_hint tells where sites gather, or is null: its element 1 holds 1,
 * and element 4 the index of the breakpoint. */

/* The caller's own search, called with runs of sites (doubles or floats, as the task). It writes
 * cells, and sets settled[i] where cell[i] is the answer; where it leaves 0, the library goes on
 * from cell[i]. Negative answers end the search, DF_ALL_CELLS_FINAL says that all cells are. */
typedef int32_t DFSearchCallback(const int64_t* n, const void* site, int64_t* cell,
                                 uint32_t* settled, void* params);
enum { DF_ALL_CELLS_FINAL = 1000 };

/* Here and below the method is 0. */

/* The cells of nsite sites, found by what suits the task and the hints. */
OZR_EXPORT int32_t ozr_df_kernel_dDFSearch1D(const DFTask1D* task, int64_t method, int64_t nsite,
                                             const double* site, int64_t sitehint,
                                             const double* data_hint, void* cell,
                                             DFSearchCallback* callback, void* callback_params,
                                             const ThreaderTable* threader);
OZR_EXPORT int32_t ozr_df_kernel_sDFSearch1D(const DFTask1D* task, int64_t method, int64_t nsite,
                                             const float* site, int64_t sitehint,
                                             const float* data_hint, void* cell,
                                             DFSearchCallback* callback, void* callback_params,
                                             const ThreaderTable* threader);

/* ---- Values and derivatives ---- */

/* type: besides the results, the cells of the sites. */
enum { DF_WANT_CELLS = 2 };

/* rhint: the m wanted orders of one site together, r[(f * nsite + i) * m + k], or all sites of one
 * order, r[(f * m + k) * nsite + i], as with 0; f is the function. */
enum { DF_ORDERS_TOGETHER = 16, DF_SITES_TOGETHER = 32 };

/* The caller's own spline, called with runs of sites (doubles or floats, as the task) and their
 * pieces, counted from 0. Results go to r[(f * n + i) * m + k]. Negative answers end the
 * interpolation. */
typedef int32_t DFInterpCallback(const int64_t* n, const int64_t* piece, const void* site, void* r,
                                 void* params);

/* Values and derivatives of every function at nsite sites. dorder has ndorder flags: that of
 * index k is 1 where the derivative of order k is wanted, order 0 being the value, which comes
 * where none is wanted. Beyond the partition the first and the last piece go on. le, i_cb and re,
 * or null, serve sites left of the partition, in it and right of it; search_cb finds cells. */
OZR_EXPORT int32_t ozr_df_kernel_dDFInterpolate1D(
    const DFTask1D* task, int64_t type, int64_t method, int64_t nsite, const double* site,
    int64_t sitehint, int64_t ndorder, const void* dorder, const double* data_hint, double* r,
    int64_t rhint, void* cell, DFInterpCallback* le, void* le_params, DFInterpCallback* re,
    void* re_params, DFInterpCallback* i_cb, void* i_params, DFSearchCallback* search_cb,
    void* search_params, const ThreaderTable* threader);
OZR_EXPORT int32_t ozr_df_kernel_sDFInterpolate1D(
    const DFTask1D* task, int64_t type, int64_t method, int64_t nsite, const float* site,
    int64_t sitehint, int64_t ndorder, const void* dorder, const float* data_hint, float* r,
    int64_t rhint, void* cell, DFInterpCallback* le, void* le_params, DFInterpCallback* re,
    void* re_params, DFInterpCallback* i_cb, void* i_params, DFSearchCallback* search_cb,
    void* search_params, const ThreaderTable* threader);

/* ---- Integrals ---- */

/* rhint: all pairs of limits of one function together, r[f * nlim + j], or all functions of one
 * pair, r[j * ny + f], as with 0. */
enum { DF_PAIRS_TOGETHER = 16, DF_FUNCTIONS_TOGETHER = 32 };

/* The caller's own integrals from *llim to *rlim (doubles or floats, as the task), which lie in the
 * cells *lcell and *rcell: that of function f goes to r[f]. n holds 1. Negative answers end the
 * integration. */
typedef int32_t DFIntegrCallback(const int64_t* n, const int64_t* lcell, const void* llim,
                                 const int64_t* rcell, const void* rlim, void* r, void* params);

/* Integrals of every function from llim[j] to rlim[j], for nlim pairs of limits. Beyond the
 * partition the first and the last piece go on. le, i_cb and re, or null, serve the parts left of
 * the partition, in it and right of it. Floats lose digits where a pair spans millions of cells. */
OZR_EXPORT int32_t ozr_df_kernel_dDFIntegrate1D(
    const DFTask1D* task, int64_t method, int64_t nlim, const double* llim, int64_t llimhint,
    const double* rlim, int64_t rlimhint, const double* ldata_hint, const double* rdata_hint,
    double* r, int64_t rhint, DFIntegrCallback* le, void* le_params, DFIntegrCallback* re,
    void* re_params, DFIntegrCallback* i_cb, void* i_params, DFSearchCallback* search_cb,
    void* search_params, const ThreaderTable* threader);
OZR_EXPORT int32_t ozr_df_kernel_sDFIntegrate1D(
    const DFTask1D* task, int64_t method, int64_t nlim, const float* llim, int64_t llimhint,
    const float* rlim, int64_t rlimhint, const float* ldata_hint, const float* rdata_hint, float* r,
    int64_t rhint, DFIntegrCallback* le, void* le_params, DFIntegrCallback* re, void* re_params,
    DFIntegrCallback* i_cb, void* i_params, DFSearchCallback* search_cb, void* search_params,
    const ThreaderTable* threader);

/* ---- The search methods one by one, without a task ----
 *
 * state: the cell where a sorted search goes on, an integer of 32 bits for the names that end in 32
 * and of 64 bits for all others. parameter: the inverse of the step (Uniform), of the mean step
 * (QuasiUniform) or of the bin width (Hybrid), or the index of the peak. settled: nsite zeros for a
 * search callback. The ending tells the cells: 32 bits, 64 bits, 64 bits of partitions below
 * 2^31 - 1 breakpoints; without one, 32 bits where bit 1 of flags is set and bit 0 clear, else
 * 64. */
typedef int32_t DFSearchOfDoubles(int64_t nx, const double* x, int64_t nsite, const double* site,
                                  void* state, double parameter, const void* data_hint,
                                  const DFCellBins* bins, void* cell, int64_t flags,
                                  DFSearchCallback* callback, void* callback_params,
                                  uint32_t* settled);
typedef int32_t DFSearchOfFloats(int64_t nx, const float* x, int64_t nsite, const float* site,
                                 void* state, float parameter, const void* data_hint,
                                 const DFCellBins* bins, void* cell, int64_t flags,
                                 DFSearchCallback* callback, void* callback_params,
                                 uint32_t* settled);

OZR_EXPORT DFSearchOfDoubles ozr_df_kernel_dDFUniformSearch1D, ozr_df_kernel_dDFUniformSearch1D32,
    ozr_df_kernel_dDFUniformSearch1D64, ozr_df_kernel_dDFUniformSearch1D64Pack;
OZR_EXPORT DFSearchOfFloats ozr_df_kernel_sDFUniformSearch1D, ozr_df_kernel_sDFUniformSearch1D32,
    ozr_df_kernel_sDFUniformSearch1D64, ozr_df_kernel_sDFUniformSearch1D64Pack;

OZR_EXPORT DFSearchOfDoubles ozr_df_kernel_dDFQuasiUniformSearch1D,
    ozr_df_kernel_dDFQuasiUniformSearch1D32, ozr_df_kernel_dDFQuasiUniformSearch1D64,
    ozr_df_kernel_dDFQuasiUniformSearch1D64Pack;
OZR_EXPORT DFSearchOfFloats ozr_df_kernel_sDFQuasiUniformSearch1D,
    ozr_df_kernel_sDFQuasiUniformSearch1D32, ozr_df_kernel_sDFQuasiUniformSearch1D64,
    ozr_df_kernel_sDFQuasiUniformSearch1D64Pack;

OZR_EXPORT DFSearchOfDoubles ozr_df_kernel_dDFSortedSearch1D, ozr_df_kernel_dDFSortedSearch1D32,
    ozr_df_kernel_dDFSortedSearch1D64, ozr_df_kernel_dDFSortedSearch1D64Pack;
OZR_EXPORT DFSearchOfFloats ozr_df_kernel_sDFSortedSearch1D, ozr_df_kernel_sDFSortedSearch1D32,
    ozr_df_kernel_sDFSortedSearch1D64, ozr_df_kernel_sDFSortedSearch1D64Pack;

OZR_EXPORT DFSearchOfDoubles ozr_df_kernel_dDFPeakSearch1D, ozr_df_kernel_dDFPeakSearch1D32,
    ozr_df_kernel_dDFPeakSearch1D64, ozr_df_kernel_dDFPeakSearch1D64Pack;
OZR_EXPORT DFSearchOfFloats ozr_df_kernel_sDFPeakSearch1D, ozr_df_kernel_sDFPeakSearch1D32,
    ozr_df_kernel_sDFPeakSearch1D64, ozr_df_kernel_sDFPeakSearch1D64Pack;

OZR_EXPORT DFSearchOfDoubles ozr_df_kernel_dDFHybridSearch1D, ozr_df_kernel_dDFHybridSearch1D32,
    ozr_df_kernel_dDFHybridSearch1D64, ozr_df_kernel_dDFHybridSearch1D64Pack;
OZR_EXPORT DFSearchOfFloats ozr_df_kernel_sDFHybridSearch1D, ozr_df_kernel_sDFHybridSearch1D32,
    ozr_df_kernel_sDFHybridSearch1D64, ozr_df_kernel_sDFHybridSearch1D64Pack;

OZR_EXPORT DFSearchOfDoubles ozr_df_kernel_dDFUserDefSearch1D, ozr_df_kernel_dDFUserDefSearch1D32,
    ozr_df_kernel_dDFUserDefSearch1D64, ozr_df_kernel_dDFUserDefSearch1D64Pack;
OZR_EXPORT DFSearchOfFloats ozr_df_kernel_sDFUserDefSearch1D, ozr_df_kernel_sDFUserDefSearch1D32,
    ozr_df_kernel_sDFUserDefSearch1D64, ozr_df_kernel_sDFUserDefSearch1D64Pack;

OZR_EXPORT DFSearchOfDoubles ozr_df_kernel_dDFUniUserDefSearch1D,
    ozr_df_kernel_dDFUniUserDefSearch1D32, ozr_df_kernel_dDFUniUserDefSearch1D64,
    ozr_df_kernel_dDFUniUserDefSearch1D64Pack;
OZR_EXPORT DFSearchOfFloats ozr_df_kernel_sDFUniUserDefSearch1D,
    ozr_df_kernel_sDFUniUserDefSearch1D32, ozr_df_kernel_sDFUniUserDefSearch1D64,
    ozr_df_kernel_sDFUniUserDefSearch1D64Pack;

#ifdef __cplusplus
}
#endif

#endif
