/*
 * Keeps the settings of a tiled face scan and hands them, with the state in frameE, to
 * vlf_scanTiles. Setters write to one of two places: the inherited settings, which assignment
 * copies, or frameE with its orientation, proposals and excluded regions, which assignment leaves
 * alone. They affect only later calls of process. Tracers need the shared data handed to them
 * again whenever they are replaced, which assignment and reading do through shareData.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/TiledDetector.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Alt3D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ScalarMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Quadrant.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/TiledScan.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Tracer.h"

FACE_NAMESPACE_BEGIN

namespace {

// Calls the function with each tracer that there is.
template <typename Function>
void forTracers(vlf_TiledSettings& settingsA, const Function& functionA) {
  for (ebs_ObjectRef* const ref :
       {&settingsA.scanTracer, &settingsA.localTracer}) {
    auto* const tracer = ebs_cast<vlf_Tracer>(ref->ptr);
    if (tracer != nullptr) functionA(*tracer);
  }
}

}  // namespace

vlf_TiledDetector& vlf_TiledDetector::operator=(
    const vlf_TiledDetector& detectorA) {
  vlf_TiledSettings::operator=(detectorA);
  // The tracers were just replaced along with the other settings, so they are given the shared
  // data anew. frameE keeps what this detector had.
  shareData();
  return *this;
}

esm_InStream& vlf_TiledDetector::read(esm_InStream& inA) {
  ebs_TmplRecord::read(inA);
  shareData();
  return inA;
}

// Drops the tracers, the quadrants and the sensitivity operator, but keeps sharedData, frameE and
// the plain numbers.
void vlf_TiledDetector::free() {
  quadrants.clear();
  scanTracer = ebs_ObjectRef();
  localTracer = ebs_ObjectRef();
  sensSclOp = ebs_ObjectRef();
}

void vlf_TiledDetector::shareData() {
  if (sharedData.ptr) setSharedData(sharedData.object());
}

// Passes the data on without storing it in sharedData; a later assignment or read hands out only
// what that field holds.
void vlf_TiledDetector::setSharedData(ebs_Object* dataA) {
  forTracers(*this, [&](vlf_Tracer& tracerA) { tracerA.setSharedData(dataA); });
}

void vlf_TiledDetector::releaseSharedData(ebs_Object* dataA) {
  forTracers(*this,
             [&](vlf_Tracer& tracerA) { tracerA.releaseSharedData(dataA); });
}

int32 vlf_TiledDetector::process(const eim_Image& imageA,
                                 const ets_IntRect& regionA,
                                 vde_DetInfoArr& infoArrA) const {
  vlf_scanTiles(*this, frameE, imageA, regionA, infoArrA);
  return infoArrA.size();
}

bool vlf_TiledDetector::setScaleRange(float minDistA, float maxDistA) {
  const auto differs = [](float aA, float bA) {
    return std::abs(aA - bA) > 0.1f;
  };
  // Changes of up to 0.1 are ignored, but if either limit moves further, both are taken. The
  // comparison is with the stored value, so small steps add up: from 40, a request for 40.05 is
  // ignored and a following 40.15 is taken.
  if (differs(minDistA, minDistance) || differs(maxDistA, maxDistance)) {
    minDistance = minDistA;
    maxDistance = maxDistA;
  }
  return true;
}

bool vlf_TiledDetector::setRollRange(float startA, float extentA) {
  quadrants = vlf_rollQuadrants(startA, extentA);
  return true;
}

bool vlf_TiledDetector::setOrientation(int32 orientationA) {
  frameE.orientation = orientationA;
  return true;
}

bool vlf_TiledDetector::setProposals(const ert_TmplArr<ets_IntRect>& rectsA,
                                     const ebs_IntArr& rollsA, int32 widthA,
                                     int32 heightA) {
  // Checked before the old proposals are cleared, so a failed call leaves them in place.
  if (rectsA.size() != rollsA.size()) {
    throw ert_Error(
        "bool vlf_TiledDetector::setProposals( ... ):\n%i rectangles, but %i "
        "rolls",
        rectsA.size(), rollsA.size());
  }
  // Corners are inclusive, hence the -1.
  const ets_IntRect image(0, 0, widthA - 1, heightA - 1);
  frameE.proposals.clear();
  for (int32 i = 0; i < rectsA.size(); ++i) {
    const ets_Int2DVec center = rectsA[i].center();
    const ets_Int2DVec size = rectsA[i].vecMax - rectsA[i].vecMin;
    // Doubles the rectangle about its center: 100 to 140 has center 120 and size 40, and becomes
    // 80 to 160 before it is cut to the image.
    ets_IntRect rect(center - size, center);
    rect.vecMax += size;
    // Brings 270 to -90, which gives the range from -120 to -60. The range ends at 180 instead of
    // going round: a roll of 170 gives 140 to 180, an extent of 40.
    const int64 roll = rollsA[i] > 179 ? rollsA[i] - 360 : rollsA[i];
    const int64 start = std::max<int64>(roll - 30, -180);
    const int64 end = std::min<int64>(roll + 30, 180);
    frameE.proposals.push_back(
        {rect.intersect(image),
         vlf_rollQuadrants(static_cast<float>(start),
                           static_cast<float>(end - start))});
  }
  return true;
}

bool vlf_TiledDetector::setEnsembleMode(bool onA) {
  ensembleMode = onA;
  return true;
}

bool vlf_TiledDetector::setEnsembleSsdMode(bool onA) {
  ensembleSsdMode = onA;
  return true;
}

bool vlf_TiledDetector::setSensitivity(float sensitivityA) {
  sensitivity = sensitivityA;
  return true;
}

bool vlf_TiledDetector::setConfThresh(float threshA) {
  confThresh = threshA;
  return true;
}

bool vlf_TiledDetector::addRegion(const ets_IntRect& regionA) {
  // Regions add up over calls until clearRegions.
  frameE.exclusions.push_back(regionA);
  return true;
}

bool vlf_TiledDetector::clearRegions() {
  frameE.exclusions.clear();
  return true;
}

// Needs a vlf_Tracer in scanTracer, which free() takes away.
bool vlf_TiledDetector::createGraph(const vde_DetInfo& infoA,
                                    egp_SpatialGraph& graphA) const {
  scanTracer.object<vlf_Tracer>().getRefGraph(graphA);
  const ets_Float3DMat pose =
      vde_poseMat({infoA.tilt, infoA.pan, infoA.roll}, vde_EULER_ZXY);
  const float scale = infoA.uls.z;
  // Puts the origin of the reference graph at the middle of the found patch. With uls (100, 50, 2)
  // and a patch width of 32, x is 100 + 2 * 16 = 132.
  graphA.map(ets_Float3DAlt({infoA.uls.x + scale * patchWidth * 0.5f,
                             infoA.uls.y + scale * patchHeight * 0.5f, 0},
                            pose * scale));
  // The pose alone, without the scale that went into the positions.
  graphA.principalMat = pose;
  return true;
}

// The odds of an activity are its logarithmic weight, of which the
// sensitivity's threshold was taken.
float vlf_TiledDetector::mapActivity(float actA, float newSensitivityA,
                                     float oldSensitivityA) const {
  if (!sensSclOp.ptr) return actA;
  const auto& op = sensSclOp.object<ets_ScalarOperator>();
  // An activity of 0.75 has odds 3; if the operator's values differ by -1, 2 remains and maps back
  // to 2/3. Values that are not positive stand for themselves in both directions, so 0.5 with a
  // difference of -1.5 gives -0.5.
  double odds = actA > 0 ? actA / (1.0 - actA) : actA;
  odds += op.map(newSensitivityA) - op.map(oldSensitivityA);
  return static_cast<float>(odds > 0 ? odds / (odds + 1) : odds);
}

FACE_NAMESPACE_END
