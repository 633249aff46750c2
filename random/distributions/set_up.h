// Set-ups of distributions: what a distribution computes from its parameters and keeps with the
// stream for the next call.
#pragma once

#include <cstdint>
#include <utility>

namespace ozr {

/// Whether a call wants one number for other parameters than the call before. Such a number is
/// drawn without a set-up, which would take several times as long. The mean stands for the
/// parameters: where others have the same, a set-up is made too early, and no harm is done.
inline bool is_one_off(int32_t n, double mean, double& last_mean) {
  const double before = std::exchange(last_mean, mean);
  return n == 1 && before != mean && before != 0;  // 0 in a new record
}

}  // namespace ozr
