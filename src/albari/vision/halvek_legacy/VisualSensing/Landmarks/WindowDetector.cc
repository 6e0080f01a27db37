/*
 * Cuts the wanted region out of an image, searches it scale by scale for windows that the features
 * of the plan accept, and merges the hits into detections. The derived class supplies the plan;
 * one scan object gathers the hits and the strongest window over the scales. The search works in
 * coordinates of the cut-out part, so results are moved back to those of the image before their
 * roll is refined there. createGraph lays the reference graph over such a detection.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/WindowDetector.h"

#include <cmath>
#include <limits>
#include <utility>

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FilterWarp.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/FaceDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/RefDistance.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/AngleMap.h"

FACE_NAMESPACE_BEGIN

namespace {

// The roll at which the feature sees most in its window.
float refinedRoll(const vde_DetInfo& infoA, const vlf_Feature& featureA,
                  vlf_PatchSize sizeA, const eim_ByteImage& imageA) {
  // The five tries reach 0.8 of rollDev to both sides: for a rollDev of 10 the step is 4 and the
  // offsets are -8, -4, 0, 4 and 8.
  const float step = featureA.specs().rollDev * 0.4f;
  const float scale = infoA.uls.z;
  const ets_Float2DVec center = vbs_centerOf(infoA, sizeA.width, sizeA.height);
  ets_Float2DVec corner(infoA.uls);
  if (vbs_liesAcross(featureA, sizeA.width, sizeA.height)) {
    std::swap(sizeA.width, sizeA.height);
    // The centre was taken before the sides were swapped and stays put. A 16 by 20 box at (22, 22)
    // with scale 1 has its centre at (30, 32), so the swapped corner is (20, 24).
    corner = center - ets_Float2DVec(sizeA.width, sizeA.height) * 0.5f * scale;
  }
  const ets_Float2DAlt toImage(corner, {scale, 0, 0, scale});
  float roll = infoA.roll;
  double best = std::numeric_limits<double>::lowest();
  eim_ByteImage window;
  ebs_ByteArr buffer;
  vlf_IntegralImages sums;
  for (int32 i = -2; i <= 2; ++i) {
    ets_Float2DAlt turn;
    turn.setRotation(static_cast<float>(i * step * (M_PI / 180)), center);
    eim_filterWarpInterpolation(window, imageA, (turn * toImage).inverse(),
                                sizeA.width, sizeA.height, buffer, 2, false);
    vlf_Patch patch;
    patch.cover(window, sums);
    vlf_Opinion opinion;
    featureA.evaluate(patch, opinion);
    if (opinion.value() > best) {
      best = opinion.value();
      roll = infoA.roll + i * step;
    }
  }
  return roll;
}

}  // namespace

const egp_SpatialGraph& vlf_WindowDetector::refGraph() const {
  return graph.object<egp_SpatialGraph>();
}

float vlf_WindowDetector::refDistance(const char* functionA) const {
  const float distance =
      vde_RefDistance(refId1, refId2, 0).distanceInImage(refGraph());
  if (distance > 0) return distance;
  throw ert_Error(
      "%s:\nCould not determine reference distance in reference graph",
      functionA);
}

int32 vlf_WindowDetector::process(const eim_ByteImage& imageA,
                                  const ets_IntRect& regionA,
                                  vde_DetInfoArr& infoArrA) const {
  infoArrA.free();
  vlf_ScanPlan plan = this->plan();
  plan.minVariance = minVariance;
  if (plan.channels.empty()) {
    throw ert_Error(
        "int32 %s::process( const eim_ByteImage& imageA, const ets_IntRect& "
        "regionA, vde_DetInfoArr& infoArrA ) const:\nno active channels",
        classId().name);
  }
  // An empty regionA stands for the whole image.
  ets_IntRect region = imageA.rect();
  if (!regionA.isEmpty()) region = region.intersect(regionA);
  std::vector<ets_IntRect> exclusions;
  for (const ets_IntRect& rect : plan.exclusions) {
    if (rect.intersect(region).isEmpty()) continue;
    exclusions.push_back(rect);
    // The scan sees the cut-out part, so with a region that starts at (10, 12) an exclusion at
    // (30, 30) moves to (20, 18).
    exclusions.back() += ets_Int2DVec() - region.vecMin;
  }
  plan.exclusions.swap(exclusions);
  eim_ByteImage part;
  part.copy(imageA, region);
  vbs_TmplScan<vlf_Feature> scan(plan);
  vlf_ScanPyramid pyramid(*this, std::move(part), plan.minScale, plan.maxScale,
                          classId().name);
  do {
    scan.search(pyramid);
  } while (pyramid.nextScale());
  infoArrA = vbs_HitMerger(*this, width(), height())
                 .merge<vlf_AngleMap>(scan.hits, plan.hitLimit);
  for (vde_DetInfo& info : infoArrA) {
    // Has to come before the refinement, which looks up the window in the whole image.
    info.uls += ets_Float3DVec(ets_Float2DVec(region.vecMin));
    if (rollRefinement) {
      info.roll =
          refinedRoll(info, *plan.channels[info.gdx], patchSize, imageA);
    }
  }
  // Without a hit the result is 1 as well, so callers have to tell by the activity.
  if (infoArrA.size() == 0) {
    scan.strongest.uls += ets_Float3DVec(ets_Float2DVec(region.vecMin));
    scan.strongest.act = -1;
    infoArrA.append(scan.strongest);
  }
  return infoArrA.size();
}

bool vlf_WindowDetector::createGraph(const vde_DetInfo& infoA,
                                     egp_SpatialGraph& graphA) const {
  vbs_placeGraph(refGraph(), width(), height(), infoA, graphA);
  return true;
}

FACE_NAMESPACE_END
