/*
 * Simulates a camera that turns at constant speed while its lens drifts, and compares the filter's
 * output with a prediction from plain trigonometry. The fixture fills both queues with half a
 * second of samples, Frame supplies matching metadata, and ExpectView checks each vertex and the
 * centre transform against Follow. The tests differ in the reference they expect: the first frame,
 * a given time, or the unturned camera when samples are missing.
 */
#include "wireless/android/camera/eis/lib_eis/gyro_lock_motion_filter.h"

#include <cmath>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace eis {
namespace {

using common::HomographyTransform;
using common::Vector2_32f;
using ::testing::Contains;
using ::testing::HasSubstr;
using ::testing::IsEmpty;

constexpr int kWidth = 1920, kHeight = 1080;
constexpr float kFocalLength = 1500;
constexpr float kZoom = 1.25f;
constexpr int64_t kMillisecond = 1000000;
constexpr int64_t kStart = 1000 * kMillisecond;
// Lens samples bear times 300 ms behind the gyro's, so a mix-up of the two clocks would show.
constexpr int64_t kLensClockOffset = -300 * kMillisecond;

// The camera turns about its vertical axis while its lens wanders to the side.
constexpr float kSpeed = 0.3f;  // In radians per second.
// Zero at the first gyro sample, where the queue's orientation starts as well.
float Angle(int64_t t) { return kSpeed * (t - kStart) * 1e-9f; }
// Amounts to 100 sensor pixels per second, or 1 pixel after 10 ms.
float LensShift(int64_t t) { return (t - kStart) * 1e-7f; }  // Sensor pixels.

float CenterX(int64_t t) {
  // Follows from Frame, whose crop window is twice as large as the image.
  constexpr float kPixelsPerSensorPixel = 0.5f;
  return (kWidth - 1) / 2.0f + LensShift(t) * kPixelsPerSensorPixel;
}
constexpr float kCenterY = (kHeight - 1) / 2.0f;

// Where the camera sees at `to_angle`, with its centre at `to_x`, what it sees
// at this point at time t.
Vector2_32f Follow(const Vector2_32f& point, int64_t t, float to_angle,
                   float to_x) {
  const float turn = to_angle - Angle(t);
  // Turns the image position into a ray at depth 1, which the next lines rotate about the vertical
  // axis and project again. Between the first rows of frames 1 and 0 the turn is -0.0099 rad,
  // which moves the centre by about 15 pixels.
  const float x = (point.x() * kWidth - CenterX(t)) / kFocalLength;
  const float y = (point.y() * kHeight - kCenterY) / kFocalLength;
  const float depth = std::cos(turn) - std::sin(turn) * x;
  const float new_x = (std::cos(turn) * x + std::sin(turn)) / depth;
  return {(new_x * kFocalLength + to_x) / kWidth,
          (y / depth * kFocalLength + kCenterY) / kHeight};
}

// Maps 0.1 to 0 and 0.9 to 1, so a tenth is lost at each border.
float Zoom(float coordinate) { return 0.5f + (coordinate - 0.5f) * kZoom; }

FrameMetadata Frame(int index) {
  FrameMetadata metadata;
  metadata.focal_ratio = metadata.lock_focal_ratio = kWidth / kFocalLength;
  metadata.crop_window_width = 2 * kWidth;
  metadata.crop_window_height = 2 * kHeight;
  // Frame 13 is the last that the samples cover: it runs from 439 to 469 ms after the start, while
  // frame 14 would end at 502 ms.
  metadata.gyro_timestamp_ns = kStart + (10 + 33 * index) * kMillisecond;
  metadata.lens_offset_timestamp_ns =
      metadata.gyro_timestamp_ns + kLensClockOffset;
  metadata.readout_duration_ns = 30 * kMillisecond;
  return metadata;
}

MotionFilteringParams Params(int64_t gyro_lock_timestamp_ns = -1) {
  MotionFilteringParams params;
  params.gyro_lock_timestamp_ns = gyro_lock_timestamp_ns;
  params.use_ois_lens_offset = true;
  return params;
}

class GyroLockMotionFilterTest : public testing::Test {
 protected:
  GyroLockMotionFilterTest() {
    // The samples lie 5 ms apart and end 500 ms after the start. Each lens sample describes the
    // same moment as its gyro sample, on its own clock.
    for (int i = 0; i <= 100; ++i) {
      const int64_t t = kStart + i * 5 * kMillisecond;
      gyro_queue_.ProcessAndEnqueGyro({0, kSpeed, 0, t, {}}, 0);
      lens_offset_queue_.Enqueue({LensShift(t), 0, t + kLensClockOffset},
                                 {1, 1, 0});
    }
  }

  bool Filter(GyroLockMotionFilter* filter, const FrameMetadata& metadata) {
    return filter->Filter(metadata, gyro_queue_, lens_offset_queue_,
                          &compensation_, &mesh_);
  }

