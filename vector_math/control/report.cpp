#include "vector_math/control/report.h"

#include <cerrno>
#include <cstring>
#include <limits>

#include "frame/messages.h"
#include "vector_math/control/environment.h"

namespace ozr {
namespace {

struct Parts {
  double re, im;
};

Parts parts_of(float x) { return {x, 0}; }
Parts parts_of(double x) { return {x, 0}; }
Parts parts_of(ozrComplexFloat x) { return {x.re, x.im}; }
Parts parts_of(ozrComplexDouble x) { return {x.re, x.im}; }

void assign(float& x, Parts value) { x = static_cast<float>(value.re); }
void assign(double& x, Parts value) { x = value.re; }
void assign(ozrComplexFloat& x, Parts value) {
  x = {static_cast<float>(value.re), static_cast<float>(value.im)};
}
void assign(ozrComplexDouble& x, Parts value) { x = {value.re, value.im}; }

/// Arrays need no alignment, not even that of their elements.
template <class T>
Parts element(const T* array, int32_t i) {
  T x;
  std::memcpy(&x, array + i, sizeof x);
  return parts_of(x);
}

template <class T>
void replace_element(T* array, int32_t i, Parts value) {
  T x;
  assign(x, value);
  std::memcpy(array + i, &x, sizeof x);
}

struct StatusRow {
  int32_t status;
  int error_number;
  int32_t message;
};

constexpr StatusRow status_rows[] = {
    {EFN_STATUS_OK, 0, 0},
    {EFN_STATUS_BADSIZE, EINVAL, 735},
    {EFN_STATUS_BADMEM, EACCES, 736},
    {EFN_STATUS_ERRDOM, EDOM, 737},
    {EFN_STATUS_SING, ERANGE, 738},
    {EFN_STATUS_OVERFLOW, ERANGE, 739},
    {EFN_STATUS_UNDERFLOW, ERANGE, 740},
};
constexpr StatusRow unknown_status = {0, EFAULT, 741};

const StatusRow& row_of(int32_t status) {
  for (const StatusRow& row : status_rows)
    if (row.status == status) return row;
  return unknown_status;
}

/// One message for each argument and result. A second one that is 0 or repeats the first counts as
/// missing: functions of one pass it twice.
void print_values(const efnErrorContext& context) {
  const bool one_argument = context.a1 == context.a2 || context.a2 == 0;
  const bool one_result = context.r1 == context.r2 || context.r2 == 0;
  int32_t message = one_argument ? (one_result ? 742 : 744) : (one_result ? 747 : 750);
  const auto print = [&](double value) { ozr_PrintMessage(message++, context.index, value); };
  print(context.a1);
  if (!one_argument) print(context.a2);
  print(context.r1);
  if (!one_result) print(context.r2);
}

void print_error(const efnErrorContext& context, const char* name) {
  const int32_t message = row_of(context.status).message;
  if (context.status == EFN_STATUS_OK) return;
  if (context.status == EFN_STATUS_BADSIZE) {
    ozr_PrintMessage(message, name, context.index);
    return;
  }
  ozr_PrintMessage(message, name);
  if (context.status != EFN_STATUS_BADMEM) print_values(context);
}

/// Raises the exception by an operation of the SSE unit, so that it traps when the caller asks so.
void raise_exception(int32_t status) {
  const WithTraps traps;
  constexpr double largest = std::numeric_limits<double>::max(), tiny = 0x1.0000000000001p-1022;
  // Through the empty asm the compiler can neither do the operation nor drop it by itself.
  const auto hidden = [](double x) {
    asm volatile("" : "+x"(x));
    return x;
  };
  switch (status) {
    case EFN_STATUS_ERRDOM:
      hidden(hidden(0) / 0.0);
      break;
    case EFN_STATUS_SING:
      hidden(hidden(1) / 0.0);
      break;
    case EFN_STATUS_OVERFLOW:
      hidden(hidden(largest) * largest);
      break;
    case EFN_STATUS_UNDERFLOW:
      hidden(hidden(tiny) * tiny);
      break;
  }
}

/// Whether a callback is to be called: any of four bits asks for it.
bool has_callback(const efnThreadState& state) {
  return (state.mode & 0xF000) != 0 && state.callback != nullptr;
}

/// What the mode word asks for; false when a callback has ended the report. The word is read afresh
/// at every step, since the callback may change it.
bool act(efnErrorContext& context, const char* name) {
  const efnThreadState& state = efn_GetThreadState();
  if (has_callback(state)) {
    const WithTraps traps;
    if (state.callback(&context) != 0) return false;
  }
  if (_efnGetMode() & EFN_ERRMODE_ERRNO) errno = row_of(context.status).error_number;
  if (_efnGetMode() & EFN_ERRMODE_STDERR) print_error(context, name);
  if (_efnGetMode() & EFN_ERRMODE_EXCEPT) raise_exception(context.status);
  return true;
}

}  // namespace

bool errors_are_seen() {
  efnThreadState& state = efn_GetThreadState();
  const uint32_t mode = initialised_mode(state);
  if ((mode & error_field) == EFN_ERRMODE_IGNORE) return false;
  return has_callback(state) || (mode & EFN_ERRMODE_STDERR) != 0;
}

bool report_unseen(int32_t status) {
  if (errors_are_seen()) return false;
  efnThreadState& state = efn_GetThreadState();
  const uint32_t mode = state.mode;
  state.status = status;
  if ((mode & error_field) == EFN_ERRMODE_IGNORE) return true;
  if (mode & EFN_ERRMODE_ERRNO) errno = row_of(status).error_number;
  if (mode & EFN_ERRMODE_EXCEPT) raise_exception(status);
  return true;
}

template <class In, class Out>
void report_error(int32_t status, int32_t i, const In* a, const In* b, Out* r1, Out* r2,
                  const char* name) {
  if (report_unseen(status)) return;  // as in the mode that threads begin with
  efnThreadState& state = efn_GetThreadState();
  state.status = status;

  efnErrorContext context{};
  context.status = status;
  context.index = i;
  if (state.input_base != nullptr) {
    const auto offset =
        reinterpret_cast<intptr_t>(a) - reinterpret_cast<intptr_t>(state.input_base);
    context.index = static_cast<int32_t>(static_cast<uint32_t>(i) +
                                         static_cast<uint32_t>(offset / intptr_t{sizeof(In)}));
  }
  context.name_length = static_cast<int32_t>(strnlen(name, sizeof context.name));
  std::memcpy(context.name, name, static_cast<size_t>(context.name_length));

  // With these two statuses the arrays may be missing.
  const bool has_element = status != EFN_STATUS_BADSIZE && status != EFN_STATUS_BADMEM;
  if (has_element) {
    const Parts a1 = element(a, i), a2 = element(b, i), v1 = element(r1, i), v2 = element(r2, i);
    context.a1 = a1.re, context.a1_im = a1.im;
    context.a2 = a2.re, context.a2_im = a2.im;
    context.r1 = v1.re, context.r1_im = v1.im;
    context.r2 = v2.re, context.r2_im = v2.im;
  }
  if (!act(context, name) || !has_element) return;
  // The first result last: it stays when both results go to one array.
  replace_element(r2, i, {context.r2, context.r2_im});
  replace_element(r1, i, {context.r1, context.r1_im});
}

template void report_error(int32_t, int32_t, const float*, const float*, float*, float*,
                           const char*);
template void report_error(int32_t, int32_t, const double*, const double*, double*, double*,
                           const char*);
template void report_error(int32_t, int32_t, const ozrComplexFloat*, const ozrComplexFloat*,
                           ozrComplexFloat*, ozrComplexFloat*, const char*);
template void report_error(int32_t, int32_t, const ozrComplexDouble*, const ozrComplexDouble*,
                           ozrComplexDouble*, ozrComplexDouble*, const char*);

}  // namespace ozr
