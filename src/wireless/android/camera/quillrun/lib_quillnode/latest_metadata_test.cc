#include "wireless/android/camera/quillrun/lib_quillnode/latest_metadata.h"

#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

TEST(LatestMetadataTest, HoldUntilTheHostSendsOthers) {
  common::DataSeries<int32_t[2]> size(3);
  LatestMetadata latest;
  EXPECT_EQ(ReadLatest(size, 7)[1], 0);
  latest.CarryOver(7, &size);
  EXPECT_EQ(size.Read(7), nullptr);

  size[0][1] = 3024;
  for (int id = 1; id <= 100; ++id) latest.CarryOver(id, &size);
  size[101][1] = 1512;
  latest.CarryOver(101, &size);
  EXPECT_EQ(ReadLatest(size, 100)[1], 3024);
  EXPECT_EQ(ReadLatest(size, 103)[1], 1512);
}

TEST(LatestMetadataTest, HoldWhereverTheHostGoesOn) {
  common::DataSeries<int32_t[2]> size(3);
  LatestMetadata latest;
  size[0][1] = 3024;
  latest.CarryOver(0, &size);
  for (const int64_t id : {int64_t{1} << 40, int64_t{5}}) {
    size.BeginAt(id);
    latest.CarryOver(id, &size);
    EXPECT_EQ(ReadLatest(size, id)[1], 3024) << id;
  }
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
