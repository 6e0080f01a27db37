/*
 * Connects the face SDK to the tracker interface. SetImage and DetectFaces go to the face
 * detector, whose carrier holds the image. DetectLandmarks writes one face's known landmarks into
 * that same carrier, runs the landmark module on it and reads back landmarks, pose and confidence,
 * so an image must have been set before.
 */
#include "wireless/android/camera/lib_face/face_tracker_face_sdk.h"

#include <optional>
#include <vector>

#include "albari/vision/face/sdk/internal/data_carrier.h"
#include "wireless/android/camera/common/named_timers.h"

namespace wireless_android_camera {
namespace lib_face {
namespace {

using albari_vision_face_sdk::DataCarrier;

using FaceSdkTracker = FaceTrackerWrapper<Wrapper::kFaceSdk>;

[[maybe_unused]] const bool is_registered = [] {
  RegisterFaceTracker(Wrapper::kFaceSdk, [](const FaceTrackerOptions& options) {
    auto tracker = std::make_unique<FaceSdkTracker>(options);
    // One model is enough: without the other, only the calls that need it fail.
    return tracker->HasModule() ? std::move(tracker) : nullptr;
  });
  return true;
}();

}  // namespace

// The detector gets a pointer to the base class's copy of the options, which is built before it;
// the parameter may be gone after the constructor.
FaceSdkTracker::FaceTrackerWrapper(const FaceTrackerOptions& options)
    : FaceTracker(options),
      face_detector_(&this->options()),
      landmark_module_(LoadSdkModule(options, options.landmark_model())) {
  if (landmark_module_ != nullptr) {
    landmark_module_->SetRoll(options.roll_angle());
  }
}

util::Status FaceSdkTracker::DetectLandmarks(const Image& /*frame*/,
                                             int32_t face_index,
                                             FaceInfo* face_info) {
  if (face_detector_.carrier() == nullptr || face_info == nullptr) {
    return util::InvalidArgumentError(
        "The data carrier and face info should not be NULL.");
  }
  if (face_index < 0 || face_index >= face_info->NumFaces()) {
    return util::InvalidArgumentError("The specified face index is invalid.");
  }
  // A run leaves the landmarks that the options name in this list, so with three ids a second call
  // for the same face ends here.
  if (face_info->landmarks[face_index].size() != kNumNeededLandmarks) {
    return util::InvalidArgumentError(
        "The size of the given landmark vector does not match the required "
        "number of landmarks for initialization.");
  }
  if (landmark_module_ == nullptr) {
    return util::FailedPreconditionError("Face tracker is not initialized.");
  }
  // Finding faces may have taken the image away.
  if (!face_detector_.carrier()->GetImageSize().has_value()) {
    return util::FailedPreconditionError(
        "Data carrier contains no image or pretemplate.");
  }
  // Without ids the module is skipped: the landmarks stay, and the confidence is what the carrier
  // already has. A failed run still returns OK, with confidence 0.
  const bool processed = options().landmark_ids_size() == 0 ||
                         RunLandmarkModule(face_index, face_info);
  face_info->landmark_confidences[face_index] =
      processed ? face_detector_.carrier()->GetConfidence() : 0;
  return util::OkStatus();
}

bool FaceSdkTracker::RunLandmarkModule(int32_t face_index,
                                       FaceInfo* face_info) {
  const common::ScopedTimer timer("Detects Landmarks");
  DataCarrier* const carrier = face_detector_.carrier();
  // Read before the module runs, as a module may take the image away. DetectLandmarks has checked
  // that there is a size.
  const DataCarrier::Size size = *carrier->GetImageSize();
  std::vector<common::Vector3_32f>& landmarks =
      face_info->landmarks[face_index];
  bool has_landmarks = false;
  for (int32_t i = 0; i < kNumNeededLandmarks; ++i) {
    // One that was not found would pull the face into the image's corner.
    if (!IsFound(landmarks[i])) continue;
    const auto& [x, y, visibility] = landmarks[i].values;
    // Turns fractions into pixels: in an image of 240 by 180, (0.5, 0.25) becomes (120, 45). Only
    // the first landmark clears the carrier, or each would wipe out the one before.
    carrier->SetLandmark(GetNeededLandmarkIndices()[i].id,
                         {x * size.width, y * size.height, visibility},
                         /*clear=*/!has_landmarks);
    has_landmarks = true;
  }
  if (!has_landmarks) {
    Complain("No landmarks: the face was found without one to begin with.");
  }

  // After a failure the carrier still has what was set above.
  const bool processed = has_landmarks && landmark_module_->Process(*carrier);
  // Comes after the old landmarks were handed over, but before the return on failure, which must
  // leave the list empty.
  landmarks.clear();
  if (!processed) return false;
  // Each id gets an entry, zero if it was not found, so positions match the options.
  for (const int32_t id : options().landmark_ids()) {
    const std::optional<DataCarrier::Vector3> found = carrier->GetLandmark(id);
    landmarks.push_back(found
                            ? common::Vector3_32f{(*found)[0] / size.width,
                                                  (*found)[1] / size.height, 1}
                            : common::Vector3_32f::Zero());
  }
  // A run that yields no pose replaces the old one with zeros, while a failed run leaves it.
  const std::optional<DataCarrier::Vector3> pose = carrier->GetPose();
  face_info->poses[face_index] =
      pose ? FaceInfo::Vector4_32f{(*pose)[0], (*pose)[1], (*pose)[2], 1}
           : FaceInfo::Vector4_32f::Zero();
  return true;
}

}  // namespace lib_face
}  // namespace wireless_android_camera
