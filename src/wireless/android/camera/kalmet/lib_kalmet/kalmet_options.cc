#include "wireless/android/camera/kalmet/lib_kalmet/kalmet_options.h"

#include "base/log.h"

namespace wireless_android_camera {
namespace kalmet {

void KalmetDefaultOptions(KalmetOptimizationOptions* options,
                          eis::Device device) {
  options->Clear();
  options->set_time_budget_ms(30);
  if (device == eis::kSelfieDevice) {
    options->set_gyro_only(true);
  } else if (device != eis::kOldSelfieDevice) {
    LOG(INFO) << "Using default optmization options for Varek NFOV camera.";
  }
}

void KalmetDefaultFaceTrackerOptions(lib_face::FaceTrackerOptions* options) {
  options->Clear();
  options->set_face_detection_model("MFTspeed_205");
  options->set_landmark_model("LMspeed_600");
  options->set_min_face_size_ratio(0.2f);
  options->set_max_image_size(640);
  // The corners of both eyes, then their middles, the tip of the nose and the
  // corners of the mouth.
  for (const int32_t id : {221, 227, 223, 225, 0, 1, 9, 43, 44}) {
    options->add_landmark_ids(id);
  }
}

}  // namespace kalmet
}  // namespace wireless_android_camera
