/*
 * Element-error callbacks that put a finite number in the place of an infinite or undefined kernel
 * result, so that a distribution's closing formula can go on with it.
 */
#include "random/distributions/frame.h"

namespace ozr {
namespace {

int32_t replace(efnErrorContext* error, double value) {
  error->r1 = error->r2 = value;
  return 0;  // the report goes on and stores the value
}

}  // namespace

template <class Real>
int32_t replace_logarithm(efnErrorContext* error) {
  return replace(error, ln_of_zero<Real>);
}

template <class Real>
int32_t replace_singular_logarithm(efnErrorContext* error) {
  // Any other error keeps the result the kernel gave.
  return error->status == EFN_STATUS_SING ? replace(error, ln_of_zero<Real>) : 0;
}

template <class Real>
int32_t replace_inverse_error_function(efnErrorContext* error) {
  // Logarithms run under the same guard; only theirs is singular at 0.
  if (error->status == EFN_STATUS_SING && error->a1 == 0) return replace(error, ln_of_zero<Real>);
  if (error->status != EFN_STATUS_SING && error->status != EFN_STATUS_ERRDOM) return 0;
  // The sign of the argument picks the end: in double precision -1 gives about -5.86 and 1 gives
  // 5.86.
  return replace(error, error->a1 < 0 ? -erfinv_of_one<Real> : erfinv_of_one<Real>);
}

// The header only declares these templates, so a precision without its instantiation here would
// fail to link.
template int32_t replace_logarithm<double>(efnErrorContext*);
template int32_t replace_logarithm<float>(efnErrorContext*);
template int32_t replace_singular_logarithm<double>(efnErrorContext*);
template int32_t replace_singular_logarithm<float>(efnErrorContext*);
template int32_t replace_inverse_error_function<double>(efnErrorContext*);
template int32_t replace_inverse_error_function<float>(efnErrorContext*);

}  // namespace ozr
