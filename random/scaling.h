// Random words as numbers of an interval.
#pragma once

#include <emmintrin.h>

#include <cstdint>

#include "numeric/formulas.h"

namespace ozr {

/// What 32 bits count as: a value from 0 on, that value less 2^31, or a number with a sign.
enum class WordAs { natural, centred, signed_number };

/// r[i] = words[i] * scale + a in double precision. Floats are rounded once, at the end.
template <WordAs meaning = WordAs::natural, class Real>
inline void scale_words(int32_t n, const uint32_t* words, Real* r, double scale, double a) {
  // The processor converts signed words only: the top bit comes off before and on again behind.
  constexpr uint32_t change = meaning == WordAs::signed_number ? 0 : 0x80000000;
  constexpr double back = meaning == WordAs::natural ? 0x1p31 : 0;
  const auto scaled = [=](__m128i two) -> Double2 {
    Double2 x = _mm_cvtepi32_pd(_mm_xor_si128(two, _mm_set1_epi32(static_cast<int32_t>(change))));
    if constexpr (back != 0) x += back;
    return x * scale + a;
  };
  int32_t i = 0;
  for (; n - i >= 4; i += 4) {
    const __m128i four = _mm_loadu_si128(reinterpret_cast<const __m128i*>(words + i));
    const Double2 first = scaled(four), second = scaled(_mm_unpackhi_epi64(four, four));
    if constexpr (sizeof(Real) == sizeof(double)) {
      store(first, r + i);
      store(second, r + i + 2);
    } else {
      store<Float4>(_mm_movelh_ps(_mm_cvtpd_ps(first), _mm_cvtpd_ps(second)), r + i);
    }
  }
  // A pair is stored whole, as kernels read it: they would have to wait for its parts.
  if (n - i >= 2) {
    const auto word = [=](int32_t k) { return _mm_cvtsi32_si128(static_cast<int32_t>(words[k])); };
    const Double2 pair = scaled(_mm_unpacklo_epi32(word(i), word(i + 1)));
    if constexpr (sizeof(Real) == sizeof(double)) {
      store(pair, r + i);
    } else {
      _mm_storel_pi(reinterpret_cast<__m64*>(r + i), _mm_cvtpd_ps(pair));
    }
    i += 2;
  }
  if (i < n) {
    const double x = static_cast<int32_t>(words[i] ^ change) + back;
    store(static_cast<Real>(x * scale + a), r + i);
  }
}

}  // namespace ozr
