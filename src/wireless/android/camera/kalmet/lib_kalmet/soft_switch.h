#ifndef WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_SOFT_SWITCH_H_
#define WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_SOFT_SWITCH_H_

// How stabilisation goes over from one behaviour to another without a jump.
namespace wireless_android_camera {
namespace kalmet {

// 1 / (1 + exp(-x)).
float Logistic(float x);

inline float Mix(float a, float b, float part_of_b) {
  return a * (1 - part_of_b) + b * part_of_b;
}

}  // namespace kalmet
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_SOFT_SWITCH_H_
