// Checks for vector functions, real and complex: the largest error over random arguments, results
// to the last bit, and special values with their statuses.
//
// Every function is brought into one form, (n, a, b, r), by `common_form`, `first_result` or
// `second_result`, so that one sampler and one table of cases serve them all.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <functional>
#include <initializer_list>
#include <limits>
#include <random>
#include <string>
#include <type_traits>
#include <vector>

#include "ozr_vector_tables.h"
#include "vector_math/control/kernel.h"

namespace test {

// ---- Elements and their parts ----

using ozr::ElementTraits;
template <class T>
using RealPart = typename ElementTraits<T>::Real;
/// An element, or a reference value of it, as its real numbers.
template <class T, class Real = RealPart<T>>
using Parts = std::array<Real, ElementTraits<T>::parts>;

template <class T>
Parts<T> parts_of(T x) {
  return std::bit_cast<Parts<T>>(x);
}

// ---- One form for all functions ----

template <class In, class Out = In>
using VectorCall = std::function<void(int32_t n, const In* a, const In* b, Out* r)>;

template <class In, class Out>
VectorCall<In, Out> common_form(void (*function)(int32_t, const In*, Out*)) {
  return [=](int32_t n, const In* a, const In*, Out* r) { function(n, a, r); };
}
template <class T>
VectorCall<T> common_form(void (*function)(int32_t, const T*, const T*, T*)) {
  return function;
}
/// Functions with one second argument for the whole array take that of the first element.
template <class T>
VectorCall<T> common_form(void (*function)(int32_t, const T*, T, T*)) {
  return [=](int32_t n, const T* a, const T* b, T* r) { function(n, a, b[0], r); };
}

/// Functions of two results, one result at a time.
template <class T>
VectorCall<T> first_result(void (*function)(int32_t, const T*, T*, T*)) {
  return [=](int32_t n, const T* a, const T*, T* r) {
    std::vector<T> other(n > 0 ? n : 0);
    function(n, a, r, other.data());
  };
}
template <class T>
VectorCall<T> second_result(void (*function)(int32_t, const T*, T*, T*)) {
  return [=](int32_t n, const T* a, const T*, T* r) {
    std::vector<T> other(n > 0 ? n : 0);
    function(n, a, other.data(), r);
  };
}

/// The three levels of a kernel table.
template <class Kernel>
auto levels(Kernel (&table)[3]) {
  return std::array{common_form(table[0]), common_form(table[1]), common_form(table[2])};
}
template <class Kernel>
auto first_results(Kernel (&table)[3]) {
  return std::array{first_result(table[0]), first_result(table[1]), first_result(table[2])};
}
template <class Kernel>
auto second_results(Kernel (&table)[3]) {
  return std::array{second_result(table[0]), second_result(table[1]), second_result(table[2])};
}

/// A function's name and its levels, as rows of accuracy tests begin.
#define DOUBLE_LEVELS(F) "d" #F, test::levels(ozr_efn_kernel_d##F##_ttab)
#define FLOAT_LEVELS(F) "s" #F, test::levels(ozr_efn_kernel_s##F##_ttab)

/// Arithmetic that takes subnormal numbers as zeros, for the functions called in its scope.
struct FlushMode {
  const uint32_t before = _efnSetMode(EFN_FLUSH_ON);
  ~FlushMode() { _efnSetMode(before | EFN_FLUSH_OFF); }
};

// ---- Accuracy ----

/// Arguments between two bounds: spread evenly over the exponents where both have one sign and lie
/// far apart, else over the values.
struct Range {
  double low, high;

