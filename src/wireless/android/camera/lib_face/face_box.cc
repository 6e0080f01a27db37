#include "wireless/android/camera/lib_face/face_box.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "base/check.h"
#include "base/log.h"

namespace wireless_android_camera {
namespace lib_face {

FaceBox GetFaceBox(const FaceInfo& face_info, int32_t index) {
  CHECK(face_info.NumFaces() > index)
      << "Face index " << index << " exceeds the number of faces ("
      << face_info.NumFaces() << ")";
  const auto& [x_min, x_max, y_min, y_max] = face_info.face_boxes[index].values;
  const float width = x_max - x_min;
  const float height = y_max - y_min;
  return {width, height, x_min + width * 0.5f, y_min + height * 0.5f,
          face_info.track_ids[index]};
}

float CompareFaceBoxes(const FaceBox& box, const FaceBox& reference,
                       float size_threshold, float centre_threshold,
                       bool* similar) {
  // Also refuses what is not a number.
  if (!(std::min(box.width, box.height) > 0 &&
        std::min(reference.width, reference.height) > 0)) {
    LOG(WARNING) << "Image size should be positive.";
    *similar = false;
    return std::numeric_limits<float>::infinity();
  }
  const float width_change = std::abs(box.width - reference.width) / box.width;
  const float height_change =
      std::abs(box.height - reference.height) / box.height;
  const float shift = std::abs(box.center_x - reference.center_x) +
                      std::abs(box.center_y - reference.center_y);
  *similar = width_change <= size_threshold &&
             height_change <= size_threshold && shift <= centre_threshold;
  return width_change + height_change + shift;
}

}  // namespace lib_face
}  // namespace wireless_android_camera
