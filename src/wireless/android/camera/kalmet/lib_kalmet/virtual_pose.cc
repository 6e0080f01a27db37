/*
 * Builds the projection of the steady picture from a pose, and finds the row whose camera fits a
 * height in the frame.
 */
#include "wireless/android/camera/kalmet/lib_kalmet/virtual_pose.h"

#include "wireless/android/camera/eis/lib_eis/camera_projection.h"

namespace wireless_android_camera {
namespace kalmet {

common::HomographyTransform MakeVirtualProjection(
    const VirtualPose& pose, const common::HomographyTransform& intrinsics) {
  // Elements 2 and 5 hold the principal point.
  common::HomographyTransform shifted;
  shifted.Set({intrinsics[0], intrinsics[1], intrinsics[2] + pose.offset.x(),
               intrinsics[3], intrinsics[4], intrinsics[5] + pose.offset.y(),
               intrinsics[6], intrinsics[7], intrinsics[8]});
  return eis::MakeProjectionMatrix(pose.rotation, shifted);
}

// With 12 rows the step is 1/11, so 0.5 gives row 5, at 0.455. A point exactly on an inner row
// belongs to the one before, and negative heights give row 0.
int FindRowAbove(float y, int num_rows) {
  if (y >= 1) return num_rows - 1;
  const float step = 1 / static_cast<float>(num_rows - 1);
  int row = 0;
  while (static_cast<float>(row + 1) * step < y) ++row;
  return row;
}

}  // namespace kalmet
}  // namespace wireless_android_camera
