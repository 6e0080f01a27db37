#ifndef WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_KALMET_RESULT_H_
#define WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_KALMET_RESULT_H_

#include <array>

#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/eis/lib_image/vertex_grid.h"
#include "wireless/android/camera/lib_face/face_info.h"

namespace wireless_android_camera {
namespace kalmet {

// How face-aware stabilisation came to its result.
struct FaceGyroFilterDebugInfo {
  // About the z, y and x axes, in radians.
  common::Vector3_32f virtual_angles;
  common::Vector3_32f real_angles;
  // How far the output reaches beyond the frame, as a fraction of its size;
  // negative if it stays inside.
  float protrusion = 0;
  float gyro_rotating_probability = 0;
  // As fractions of the frame: the shift of the picture, and the place where
  // the face shall stay.
  common::Vector2_32f virtual_offset;
  common::Vector2_32f head_center;
};

struct KalmetResult {
  // Steadies the middle of the frame: a homography in normalised coordinates,
  // row by row.
  std::array<float, 9> compensation = {1, 0, 0, 0, 1, 0, 0, 0, 1};
  // Steadies each part of it.
  eis::VertexGrid mesh;
  // The face that had a say, if any.
  lib_face::FaceInfo faces;
  FaceGyroFilterDebugInfo debug_info;
};

}  // namespace kalmet
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_KALMET_RESULT_H_
