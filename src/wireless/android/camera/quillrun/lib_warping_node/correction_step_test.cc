#include "wireless/android/camera/quillrun/lib_warping_node/correction_step.h"

#include <memory>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "wireless/android/camera/quillrun/lib_quillnode/test_host.h"
#include "wireless/android/camera/quillrun/lib_warping_node/warping_node.h"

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
    host_.Send<int64_t>("camera_id", frame_id, {2});
    host_.Send<int64_t>("video_stabilization_mode", frame_id, {1});
    host_.Send<int64_t>("active_sensor_array_size", frame_id, {4000, 3000});
    host_.Send<int64_t>("sensor_crop_info", frame_id, {0, 0, 4000, 3000});
    host_.Send<int64_t>("distortion_correction_mode", frame_id,
                        {correction_mode});
  }

  void SendLens(int64_t frame_id, const std::vector<float>& coefficients) {
    host_.Send<float>("lens_distortion_coefficients", frame_id, coefficients);
    host_.Send<float>("lens_distortion_normalization", frame_id, {2500, 2500});
    host_.Send<float>("lens_distortion_optical_center", frame_id, {2000, 1500});
    host_.Send<int64_t>("lens_distortion_active_rectangle", frame_id,
                        {0, 0, 4000, 3000});
    host_.Send<int64_t>("lens_distortion_valid_rectangle", frame_id,
                        {0, 0, 4000, 3000});
  }

  // Near the right edge.
  void SendFace(int64_t frame_id) {
    host_.Send<float>("face_rects", frame_id,
                      {3010.5f, 1207.5f, 3390.8f, 1693.9f});
    host_.Send<int64_t>("face_ids", frame_id, {1});
    host_.Send<float>("face_landmarks_xy", frame_id, std::vector<float>(12));
    host_.Send<float>("face_landmarks_z", frame_id, std::vector<float>(6));
    host_.Send<int64_t>("face_num_landmarks", frame_id, {6});
    host_.Send<float>("face_3d_pose", frame_id, {0, 0, 0});
  }

  void ExpectPoint(int64_t frame_id, int column, int row, float x, float y,
                   float tolerance = 0.1f) {
    const std::vector<float> mesh =
        host_.Get<float>("realtime_grid_transform", frame_id);
    ASSERT_THAT(mesh, SizeIs(2 * kNumPoints));
    EXPECT_NEAR(mesh[33 * row + column], x, tolerance);
    EXPECT_NEAR(mesh[33 * row + column + kNumPoints], y, tolerance);
  }

  TestHost host_{std::make_unique<WarpingNode>()};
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
  host_.Send<int64_t>("video_stabilization_mode", 0, {0});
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
  host_.Send<float>("lens_distortion_normalization", 0, {0, 0});
  host_.Process(0);
  ExpectPoint(0, 32, 12, 32768, 0);

  SendMetadata(1, 1);
  SendLens(1, {-0.1f, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
  host_.Process(1);
  ExpectPoint(1, 32, 12, 30670.8f, 0);

  SendMetadata(2, 1);
  host_.Send<int64_t>("sensor_crop_info", 2, {0, 0, 0, 0});
  host_.Process(2);
  ExpectPoint(2, 32, 12, 32768, 0);
}

TEST_F(CorrectionStepTest, RecoversFromImpossibleData) {
  SendMetadata(0, 1);
  SendLens(0, {-0.1f, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
  host_.Send<int64_t>("active_sensor_array_size", 0, {4000, 2139095040});
  host_.Process(0);
  ExpectPoint(0, 32, 12, 32768, 0);

  SendMetadata(1, 1);
  SendLens(1, {-0.1f, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
  host_.Process(1);
  ExpectPoint(1, 32, 12, 30670.8f, 0);
}

TEST_F(CorrectionStepTest, GivesFacesBackTheirShape) {
  constexpr float kPixel = 16;
  host_.SetProperty("persist.camera.warping.liverf", uint8_t{1});
  SendMetadata(0, 0);
  SendLens(0, std::vector<float>(12));
  host_.Process(0);
  ExpectPoint(0, 32, 12, 32768, 0, kPixel);

  // The host may search for faces in a part of the frame.
  host_.Send<int64_t>("sensor_fd_buffer_crop_info", 1, {0, 375, 4000, 2250});
  SendMetadata(1, 0);
  SendFace(1);
  host_.Process(1);
  ExpectPoint(1, 25, 11, 20591.6f, -2055.6f, kPixel);
  ExpectPoint(1, 16, 11, 1375.8f, -2209.1f, kPixel);
  ExpectPoint(1, 25, 16, 20383.7f, 8663.1f, kPixel);

  // Without news of the face, it stays.
  SendMetadata(2, 0);
  host_.Process(2);
  ExpectPoint(2, 25, 11, 20591.6f, -2055.6f, kPixel);
}

TEST_F(CorrectionStepTest, CorrectsFacesInZoomedFrames) {
  host_.SetProperty("persist.camera.warping.liverf", uint8_t{1});
  for (const int64_t id : {0, 1}) {
    SendMetadata(id, 0);
    SendLens(id, std::vector<float>(12));
    if (id == 1)
      host_.Send<int64_t>("sensor_crop_info", id, {1000, 750, 2000, 1500});
    host_.Process(id);
    for (const int column : {0, 8, 16, 31, 32}) {
      ExpectPoint(id, column, 12, (column / 32.0f - 0.5f) * 65536, 0);
    }
  }
}

TEST_F(CorrectionStepTest, StraightensFramesWhoseFacesItCannotCorrect) {
  SendMetadata(0, 1);
  SendLens(0, {-0.1f, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
  host_.Process(0);
  // How much this lens sees is no longer known.
  host_.SetProperty("persist.camera.warping.liverf", uint8_t{1});
  SendMetadata(1, 1);
  SendFace(1);
  const base::LogCapture log;
  host_.Process(1);
  ExpectPoint(1, 32, 12, 30670.8f, 0);
  EXPECT_THAT(log.Infos(),
              Contains(HasSubstr("Failed to create LiveOrthaneProcessor")));
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
