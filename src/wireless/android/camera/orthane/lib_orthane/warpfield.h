#ifndef WIRELESS_ANDROID_CAMERA_ORTHANE_LIB_ORTHANE_WARPFIELD_H_
#define WIRELESS_ANDROID_CAMERA_ORTHANE_LIB_ORTHANE_WARPFIELD_H_

#include <array>
#include <vector>

#include "util/task/status.h"
#include "util/task/statusor.h"
#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/orthane/lib_orthane/geometric_calibration.pb.h"
#include "wireless/android/camera/orthane/lib_orthane/perspective_correction.h"

namespace wireless_android_camera {
namespace orthane {

// Where an image lies in that of the calibration:
// calibration pixel = image point / scale + offset.
struct ImageSimilarity {
  ImageSimilarity() = default;
  ImageSimilarity(const common::Vector2_32f& offset, float scale)
      : offset(offset), scale(scale), inverse_scale(1 / scale) {}

  common::Vector2_32f offset;
  float scale = 1;
  float inverse_scale = 1;
};

// A lens: how it distorts a picture that a pinhole would take.
struct LensCorrection {
  static constexpr int kMaxDistortionModelLength = 12;

  // Where the lens puts a point of the undistorted image.
  common::Vector2_32f Distort(const common::Vector2_32f& p) const;

  ImageSimilarity similarity;
  common::Vector2_32f focal_length;
  common::Vector2_32f principal_point;
  float k1, k2, p1, p2, k3, k4, k5, k6, s1, s2, s3, s4;
  // Above 1, the undistorted image shows more.
  float zoom = 1;
  // The inverse of the intrinsic matrix, row by row.
  std::array<float, 9> inverse_intrinsics;
};

// Moves points towards a centre or away from it, by a factor for each distance.
struct RadialMapping {
  // Rounds the distance down, without interpolation. The last factor holds for
  // all that lies beyond.
  common::Vector2_32f Apply(const common::Vector2_32f& p) const;

  ImageSimilarity similarity;
  std::vector<float> table;  // The factor at each whole radius; never empty.
  common::Vector2_32f centre;
};

// The largest radius that tables are made for, in pixels. It is beyond any
// sensor, so larger ones come from wrong data.
constexpr float kMaxRadius = 1 << 16;

// All of these say INVALID_ARGUMENT for what is no lens.
util::StatusOr<LensCorrection> CreateLensCorrection(
    const GeometricCalibration& calibration);

// Undoes the lens's radial distortion up to `max_radius`, in distorted pixels,
// after a zoom by `scale`.
util::StatusOr<RadialMapping> CreateUndistortionTable(
    const GeometricCalibration& calibration, float max_radius, float scale);

// From an undistorted radius, times `scale`, to the distorted one.
RadiusFunction CreateLensDistortionRadialMapping(
    const GeometricCalibration& calibration, float scale);

// Fills a table of the wanted size with the factors f(r) / r.
void FillForwardTable(const RadiusFunction& f, std::vector<float>* table);

// The same for the inverse of `f`. Beyond the largest radius that `f` reaches
// the last factor repeats.
util::Status FillInverseTable(const RadiusFunction& f,
                              std::vector<float>* table);

// A curve through at least four points, made of cubic polynomials through four
// neighbours each. The first and the last one continue beyond the ends.
class LagrangianInterpolator {
 public:
  // `x` ascends.
  LagrangianInterpolator(std::vector<float> x, std::vector<float> y);

  float operator()(float v) const;

 private:
  std::vector<float> x_;
  std::vector<float> y_;
};

}  // namespace orthane
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_ORTHANE_LIB_ORTHANE_WARPFIELD_H_
