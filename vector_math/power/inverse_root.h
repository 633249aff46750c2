// 1/sqrt(x) from the processor's estimate y:
//
//   e = x y^2 - 1,   1/sqrt(x) = y (1 + p),   p = (1 + e)^(-1/2) - 1 = -e/2 + 3 e^2/8 - ...
//
// y has so few bits that its square, and products with the first 27 bits of a number, are exact.
#pragma once

#include "numeric/two_part.h"

namespace ozr {

template <class V>
struct InverseRootFactors {
  V y, p;
};

/// For doubles in the range of floats. `halve` gives the high part.
template <class V>
inline InverseRootFactors<V> inverse_root_of(TwoPart<V> x) {
  constexpr uint64_t first_13_bits = ~uint64_t{0} << 40;
  const V y = from_bits<V>(bits(inverse_root_estimate(x.high)) & first_13_bits), square = y * y;
  const V e = x.low * square + (x.high * square - 1.0);
  return {y, horner(e, -63.0 / 256, 35.0 / 128, -5.0 / 16, 3.0 / 8, -0.5) * e};
}

}  // namespace ozr
