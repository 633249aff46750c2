// Services of the package's other libraries: memory and linear algebra. Each is found by name on
// its first call, and its address is kept for the life of the process. A library or entry that
// cannot be had ends the process with a message.
#pragma once

#include <cstddef>
#include <cstdint>
#include <type_traits>
#include <utility>

#include "frame/libraries.h"
#include "frame/processor.h"

namespace ozr {

// ---- Names ----

/// A name as a template argument.
template <size_t size>
struct EntryName {
  char text[size];
  constexpr EntryName(const char (&name)[size]) {
    for (size_t i = 0; i < size; ++i) text[i] = name[i];
  }
};

template <class T>
inline constexpr char precision_letter = sizeof(T) == sizeof(double) ? 'd' : 's';

/// The name of a routine that exists in both precisions; their letter stands where the ? is.
template <class T, size_t size>
consteval EntryName<size> named(const char (&pattern)[size]) {
  EntryName<size> name(pattern);
  for (char& letter : name.text)
    if (letter == '?') letter = precision_letter<T>;
  return name;
}

// ---- Where an entry is looked up ----

template <EntryName name>
void* core_entry() {
  return find_core_entry(name.text);
}
template <EntryName name>
void* layer_entry() {
  return find_layer_entry(name.text);
}
template <class T>
void* processor_trmm() {
  return find_processor_trmm(precision_letter<T>);
}
template <class T>
void* processor_symm() {
  return find_processor_symm(precision_letter<T>);
}

// ---- The call ----

template <class Routine, void* (*find)()>
struct Binding;

template <class Result, class... Arguments, void* (*find)()>
struct Binding<Result(Arguments...), find> {
  static Result call(Arguments... arguments) {
    constexpr size_t texts = (size_t{std::is_same_v<Arguments, const char*>} + ... + 0);
    return with_lengths(std::make_index_sequence<texts>(), arguments...);
  }

 private:
  template <size_t>
  using Length = int64_t;

  /// Fortran routines take the length of every text behind the other arguments. Here texts are
  /// options of one letter.
  template <size_t... text>
  static Result with_lengths(std::index_sequence<text...>, Arguments... arguments) {
    using Routine = Result(Arguments..., Length<text>...);
    static std::atomic<Routine*> kept = nullptr;
    Routine* routine = found_once(kept, [] { return reinterpret_cast<Routine*>(find()); });
    return routine(arguments..., Length<text>{1}...);
  }
};

template <class Routine, void* (*find)()>
inline constexpr auto& bound = Binding<Routine, find>::call;

// ---- Memory ----

/// Memory on a border of 128 bytes; null when there is none.
inline void* allocate_bytes(int64_t bytes) {
  return bound<void*(int64_t bytes, int32_t alignment), core_entry<"ozr_serv_allocate">>(bytes,
                                                                                         128);
}
template <class T>
T* allocate(int64_t count = 1) {
  int64_t bytes = 0;
  if (count < 0 || __builtin_mul_overflow(count, int64_t{sizeof(T)}, &bytes)) return nullptr;
  return static_cast<T*>(allocate_bytes(bytes));
}

inline void release(void* block) {
  if (block != nullptr) bound<void(void* block), core_entry<"ozr_serv_deallocate">>(block);
}

// ---- Linear algebra ----

/// The routines of BLAS and LAPACK by precision, as LinearAlgebra<T>::gemm(...). All take their
/// arguments by address, and matrices by columns. Failures are told by info.
template <class T>
struct LinearAlgebra {
  using Text = const char*;
  using Integer = const int64_t*;

