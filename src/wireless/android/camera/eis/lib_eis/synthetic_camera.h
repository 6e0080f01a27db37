#ifndef WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_SYNTHETIC_CAMERA_H_
#define WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_SYNTHETIC_CAMERA_H_

#include <cstdint>
#include <functional>
#include <utility>

#include "Eigen/Core"
#include "wireless/android/camera/eis/lib_eis/frame_records.h"
#include "wireless/android/camera/eis/lib_eis/gyro.h"
#include "wireless/android/camera/eis/lib_eis/lens_offset.h"

namespace wireless_android_camera {
namespace eis {

// How a camera films. The rolling shutter's skew is that of its whole sensor.
struct FilmSpeed {
  int frames_per_second = 30;
  int64_t rolling_shutter_skew_ns = 30000000;
};

// A camera in a shaking hand, whose every movement is known: 1920 x 1080 frames
// with a rolling shutter, a stabilised lens, and a gyro that reports every 5
// ms. Tests compare what stabilisation makes of it with the truth.
class SyntheticCamera {
 public:
  static constexpr int kWidth = 1920;
  static constexpr int kHeight = 1080;
  static constexpr int64_t kGyroStepNs = 5000000;
  static constexpr int64_t kExposureNs = 10000000;

  // Degrees of yaw beside the shake, at a time in seconds since the first
  // sample.
  using Yaw = std::function<double(double seconds)>;

  explicit SyntheticCamera(Yaw pan = nullptr, const FilmSpeed& speed = {})
      : pan_(std::move(pan)), speed_(speed) {}

  // When a frame's exposure begins, on the gyro's clock.
  static int64_t FrameStartNs(int frame, const FilmSpeed& speed = {});

  // Samples are numbered from 0, and kGyroStepNs apart.
  static int64_t SampleTimeNs(int index);
  GyroSample Gyro(int index) const;
  LensOffsetSample LensOffset(int index) const;

  // As the stabilisation library wants it.
  static FrameMetadata Metadata(int frame, const FilmSpeed& speed = {});

  // Between directions in the world and pixels of a frame.
  Eigen::Vector3d DirectionAt(const Eigen::Vector2d& pixel, int frame) const;
  Eigen::Vector2d PixelOf(const Eigen::Vector3d& direction, int frame) const;

 private:
  Eigen::Matrix3d Orientation(double seconds) const;
  Eigen::Vector2d Centre(double seconds) const;

  double RowSeconds(double y, int frame) const;

  const Yaw pan_;
  const FilmSpeed speed_;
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
