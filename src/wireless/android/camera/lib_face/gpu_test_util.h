#ifndef WIRELESS_ANDROID_CAMERA_LIB_FACE_GPU_TEST_UTIL_H_
#define WIRELESS_ANDROID_CAMERA_LIB_FACE_GPU_TEST_UTIL_H_

#include <array>
#include <cstdint>
#include <vector>

#include "absl/strings/string_view.h"
#include "wireless/android/camera/common/embedded_file.h"
#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/common/rotated_rectangle.h"
#include "wireless/android/camera/common/vector.h"

// Tests of landmark detectors look for the four spots of a tilted die. Their
// networks see it upright, in kSpotInputSize pixels along each side, and find
// one spot in each quarter: upper left, upper right, lower left, lower right.
namespace wireless_android_camera {
namespace lib_face {

// The region's sides lie along (0.8, 0.6) and (-0.6, 0.8).
constexpr common::RotatedRectangle kDie = {0.6435011f, 100, 220, 60, 180};
constexpr std::array<common::Vector2_32f, 4> kSpots = {
    {{154, 78}, {202, 114}, {118, 126}, {166, 162}}};  // In pixels.
constexpr int32_t kSpotInputSize = 32;
// A spot's sum over the pixels that a network sees, each from 0 to 1.
extern const float kSpotSum;

// The die in ION memory, on which the GPU may look. aion::Init comes before it.
class DieImage {
 public:
  explicit DieImage(const std::array<common::Vector2_32f, 4>& spots = kSpots);
  ~DieImage();
  DieImage(const DieImage&) = delete;
  DieImage& operator=(const DieImage&) = delete;

  // To be flushed after a change.
  common::Plane<uint8_t, 1>& plane() { return plane_; }
  const common::Plane<uint8_t, 1>& plane() const { return plane_; }

 private:
  common::Plane<uint8_t, 1> plane_;
};

// Expects the spots, over and over, as fractions of the image.
void ExpectSpots(const std::vector<common::Vector3_32f>& landmarks,
                 const std::array<common::Vector2_32f, 4>& spots = kSpots);

common::EmbeddedFile MakeEmbeddedFile(const char* name,
                                      absl::string_view contents);

// The files of a network of 133 landmarks that finds the spots, over and over.
// Another description may take the place of its own.
std::vector<common::EmbeddedFile> MakeSpotNetwork(
    absl::string_view description = "");

}  // namespace lib_face
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LIB_FACE_GPU_TEST_UTIL_H_
