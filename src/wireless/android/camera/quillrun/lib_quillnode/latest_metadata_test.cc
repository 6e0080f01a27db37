/*
 * Checks that a value sent once outlives the few frames that a series keeps, and that a newer one
 * replaces it.
 */
#include "wireless/android/camera/quillrun/lib_quillnode/latest_metadata.h"

#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

TEST(LatestMetadataTest, HoldUntilTheHostSendsOthers) {
  common::DataSeries<int32_t[2]> size(3);
  EXPECT_EQ(ReadLatest(size, 7)[1], 0);
  RepeatLatest(7, &size);
  EXPECT_EQ(size.Read(7), nullptr);

  size[0][1] = 3024;
  // The series has room for 3 frames, so only repetition carries the value of frame 0 this far.
  for (int id = 1; id <= 100; ++id) RepeatLatest(id, &size);
  size[101][1] = 1512;
  // Must leave the new 1512 alone.
  RepeatLatest(101, &size);
  EXPECT_EQ(ReadLatest(size, 100)[1], 3024);
  EXPECT_EQ(ReadLatest(size, 103)[1], 1512);
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
