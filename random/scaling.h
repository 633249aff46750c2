// Random words as numbers of an interval.
#pragma once

#include <emmintrin.h>

#include <cstdint>

#include "vector_math/control/packs.h"

namespace ozr {

/// r[i] = words[i] * scale + a in double precision, the words without sign. Floats are rounded
/// once, at the end.
template <class Real>
inline void scale_words(int32_t n, const uint32_t* words, Real* r, double scale, double a) {
  // The processor converts signed words only: the top bit comes off before and on again behind.
  const auto scaled = [=](__m128i two) -> Double2 {
    const Double2 low = _mm_cvtepi32_pd(_mm_xor_si128(two, _mm_set1_epi32(INT32_MIN)));
    return (low + 0x1p31) * scale + a;
  };
  int32_t i = 0;
  for (; i <= n - 4; i += 4) {
    const __m128i four = _mm_loadu_si128(reinterpret_cast<const __m128i*>(words + i));
    const Double2 first = scaled(four), second = scaled(_mm_unpackhi_epi64(four, four));
    if constexpr (sizeof(Real) == sizeof(double)) {
      store(first, r + i);
      store(second, r + i + 2);
    } else {
      store<Float4>(_mm_movelh_ps(_mm_cvtpd_ps(first), _mm_cvtpd_ps(second)), r + i);
    }
  }
  for (; i < n; ++i) store(static_cast<Real>(words[i] * scale + a), r + i);
}

}  // namespace ozr
