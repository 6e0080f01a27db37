/*
 * Scales a focal ratio by a factor that is linear in the lens position, looked up in a table by
 * device. A device that is missing from the table gets its ratio back unchanged, with a warning.
 */
#include "wireless/android/camera/eis/lib_eis/fov_correction.h"

#include "base/log.h"

namespace wireless_android_camera {
namespace eis {
namespace {

// Marks a device that is known to need no correction. Its entry keeps the lookup from ending in
// the warning.
constexpr int32_t kNoCamera = -1;

// factor = offset + slope * lens_position, for the one camera of a device that
// has a correction.
struct FovCalibration {
  Device device;
  int32_t camera_id;
  float offset;
  float slope;
};

// One entry per device: the search ends at the first match, so a second entry for another camera
// would never be reached.
constexpr FovCalibration kCalibrations[] = {
    {kImageMotionDevice, kRearCamera, 0.93378f, 0.0002136f},
    {kGyroDevice, kRearCamera, 0.932f, 0.00020822f},
    {kOlder4kVideoDevice, kRearCamera, 0.92639077f, 0.000227189f},
    {kOlderVideoDevice, kRearCamera, 0.92639077f, 0.000227189f},
    {kOldSelfieDevice, kSelfieCamera, 0.95611143f, 0.00013755f},
    {kOldVideoDevice, kRearCamera, 0.91570705f, 0.00025329f},
    {kVideoDevice, kRearCamera, 0.91570705f, 0.00025329f},
    {k4kVideoDevice, kRearCamera, 0.91570705f, 0.00025329f},
    {kSelfieDevice, kNoCamera, 1.0f, 0.0f},
};

}  // namespace

float FovCorrectedFocalRatio(int32_t lens_position, float focal_ratio,
                             int32_t camera_id, Device device) {
  for (const FovCalibration& calibration : kCalibrations) {
    if (calibration.device != device) continue;
    // The device is known and this camera has no correction, so there is nothing to warn about.
    if (calibration.camera_id != camera_id) return focal_ratio;
    // For kVideoDevice at position 333 this is 0.91570705 + 0.00025329 * 333 = 1.00005262.
    const float factor = calibration.offset +
                         calibration.slope * static_cast<float>(lens_position);
    return factor * focal_ratio;
  }
  LOG(WARNING) << "Parameters for FOV correction for product " << device
               << ", camera " << camera_id << " is not set.";
  return focal_ratio;
}

}  // namespace eis
}  // namespace wireless_android_camera
