/*
 * Checks how the times and focal ratios of a frame follow from the host's metadata. The fixture
 * fills slot 5 of the metadata with plausible values, each test changes what it is about, and
 * GetFrameParams is then asked for frame 5. Changes stay in the fixture's metadata, so a test that
 * goes on has to put values back.
 */
#include "wireless/android/camera/quillrun/lib_warping_node/frame_params.h"

#include <limits>

#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

class FrameParamsTest : public testing::Test {
 protected:
  FrameParamsTest() {
    SetSizes(4032, 3024, 4032, 2268);
    metadata_.soe_aligned_timestamp[5] = 1000000000;
    metadata_.rolling_shutter_skew[5] = 30000000;
    metadata_.exposure_time[5] = 10000000;
    metadata_.sensor_width_mm[5] = 6.17f;
    metadata_.focal_length_mm[5] = 4.38f;
  }

  void SetSizes(int32_t array_width, int32_t array_height, int32_t crop_width,
                int32_t crop_height) {
    auto& array = metadata_.active_sensor_array_size[5];
    array[0] = array_width;
    array[1] = array_height;
    auto& crop = metadata_.sensor_crop_info[5];
    // The crop's position in elements 0 and 1 is left alone, since the crop is taken to be
    // centred.
    crop[2] = crop_width;
    crop[3] = crop_height;
  }

  WarpingMetadata metadata_;
};

TEST_F(FrameParamsTest, TimeTheRowsOfTheCropInTheMiddleOfTheirExposure) {
  const eis::FrameMetadata params = GetFrameParams(metadata_, 5, 0);
  // The crop has 2268 of 3024 rows, so its readout takes 30 ms * 0.75 = 22.5 ms.
  EXPECT_EQ(params.readout_duration_ns, 22500000);
  // Reading the 378 rows above the crop takes 3.75 ms, and half the exposure adds 5 ms: 1000 +
  // 3.75 + 5 = 1008.75 ms.
  EXPECT_EQ(params.gyro_timestamp_ns, 1008750000);
  EXPECT_EQ(params.exposure_time_ns, 10000000);
  EXPECT_EQ(params.frame_index, -1);
}

TEST_F(FrameParamsTest, SeeLessWhenTheSensorIsCropped) {
  eis::FrameMetadata params = GetFrameParams(metadata_, 5, 0);
  EXPECT_EQ(params.zoom_ratio, 1);
  EXPECT_FLOAT_EQ(params.lock_focal_ratio, 6.17f / 4.38f);
  EXPECT_FLOAT_EQ(params.focal_ratio, 6.17f / 4.38f);

  SetSizes(4032, 3024, 2016, 1134);
  params = GetFrameParams(metadata_, 5, 0);
  // The crop is half as wide as the array: 4032 / 2016 = 2.
  EXPECT_EQ(params.zoom_ratio, 2);
  EXPECT_FLOAT_EQ(params.lock_focal_ratio, 6.17f / 4.38f / 2);
}

TEST_F(FrameParamsTest, HaveNoFocalRatioWithoutSizesOrFocalLength) {
  metadata_.focal_length_mm[5] = 0;
  EXPECT_EQ(GetFrameParams(metadata_, 5, 0).focal_ratio, 0);
  metadata_.focal_length_mm[5] = 4.38f;
  for (int missing = 0; missing < 4; ++missing) {
    SetSizes(missing != 0 ? 4032 : 0, missing != 1 ? 3024 : 0,
             missing != 2 ? 4032 : 0, missing != 3 ? 2268 : 0);
    const eis::FrameMetadata params = GetFrameParams(metadata_, 5, 0);
    EXPECT_EQ(params.focal_ratio, 0) << missing;
    EXPECT_EQ(params.zoom_ratio, 1) << missing;
  }
}

TEST_F(FrameParamsTest, IgnoreTimesThatNoCameraHas) {
  constexpr int64_t kLimits[] = {std::numeric_limits<int64_t>::min(),
                                 std::numeric_limits<int64_t>::max()};
  for (const int64_t limit : kLimits) {
    metadata_.soe_aligned_timestamp[5] = limit;
    metadata_.rolling_shutter_skew[5] = limit;
    const eis::FrameMetadata params = GetFrameParams(metadata_, 5, 0);
    // With the start and the skew ignored, half of the 10 ms exposure is left.
    EXPECT_EQ(params.gyro_timestamp_ns, 5000000);
    EXPECT_EQ(params.readout_duration_ns, 0);
    // The extreme frame id meets a negative delay here; the call just has to return.
    GetFrameParams(metadata_, limit, -1);
  }
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
