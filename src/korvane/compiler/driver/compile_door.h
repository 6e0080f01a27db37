#ifndef KORVANE_COMPILER_DRIVER_COMPILE_DOOR_H_
#define KORVANE_COMPILER_DRIVER_COMPILE_DOOR_H_

#include "absl/functional/function_ref.h"
#include "absl/strings/string_view.h"
#include "util/task/status.h"

namespace korvane::translation {

// The compiler's one way out for what an author can get wrong. Passes check
// what they need, and a check that fails in here is an error instead of the
// end of the process:
//
//   return AnswerFailures("program blur", [&] { return Translate(program); });
//
// So is an exception. Whatever the steps worked on is of no use then, but can
// be deleted.
util::Status AnswerFailures(absl::string_view subject,
                            absl::FunctionRef<util::Status()> compile);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_DRIVER_COMPILE_DOOR_H_
