/*
 * Checks how GetFrameMetadata turns the host's tags into row times, a crop size and focal ratios,
 * and how KeepForFrame lets old values hold for later frames. The fixture fills in one complete
 * frame, and each test adds or changes a few values. The parameterised tests spoil one value at a
 * time and expect no result and a single error.
 */
#include "wireless/android/camera/quillrun/lib_eis_node/eis_metadata.h"

#include <cmath>
#include <functional>
#include <initializer_list>
#include <limits>
#include <string>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using ::testing::SizeIs;

constexpr int64_t kId = 5;
// The two clocks are two seconds apart, so a time taken from the wrong one cannot pass.
constexpr int64_t kStartNs = 1000000000;
constexpr int64_t kLensStartNs = 3000000000;

// T is deduced from both the series and the list, so they must agree: an array of uint32_t needs
// {2u, 2u}, not {2, 2}. There must be no more than N values.
template <typename T, size_t N>
void Set(common::DataSeries<T[N]>* series, std::initializer_list<T> values) {
  std::copy(values.begin(), values.end(), (*series)[kId]);
}

class EisMetadataTest : public testing::Test {
 protected:
  EisMetadataTest() {
    metadata_.soe_aligned_timestamp[kId] = kStartNs;
    metadata_.soe_hal_timestamp[kId] = kLensStartNs;
    metadata_.rolling_shutter_skew[kId] = 30000000;
    metadata_.exposure_time[kId] = 10000000;
    metadata_.sensor_width_mm[kId] = 6.17f;
    metadata_.focal_length_mm[kId] = 4.38f;
    Set(&metadata_.sensor_crop_info, {0, 0, 4032, 2268});
    Set(&metadata_.active_sensor_array_size, {4032, 3024});
  }

  EisMetadata metadata_;
};

TEST_F(EisMetadataTest, TimesTheRowsOfTheCropInTheMiddleOfTheirExposure) {
  const auto frame = GetFrameMetadata(metadata_, kId, 0);
  ASSERT_TRUE(frame.has_value());
  // The crop has 2268 of 3024 rows, three quarters, and so takes 22.5 of the 30 ms.
  EXPECT_EQ(frame->readout_duration_ns, 22500000);
  // The crop counts as centred although its corner is (0, 0): the 378 rows above it take 3.75 ms.
  // Half of the exposure adds 5 ms.
  EXPECT_EQ(frame->gyro_timestamp_ns, kStartNs + 3750000 + 5000000);
  EXPECT_EQ(frame->lens_offset_timestamp_ns, kLensStartNs + 3750000 + 5000000);
  EXPECT_EQ(frame->exposure_time_ns, 10000000);
  EXPECT_EQ(frame->zoom_ratio, 1);
  EXPECT_EQ(frame->crop_window_width, 4032);
  EXPECT_EQ(frame->crop_window_height, 2268);
  EXPECT_FLOAT_EQ(frame->lock_focal_ratio, 6.17f / 4.38f);
}

TEST_F(EisMetadataTest, CountsBinnedPixelsSeveralTimes) {
  // Each pixel of the crop stands for 2 x 2 of the array, so 2016 x 1512 covers it all and no rows
  // are left above.
  Set(&metadata_.sensor_binning_factor, {2u, 2u});
  Set(&metadata_.sensor_crop_info, {0, 0, 2016, 1512});
  const auto frame = GetFrameMetadata(metadata_, kId, 0);
  ASSERT_TRUE(frame.has_value());
  EXPECT_EQ(frame->crop_window_width, 4032);
  EXPECT_EQ(frame->crop_window_height, 3024);
  EXPECT_EQ(frame->readout_duration_ns, 30000000);
  EXPECT_EQ(frame->gyro_timestamp_ns, kStartNs + 5000000);
  EXPECT_FLOAT_EQ(frame->lock_focal_ratio, 6.17f / 4.38f);

  // Only where the host says so.
  metadata_.soe_aligned_timestamp[kId + 1] = kStartNs;
  // This carries the crop over but not the binning, so the width is no longer doubled.
  metadata_.KeepForFrame(kId + 1);
  EXPECT_EQ(GetFrameMetadata(metadata_, kId + 1, 0)->crop_window_width, 2016);
}

// The factor grows evenly with the position: about 0.916 at 0, 1 at 333 and 1.042 at 500. It thus
// shows which frame was read: a delay of 1 asks for frame 4, which has no position, and falls back
// to frame 3.
TEST_F(EisMetadataTest, CorrectsTheFocalRatioByTheLensOfAnEarlierFrame) {
  metadata_.lens_vcm_position[0] = 500;
  metadata_.lens_vcm_position[kId - 2] = 333;
  metadata_.lens_vcm_position[kId] = 0;
  const float ratio = 6.17f / 4.38f;
  const auto corrected = [&](int32_t lens_delay) {
    const auto frame = GetFrameMetadata(metadata_, kId, lens_delay);
    return frame->focal_ratio / ratio;
  };
  EXPECT_NEAR(corrected(0), 0.91570705f, 1e-6f);
  EXPECT_NEAR(corrected(1), 1.00005f, 1e-5f);  // Said last by frame 3.
  EXPECT_NEAR(corrected(2), 1.00005f, 1e-5f);
  EXPECT_NEAR(corrected(9), 1.04235f, 1e-5f);  // Never before frame 0.
}

