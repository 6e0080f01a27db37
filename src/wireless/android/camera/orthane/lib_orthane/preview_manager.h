#ifndef WIRELESS_ANDROID_CAMERA_ORTHANE_LIB_ORTHANE_PREVIEW_MANAGER_H_
#define WIRELESS_ANDROID_CAMERA_ORTHANE_LIB_ORTHANE_PREVIEW_MANAGER_H_

#include <array>
#include <cstdint>
#include <memory>

#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/common/warp_mesh.h"
#include "wireless/android/camera/orthane/lib_orthane/geometric_calibration.pb.h"
#include "wireless/android/camera/orthane/lib_orthane/preview_processor_options.pb.h"
#include "wireless/android/camera/orthane/lib_orthane/warper.h"

namespace wireless_android_camera {
namespace orthane {

// Straightens the preview of a wide-angle lens: makes of the lens's calibration
// a mesh that says where in the captured image each part of the output lies.
//
//   const auto manager = OrthanePreviewManager::Create(calibration);
//   manager->SetMode(OrthanePreviewManager::kFastLensCorrection);
//   manager->SetImageSize({4000, 3000});
//   manager->SetImageTransform(offset, 1);
//   common::LookupMesh mesh = manager->GetLookupMesh();
//   NormalizeMesh({4000, 3000}, &mesh);
//
// Whatever the host says about its lens and its images, there is a mesh; it
// moves nothing if that makes no sense, and the log says why.
class OrthanePreviewManager {
 public:
  enum Mode : int32_t {
    kConfigured = 0,  // What the options say.
    kIdentity = 1,
    // The same correction for both, but each with an image transform of its
    // own.
    kFastLensCorrection = 2,
    kHighQualityLensCorrection = 3,
    kNumberOfModes = 4,
  };

  static std::unique_ptr<OrthanePreviewManager> Create(
      const GeometricCalibration& calibration);

  // False if the calibration describes no lens, so that no mode corrects one.
  bool HasLens() const { return has_lens_; }

  // Another number than those above is reported and changes nothing.
  void SetMode(int32_t mode);

  // In pixels.
  void SetImageSize(const common::Vector2_32i& size);

  // For the current mode: calibration pixel = image point / scale + offset.
  void SetImageTransform(const common::Vector2_32f& offset, float scale);

  // Both have 33 x 25 vertices, in pixels, and describe the same correction.
  common::LookupMesh GetLookupMesh() const;
  common::PlacementMesh GetPlacementMesh() const;

 private:
  using PointWarp =
      common::Vector2_32f (WarperBase::*)(const common::Vector2_32f&) const;

  common::WarpMesh GetMesh(PointWarp warp) const;

  explicit OrthanePreviewManager(const OrthanePreviewProcessorOptions& options);

  OrthanePreviewProcessorOptions options_;
  int32_t mode_ = kConfigured;
  bool has_lens_ = false;
  std::array<std::unique_ptr<WarperBase>, kNumberOfModes> warpers_;
};

// The warp that the options describe, for a warp type of theirs or any other
// number. One that cannot be made is reported and moves nothing.
std::unique_ptr<WarperBase> CreateWarper(
    const OrthanePreviewProcessorOptions& options, int32_t warp_type);

// Turns pixels into fractions of the image, counted from its centre. For a size
// that is not positive, the mesh moves nothing afterwards.
void NormalizeMesh(const common::Vector2_32f& image_size,
                   common::WarpMesh* mesh);

}  // namespace orthane
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_ORTHANE_LIB_ORTHANE_PREVIEW_MANAGER_H_
