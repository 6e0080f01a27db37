#ifndef WIRELESS_ANDROID_CAMERA_LIB_FACE_FACE_TRACKER_OMBRIN_H_
#define WIRELESS_ANDROID_CAMERA_LIB_FACE_FACE_TRACKER_OMBRIN_H_

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "util/task/status.h"
#include "util/task/statusor.h"
#include "wireless/android/camera/common/rotated_rectangle.h"
#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/lib_face/face_info.h"
#include "wireless/android/camera/lib_face/face_tracker.h"
#include "wireless/android/camera/lib_face/landmark_detector.h"
#include "wireless/android/camera/lib_face/sdk_face_detector.h"

namespace wireless_android_camera {
namespace lib_face {

// Lets the face SDK find faces, and the GPU follow the landmarks of one face
// through the full frames: it looks for them around those of the last frame.
template <>
class FaceTrackerWrapper<Wrapper::kGpuLandmarks> : public FaceTracker {
 public:
  // With the detector that the options choose.
  explicit FaceTrackerWrapper(const FaceTrackerOptions& options);
  // Without a detector there are no landmarks.
  FaceTrackerWrapper(const FaceTrackerOptions& options,
                     std::unique_ptr<LandmarkDetector> landmark_detector);

  // False if all models are missing.
  bool HasModel() const {
    return face_detector_.HasModule() || landmark_detector_ != nullptr;
  }

  bool SetImage(const Image& image) override {
    return face_detector_.SetImage(image);
  }
  util::StatusOr<FaceInfo> DetectFaces() override {
    return face_detector_.DetectFaces();
  }
  util::Status DetectLandmarks(const Image& frame, int32_t face_index,
                               FaceInfo* face_info) override;

  // The landmarks that the options name, or none, and a reason in the log, if
  // they cannot be found. Those that the detector does not know are (0, 0, 0).
  // Follows the last landmarks as long as the face is about where they are. A
  // negative index follows them in any case.
  std::vector<common::Vector3_32f> TrackFaceLandmarks(const Image& image,
                                                      const FaceInfo& face_info,
                                                      int32_t face_index);

 private:
  bool ChooseRegion(const common::Vector2_32i& image_size,
                    const FaceInfo& face_info, int32_t face_index);
  bool RegionOfFace(const common::Vector2_32i& image_size,
                    const FaceInfo& face_info, int32_t face_index);
  void RegionOfLandmarks(const common::Vector2_32i& image_size,
                         const std::vector<common::Vector3_32f>& landmarks);

  SdkFaceDetector face_detector_;
  const std::unique_ptr<LandmarkDetector> landmark_detector_;
  // Where to look for the landmarks, in pixels of the frame.
  std::optional<common::RotatedRectangle> face_region_;
};

}  // namespace lib_face
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LIB_FACE_FACE_TRACKER_OMBRIN_H_
