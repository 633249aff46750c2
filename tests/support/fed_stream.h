// A stream that delivers given uniform numbers, through a basic generator registered for that.
#pragma once

#include <cstdint>
#include <vector>

#include "support/random_stream.h"

namespace test {

/// Uniform numbers between 0 and 1; the last one is followed by the first.
inline std::vector<double> fed_numbers;
inline size_t fed_count = 0;
inline size_t fed_most = SIZE_MAX;  // a draw that would lead beyond fails

template <class Real>
int32_t deliver_fed(rsgStreamState*, int32_t n, Real* r, Real a, Real b) {
  if (n > 0 && fed_count + n > fed_most) return -1;
  for (int32_t i = 0; i < n; ++i) {
    const auto u = static_cast<Real>(fed_numbers[fed_count++ % fed_numbers.size()]);
    r[i] = u * (b - a) + a;
  }
  return 0;
}

inline Stream fed_stream(const std::vector<double>& numbers) {
  static const int32_t id = [] {
    rsgBrngProperties properties = {.stateSize = 16, .seedCount = 1, .wordSize = 4, .bitCount = 32};
    properties.initEntry = [](int32_t, rsgStreamState*, int32_t, const uint32_t*) { return 0; };
    properties.sEntry = deliver_fed<float>;
    properties.dEntry = deliver_fed<double>;
    properties.iEntry = [](rsgStreamState*, int32_t, uint32_t*) { return 0; };
    return __rsgRegisterBrng(&properties);
  }();
  fed_numbers = numbers;
  fed_count = 0;
  fed_most = SIZE_MAX;
  return Stream(id);
}

}  // namespace test
