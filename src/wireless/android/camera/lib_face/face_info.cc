/*
 * Copies, empties, checks and prints sets of faces, and hands out two fixed tables of landmark
 * ids. A set is five parallel lists, so a face is one index into all of them, and the functions
 * here rely on equally long lists without checking this. The tables are built once and shared by
 * reference.
 */
#include "wireless/android/camera/lib_face/face_info.h"

#include "absl/strings/str_format.h"

namespace wireless_android_camera {
namespace lib_face {

void FaceInfo::Clear() { *this = {}; }

// `index` must be valid in all five lists of `other`. A new list in FaceInfo needs a line of its
// own here, or it stays shorter than the rest; Clear covers it by itself.
void FaceInfo::AppendFace(const FaceInfo& other, int32_t index) {
  face_boxes.push_back(other.face_boxes[index]);
  poses.push_back(other.poses[index]);
  landmarks.push_back(other.landmarks[index]);
  track_ids.push_back(other.track_ids[index]);
  landmark_confidences.push_back(other.landmark_confidences[index]);
}

bool HasSize(const FaceInfo::Vector4_32f& box) {
  const auto& [x_min, x_max, y_min, y_max] = box.values;
  // Both comparisons are strict, so a box of zeros, or one with x_min equal to x_max, has no size.
  return x_max > x_min && y_max > y_min;
}

bool IsFound(const common::Vector3_32f& landmark) {
  return landmark != common::Vector3_32f::Zero();
}

std::string FormatFaceInfoLine(const FaceInfo& face_info) {
  std::string line = absl::StrFormat("%d ", face_info.NumFaces());
  for (int32_t i = 0; i < face_info.NumFaces(); ++i) {
    for (const float value : face_info.poses[i].values) {
      absl::StrAppendFormat(&line, "%f ", value);
    }
    for (const float value : face_info.face_boxes[i].values) {
      absl::StrAppendFormat(&line, "%f ", value);
    }
    absl::StrAppendFormat(&line, " %d ", face_info.landmarks[i].size());
    for (const common::Vector3_32f& point : face_info.landmarks[i]) {
      absl::StrAppendFormat(&line, "%f %f %f ", point.x(), point.y(),
                            point.z());
    }
    absl::StrAppendFormat(&line, "%f %d ", face_info.landmark_confidences[i],
                          face_info.track_ids[i]);
  }
  return line + "\n";
}

const std::array<NeededLandmark, kNumNeededLandmarks>&
GetNeededLandmarkIndices() {
  // The position counts: entry i describes slot i of a face's landmarks, so id 9 belongs in slot
  // 2.
  static constexpr std::array<NeededLandmark, kNumNeededLandmarks> kLandmarks =
      {{{0, 0.3481f, 0.3481f, 0},
        {1, 0.6926f, 0.3481f, 0},
        {9, 0.4937f, 0.5229f, 0},
        {45, 0.4937f, 0.6926f, 0},
        {240, 0.1518f, 0.5357f, 0},
        {241, 0.8603f, 0.5473f, 0}}};
  return kLandmarks;
}

const std::map<int32_t, int32_t>& GetLandmarkIndexMapping() {
  // Never deleted, so the reference holds even while other statics are destroyed.
  static const auto* const indices = new std::map<int32_t, int32_t>{
      {0, 60},   {1, 76},   {2, 36},   {3, 45},    {5, 51},
      {9, 127},  {43, 130}, {44, 129}, {200, 128}, {221, 64},
      {223, 56}, {225, 79}, {227, 72}};
  return *indices;
}

}  // namespace lib_face
}  // namespace wireless_android_camera
