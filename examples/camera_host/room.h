#ifndef EXAMPLES_CAMERA_HOST_ROOM_H_
#define EXAMPLES_CAMERA_HOST_ROOM_H_

#include "Eigen/Geometry"
#include "picture.h"

namespace camera_host {

using Eigen::Vector3d;

// A living room in the evening, with somebody in it and a clock whose pendulum
// swings. Directions start at the camera: x points right, y down, z at the
// wall.
class Room {
 public:
  // Where the person's face is, to the right of the wall's middle.
  explicit Room(double face_degrees);

  // What the camera sees there, at a time in seconds.
  Colour Look(const Vector3d& direction, double time) const;

  // The middle of the clock's dial.
  static Vector3d ClockHands();

  // A place on the face as somebody would measure it who looks straight at it:
  // (0, 0) is its middle, and it is 1 from there to the chin.
  Vector3d DirectionOfFace(const Vector2d& place) const;

 private:
  const Eigen::Matrix3d face_;  // Right, down and straight at the face.
  Picture wall_;                // All that does not move.
};

}  // namespace camera_host

#endif  // EXAMPLES_CAMERA_HOST_ROOM_H_
