/*
 * Captures both outputs of one report and compares them word for word, including the "%%" that
 * formatting turns into a single percent sign.
 */
#include "pellux/base/error_report.h"

#include <string>

#include "absl/strings/str_cat.h"
#include "gtest/gtest.h"
#include "platform/android_log.h"

namespace pellux {
namespace {

// The sink's lambda captures nothing and reaches the test's string through this pointer.
std::string* last_line;

TEST(ErrorReportTest, GoesToSystemLogAndStandardOutput) {
  std::string line;
  last_line = &line;
  platform::SetAndroidLogSink(
      [](int priority, const char* tag, const char* text) {
        *last_line = absl::StrCat(priority, " ", tag, " ", text);
      });
  testing::internal::CaptureStdout();
  PrintBaseLibraryError("image_rotation", 12, "ReverseRotation", "Bad %d%%.",
                        7);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "ERROR: ReverseRotation: Bad 7%.\n");
  EXPECT_EQ(line, "6 libpellux [image_rotation:12]: ReverseRotation: Bad 7%.");
  // Removed before `line` goes out of scope.
  platform::SetAndroidLogSink(nullptr);
}

}  // namespace
}  // namespace pellux
