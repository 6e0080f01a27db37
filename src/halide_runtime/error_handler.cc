#include "halide_runtime/error_handler.h"

#include <HalideRuntime.h>

#include "absl/strings/strip.h"
#include "base/log.h"

namespace halide_runtime {

void LogHalideError(void* /*user_context*/, const char* message) {
  LOG(ERROR) << "Image pipeline: " << absl::StripSuffix(message, "\n");
}

}  // namespace halide_runtime

// Everything that links the Halide runtime asks the linker for this name, which
// brings this file along.
bool quill_halide_error_handler_installed =
    (halide_set_error_handler(&halide_runtime::LogHalideError), true);
