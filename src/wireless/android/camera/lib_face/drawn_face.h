#ifndef WIRELESS_ANDROID_CAMERA_LIB_FACE_DRAWN_FACE_H_
#define WIRELESS_ANDROID_CAMERA_LIB_FACE_DRAWN_FACE_H_

#include <array>
#include <cstdint>

#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/lib_face/face_info.h"

namespace wireless_android_camera {
namespace lib_face {

// A drawn face, for tests of all that lies between a picture and what is done
// about the face in it:
//
//   ASSERT_TRUE(KnowDrawnFaces());
//   DrawFace({200, 80, 40}, &luma);
//
// Programs that link this unit have models for such faces in place of those
// that the build may have found.

// Prepares the models. False if the face library does not take them.
[[nodiscard]] bool KnowDrawnFaces();

// A square of 4 x 4 cells.
struct DrawnFace {
  int32_t left, top, cell_size;
};

// The face has to lie in the image.
void DrawFace(const DrawnFace& face, common::Plane<uint8_t, 1>* image);

// Where its landmarks are in the image, in pixels, in the order of
// GetNeededLandmarkIndices().
std::array<common::Vector2_32f, kNumNeededLandmarks> NeededLandmarksOf(
    const DrawnFace& face);

}  // namespace lib_face
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LIB_FACE_DRAWN_FACE_H_
