#ifndef WIRELESS_ANDROID_CAMERA_LIB_FACE_FACE_BOX_H_
#define WIRELESS_ANDROID_CAMERA_LIB_FACE_FACE_BOX_H_

#include <cstdint>

#include "wireless/android/camera/lib_face/face_info.h"

namespace wireless_android_camera {
namespace lib_face {

// Size, centre and id of a face, to find it again in the next image. Lengths
// are fractions of the image's width and height.
struct FaceBox {
  float width = 0;
  float height = 0;
  float center_x = 0;
  float center_y = 0;
  int32_t track_id = -1;
};

// A face that `face_info` does not have is fatal.
FaceBox GetFaceBox(const FaceInfo& face_info, int32_t index);

// How much a face differs from a reference: the changes of its width and
// height, as parts of its own, and the shift of its centre along both axes.
// `similar` says whether each change and the shift stay within the thresholds.
// Empty boxes differ infinitely.
float CompareFaceBoxes(const FaceBox& box, const FaceBox& reference,
                       float size_threshold, float centre_threshold,
                       bool* similar);

}  // namespace lib_face
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LIB_FACE_FACE_BOX_H_
