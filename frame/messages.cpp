#include "frame/messages.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <iterator>

namespace ozr {
namespace {

/// The rows that this library prints. The package's catalogue has 1403 rows, numbered through all
/// of its components; a row's number is its name.
struct Message {
  int32_t row;
  const char* text;
};

constexpr Message ozrMessageCatalogue[] = {
    {0, ""},
    {1, "Torva OZR FATAL ERROR: Cannot load %s."},
    {2, "Torva OZR FATAL ERROR: Cannot load %s or %s."},
    {3, "Torva OZR FATAL ERROR: Error on loading function %s."},
    {5,
     "Torva OZR WARNING: Library %s (OZR type %d) is not suitable for this processor (OZR type "
     "%d)."},
    {735, "Error (EFN_STATUS_BADSIZE) in %s: array size %d is not positive."},
    {736, "Error (EFN_STATUS_BADMEM) in %s: NULL pointer is passed."},
    {737, "Error (EFN_STATUS_ERRDOM) in %s: argument is out of domain."},
    {738, "Error (EFN_STATUS_SING) in %s: argument caused singularity."},
    {739, "Error (EFN_STATUS_OVERFLOW) in %s: argument caused overflow."},
    {740, "Error (EFN_STATUS_UNDERFLOW) in %s: argument caused underflow."},
    {741, "Unknown error in %s."},
    // One argument and one result, one and two, two and one, two and two.
    {742, "a(%d)=%g"},
    {743, "r(%d)=%g"},
    {744, "a(%d)=%g"},
    {745, "y(%d)=%g"},
    {746, "z(%d)=%g"},
    {747, "a(%d)=%g"},
    {748, "b(%d)=%g"},
    {749, "y(%d)=%g"},
    {750, "a(%d)=%g"},
    {751, "b(%d)=%g"},
    {752, "y(%d)=%g"},
    {753, "z(%d)=%g"},
    {760, "Torva OZR FATAL ERROR: memory allocation error."},
    {1210,
     "Torva OZR FATAL ERROR: This system does not meet the minimum requirements for use of "
     "the Torva(R) Quorvex."},
    {1211, "The processor must support the SSE2 instructions."},
    {1213, "Torva OZR ERROR: CPU %d is not supported."},
};

const char* text_of(int32_t row) {
  const auto* message =
      std::lower_bound(std::begin(ozrMessageCatalogue), std::end(ozrMessageCatalogue), row,
                       [](const Message& m, int32_t r) { return m.row < r; });
  return message != std::end(ozrMessageCatalogue) && message->row == row ? message->text : "";
}

constexpr int buffer_size = 512;

[[noreturn]] void end_on_overflow(int32_t row, int length) {
  std::printf("\nOZR INTERNAL ERROR: message buffer overflow.");
  std::printf("\n       Message N %d   Lenght: %d   Buffer size: %d\n", row, length, buffer_size);
  std::fflush(stdout);
  std::exit(8);
}

}  // namespace

void ozr_PrintMessage(int32_t row, ...) {
  char text[buffer_size];
  std::va_list arguments;
  va_start(arguments, row);
  const int length = std::vsnprintf(text, sizeof text, text_of(row), arguments);
  va_end(arguments);
  if (length >= buffer_size) end_on_overflow(row, length);
  // Only this stream: flushing all of them would wait for a thread that is reading from one.
  std::printf("%s\n", text);
  std::fflush(stdout);
}

}  // namespace ozr
