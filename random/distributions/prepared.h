// What a distribution prepares for its parameters, kept by the thread: many programs draw one
// number at a time, and these powers and logarithms take longer than the number.
#pragma once

#include <array>

#include "numeric/packs.h"
#include "vector_math/control/environment.h"

namespace ozr {

/// What make() prepares for the parameters, from the thread's last call or anew.
template <class Real, size_t count, class Make>
inline auto prepared(const std::array<Real, count>& parameters, Make make) {
  // Under another rounding the last digits differ.
  if (!rounds_to_nearest()) [[unlikely]]
    return make();
  using Key = std::array<BitsOf<Real>, count>;
  struct Kept {
    Key key;
    decltype(make()) made;
  };
  [[gnu::tls_model("initial-exec")]] static constinit thread_local Kept kept = {};
  // The complements, since the record begins with zeros. Only a NaN has these, and its numbers are
  // 0 either way.
  Key key;
  for (size_t i = 0; i < count; ++i) key[i] = ~bits(parameters[i]);
  if (key != kept.key) [[unlikely]]
    kept = {key, make()};
  return kept.made;
}

}  // namespace ozr
