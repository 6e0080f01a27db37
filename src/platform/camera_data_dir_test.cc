/*
 * Replaces the folder and restores it with an empty name.
 */
#include "platform/camera_data_dir.h"

#include "gtest/gtest.h"

namespace platform {
namespace {

TEST(CameraDataDirTest, IsThePhonesUntilReplaced) {
  EXPECT_EQ(CameraDataDir(), "/data/vendor/camera");
  SetCameraDataDir("/tmp/elsewhere");
  EXPECT_EQ(CameraDataDir(), "/tmp/elsewhere");
  // Also leaves the default in place for tests that follow.
  SetCameraDataDir("");
  EXPECT_EQ(CameraDataDir(), "/data/vendor/camera");
}

}  // namespace
}  // namespace platform
