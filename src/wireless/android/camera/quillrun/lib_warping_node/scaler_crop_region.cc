/*
 * Works out which part of the sensor's array remains visible after stabilisation. A centred
 * rectangle without the margin is sent through the inverse of the compensation, moved into the
 * array's coordinates, and replaced by its upright bounding box within the array. The region is
 * written at the very end, so each early return leaves it as it was.
 */
#include "wireless/android/camera/quillrun/lib_warping_node/scaler_crop_region.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "wireless/android/camera/common/homography_transform.h"
#include "wireless/android/camera/common/quad.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using common::HomographyTransform;
using common::Quad;
using common::Vector2_32f;
using common::Vector2_32i;

// Where the stabilised picture shows what the camera saw, in pixels of a crop.
bool GetWayBack(absl::Span<const float> compensation, const Vector2_32f& size,
                HomographyTransform* way_back) {
  std::array<float, HomographyTransform::kDimension> values;
  if (compensation.size() != values.size()) return false;
  std::copy(compensation.begin(), compensation.end(), values.begin());
  common::HomographyNormalizedToPixels(values.data(), values.size(), size.x(),
                                       size.y());
  HomographyTransform transform;
  transform.Set(values);
  // The result is not checked here; the caller rejects corners that are not finite.
  transform.Inverse(way_back);
  return true;
}

Quad CenteredQuad(const Vector2_32f& center, const Vector2_32f& size) {
  const Vector2_32f first = center - size / 2;
  const Vector2_32f last = center + size / 2;
  Quad quad;
  quad.Set({first.x(), first.y(), last.x(), first.y(),  //
            first.x(), last.y(), last.x(), last.y()});
  return quad;
}

}  // namespace

void StabilizeCropRegion(const Vector2_32i& array_size,
                         const Vector2_32i& frame_size, float margin,
                         absl::Span<const float> compensation,
                         int32_t (*region)[4]) {
  const Vector2_32i crop_size = {(*region)[2], (*region)[3]};
  constexpr Vector2_32i kNothing;
  if (!All(array_size > kNothing) || !All(frame_size > kNothing) ||
      !All(crop_size > kNothing)) {
    return;
  }
  const Vector2_32f array = array_size.Cast<float>();
  const Vector2_32f crop = crop_size.Cast<float>();
  // The product needs 64 bits: 640 * 2147483647 does not fit into 32. The frame's shape is applied
  // to the crop's width, so 1920 x 1080 on a crop 4000 wide shows 1080 * 4000 / 1920 = 2250 rows.
  const int64_t frame_height =
      int64_t{frame_size.y()} * crop_size.x() / frame_size.x();
  const Vector2_32f shown = {crop.x(), static_cast<float>(frame_height)};
  HomographyTransform way_back;
  if (!GetWayBack(compensation, shown, &way_back)) return;

  // What the frame shows lies in the middle of the array.
  Quad seen = CenteredQuad(shown / 2, crop * (1 - 2 * margin));
  way_back.TransformQuad(seen, &seen);
  const Vector2_32f offset = (array - shown) / 2;
  seen.Translate(offset.x(), offset.y());

  // Larger floats are no int32_t.
  constexpr float kMaxPosition = 2147483520;
  const Vector2_32f end = {std::min(array.x(), kMaxPosition),
                           std::min(array.y(), kMaxPosition)};
  // The box starts inside out, from the far end and from 0, so that the first corner sets both
  // limits.
  Vector2_32f first = end;
  Vector2_32f last;
  for (int i = 0; i < Quad::kNumCorners; ++i) {
    for (int axis = 0; axis < 2; ++axis) {
      const float position = seen.Corner(i)[axis];
      if (!std::isfinite(position)) return;
      // The clamps keep the box in the array. A picture that lies wholly to the left of it ends
      // with both limits at 0 and thus a width of 0.
      first[axis] = std::max(std::min(first[axis], position), 0.0f);
      last[axis] = std::min(std::max(last[axis], position), end[axis]);
    }
  }
  // Both ends are cut to whole pixels before they are subtracted: 543.75 to 2456.25 becomes 543 to
  // 2456, which is 1913 rows and not 1912.
  const Vector2_32i from = first.Cast<int32_t>();
  const Vector2_32i to = last.Cast<int32_t>();
  (*region)[0] = from.x();
  (*region)[1] = from.y();
  (*region)[2] = to.x() - from.x();
  (*region)[3] = to.y() - from.y();
}

}  // namespace quillrun
}  // namespace wireless_android_camera
