/* Records and codes shared by all groups of the library. Usable from C and C++. */
#ifndef OZR_TYPES_H
#define OZR_TYPES_H

#include <stdint.h>

#define OZR_EXPORT __attribute__((visibility("default")))

#ifdef __cplusplus
extern "C" {
#endif

/* Complex numbers: the real part first. Arrays of them are such pairs back to back. */
typedef struct ozrComplexFloat {
  float re, im;
} ozrComplexFloat;
typedef struct ozrComplexDouble {
  double re, im;
} ozrComplexDouble;

/* ---- Threads ----
 *
 * The library starts none. Statistics and data fitting hand their work to functions of the caller,
 * which may run it on one thread or on many. */

/* A piece of work. */
typedef void ozrParallelBody(int64_t item, int64_t thread, int64_t count, void* arguments);

/* The caller's functions; each returns when its work is done. Bodies that run at the same time must
 * get distinct thread indices below the number of threads; a number of 0 leaves the choice to the
 * function. Where the table is null, or a function in it, the calling thread does that work.
 * ozr_threads.h has a complete table for C++. */
typedef struct ThreaderTable {
  /* Both run body(item, thread, threads, arguments) for each item from 0 to items - 1. The second
   * is for loops whose bodies call run_exclusively. */
  void (*run_items)(int64_t items, int64_t threads, void* arguments, ozrParallelBody* body);
  void (*run_loop)(int64_t items, int64_t threads, void* arguments, ozrParallelBody* body);
  /* Runs body(t, t, threads, arguments) once for each thread t from 0 to threads - 1. */
  void (*run_region)(int64_t threads, void* arguments, ozrParallelBody* body);
  /* Called by a body of run_loop: runs body(item, thread, count, arguments) once, never at the same
   * time as another such call of the same loop. */
  void (*run_exclusively)(int64_t item, int64_t thread, int64_t count, void* arguments,
                          ozrParallelBody* body);
  /* The number of threads to use. */
  int64_t (*thread_count)(void);
} ThreaderTable;

/* The type of processors that this library is built for: 0, all of them. */
OZR_EXPORT int32_t dll_cpu_version(void);

#ifdef __cplusplus
}
#endif

#endif
