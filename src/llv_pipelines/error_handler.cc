#include "llv_pipelines/error_handler.h"

#include <HalideRuntime.h>

#include "platform/android_log.h"

namespace llv_pipelines {

void LogHalideError(void* /*user_context*/, const char* message) {
  platform::AndroidLogPrint(platform::kAndroidLogError, "halide", "%s",
                            message);
}

}  // namespace llv_pipelines

// Everything that links the Halide runtime asks the linker for this name, which
// brings this file along.
bool quill_halide_error_handler_installed =
    (halide_set_error_handler(&llv_pipelines::LogHalideError), true);
