#ifndef EXAMPLES_CAMERA_HOST_PHONE_H_
#define EXAMPLES_CAMERA_HOST_PHONE_H_

#include <cstdint>

#include "Eigen/Geometry"
#include "picture.h"
#include "room.h"

namespace camera_host {

// A phone in a shaking hand. It films 30 frames per second; its sensor reads
// one row after the other, and the lens of the camera on its back moves to
// soften the shake. Every movement is known, so is where in each frame anything
// must be seen.
class Phone {
 public:
  enum Camera : uint32_t { kBack = 0, kSelfie = 1 };

  // Frames show the middle rows of the sensor.
  static constexpr int kFrameWidth = 1920, kFrameHeight = 1080;
  static constexpr int kSensorWidth = 4032, kSensorHeight = 3024;
  static constexpr int kCropTop = 378, kCropHeight = 2268;
  static constexpr float kSensorMm = 6.17f, kFocalMm = 4.38f;
  // The lens turns by this much from its rest to see far things sharply.
  static constexpr int kFocusedFar = 333;

  static constexpr int64_t kExposureNs = 10000000;
  static constexpr int64_t kReadoutNs = 30000000;  // Of the whole sensor.
  static int64_t FrameStartNs(int64_t frame);

  // What its sensors report every 5 ms: how fast it turns around the axes of
  // the camera on its back, in radians per second, and where the lens is, in
  // pixels of the sensor.
  struct Sample {
    int64_t time_ns;
    Vector3d turn;
    Vector2d lens;
  };
  Sample SampleAt(int index) const;

  // `shake` is 1 in the hand, 0 on a shelf.
  explicit Phone(Camera camera, double shake = 1)
      : camera_(camera), shake_(shake) {}
  Camera camera() const { return camera_; }

  // A frame without noise.
  Picture Film(const Room& room, int64_t frame) const;

  // Between directions in the room and places in a frame.
  Vector3d DirectionOf(const Vector2d& pixel, int64_t frame) const;
  Vector2d PixelOf(const Vector3d& direction, int64_t frame) const;

 private:
  // Where a row of a frame looks.
  struct View {
    Vector3d DirectionOf(const Vector2d& pixel) const;
    Vector2d PixelOf(const Vector3d& direction) const;

    Eigen::Matrix3d orientation;  // From the room to the camera.
    Vector2d centre;
  };

  double SecondsOfRow(int64_t frame, double row) const;
  View ViewOfRow(int64_t frame, double row) const;
  Eigen::Matrix3d Orientation(double seconds) const;
  Vector2d Lens(double seconds) const;

  const Camera camera_;
  const double shake_;
};

}  // namespace camera_host

#endif  // EXAMPLES_CAMERA_HOST_PHONE_H_
