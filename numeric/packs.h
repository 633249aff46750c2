// Packs: the values that a formula computes on.
//
// A formula is a template over its value type V and is written once for all of them: two doubles
// (Double2), four floats (Float4), or one double or float. So blocks, remaining elements and single
// elements agree bit for bit by construction. The signs + - * / work on every V, with a scalar of
// the same precision on either side; what the language has no sign for stands here.
// Bits are unsigned integers of the same shape and know + - & | ^ << >> too. Masks are the answers
// of comparisons. Tests go by encodings, so that a NaN raises no flag in them.
#pragma once

#include <emmintrin.h>

#include <array>
#include <bit>
#include <cstdint>
#include <cstring>
#include <limits>
#include <type_traits>

namespace ozr {

using Double2 = double __attribute__((vector_size(16)));
using Float4 = float __attribute__((vector_size(16)));

template <class V>
struct PackTraits;
template <>
struct PackTraits<double> {
  using Real = double;
  using Bits = uint64_t;
  using Mask = bool;
  static constexpr int lanes = 1;
};
template <>
struct PackTraits<float> {
  using Real = float;
  using Bits = uint32_t;
  using Mask = bool;
  static constexpr int lanes = 1;
};
template <>
struct PackTraits<Double2> {
  using Real = double;
  using Bits = uint64_t __attribute__((vector_size(16)));
  using Mask = int64_t __attribute__((vector_size(16)));
  static constexpr int lanes = 2;
};
template <>
struct PackTraits<Float4> {
  using Real = float;
  using Bits = uint32_t __attribute__((vector_size(16)));
  using Mask = int32_t __attribute__((vector_size(16)));
  static constexpr int lanes = 4;
};

template <class V>
using RealOf = typename PackTraits<V>::Real;
template <class V>
using BitsOf = typename PackTraits<V>::Bits;
template <class V>
using MaskOf = typename PackTraits<V>::Mask;
template <class V>
inline constexpr int lanes_of = PackTraits<V>::lanes;

/// The widest pack of a precision.
template <class Real>
using PackOf = std::conditional_t<std::is_same_v<Real, double>, Double2, Float4>;

// ---- Memory, lanes and bits ----

/// Arrays need no alignment, not even that of their elements.
template <class V>
inline V load(const RealOf<V>* from) {
  V x;
  std::memcpy(&x, from, sizeof x);
  return x;
}

template <class V>
inline void store(V x, RealOf<V>* to) {
  std::memcpy(to, &x, sizeof x);
}

/// The same value in every lane.
template <class V>
inline V all_lanes(RealOf<V> x) {
  if constexpr (lanes_of<V> == 1) return x;
  if constexpr (lanes_of<V> == 2) return V{x, x};
  if constexpr (lanes_of<V> == 4) return V{x, x, x, x};
}

/// One lane of values or bits.
template <class Pack>
inline auto lane_of(Pack x, int lane) {
  if constexpr (std::is_arithmetic_v<Pack>)
    return x;
  else
    return x[lane];
}
template <class V>
inline void set_lane(V& x, int lane, RealOf<V> value) {
  if constexpr (lanes_of<V> == 1)
    x = value;
  else
    x[lane] = value;
}

template <class V>
constexpr BitsOf<V> bits(V x) {
  return std::bit_cast<BitsOf<V>>(x);
}

template <class V>
constexpr V from_bits(BitsOf<V> x) {
  return std::bit_cast<V>(x);
}

/// The upper of two integers. Left to itself the compiler takes an instruction that waits for an
/// old value of the register that it writes: a loop of look-ups then takes up to half as long
/// again.
inline uint64_t upper(BitsOf<Double2> n) {
  return static_cast<uint64_t>(
      _mm_cvtsi128_si64(_mm_shuffle_epi32(std::bit_cast<__m128i>(n), 0xEE)));
}

// ---- Tables ----
//
// Each lane has its row. The numbers of the rows are taken apart, shifted and cut in the units for
// single integers, which packs leave idle.

inline std::array<uint32_t, 1> row_numbers(uint32_t n) { return {n}; }
inline std::array<uint64_t, 1> row_numbers(uint64_t n) { return {n}; }
inline std::array<uint64_t, 2> row_numbers(BitsOf<Double2> n) { return {n[0], upper(n)}; }
inline std::array<uint64_t, 4> row_numbers(BitsOf<Float4> n) {
  const auto pairs = std::bit_cast<BitsOf<Double2>>(n);
  const uint64_t low = pairs[0], high = upper(pairs);
  return {low & 0xFFFFFFFF, low >> 32, high & 0xFFFFFFFF, high >> 32};
}

/// The halves of four, for tables of doubles.
inline std::array<uint64_t, 2> row_numbers(std::array<uint64_t, 2> n) { return n; }

/// Row numbers that stand in some bits of each lane.
template <class Bits, int count, int first>
struct RowField {
  Bits bits;
};
template <int count, int first = 0, class Bits>
inline RowField<Bits, count, first> row_field(Bits n) {
  return {n};
}
template <class Bits, int count, int first>
inline auto row_numbers(RowField<Bits, count, first> field) {
  auto rows = row_numbers(field.bits);
#pragma GCC unroll 4
  for (auto& row : rows) row = row >> first & ((1u << count) - 1);
  return rows;
}

/// The same of two floats next to each other, whose formula goes on in double precision.
template <int count, int first>
struct PairField {
  uint64_t bits;
};
template <int count, int first>
inline std::array<uint64_t, 2> row_numbers(PairField<count, first> field) {
  constexpr uint64_t mask = (1u << count) - 1;
  return {field.bits >> first & mask, field.bits >> (32 + first) & mask};
}

/// The same rounded by the bit behind them: one row more than such numbers.
template <class Bits, int count, int first>
struct NearestRow {
  Bits bits;
};
template <class Bits, int count, int first>
inline auto row_numbers(NearestRow<Bits, count, first> nearest) {
  auto rows = row_numbers(RowField<Bits, count + 1, first - 1>{nearest.bits});
#pragma GCC unroll 4
  for (auto& row : rows) row = (row + 1) >> 1;
  return rows;
}

/// The table's entry at each lane's row: values, or bits that a formula puts together.
template <class V, class Row>
inline V look_up(const RealOf<V>* table, Row row) {
  const auto n = row_numbers(row);
  if constexpr (lanes_of<V> == 1) return table[n[0]];
  if constexpr (lanes_of<V> == 2) return V{table[n[0]], table[n[1]]};
  if constexpr (lanes_of<V> == 4) return V{table[n[0]], table[n[1]], table[n[2]], table[n[3]]};
}
template <class V, class Row>
inline BitsOf<V> look_up(const BitsOf<RealOf<V>>* table, Row row) {
  const auto n = row_numbers(row);
  if constexpr (lanes_of<V> == 1) return table[n[0]];
  if constexpr (lanes_of<V> == 2) return BitsOf<V>{table[n[0]], table[n[1]]};
  if constexpr (lanes_of<V> == 4)
    return BitsOf<V>{table[n[0]], table[n[1]], table[n[2]], table[n[3]]};
}

template <class V>
struct Pair {
  V first, second;
};

/// The same for a table of pairs.
template <class V, class Row>
inline Pair<V> look_up(const RealOf<V> (*table)[2], Row row) {
  const auto n = row_numbers(row);
  if constexpr (lanes_of<V> == 1) {
    return {table[n[0]][0], table[n[0]][1]};
  } else if constexpr (lanes_of<V> == 2) {
    const Double2 a = load<V>(table[n[0]]), b = load<V>(table[n[1]]);
    return {_mm_unpacklo_pd(a, b), _mm_unpackhi_pd(a, b)};
  } else {
    const RealOf<V>*a = table[n[0]], *b = table[n[1]], *c = table[n[2]], *d = table[n[3]];
    return {V{a[0], b[0], c[0], d[0]}, V{a[1], b[1], c[1], d[1]}};
  }
}

template <class V>
struct Triple {
  V first, second, third;
};

template <class V, class Row>
inline Triple<V> look_up(const RealOf<V> (*table)[3], Row row) {
  const auto n = row_numbers(row);
  if constexpr (lanes_of<V> == 1) {
    return {table[n[0]][0], table[n[0]][1], table[n[0]][2]};
  } else if constexpr (lanes_of<V> == 2) {
    const Double2 a = load<V>(table[n[0]]), b = load<V>(table[n[1]]);
    return {_mm_unpacklo_pd(a, b), _mm_unpackhi_pd(a, b), V{table[n[0]][2], table[n[1]][2]}};
  }
}

template <class V>
struct Quad {
  V first, second, third, fourth;
};

template <class V, class Row>
inline Quad<V> look_up(const RealOf<V> (*table)[4], Row row) {
  const auto n = row_numbers(row);
  if constexpr (lanes_of<V> == 1) {
    const auto& entries = table[n[0]];
    return {entries[0], entries[1], entries[2], entries[3]};
  } else if constexpr (lanes_of<V> == 2) {
    const RealOf<V>*a = table[n[0]], *b = table[n[1]];
    const Double2 a01 = load<V>(a), a23 = load<V>(a + 2), b01 = load<V>(b), b23 = load<V>(b + 2);
    return {_mm_unpacklo_pd(a01, b01), _mm_unpackhi_pd(a01, b01), _mm_unpacklo_pd(a23, b23),
            _mm_unpackhi_pd(a23, b23)};
  } else {
    __m128 r0 = load<V>(table[n[0]]), r1 = load<V>(table[n[1]]), r2 = load<V>(table[n[2]]),
           r3 = load<V>(table[n[3]]);
    _MM_TRANSPOSE4_PS(r0, r1, r2, r3);
    return {r0, r1, r2, r3};
  }
}

/// Each lane's row of a table of longer rows, whose columns are read when a formula comes to them:
/// all at once they would not fit the registers.
template <class V>
struct Rows {
  const RealOf<V>* of_lane[lanes_of<V>];
};

template <class V, int count, class Row>
inline Rows<V> rows_at(const RealOf<V> (*table)[count], Row row) {
  const auto n = row_numbers(row);
  if constexpr (lanes_of<V> == 1) return {{table[n[0]]}};
  if constexpr (lanes_of<V> == 2) return {{table[n[0]], table[n[1]]}};
}

template <class V>
inline Pair<V> columns_from(Rows<V> rows, int k) {
  if constexpr (lanes_of<V> == 1) {
    return {rows.of_lane[0][k], rows.of_lane[0][k + 1]};
  } else {
    const V a = load<V>(rows.of_lane[0] + k), b = load<V>(rows.of_lane[1] + k);
    return {_mm_unpacklo_pd(a, b), _mm_unpackhi_pd(a, b)};
  }
}

// ---- Masks ----

/// One bit for each lane, lane 0 lowest.
inline unsigned lane_bits(bool mask) { return mask; }
inline unsigned lane_bits(MaskOf<Double2> mask) {
  return static_cast<unsigned>(_mm_movemask_pd(std::bit_cast<__m128d>(mask)));
}
inline unsigned lane_bits(MaskOf<Float4> mask) {
  return static_cast<unsigned>(_mm_movemask_ps(std::bit_cast<__m128>(mask)));
}

inline bool any_lane(auto mask) { return lane_bits(mask) != 0; }
inline bool every_lane(bool mask) { return mask; }
inline bool every_lane(MaskOf<Double2> mask) { return lane_bits(mask) == 0b11; }
inline bool every_lane(MaskOf<Float4> mask) { return lane_bits(mask) == 0b1111; }

/// a | b and a & b for comparisons. With the signs themselves the compiler sometimes takes masks of
/// doubles apart, lane by lane.
inline bool either(bool a, bool b) { return a | b; }
inline MaskOf<Double2> either(MaskOf<Double2> a, MaskOf<Double2> b) {
  return std::bit_cast<MaskOf<Double2>>(
      _mm_or_pd(std::bit_cast<__m128d>(a), std::bit_cast<__m128d>(b)));
}
inline MaskOf<Float4> either(MaskOf<Float4> a, MaskOf<Float4> b) { return a | b; }

template <class Mask, class... More>
inline Mask either(Mask a, Mask b, Mask c, More... more) {
  return either(either(a, b), c, more...);
}
inline bool both(bool a, bool b) { return a & b; }
inline MaskOf<Double2> both(MaskOf<Double2> a, MaskOf<Double2> b) {
  return std::bit_cast<MaskOf<Double2>>(
      _mm_and_pd(std::bit_cast<__m128d>(a), std::bit_cast<__m128d>(b)));
}
inline MaskOf<Float4> both(MaskOf<Float4> a, MaskOf<Float4> b) { return a & b; }

template <class Mask, class... More>
inline Mask both(Mask a, Mask b, Mask c, More... more) {
  return both(both(a, b), c, more...);
}

/// Whether one of two is a NaN.
inline bool unordered(double a, double b) { return __builtin_isunordered(a, b); }
inline bool unordered(float a, float b) { return __builtin_isunordered(a, b); }
inline MaskOf<Double2> unordered(Double2 a, Double2 b) {
  return std::bit_cast<MaskOf<Double2>>(_mm_cmpunord_pd(a, b));
}
inline MaskOf<Float4> unordered(Float4 a, Float4 b) {
  return std::bit_cast<MaskOf<Float4>>(_mm_cmpunord_ps(a, b));
}

template <class V>
inline V select(MaskOf<V> mask, V yes, V no) {
  if constexpr (lanes_of<V> == 1) {
    return mask ? yes : no;
  } else {
    const auto chosen = std::bit_cast<BitsOf<V>>(mask);
    return from_bits<V>((bits(yes) & chosen) | (bits(no) & ~chosen));
  }
}

inline bool negated(bool mask) { return !mask; }
inline MaskOf<Double2> negated(MaskOf<Double2> mask) { return ~mask; }
inline MaskOf<Float4> negated(MaskOf<Float4> mask) { return ~mask; }

/// The integer 1 in the lanes of the mask, 0 in the others.
template <class V>
inline BitsOf<V> ones_where(MaskOf<V> mask) {
  if constexpr (lanes_of<V> == 1)
    return mask;
  else
    return BitsOf<V>{} - std::bit_cast<BitsOf<V>>(mask);
}

/// x where the mask is clear, +0 where it is set.
template <class V>
inline V zero_where(MaskOf<V> mask, V x) {
  return select(mask, V{}, x);
}

/// The smaller of two numbers; b when either is a NaN.
inline double smaller(double a, double b) { return a < b ? a : b; }
inline float smaller(float a, float b) { return a < b ? a : b; }
inline Double2 smaller(Double2 a, Double2 b) { return _mm_min_pd(a, b); }
inline Float4 smaller(Float4 a, Float4 b) { return _mm_min_ps(a, b); }
/// The larger; b when either is a NaN.
inline double larger(double a, double b) { return a > b ? a : b; }
inline float larger(float a, float b) { return a > b ? a : b; }
inline Double2 larger(Double2 a, Double2 b) { return _mm_max_pd(a, b); }
inline Float4 larger(Float4 a, Float4 b) { return _mm_max_ps(a, b); }

/// x where it isn't below a; a NaN stays.
template <class V>
inline V at_least(RealOf<V> a, V x) {
  return larger(all_lanes<V>(a), x);
}
template <class V>
inline V at_most(RealOf<V> b, V x) {
  return smaller(all_lanes<V>(b), x);
}

/// Comparison of small integers that are not negative, kept in the bits of floats.
template <class V>
inline MaskOf<V> above(BitsOf<V> n, int32_t limit) {
  if constexpr (lanes_of<V> == 1)
    return n > static_cast<uint32_t>(limit);
  else
    return std::bit_cast<MaskOf<V>>(n) > limit;
}

/// Exchanges a and b where the integer kept in the bits is odd, by the bits in which they differ:
/// of a single number's branch the processor would guess half wrong.
template <class V>
inline void exchange_where_odd(BitsOf<V> n, V& a, V& b) {
  const BitsOf<V> different = (bits(a) ^ bits(b)) & (BitsOf<V>{} - (n & 1));
  a = from_bits<V>(bits(a) ^ different);
  b = from_bits<V>(bits(b) ^ different);
}

// Tests go by the top of the encoding: the upper half of a double's, all of a float's, as a signed
// integer. Its order is that of the values from +0 over +infinity to the NaNs; everything with a
// sign is below 0.

template <class Real>
constexpr int32_t top_of(Real x) {
  return static_cast<int32_t>(bits(x) >> (sizeof(Real) * 8 - 32));
}

/// Applies a test of integers to the tops of all lanes of one or more packs.
template <class Test, class V, class... Packs>
inline MaskOf<V> test_tops(Test test, V x, Packs... more) {
  if constexpr (lanes_of<V> == 1) {
    return test(top_of(x), top_of(more)...);
  } else {
    const MaskOf<Float4> words =
        test(std::bit_cast<MaskOf<Float4>>(x), std::bit_cast<MaskOf<Float4>>(more)...);
    if constexpr (lanes_of<V> == 4) return words;
    if constexpr (lanes_of<V> == 2)
      return std::bit_cast<MaskOf<V>>(__builtin_shuffle(words, MaskOf<Float4>{1, 1, 3, 3}));
  }
}

/// How many of the packs `left` have a lower top than `right`, for each lane.
template <class V, class... Packs>
inline BitsOf<V> count_tops_below(V right, Packs... left) {
  if constexpr (lanes_of<V> == 1) {
    return ((top_of(left) < top_of(right)) + ...);
  } else {
    const auto words = std::bit_cast<MaskOf<Float4>>(right);
    const MaskOf<Float4> count = -((std::bit_cast<MaskOf<Float4>>(left) < words) + ...);
    if constexpr (lanes_of<V> == 4) return std::bit_cast<BitsOf<V>>(count);
    if constexpr (lanes_of<V> == 2) return std::bit_cast<BitsOf<V>>(count) >> 32;
  }
}

// The bounds of the following tests are numbers that are not negative. Of a double the lower half
// does not count: it is as good as a bound when the upper halves are the same. NaNs lie outside and
// above everything.

/// Whether tops lie outside, by one comparison of shifted numbers for both ends.
inline bool top_outside(int32_t top, int32_t first, int32_t last) {
  const auto shifted = static_cast<uint32_t>(top) - static_cast<uint32_t>(first);
  return shifted > static_cast<uint32_t>(last - first);
}
inline MaskOf<Float4> top_outside(MaskOf<Float4> tops, int32_t first, int32_t last) {
  constexpr uint32_t smallest = 0x80000000;
  const auto shifted = std::bit_cast<BitsOf<Float4>>(tops) + (smallest - first);
  const auto end = static_cast<int32_t>(smallest + (last - first));
  MaskOf<Float4> limit = {end, end, end, end};
  asm("" : "+x"(limit));  // or the compiler turns the comparison round, and the answer back again
  return std::bit_cast<MaskOf<Float4>>(shifted) > limit;
}

template <class V>
inline MaskOf<V> outside(V x, RealOf<V> lowest, RealOf<V> highest) {
  const int32_t first = top_of(lowest), last = top_of(highest);
  return test_tops([=](auto top) { return top_outside(top, first, last); }, x);
}

/// |x| >= limit
template <class V>
inline MaskOf<V> magnitude_from(V x, RealOf<V> limit) {
  const int32_t first = top_of(limit);
  return test_tops([=](auto top) { return (top & 0x7FFFFFFF) >= first; }, x);
}
/// |x| > limit
template <class V>
inline MaskOf<V> magnitude_above(V x, RealOf<V> limit) {
  const int32_t last = top_of(limit);
  return test_tops([=](auto top) { return (top & 0x7FFFFFFF) > last; }, x);
}

/// Subnormal floats, also under registers that take them for zeros.
template <class V>
inline MaskOf<V> subnormal_floats(V x) {
  static_assert(std::is_same_v<RealOf<V>, float>);
  const auto test = [](auto top) {
    const auto magnitude = top & 0x7FFFFFFF;
    return (magnitude != 0) & (magnitude < 0x00800000);
  };
  return test_tops(test, x);
}

enum class Zeros { outside, inside };

/// Whether any of two or four magnitudes lies outside. Zeros may count as inside.
template <Zeros zeros = Zeros::outside, class V, class... Packs>
inline MaskOf<V> any_magnitude_outside(RealOf<V> lowest, RealOf<V> highest, V x, V y,
                                       Packs... more) {
  const int32_t first = top_of(lowest), last = top_of(highest);
  const auto outside = [=](auto tops) { return top_outside(tops & 0x7FFFFFFF, first, last); };
  const auto either_outside = [=](V a, V b) {
    constexpr bool spares_zeros = zeros == Zeros::inside;
    if constexpr (lanes_of<V> == 1) {
      return (outside(top_of(a)) & !(spares_zeros && a == 0)) |
             (outside(top_of(b)) & !(spares_zeros && b == 0));
    } else if constexpr (lanes_of<V> == 4) {
      static_assert(!spares_zeros);
      return outside(std::bit_cast<MaskOf<V>>(a)) | outside(std::bit_cast<MaskOf<V>>(b));
    } else {
      // The upper halves of both packs fill one register.
      const auto tops = [](auto first, auto second) {
        return Float4(_mm_shuffle_ps(__m128(first), __m128(second), 0xDD));
      };
      const auto mask = outside(std::bit_cast<MaskOf<Float4>>(tops(a, b)));
      if constexpr (spares_zeros) return mask & ~MaskOf<Float4>(tops(a == V{}, b == V{}));
      return mask;
    }
  };
  auto mask = either_outside(x, y);
  if constexpr (sizeof...(more) != 0) mask |= either_outside(more...);
  if constexpr (lanes_of<V> == 2) {
    return std::bit_cast<MaskOf<V>>(__builtin_shuffle(mask, MaskOf<Float4>{0, 0, 1, 1}) |
                                    __builtin_shuffle(mask, MaskOf<Float4>{2, 2, 3, 3}));
  } else {
    return mask;
  }
}

template <class Real>
inline constexpr BitsOf<Real> sign_bit = ~(~BitsOf<Real>{0} >> 1);

template <class V>
constexpr V magnitude(V x) {
  return from_bits<V>(bits(x) & ~sign_bit<RealOf<V>>);
}

/// r with its sign flipped where the sign bit is set in sign.
template <class V>
inline V flip_sign(V r, BitsOf<V> sign) {
  return from_bits<V>(bits(r) ^ (sign & sign_bit<RealOf<V>>));
}

/// r with the sign bit of x set too.
template <class V>
inline V with_sign_of(V x, V r) {
  return from_bits<V>(bits(r) | (bits(x) & sign_bit<RealOf<V>>));
}

}  // namespace ozr
