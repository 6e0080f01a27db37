/*
 * Expresses a tilted rectangle as a corner and two side vectors in fractions of the image, so that
 * mapping a place takes two scaled additions. TransformLandmarks builds this once and applies it
 * to each landmark in place.
 */
#include "wireless/android/camera/lib_face/face_region.h"

#include <cmath>

namespace wireless_android_camera {
namespace lib_face {

using common::Vector2_32f;

RegionToImage::RegionToImage(const common::RotatedRectangle& region,
                             const common::Vector2_32i& image_size) {
  const Vector2_32f size = image_size.Cast<float>();
  const Vector2_32f center = {
      static_cast<float>((double{region.x0} + region.x1) / 2),
      static_cast<float>((double{region.y0} + region.y1) / 2)};
  const Vector2_32f right = {std::cos(region.angle), std::sin(region.angle)};
  const Vector2_32f across = (region.x1 - region.x0) * right;
  // A quarter turn from `right`, with y growing downwards: at angle 0 the two directions are (1,
  // 0) and (0, 1).
  const Vector2_32f down =
      (region.y1 - region.y0) * Vector2_32f{-right.y(), right.x()};
  // Dividing by the image size comes last; before the turn it would skew the region in an image
  // that is not square.
  origin_ = (center - across / 2.0f - down / 2.0f) / size;
  across_ = across / size;
  down_ = down / size;
}

void TransformLandmarks(const common::Vector2_32i& image_size,
                        const common::Vector2_32i& input_size,
                        const common::RotatedRectangle& region,
                        std::vector<common::Vector3_32f>* landmarks) {
  const RegionToImage to_image(region, image_size);
  const Vector2_32f size = input_size.Cast<float>();
  for (common::Vector3_32f& landmark : *landmarks) {
    const Vector2_32f place =
        to_image.Map(Vector2_32f{landmark.x(), landmark.y()} / size);
    landmark = {place.x(), place.y(), landmark.z()};
  }
}

}  // namespace lib_face
}  // namespace wireless_android_camera
