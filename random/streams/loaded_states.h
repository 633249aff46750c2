// Streams that come from outside, as files of unknown origin do. Each generator looks over its
// state before the first number: what its loops take for granted must hold.
#pragma once

#include "ozr_random.h"

namespace ozr {

/// Answers whether the state is one that the generator could have left itself.
using StateCheck = bool(rsgStreamState* stream);

StateCheck check_mcg31m1, check_r250, check_mrg32k3a, check_mcg59, check_wichmann_hill, check_sobol,
    check_niederreiter, check_mt19937, check_mt2203, check_sfmt19937;

/// Abstract streams hold addresses. Only those of a stream that this process has saved are kept:
/// without them, the stream answers as one without a buffer.
template <class Number>
bool check_abstract(rsgStreamState* stream);
/// Takes down the addresses of a stream that is being saved. False without memory.
bool remember_abstract(const rsgStreamState* stream);

}  // namespace ozr
