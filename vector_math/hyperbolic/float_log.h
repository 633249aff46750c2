// The logarithm of floats behind the inverse hyperbolic sine and cosine at high accuracy.
#pragma once

#include "vector_math/control/packs.h"

namespace ozr {

/// ln y for y >= 1:  y = 2^k f, f from sqrt(1/2) to sqrt 2, s = f - 1, z = s / (2 + s),
///
///   ln y = k ln 2 + s - z (s - P(z))
template <class V>
inline V float_log(V y) {
  const BitsOf<V> fraction = bits(y) & 0x007FFFFF;
  const BitsOf<V> halved = (fraction + 0x004AFB10) & 0x00800000;
  const V k = signed_shift_value<V>(bits(y) - 0x3F800000 + halved, 23);
  const V s = from_bits<V>(fraction | (0x3F800000 ^ halved)) - 1.0f;
  const V estimate = reciprocal_estimate(2.0f + s);
  const V z = s * estimate * (2.0f - (2.0f + s) * estimate);
  const V zz = z * z, z4 = zz * zz;
  const V p = zz * (0.666667759f + 0.298709363f * z4) + 0.399775743f * z4;
  return ((z * (p - s) + k * 0.0017409306f) + s) + k * 0.69140625f;
}

}  // namespace ozr