  static constexpr auto syr =
      bound<void(Text uplo, Integer n, const T* alpha, const T* x, Integer incx, T* a, Integer lda),
            layer_entry<named<T>("ozr_blas_?syr")>>;
  static constexpr auto syrk =
      bound<void(Text uplo, Text trans, Integer n, Integer k, const T* alpha, const T* a,
                 Integer lda, const T* beta, T* c, Integer ldc),
            layer_entry<named<T>("ozr_blas_?syrk")>>;
  static constexpr auto gemm = bound<void(Text transa, Text transb, Integer m, Integer n, Integer k,
                                          const T* alpha, const T* a, Integer lda, const T* b,
                                          Integer ldb, const T* beta, T* c, Integer ldc),
                                     layer_entry<named<T>("ozr_blas_?gemm")>>;
  static constexpr auto gemv =
      bound<void(Text trans, Integer m, Integer n, const T* alpha, const T* a, Integer lda,
                 const T* x, Integer incx, const T* beta, T* y, Integer incy),
            layer_entry<named<T>("ozr_blas_?gemv")>>;
  static constexpr auto symm =
      bound<void(Text side, Text uplo, Integer m, Integer n, const T* alpha, const T* a,
                 Integer lda, const T* b, Integer ldb, const T* beta, T* c, Integer ldc),
            processor_symm<T>>;

  using TrmmRoutine = void(Text side, Text uplo, Text transa, Text diag, Integer m, Integer n,
                           const T* alpha, const T* a, Integer lda, T* b, Integer ldb);
  static constexpr auto trmm = bound<TrmmRoutine, layer_entry<named<T>("ozr_blas_?trmm")>>;
  /// The processor's own, which is the faster one for small matrices.
  static constexpr auto small_trmm = bound<TrmmRoutine, processor_trmm<T>>;
  static constexpr auto packed_trmm =
      bound<void(Text side, Text uplo, Text transa, Text diag, Integer m, Integer n, const T* alpha,
                 const T* ap, T* b, Integer ldb),
            layer_entry<named<T>("ozr_blas_?ptrmm")>>;

  using PotrfRoutine = void(Text uplo, Integer n, T* a, Integer lda, int64_t* info);
  static constexpr auto potrf = bound<PotrfRoutine, layer_entry<named<T>("ozr_lapack_?potrf")>>;
  static constexpr auto potri = bound<PotrfRoutine, core_entry<named<T>("ozr_lapack_?potri")>>;
  static constexpr auto trtri =
      bound<void(Text uplo, Text diag, Integer n, T* a, Integer lda, int64_t* info),
            core_entry<named<T>("ozr_lapack_?trtri")>>;
  static constexpr auto syev = bound<void(Text jobz, Text uplo, Integer n, T* a, Integer lda, T* w,
                                          T* work, Integer lwork, int64_t* info),
                                     core_entry<named<T>("ozr_lapack_?syev")>>;

  // Tridiagonal systems (dl below, d on, du above the diagonal) without pivoting: factorisation in
  // place, and solution with the factors.
  static constexpr auto tridiagonal_factor =
      bound<void(Integer n, T* dl, T* d, T* du, int64_t* info),
            layer_entry<named<T>("ozr_lapack_ps_?dttrfb")>>;
  static constexpr auto tridiagonal_solve =
      bound<void(Text trans, Integer n, Integer nrhs, const T* dl, const T* d, const T* du, T* b,
                 Integer ldb, int64_t* info),
            layer_entry<named<T>("ozr_lapack_?dttrsb")>>;

  // Nothing calls these two today: eigenvalues come from full matrices, and tridiagonal systems are
  // factored once for many right sides. They stay because the package's libraries agree on the
  // whole set, and the tests ask every entry of it.
  static constexpr auto spevd =
      bound<void(Text jobz, Text uplo, Integer n, T* ap, T* w, T* z, Integer ldz, T* work,
                 Integer lwork, int64_t* iwork, Integer liwork, int64_t* info),
            core_entry<named<T>("ozr_lapack_?spevd")>>;
  static constexpr auto tridiagonal_factor_solve =
      bound<void(Integer n, Integer nrhs, T* dl, T* d, T* du, T* b, Integer ldb, int64_t* info),
            layer_entry<named<T>("ozr_lapack_ps_?dtsvb")>>;
};

}  // namespace ozr
