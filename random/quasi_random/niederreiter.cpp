// The Niederreiter sequence in base 2.
//
// A dimension is given by a polynomial p over GF(2) of degree e. Every e-th digit begins with the
// next power B = p^i; its degree is m. The digits of the direction numbers are runs of a bit
// sequence V that B generates, V_r = XOR of V_(r-m+i) over the bits i < m of B:
//
//   digit j of v[k] = V_(u+k), u = j mod e,
//
// with V_0 ... V_(m-1) zeros up to the degree of the power before, and ones from there. After
// P. Bratley, B. L. Fox and H. Niederreiter, Algorithm 738, 1994, every free choice taken as 1.
#include <algorithm>
#include <bit>

#include "random/quasi_random/point_sequence.h"
#include "random/quasi_random/polynomials.h"
#include "random/streams/chunks.h"
#include "random/streams/loaded_states.h"

namespace ozr {
namespace {

constexpr int32_t most_dimensions = 318;

/// The layout is that of saved streams.
struct NiederreiterState : PointState {
  uint32_t Point[most_dimensions];
  uint32_t Directions[most_dimensions][33];
};
static_assert(sizeof(NiederreiterState) == 43280);

/// A chunk holds more dimensions than the state can: all direction numbers, then the point.
PointSequence sequence_in_chunk(PointState* state, uint32_t* chunk, int32_t dimension) {
  return {state, chunk + int64_t{32} * dimension, chunk, 32};
}

PointSequence sequence_of(rsgStreamState* stream) {
  auto* state = reinterpret_cast<NiederreiterState*>(stream);
  auto* chunk = static_cast<uint32_t*>(find_data(stream, niederreiter_sequence));
  if (chunk != nullptr) return sequence_in_chunk(state, chunk, state->Dimension);
  return sequence_in_state(state);
}

uint32_t product(uint32_t a, uint32_t b) {
  uint32_t sum = 0;
  for (; b != 0; b &= b - 1) sum ^= a << std::countr_zero(b);
  return sum;
}

/// Whether the number of ones is odd.
bool parity(uint64_t bits) { return __builtin_parityll(bits); }

void compute_directions(uint32_t polynomial, uint32_t* v) {
  const int32_t e = std::bit_width(polynomial) - 1;
  std::fill_n(v, 32, 0);
  uint32_t power = 1;  // B, without the terms from x^32 on
  uint64_t bits = 0;   // V_0 in bit 0
  for (int32_t digit = 0, m = 0; digit < 32; ++digit) {
    const int32_t u = digit % e;
    if (u == 0) {
      const int32_t before = m;
      power = product(power, polynomial);
      m = before + e;
      bits = (uint64_t{1} << m) - (uint64_t{1} << before);
      const uint64_t terms = power & ((uint64_t{1} << m) - 1);
      for (int32_t r = m; r <= e + 30; ++r) bits |= uint64_t{parity(bits >> (r - m) & terms)} << r;
    }
    for (int32_t k = 0; k < 32; ++k)
      v[k] |= static_cast<uint32_t>(bits >> (u + k) & 1) << (31 - digit);
  }
}

/// The data are polynomials, or direction numbers to be used as they are.
int32_t fill(const PointSequence& sequence, int32_t dimension, const uint32_t* data, bool ready) {
  for (int64_t d = 0; d < dimension; ++d) {
    uint32_t* v = sequence.directions + d * sequence.stride;
    if (ready) {
      std::copy_n(data + d * 32, 32, v);
    } else {
      compute_directions(data[d], v);
    }
  }
  start(sequence, dimension);
  return 0;
}

/// The parameters are the dimension, 1 when data of the caller follows, an option, and the data.
/// Without data that is usable the built-in polynomials serve, with one dimension when they lack
/// the wanted one.
int32_t create(NiederreiterState* state, int32_t n, const uint32_t* params) {
  const int32_t dimension = n > 0 ? static_cast<int32_t>(params[0]) : 1;
  const PointSequence in_state = sequence_in_state(state);
  if (n >= 3 && dimension >= 1 && params[1] == 1) {
    const uint32_t* data = params + 3;
    const int64_t words = n - 3;
    const bool polynomials = params[2] == RSG_POLYNOMIALS && words >= dimension;
    const bool ready = params[2] == RSG_DIRECTION_NUMBERS && words >= int64_t{32} * dimension;
    if (polynomials || ready) {
      const int64_t size = int64_t{4} * 33 * dimension;
      const auto is_constant = [](uint32_t polynomial) { return polynomial < 2; };
      if (size > UINT32_MAX || (polynomials && std::any_of(data, data + dimension, is_constant)))
        return RSG_BAD_ARGUMENT;
      if (dimension <= most_dimensions) return fill(in_state, dimension, data, ready);

      auto* chunk = static_cast<uint32_t*>(new_chunk_data(static_cast<uint32_t>(size)));
      const int32_t status = hand_over(&state->stream, niederreiter_sequence, nullptr, chunk,
                                       static_cast<uint32_t>(size));
      if (status < 0) return status;
      return fill(sequence_in_chunk(state, chunk, dimension), dimension, data, ready);
    }
  }
  const bool known = dimension >= 1 && dimension <= most_dimensions;
  return fill(in_state, known ? dimension : 1, niederreiter_polynomials, false);
}

/// Unlike the Sobol generator this one refuses a negative count that would lead before point 0.
template <class... Arguments>
int32_t draw(rsgStreamState* stream, int32_t n, Arguments... arguments) {
  const PointSequence sequence = sequence_of(stream);
  if (int64_t{sequence.state->Count} + n < 0) return RSG_SEQUENCE_ENDS;
  return next(sequence, n, arguments...);
}

}  // namespace

bool check_niederreiter(rsgStreamState* stream) {
  const rsgChunk* chunk = find_chunk(stream, niederreiter_sequence);
  const PointState* state = sequence_of(stream).state;
  const int64_t dimension = state->Dimension;
  const bool fits =
      chunk == nullptr ? dimension <= most_dimensions : chunk->size >= 132 * dimension;
  return fits && is_sound(*state);
}

}  // namespace ozr

int32_t __rsgBRngNiederrInitStream(int32_t method, rsgStreamState* stream, int32_t n,
                                   const uint32_t* params) {
  if (method == RSG_INIT_SEED)
    return ozr::create(reinterpret_cast<ozr::NiederreiterState*>(stream), n, params);
  return ozr::move_sequence(method, ozr::sequence_of(stream), n, params);
}

int32_t __rsgdBRngNiederr(rsgStreamState* stream, int32_t n, double* r, double a, double b) {
  return ozr::draw(stream, n, r, a, b);
}
int32_t __rsgsBRngNiederr(rsgStreamState* stream, int32_t n, float* r, float a, float b) {
  return ozr::draw(stream, n, r, a, b);
}
int32_t __rsgiBRngNiederr(rsgStreamState* stream, int32_t n, uint32_t* r) {
  return ozr::draw(stream, n, r);
}
