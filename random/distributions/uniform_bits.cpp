// The words of the basic generator, and words whose bits are all random.
#include <iterator>

#include "random/distributions/frame.h"

namespace ozr {
namespace {

/// What a basic generator's words are good for.
enum class Words {
  unfit,     // some of their bits are not random
  whole_32,  // 32 random bits
  top_32,    // 59 bits, of which the upper 32 serve
  whole_128
};

Words words_of(const rsgStreamState* stream) {
  if (stream == nullptr) return Words::whole_32;  // drawing them is refused
  int32_t row, member;
  __rsgGetBrngBaseOffset(stream->brngId, &row, &member);
  switch ((row + 1) << 20) {  // the id, also where the stream was made by a small one
    case RSG_MCG59:
      return Words::top_32;
    case RSG_MT19937:
    case RSG_MT2203:
    case RSG_TRNG:
      return Words::whole_32;
    case RSG_SFMT19937:
      return Words::whole_128;
  }
  return Words::unfit;
}

int32_t draw_words(rsgStreamState* stream, int32_t n, void* r) {
  return _rsgiRngUniformBits(0, stream, n, static_cast<uint32_t*>(r));
}

int32_t draw_tops(rsgStreamState* stream, int32_t n, uint32_t* r) {
  uint64_t words[2 * block_size];
  int32_t status = 0;
  for (int32_t count; n > 0; n -= count, r += count) {
    count = std::min<int32_t>(n, std::size(words));
    status = draw_words(stream, count, words);
    if (status < 0) return status;
    for (int32_t i = 0; i < count; ++i) r[i] = static_cast<uint32_t>(words[i] >> 27);
  }
  return status;
}

/// The rest of a word of 128 bits, kept with the stream until the next call.
template <class Word>
struct Pending {
  static constexpr int32_t per_draw = 16 / sizeof(Word);
  Word words[per_draw - 1];
  uint32_t count;
};
static_assert(sizeof(Pending<uint32_t>) == 16 && sizeof(Pending<uint64_t>) == 16);

/// So the words of a stream don't depend on how they are split into calls.
template <class Word>
int32_t draw_parts(rsgStreamState* stream, ChunkId id, int32_t n, Word* r) {
  Pending<Word>* pending;
  int32_t status = find_or_add(stream, id, pending);
  if (status < 0 || n < 1) return status;

  constexpr int32_t per_draw = Pending<Word>::per_draw;
  // A damaged file can bring any count.
  const int32_t held = std::min<uint32_t>(pending->count, per_draw - 1);
  const int32_t taken = std::min(n, held);
  r = std::copy_n(pending->words, taken, r);
  std::copy(pending->words + taken, pending->words + held, pending->words);
  pending->count = static_cast<uint32_t>(held - taken);
  n -= taken;
  if (n == 0) return 0;

  status = draw_words(stream, n / per_draw, r);
  const int32_t rest = n % per_draw;
  if (status < 0 || rest == 0) return status;
  Word last[per_draw];
  status = draw_words(stream, 1, last);
  if (status < 0) return status;
  std::copy_n(last, rest, r + (n - rest));
  std::copy(last + rest, last + per_draw, pending->words);
  pending->count = static_cast<uint32_t>(per_draw - rest);
  return status;
}

}  // namespace
}  // namespace ozr

int32_t _rsgiRngUniformBits(int32_t, rsgStreamState* stream, int32_t n, uint32_t* r) {
  if (stream == nullptr) return RSG_NULL_POINTER;
  return ozr::generator_of(stream).iEntry(stream, n, r);
}

int32_t _rsgiRngUniformBits32(int32_t, rsgStreamState* stream, int32_t n, uint32_t* r) {
  switch (ozr::words_of(stream)) {
    case ozr::Words::whole_32:
      return ozr::draw_words(stream, n, r);
    case ozr::Words::top_32:
      return ozr::draw_tops(stream, n, r);
    case ozr::Words::whole_128:
      return ozr::draw_parts(stream, ozr::pending_words_32, n, r);
    case ozr::Words::unfit:
      break;
  }
  return RSG_NO_RANDOM_BITS;
}

int32_t _rsgiRngUniformBits64(int32_t method, rsgStreamState* stream, int32_t n, uint64_t* r) {
  if (ozr::words_of(stream) == ozr::Words::whole_128)
    return ozr::draw_parts(stream, ozr::pending_words_64, n, r);
  // Pairs of 32-bit words, the lower half first, and no more in one call than it can count.
  int32_t status = 0;
  do {
    const int32_t count = std::clamp(n, 0, INT32_MAX / 2);
    status = _rsgiRngUniformBits32(method, stream, 2 * count, reinterpret_cast<uint32_t*>(r));
    n -= count;
    r += count;
  } while (status >= 0 && n > 0);
  return status;
}