  // Expects the view of a camera at this angle, with its centre at x.
  void ExpectView(const FrameMetadata& metadata, float angle, float x) const {
    const int rows = mesh_.num_rows(), cols = mesh_.num_cols();
    for (int row = 0; row < rows; ++row) {
      // Each mesh row has its own time, 1.25 ms after the row above when 25 rows share 30 ms.
      const int64_t t = metadata.gyro_timestamp_ns +
                        metadata.readout_duration_ns * row / (rows - 1);
      for (int col = 0; col < cols; ++col) {
        const Vertex v = mesh_.GetVertex(col, row);
        const Vector2_32f expected = Follow({v.grid_x, v.grid_y}, t, angle, x);
        ASSERT_NEAR(v.warped_x, Zoom(expected.x()), 5e-5f) << col << " " << row;
        ASSERT_NEAR(v.warped_y, Zoom(expected.y()), 5e-5f) << col << " " << row;
      }
    }
    // The transform suits the middle.
    const common::Vector3_32f center = compensation_.TransformPoint({0, 0, 1});
    const Vector2_32f expected =
        Follow({0.5f, 0.5f},
               metadata.gyro_timestamp_ns + metadata.readout_duration_ns / 2,
               angle, x);
    // Normalised coordinates run from -1 to 1 with y upwards, hence the halving and the minus
    // sign. One transform for the whole middle is less exact than the mesh, so the tolerance is
    // wider.
    EXPECT_NEAR(0.5f + center.x() / center.z() / 2, Zoom(expected.x()), 1e-4f);
    EXPECT_NEAR(0.5f - center.y() / center.z() / 2, Zoom(expected.y()), 1e-4f);
  }

  GyroQueue gyro_queue_;
  LensOffsetQueue lens_offset_queue_;
  HomographyTransform compensation_;
  VertexGrid mesh_{33, 25};
};

TEST_F(GyroLockMotionFilterTest, UndoesEveryTurnSinceTheFirstFrame) {
  GyroLockMotionFilter filter(kWidth, kHeight, Params(), CameraInfo());
  EXPECT_FLOAT_EQ(filter.zoom(), kZoom);
  const int64_t reference = Frame(0).gyro_timestamp_ns;
  ASSERT_TRUE(Filter(&filter, Frame(0)));
  // The first frame is only cropped.
  EXPECT_FLOAT_EQ(compensation_[0], kZoom);
  // No sideways shift may appear, although camera and lens have moved since the first sample.
  EXPECT_EQ(compensation_[2], 0);
  for (const int index : {1, 5, 13}) {
    ASSERT_TRUE(Filter(&filter, Frame(index)));
    ExpectView(Frame(index), Angle(reference), CenterX(reference));
  }
}

TEST_F(GyroLockMotionFilterTest, HoldsTheViewOfAGivenTime) {
  // Lies after the end of both frames but within the samples, so the view held is one that neither
  // frame had.
  const int64_t reference = kStart + 150 * kMillisecond;
  GyroLockMotionFilter filter(kWidth, kHeight, Params(reference), CameraInfo());
  ASSERT_TRUE(Filter(&filter, Frame(0)));
  ASSERT_TRUE(Filter(&filter, Frame(1)));
  ExpectView(Frame(1), Angle(reference), CenterX(reference));
}

TEST_F(GyroLockMotionFilterTest, HoldsTheFirstFrameInsteadOfAnUnknownTime) {
  base::LogCapture log;
  // 5 ns is long before the first sample, which comes at one second.
  GyroLockMotionFilter filter(kWidth, kHeight, Params(5), CameraInfo());
  const int64_t reference = Frame(0).gyro_timestamp_ns;
  ASSERT_TRUE(Filter(&filter, Frame(0)));
  EXPECT_THAT(log.Errors(),
              Contains("Invalid gyro-lock timestamp specified: 5. Reverting to "
                       "first frame."));
  ASSERT_TRUE(Filter(&filter, Frame(1)));
  ExpectView(Frame(1), Angle(reference), CenterX(reference));
}

TEST_F(GyroLockMotionFilterTest, WithoutAFirstFrameHoldsTheCamerasAxes) {
  GyroLockMotionFilter filter(kWidth, kHeight, Params(), CameraInfo());
  FrameMetadata first = Frame(0);
  // The lens samples begin at 700 ms, so none exists for this time and the reference loses its
  // centre.
  first.lens_offset_timestamp_ns = 0;
  EXPECT_FALSE(Filter(&filter, first));
  ASSERT_TRUE(Filter(&filter, Frame(1)));
  // Angle 0 and the unshifted centre are what remains of the failed reference.
  ExpectView(Frame(1), 0, (kWidth - 1) / 2.0f);
}

TEST_F(GyroLockMotionFilterTest, NeedsSamplesForEveryRow) {
  base::LogCapture log;
  GyroLockMotionFilter filter(kWidth, kHeight, Params(), CameraInfo());
  ASSERT_TRUE(Filter(&filter, Frame(0)));
  FrameMetadata frame = Frame(1);
  // From 43 ms after the start, the readout would last until 643 ms, past the final sample. The
  // middle of the frame is still covered, so it is the lower rows that fail.
  frame.readout_duration_ns = 600 * kMillisecond;
  EXPECT_FALSE(Filter(&filter, frame));
  frame = Frame(1);
  // Now the first row alone is too early, by 1 ms; the next one follows 1.25 ms later. The lens
  // time stays valid, so the error comes from the gyro.
  frame.gyro_timestamp_ns = kStart - kMillisecond;
  EXPECT_FALSE(Filter(&filter, frame));
  EXPECT_THAT(
      log.Errors(),
      Contains(HasSubstr("Error getting projection matrix at time(ns): ")));
}

}  // namespace
}  // namespace eis
}  // namespace wireless_android_camera
