#include "frame/messages.h"

#include <limits.h>

#include <algorithm>
#include <cerrno>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <iterator>
#include <string>
#include <string_view>

#include "platform/platform.h"

namespace ozr {
namespace {

/// The rows that this library prints. The package's catalogue has 1403 rows, numbered through all
/// of its components; a row's number is its name.
struct Message {
  int32_t row;
  const char* text;
};

constexpr Message catalogue[] = {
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
  const auto* message = std::lower_bound(std::begin(catalogue), std::end(catalogue), row,
                                         [](const Message& m, int32_t r) { return m.row < r; });
  return message != std::end(catalogue) && message->row == row ? message->text : "";
}

constexpr int buffer_size = 512;

/// The letters of a format's conversions, in order. No row has any but %s, %d and %g.
std::string conversions(std::string_view format) {
  std::string letters;
  for (size_t i = format.find('%'); i < format.size(); i = format.find('%', i + 2))
    letters += i + 1 < format.size() ? format[i + 1] : '%';
  return letters;
}

/// The row's text in the language of the calling thread, or null. Beside this library a folder that
/// is called by the locale's number may hold a file of such texts, each a line behind its row's
/// number. One that would take other arguments than the row counts as missing.
const char* translated_text(int32_t row, char (&line)[buffer_size]) {
  char path[PATH_MAX], beginning[16];  // on the stack, since the message may tell of lacking memory
  std::snprintf(path, sizeof path, "%s%d/ozr_msg.txt", platform::services.library_folder(),
                platform::services.locale_number());
  std::snprintf(beginning, sizeof beginning, "%d ", row);
  std::FILE* const file = std::fopen(path, "re");
  if (file == nullptr) return nullptr;
  const char* found = nullptr;
  bool at_start = true;  // of a line: longer ones come in parts
  while (found == nullptr && std::fgets(line, sizeof line, file) != nullptr) {
    std::string_view text = line;
    const bool is_whole = text.ends_with('\n');
    if (at_start && is_whole && text.starts_with(beginning)) {
      line[text.find_last_not_of("\r\n") + 1] = 0;
      found = line + std::strlen(beginning);
    }
    at_start = is_whole;
  }
  std::fclose(file);
  return found != nullptr && conversions(found) == conversions(text_of(row)) ? found : nullptr;
}

[[noreturn]] void end_on_overflow(int32_t row, int length) {
  std::printf("\nOZR INTERNAL ERROR: message buffer overflow.");
  std::printf("\n       Message N %d   Lenght: %d   Buffer size: %d\n", row, length, buffer_size);
  std::fflush(stdout);
  std::exit(8);
}

}  // namespace

void ozr_PrintMessage(int32_t row, ...) {
  const int error_number = errno;  // of what is reported
  char text[buffer_size], line[buffer_size];
  int length = buffer_size;
  for (const char* format : {row == 0 ? nullptr : translated_text(row, line), text_of(row)}) {
    if (format == nullptr) continue;
    std::va_list arguments;
    va_start(arguments, row);
    length = std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    if (length < buffer_size) break;
  }
  if (length >= buffer_size) end_on_overflow(row, length);
  // Only this stream: flushing all of them would wait for a thread that is reading from one.
  std::printf("%s\n", text);
  std::fflush(stdout);
  errno = error_number;
}

}  // namespace ozr
