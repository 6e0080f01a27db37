#include "wireless/android/camera/lib_face/sdk_face_detector.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <optional>

#include "absl/strings/match.h"
#include "absl/strings/str_cat.h"
#include "albari/vision/face/sdk/internal/face_library.h"
#include "base/file_path.h"
#include "base/log.h"
#include "wireless/android/camera/common/embedded_file.h"
#include "wireless/android/camera/common/named_timers.h"
#include "wireless/android/camera/lib_face/embedded_files.h"

namespace wireless_android_camera {
namespace lib_face {
namespace {

using albari_vision_face_sdk::DataCarrier;
using albari_vision_face_sdk::Module;

// Of an image of that size.
void AppendFace(const DataCarrier& carrier, const DataCarrier::Size& size,
                FaceInfo* faces) {
  const std::optional<DataCarrier::Box> box = carrier.GetBoundingBox();
  if (!box.has_value()) {
    LOG(ERROR) << "No bounding box information available in data carrier.";
    return;
  }
  const float x_scale = 1.0f / size.width;
  const float y_scale = 1.0f / size.height;
  faces->face_boxes.push_back({box->x_min * x_scale, box->x_max * x_scale,
                               box->y_min * y_scale, box->y_max * y_scale});

  std::vector<common::Vector3_32f> landmarks;
  for (const NeededLandmark& needed : GetNeededLandmarkIndices()) {
    const std::optional<DataCarrier::Vector3> found =
        carrier.GetLandmark(needed.id);
    landmarks.push_back(found ? common::Vector3_32f{(*found)[0] * x_scale,
                                                    (*found)[1] * y_scale, 1}
                              : common::Vector3_32f::Zero());
  }
  faces->landmarks.push_back(landmarks);

  const std::optional<DataCarrier::Vector3> pose = carrier.GetPose();
  faces->poses.push_back(
      pose ? FaceInfo::Vector4_32f{(*pose)[0], (*pose)[1], (*pose)[2], 1}
           : FaceInfo::Vector4_32f::Zero());
  faces->track_ids.push_back(carrier.GetTrackId());
  faces->landmark_confidences.push_back(0);
}

}  // namespace

ModuleCollector* GetFaceSdkModuleCollector() {
  static ModuleCollector* const collector = [] {
    auto* const modules = new ModuleCollector;
    for (const char* const name : {"LMspeed_600", "MFTspeed_205"}) {
      const common::EmbeddedFile* const file = common::FindEmbeddedFile(
          kFaceSdkModels, absl::StrCat("models/", name), ".emd");
      if (file != nullptr) modules->Add(name, file->data, file->size);
    }
    return modules;
  }();
  return collector;
}

std::unique_ptr<Module> LoadSdkModule(const FaceTrackerOptions& options,
                                      const std::string& name) {
  albari_vision_face_sdk::InitSdk();
  auto module = std::make_unique<Module>();
  if (absl::StrContains(name, ".emd")) {
    const bool loaded = module->Load(base::JoinPath(options.model_dir(), name));
    return loaded ? std::move(module) : nullptr;
  }
  const void* data;
  size_t size;
  if (!GetFaceSdkModuleCollector()->Get(name, &data, &size)) {
    LOG(ERROR) << "The face module " << name << " is not part of this library.";
    return nullptr;
  }
  return module->Load(data, size) ? std::move(module) : nullptr;
}

SdkFaceDetector::SdkFaceDetector(const FaceTrackerOptions* options)
    : options_(*options) {
  if (options_.use_external_face_detection()) return;
  module_ = LoadSdkModule(options_, options_.face_detection_model());
  if (module_ == nullptr) return;
  // Modules without these settings do without.
  module_->SetRoll(options_.roll_angle());
  module_->SetMaxObjects(options_.max_num_faces());
}

bool SdkFaceDetector::SetImage(const common::Plane<uint8_t, 1>& image) {
  carrier_ = nullptr;
  if (std::max(image.Width(), image.Height()) > options_.max_image_size()) {
    LOG(ERROR) << "Input image size is larger than preset maximum image size.";
    return false;
  }
  const albari_vision_face_sdk::FaceLibrary* const library =
      albari_vision_face_sdk::GetFaceLibrary();
  if (library == nullptr) return false;
  carrier_ = library->NewCarrier();
  carrier_->PutImage(image.Row(0), image.Width(), image.Height(),
                     /*channels=*/1, image.stride);
  return true;
}

util::StatusOr<FaceInfo> SdkFaceDetector::DetectFaces() {
  if (module_ == nullptr) {
    return util::FailedPreconditionError("Face tracker is not initialized.");
  }
  if (carrier_ == nullptr) {
    return util::FailedPreconditionError("Data carrier is null.");
  }
  const std::optional<DataCarrier::Size> size = carrier_->GetImageSize();
  if (!size.has_value()) {
    return util::FailedPreconditionError(
        "Data carrier contains no image or pretemplate.");
  }
  const int32_t longer_side = std::max(size->width, size->height);
  if (!module_->SetRange(
          std::trunc(options_.min_face_size_ratio() * longer_side),
          std::trunc(options_.max_face_size_ratio() * longer_side))) {
    return util::AbortedError("Cannot set face range for face tracker.");
  }

  const common::ScopedTimer timer("Detects/Tracks Faces");
  FaceInfo faces;
  if (!module_->Process(*carrier_)) return faces;
  while (module_->NextResult(carrier_.get())) {
    if (carrier_->GetConfidence() > options_.min_face_confidence()) {
      AppendFace(*carrier_, *size, &faces);
    }
  }
  return faces;
}

}  // namespace lib_face
}  // namespace wireless_android_camera
