#include "llv_pipelines/error_handler.h"

#include <HalideRuntime.h>

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/android_log.h"

namespace llv_pipelines {
namespace {

std::string* logged = nullptr;

TEST(ErrorHandlerTest, IsInForceAndReturnsAfterLogging) {
  std::string lines;
  logged = &lines;
  const platform::AndroidLogSink previous = platform::SetAndroidLogSink(
      [](int, const char*, const char* text) { *logged += text; });
  // A context that cannot be read, as a caller may pass one of its own kind.
  void* const context = reinterpret_cast<void*>(1);
  EXPECT_EQ(halide_error_buffer_argument_is_null(context, "luma"),
            halide_error_code_buffer_argument_is_null);
  platform::SetAndroidLogSink(previous);
  EXPECT_THAT(lines, testing::HasSubstr("luma"));
}

}  // namespace
}  // namespace llv_pipelines
