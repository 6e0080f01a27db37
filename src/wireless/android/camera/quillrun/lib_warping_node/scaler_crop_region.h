#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_SCALER_CROP_REGION_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_SCALER_CROP_REGION_H_

#include <cstdint>

#include "absl/types/span.h"
#include "wireless/android/camera/common/vector.h"

namespace wireless_android_camera {
namespace quillrun {

// Turns the part of the sensor's array that a frame shows into the part that is
// left after stabilisation took its margin and moved the picture by
// `compensation`, a homography in normalised coordinates.
//
// `region` is (x, y, width, height) in pixels of the array. Only its size
// counts: it is taken to lie in the middle. Without sizes, or if nothing undoes
// the homography, the region stays as it is.
void StabilizeCropRegion(const common::Vector2_32i& array_size,
                         const common::Vector2_32i& frame_size, float margin,
                         absl::Span<const float> compensation,
                         int32_t (*region)[4]);

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_SCALER_CROP_REGION_H_
