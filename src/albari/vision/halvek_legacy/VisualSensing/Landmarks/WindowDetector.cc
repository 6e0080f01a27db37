#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/WindowDetector.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/RefDistance.h"

FACE_NAMESPACE_BEGIN

namespace {

// The search through one image.
class Scan {
 public:
  Scan(const vlf_WindowDetector& detectorA, const vlf_ScanPlan& planA,
       const eim_ByteImage& imageA)
      : detectorE(detectorA),
        planE(planA),
        pyramidE(detectorA, imageA, planA.minScale, planA.maxScale),
        openE(planA.channels.size(), planA.gates.empty()) {
    strongest.act = std::numeric_limits<float>::lowest();
    do {
      if (pyramidE.maxX() > 0 && pyramidE.maxY() > 0) scanSize();
    } while (pyramidE.nextScale());
  }

  vde_DetInfoArr hits;    // The windows in which a channel saw a face.
  vde_DetInfo strongest;  // Of all that were looked at.

 private:
  void scanSize();
  bool isExcluded(const vlf_Patch& patchA) const;
  bool openChannels(const vlf_Patch& patchA);
  void look(const vlf_Patch& patchA);

  const vlf_WindowDetector& detectorE;
  const vlf_ScanPlan& planE;
  vlf_ScanPyramid pyramidE;
  std::vector<bool> openE;  // By channel.
};

// What passes a gate is looked at in all places up to the next ones.
void Scan::scanSize() {
  const bool hasGates = !planE.gates.empty();
  const vlf_Feature& first = *(hasGates ? planE.gates : planE.channels)[0];
  const int32 step = std::max(first.transRange(), 1);
  const int32 around = step / 2;
  for (int32 y = around; y <= pyramidE.maxY() - around; y += step) {
    pyramidE.provideRows(y - around, detectorE.height() + 2 * around);
    for (int32 x = around; x <= pyramidE.maxX() - around; x += step) {
      const vlf_Patch patch = pyramidE.patch(x, y);
      if (isExcluded(patch)) continue;
      if (!hasGates) {
        look(patch);
        continue;
      }
      if (!openChannels(patch)) continue;
      for (int32 nearY = y - around; nearY <= y + around; ++nearY) {
        for (int32 nearX = x - around; nearX <= x + around; ++nearX) {
          look(pyramidE.patch(nearX, nearY));
        }
      }
    }
  }
}

bool Scan::isExcluded(const vlf_Patch& patchA) const {
  const ets_Float2DVec corner = pyramidE.corner(patchA);
  const float width = patchA.width * pyramidE.scale();
  const float height = patchA.height * pyramidE.scale();
  return std::any_of(planE.exclusions.begin(), planE.exclusions.end(),
                     [&](const ets_IntRect& rectA) {
                       return corner.x < rectA.vecMax.x &&
                              corner.x + width > rectA.vecMin.x &&
                              corner.y < rectA.vecMax.y &&
                              corner.y + height > rectA.vecMin.y;
                     });
}

bool Scan::openChannels(const vlf_Patch& patchA) {
  const vbs_Window window = patchA.window();
  const float count = static_cast<float>(patchA.width * patchA.height);
  const float mean = window.sum(0, 0, patchA.width, patchA.height) / count;
  const float variance =
      window.sqSum(0, 0, patchA.width, patchA.height) / count - mean * mean;
  if (!(variance > detectorE.minVariance)) return false;
  const float invDev = 1 / std::sqrt(variance);
  std::fill(openE.begin(), openE.end(), false);
  bool opened = false;
  for (size_t gate = 0; gate < planE.gates.size(); ++gate) {
    if (planE.gates[gate]->test(patchA, invDev) == vbs_REJECTED) continue;
    for (const int32 channel : planE.opened[gate]) {
      openE[channel] = opened = true;
    }
  }
  return opened;
}

void Scan::look(const vlf_Patch& patchA) {
  for (size_t channel = 0; channel < openE.size(); ++channel) {
    if (!openE[channel]) continue;
    const vlf_Feature& feature = *planE.channels[channel];
    vlf_Opinion opinion;
    opinion.status = vbs_REJECTED;
    const int32 status = feature.evaluate(patchA, opinion);
    const bool isStrongest = opinion.confidence > strongest.act;
    if (status == vbs_REJECTED && !isStrongest) continue;
    const ets_Float2DVec corner = pyramidE.corner(patchA);
    const vlf_Specs& specs = feature.specs();
    const vde_DetInfo hit({corner.x, corner.y, pyramidE.scale()},
                          opinion.confidence, specs.tilt, specs.pan, specs.roll,
                          static_cast<int32>(channel), opinion.hit);
    if (status != vbs_REJECTED) hits.append(hit);
    if (isStrongest) strongest = hit;
  }
}

}  // namespace

const egp_SpatialGraph& vlf_WindowDetector::refGraph() const {
  return graph.object<egp_SpatialGraph>();
}

float vlf_WindowDetector::refDistance(const char* functionA) const {
  const float distance =
      vde_RefDistance(refId1, refId2, 0).distance(refGraph());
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
  if (plan.channels.empty()) {
    throw ert_Error(
        "int32 %s::process( const eim_ByteImage& imageA, const ets_IntRect& "
        "regionA, vde_DetInfoArr& infoArrA ) const:\nno active channels",
        classId().name);
  }
  ets_IntRect region = imageA.rect();
  if (!regionA.isEmpty()) region = region.intersect(regionA);
  for (ets_IntRect& rect : plan.exclusions) {
    rect += ets_Int2DVec() - region.vecMin;
  }
  eim_ByteImage part;
  part.copy(imageA, region);
  Scan scan(*this, plan, part);
  vlf_HitMerger(*this, width(), height())
      .merge(scan.hits, plan.hitLimit, plan.channels, imageA, region.vecMin,
             infoArrA);
  if (infoArrA.size() == 0) {
    scan.strongest.uls += ets_Float3DVec(ets_Float2DVec(region.vecMin));
    scan.strongest.act = -1;
    infoArrA.append(scan.strongest);
  }
  return infoArrA.size();
}

bool vlf_WindowDetector::createGraph(const vde_DetInfo& infoA,
                                     egp_SpatialGraph& graphA) const {
  graphA = refGraph();
  const ets_Float3DMat pose =
      vde_poseMat({infoA.tilt, infoA.pan, infoA.roll}, vde_EULER_ZYX);
  graphA.transform(pose, {width() * 0.5f, height() * 0.5f, 0});
  graphA.scale(infoA.uls.z, ets_Float3DVec());
  graphA.translate(ets_Float2DVec(infoA.uls));
  graphA.principalMat = pose;
  return true;
}

FACE_NAMESPACE_END
