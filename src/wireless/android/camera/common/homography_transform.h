#ifndef WIRELESS_ANDROID_CAMERA_COMMON_HOMOGRAPHY_TRANSFORM_H_
#define WIRELESS_ANDROID_CAMERA_COMMON_HOMOGRAPHY_TRANSFORM_H_

#include <array>

#include "absl/types/span.h"
#include "wireless/android/camera/common/quad.h"
#include "wireless/android/camera/common/rectangle.h"
#include "wireless/android/camera/common/vector.h"

namespace wireless_android_camera {
namespace common {

// A projective transform of the plane: the 3 x 3 matrix H, row by row, that
// carries (x, y) to (u / w, v / w) with (u, v, w) = H * (x, y, 1).
//
//   HomographyTransform warp;            // The identity.
//   warp.FromQuad(corners);              // Carries the unit quad to `corners`.
//   warp.PreMultiply(camera_motion);     // First `warp`, then the motion.
//
// Normalised coordinates span [-1, 1] over the image, with y pointing up.
// Singular matrices and points at infinity give numbers that are not finite.
class HomographyTransform {
 public:
  static constexpr int kDimension = 9;

  HomographyTransform() { SetIdentity(); }

  // A transform without values, which says that there is none. Only Set,
  // SetIdentity and FromQuad put values in.
  static HomographyTransform Empty();

  // All nine values, or none.
  absl::Span<const float> Values() const {
    return {values_.data(), empty_ ? 0u : values_.size()};
  }
  float operator[](int i) const { return values_[i]; }

  void SetIdentity();

  // Refuses, changing nothing, unless there are exactly nine values.
  bool Set(absl::Span<const float> values);
  bool Set(const HomographyTransform& other) { return Set(other.Values()); }

  // Divide all values by the middle singular value or by the last value. False,
  // changing nothing, if that is 0 or, of values that are not finite, unknown.
  bool NormalizeBySingularValue();
  bool NormalizeByLastValue();

  // this = other * this.
  void PreMultiply(const HomographyTransform& other);
  // this = this * inverse of other. Always true.
  bool MultiplyByInverse(const HomographyTransform& other);
  void Inverse(HomographyTransform* inv_transform) const;

  // Entry by entry.
  void Scale(float s);
  void AddScaled(const HomographyTransform& other, float s);

  // H * p, not yet divided by its last component.
  Vector3_32f TransformPoint(const Vector3_32f& p) const;

  void TransformQuad(const Quad& src, Quad* dst) const;

  // What becomes of the unit quad, and the transform that makes that of it.
  void ToQuad(Quad* quad) const;
  void FromQuad(const Quad& quad);

  // Scales every transformed point about the origin. False, changing nothing,
  // if `factor` is 0.
  bool Zoom(float factor);

 private:
  std::array<float, kDimension> values_;
  bool empty_ = false;
};

// Makes `out` the transform, its last value 1, that carries each corner of
// `src` to that of `dst`.
void FitQuadToQuad(HomographyTransform* out, const Quad& src, const Quad& dst);

// Rewrite the nine values of a transform for other coordinates, in place:
// between normalised ones and the pixels of an image. Only the way to
// normalised ones makes the last value 1. Any other `length` is fatal.
void HomographyNormalizedToPixels(float* transform, int length, float width,
                                  float height);
void HomographyPixelsToNormalized(float* transform, int length, float width,
                                  float height);

// Rewrites a camera's rotation as the transform that it causes in normalised
// coordinates, where a = focal length, (b, c) = principal point, in pixels.
void RescaleHomographyAxes(float* transform, int length, float a, float b,
                           float c);

// Makes `out` the transform that carries the upper corners of the rectangle as
// C * A does and the lower ones as C * B does: the top and the bottom row of a
// frame are exposed at different times. An invalid rectangle is fatal.
void TwoEdgeHomography(const Rectangle& rectangle, const HomographyTransform& A,
                       const HomographyTransform& B,
                       const HomographyTransform& C, HomographyTransform* out);

// The same with the inverses of A and B.
void TwoEdgeHomographyFromInverses(const Rectangle& rectangle,
                                   const HomographyTransform& A,
                                   const HomographyTransform& B,
                                   const HomographyTransform& C,
                                   HomographyTransform* out);

}  // namespace common
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_COMMON_HOMOGRAPHY_TRANSFORM_H_
