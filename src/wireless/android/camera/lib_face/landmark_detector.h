#ifndef WIRELESS_ANDROID_CAMERA_LIB_FACE_LANDMARK_DETECTOR_H_
#define WIRELESS_ANDROID_CAMERA_LIB_FACE_LANDMARK_DETECTOR_H_

#include <cstdint>
#include <vector>

#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/common/rotated_rectangle.h"
#include "wireless/android/camera/common/vector.h"

namespace wireless_android_camera {
namespace lib_face {

// Finds the landmarks of a face whose place in the image is roughly known. One
// thread at a time uses a detector.
class LandmarkDetector {
 public:
  virtual ~LandmarkDetector() = default;

  // `face_region` is in pixels. Landmarks are x and y, as fractions of the
  // image, and visibility. After a failure, which is logged, there are none.
  virtual bool DetectLandmarks(const common::Plane<uint8_t, 1>& image,
                               const common::RotatedRectangle& face_region,
                               std::vector<common::Vector3_32f>* landmarks) = 0;
};

}  // namespace lib_face
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LIB_FACE_LANDMARK_DETECTOR_H_
