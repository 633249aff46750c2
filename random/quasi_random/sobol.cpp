// The Sobol sequence.
//
// A dimension is given by a polynomial P over GF(2) of degree s and by s odd values m_0 ...
// m_(s-1), m_k below 2^(k+1). They go on as
//
//   m_k = m_(k-s) ^ XOR over the bits j < s of P of (m_(k-s+j) << (s-j))
//
// and the direction numbers are the binary fractions m_k / 2^(k+1). In dimension 0 every m_k is 1.
//
// Polynomials and values of dimensions 1 to 39: P. Bratley and B. L. Fox, Algorithm 659, 1988.
// Callers may bring their own, or ready direction numbers; then the dimension has no bound.
#include <algorithm>
#include <bit>

#include "random/quasi_random/point_sequence.h"
#include "random/quasi_random/polynomials.h"
#include "random/streams/chunks.h"
#include "random/streams/loaded_states.h"

namespace ozr {
namespace {

constexpr int32_t most_dimensions = 40;

/// The layout is that of saved streams.
struct SobolState : PointState {
  uint8_t reserved[32];
  uint32_t Point[most_dimensions];
  uint32_t Directions[most_dimensions][33];
  uint32_t DirectionsByBit[32][48];  // the same for readers that take all dimensions of one bit
};
static_assert(sizeof(SobolState) == 11648);

/// Streams with direction numbers of the caller keep them and the point in chunks.
inline PointSequence sequence_of(rsgStreamState* stream) {
  auto* state = reinterpret_cast<SobolState*>(stream);
  if (void* directions = find_data(stream, sobol_directions))
    if (void* point = find_data(stream, sobol_point))
      return {state, static_cast<uint32_t*>(point), static_cast<uint32_t*>(directions), 32};
  return sequence_in_state(state);
}

/// Where the direction numbers of a new stream come from.
struct Source {
  int32_t first;  // the dimension that the arrays begin with; those before have m_k = 1
  const uint32_t* polynomials;  // null: the values are the direction numbers
  const uint32_t* values;
  int64_t stride;  // words set aside for the values of one dimension
};
constexpr Source built_in = {1, sobol_polynomials, sobol_initial_values[0], 8};

int32_t degree(uint32_t polynomial) { return std::bit_width(polynomial) - 1; }

/// Whether every polynomial of the source finds its values.
bool is_complete(const Source& source, int32_t dimension) {
  if (source.polynomials == nullptr) return true;
  for (int32_t d = source.first; d < dimension; ++d) {
    const int32_t s = degree(source.polynomials[d - source.first]);
    if (s < 1 || s > source.stride) return false;
  }
  return true;
}

void compute_directions(const Source& source, int32_t d, uint32_t* v) {
  const int64_t row = d - source.first;
  if (source.polynomials == nullptr) {
    std::copy_n(source.values + row * source.stride, 32, v);
    return;
  }
  if (row < 0) {
    std::fill_n(v, 32, 1);
  } else {
    const uint32_t polynomial = source.polynomials[row];
    const int32_t s = degree(polynomial);
    std::copy_n(source.values + row * source.stride, s, v);
    for (int32_t k = s; k < 32; ++k) {
      v[k] = v[k - s];
      for (int32_t j = 0; j < s; ++j)
        if (polynomial >> j & 1) v[k] ^= v[k - s + j] << (s - j);
    }
  }
  for (int32_t k = 0; k < 32; ++k) v[k] <<= 31 - k;
}

/// Also fills the table by bit, in rows of the given length.
void fill(const PointSequence& sequence, const Source& source, int32_t dimension, uint32_t* by_bit,
          int64_t row_length) {
  for (int64_t d = 0; d < dimension; ++d) {
    uint32_t* v = sequence.directions + d * sequence.stride;
    compute_directions(source, static_cast<int32_t>(d), v);
    for (int32_t k = 0; k < 32; ++k) by_bit[k * row_length + d] = v[k];
  }
  start(sequence, dimension);
}

int32_t create_in_state(SobolState* state, const Source& source, int32_t dimension) {
  if (!is_complete(source, dimension)) return RSG_BAD_ARGUMENT;
  fill(sequence_in_state(state), source, dimension, state->DirectionsByBit[0], 48);
  return 0;
}

int32_t create_in_chunks(SobolState* state, const Source& source, int32_t dimension) {
  // Behind the direction numbers stand the same by bit, in rows that begin on cache lines.
  const int64_t size = int64_t{256} * dimension + 8192 - 512 * (dimension % 16);
  if (size > UINT32_MAX || !is_complete(source, dimension)) return RSG_BAD_ARGUMENT;

  rsgStreamState* stream = &state->stream;
  auto* directions = static_cast<uint32_t*>(new_chunk_data(static_cast<uint32_t>(size)));
  uint64_t key[2];
  __rsgGenerateNewGlobalRODataTableEntryId(key, directions);
  int32_t status =
      hand_over(stream, sobol_directions, key, directions, static_cast<uint32_t>(size));
  if (status < 0) return status;
  const auto point_size = static_cast<uint32_t>(4 * dimension);
  auto* point = static_cast<uint32_t*>(new_chunk_data(point_size));
  status = hand_over(stream, sobol_point, nullptr, point, point_size);
  if (status < 0) return status;

  fill({state, point, directions, 32}, source, dimension, directions + int64_t{32} * dimension,
       dimension / 16 * 16 + 16);
  return 0;
}

/// The parameters are the dimension, 1 when data of the caller follows, an option, and the data.
/// Without data that is usable the built-in tables serve, with one dimension when they lack the
/// wanted one.
int32_t create(SobolState* state, int32_t n, const uint32_t* params) {
  const int32_t dimension = n > 0 ? static_cast<int32_t>(params[0]) : 1;
  if (n >= 4 && dimension >= 1 && params[1] == 1) {
    const uint32_t option = params[2];
    const auto words = static_cast<uint64_t>(n);
    const int32_t first = option == RSG_POLYNOMIALS_AND_VALUES_FROM_FIRST ? 0 : 1;
    const uint64_t described = dimension - first;  // dimensions that the caller's data are for
    const bool fits_state = dimension <= most_dimensions;
    if (option == RSG_POLYNOMIALS && fits_state && words >= described + 3)
      return create_in_state(state, {first, params + 3, built_in.values, built_in.stride},
                             dimension);
    if (option == RSG_INITIAL_VALUES && fits_state && words >= described * params[3] + 4)
      return create_in_state(state, {first, built_in.polynomials, params + 4, params[3]},
                             dimension);
    if ((option == RSG_POLYNOMIALS_AND_VALUES || option == RSG_POLYNOMIALS_AND_VALUES_FROM_FIRST) &&
        words >= described + 4) {
      const uint32_t stride = params[3 + described];
      const Source source = {first, params + 3, params + 4 + described, stride};
      if (words >= described * (uint64_t{stride} + 1) + 4)
        return create_in_chunks(state, source, dimension);
    }
    if (option == RSG_DIRECTION_NUMBERS && words >= uint64_t{32} * dimension + 3)
      return create_in_chunks(state, {0, nullptr, params + 3, 32}, dimension);
  }
  const bool known = dimension >= 1 && dimension <= most_dimensions;
  return create_in_state(state, built_in, known ? dimension : 1);
}

}  // namespace

bool check_sobol(rsgStreamState* stream) {
  const rsgChunk* directions = find_chunk(stream, sobol_directions);
  const rsgChunk* point = find_chunk(stream, sobol_point);
  const PointState* state = sequence_of(stream).state;
  const int64_t dimension = state->Dimension;
  const bool fits = directions == nullptr || point == nullptr
                        ? dimension <= most_dimensions
                        : directions->size >= 128 * dimension && point->size >= 4 * dimension;
  return fits && is_sound(*state);
}

}  // namespace ozr

int32_t __rsgBRngSobolInitStream(int32_t method, rsgStreamState* stream, int32_t n,
                                 const uint32_t* params) {
  if (method == RSG_INIT_SEED)
    return ozr::create(reinterpret_cast<ozr::SobolState*>(stream), n, params);
  return ozr::move_sequence(method, ozr::sequence_of(stream), n, params);
}

int32_t __rsgdBRngSobol(rsgStreamState* stream, int32_t n, double* r, double a, double b) {
  return ozr::next(ozr::sequence_of(stream), n, r, a, b);
}
int32_t __rsgsBRngSobol(rsgStreamState* stream, int32_t n, float* r, float a, float b) {
  return ozr::next(ozr::sequence_of(stream), n, r, a, b);
}
int32_t __rsgiBRngSobol(rsgStreamState* stream, int32_t n, uint32_t* r) {
  return ozr::next(ozr::sequence_of(stream), n, r);
}
