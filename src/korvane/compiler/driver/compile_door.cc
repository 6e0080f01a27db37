/*
 * Runs a compile step and turns a failed check or an exception into an internal error that starts
 * with the subject. A status that the step returns goes through unchanged.
 */
#include "korvane/compiler/driver/compile_door.h"

#include <exception>

#include "absl/strings/str_cat.h"
#include "absl/strings/strip.h"
#include "base/log.h"

namespace korvane::translation {

util::Status AnswerFailures(absl::string_view subject,
                            absl::FunctionRef<util::Status()> compile) {
  // Has to live until compile() is left, as it makes fatal messages throw.
  const base_logging::ThrowingFatalMessages throwing;
  try {
    return compile();
  } catch (const base_logging::FatalError& error) {
    return util::InternalError(
        absl::StrCat(subject, ": ", absl::StripSuffix(error.what(), " "), " (",
                     error.place, ")"));
  } catch (const std::exception& error) {
    return util::InternalError(absl::StrCat(subject, ": ", error.what()));
  }
}

}  // namespace korvane::translation
