// How a routine of another library is bound: found by name on the first call, then called directly.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <type_traits>

#include "frame/libraries.h"

namespace ozr {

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
  ozr_LoadCoreLibrary();
  return ozr_CoreSymbol(name.text);
}

template <EntryName name>
void* layer_entry() {
  return ozr_ThreadLayerSymbol(name.text);
}

/// The multiplies that exist once for each processor type.
void* find_trmm_variant(char precision);
void* find_symm_variant(char precision);

template <class T>
void* trmm_variant() {
  return find_trmm_variant(precision_letter<T>);
}
template <class T>
void* symm_variant() {
  return find_symm_variant(precision_letter<T>);
}

/// The address, looked up once. Threads that come at once find the same.
template <class Routine, void* (*find)()>
inline Routine* bound_entry() {
  static constinit std::atomic<void*> cached{nullptr};
  void* address = cached.load(std::memory_order_acquire);
  if (address == nullptr) cached.store(address = find(), std::memory_order_release);
  return reinterpret_cast<Routine*>(address);
}

// ---- How the arguments are passed on ----

template <class Routine, void* (*find)()>
struct Binding;

template <class Result, class... Arguments, void* (*find)()>
struct Binding<Result(Arguments...), find> {
  static Result forward(Arguments... arguments) {
    return bound_entry<Result(Arguments...), find>()(arguments...);
  }

  /// With a length of 1 for each of `count` character arguments behind the others.
  template <int count>
  static Result append_lengths(Arguments... arguments) {
    if constexpr (count == 1)
      return bound_entry<Result(Arguments..., int32_t), find>()(arguments..., 1);
    if constexpr (count == 2)
      return bound_entry<Result(Arguments..., int32_t, int32_t), find>()(arguments..., 1, 1);
  }

  /// With every 32-bit integer that is passed by address as a 64-bit one.
  static Result widen(Arguments... arguments);
};

/// An argument on its way: as it is, or an integer widened, and narrowed again behind the call when
/// the routine may write it.
template <class T>
struct Passed {
  using Type = T;
  T value;
  T get() { return value; }
};
template <>
struct Passed<const int32_t*> {
  using Type = const int64_t*;
  int64_t wide;
  explicit Passed(const int32_t* narrow) : wide(*narrow) {}
  Type get() { return &wide; }
};
template <>
struct Passed<int32_t*> {
  using Type = int64_t*;
  int32_t* narrow;
  int64_t wide;
  explicit Passed(int32_t* place) : narrow(place), wide(*place) {}
  ~Passed() { *narrow = static_cast<int32_t>(wide); }
  Type get() { return &wide; }
};

template <class Result, class... Arguments, void* (*find)()>
Result Binding<Result(Arguments...), find>::widen(Arguments... arguments) {
  using Routine = Result(typename Passed<Arguments>::Type...);
  return bound_entry<Routine, find>()(Passed<Arguments>{arguments}.get()...);
}

template <class Routine, void* (*find)()>
inline constexpr auto& forwarded = Binding<Routine, find>::forward;
template <int count, class Routine, void* (*find)()>
inline constexpr auto& with_lengths = Binding<Routine, find>::template append_lengths<count>;
template <class Routine, void* (*find)()>
inline constexpr auto& widened = Binding<Routine, find>::widen;

}  // namespace ozr
