#ifndef WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_DEVICE_H_
#define WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_DEVICE_H_

#include <cstdint>

namespace wireless_android_camera {
namespace eis {

// What stabilisation is tuned for: generations of phones, and what they film.
enum Device : int32_t {
  kUntunedDevice = 0,
  kImageMotionDevice = 1,  // Has no gyro.
  kSecondUntunedDevice = 2,
  kGyroDevice = 3,  // Does not tell where its lens is.
  kOlder4kVideoDevice = 4,
  kOlderVideoDevice = 5,
  kOldSelfieDevice = 6,
  kOldVideoDevice = 7,
  kVideoDevice = 8,
  k4kVideoDevice = 9,
  kSelfieDevice = 10,
};

// The cameras of a phone, as the host numbers them.
enum CameraId : int32_t {
  kRearCamera = 0,
  kSelfieCamera = 1,
  kWideAngleCamera = 2,
};

}  // namespace eis
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_DEVICE_H_
