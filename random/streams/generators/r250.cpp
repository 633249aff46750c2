// R250: w[t] = w[t-250] ^ w[t-147] on words of 32 bits.
//
// S. Kirkpatrick and E. P. Stoll, A very fast shift-register sequence random number generator,
// 1981.
#include "random/streams/generators/generator.h"
#include "random/streams/loaded_states.h"

namespace ozr {
namespace {

constexpr int32_t size = 250, lag = 147;

struct R250State {
  rsgStreamState stream;
  uint32_t x[size];  // a ring
  int32_t oldest;    // the word to be replaced next
  int32_t partner;   // the word 147 places before the next one
};
static_assert(sizeof(R250State) == 1024);

/// Replaces words by their successors.
void renew(uint32_t* x, int32_t first, int32_t last) {
  const auto renew_from = [=](int32_t begin, int32_t end, const uint32_t* partners) {
    renew_words(x, begin, end, [=](auto at) { return at(x) ^ at(partners); });
  };
  renew_from(first, std::min(last, lag), x + size - lag);
  renew_from(std::max(first, lag), last, x - lag);
}

void next(rsgStreamState* stream, int32_t n, uint32_t* r) {
  auto& [header, x, oldest, partner] = *reinterpret_cast<R250State*>(stream);
  const bool is_long = n >= size;
  while (n > 0) {
    const int32_t count = std::min(n, size - oldest);
    renew(x, oldest, oldest + count);
    r = std::copy_n(x + oldest, count, r);
    oldest = (oldest + count) % size;
    n -= count;
  }
  if (is_long) {
    rotate(x, oldest);
    oldest = 0;
  }
  partner = (oldest + size - lag) % size;
}

}  // namespace

bool check_r250(rsgStreamState* stream) {
  const auto& [header, x, oldest, partner] = *reinterpret_cast<R250State*>(stream);
  return oldest >= 0 && oldest < size && partner == (oldest + size - lag) % size;
}

}  // namespace ozr

int32_t __rsgBRngR250InitStream(int32_t method, rsgStreamState* stream, int32_t n,
                                const uint32_t* params) {
  if (method != RSG_INIT_SEED) return ozr::refuse_to_move(method);
  auto& [header, x, oldest, partner] = *reinterpret_cast<ozr::R250State*>(stream);
  oldest = 0;
  partner = ozr::size - ozr::lag;
  if (n >= ozr::size) {
    std::copy_n(params, ozr::size, x);
    return 0;
  }
  uint32_t word = n > 0 && params[0] != 0 ? params[0] : 1;
  for (uint32_t& element : x) element = word *= 69069;
  // 32 of the words get their top bits from a triangular matrix, so that they are independent.
  for (int c = 0; c < 32; ++c) {
    const uint32_t diagonal = 0x80000000 >> c;
    x[7 * c + 3] = (x[7 * c + 3] & (diagonal - 1)) | diagonal;
  }
  return 0;
}

int32_t __rsgiBRngR250(rsgStreamState* stream, int32_t n, uint32_t* r) {
  ozr::next(stream, n, r);
  return 0;
}
int32_t __rsgdBRngR250(rsgStreamState* stream, int32_t n, double* r, double a, double b) {
  return ozr::scaled_numbers<ozr::next>(stream, n, r, a, b, 0x1p-32);
}
int32_t __rsgsBRngR250(rsgStreamState* stream, int32_t n, float* r, float a, float b) {
  return ozr::scaled_numbers<ozr::next>(stream, n, r, a, b, 0x1p-32);
}
