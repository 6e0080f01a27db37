/*
 * Formats the texts of errors and warnings. Errors keep theirs behind the name of their class;
 * warnings go to one replaceable handler, which logs them unless another is set.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"

#include <cstdio>

#include "base/classic_locale.h"
#include "base/log.h"

FACE_NAMESPACE_BEGIN

namespace {

void logWarning(const char* textA) { LOG(WARNING) << textA; }

ert_WarningHandler warningHandler = &logWarning;

}  // namespace

ert_Error::ert_Error(const char* formatA, ...) {
  va_list arguments;
  va_start(arguments, formatA);
  setMessage(formatA, arguments);
  va_end(arguments);
}

void ert_Error::setMessage(const char* formatA, va_list argumentsA) {
  // className() is virtual, but in a constructor it gives the class under construction. Each
  // derived kind therefore calls this from its own constructor body.
  textE = std::string(className()) + " " + ert_formatText(formatA, argumentsA);
}

void ert_warn(const char* formatA, ...) {
  if (warningHandler == nullptr) return;
  va_list arguments;
  va_start(arguments, formatA);
  const std::string text = ert_formatText(formatA, arguments);
  va_end(arguments);
  // The text lives until the handler returns; a handler that needs it longer must copy it.
  warningHandler(text.c_str());
}

void ert_setWarningHandler(ert_WarningHandler handlerA) {
  warningHandler = handlerA;
}

std::string ert_formatText(const char* formatA, va_list argumentsA) {
  const base::ClassicLocale classic;
  va_list again;
  // The first vsnprintf uses up argumentsA, so the second needs its own copy.
  va_copy(again, argumentsA);
  const int length = std::vsnprintf(nullptr, 0, formatA, argumentsA);
  std::string text;
  // A negative length reports a format failure; like an empty result it gives an empty string.
  if (length > 0) {
    text.resize(length + 1);  // The terminating zero is written, too.
    std::vsnprintf(&text[0], text.size(), formatA, again);
    text.pop_back();
  }
  va_end(again);
  return text;
}

FACE_NAMESPACE_END
