#include "wireless/android/camera/lib_face/face_info.h"

namespace wireless_android_camera {
namespace lib_face {

void FaceInfo::Clear() { *this = {}; }

void FaceInfo::AppendFace(const FaceInfo& other, int32_t index) {
  face_boxes.push_back(other.face_boxes[index]);
  poses.push_back(other.poses[index]);
  landmarks.push_back(other.landmarks[index]);
  track_ids.push_back(other.track_ids[index]);
  landmark_confidences.push_back(other.landmark_confidences[index]);
}

const std::array<NeededLandmark, kNumNeededLandmarks>&
GetNeededLandmarkIndices() {
  static constexpr std::array<NeededLandmark, kNumNeededLandmarks> kLandmarks =
      {{{0, 0.3481f, 0.3481f, 0},
        {1, 0.6926f, 0.3481f, 0},
        {9, 0.4937f, 0.5229f, 0},
        {45, 0.4937f, 0.6926f, 0},
        {240, 0.1518f, 0.5357f, 0},
        {241, 0.8603f, 0.5473f, 0}}};
  return kLandmarks;
}

}  // namespace lib_face
}  // namespace wireless_android_camera
