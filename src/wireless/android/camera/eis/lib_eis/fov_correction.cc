#include "wireless/android/camera/eis/lib_eis/fov_correction.h"

#include "base/log.h"

namespace wireless_android_camera {
namespace eis {
namespace {

constexpr int32_t kNoCamera = -1;

// factor = offset + slope * lens_position, for the one camera of a product that
// has a correction.
struct FovCalibration {
  int32_t product;
  int32_t camera_id;
  float offset;
  float slope;
};

constexpr FovCalibration kCalibrations[] = {
    {1, 0, 0.93378f, 0.0002136f},      {3, 0, 0.932f, 0.00020822f},
    {4, 0, 0.92639077f, 0.000227189f}, {5, 0, 0.92639077f, 0.000227189f},
    {6, 1, 0.95611143f, 0.00013755f},  {7, 0, 0.91570705f, 0.00025329f},
    {8, 0, 0.91570705f, 0.00025329f},  {9, 0, 0.91570705f, 0.00025329f},
    {10, kNoCamera, 1.0f, 0.0f},
};

}  // namespace

float FovCorrectedFocalRatio(int32_t lens_position, float focal_ratio,
                             int32_t camera_id, int32_t product) {
  for (const FovCalibration& calibration : kCalibrations) {
    if (calibration.product != product) continue;
    if (calibration.camera_id != camera_id || camera_id == kNoCamera) {
      return focal_ratio;
    }
    const float factor = calibration.offset +
                         calibration.slope * static_cast<float>(lens_position);
    return factor * focal_ratio;
  }
  LOG(WARNING) << "Parameters for FOV correction for product " << product
               << ", camera " << camera_id << " is not set.";
  return focal_ratio;
}

}  // namespace eis
}  // namespace wireless_android_camera
