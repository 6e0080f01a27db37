/*
 * Measures how far the output would reach outside the allowed part of the frame, and searches for
 * a small turn of the virtual camera that brings it back in. The constructor inverts the real
 * projections once; OfStrip uses them to carry the corners of one output strip back into the
 * frame, and Worst picks the strip that reaches farthest. FindSafeSlerpFraction bisects on that
 * strip alone and asks Worst again after each search.
 */
#include "wireless/android/camera/eis/lib_eis/crop_protrusion.h"

#include <algorithm>

#include "base/check.h"
#include "base/log.h"
#include "base/vlog.h"
#include "wireless/android/camera/common/quad.h"
#include "wireless/android/camera/eis/lib_eis/camera_projection.h"

namespace wireless_android_camera {
namespace eis {
namespace {

using common::HomographyTransform;
using common::Quad;
using common::Rectangle;
using common::Vector2_32f;

constexpr float kUnsafe = 1.1f;
constexpr float kResolution = 0.01f;

// Neighbouring strips share an edge: rows 0 to 800 in 4 strips give rows 200 to 400 for index 1.
Rectangle Strip(const Rectangle& box, int index, int count) {
  const float height = (box.bottom - box.top) / static_cast<float>(count);
  return Rectangle(box.left, box.right,
                   box.top + height * static_cast<float>(index),
                   box.top + height * static_cast<float>(index + 1));
}

}  // namespace

CropProtrusion::CropProtrusion(
    const common::Vector2_32i& frame_size, const CropBoxes& boxes,
    const std::vector<HomographyTransform>& real_projections)
    : frame_size_(frame_size.Cast<float>()), boxes_(boxes) {
  // N projections bound N - 1 strips, so a single one would leave nothing to judge.
  CHECK_GT(real_projections.size(), 1u);
  // Only this box is normalised, because OfStrip divides the source corners by the frame size
  // before it compares them. The other two stay in pixels.
  boxes_.allowed.left /= frame_size_.x();
  boxes_.allowed.right /= frame_size_.x();
  boxes_.allowed.top /= frame_size_.y();
  boxes_.allowed.bottom /= frame_size_.y();
  inverse_projections_.resize(real_projections.size());
  for (size_t i = 0; i < real_projections.size(); ++i) {
    real_projections[i].Inverse(&inverse_projections_[i]);
  }
}

float CropProtrusion::OfStrip(
    int strip, const HomographyTransform& virtual_projection) const {
  const int count = static_cast<int>(inverse_projections_.size()) - 1;
  HomographyTransform frame_to_output, output_to_frame;
  common::TwoEdgeHomography(
      Strip(boxes_.strips, strip, count), inverse_projections_[strip],
      inverse_projections_[strip + 1], virtual_projection, &frame_to_output);
  frame_to_output.Inverse(&output_to_frame);

  Quad output, source;
  CHECK(output.SetTo(Strip(boxes_.output, strip, count)));
  output_to_frame.TransformQuad(output, &source);
  float protrusion = -1e6f;
  for (int i = 0; i < Quad::kNumCorners; ++i) {
    protrusion = std::max(
        protrusion,
        common::SignedDistance(boxes_.allowed, source.Corner(i) / frame_size_));
  }
  return protrusion;
}

CropProtrusion::WorstStrip CropProtrusion::Worst(
    const HomographyTransform& virtual_projection) const {
  WorstStrip worst = {-1, 0};
  const int count = static_cast<int>(inverse_projections_.size()) - 1;
  for (int strip = 0; strip < count; ++strip) {
    const float protrusion = OfStrip(strip, virtual_projection);
    if (protrusion > worst.protrusion) worst = {protrusion, strip};
  }
  return worst;
}

float CropProtrusion::FindSafeSlerpFraction(
    const Quaternion& from, const Quaternion& to,
    const HomographyTransform& from_intrinsics,
    const HomographyTransform& to_intrinsics) const {
  WorstStrip worst = Worst(MakeProjectionMatrix(from, from_intrinsics));
  if (worst.protrusion <= 0) return 0;
  // The end is judged with its own intrinsics, but the search below keeps those of the start, so
  // it can still fail after this test has passed.
  if (ComputeMaxProtrusion(MakeProjectionMatrix(to, to_intrinsics)) > 0) {
    VLOG(2) << "Warp may have black boundaries";
    return kUnsafe;
  }
  const auto projection = [&](float fraction) {
    return MakeProjectionMatrix(Slerp(from, to, fraction, from),
                                from_intrinsics);
  };
  // One strip stands for all, until another one is worst.
  float safe = 0;
  while (worst.protrusion > 0) {
    // The last safe fraction has just failed for the new worst strip, so the search goes on from
    // there. From 0 to 1 it takes seven halvings to get below 0.01, at 1/128. Each round raises
    // the safe end, so the loop ends.
    float unsafe = safe;
    safe = 1;
    while (safe - unsafe > kResolution) {
      const float middle = (unsafe + safe) * 0.5f;
      (OfStrip(worst.strip, projection(middle)) > 0 ? unsafe : safe) = middle;
    }
    // The upper end starts at 1 without being tried, so a result this close to it counts as a
    // failure.
    if (safe > 1 - kResolution) {
      VLOG(2) << "Warp may have black boundaries";
      return kUnsafe;
    }
    worst = Worst(projection(safe));
  }
  return safe;
}

}  // namespace eis
}  // namespace wireless_android_camera
