/*
 * Locates a part of the face by a weighted average over windows instead of picking the best one.
 * process makes the face upright, has scan add up window centers and logarithms of scales for each
 * size, and places the reference graph at the averages. The result passes from window to upright
 * face to image coordinates, and may then be merged with the incoming graph. The sums live on the
 * stack of process, so a call leaves no state behind in the detector.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/SingleLocalDetector.h"

#include <cmath>
#include <string_view>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/OptionalField.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphMerger.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ScalarMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/ScaleStep.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/ImageTrafo.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Feature.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Scaling.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kProcess[] =
    "float vlf_SingleLocalDetector::process( const eim_Image& imageA, const "
    "egp_SpatialGraph& inGraphA, egp_SpatialGraph& outGraphA ) const )";

// Puts a part where the face has it. Landmarks that the face has not go along.
void moveToFace(const egp_SpatialGraph& faceA, egp_SpatialGraph& partA) {
  const egp_CommonNodes common(partA, faceA);
  if (common.indices1.size() == 0) return;
  partA.map(ets_Float3DAlt(egp_alt(partA, faceA, ets_RIGID)));
  for (int32 i = 0; i < common.indices1.size(); ++i) {
    partA.position(common.indices1[i]) = faceA.position(common.indices2[i]);
  }
  partA.principalMat = faceA.principalMat;
}

}  // namespace

// Of all windows, by their weight.
struct vlf_SingleLocalDetector::Sums {
  ets_Double2DVec centers;
  double logScales = 0;
  double weight = 0;
  int64 count = 0;
};

esm_InStream& vlf_SingleLocalDetector::read(esm_InStream& inA) {
  vde_LocalDetector::read(inA);
  const ebs_FieldReader reader{inA, ebs_version(inA, staticClassId(), kRecord)};
  forFields(*this, [&](const char* labelA, auto& fieldA) {
    const std::string_view label = labelA;
    // These strings must match the labels in forFields to the last blank, or a missing field is no
    // longer tolerated.
    const bool isOptional =
        label == "dense stage drop = " || label == "graph merger = ";
    if (isOptional && !ebs_hasField(inA, labelA)) return;
    reader(labelA, fieldA);
  });
  return inA;
}

float vlf_SingleLocalDetector::process(const eim_Image& imageA,
                                       const egp_SpatialGraph& inGraphA,
                                       egp_SpatialGraph& outGraphA) const {
  const auto& trafo = ebs_require<vde_ImageTrafo>(
      imageTrafo.ptr, kProcess, "missing or invalid image trafo");
  const auto& window = ebs_require<vlf_Feature>(feature.ptr, kProcess,
                                                "missing or invalid feature");
  const auto* const map =
      confMap.ptr ? &ebs_require<ets_ScalarOperator>(confMap.ptr, kProcess,
                                                     "invalid confidence map")
                  : nullptr;
  // A step that does not enlarge the scale would keep the loop below from ending. The negated
  // comparisons also catch NaN.
  if (!(minScale > 0) || !(scaleStep >= vbs_MIN_SCALE_STEP) || stride < 1) {
    throw ert_Error("%s:\nscales or stride lead nowhere", kProcess);
  }
  eim_ByteImage face;
  egp_SpatialGraph faceGraph;
  trafo.process(imageA, inGraphA, face, faceGraph);
  const ets_Float2DAlt toImage = egp_alt(faceGraph, inGraphA, ets_RIGID_MIRROR);

  Sums sums;
  vlf_ImagePyramid pyramid(face);
  eim_ByteImage scaled;
  // From 1 to 2 in steps of 1.25 this scans 1, 1.25, 1.5625 and about 1.95.
  for (float scale = minScale; scale < maxScale; scale *= scaleStep) {
    pyramid.scale(scale, scaled);
    scan(scaled, window, scale, sums);
  }
  egp_SpatialGraph part = refGraph.object<egp_SpatialGraph>();
  // Without any weight a share of 1 avoids dividing by zero.
  const double share = sums.weight > 0 ? 1 / sums.weight : 1;
  // The geometric mean: equal weights at scales 1 and 4 give 2, not 2.5.
  const auto scale = static_cast<float>(std::exp(sums.logScales * share));
  const ets_Float2DVec center(sums.centers * share);
  const ets_Float2DVec middle(window.patchWidth() * 0.5f,
                              window.patchHeight() * 0.5f);
  part.scale(scale, ets_Float3DVec());
  // Brings the middle of the scaled window to the center found. With a width of 20, scale 2 and
  // center x 100, the shift is 100 - 10 * 2 = 80.
  part.translate(center - middle * scale);
  part.map(ets_Float3DAlt(toImage));
  if (!(sums.weight > 0)) moveToFace(inGraphA, part);
  // The part goes in second, so the balances of a vlf_SelectiveGraphMerger are its weight.
  outGraphA = graphMerger.ptr
                  ? graphMerger.object<egp_GraphMerger>().merge(inGraphA, part)
                  : part;
  // The mean weight of a window; the maximum covers the case that no window fitted at any scale.
  const auto confidence = static_cast<float>(
      sums.weight / static_cast<double>(std::max<int64>(sums.count, 1)));
  return map != nullptr ? map->map(confidence) : confidence;
}

void vlf_SingleLocalDetector::scan(const eim_ByteImage& imageA,
                                   const vlf_Feature& featureA, float scaleA,
                                   Sums& sumsA) const {
  vlf_IntegralImages integral;
  integral.build(imageA);
  vlf_Patch patch(featureA.patchWidth(), featureA.patchHeight());
  if (!patch.setImage(imageA, integral)) return;
  vlf_Opinion opinion;
  const int32 stages = featureA.activeStages();
  const auto weigh = [&](int32 xA, int32 yA) {
    if (!patch.moveTo(xA, yA)) return;
    double weight = vlf_weigh(featureA, patch, stageBase, opinion);
    // Trees do not tell how many stages they have.
    if (stages < 0 && stageBase > 0) {
      // With -1 stages, a base of 2 and opinion.stage 3, this multiplies by 2 to the power of -4,
      // or 1/16. The check for a positive base keeps a base of 0 from giving infinity here.
      weight *= std::pow(stageBase, stages - static_cast<int32>(opinion.stage));
    }
    const ets_Double2DVec center(xA + patch.width * 0.5,
                                 yA + patch.height * 0.5);
    // The center is in pixels of the scaled image; scaleA turns it into pixels of the upright
    // face, so that all sizes can share one sum.
    sumsA.centers += center * (weight * scaleA);
    sumsA.logScales += weight * std::log(scaleA);
    sumsA.weight += weight;
    ++sumsA.count;
  };
  // Half a stride stays free at both ends. For strides above 1 that is at least one pixel, which
  // leaves room for the neighbours looked at below.
  const int32 first = stride / 2;
  for (int32 y = first; y <= imageA.height() - patch.height - first;
       y += stride) {
    for (int32 x = first; x <= imageA.width() - patch.width - first;
         x += stride) {
      weigh(x, y);
      // At stride 1 the neighbours get their own turn and would count twice. The opinion is still
      // that of the window at (x, y) here; weighing the neighbours reuses it.
      if (stride == 1 || vlf_missedStages(featureA, opinion) > denseStageDrop) {
        continue;
      }
      for (int32 i = 0; i < 9; ++i) {
        // Covers the 3 by 3 block around (x, y): i = 0 is up and left, i = 5 is right, and i = 4
        // is the window already weighed.
        if (i != 4) weigh(x + i % 3 - 1, y + i / 3 - 1);
      }
    }
  }
}

FACE_NAMESPACE_END