// The delay leads to frame 3, but no position was sent up to then. Counting that as 0 would give
// only 0.916 of the ratio.
TEST_F(EisMetadataTest, TakesTheLensOfTheFirstFrameForThoseBefore) {
  metadata_.lens_vcm_position[kId] = 333;
  const auto frame = GetFrameMetadata(metadata_, kId, /*lens_delay=*/2);
  EXPECT_NEAR(frame->focal_ratio, 6.17f / 4.38f, 1e-4f);
}

TEST_F(EisMetadataTest, TakesWhatTheHostSaidLast) {
  // Frame 6 gets only a start of its own. Skew, exposure and crop come from frame 5, hence again
  // 3.75 + 5 = 8.75 ms.
  metadata_.soe_aligned_timestamp[kId + 1] = kStartNs + 33000000;
  const auto frame = GetFrameMetadata(metadata_, kId + 1, 0);
  ASSERT_TRUE(frame.has_value());
  EXPECT_EQ(frame->gyro_timestamp_ns, kStartNs + 33000000 + 8750000);
  EXPECT_EQ(frame->crop_window_width, 4032);
  // What comes later does not count.
  metadata_.soe_aligned_timestamp[kId - 1] = kStartNs - 33000000;
  EXPECT_FALSE(GetFrameMetadata(metadata_, kId - 1, 0).has_value());
}

TEST_F(EisMetadataTest, KeepsWhatTheHostSaidOnce) {
  constexpr int kLast = kId + 300;
  for (int id = kId + 1; id <= kLast; ++id) {
    metadata_.soe_aligned_timestamp[id] = kStartNs;
    metadata_.KeepForFrame(id);
  }
  // Sent ahead for a frame to come, it does not count yet.
  metadata_.focal_length_mm[kLast + 3] = 1;
  // With the focal length of 1 the ratio would be 6.17 instead of about 1.41.
  const auto frame = GetFrameMetadata(metadata_, kLast, 0);
  ASSERT_TRUE(frame.has_value());
  EXPECT_EQ(frame->readout_duration_ns, 22500000);
  EXPECT_FLOAT_EQ(frame->lock_focal_ratio, 6.17f / 4.38f);

  // The host may leave any number of frames out.
  constexpr int kFar = kLast + 1000000;
  metadata_.soe_aligned_timestamp[kFar] = kStartNs;
  // Nothing was kept for the frames between, so the values must be found across the gap.
  metadata_.KeepForFrame(kFar);
  EXPECT_TRUE(GetFrameMetadata(metadata_, kFar, 0).has_value());
}

// The name ends up in the name of the test, so it may hold only letters and digits.
struct FaultCase {
  const char* name;
  std::function<void(EisMetadata*)> spoil;
};

class EisMetadataFaultTest : public EisMetadataTest,
                             public testing::WithParamInterface<FaultCase> {};

TEST_P(EisMetadataFaultTest, IsNoticed) {
  base::LogCapture log;
  GetParam().spoil(&metadata_);
  EXPECT_FALSE(GetFrameMetadata(metadata_, kId, 0).has_value());
  EXPECT_THAT(log.Errors(), SizeIs(1));
}

// Adding even half an exposure to this would overflow.
constexpr int64_t kMax = std::numeric_limits<int64_t>::max();

INSTANTIATE_TEST_SUITE_P(
    EisMetadata, EisMetadataFaultTest,
    testing::Values(
        FaultCase{"NoStart",
                  [](EisMetadata* m) {
                    common::DataInterface* const series =
                        m->soe_aligned_timestamp.GetDataInterface();
                    series->bind(series, kId, nullptr);
                  }},
        FaultCase{"StartBeforeTime",
                  [](EisMetadata* m) { m->soe_aligned_timestamp[kId] = -1; }},
        FaultCase{"StartAfterTime",
                  [](EisMetadata* m) { m->soe_hal_timestamp[kId] = kMax; }},
        FaultCase{"EndlessReadout",
                  [](EisMetadata* m) { m->rolling_shutter_skew[kId] = kMax; }},
        FaultCase{"NoFocalLength",
                  [](EisMetadata* m) { m->focal_length_mm[kId] = 0; }},
        FaultCase{"FocalLengthIsNoNumber",
                  [](EisMetadata* m) { m->focal_length_mm[kId] = NAN; }},
        FaultCase{"NoSensorWidth",
                  [](EisMetadata* m) { m->sensor_width_mm[kId] = 0; }},
        FaultCase{"EmptyArray",
                  [](EisMetadata* m) {
                    Set(&m->active_sensor_array_size, {4032, 0});
                  }},
        FaultCase{"NegativeCrop",
                  [](EisMetadata* m) {
                    Set(&m->sensor_crop_info, {0, 0, 4032, -2268});
                  }},
        FaultCase{"NoBinning",
                  [](EisMetadata* m) {
                    // Unlike binning that was never sent, which leaves the crop as it is, this
                    // would shrink it to nothing.
                    Set(&m->sensor_binning_factor, {0u, 0u});
                  }}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
