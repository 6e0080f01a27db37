/*
 * Fits the reference landmarks to those of a face and lets the trained feature judge the upright
 * window found there. value() works out the corner and scale and, if told to, cuts out and
 * equalises the face first. valueAt() then steps a scanner of a single scale to the section that
 * holds the window and squashes the activity.
 */
#include "albari/vision/halvek_legacy/VisualSensing/GenderClassifier/RectGenderFeature.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/HistEqualization.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/SatScanner.h"

FACE_NAMESPACE_BEGIN

namespace {

egp_SpatialGraph steadyLandmarks(const egp_SpatialGraph& graphA) {
  egp_SpatialGraph steady;
  for (int32 i = 0; i < graphA.nodeCount(); ++i) {
    const int32 id = graphA.node(i).id;
    if (id == 0 || id == 1 || id == 45) steady.addNode(id, graphA.position(i));
  }
  return steady;
}

}  // namespace

float vgc_RectGenderFeature::value(const eim_ByteImage& imageA,
                                   const egp_SpatialGraph& graphA) const {
  constexpr float kRounding = 1e-4f;
  const ets_Float2DAlt toImage =
      egp_alt(refGraph, steadyLandmarks(graphA), ets_RIGID);
  // A turn with scale s has the determinant s * s, so the root is s whatever the roll.
  const float scale = std::sqrt(std::abs(toImage.mat.det()));
  const ets_Float2DVec patch(static_cast<float>(patchWidth),
                             static_cast<float>(patchHeight));
  const ets_Float2DVec window = patch * scale;
  // States what must hold, so a scale that is not a number fails as well and gives 0. A scale of
  // 0.99995 still passes, and valueAt() lifts it to 1.
  const bool isShown = scale >= 1 - kRounding &&
                       window.x <= static_cast<float>(imageA.width()) &&
                       window.y <= static_cast<float>(imageA.height());
  if (!isShown) return 0;
  // Maps the centre and goes back half a window, as the window stays upright even if the face is
  // rolled.
  const ets_Float2DVec corner = toImage.mapVec(patch * 0.5f) - window * 0.5f;
  if (!useSubimage) return valueAt(imageA, {corner.x, corner.y, scale});

  // Before the scanner refuses them, such borders would fill the memory.
  constexpr int32 kBorderLimit = 32;
  if (borderWidth < 0 || borderWidth >= kBorderLimit || borderHeight < 0 ||
      borderHeight >= kBorderLimit) {
    throw ert_Error(
        "vgc_RectGenderFeature:\nthere is no border of %i x %i pixels",
        borderWidth, borderHeight);
  }
  // The border is in pixels of the window: 2 at a scale of 2 makes 4 pixels of the image.
  const int32 marginX = ebs_toInt32(scale * static_cast<float>(borderWidth));
  const int32 marginY = ebs_toInt32(scale * static_cast<float>(borderHeight));
  const int32 left = ebs_toInt32(corner.x) - marginX;
  const int32 top = ebs_toInt32(corner.y) - marginY;
  eim_ByteImage face;
  face.copy(imageA,
            ets_IntRect(left, top, left + ebs_toInt32(window.x) + 2 * marginX,
                        top + ebs_toInt32(window.y) + 2 * marginY));
  eim_HistEqualization().equalize(face, face);
  // The cut-out starts at left and top, so the corner has to be given relative to them.
  return valueAt(face, {corner.x - static_cast<float>(left),
                        corner.y - static_cast<float>(top), scale});
}

float vgc_RectGenderFeature::valueAt(const eim_ByteImage& imageA,
                                     const ets_Float3DVec& positionA) const {
  const auto& feature = featureArr.elementAs<vpf_Feature>(0);
  if (feature.patchWidth() > patchWidth ||
      feature.patchHeight() > patchHeight) {
    throw ert_Error(
        "vgc_RectGenderFeature:\n%s needs a window of %i x %i pixels",
        feature.classId().name, feature.patchWidth(), feature.patchHeight());
  }
  vpf_SatScanner scanner;
  scanner.patchWidth = patchWidth;
  scanner.patchHeight = patchHeight;
  // With both limits equal, the scanner has just the scale of the face to go through.
  scanner.minScale = std::max(positionA.z, 1.0f);
  scanner.maxScale = scanner.minScale;
  scanner.borderWidth = borderWidth;
  scanner.borderHeight = borderHeight;
  scanner.assign(imageA, {});
  do {
    // The place depends on the section that the scanner is at, so it is worked out anew after
    // next().
    const ets_Int2DVec place = scanner.placeOf(positionA);
    if (scanner.hasPlace(place.x, place.y)) {
      return vgc_valueOf(feature.activity(scanner.pixels(place.x, place.y)));
    }
  } while (scanner.next());
  return 0;
}

FACE_NAMESPACE_END
