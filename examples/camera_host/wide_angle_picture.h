#ifndef EXAMPLES_CAMERA_HOST_WIDE_ANGLE_PICTURE_H_
#define EXAMPLES_CAMERA_HOST_WIDE_ANGLE_PICTURE_H_

#include "picture.h"
#include "quill_node.h"
#include "room.h"
#include "warp_mesh.h"

namespace camera_host {

// A camera that sees 93 degrees from left to right. Such pictures keep straight
// lines straight, so faces near the edge are drawn out.
struct WideAngleCamera {
  static constexpr int kWidth = 4000, kHeight = 3000;  // Of the sensor.
  static constexpr float kFocalPx = 1900;

  static Vector2d PixelOf(const Vector3d& direction);
  // Smaller than the sensor.
  static Picture Photograph(const Room& room, int width);
};

// The part of the sensor where a face is.
struct FaceBox {
  Vector2d top_left, bottom_right;
};

// The mesh that gives a face its natural shape back.
WarpMesh CorrectFace(const FaceBox& face, QuillNode* node);

}  // namespace camera_host

#endif  // EXAMPLES_CAMERA_HOST_WIDE_ANGLE_PICTURE_H_
