/*
 * Sorts arrays in place, contiguous or strided, and selects single ranks, for doubles and floats.
 * The selection rearranges the array until the element of rank k stands at a[k], so k counts from
 * 0 and must be below n. With no elements it returns 0.
 */
#include "numeric/sorting.h"
#include "ozr_random.h"

// Counts below 1 leave all as it is.
#define DEFINE_SORTING(P, T)                                   \
  int32_t __rsg##P##QSort(int64_t n, T* a) {                   \
    if (n > 0) ozr::quick_sort(ozr::Contiguous<T>{a}, n);      \
    return 0;                                                  \
  }                                                            \
  int32_t __rsg##P##QSortStep(int64_t n, T* a, int64_t step) { \
    if (n > 0) ozr::quick_sort(ozr::Strided<T>{a, step}, n);   \
    return 0;                                                  \
  }                                                            \
  T __rsg##P##QSortSelect(int64_t n, T* a, int64_t k) {        \
    if (n < 1) return 0;                                       \
    ozr::select_rank(ozr::Contiguous<T>{a}, n, k);             \
    return a[k];                                               \
  }
// P becomes part of the names, as in __rsgdQSort.
DEFINE_SORTING(d, double)
DEFINE_SORTING(s, float)
