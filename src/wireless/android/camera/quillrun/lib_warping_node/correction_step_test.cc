#include "wireless/android/camera/quillrun/lib_warping_node/correction_step.h"

#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "wireless/android/camera/quillrun/lib_warping_node/test_host.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using testing::Contains;
using testing::HasSubstr;
using testing::SizeIs;

constexpr int kNumPoints = 33 * 25;

// Frames of a wide-angle camera that fill the whole sensor.
class CorrectionStepTest : public testing::Test {
 protected:
  void SendMetadata(int64_t frame_id, int64_t correction_mode) {
    host_.SendInts("camera_id", frame_id, {2});
    host_.SendInts("video_stabilization_mode", frame_id, {1});
    host_.SendInts("active_sensor_array_size", frame_id, {4000, 3000});
    host_.SendInts("sensor_crop_info", frame_id, {0, 0, 4000, 3000});
    host_.SendInts("distortion_correction_mode", frame_id, {correction_mode});
  }

  void SendLens(int64_t frame_id, const std::vector<float>& coefficients) {
    host_.SendFloats("lens_distortion_coefficients", frame_id, coefficients);
    host_.SendFloats("lens_distortion_normalization", frame_id, {2500, 2500});
    host_.SendFloats("lens_distortion_optical_center", frame_id, {2000, 1500});
    host_.SendInts("lens_distortion_active_rectangle", frame_id,
                   {0, 0, 4000, 3000});
    host_.SendInts("lens_distortion_valid_rectangle", frame_id,
                   {0, 0, 4000, 3000});
  }

  void ExpectPoint(int64_t frame_id, int column, int row, float x, float y) {
    const std::vector<float> mesh =
        host_.GetFloats("realtime_grid_transform", frame_id);
    ASSERT_THAT(mesh, SizeIs(2 * kNumPoints));
    EXPECT_NEAR(mesh[33 * row + column], x, 0.1);
    EXPECT_NEAR(mesh[33 * row + column + kNumPoints], y, 0.1);
  }

  TestHost host_;
};

TEST_F(CorrectionStepTest, StraightensWhatTheLensBends) {
  SendMetadata(0, 1);
  SendLens(0, {-0.1f, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
  host_.Process(0);
  ExpectPoint(0, 32, 12, 30670.8f, 0);
  ExpectPoint(0, 0, 0, -29491.2f, -22118.4f);

  SendMetadata(1, 0);
  host_.Process(1);
  ExpectPoint(1, 0, 0, -32768, -24576);
}

TEST_F(CorrectionStepTest, KnowsTheHostsOrderOfCoefficients) {
  SendMetadata(0, 1);
  SendLens(0, {0, 0, 0, 0, 0, 0, 0.01f, 0, 0, 0, 0, 0});
  host_.Process(0);
  ExpectPoint(0, 32, 12, 32768, 262.1f);
}

TEST_F(CorrectionStepTest, KeepsTheMarginOfStabilisation) {
  SendMetadata(0, 0);
  SendLens(0, std::vector<float>(12));
  host_.SendInts("video_stabilization_mode", 0, {0});
  host_.Process(0);
  ExpectPoint(0, 0, 0, -32768 / 0.85f, -24576 / 0.85f);
}

TEST_F(CorrectionStepTest, KeepsTheLastModeWhenGivenNone) {
  SendMetadata(0, 1);
  SendLens(0, {-0.1f, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
  host_.Process(0);
  for (const int64_t mode : {3, 4, -1}) {
    SendMetadata(1, mode);
    const base::LogCapture log;
    host_.Process(1);
    EXPECT_THAT(log.Errors(), Contains(HasSubstr("No face-correction mode")));
    ExpectPoint(1, 32, 12, 30670.8f, 0);
  }
}

TEST_F(CorrectionStepTest, WaitsForAllDataOfTheLens) {
  SendMetadata(0, 1);
  SendLens(0, {-0.1f, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
  host_.SendFloats("lens_distortion_normalization", 0, {0, 0});
  host_.Process(0);
  ExpectPoint(0, 32, 12, 32768, 0);

  SendMetadata(1, 1);
  SendLens(1, {-0.1f, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
  host_.Process(1);
  ExpectPoint(1, 32, 12, 30670.8f, 0);

  SendMetadata(2, 1);
  host_.SendInts("sensor_crop_info", 2, {0, 0, 0, 0});
  host_.Process(2);
  ExpectPoint(2, 32, 12, 32768, 0);
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
