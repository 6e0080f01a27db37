/*
 * Pins down what a plain Align does: it hands out an empty map whatever the frame size and reports
 * failure from its calculation and its query.
 */
#include "wireless/android/camera/llv/lib_align/align.h"

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace llv {
namespace {

TEST(AlignTest, DoesNothingByItself) {
  Align align;
  AlignmentMap map = align.CreateAlignmentMap(640, 480);
  EXPECT_EQ(map.width, 0);
  EXPECT_THAT(map.entries, testing::IsEmpty());
  const Align::Luma frame(640, 480);
  EXPECT_FALSE(align.CalcAlignmentMap(frame, &map));

  // Only the query has to log; the two calls before it are outside this capture.
  base::LogCapture log;
  DisplacementMapInfo info;
  EXPECT_FALSE(align.QueryDisplacementMapInfo(640, 480, &info));
  EXPECT_THAT(
      log.Errors(),
      testing::ElementsAre("QueryDisplacementMapInfoImpl is not implemented"));
}

}  // namespace
}  // namespace llv
}  // namespace wireless_android_camera
