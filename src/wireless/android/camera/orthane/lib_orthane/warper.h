#ifndef WIRELESS_ANDROID_CAMERA_ORTHANE_LIB_ORTHANE_WARPER_H_
#define WIRELESS_ANDROID_CAMERA_ORTHANE_LIB_ORTHANE_WARPER_H_

#include <cstdint>
#include <memory>
#include <utility>

#include "util/task/statusor.h"
#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/orthane/lib_orthane/geometric_calibration.pb.h"
#include "wireless/android/camera/orthane/lib_orthane/warpfield.h"

namespace wireless_android_camera {
namespace orthane {

// Carries points between the corrected image, which people see, and the one
// that the camera captured. Corrections wrap each other:
//
//   util::StatusOr<std::unique_ptr<WarperBase>> warper =
//       LensCorrectionWarp::Create(std::make_unique<IdentityWarper>(), lens);
class WarperBase {
 public:
  virtual ~WarperBase() = default;

  // The point that the corrected image shows at `p`.
  virtual common::Vector2_32f ToCaptured(
      const common::Vector2_32f& p) const = 0;
  // Where the corrected image shows the captured `p`.
  virtual common::Vector2_32f ToCorrected(
      const common::Vector2_32f& p) const = 0;

  // Tells where the caller's image lies in that of the calibration:
  // calibration pixel = image point / scale + offset.
  virtual void SetImageTransform(const common::Vector2_32f& offset,
                                 float scale) = 0;
};

class IdentityWarper : public WarperBase {
 public:
  common::Vector2_32f ToCaptured(const common::Vector2_32f& p) const override {
    return p;
  }
  common::Vector2_32f ToCorrected(const common::Vector2_32f& p) const override {
    return p;
  }
  void SetImageTransform(const common::Vector2_32f&, float) override {}
};

// Passes everything on. Corrections add their own step on the corrected side.
class Decorator : public WarperBase {
 public:
  explicit Decorator(std::unique_ptr<WarperBase> inner)
      : inner_(std::move(inner)) {}

  common::Vector2_32f ToCaptured(const common::Vector2_32f& p) const override {
    return inner_->ToCaptured(p);
  }
  common::Vector2_32f ToCorrected(const common::Vector2_32f& p) const override {
    return inner_->ToCorrected(p);
  }
  void SetImageTransform(const common::Vector2_32f& offset,
                         float scale) override {
    inner_->SetImageTransform(offset, scale);
  }

 private:
  const std::unique_ptr<WarperBase> inner_;
};

// Undoes the distortion of a lens and zooms so that the calibration's target
// region fills the image.
class LensCorrectionWarp : public Decorator {
 public:
  // INVALID_ARGUMENT for a calibration that describes no lens.
  static util::StatusOr<std::unique_ptr<WarperBase>> Create(
      std::unique_ptr<WarperBase> inner,
      const GeometricCalibration& calibration);

  common::Vector2_32f ToCaptured(const common::Vector2_32f& p) const override;
  common::Vector2_32f ToCorrected(const common::Vector2_32f& p) const override;
  void SetImageTransform(const common::Vector2_32f& offset,
                         float scale) override;

 private:
  LensCorrectionWarp(std::unique_ptr<WarperBase> inner, LensCorrection lens,
                     RadialMapping undistortion)
      : Decorator(std::move(inner)),
        lens_(lens),
        undistortion_(std::move(undistortion)) {}

  LensCorrection lens_;
  RadialMapping undistortion_;
};

// Compresses the outer parts of the image, which perspective stretches.
class StereographicWarp : public Decorator {
 public:
  struct Parameters {
    int32_t width;  // In pixels.
    int32_t height;
    float diagonal_fov;  // In degrees.
    float strength;      // 0 for the full effect, 1 for none.
  };

  // INVALID_ARGUMENT for images and lenses that do not exist.
  static util::StatusOr<std::unique_ptr<WarperBase>> Create(
      std::unique_ptr<WarperBase> inner, const Parameters& parameters);

  common::Vector2_32f ToCaptured(const common::Vector2_32f& p) const override;
  common::Vector2_32f ToCorrected(const common::Vector2_32f& p) const override;
  void SetImageTransform(const common::Vector2_32f& offset,
                         float scale) override;

 private:
  StereographicWarp(std::unique_ptr<WarperBase> inner, RadialMapping inverse,
                    RadialMapping forward)
      : Decorator(std::move(inner)),
        to_perspective_(std::move(inverse)),
        from_perspective_(std::move(forward)) {}

  RadialMapping to_perspective_;
  RadialMapping from_perspective_;
};

}  // namespace orthane
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_ORTHANE_LIB_ORTHANE_WARPER_H_
