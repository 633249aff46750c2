// Every routine of BLAS and LAPACK that the package binds, under the name by which it is asked for.
//
// Behind them stands an OpenBLAS of the package's own, inside this library: a program that uses one
// too keeps its number of threads, and a program with another BLAS doesn't lend it to the package.
// This one starts no threads, and lets every caller compute on its own.
#include <pthread.h>
#include <unistd.h>

#include <cstddef>
#include <cstdio>

#include "ozr_types.h"
#include "platform/fork.h"

/// What OpenBLAS asks for when it is loaded. The linker puts this in place of its own function,
/// which reads the environment.
extern "C" int __wrap_openblas_num_threads_env() { return 1; }

/// OpenBLAS asks for its working memory until it gets some: without any, the call never ended.
extern "C" void* __real_malloc(size_t size);
extern "C" void* __wrap_malloc(size_t size) {
  void* const block = __real_malloc(size);
  if (block != nullptr) return block;
  std::puts("Torva OZR FATAL ERROR: memory allocation error.");
  std::fflush(stdout);
  _exit(1);
}

namespace {

/// Callers pass side by side, as many as OpenBLAS has working memory for. Who closes the gate waits
/// until all are out: a fork, since the new process could not finish what another thread has begun,
/// and the end of the process, when OpenBLAS gives its memory back. Others may stand at the gate
/// until the very end, so it is made of what needs no destructor.
class Gate {
 public:
  void enter() {
    pthread_mutex_lock(&mutex_);
    while (is_closed_for_me() || inside_ == most) wait();
    ++inside_;
    pthread_mutex_unlock(&mutex_);
  }
  void leave() {
    pthread_mutex_lock(&mutex_);
    --inside_;
    tell_others();
  }
  /// The thread that has closed it may still pass, and close it again.
  void lock() {
    pthread_mutex_lock(&mutex_);
    while (is_closed_for_me()) wait();
    ++closed_, closer_ = pthread_self();
    while (inside_ > 0) wait();
    pthread_mutex_unlock(&mutex_);
  }
  void unlock() {
    pthread_mutex_lock(&mutex_);
    --closed_;
    tell_others();
  }

 private:
  bool is_closed_for_me() const {
    return closed_ > 0 && pthread_equal(closer_, pthread_self()) == 0;
  }
  void wait() { pthread_cond_wait(&changed_, &mutex_); }
  void tell_others() {
    pthread_mutex_unlock(&mutex_);
    pthread_cond_broadcast(&changed_);
  }

  static constexpr int most = 128;
  pthread_mutex_t mutex_ = PTHREAD_MUTEX_INITIALIZER;
  pthread_cond_t changed_ = PTHREAD_COND_INITIALIZER;
  int inside_ = 0, closed_ = 0;
  pthread_t closer_{};
};
Gate gate;

struct Passage {
  Passage() { gate.enter(); }
  ~Passage() { gate.leave(); }
};

struct LastPassage {
  ~LastPassage() { gate.lock(); }  // and never opens it again
} last_passage;

const ozr::platform::FreeAfterFork<gate> gate_after_fork;

}  // namespace

