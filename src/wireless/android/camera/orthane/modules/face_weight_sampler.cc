/*
 * Gives each vertex of a mesh a weight for belonging to a face. The base sampler works on the grid
 * alone and takes the highest of the cones over the face boxes. The nearest one thresholds the
 * subject mask, keeps pixels with people all around them, cuts out the face boxes and gives a
 * vertex the share of such pixels in the window around it, times its base weight. Boxes are scaled
 * from image pixels to cells or mask pixels before they are rounded.
 */
#include "wireless/android/camera/orthane/modules/face_weight_sampler.h"

#include <algorithm>
#include <cmath>

#include "base/check.h"
#include "wireless/android/camera/common/plane_expression.h"
#include "wireless/android/camera/orthane/lib_orthane/perspective_correction.h"
#include "wireless/android/camera/orthane/modules/face_boxes.h"

namespace wireless_android_camera {
namespace orthane {

using common::PixelBox;
using common::Plane;
using common::Vector2_32f;
using common::Vector2_32i;

namespace {

using FloatPlane = Plane<float, 1>;

FloatPlane BaseWeights(const FaceWeightSamplerOptions& options) {
  if (options.modulation.has_value()) {
    return PerspectiveWeights(
        options.image_size, options.modulation->centre_radius,
        options.modulation->softness, options.grid_size, options.cell_size);
  }
  FloatPlane weights(options.grid_size.x(), options.grid_size.y());
  weights.Fill(1);
  return weights;
}

Vector2_32i Truncate(const Vector2_32f& position) {
  return {TruncatePosition(position.x()), TruncatePosition(position.y())};
}

Vector2_32i RoundUp(const Vector2_32f& size) {
  return Truncate({std::ceil(size.x()), std::ceil(size.y())});
}

Vector2_32f Corner(const PixelBox& box) {
  return Vector2_32i{box.left, box.top}.Cast<float>();
}

// Negative for a box that is inside out, which BoxAt keeps that way: {60, 60, 20, 20} in cells of
// 10 runs from column 6 to 2, so no vertex is visited.
Vector2_32f Size(const PixelBox& box) {
  return Vector2_32i{box.right - box.left, box.bottom - box.top}.Cast<float>();
}

PixelBox BoxAt(const Vector2_32i& corner, const Vector2_32i& size) {
  return {corner.x(), corner.y(), corner.x() + size.x(), corner.y() + size.y()};
}

// The sums of the width x width pixels around each one, as if the border went
// on outside. They are exact for whole numbers.
FloatPlane BoxSum(const FloatPlane& plane, int32_t width) {
  // A width of 5 spans x - 2 to x + 2, an even width of 4 only x - 2 to x + 1.
  const int32_t before = width / 2;
  const int32_t last_x = plane.Width() - 1, last_y = plane.Height() - 1;
  FloatPlane row_sums(plane.Width(), plane.Height());
  for (int32_t y = 0; y <= last_y; ++y) {
    const float* const row = plane.Row(y);
    const auto at = [=](int32_t x) { return row[std::clamp(x, 0, last_x)]; };
    float sum = 0;
    for (int32_t x = -before; x < width - before; ++x) sum += at(x);
    for (int32_t x = 0; x <= last_x; ++x) {
      row_sums.Row(y)[x] = sum;
      // Moves the window on to x + 1, so the work for a pixel does not grow with the width. At x =
      // 0 and width 5, pixel 3 enters and pixel -2, read as 0, leaves.
      sum += at(x - before + width) - at(x - before);
    }
  }

  // All columns at once, which is much faster than one by one.
  const auto row_at = [&](int32_t y) {
    return row_sums.Row(std::clamp(y, 0, last_y));
  };
  std::vector<float> column_sums(plane.Width());
  for (int32_t y = -before; y < width - before; ++y) {
    for (int32_t x = 0; x <= last_x; ++x) column_sums[x] += row_at(y)[x];
  }
  FloatPlane sums(plane.Width(), plane.Height());
  for (int32_t y = 0; y <= last_y; ++y) {
    const float* const entering = row_at(y - before + width);
    const float* const leaving = row_at(y - before);
    float* const row = sums.Row(y);
    for (int32_t x = 0; x <= last_x; ++x) {
      row[x] = column_sums[x];
      column_sums[x] += entering[x] - leaving[x];
    }
  }
  return sums;
}

// Keeps what lies in one of the boxes, which are in pixels of the image.
FloatPlane CutOut(const FloatPlane& plane, const std::vector<PixelBox>& boxes,
                  const Vector2_32f& scale) {
  FloatPlane result(plane.Width(), plane.Height());
  for (const PixelBox& box : boxes) {
    const PixelBox part = ClipBox(
        BoxAt(Truncate(Corner(box) * scale), RoundUp(Size(box) * scale)),
        plane.Size());
    for (int32_t y = part.top; y < part.bottom; ++y) {
      for (int32_t x = part.left; x < part.right; ++x) {
        // Copied, not added, so that a pixel in two boxes counts once.
        result.At(x, y) = plane.At(x, y);
      }
    }
  }
  return result;
}

}  // namespace

FaceWeightSampler::FaceWeightSampler(const FaceWeightSamplerOptions& options)
    : image_size_(options.image_size.Cast<float>()),
      cell_size_(options.cell_size),
      grid_size_(options.grid_size),
      base_weights_(BaseWeights(options)) {}

FloatPlane FaceWeightSampler::Sample(const std::vector<PixelBox>& face_boxes,
                                     const std::optional<LensCorrection>&) {
  FloatPlane weights(grid_size_.x(), grid_size_.y());
  for (const PixelBox& face_box : face_boxes) {
    const Vector2_32i corner = Truncate(Corner(face_box) / cell_size_);
    const Vector2_32i size = Truncate(Size(face_box) / cell_size_);
    // TruncatePosition keeps each part within 2^28, so the sum of three fits. Corner 2 and size 4
    // give vertex 4.
    const Vector2_32i centre = (corner + corner + size) / 2;
    const float radius = std::hypot(size.x() / 2, size.y() / 2);
    const PixelBox inside = ClipBox(BoxAt(corner, size), grid_size_);
    for (int32_t y = inside.top; y < inside.bottom; ++y) {
      for (int32_t x = inside.left; x < inside.right; ++x) {
        const float distance = std::hypot(x - centre.x(), y - centre.y());
        // Has to stay the first argument of std::max, which returns that one if the other is NaN.
        float& weight = weights.At(x, y);
        // A tiny box has no radius and gets no weight: not a number never wins.
        weight = std::max(weight, 1 - distance / radius);
      }
    }
  }
  return weights;
}

FloatPlane NearestFaceWeightSampler::Sample(
    const std::vector<PixelBox>& face_boxes,
    const std::optional<LensCorrection>& lens) {
  CHECK(SubjectMaskPtr() != nullptr) << "Subject mask not provided.";
  CHECK(!SubjectMaskPtr()->Domain().Empty()) << "Invalid subject mask.";
  const Plane<uint8_t, 1>& mask = *SubjectMaskPtr();
  const Vector2_32f mask_scale = mask.Size().Cast<float>() / image_size_;
  const Vector2_32f cell = cell_size_ * mask_scale;
  // The longer side of a cell, so that the window covers it both ways. A cell of 10 image pixels
  // is 5 wide in a mask of half the size.
  const int32_t width =
      TruncatePosition(std::ceil(std::max(cell.x(), cell.y())));
  const float area = static_cast<float>(width) * width;

  // Only what has people all around it, as far as a cell reaches, is safe from
  // pulling at the background.
  FloatPlane people;
  people = Select(mask > 128, 1.0f, 0.0f);
  // A window full of people sums to exactly area, which floats can hold for counts up to 2^24. At
  // width 5, people in columns 10 to 29 shrink to 12 to 27; at the edge of the mask they lose
  // nothing, as the border is repeated.
  people = Select(BoxSum(people, width) < area, 0.0f, 1.0f);
  // Cut out only after shrinking, or the edges of the boxes would count as gaps. If a box ends
  // after column 19, a window of columns 18 to 22 still finds 18 and 19 and gives 0.4; cut first,
  // it would give 0.
  const FloatPlane faces =
      BoxSum(CutOut(people, face_boxes, mask_scale), width);

  FloatPlane weights(grid_size_.x(), grid_size_.y());
  // The last vertices lie on the far edge: 10 * 10 * 0.5 = 50 in a mask of 50 columns. They pass
  // and read column 49, while vertices further out keep 0.
  const PixelBox reach = {-1, -1, mask.Width() + 1, mask.Height() + 1};
  for (int32_t y = 0; y < grid_size_.y(); ++y) {
    for (int32_t x = 0; x < grid_size_.x(); ++x) {
      Vector2_32f vertex = Vector2_32i{x, y}.Cast<float>() * cell_size_;
      // The lens works in pixels of the image, so it comes before the mask's scale.
      if (lens.has_value()) vertex = lens->Distort(vertex);
      const Vector2_32i pixel = Truncate(vertex * mask_scale);
      if (!reach.Contains(pixel.x(), pixel.y())) continue;
      const float face = faces.At(std::clamp(pixel.x(), 0, mask.Width() - 1),
                                  std::clamp(pixel.y(), 0, mask.Height() - 1));
      weights.At(x, y) = base_weights_.At(x, y) * (face / area);
    }
  }
  return weights;
}

}  // namespace orthane
}  // namespace wireless_android_camera
