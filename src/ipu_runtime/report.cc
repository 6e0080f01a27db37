/*
 * Passes failures to Halide's error handler in forms that callers can return or test directly.
 */
#include "ipu_runtime/report.h"

#include <HalideRuntime.h>

#include "absl/strings/str_cat.h"

namespace ipu_runtime {

// Returns only if the error handler does.
int Report(const std::string& text, void* user_context) {
  halide_error(user_context, text.c_str());
  return kFailure;
}

int ReportUnmet(const std::string& condition) {
  return Report(absl::StrCat("IPU runtime error: ", condition));
}

bool Succeeds(ImxError error, const char* call) {
  if (error == IMX_SUCCESS) return true;
  Report(absl::StrCat(call, " error: "));
  return false;
}

}  // namespace ipu_runtime
