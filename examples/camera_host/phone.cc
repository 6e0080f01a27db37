/*
 * Computes a phone's movement as a function of time alone, so that pictures, sensor reports and
 * expected positions agree. Orientation and Lens give the pose at a moment; SampleAt turns it into
 * reports, and ViewOfRow into the camera of one row. Film, DirectionOf and PixelOf all go through
 * these views. Nothing changes after construction, so calls can come in any order.
 */
#include "phone.h"

#include <cmath>

namespace camera_host {
namespace {

using Eigen::AngleAxisd;
using Eigen::Matrix3d;

constexpr double kFocalPx =
    Phone::kFrameWidth * Phone::kFocalMm / Phone::kSensorMm;
// 4032 / 1920 = 2.1; without the cast, the integer division would give 2.
constexpr double kSensorPixelsPerPixel =
    static_cast<double>(Phone::kSensorWidth) / Phone::kFrameWidth;

// The phone has been on for a while when the video starts. Its sensors report
// a little earlier.
constexpr int64_t kVideoStartNs = 1000000000000;
// 50 ms are ten samples, so the sample with index 10 falls on the start of frame 0.
constexpr int64_t kSensorStartNs = kVideoStartNs - 50000000;
constexpr int64_t kSampleNs = 5000000;

double Seconds(int64_t time_ns) { return 1e-9 * (time_ns - kSensorStartNs); }

// The shake has several rhythms. Here are degrees.
double Wave(double degrees, double per_second, double phase, double seconds) {
  return degrees * std::sin(2 * M_PI * per_second * seconds + phase);
}

}  // namespace

int64_t Phone::FrameStartNs(int64_t frame) {
  // Multiplies before it divides, so that rounding does not add up over the frames.
  return kVideoStartNs + frame * 1000000000 / 30;
}

Matrix3d Phone::Orientation(double t) const {
  const double yaw = Wave(0.5, 2.3, 0, t) + Wave(0.2, 6.1, 1, t);
  const double pitch = Wave(0.4, 3.1, 0.5, t) + Wave(0.2, 5.3, 0, t);
  const double roll = Wave(0.2, 1.7, 0, t);
  const double radians = shake_ * M_PI / 180;
  // The rightmost turn acts first: yaw, then pitch, then roll. Without shake this is the identity.
  return (AngleAxisd(roll * radians, Vector3d::UnitZ()) *
          AngleAxisd(pitch * radians, Vector3d::UnitX()) *
          AngleAxisd(yaw * radians, Vector3d::UnitY()))
      .toRotationMatrix();
}

Vector2d Phone::Lens(double t) const {
  return shake_ * Vector2d(Wave(12, 4.1, 0, t), Wave(9, 3.3, 0.7, t));
}

Phone::Sample Phone::SampleAt(int index) const {
  const int64_t time_ns = kSensorStartNs + index * kSampleNs;
  const double t = Seconds(time_ns), step = 1e-9 * kSampleNs;
  // The turn since the previous sample, in the camera's axes. Divided by the step, it is the mean
  // speed over those 5 ms: 0.001 radians give 0.2 per second.
  const AngleAxisd turn(Orientation(t) * Orientation(t - step).transpose());
  return {time_ns, turn.angle() / step * turn.axis(), Lens(t)};
}

Vector3d Phone::View::DirectionOf(const Vector2d& pixel) const {
  const Vector2d offset = (pixel - centre) / kFocalPx;
  // The transpose of a rotation is its inverse, so this leads from the camera back to the room.
  // The result does not have length 1.
  return orientation.transpose() * offset.homogeneous();
}

Vector2d Phone::View::PixelOf(const Vector3d& direction) const {
  const Vector3d seen = orientation * direction;
  // Holds only for directions in front of the camera, where z is positive.
  return centre + kFocalPx * seen.head<2>() / seen.z();
}

// A row is seen in the middle of its exposure.
double Phone::SecondsOfRow(int64_t frame, double row) const {
  // Row 540 is row 1512 of the sensor, half of its height: it is seen 5 + 15 = 20 ms after the
  // frame starts.
  const double sensor_row = kCropTop + row * kCropHeight / kFrameHeight;
  return Seconds(FrameStartNs(frame)) + 0.5e-9 * kExposureNs +
         1e-9 * kReadoutNs * sensor_row / kSensorHeight;
}

Phone::View Phone::ViewOfRow(int64_t frame, double row) const {
  const double t = SecondsOfRow(frame, row);
  const Vector2d middle(kFrameWidth / 2, kFrameHeight / 2);
  if (camera_ == kBack) {
    return {Orientation(t), middle + Lens(t) / kSensorPixelsPerPixel};
  }
  // It looks the other way, at a room like the first.
  const Matrix3d around = Vector3d(-1, 1, -1).asDiagonal();
  // A half turn about the vertical axis, which is its own inverse. Applied on both sides, it keeps
  // yaw and reverses pitch and roll, as seen from the other side.
  return {around * Orientation(t) * around, middle};
}

Picture Phone::Film(const Room& room, int64_t frame) const {
  Picture picture(kFrameWidth, kFrameHeight);
  for (int y = 0; y < kFrameHeight; ++y) {
    const double seconds = SecondsOfRow(frame, y + 0.5);
    // One view per row, taken at the middle of the pixels, gives the skew of a sensor that reads
    // row by row.
    const View view = ViewOfRow(frame, y + 0.5);
    for (int x = 0; x < kFrameWidth; ++x) {
      picture.At(x, y) =
          room.Look(view.DirectionOf({x + 0.5, y + 0.5}), seconds);
    }
  }
  return picture;
}

Vector3d Phone::DirectionOf(const Vector2d& pixel, int64_t frame) const {
  return ViewOfRow(frame, pixel.y()).DirectionOf(pixel);
}

Vector2d Phone::PixelOf(const Vector3d& direction, int64_t frame) const {
  // The row decides on the time, and the time on the row.
  Vector2d pixel(0, kFrameHeight / 2);
  // Starts from the middle row and repeats. A row more or less shifts the time by only 21
  // microseconds, so the error shrinks quickly.
  for (int i = 0; i < 10; ++i) {
    pixel = ViewOfRow(frame, pixel.y()).PixelOf(direction);
  }
  return pixel;
}

}  // namespace camera_host
