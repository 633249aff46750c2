// Poisson numbers from normal ones, for the entry of one mean.
#pragma once

#include <cstdint>

#include "ozr_random.h"

namespace ozr {

/// Poisson numbers of one mean, each from one normal number.
int32_t poisson_from_normal(rsgStreamState* stream, int32_t n, int32_t* r, double mean);

}  // namespace ozr
