// How the errors of elements leave a kernel.
#pragma once

#include <cstdint>

#include "ozr_vector_math.h"

namespace ozr {

/// Records the status of element i in the thread's state and, as the mode word asks, calls the
/// error callback, sets the error number, prints the error and raises the floating-point exception.
/// Last it stores the element's results again, which a callback may have replaced. Functions of one
/// argument or one result pass that array twice; i counts from the arrays' starts. In and Out are
/// float, double, ozrComplexFloat or ozrComplexDouble.
template <class In, class Out>
void report_error(int32_t status, int32_t i, const In* a, const In* b, Out* r1, Out* r2,
                  const char* name);

/// Whether somebody looks at the elements of errors: a callback, or who reads the messages.
bool errors_are_seen();

/// Reports errors at whose elements nobody looks: several of one status in a single call. False,
/// and nothing is done, where somebody does.
bool report_unseen(int32_t status);

}  // namespace ozr
