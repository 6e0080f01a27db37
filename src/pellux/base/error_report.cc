/*
 * Formats the caller's message once, then sends it to the system's log with its place in the code
 * and to standard output without it.
 */
#include "pellux/base/error_report.h"

#include <cstdarg>
#include <cstdio>

#include "platform/android_log.h"

namespace pellux {

void PrintBaseLibraryError(const char* file, unsigned line,
                           const char* function, const char* format, ...) {
  char message[1024];  // All that the system's log takes.
  va_list arguments;
  va_start(arguments, format);
  // Longer messages are cut and still end in a zero.
  vsnprintf(message, sizeof(message), format, arguments);
  va_end(arguments);
  platform::AndroidLogPrint(platform::kAndroidLogError, "libpellux",
                            "[%s:%u]: %s: %s", file, line, function, message);
  printf("ERROR: %s: %s\n", function, message);
  fflush(stdout);
}

}  // namespace pellux
