/*
 * Paints a mask from face boxes alone: 255 inside each box after its margins are applied, 0
 * elsewhere. The constructor checks the options; CreateMask also needs face info with at least one
 * box to have been set, and dies without it. The overload that returns a plane allocates it and
 * leaves the painting to the other.
 */
#include "wireless/android/camera/orthane/modules/face_box_segmenter.h"

#include <cmath>

#include "base/check.h"
#include "wireless/android/camera/orthane/modules/face_boxes.h"

namespace wireless_android_camera {
namespace orthane {

using common::PixelBox;
using common::Plane;
using common::Vector2_32i;

FaceBoxSegmenter::FaceBoxSegmenter(const FaceBoxSegmenterOptions& options)
    : options_(options) {
  CHECK(options_.mask_width > 0) << "Invalid mask.";
  CHECK(options_.mask_height > 0) << "Invalid mask.";
  // NaN fails this comparison as well, so it is refused too.
  CHECK(std::abs(options_.margin_x) <= 1.0f) << "Invalid margin.";
  CHECK(std::abs(options_.margin_y) <= 1.0f) << "Invalid margin.";
}

Plane<uint8_t, 1> FaceBoxSegmenter::CreateMask() {
  Plane<uint8_t, 1> mask(options_.mask_width, options_.mask_height);
  CreateMask(&mask);
  return mask;
}

void FaceBoxSegmenter::CreateMask(Plane<uint8_t, 1>* dst) {
  CHECK(dst != nullptr) << "Invalid dst buffer.";
  CHECK(GetFaceInfoPtr() != nullptr) << "Face info not set.";
  CHECK(!GetFaceInfoPtr()->face_boxes.empty()) << "Empty faces.";
  const Vector2_32i size{options_.mask_width, options_.mask_height};
  CHECK(dst->Resize(size.x(), size.y()));

  const common::ScopedTimer timer("face box segmenter", &timers_);
  // The loops below write only inside the boxes, so whatever dst held before has to be cleared
  // first.
  dst->Fill(0);
  // The fraction is cut off: 0.1 of a width of 256 is 25.6 and gives 25 pixels.
  const int32_t margin_x = options_.margin_x * size.x();
  const int32_t margin_y = options_.margin_y * size.y();
  for (const auto& face_box : GetFaceInfoPtr()->face_boxes) {
    const PixelBox face = FaceBoxToPixels(face_box, size);
    // Clipping comes after the margins, which can push a box past the edge of the mask.
    const PixelBox painted =
        ClipBox({face.left - margin_x, face.top - margin_y,
                 face.right + margin_x, face.bottom + margin_y},
                size);
    for (int32_t y = painted.top; y < painted.bottom; ++y) {
      for (int32_t x = painted.left; x < painted.right; ++x) {
        dst->At(x, y) = 255;
      }
    }
  }
}

}  // namespace orthane
}  // namespace wireless_android_camera
