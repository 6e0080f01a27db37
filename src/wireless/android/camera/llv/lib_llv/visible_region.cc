/*
 * Finds the rectangle of the sensor that the stabilised view shows, by tracing the view backwards.
 * The transform is turned from normalised to pixel units and inverted, and a centred rectangle,
 * the crop less its margins, goes through the inverse. The upright box around the four corners
 * that come out, cut to the sensor, is the answer. A box that ends up empty gives the crop back
 * unchanged.
 */
#include "wireless/android/camera/llv/lib_llv/visible_region.h"

#include <algorithm>
#include <array>
#include <cstdint>

#include "wireless/android/camera/common/homography_transform.h"
#include "wireless/android/camera/common/quad.h"

namespace wireless_android_camera {
namespace llv {

using common::HomographyTransform;

SensorCrop VisibleRegion(const SensorCrop& crop, float margin,
                         const float* transform) {
  if (crop.width < 1 || crop.height < 1 || crop.sensor_width < 1 ||
      crop.sensor_height < 1) {
    return crop;
  }
  // Floats would round larger numbers up to what no integer holds.
  constexpr float kMaxSize = 2147483520.0f;
  const float sensor_width = std::min<float>(crop.sensor_width, kMaxSize);
  const float sensor_height = std::min<float>(crop.sensor_height, kMaxSize);

  std::array<float, HomographyTransform::kDimension> values;
  std::copy_n(transform, values.size(), values.begin());
  common::HomographyNormalizedToPixels(values.data(), values.size(), crop.width,
                                       crop.height);
  HomographyTransform stabilization, inverse;
  stabilization.Set(values);
  stabilization.Inverse(&inverse);

  // The transform begins to count rows where a picture of this shape would
  // begin if it were as wide as the sensor.
  const int64_t rows = int64_t{crop.height} * crop.sensor_width / crop.width;
  // A crop of 4000 x 2250 on a sensor of 4000 x 3000 gives 2250 rows, so counting begins at row
  // 375. A shape taller than the sensor's would give a negative start and gets 0.
  const float first_row = std::max((crop.sensor_height - rows) / 2.0f, 0.0f);

  const float width = (1 - 2 * margin) * crop.width;
  const float height = (1 - 2 * margin) * crop.height;
  const float left = (sensor_width - width) / 2;
  const float top = (sensor_height - height) / 2 - first_row;
  common::Quad view;
  view.Set({left, top, left + width, top, left, top + height, left + width,
            top + height});
  inverse.TransformQuad(view, &view);

  // Corners that are no numbers fail every comparison.
  float min_x = sensor_width, max_x = 0, min_y = sensor_height, max_y = 0;
  for (int i = 0; i < common::Quad::kNumCorners; ++i) {
    const float x = view.Corner(i).x(), y = view.Corner(i).y() + first_row;
    // The running value has to be the first argument: std::min and std::max return that one when
    // the comparison fails, so a NaN is passed over.
    min_x = std::min(min_x, x);
    max_x = std::max(max_x, x);
    min_y = std::min(min_y, y);
    max_y = std::max(max_y, y);
  }
  SensorCrop region = crop;
  region.left = static_cast<int32_t>(std::max(min_x, 0.0f));
  region.top = static_cast<int32_t>(std::max(min_y, 0.0f));
  region.width =
      static_cast<int32_t>(std::min(max_x, sensor_width)) - region.left;
  region.height =
      static_cast<int32_t>(std::min(max_y, sensor_height)) - region.top;
  // If no corner counted, the box still has its crossed starting bounds and a negative width.
  return region.width > 0 && region.height > 0 ? region : crop;
}

}  // namespace llv
}  // namespace wireless_android_camera
