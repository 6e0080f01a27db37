#ifndef WIRELESS_ANDROID_CAMERA_LIB_FACE_SDK_FACE_DETECTOR_H_
#define WIRELESS_ANDROID_CAMERA_LIB_FACE_SDK_FACE_DETECTOR_H_

#include <cstdint>
#include <memory>
#include <string>

#include "albari/vision/face/sdk/internal/data_carrier.h"
#include "albari/vision/face/sdk/internal/module.h"
#include "util/task/statusor.h"
#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/lib_face/face_info.h"
#include "wireless/android/camera/lib_face/face_tracker_options.pb.h"
#include "wireless/android/camera/lib_face/module_collector.h"

namespace wireless_android_camera {
namespace lib_face {

// The face SDK's modules that are part of this library, "MFTspeed_205" for
// faces and "LMspeed_600" for landmarks, if the build found them.
ModuleCollector* GetFaceSdkModuleCollector();

// Names that say ".emd" are files in the options' folder, others come from that
// collector. Null, and an error in the log, if there is no such module.
std::unique_ptr<albari_vision_face_sdk::Module> LoadSdkModule(
    const FaceTrackerOptions& options, const std::string& name);

// Finds faces with a module of the face SDK, and follows them from image to
// image.
class SdkFaceDetector {
 public:
  // Loads no module if somebody else finds the faces. `options` must outlive
  // this object.
  explicit SdkFaceDetector(const FaceTrackerOptions* options);

  bool HasModule() const { return module_ != nullptr; }

  // Copies an image for the calls below. False, and an error in the log, if it
  // is larger than the options allow.
  bool SetImage(const common::Plane<uint8_t, 1>& image);
  // Null before that.
  albari_vision_face_sdk::DataCarrier* carrier() const {
    return carrier_.get();
  }

  util::StatusOr<FaceInfo> DetectFaces();

 private:
  const FaceTrackerOptions& options_;
  std::unique_ptr<albari_vision_face_sdk::Module> module_;
  std::unique_ptr<albari_vision_face_sdk::DataCarrier> carrier_;
};

}  // namespace lib_face
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LIB_FACE_SDK_FACE_DETECTOR_H_
