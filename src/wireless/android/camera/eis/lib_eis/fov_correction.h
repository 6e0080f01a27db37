#ifndef WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_FOV_CORRECTION_H_
#define WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_FOV_CORRECTION_H_

#include <cstdint>

#include "wireless/android/camera/eis/lib_eis/device.h"

namespace wireless_android_camera {
namespace eis {

// Moving the lens to focus changes the focal length a little. Corrects a
// frame's focal ratio (image width over focal length) for the position that the
// lens motor reports, as measured for each device and camera. Cameras that
// need no correction keep their ratio.
float FovCorrectedFocalRatio(int32_t lens_position, float focal_ratio,
                             int32_t camera_id, Device device);

}  // namespace eis
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_FOV_CORRECTION_H_
