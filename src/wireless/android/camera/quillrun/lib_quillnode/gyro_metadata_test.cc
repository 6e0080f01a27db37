/*
 * Sends more samples than fit in several frames of one video and expects each frame to yield 20,
 * with a single warning.
 */
#include "wireless/android/camera/quillrun/lib_quillnode/gyro_metadata.h"

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

TEST(GyroMetadataTest, SaysOncePerVideoThatItLosesSamples) {
  GyroMetadata metadata;
  const base::LogCapture log;
  for (int frame = 0; frame < 9; ++frame) {
    // Frames 0 and 1 are exactly full, which is no excess; frame 2 is the first with too many, and
    // frames 3 to 8 stay silent.
    const uint32_t count = frame < 2 ? 20 : 20 + frame;
    EXPECT_EQ(metadata.TakeSamples(0, count, frame, /*camera=*/0).size(), 20u);
  }
  EXPECT_THAT(log.Warnings(),
              testing::ElementsAre("Frame 2 comes with 22 gyro samples. Only "
                                   "the first 20 are used."));
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
