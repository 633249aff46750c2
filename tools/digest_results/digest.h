// What the parts of digest_results share: functions by their names, and lines of hashes.
#pragma once

#include <dlfcn.h>

#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <random>
#include <ranges>
#include <string>
#include <type_traits>
#include <vector>

#include "ozr_types.h"

namespace digest {

inline void* library;

/// A function of the library; it is never linked, so that one program serves every build.
template <class Function>
Function* find(const std::string& name) {
  void* const address = dlsym(library, name.c_str());
  if (address == nullptr) std::printf("%s is missing\n", name.c_str()), std::exit(1);
  return reinterpret_cast<Function*>(address);
}
#define FIND(NAME) digest::find<decltype(NAME)>(#NAME)

/// The letter that stands for a type in names, and the function for doubles or for floats of two
/// that have their types.
template <class T>
constexpr char letter = sizeof(T) == sizeof(double) ? 'd' : 's';
#define FIND_FOR(T, BEGIN, END)                                                         \
  digest::find<std::conditional_t<sizeof(T) == sizeof(double), decltype(BEGIN##d##END), \
                                  decltype(BEGIN##s##END)>>(                            \
      #BEGIN + (digest::letter<T> + std::string(#END)))

/// Adds a number, or all numbers of an array, to a hash. NaNs are all the same.
template <class T>
void add(uint64_t& hash, const T& x) {
  if constexpr (std::ranges::range<T>) {
    for (const auto& element : x) add(hash, element);
  } else if constexpr (requires { x.im; }) {
    add(hash, x.re), add(hash, x.im);
  } else {
    uint64_t word = 0x7FF8;
    if (x == x) std::memcpy(&word, &x, sizeof x);
    hash = (hash ^ word) * 0x9E3779B97F4A7C15;
    hash ^= hash >> 32;
  }
}

template <class... Results>
void print(const std::string& name, const Results&... results) {
  uint64_t hash = 0;
  (add(hash, results), ...);
  std::printf("%s: %016lx\n", name.c_str(), hash);
}

/// The same numbers in every call, from low to high.
template <class T>
std::vector<T> numbers(size_t count, double low, double high) {
  std::mt19937_64 random(count);
  std::vector<T> result(count);
  for (T& x : result)
    x = static_cast<T>(low + (high - low) * (static_cast<double>(random() >> 11) * 0x1p-53));
  return result;
}

/// Work for several threads, done by this one in a fixed order.
template <int64_t threads>
constexpr ThreaderTable threader = {
    [](int64_t items, int64_t, void* arguments, ozrParallelBody* body) {
      for (int64_t item = 0; item < items; ++item) body(item, item % threads, threads, arguments);
    },
    [](int64_t items, int64_t, void* arguments, ozrParallelBody* body) {
      for (int64_t item = 0; item < items; ++item) body(item, item % threads, threads, arguments);
    },
    [](int64_t asked, void* arguments, ozrParallelBody* body) {
      for (int64_t thread = 0; thread < asked; ++thread) body(thread, thread, asked, arguments);
    },
    [](int64_t item, int64_t thread, int64_t count, void* arguments, ozrParallelBody* body) {
      body(item, thread, count, arguments);
    },
    []() -> int64_t { return threads; }};

void vector_math();
void random_numbers();
void statistics();
void data_fitting();

}  // namespace digest
