#ifndef WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_CROP_PROTRUSION_H_
#define WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_CROP_PROTRUSION_H_

#include <vector>

#include "wireless/android/camera/common/homography_transform.h"
#include "wireless/android/camera/common/rectangle.h"
#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/eis/lib_image/geometry_utils.h"

namespace wireless_android_camera {
namespace eis {

// Where the output takes its pixels from, in pixels of the frame.
struct CropBoxes {
  // The rows between the first and the last of the real camera's projections.
  common::Rectangle strips;
  // The part of the stabilised picture that becomes the output.
  common::Rectangle output;
  // The part of the frame that the output may use.
  common::Rectangle allowed;
};

// Finds out whether the output would show what lies beyond the frame, if the
// virtual camera took a given orientation:
//
//   const CropProtrusion protrusion(frame_size, boxes, row_projections);
//   if (protrusion.ComputeMaxProtrusion(virtual_projection) > 0) GiveWay();
//
// Between two neighbouring projections lies a strip of rows. A strip is judged
// by its corners.
class CropProtrusion {
 public:
  CropProtrusion(
      const common::Vector2_32i& frame_size, const CropBoxes& boxes,
      const std::vector<common::HomographyTransform>& real_projections);

  // How far the output reaches beyond the allowed box, as a fraction of the
  // frame's size; negative if it stays inside.
  float ComputeMaxProtrusion(
      const common::HomographyTransform& virtual_projection) const {
    return Worst(virtual_projection).protrusion;
  }

  // The least part of the way from one orientation to another, in steps of
  // about 0.01, that keeps the output inside: 0 if it is inside already, 1.1 if
  // even the end of the way does not help.
  float FindSafeSlerpFraction(
      const Quaternion& from, const Quaternion& to,
      const common::HomographyTransform& from_intrinsics,
      const common::HomographyTransform& to_intrinsics) const;

 private:
  struct WorstStrip {
    float protrusion;
    int strip;
  };

  WorstStrip Worst(const common::HomographyTransform& virtual_projection) const;
  float OfStrip(int strip,
                const common::HomographyTransform& virtual_projection) const;

  common::Vector2_32f frame_size_;
  CropBoxes boxes_;
  std::vector<common::HomographyTransform> inverse_projections_;
};

}  // namespace eis
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_CROP_PROTRUSION_H_
