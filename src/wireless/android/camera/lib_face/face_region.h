#ifndef WIRELESS_ANDROID_CAMERA_LIB_FACE_FACE_REGION_H_
#define WIRELESS_ANDROID_CAMERA_LIB_FACE_FACE_REGION_H_

#include <vector>

#include "wireless/android/camera/common/rotated_rectangle.h"
#include "wireless/android/camera/common/vector.h"

namespace wireless_android_camera {
namespace lib_face {

// Leads from places in a tilted region of an image to places in the image, both
// as fractions of width and height. (0, 0) is the region's first corner before
// it was tilted.
class RegionToImage {
 public:
  // `region` is in pixels.
  RegionToImage(const common::RotatedRectangle& region,
                const common::Vector2_32i& image_size);

  common::Vector2_32f Map(const common::Vector2_32f& place) const {
    return origin_ + place.x() * across_ + place.y() * down_;
  }

  const common::Vector2_32f& origin() const { return origin_; }
  // Along the region's upper and its left side.
  const common::Vector2_32f& across() const { return across_; }
  const common::Vector2_32f& down() const { return down_; }

 private:
  common::Vector2_32f origin_;
  common::Vector2_32f across_;
  common::Vector2_32f down_;
};

// Turns landmarks from pixels of what a network saw of the region into
// fractions of the image. Their third value stays.
void TransformLandmarks(const common::Vector2_32i& image_size,
                        const common::Vector2_32i& input_size,
                        const common::RotatedRectangle& region,
                        std::vector<common::Vector3_32f>* landmarks);

}  // namespace lib_face
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LIB_FACE_FACE_REGION_H_
