#ifndef WIRELESS_ANDROID_CAMERA_ORTHANE_MODULES_FACE_BOX_SEGMENTER_H_
#define WIRELESS_ANDROID_CAMERA_ORTHANE_MODULES_FACE_BOX_SEGMENTER_H_

#include <cstdint>

#include "wireless/android/camera/common/named_timers.h"
#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/orthane/modules/segmenter.h"

namespace wireless_android_camera {
namespace orthane {

struct FaceBoxSegmenterOptions {
  // What is added to each side of a face, as a fraction of the mask. Negative
  // ones make faces smaller; beyond -1 or 1 they are fatal.
  float margin_x = 0.1f;
  float margin_y = 0.1f;
  // In pixels, above 0.
  int32_t mask_width = 256;
  int32_t mask_height = 192;
};

// Takes the boxes of the faces for the people. It needs no image, but fatally
// at least one face.
class FaceBoxSegmenter : public Segmenter {
 public:
  explicit FaceBoxSegmenter(const FaceBoxSegmenterOptions& options);

  common::Plane<uint8_t, 1> CreateMask() override;
  void CreateMask(common::Plane<uint8_t, 1>* dst) override;

 private:
  common::NamedTimers timers_;
  const FaceBoxSegmenterOptions options_;
};

}  // namespace orthane
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_ORTHANE_MODULES_FACE_BOX_SEGMENTER_H_