/// ENTRY and NAME stand for both precisions: d or s is put between PREFIX and NAME. PARAMETERS is a
/// macro that gives the list for a type; ARGUMENTS ends in the lengths of the character arguments,
/// which are taken as 1 here whatever the caller passes: not every caller passes them.
#define OZR_FORWARD(PREFIX, NAME, SUFFIX, PARAMETERS, LENGTHS, ARGUMENTS)                      \
  OZR_FORWARD_ONE(PREFIX##d##NAME##SUFFIX, d##NAME##_, PARAMETERS(double), LENGTHS, ARGUMENTS) \
  OZR_FORWARD_ONE(PREFIX##s##NAME##SUFFIX, s##NAME##_, PARAMETERS(float), LENGTHS, ARGUMENTS)

#define OZR_FORWARD_ONE(ENTRY, ROUTINE, PARAMETERS, LENGTHS, ARGUMENTS) \
  extern "C" void ROUTINE(OZR_LIST PARAMETERS, OZR_LIST LENGTHS);       \
  extern "C" OZR_EXPORT void ENTRY PARAMETERS {                         \
    const Passage passage;                                              \
    ROUTINE ARGUMENTS;                                                  \
  }

#define OZR_LIST(...) __VA_ARGS__

using Text = const char*;
using Integer = const int64_t*;
using Length = size_t;

// ---- Products ----

#define SYR(T) (Text uplo, Integer n, const T* alpha, const T* x, Integer incx, T* a, Integer lda)
OZR_FORWARD(ozr_blas_, syr, , SYR, (Length), (uplo, n, alpha, x, incx, a, lda, 1))

#define SYRK(T)                                                                          \
  (Text uplo, Text trans, Integer n, Integer k, const T* alpha, const T* a, Integer lda, \
   const T* beta, T* c, Integer ldc)
OZR_FORWARD(ozr_blas_, syrk, , SYRK, (Length, Length),
            (uplo, trans, n, k, alpha, a, lda, beta, c, ldc, 1, 1))

#define GEMM(T)                                                                           \
  (Text transa, Text transb, Integer m, Integer n, Integer k, const T* alpha, const T* a, \
   Integer lda, const T* b, Integer ldb, const T* beta, T* c, Integer ldc)
OZR_FORWARD(ozr_blas_, gemm, , GEMM, (Length, Length),
            (transa, transb, m, n, k, alpha, a, lda, b, ldb, beta, c, ldc, 1, 1))

#define GEMV(T)                                                                           \
  (Text trans, Integer m, Integer n, const T* alpha, const T* a, Integer lda, const T* x, \
   Integer incx, const T* beta, T* y, Integer incy)
OZR_FORWARD(ozr_blas_, gemv, , GEMV, (Length),
            (trans, m, n, alpha, a, lda, x, incx, beta, y, incy, 1))

// Processor type 0 has the common variants of these, which bear its number.
#define SYMM(T)                                                                         \
  (Text side, Text uplo, Integer m, Integer n, const T* alpha, const T* a, Integer lda, \
   const T* b, Integer ldb, const T* beta, T* c, Integer ldc)
#define FORWARD_SYMM(PREFIX, SUFFIX)                        \
  OZR_FORWARD(PREFIX, symm, SUFFIX, SYMM, (Length, Length), \
              (side, uplo, m, n, alpha, a, lda, b, ldb, beta, c, ldc, 1, 1))
FORWARD_SYMM(ozr_blas_cbwr_, )
FORWARD_SYMM(ozr_blas_, _0)

#define TRMM(T)                                                                                    \
  (Text side, Text uplo, Text transa, Text diag, Integer m, Integer n, const T* alpha, const T* a, \
   Integer lda, T* b, Integer ldb)
#define FORWARD_TRMM(SUFFIX)                                                   \
  OZR_FORWARD(ozr_blas_, trmm, SUFFIX, TRMM, (Length, Length, Length, Length), \
              (side, uplo, transa, diag, m, n, alpha, a, lda, b, ldb, 1, 1, 1, 1))
FORWARD_TRMM()
FORWARD_TRMM(_0)

// ---- Factors, inverses and eigenvalues ----

#define POTRF(T) (Text uplo, Integer n, T * a, Integer lda, int64_t * info)
OZR_FORWARD(ozr_lapack_, potrf, , POTRF, (Length), (uplo, n, a, lda, info, 1))
OZR_FORWARD(ozr_lapack_, potri, , POTRF, (Length), (uplo, n, a, lda, info, 1))

#define TRTRI(T) (Text uplo, Text diag, Integer n, T * a, Integer lda, int64_t * info)
OZR_FORWARD(ozr_lapack_, trtri, , TRTRI, (Length, Length), (uplo, diag, n, a, lda, info, 1, 1))

#define SYEV(T)                                                                         \
  (Text jobz, Text uplo, Integer n, T * a, Integer lda, T * w, T * work, Integer lwork, \
   int64_t * info)
OZR_FORWARD(ozr_lapack_, syev, , SYEV, (Length, Length),
            (jobz, uplo, n, a, lda, w, work, lwork, info, 1, 1))

#define SPEVD(T)                                                                                \
  (Text jobz, Text uplo, Integer n, T * ap, T * w, T * z, Integer ldz, T * work, Integer lwork, \
   int64_t * iwork, Integer liwork, int64_t * info)
OZR_FORWARD(ozr_lapack_, spevd, , SPEVD, (Length, Length),
            (jobz, uplo, n, ap, w, z, ldz, work, lwork, iwork, liwork, info, 1, 1))
