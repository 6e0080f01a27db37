#ifndef WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_SMOOTHING_STEPS_H_
#define WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_SMOOTHING_STEPS_H_

#include <functional>
#include <optional>
#include <vector>

#include "wireless/android/camera/eis/lib_eis/motion_filtering_params.h"
#include "wireless/android/camera/eis/lib_image/geometry_utils.h"

// The steps of the smoothers that need no camera, only numbers.

namespace wireless_android_camera {
namespace eis {

// Half of a Gaussian window, from its middle outwards; the whole sums to 1. The
// window's size must be odd, sigma above 0.
std::vector<float> GaussianHalfKernel(int window_size, float sigma);

// The rotations one after the other, the first one first.
Quaternion Product(const std::vector<Quaternion>& rotations);

// How far the camera turns in an interval, from turns one after the other that
// took a 30th of a second each. So long is an interval of 1.
Quaternion MeanTurn(const std::vector<Quaternion>& turns, float interval);

// How much the virtual camera should believe that the real one pans. It comes
// to that slowly while it need not follow: `urgency` tells how soon the output
// would leave the frame. The step size is the frame's.
float TrustPanning(float probability, std::optional<float> trusted_before,
                   float urgency, float step_size,
                   const MotionFilteringParams& params);

// The largest part, up to `most`, that blurs no more than the limit. Larger
// parts blur more.
float LimitBlur(float most, float limit,
                const std::function<float(float part)>& blur);

}  // namespace eis
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_SMOOTHING_STEPS_H_
