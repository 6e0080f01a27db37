#ifndef WIRELESS_ANDROID_CAMERA_LLV_LIB_LLV_VISIBLE_REGION_H_
#define WIRELESS_ANDROID_CAMERA_LLV_LIB_LLV_VISIBLE_REGION_H_

#include "wireless/android/camera/llv/lib_denoise/noise_model.h"

namespace wireless_android_camera {
namespace llv {

// The part of the sensor that remains visible when a video is stabilised. The
// stabiliser leaves out `margin` of the crop on each side and moves the rest by
// a transform of nine values, in normalised coordinates. Where that gives
// nothing, it is the crop itself.
SensorCrop VisibleRegion(const SensorCrop& crop, float margin,
                         const float* transform);

}  // namespace llv
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LLV_LIB_LLV_VISIBLE_REGION_H_
