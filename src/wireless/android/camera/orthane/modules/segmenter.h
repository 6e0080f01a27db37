#ifndef WIRELESS_ANDROID_CAMERA_ORTHANE_MODULES_SEGMENTER_H_
#define WIRELESS_ANDROID_CAMERA_ORTHANE_MODULES_SEGMENTER_H_

#include <cstdint>
#include <optional>

#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/lib_face/face_info.h"
#include "wireless/android/camera/orthane/lib_orthane/image_buffer_ptr.h"

namespace wireless_android_camera {
namespace orthane {

// Finds the people in an image: masks are 255 where one is and 0 elsewhere.
// They cover the whole image, whatever their size.
class Segmenter {
 public:
  virtual ~Segmenter() = default;

  // The caller keeps both until the mask is made.
  void SetImagePtr(const ImageBufferPtr* image) { image_ = image; }
  const ImageBufferPtr* GetImagePtr() const { return image_; }
  void SetFaceInfoPtr(const lib_face::FaceInfo* faces) { faces_ = faces; }
  const lib_face::FaceInfo* GetFaceInfoPtr() const { return faces_; }

  // Quarter turns, clockwise, that set the image upright: 0 to 3.
  void SetImageRotation(int32_t rotation) { image_rotation_ = rotation; }
  const std::optional<int32_t>& GetImageRotation() const {
    return image_rotation_;
  }

  // A wish that segmenters may ignore.
  void SetMaskSize(const common::Vector2_32i& size) { mask_size_ = size; }
  const std::optional<common::Vector2_32i>& GetMaskSize() const {
    return mask_size_;
  }

  virtual common::Plane<uint8_t, 1> CreateMask() = 0;
  // Gives `dst` the size of the mask.
  virtual void CreateMask(common::Plane<uint8_t, 1>* dst) = 0;

 private:
  const ImageBufferPtr* image_ = nullptr;
  const lib_face::FaceInfo* faces_ = nullptr;
  std::optional<int32_t> image_rotation_;
  std::optional<common::Vector2_32i> mask_size_;
};

}  // namespace orthane
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_ORTHANE_MODULES_SEGMENTER_H_
