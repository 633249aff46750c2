// Low-discrepancy sequences in Gray-code order, as the Sobol and the Niederreiter generator make
// them.
//
// Dimension d has 32 direction numbers v[d][k], binary fractions of 32 bits. Point c = 1, 2, ...
// has the coordinate
//
//   x_d(c) = XOR of v[d][k] over the bits k of the Gray code g(c) = c ^ (c >> 1).
//
// From c to c + 1 the Gray code changes in one bit, that of the lowest zero of c, so that each
// coordinate takes one XOR. The numbers of a stream are the coordinates, point by point.
#pragma once

#include <bit>
#include <cstdint>

#include "ozr_random.h"
#include "random/scaling.h"

namespace ozr {

/// What the states of both generators begin with. The layout is that of saved streams.
struct PointState {
  rsgStreamState stream;
  uint32_t Count;             // the number of the current point
  int32_t Dimension;          // how many coordinates a point has
  int32_t SelectedDimension;  // the only one that is delivered, or -1 for all
  uint32_t Remaining;         // coordinates of the current point still to come, unless it is whole
};

/// Whether dimension and place in the point are possible, as far as the state tells.
inline bool is_sound(const PointState& state) {
  return state.Dimension >= 1 && state.SelectedDimension >= -1 &&
         state.SelectedDimension < state.Dimension &&
         state.Remaining < static_cast<uint32_t>(state.Dimension);
}

/// A stream's sequence, wherever its numbers are kept.
struct PointSequence {
  PointState* state;
  uint32_t* point;       // the current point, by dimension
  uint32_t* directions;  // v[d][k] at d * stride + k
  int32_t stride;
};

/// The sequence of a state that holds the numbers itself. Its rows have a word to spare.
template <class State>
PointSequence sequence_in_state(State* state) {
  return {state, state->Point, state->Directions[0], 33};
}

/// Makes point 1 the current one.
void start(const PointSequence& sequence, int32_t dimension);

/// The initialisation entry's methods 1 and 2: selects one dimension for good, or skips numbers.
int32_t move_sequence(int32_t method, const PointSequence& sequence, int32_t n,
                      const uint32_t* params);

/// Points and numbers are counted alike, so that no coordinate of the last point is ever needed. A
/// stream whose creation failed has no dimension, and no numbers.
inline bool reaches(const PointSequence& sequence, int32_t n) {
  const PointState& state = *sequence.state;
  return state.Dimension > 0 && int64_t{state.Count} + n <= UINT32_MAX;
}

/// Makes the point behind the current one the current one.
inline void move_on(const PointSequence& sequence) {
  const auto [state, point, directions, stride] = sequence;
  const uint32_t* change = directions + std::countr_one(state->Count++);
  const int64_t dimension = state->Dimension;
  for (int64_t d = 0; d < dimension; ++d) point[d] ^= change[d * stride];
}

/// The next n coordinates as they are, or as numbers from a on in steps of the given size.
void deliver(const PointSequence& sequence, int32_t n, uint32_t* r);
template <class Real>
void deliver(const PointSequence& sequence, int32_t n, Real* r, double a, double step);

/// The next n coordinates. The status is RSG_SEQUENCE_ENDS when the sequence doesn't reach so far;
/// then nothing is written.
inline int32_t next(const PointSequence& sequence, int32_t n, uint32_t* r) {
  if (!reaches(sequence, n)) return RSG_SEQUENCE_ENDS;
  deliver(sequence, n, r);
  return 0;
}

/// The same as numbers from a to b.
template <class Real>
inline int32_t next(const PointSequence& sequence, int32_t n, Real* r, Real a, Real b) {
  if (!reaches(sequence, n)) return RSG_SEQUENCE_ENDS;
  const double step = static_cast<double>(b - a) * 0x1p-32;
  const PointState& state = *sequence.state;
  if (n == state.Dimension && state.Remaining == 0 && state.SelectedDimension == -1) {
    // Many programs ask for one point at a time: it is converted where it lies.
    scale_words(n, sequence.point, r, step, a);
    move_on(sequence);
  } else {
    deliver(sequence, n, r, a, step);
  }
  return 0;
}

}  // namespace ozr
