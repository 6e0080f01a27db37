#include "albari/vision/halvek_legacy/VisualSensing/Detection/Detector.h"

#include "albari/vision/halvek_legacy/VisualSensing/Detection/Forwarding.h"

FACE_NAMESPACE_BEGIN

const egp_SpatialGraph& vde_Detector::refGraph() const {
  vde_raiseNotImplemented(
      "const egp_SpatialGraph& vde_Detector::refGraph() const", *this);
}

const egp_SpatialGraph& vde_Detector::refGraph(int32) const {
  return refGraph();
}

void vde_Detector::createHeatMap(const eim_Image&, eim_Image&) const {
  throw ert_NotImplementedError(
      "void vde_Detector::createHeatMap( const eim_Image& inImageA, eim_Image& "
      "outImageA ) const:\nFunction is not available in %s",
      classId().name);
}

int32 vde_Detector::process(const eim_Image& imageA, const ets_IntRect& regionA,
                            vde_DetInfoArr& infoArrA) const {
  constexpr char kFunction[] =
      "int32 process( const eim_Image& imageA, const ets_IntRect& regionA, "
      "vde_DetInfoArr& infoArrA ) const";
  const auto* const byteImage = ebs_cast<eim_ByteImage>(imageA);
  if (byteImage == nullptr) vde_raiseNotHandled(kFunction, imageA, *this);
  const vde_Forwarding forwarding(this, &imageA);
  if (forwarding.isCircular()) vde_raiseNotImplemented(kFunction, *this);
  return process(*byteImage, regionA, infoArrA);
}

int32 vde_Detector::process(const eim_ByteImage& imageA,
                            const ets_IntRect& regionA,
                            vde_DetInfoArr& infoArrA) const {
  const eim_Image& image = imageA;
  const vde_Forwarding forwarding(this, &image);
  if (forwarding.isCircular()) {
    vde_raiseNotImplemented(
        "int32 process( const eim_ByteImage& imageA, const ets_IntRect& "
        "regionA, vde_DetInfoArr& infoArrA ) const",
        *this);
  }
  return process(image, regionA, infoArrA);
}

int32 vde_Detector::process(const eim_ByteImage& imageA,
                            vde_DetInfoArr& infoArrA) const {
  return process(imageA, ets_IntRect(), infoArrA);
}

void vde_Detector::setRange(float minDistA, float maxDistA) {
  const vde_Forwarding forwarding(this);
  if (!forwarding.isCircular()) setScaleRange(minDistA, maxDistA);
}

bool vde_Detector::setScaleRange(float minDistA, float maxDistA) {
  const vde_Forwarding forwarding(this);
  if (forwarding.isCircular()) return false;
  setRange(minDistA, maxDistA);
  return !forwarding.cameBack();
}

bool vde_Detector::setRollRange(float, float) { return false; }

bool vde_Detector::setPanRange(float, float) { return false; }

bool vde_Detector::setTiltRange(float, float) { return false; }

bool vde_Detector::setOrientation(int32) { return false; }

bool vde_Detector::setProposals(const ert_TmplArr<ets_IntRect>&,
                                const ebs_IntArr&, int32, int32) {
  return false;
}

bool vde_Detector::setEnsembleMode(bool) { return false; }

bool vde_Detector::setEnsembleSsdMode(bool) { return false; }

bool vde_Detector::setSensitivity(float) { return false; }

bool vde_Detector::setConfThresh(float) { return false; }

bool vde_Detector::setMaxObjects(float) { return false; }

bool vde_Detector::addRegion(const ets_IntRect&) { return false; }

bool vde_Detector::clearRegions() { return false; }

const ebs_ClassId& vde_Detector::graphClassId() const {
  return ebs_cataloguedClassId("egp_SpatialGraph");
}

bool vde_Detector::createGraph(const vde_DetInfo&, egp_SpatialGraph&) const {
  return false;
}

bool vde_Detector::createGraph(const vde_DetInfo& infoA, const eim_Image&,
                               egp_SpatialGraph& graphA,
                               float* confidenceA) const {
  if (!createGraph(infoA, graphA)) return false;
  if (confidenceA != nullptr) *confidenceA = infoA.act;
  return true;
}

float vde_Detector::mapActivity(float actA, float, float) const { return actA; }

void vde_Detector::setSharedData(ebs_Object*) {}

void vde_Detector::releaseSharedData(ebs_Object*) {}

FACE_NAMESPACE_END
