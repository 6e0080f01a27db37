#ifndef WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_SYNTHETIC_CAMERA_H_
#define WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_SYNTHETIC_CAMERA_H_

#include <cstdint>
#include <functional>

#include "Eigen/Core"
#include "wireless/android/camera/eis/lib_eis/frame_records.h"
#include "wireless/android/camera/eis/lib_eis/gyro.h"
#include "wireless/android/camera/eis/lib_eis/lens_offset.h"

namespace wireless_android_camera {
namespace eis {

// A camera in a shaking hand, whose every movement is known: 1920 x 1080 frames
// at 30 per second with a rolling shutter, a stabilised lens, and a gyro that
// reports every 5 ms. Tests compare what stabilisation makes of it with the
// truth.
class SyntheticCamera {
 public:
  static constexpr int kWidth = 1920;
  static constexpr int kHeight = 1080;
  static constexpr int64_t kGyroStepNs = 5000000;
  // Exposure and readout as the sensor reports them, for its whole array.
  static constexpr int64_t kExposureNs = 10000000;
  static constexpr int64_t kRollingShutterSkewNs = 30000000;

  // Degrees of yaw beside the shake, at a time in seconds since the first
  // sample.
  using Yaw = std::function<double(double seconds)>;

  explicit SyntheticCamera(Yaw pan = nullptr) : pan_(std::move(pan)) {}

  // When a frame's exposure begins, on the gyro's clock.
  static int64_t FrameStartNs(int frame);

  // Samples are numbered from 0; sample i comes at FirstSampleNs() + i * step.
  static int64_t SampleTimeNs(int index);
  GyroSample Gyro(int index) const;
  LensOffsetSample LensOffset(int index) const;

  // As the stabilisation library wants it.
  static FrameMetadata Metadata(int frame);

  // Between directions in the world and pixels of a frame.
  Eigen::Vector3d DirectionAt(const Eigen::Vector2d& pixel, int frame) const;
  Eigen::Vector2d PixelOf(const Eigen::Vector3d& direction, int frame) const;

 private:
  Eigen::Matrix3d Orientation(double seconds) const;
  Eigen::Vector2d Centre(double seconds) const;

  Yaw pan_;
};

// Where a warp carries a pixel of a frame.
using FrameWarp =
    std::function<Eigen::Vector2d(const Eigen::Vector2d& pixel, int frame)>;

// How unevenly points of the world move from frame to frame, in pixels: the
// root mean square of their second differences from frame `begin` up to `end`.
double MeasureShake(const SyntheticCamera& camera, const FrameWarp& warp,
                    int begin, int end);

}  // namespace eis
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_SYNTHETIC_CAMERA_H_
