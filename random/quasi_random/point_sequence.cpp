/*
 * Delivers the points of a digital sequence in Gray code order: a coordinate is the XOR of some
 * direction numbers, and the step to the next point changes one of them. With no dimension
 * selected, the point array holds the coordinates of point number Count, and Remaining tells how
 * many of them are still to be delivered, 0 meaning that the point has not been begun. start()
 * sets up this state, deliver() reads and advances it, and move_sequence() changes it to select a
 * dimension or to skip.
 */
#include "random/quasi_random/point_sequence.h"

#include <algorithm>
#include <bit>
#include <iterator>

#include "random/streams/generators/generator.h"

namespace ozr {
namespace {

constexpr uint32_t last_point = UINT32_MAX;

// Neighbouring counts give codes that differ in one bit: 3 gives 2 and 4 gives 6.
constexpr uint32_t gray_code(uint32_t c) { return c ^ (c >> 1); }

/// The XOR of a dimension's direction numbers over the given bits.
uint32_t coordinate(const uint32_t* directions, uint32_t bits) {
  uint32_t x = 0;
  // Each round clears the lowest set bit, so bits = 6 gives directions[1] ^ directions[2].
  for (; bits != 0; bits &= bits - 1) x ^= directions[std::countr_zero(bits)];
  return x;
}

/// Delivers whole points of the given dimension and moves on behind each. The answer is the end of
/// the results.
uint32_t* whole_points(uint32_t& count, int32_t dimension, uint32_t* point,
                       const uint32_t* directions, int32_t stride, int32_t n, uint32_t* r) {
  while (n >= dimension) {
    const uint32_t* v = directions;
    if (count % 4 == 0 && n >= int64_t{4} * dimension) {
      // From here on the Gray code changes in bit 0, 1, 0 and a higher one.
      const int last = std::countr_one(count + 3);
      uint32_t *const r1 = r + dimension, *const r2 = r1 + dimension, *const r3 = r2 + dimension;
      for (int32_t d = 0; d < dimension; ++d, v += stride) {
        // For count 4 the Gray codes run 6, 7, 5, 4, 12: bits 0, 1, 0 and 3 change, and last is
        // countr_one(7) = 3.
        const uint32_t x = point[d], v0 = v[0], x1 = x ^ v0, x2 = x1 ^ v[1], x3 = x2 ^ v0;
        point[d] = x3 ^ v[last];
        r[d] = x, r1[d] = x1, r2[d] = x2, r3[d] = x3;
      }
      count += 4;
      n -= 4 * dimension;
      r = r3 + dimension;
    } else {
      // The lowest zero bit of the old count is the one that changes in the Gray code: for 5 it is
      // bit 1.
      v += std::countr_one(count++);
      for (int32_t d = 0; d < dimension; ++d, v += stride) {
        r[d] = point[d];
        point[d] ^= *v;
      }
      n -= dimension;
      r += dimension;
    }
  }
  return r;
}

int32_t select_dimension(const PointSequence& sequence, int32_t streams, uint32_t k) {
  PointState& state = *sequence.state;
  if (streams != RSG_ONE_DIMENSION || k >= static_cast<uint32_t>(state.Dimension))
    return RSG_NO_LEAPFROG;
  if (state.SelectedDimension == static_cast<int32_t>(k)) return 0;

  const uint32_t* directions = sequence.directions + static_cast<int64_t>(k) * sequence.stride;
  // With 3 dimensions and Remaining 1, coordinates 0 and 1 are delivered and go on with the next
  // point, while 2 is still to come and keeps its place.
  const bool delivered = state.Remaining != 0 && k < state.Dimension - state.Remaining;
  // A dimension selected before has left the coordinates of the others behind. From the last point
  // on there is nothing more to come.
  if ((state.SelectedDimension != -1 || delivered) && state.Count != last_point)
    sequence.point[k] = coordinate(directions, gray_code(++state.Count));
  state.Remaining = 0;
  state.SelectedDimension = static_cast<int32_t>(k);
  return 0;
}

/// Skips numbers of the sequence of all dimensions, whichever is selected.
int32_t skip(const PointSequence& sequence, uint64_t numbers) {
  PointState& state = *sequence.state;
  const auto dimension = static_cast<uint32_t>(state.Dimension);
  if (dimension == 0) return RSG_NO_SKIP_AHEAD;
  const uint64_t whole = numbers / dimension;
  // The first test keeps the sum from wrapping. Completing a begun point below can add one more
  // point, so the new count is at most last_point and still fits.
  if (whole >= last_point || state.Count + whole >= last_point) return RSG_NO_SKIP_AHEAD;
  if (numbers < state.Remaining) {
    state.Remaining -= static_cast<uint32_t>(numbers);
    return 0;
  }
  // From the beginning of the current point.
  if (state.Remaining != 0) numbers += dimension - state.Remaining;
  // With 3 dimensions and Remaining 1, skipping 5 makes numbers 7: two points on, one coordinate
  // delivered, Remaining 2.
  const auto count = static_cast<uint32_t>(state.Count + numbers / dimension);
  const uint32_t changes = gray_code(state.Count) ^ gray_code(count);
  for (uint32_t d = 0; d < dimension; ++d)
    sequence.point[d] ^= coordinate(sequence.directions + int64_t{d} * sequence.stride, changes);
  const auto delivered = static_cast<uint32_t>(numbers % dimension);
  state.Count = count;
  state.Remaining = delivered == 0 ? 0 : dimension - delivered;
  return 0;
}

}  // namespace

void start(const PointSequence& sequence, int32_t dimension) {
  // The Gray code of 1 is bit 0 alone, so point 1 consists of the first direction numbers. Point
  // 0, all zeros, is left out.
  for (int64_t d = 0; d < dimension; ++d)
    sequence.point[d] = sequence.directions[d * sequence.stride];
  sequence.state->Count = 1;
  sequence.state->Dimension = dimension;
  sequence.state->SelectedDimension = -1;
  sequence.state->Remaining = 0;
}

int32_t move_sequence(int32_t method, const PointSequence& sequence, int32_t n,
                      const uint32_t* params) {
  if (method == RSG_INIT_LEAPFROG) return select_dimension(sequence, n, params[0]);
  if (method != RSG_INIT_SKIP_AHEAD) return RSG_BAD_INIT_METHOD;
  if (n < 1) return RSG_NO_SKIP_AHEAD;
  return skip(sequence, skipped_numbers(params));
}

// The end of a request may lie within a point.
void deliver(const PointSequence& sequence, int32_t n, uint32_t* r) {
  const auto [state, point, directions, stride] = sequence;
  // Only the selected coordinate moves on with Count; the others go stale until select_dimension()
  // computes them anew.
  if (const int64_t k = state->SelectedDimension; k != -1) {
    whole_points(state->Count, 1, point + k, directions + k * stride, stride, n, r);
    return;
  }
  const int32_t dimension = state->Dimension;
  const uint32_t* const end = r + std::max(n, 0);
  if (state->Remaining != 0 && n > 0) {
    const auto remaining = static_cast<int32_t>(state->Remaining);
    const int32_t count = std::min(n, remaining);
    r = std::copy_n(point + dimension - remaining, count, r);
    state->Remaining -= static_cast<uint32_t>(count);
    // The point is still open, so Count and the coordinates must stay for the next call.
    if (state->Remaining != 0) return;
    move_on(sequence);
  }
  r = whole_points(state->Count, dimension, point, directions, stride,
                   static_cast<int32_t>(end - r), r);
  if (r == end) return;
  const auto begun = static_cast<int32_t>(end - r);
  // The point stays in place and Count unchanged: for 3 dimensions, 7 numbers from a fresh point
  // are two whole points and one coordinate, leaving Remaining 2.
  std::copy_n(point, begun, r);
  state->Remaining = static_cast<uint32_t>(dimension - begun);
}

template <class Real>
void deliver(const PointSequence& sequence, int32_t n, Real* r, double a, double step) {
  uint32_t words[1024];
  // A batch may end within a point, since Remaining carries the position over to the next one.
  for (int32_t count; n > 0; n -= count, r += count) {
    count = std::min<int32_t>(n, std::size(words));
    deliver(sequence, count, words);
    scale_words(count, words, r, step, a);
  }
}
template void deliver(const PointSequence&, int32_t, float*, double, double);
template void deliver(const PointSequence&, int32_t, double*, double, double);

}  // namespace ozr
