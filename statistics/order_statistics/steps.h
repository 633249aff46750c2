// Selection among many numbers by 16-bit integers.
//
// Stairs of equal steps lead through the numbers: what stands on a lower step is smaller. Eight
// steps fit a pack, so that to count those below one takes a tenth of the time that it takes to
// move numbers about. A few counts lead to the steps on which a rank lies, and only the numbers
// there are looked at themselves.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <limits>

#include "numeric/loops.h"
#include "numeric/sorting.h"

namespace ozr {

/// Where a rank may stand, and how fast the steps go up there while the order goes from 0 to 1.
struct Guess {
  double step, steps_per_order;

  /// The same for the distances from the median, where this is the guess of it: as if the numbers
  /// were normal.
  Guess of_deviation() const { return {steps_per_order * 0.27, steps_per_order * 0.63}; }
};

/// What stands at `middle` is on step 0. Farther out than the integers reach, steps are all the
/// same.
template <class T>
struct Stairs {
  T middle, steps_per_unit;
  double middle_order, steps_per_order;

  /// The formula for the height of a number, in steps. Numbers are held within reach before it
  /// computes with them: none overflows, which callers may have made a trap.
  auto height() const {
    const T reach = 40000 / steps_per_unit, lowest = middle - reach, highest = middle + reach;
    return [=, *this]<class V>(V x) {
      return V((at_least(lowest, at_most(highest, x)) - middle) * steps_per_unit);
    };
  }
  int step_of(T x) const { return truncate(height()(x)); }
  Guess guess(double order) const {
    return {(order - middle_order) * steps_per_order, steps_per_order};
  }
};

/// Stairs on which most numbers between two orders have steps of their own, by a small sample.
/// `values` gives the numbers from place i on, as many as its first argument holds.
template <class T, class Values>
Stairs<T> stairs_between(T low_order, T high_order, int64_t n, Values values) {
  constexpr int size = 16, steps = 8192;
  T sample[size], sorted[size] = {};
  for (int i = 0; i < size; ++i) sample[i] = values(T(), i * (n / size));
  sort_few(sample, size, sorted);
  const int first = std::max(static_cast<int>(low_order * size) - size / 4, 0);
  const int last = std::min(static_cast<int>(high_order * size) + size / 4, size) - 1;
  // Neither equal numbers nor huge ones may divide by 0 or overflow.
  using Limits = std::numeric_limits<T>;
  constexpr T huge = Limits::max() / 32;
  const T low = std::clamp(sorted[first], -huge, huge) / 2;
  const T high = std::clamp(sorted[last], -huge, huge) / 2;
  const T middle = low + high;
  const T half =
      std::max({high - low, magnitude(middle) * Limits::epsilon(), Limits::min() * steps});
  return {middle, steps / 2 / half, (first + last + 1) / (2.0 * size),
          static_cast<double>(steps * size / (last - first))};
}

using EightSteps = int16_t __attribute__((vector_size(16)));

inline EightSteps load_steps(const int16_t* steps) {
  EightSteps eight;
  std::memcpy(&eight, steps, sizeof eight);
  return eight;
}

/// False where there are NaNs.
template <class T, class Values>
bool write_steps(int64_t n, const Stairs<T>& stairs, Values values, int16_t* steps) {
  using Integers = MaskOf<Float4>;
  constexpr int32_t no_integer = std::numeric_limits<int32_t>::min();
  const auto height = stairs.height();
  const auto four = [=](int64_t i) {
    if constexpr (sizeof(T) == 4)
      return _mm_cvttps_epi32(height(values(Float4(), i)));
    else
      return _mm_unpacklo_epi64(_mm_cvttpd_epi32(height(values(Double2(), i))),
                                _mm_cvttpd_epi32(height(values(Double2(), i + 2))));
  };
  Integers missing = {};
  int64_t i = 0;
  for (; i + 8 <= n; i += 8) {
    const __m128i low = four(i), high = four(i + 4);
    missing |= (Integers(low) == no_integer) | (Integers(high) == no_integer);
    _mm_storeu_si128(reinterpret_cast<__m128i*>(steps + i), _mm_packs_epi32(low, high));
  }
  bool complete = !any_lane(missing);
  for (; i < n; ++i) {
    const int32_t step = truncate(height(values(T(), i)));
    complete &= step != no_integer;
    steps[i] = static_cast<int16_t>(std::clamp(step, -32768, 32767));
  }
  return complete;
}

/// How many steps are lower than this one.
inline int64_t count_below(int64_t n, const int16_t* steps, int step) {
  constexpr int64_t stretch = 16 * 32767;  // for which the counters of the lanes are wide enough
  const EightSteps bound = EightSteps{} + static_cast<int16_t>(step);
  int64_t count = 0, i = 0;
  while (i + 16 <= n) {
    EightSteps even = {}, odd = {};  // less one for each
    for (const int64_t end = std::min(i + stretch, n); i + 16 <= end; i += 16) {
      even += load_steps(steps + i) < bound;
      odd += load_steps(steps + i + 8) < bound;
    }
    const __m128i minus_one = _mm_set1_epi16(-1);
    const auto sums = MaskOf<Float4>(_mm_add_epi32(_mm_madd_epi16(__m128i(even), minus_one),
                                                   _mm_madd_epi16(__m128i(odd), minus_one)));
    count += int64_t{sums[0]} + sums[1] + sums[2] + sums[3];
  }
  for (; i < n; ++i) count += steps[i] < step;
  return count;
}

/// The lowest step that is not below this one.
inline int lowest_from(int64_t n, const int16_t* steps, int step) {
  const EightSteps bound = EightSteps{} + static_cast<int16_t>(step);
  const EightSteps highest = EightSteps{} + int16_t{32767};
  EightSteps lanes = highest;
  int64_t i = 0;
  for (; i + 8 <= n; i += 8) {
    const EightSteps eight = load_steps(steps + i);
    lanes = EightSteps(_mm_min_epi16(__m128i(lanes), __m128i(eight < bound ? highest : eight)));
  }
  int lowest = 32767;
  for (int lane = 0; lane < 8; ++lane) lowest = std::min<int>(lowest, lanes[lane]);
  for (; i < n; ++i)
    if (steps[i] >= step) lowest = std::min<int>(lowest, steps[i]);
  return lowest;
}

/// The steps from `first` to before `end`, how many numbers stand there, and how many below.
struct Landing {
  int first, end;
  int64_t below, count;
};

/// A landing with few numbers, or with a single step, on which the number of this rank stands.
inline Landing find_landing(const Guess& first_guess, int64_t n, const int16_t* steps,
                            int64_t rank) {
  constexpr int64_t few = 12;
  double steps_per_number = first_guess.steps_per_order / static_cast<double>(n);
  int guess = static_cast<int>(first_guess.step);
  Landing at{-32768, 32768, 0, n};
  for (int counts = 1; at.count > few && at.end - at.first > 1; ++counts) {
    guess = std::clamp(guess, at.first + 1, at.end - 1);
    const int64_t below = count_below(n, steps, guess);
    if (below <= rank)
      at.count -= below - at.below, at.below = below, at.first = guess;
    else
      at.count = below - at.below, at.end = guess;

    // From the nearer end goes the next guess, and a little beyond the rank, so that this becomes
    // the other end. Numbers that crowd on few steps are found by halves.
    const int64_t left = rank - at.below, right = at.count - left;
    const bool knows_first = at.below > 0, knows_end = at.below + at.count < n;
    if (knows_first && knows_end)
      steps_per_number = static_cast<double>(at.end - at.first) / static_cast<double>(at.count);
    const auto steps_beyond = [=](int64_t distance) {
      const auto d = static_cast<double>(distance);
      return 1 + static_cast<int>((d + __builtin_sqrt(d) + 1) * steps_per_number);
    };
    if (counts > 6 || !(knows_first || knows_end))
      guess = (at.first + at.end) / 2;
    else if (knows_first && (left < right || !knows_end))
      guess = at.first + steps_beyond(left);
    else
      guess = at.end - steps_beyond(right);
  }
  return at;
}

/// Copies the numbers that stand on a landing when this has grown by the margin at both ends, and
/// puts right how many are below. Returns how many there are; `room` has room for all.
template <class T, class Values>
int64_t copy_landing(Landing& at, int margin, int64_t n, const int16_t* steps, Values values,
                     T* room) {
  const int inner = at.first;
  at.first = std::max(at.first - margin, -32768), at.end = std::min(at.end + margin, 32768);
  const EightSteps low = EightSteps{} + static_cast<int16_t>(at.first);
  const EightSteps high = EightSteps{} + static_cast<int16_t>(at.end - 1);
  const auto outside = [=](const int16_t* from) {
    const EightSteps eight = load_steps(from);
    return __m128i((eight < low) | (eight > high));
  };
  int64_t count = 0, i = 0;
  const auto copy = [&](int64_t k) {
    room[count++] = values(T(), k);
    at.below -= steps[k] < inner;
  };
  for (; i + 16 <= n; i += 16) {
    unsigned inside =
        _mm_movemask_epi8(_mm_packs_epi16(outside(steps + i), outside(steps + i + 8))) ^ 0xFFFF;
    for (; inside != 0; inside &= inside - 1) copy(i + __builtin_ctz(inside));
  }
  for (; i < n; ++i)
    if (steps[i] >= at.first && steps[i] < at.end) copy(i);
  return count;
}

/// The steps of sums or, where the sign is -1, of differences: right but for two steps.
template <int sign>
void add_steps(int64_t n, const int16_t* x, const int16_t* y, int16_t* sums) {
  int64_t i = 0;
  for (; i + 8 <= n; i += 8) {
    const EightSteps a = load_steps(x + i), b = load_steps(y + i), eight = sign > 0 ? a + b : a - b;
    std::memcpy(sums + i, &eight, sizeof eight);
  }
  for (; i < n; ++i) sums[i] = static_cast<int16_t>(x[i] + sign * y[i]);
}

/// Makes of steps their distances from one of them, as far as the integers reach.
inline void fold_steps(int64_t n, int16_t* steps, int centre) {
  const __m128i centres = _mm_set1_epi16(static_cast<int16_t>(centre));
  int64_t i = 0;
  for (; i + 8 <= n; i += 8) {
    const auto place = reinterpret_cast<__m128i*>(steps + i);
    const __m128i eight = _mm_loadu_si128(place);
    _mm_storeu_si128(place,
                     _mm_subs_epi16(_mm_max_epi16(eight, centres), _mm_min_epi16(eight, centres)));
  }
  for (; i < n; ++i) steps[i] = static_cast<int16_t>(std::min(std::abs(steps[i] - centre), 32767));
}

}  // namespace ozr
