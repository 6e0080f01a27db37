/*
 * Squeezes a number smoothly into the range from 0 to 1, with 0.5 at zero.
 */
#include "wireless/android/camera/kalmet/lib_kalmet/soft_switch.h"

#include <cmath>

namespace wireless_android_camera {
namespace kalmet {

float Logistic(float x) { return 1 / (1 + std::exp(-x)); }

}  // namespace kalmet
}  // namespace wireless_android_camera
