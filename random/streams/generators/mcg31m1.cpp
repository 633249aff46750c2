// MCG31M1: x[t+1] = A x[t] mod m with the prime m = 2^31 - 1 and A = 1132489760. The first number
// is the seed itself.
//
// P. L'Ecuyer, Tables of linear congruential generators of different sizes and good lattice
// structure, 1999.
//
// Since 2^31 = 1 mod m, a product has the same residue as the sum of its low 31 bits and the rest.
// Eight elements at a time are multiplied by A^8.
#include "random/streams/generators/generator.h"
#include "random/streams/loaded_states.h"

namespace ozr {
namespace {

constexpr uint32_t modulus = 0x7FFFFFFF;
constexpr double one_over_modulus = 0x1.00000002p-31;

struct MCG31M1State {
  rsgStreamState stream;
  uint32_t x;  // from 1 to m - 1
  uint32_t multiplier;
};
static_assert(sizeof(MCG31M1State) == 24);

uint32_t multiply(uint32_t a, uint32_t b) {
  const uint64_t product = uint64_t{a} * b;
  const auto sum = static_cast<uint32_t>((product & modulus) + (product >> 31));
  return sum >= modulus ? sum - modulus : sum;
}

/// Residues that are never 0 need no comparison: folded twice, they lie below m.
Wide2 multiply_two(Wide2 x, Wide2 multiplier) {
  const Wide2 product = multiply_low(x, multiplier);
  const Wide2 sum = (product & modulus) + (product >> 31);
  return (sum & modulus) + (sum >> 31);
}

void next(rsgStreamState* stream, int32_t n, uint32_t* r) {
  auto& state = *reinterpret_cast<MCG31M1State*>(stream);
  uint32_t x = state.x;
  const uint32_t a = state.multiplier;
  if (n >= 16) {
    uint64_t first[8];
    for (uint64_t& element : first) element = x, x = multiply(x, a);
    const uint32_t a2 = multiply(a, a), a4 = multiply(a2, a2), a8 = multiply(a4, a4);
    const Wide2 step = Wide2{} + a8;
    Wide2 x02 = {first[0], first[2]}, x13 = {first[1], first[3]};
    Wide2 x46 = {first[4], first[6]}, x57 = {first[5], first[7]};
    for (; n >= 8; n -= 8, r += 8) {
      const Wide2 x0123 = x02 | x13 << 32, x4567 = x46 | x57 << 32;
      std::memcpy(r, &x0123, sizeof x0123);
      std::memcpy(r + 4, &x4567, sizeof x4567);
      x02 = multiply_two(x02, step);
      x13 = multiply_two(x13, step);
      x46 = multiply_two(x46, step);
      x57 = multiply_two(x57, step);
    }
    x = static_cast<uint32_t>(x02[0]);
  }
  for (; n > 0; --n) *r++ = x, x = multiply(x, a);
  state.x = x;
}

}  // namespace

bool check_mcg31m1(rsgStreamState* stream) {
  const auto& [header, x, multiplier] = *reinterpret_cast<MCG31M1State*>(stream);
  return x > 0 && x < modulus && multiplier > 0 && multiplier < modulus;
}

}  // namespace ozr

int32_t __rsgBRngMCG31M1InitStream(int32_t method, rsgStreamState* stream, int32_t n,
                                   const uint32_t* params) {
  auto& [header, x, multiplier] = *reinterpret_cast<ozr::MCG31M1State*>(stream);
  if (method != RSG_INIT_SEED)
    return ozr::move_by_powers(method, n, params, x, multiplier, ozr::multiply);
  x = n > 0 ? params[0] % ozr::modulus : 1;
  if (x == 0) x = 1;
  multiplier = 1132489760;
  return 0;
}

int32_t __rsgiBRngMCG31M1(rsgStreamState* stream, int32_t n, uint32_t* r) {
  ozr::next(stream, n, r);
  return 0;
}
int32_t __rsgdBRngMCG31M1(rsgStreamState* stream, int32_t n, double* r, double a, double b) {
  return ozr::scaled_numbers<ozr::next>(stream, n, r, a, b, ozr::one_over_modulus);
}
int32_t __rsgsBRngMCG31M1(rsgStreamState* stream, int32_t n, float* r, float a, float b) {
  return ozr::scaled_numbers<ozr::next>(stream, n, r, a, b, ozr::one_over_modulus);
}

uint32_t __rsgiPowMod2P31M1(uint32_t g, uint64_t e) {
  return ozr::power(g, e, uint32_t{1}, ozr::multiply);
}
