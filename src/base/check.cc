/*
 * Words the messages of failed checks. A builder is used in order: constructor, first value,
 * ForVar2(), second value, NewString(). CHECK_EQ(1, 2) thus gives "1 == 2 (1 vs. 2)".
 */
#include "base/check.h"

#include <locale>

namespace base_logging {

CheckOpMessageBuilder::CheckOpMessageBuilder(const char* expression) {
  // Keeps a global locale from changing numbers, such as 1000 into "1,000".
  stream_.imbue(std::locale::classic());
  stream_ << expression << " (";
}

std::ostream& CheckOpMessageBuilder::ForVar2() { return stream_ << " vs. "; }

std::unique_ptr<const std::string> CheckOpMessageBuilder::NewString() {
  stream_ << ")";
  return std::make_unique<const std::string>(stream_.str());
}

void MakeCheckOpValueString(std::ostream& stream, const char* value) {
  // Streaming a null char pointer would be undefined behavior.
  stream << (value == nullptr ? "(null)" : value);
}

void MakeCheckOpValueString(std::ostream& stream, std::nullptr_t) {
  stream << "nullptr";
}

void FailNotNull(const char* file, int line, const char* expression) {
  LogMessageFatal(file, line)
      << "Check failed: '" << expression << "' Must be non-null";
  // The fatal message ends the process when its statement does, so control never gets here.
  __builtin_unreachable();
}

}  // namespace base_logging
