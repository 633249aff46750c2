/*
 * Turns the results of the RDRAND instruction into words, floats and doubles. Each request first
 * asks whether the processor has the instruction, then draws through the function pointers of
 * processor_source, repeating a failed draw up to the limit in the stream's state. The state holds
 * no position in a sequence, so drawing doesn't change it; the seeding entry sets the limit.
 */
#include "random/streams/generators/hardware.h"

#include <cpuid.h>
#include <immintrin.h>

#include "random/streams/generators/generator.h"

namespace ozr {
namespace {

/// Asked once: on a virtual machine the question takes thousands of nanoseconds.
bool has_instruction() {
  static const bool answer = [] {
    unsigned a, b, c, d;
    // When the processor doesn't know this leaf, c stays unset, and the && keeps it from being
    // read.
    return __get_cpuid(1, &a, &b, &c, &d) != 0 && (c & bit_RDRND) != 0;
  }();
  return answer;
}
// The attribute lets the intrinsic compile without RDRAND being enabled for the whole file, so
// callers must have asked exists() first.
[[gnu::target("rdrnd")]] bool draw_32(uint32_t& word) { return _rdrand32_step(&word) != 0; }
[[gnu::target("rdrnd")]] bool draw_64(uint64_t& word) {
  // The intrinsic wants an unsigned long long, which can be another type than uint64_t.
  unsigned long long drawn;
  const bool is_ready = _rdrand64_step(&drawn) != 0;
  word = drawn;
  return is_ready;
}

struct HardwareState {
  rsgStreamState stream;
  uint32_t reserved;
  uint32_t attempt_limit;  // executions of the instruction for one value
};
static_assert(sizeof(HardwareState) == 24);

template <class Word>
bool draw(const rsgStreamState* stream, bool (*once)(Word&), Word& word) {
  for (uint32_t left = reinterpret_cast<const HardwareState*>(stream)->attempt_limit; left > 0;
       --left)
    if (once(word)) return true;
  return false;
}

/// Hands n words of 32 bits to put(i, word), two from each draw of 64 bits.
template <class Put>
int32_t draw_words(const rsgStreamState* stream, int32_t n, Put put) {
  if (!__rsgCPUisRDRAND()) return RSG_NO_HARDWARE_GENERATOR;
  int32_t i = 0;
  // For n = 5, two pairs fill the places 0 to 3, and the single draw below fills place 4.
  for (uint64_t pair; i + 1 < n; i += 2) {
    // Words that were put before a failure stay in the output.
    if (!draw(stream, processor_source.draw_64, pair)) return RSG_HARDWARE_NOT_READY;
    put(i, static_cast<uint32_t>(pair));
    put(i + 1, static_cast<uint32_t>(pair >> 32));
  }
  if (uint32_t word; i < n) {
    if (!draw(stream, processor_source.draw_32, word)) return RSG_HARDWARE_NOT_READY;
    put(i, word);
  }
  return 0;
}

}  // namespace

RandomSource processor_source = {has_instruction, draw_32, draw_64};

}  // namespace ozr

using ozr::draw_words;

int32_t __rsgCPUisRDRAND() { return ozr::processor_source.exists(); }

int32_t __rsgBRngTRNGInitStream(int32_t method, rsgStreamState* stream, int32_t n,
                                const uint32_t* params) {
  if (method != RSG_INIT_SEED) return ozr::refuse_to_move(method);
  if (n >= 2 && params == nullptr) return RSG_NULL_POINTER;
  auto& state = *reinterpret_cast<ozr::HardwareState*>(stream);
  state.reserved = 0;
  // params[0] isn't used. A limit of 0 would fail each draw without a try, so it becomes 10.
  state.attempt_limit = n >= 2 && params[1] != 0 ? params[1] : 10;
  return 0;
}

int32_t __rsgiBRngTRNG(rsgStreamState* stream, int32_t n, uint32_t* r) {
  return draw_words(stream, n, [r](int32_t i, uint32_t word) { r[i] = word; });
}
int32_t __rsgsBRngTRNG(rsgStreamState* stream, int32_t n, float* r, float a, float b) {
  const float scale = (b - a) * 0x1p-32f;
  return draw_words(stream, n,
                    [=](int32_t i, uint32_t word) { r[i] = static_cast<float>(word) * scale + a; });
}
// Doubles take 64 bits each and are rounded once, from 80-bit numbers.
int32_t __rsgdBRngTRNG(rsgStreamState* stream, int32_t n, double* r, double a, double b) {
  if (!__rsgCPUisRDRAND()) return RSG_NO_HARDWARE_GENERATOR;
  // The 64-bit mantissa of the 80-bit format holds each word exactly.
  const long double scale = (static_cast<long double>(b) - a) * 0x1p-64L;
  uint64_t word;
  for (int32_t i = 0; i < n; ++i) {
    if (!ozr::draw(stream, ozr::processor_source.draw_64, word)) return RSG_HARDWARE_NOT_READY;
    r[i] = static_cast<double>(a + word * scale);
  }
  return 0;
}
