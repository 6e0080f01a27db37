#ifndef WIRELESS_ANDROID_CAMERA_LIB_FACE_FACE_INFO_H_
#define WIRELESS_ANDROID_CAMERA_LIB_FACE_FACE_INFO_H_

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "wireless/android/camera/common/vector.h"

namespace wireless_android_camera {
namespace lib_face {

// The faces in one image. The lists have one entry for each face, in the same
// order. Positions are fractions of the image's width and height.
struct FaceInfo {
  using Vector4_32f = common::Vector<float, 4>;

  int32_t NumFaces() const { return static_cast<int32_t>(face_boxes.size()); }

  void Clear();
  // Takes over one face of another image.
  void AppendFace(const FaceInfo& other, int32_t index);

  std::vector<Vector4_32f> face_boxes;  // x_min, x_max, y_min, y_max.
  std::vector<Vector4_32f> poses;       // Three angles in degrees; 1 if known.
  std::vector<std::vector<common::Vector3_32f>> landmarks;  // x, y, visibility.
  std::vector<int32_t> track_ids;  // -1 for a face that is not tracked.
  std::vector<float> landmark_confidences;
};

// Whether there is anything in one of `face_boxes`. Hosts cut off what lies
// beyond the border, until nothing is left of a face, or fill up their lists
// with empty boxes.
bool HasSize(const FaceInfo::Vector4_32f& box);

// Finders leave (0, 0, 0) in the place of a landmark that they do not see.
bool IsFound(const common::Vector3_32f& landmark);

// The faces as one line of a log: their number, then for each one its pose, its
// box, two blanks, the number of landmarks and these, the confidence and the
// id.
std::string FormatFaceInfoLine(const FaceInfo& face_info);

// A landmark that stabilisation follows: its id in the face models, and its
// place on a frontal face, as fractions of the face's box.
struct NeededLandmark {
  int32_t id;
  float x, y, z;
};
constexpr int32_t kNumNeededLandmarks = 6;

// The lists of landmarks above keep this order.
const std::array<NeededLandmark, kNumNeededLandmarks>&
GetNeededLandmarkIndices();

// Where the GPU's landmark detector reports a landmark of the face models.
const std::map<int32_t, int32_t>& GetLandmarkIndexMapping();

}  // namespace lib_face
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LIB_FACE_FACE_INFO_H_
