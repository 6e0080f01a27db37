#ifndef WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_VIRTUAL_POSE_H_
#define WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_VIRTUAL_POSE_H_

#include <vector>

#include "wireless/android/camera/common/homography_transform.h"
#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/eis/lib_image/geometry_utils.h"

namespace wireless_android_camera {
namespace kalmet {

// How the virtual camera, which sees the steady picture, differs from one that
// looks along the z axis.
struct VirtualPose {
  eis::Quaternion rotation;
  common::Vector2_32f offset;  // Of the principal point, in pixels.
};

// The cameras of one frame.
struct FrameCameras {
  common::Vector2_32i frame_size;
  // Of the real one, for at least two rows spread evenly over the frame: from
  // directions to pixels.
  std::vector<common::HomographyTransform> row_projections;
  common::HomographyTransform virtual_intrinsics;
};

// Carries directions to pixels of the steady picture.
common::HomographyTransform MakeVirtualProjection(
    const VirtualPose& pose, const common::HomographyTransform& intrinsics);

// Which of the rows that are spread evenly over a picture lies just above a
// point. `y` is a fraction of the picture's height.
int FindRowAbove(float y, int num_rows);

}  // namespace kalmet
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_VIRTUAL_POSE_H_
