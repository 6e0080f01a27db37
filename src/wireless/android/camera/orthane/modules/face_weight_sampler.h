#ifndef WIRELESS_ANDROID_CAMERA_ORTHANE_MODULES_FACE_WEIGHT_SAMPLER_H_
#define WIRELESS_ANDROID_CAMERA_ORTHANE_MODULES_FACE_WEIGHT_SAMPLER_H_

#include <cstdint>
#include <optional>
#include <vector>

#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/orthane/lib_orthane/warpfield.h"

namespace wireless_android_camera {
namespace orthane {

struct FaceWeightSamplerOptions {
  // Where perspective begins to stretch faces, and how wide the transition is.
  struct Modulation {
    float centre_radius;
    float softness;
  };

  common::Vector2_32i image_size;  // In pixels.
  common::Vector2_32i grid_size;   // In vertices.
  common::Vector2_32f cell_size;   // In pixels.
  // Without it, faces count the same everywhere.
  std::optional<Modulation> modulation;
};

// Says for each vertex of a mesh how much it belongs to a face, from 0 to 1.
// This one makes a cone of each face's box, 1 in the middle.
class FaceWeightSampler {
 public:
  explicit FaceWeightSampler(const FaceWeightSamplerOptions& options);
  virtual ~FaceWeightSampler() = default;

  // The people in the image, for samplers that look at them. The caller keeps
  // the mask.
  void SetSubjectMaskPtr(const common::Plane<uint8_t, 1>* mask) {
    subject_mask_ = mask;
  }
  const common::Plane<uint8_t, 1>* SubjectMaskPtr() const {
    return subject_mask_;
  }

  // Boxes are in pixels of the image. The lens says where in it the vertices
  // lie, if they are not regular.
  virtual common::Plane<float, 1> Sample(
      const std::vector<common::PixelBox>& face_boxes,
      const std::optional<LensCorrection>& lens);

 protected:
  const common::Vector2_32f image_size_;
  const common::Vector2_32f cell_size_;
  const common::Vector2_32i grid_size_;
  // What each vertex counts if it belongs to a face.
  const common::Plane<float, 1> base_weights_;

 private:
  const common::Plane<uint8_t, 1>* subject_mask_ = nullptr;
};

// Looks at the people themselves: their vertices count, as far as they lie
// inside a face's box.
class NearestFaceWeightSampler : public FaceWeightSampler {
 public:
  using FaceWeightSampler::FaceWeightSampler;

  common::Plane<float, 1> Sample(
      const std::vector<common::PixelBox>& face_boxes,
      const std::optional<LensCorrection>& lens) override;
};

}  // namespace orthane
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_ORTHANE_MODULES_FACE_WEIGHT_SAMPLER_H_
