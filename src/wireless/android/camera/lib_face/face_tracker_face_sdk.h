#ifndef WIRELESS_ANDROID_CAMERA_LIB_FACE_FACE_TRACKER_FACE_SDK_H_
#define WIRELESS_ANDROID_CAMERA_LIB_FACE_FACE_TRACKER_FACE_SDK_H_

#include <cstdint>
#include <memory>

#include "albari/vision/face/sdk/internal/module.h"
#include "util/task/status.h"
#include "util/task/statusor.h"
#include "wireless/android/camera/lib_face/face_info.h"
#include "wireless/android/camera/lib_face/face_tracker.h"
#include "wireless/android/camera/lib_face/sdk_face_detector.h"

namespace wireless_android_camera {
namespace lib_face {

// Lets the face SDK find both faces and landmarks, the latter in the image that
// was set, not in the full frame.
template <>
class FaceTrackerWrapper<Wrapper::kFaceSdk> : public FaceTracker {
 public:
  explicit FaceTrackerWrapper(const FaceTrackerOptions& options);

  // False if both models are missing.
  bool HasModule() const {
    return face_detector_.HasModule() || landmark_module_ != nullptr;
  }

  bool SetImage(const Image& image) override {
    return face_detector_.SetImage(image);
  }
  util::StatusOr<FaceInfo> DetectFaces() override {
    return face_detector_.DetectFaces();
  }
  // Also finds the face's pose and says how sure the landmarks are.
  util::Status DetectLandmarks(const Image& frame, int32_t face_index,
                               FaceInfo* face_info) override;

 private:
  // False, without any landmarks, if the module gives up.
  bool RunLandmarkModule(int32_t face_index, FaceInfo* face_info);

  SdkFaceDetector face_detector_;
  const std::unique_ptr<albari_vision_face_sdk::Module> landmark_module_;
};

}  // namespace lib_face
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LIB_FACE_FACE_TRACKER_FACE_SDK_H_
