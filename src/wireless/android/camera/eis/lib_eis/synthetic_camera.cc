/*
 * Computes from closed formulas of time what a trembling camera with a rolling shutter would
 * record: gyro samples, lens offsets, frame metadata and the pixels where world directions land.
 * Readings and projections draw on the same orientation and lens centre, so they agree with each
 * other. A pixel's row gives its time, and the time gives the pose that projects it. MeasureShake
 * sends such points through a warp and measures how unevenly they move.
 */
#include "wireless/android/camera/eis/lib_eis/synthetic_camera.h"

#include <cmath>

#include "Eigen/Geometry"

namespace wireless_android_camera {
namespace eis {
namespace {

using Eigen::AngleAxisd;
using Eigen::Matrix3d;
using Eigen::Vector2d;
using Eigen::Vector3d;

constexpr double kTwoPi = 2 * M_PI;
constexpr double kRadians = M_PI / 180;

constexpr int64_t kFirstFrameNs = 1000000000000;  // Near 1000 s.
// Sample 0 precedes frame 0 by 50 ms, which is ten gyro steps, so sample 10 falls on the start of
// frame 0.
constexpr int64_t kLeadNs = 50000000;

constexpr double kFocalLengthPx = 1488.45;
constexpr double kFocalRatio = 6.17 / 4.38;
constexpr double kLensAtRest = 0.91570705;

// The sensor array and the part of it that the frame shows.
constexpr double kArrayHeight = 3024;
constexpr double kCropWidth = 4032;
constexpr double kCropTop = 376;
constexpr double kCropHeight = 2272;

// From the start of the exposure to the middle of the first row's, and from
// that row to the last.
double FirstRowSeconds(const FilmSpeed& speed) {
  // With the default skew of 30 ms this is 5 ms + 30 ms * 376 / 3024, about 8.7 ms. The rows above
  // the crop are read out first.
  return SyntheticCamera::kExposureNs * 0.5e-9 +
         speed.rolling_shutter_skew_ns * 1e-9 * kCropTop / kArrayHeight;
}
double ReadoutSeconds(const FilmSpeed& speed) {
  return speed.rolling_shutter_skew_ns * 1e-9 * kCropHeight / kArrayHeight;
}

double Seconds(int64_t timestamp_ns) {
  // Subtracting while both are integers keeps the difference exact.
  return static_cast<double>(timestamp_ns - SyntheticCamera::SampleTimeNs(0)) *
         1e-9;
}

}  // namespace

int64_t SyntheticCamera::FrameStartNs(int frame, const FilmSpeed& speed) {
  // The 64-bit factor prevents an overflow that 32 bits would meet at frame 3. Multiplying before
  // dividing keeps rounding from adding up: frame 3 at 30 per second starts exactly 100 ms after
  // frame 0.
  return kFirstFrameNs + frame * int64_t{1000000000} / speed.frames_per_second;
}

double SyntheticCamera::RowSeconds(double y, int frame) const {
  return Seconds(FrameStartNs(frame, speed_)) + FirstRowSeconds(speed_) +
         ReadoutSeconds(speed_) * y / kHeight;
}

int64_t SyntheticCamera::SampleTimeNs(int index) {
  return kFirstFrameNs - kLeadNs + index * kGyroStepNs;
}

Matrix3d SyntheticCamera::Orientation(double t) const {
  const double yaw = 0.5 * std::sin(kTwoPi * 2.3 * t) +
                     0.2 * std::sin(kTwoPi * 6.1 * t + 1) +
                     (pan_ ? pan_(t) : 0);
  const double pitch =
      0.4 * std::sin(kTwoPi * 3.1 * t + 0.5) + 0.2 * std::sin(kTwoPi * 5.3 * t);
  const double roll = 0.2 * std::sin(kTwoPi * 1.7 * t);
  // Yaw acts first, then pitch, then roll. The matrix takes world directions to camera axes, and
  // its transpose takes them back.
  return (AngleAxisd(roll * kRadians, Vector3d::UnitZ()) *
          AngleAxisd(pitch * kRadians, Vector3d::UnitX()) *
          AngleAxisd(yaw * kRadians, Vector3d::UnitY()))
      .toRotationMatrix();
}

Vector2d SyntheticCamera::Centre(double t) const {
  const Vector2d lens(12 * std::sin(kTwoPi * 4.1 * t),
                      9 * std::sin(kTwoPi * 3.3 * t + 0.7));
  // The lens moves in pixels of the crop, scaled here to those of the frame: 12 becomes 12 * 1920
  // / 4032, about 5.7. LensOffset undoes this scaling.
  return {(kWidth - 1) / 2.0 + lens.x() * kWidth / kCropWidth,
          (kHeight - 1) / 2.0 + lens.y() * kHeight / kCropHeight};
}

GyroSample SyntheticCamera::Gyro(int index) const {
  const double step = kGyroStepNs * 1e-9;
  const double t = Seconds(SampleTimeNs(index));
  // The turn since the previous sample. Divided by the step, it gives the mean rate over the 5 ms
  // before the timestamp, not the rate at that instant.
  const AngleAxisd turn(Orientation(t) * Orientation(t - step).transpose());
  const Vector3d rate = turn.axis() * turn.angle() / step;
  GyroSample sample;
  sample.x = static_cast<float>(rate.x());
  sample.y = static_cast<float>(rate.y());
  sample.z = static_cast<float>(rate.z());
  sample.timestamp = SampleTimeNs(index);
  return sample;
}

LensOffsetSample SyntheticCamera::LensOffset(int index) const {
  const Vector2d shift = Centre(Seconds(SampleTimeNs(index))) -
                         Vector2d((kWidth - 1) / 2.0, (kHeight - 1) / 2.0);
  return {static_cast<float>(shift.x() * kCropWidth / kWidth),
          static_cast<float>(shift.y() * kCropHeight / kHeight),
          SampleTimeNs(index)};
}

// Being static, this knows nothing of a camera's own speed. Pass the speed the camera was built
// with, or the timestamps won't match its rows.
FrameMetadata SyntheticCamera::Metadata(int frame, const FilmSpeed& speed) {
  FrameMetadata metadata;
  metadata.focal_ratio = static_cast<float>(kFocalRatio * kLensAtRest);
  metadata.lock_focal_ratio = static_cast<float>(kFocalRatio);
  metadata.crop_window_width = static_cast<float>(kCropWidth);
  metadata.crop_window_height = static_cast<float>(kCropHeight);
  metadata.exposure_time_ns = kExposureNs;
  metadata.frame_index = frame;
  metadata.gyro_timestamp_ns =
      FrameStartNs(frame, speed) +
      static_cast<int64_t>(FirstRowSeconds(speed) * 1e9);
  metadata.lens_offset_timestamp_ns = metadata.gyro_timestamp_ns;
  metadata.readout_duration_ns =
      static_cast<int64_t>(ReadoutSeconds(speed) * 1e9);
  return metadata;
}

Vector3d SyntheticCamera::DirectionAt(const Vector2d& pixel, int frame) const {
  const double t = RowSeconds(pixel.y(), frame);
  const Vector2d offset = (pixel - Centre(t)) / kFocalLengthPx;
  return Orientation(t).transpose() * Vector3d(offset.x(), offset.y(), 1);
}

Vector2d SyntheticCamera::PixelOf(const Vector3d& direction, int frame) const {
  // The row decides on the time, and the time on the row.
  Vector2d pixel(0, kHeight / 2.0);
  // Each round takes the time from the last row found. With the default skew one row is only about
  // 21 microseconds, in which the shake moves the picture very little, so the rounds soon settle.
  for (int i = 0; i < 10; ++i) {
    const double t = RowSeconds(pixel.y(), frame);
    const Vector3d seen = Orientation(t) * direction;
    pixel = kFocalLengthPx * seen.head<2>() / seen.z() + Centre(t);
  }
  return pixel;
}

double MeasureShake(const SyntheticCamera& camera, const FrameWarp& warp,
                    int begin, int end) {
  double sum = 0;
  int count = 0;
  // The neighbours on both sides are needed, so the warp is asked for frames begin - 1 to end. An
  // empty range would divide zero by zero.
  for (int frame = begin; frame < end; ++frame) {
    for (const double x : {0.3, 0.5, 0.7}) {
      for (const double y : {0.3, 0.5, 0.7}) {
        const Vector3d direction = camera.DirectionAt(
            {x * SyntheticCamera::kWidth, y * SyntheticCamera::kHeight}, frame);
        const auto place = [&](int n) {
          return warp(camera.PixelOf(direction, n), n);
        };
        sum += (place(frame - 1) - 2 * place(frame) + place(frame + 1))
                   .squaredNorm();
        ++count;
      }
    }
  }
  return std::sqrt(sum / count);
}

}  // namespace eis
}  // namespace wireless_android_camera