  double draw(std::mt19937_64& random) const {
    const double u = std::uniform_real_distribution<double>(0, 1)(random);
    if (low != 0 && high != 0 && std::signbit(low) == std::signbit(high)) {
      const double from = std::log2(std::fabs(low)), to = std::log2(std::fabs(high));
      if (std::fabs(from - to) > 7) return std::copysign(std::exp2(from + u * (to - from)), high);
    }
    return low + u * (high - low);
  }
};

/// Distance between two neighbours of the format near x.
template <class Real>
long double unit_in_last_place(long double x) {
  int exponent;
  std::frexp(x, &exponent);
  using Limits = std::numeric_limits<Real>;
  return std::ldexp(1.0L, std::max(exponent, Limits::min_exponent) - Limits::digits);
}

struct Bounds {
  double la, ha;  // in units in the last place
  double ep;      // relative
};

/// One row of an accuracy test. Each part of an argument is drawn from its own range; real
/// functions of one argument give one range, functions of two arguments or complex ones two, and
/// complex functions of two arguments four (real, imaginary, real, imaginary).
template <class In, class Out = In>
struct AccuracyRow {
  std::string name;
  std::array<VectorCall<In, Out>, 3> levels;  // LA, HA, EP
  std::function<Parts<Out, long double>(Parts<In, long double>, Parts<In, long double>)> reference;
  std::vector<Range> ranges;
  Bounds bounds;
  int32_t count = 20000;
};

/// References for real functions of one and of two arguments: any precise enough function of long
/// doubles.
inline auto reference(long double (*f)(long double)) {
  return
      [=](std::array<long double, 1> x, std::array<long double, 1>) { return std::array{f(x[0])}; };
}
inline auto reference(long double (*f)(long double, long double)) {
  return [=](std::array<long double, 1> x, std::array<long double, 1> y) {
    return std::array{f(x[0], y[0])};
  };
}

template <class T>
T draw_element(const std::vector<Range>& ranges, size_t first, std::mt19937_64& random) {
  Parts<T> parts{};
  for (size_t k = 0; k < parts.size(); ++k)
    if (first + k < ranges.size())
      parts[k] = static_cast<RealPart<T>>(ranges[first + k].draw(random));
  return std::bit_cast<T>(parts);
}

template <class T>
std::string describe(T x) {
  const auto parts = parts_of(x);
  char text[96];
  int length = std::snprintf(text, sizeof text, "%a", double{parts.front()});
  if (parts.size() == 2)
    std::snprintf(text + length, sizeof text - length, "%+ai", double{parts.back()});
  return text;
}

/// Draws arguments, compares every part of every result with the reference, and prints the largest
/// error of each level with its argument. tools/measured_errors.py asks for more arguments than a
/// test has time for.
template <class In, class Out>
void check_accuracy(const AccuracyRow<In, Out>& row) {
  const char* times = std::getenv("ACCURACY_DRAWS");
  const int32_t count = row.count * (times != nullptr ? std::atoi(times) : 1);
  using Real = RealPart<Out>;
  std::mt19937_64 random(20000717);
  std::vector<In> a(count), b(count);
  std::vector<Parts<Out, long double>> expected(count);
  const auto widen = [](In x) {
    Parts<In, long double> wide;
    const auto parts = parts_of(x);
    std::copy(parts.begin(), parts.end(), wide.begin());
    return wide;
  };
  for (int32_t i = 0; i < count; ++i) {
    a[i] = draw_element<In>(row.ranges, 0, random);
    b[i] = draw_element<In>(row.ranges, ElementTraits<In>::parts, random);
    expected[i] = row.reference(widen(a[i]), widen(b[i]));
  }
  const char* names[] = {"LA", "HA", "EP"};
  const double bounds[] = {row.bounds.la, row.bounds.ha, row.bounds.ep};
  for (int level = 0; level < 3; ++level) {
    std::vector<Out> r(count);
    row.levels[level](count, a.data(), b.data(), r.data());
    long double worst = 0;
    int32_t where = 0;
    for (int32_t i = 0; i < count; ++i) {
      const auto got = parts_of(r[i]);
      for (size_t k = 0; k < got.size(); ++k) {
        const long double exact = expected[i][k];
        const long double scale =
            level == 2 ? std::max<long double>(std::fabs(exact), std::numeric_limits<Real>::min())
                       : unit_in_last_place<Real>(exact);
        const bool same = got[k] == exact || (std::isnan(got[k]) && std::isnan(exact));
        long double error = same ? 0 : std::fabs(got[k] - exact) / scale;
        if (std::isnan(error)) error = std::numeric_limits<long double>::infinity();
        if (error > worst) worst = error, where = i;
      }
    }
    std::string argument = describe(a[where]);
    if (row.ranges.size() > ElementTraits<In>::parts) argument += ", " + describe(b[where]);
    std::printf("%-10s %s %s%.4Lg%s at %s\n", row.name.c_str(), names[level],
                level == 2 ? "2^" : "", level == 2 ? std::log2(worst) : worst,
                level == 2 ? "" : " ulp", argument.c_str());
    EXPECT_LE(worst, bounds[level]) << row.name << " " << names[level];
  }
}

// ---- Results to the last bit ----

/// Results that callers may have stored, and that must come out the same again.
template <class T>
struct ExactCase {
  void (*function)(int32_t, const T*, T*);
  T x, expected;
};
template <class T>
void check_exact(std::initializer_list<ExactCase<T>> cases) {
  for (const auto& test : cases) {
    T r;
    test.function(1, &test.x, &r);
    EXPECT_EQ(r, test.expected) << "at " << describe(test.x) << ", got " << describe(r);
  }
}

// ---- Special values ----

/// Equal encodings are asked for, so that signs of zeros and payloads of NaNs count.
template <class In, class Out = In>
struct SpecialCase {
  In a, b;
  Out expected;
  int32_t status;
};

/// What a special element does to its neighbours: nothing, or another last place for its block.
enum class Neighbours { stay, move };

/// Runs every case alone, inside a block, behind the last block and in place, among copies of an
/// ordinary argument.
template <class In, class Out>
void check_special_values(const char* name, const VectorCall<In, Out>& call, In ordinary_a,
                          In ordinary_b, const std::vector<SpecialCase<In, Out>>& cases,
                          Neighbours neighbours = Neighbours::stay) {
  const auto same = [](const Out& x, const Out& y) { return std::memcmp(&x, &y, sizeof x) == 0; };
  Out ordinary_result;
  call(1, &ordinary_a, &ordinary_b, &ordinary_result);
  for (const auto& test : cases) {
    for (const auto [count, place] : {std::array{1, 0}, {35, 5}, {35, 34}}) {
      for (const bool in_place : {false, true}) {
        if (in_place && !std::is_same_v<In, Out>) continue;
        std::vector<In> a(count, ordinary_a), b(count, ordinary_b);
        a[place] = test.a, b[place] = test.b;
        std::vector<Out> results(count);
        Out* r = in_place ? reinterpret_cast<Out*>(a.data()) : results.data();
        _efnClearErrStatus();
        call(count, a.data(), b.data(), r);
        SCOPED_TRACE(std::string(name) + " of " + describe(test.a) + ", " + describe(test.b) +
                     " at " + std::to_string(place) + (in_place ? " in place" : ""));
        EXPECT_EQ(_efnGetErrStatus(), test.status);
        EXPECT_TRUE(same(r[place], test.expected))
            << "got " << describe(r[place]) << ", expected " << describe(test.expected);
        for (int i = 0; i < count; ++i)
          if (i != place && neighbours == Neighbours::stay) {
            ASSERT_TRUE(same(r[i], ordinary_result)) << "a neighbour changed, at " << i;
          }
      }
    }
  }
}

/// Cases of functions of one argument, written shorter.
template <class In, class Out = In>
struct UnaryCase {
  In a;
  Out expected;
  int32_t status;
};
template <class In, class Out>
void check_special_values(const char* name, void (*function)(int32_t, const In*, Out*), In ordinary,
                          const std::vector<UnaryCase<In, Out>>& cases) {
  std::vector<SpecialCase<In, Out>> full;
  for (const auto& test : cases) full.push_back({test.a, In{}, test.expected, test.status});
  check_special_values<In, Out>(name, common_form(function), ordinary, In{}, full);
}

inline double from_bits(uint64_t x) { return std::bit_cast<double>(x); }
inline float from_bits(uint32_t x) { return std::bit_cast<float>(x); }

}  // namespace test
