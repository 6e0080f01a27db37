/*
 * Keeps the settings that trackers share, hands them to the detector, and runs the clock. Setters
 * only store, and a setting takes effect when a tracker calls prepareDetector() or
 * prepareRevision() before a look. Errors name the class of the actual tracker, as they ask
 * classId(). The clock may call the tracker's own reset(), so advance() belongs before any use of
 * its state.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/TrackerBase.h"

#include <string_view>

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kProcess[] =
    "process( const eim_Image& imageA, double timeStampA, vde_TrackInfoArr& "
    "infoArrA ) const";

void requireSetting(float valueA, const char* argumentA, const char* nameA,
                    const ebs_Object& trackerA, const char* functionA) {
  // NaN fails both comparisons and raises, too.
  if (valueA >= 0 && valueA <= 1) return;
  throw ert_Error(
      "bool %s::%s( float %sA ):\n%s out of range (allowed range is 0.0 ... "
      "1.0)",
      trackerA.classId().name, functionA, argumentA, nameA);
}

}  // namespace

bool vtr_TrackerBase::setRegion(const ets_IntRect& regionA) {
  region = regionA;
  return true;
}

bool vtr_TrackerBase::setRange(float minDistA, float maxDistA) {
  scaleRange = {minDistA, maxDistA};
  return true;
}

bool vtr_TrackerBase::setRollRange(float startA, float extentA) {
  // Start and extent become two ends: -10 and 20 are stored as -10 to 10. prepareDetector() turns
  // them back.
  rollRange = {startA, startA + extentA};
  return true;
}

bool vtr_TrackerBase::setPanRange(float startA, float extentA) {
  panRange = {startA, startA + extentA};
  return true;
}

bool vtr_TrackerBase::setTiltRange(float startA, float extentA) {
  tiltRange = {startA, startA + extentA};
  return true;
}

bool vtr_TrackerBase::setSensitivity(float sensitivityA) {
  sensitivity = sensitivityA;
  return true;
}

bool vtr_TrackerBase::setSmoothness(float smoothnessA) {
  // Checked first, so that an error leaves the old value.
  requireSetting(smoothnessA, "smoothness", "smoothness", *this,
                 "setSmoothness");
  smoothness = smoothnessA;
  return true;
}

bool vtr_TrackerBase::setQuality(float qualityA) {
  requireSetting(qualityA, "quality", qualityName(), *this, "setQuality");
  quality = qualityA;
  return true;
}

vde_Detector* vtr_TrackerBase::findDetector() const {
  if (!detector.ptr) return nullptr;
  auto* const found = ebs_cast<vde_Detector>(*detector.ptr);
  if (found != nullptr) return found;
  // Names the class of what is attached instead.
  throw ert_Error("int32 %s::%s:\nwrong detector (%s) attached", classId().name,
                  kProcess, detector.object()->classId().name);
}

void vtr_TrackerBase::prepareDetector(vde_Detector& detectorA,
                                      float sensitivityOffsetA) const {
  prepareRevision(detectorA);
  detectorA.setRollRange(rollRange.min, rollRange.extent());
  detectorA.setPanRange(panRange.min, panRange.extent());
  detectorA.setTiltRange(tiltRange.min, tiltRange.extent());
  // The offset is added here only, so the stored sensitivity stays as it was set.
  detectorA.setSensitivity(sensitivity + sensitivityOffsetA);
}

// Leaves angles and sensitivity of the detector as they are.
void vtr_TrackerBase::prepareRevision(vde_Detector& detectorA) const {
  detectorA.setScaleRange(scaleRange.min, scaleRange.max);
}

float vtr_TrackerBase::placeFace(const vde_Detector& detectorA,
                                 const vde_DetInfo& infoA,
                                 const eim_Image& imageA,
                                 egp_SpatialGraph& graphA) const {
  float confidence = 0;
  if (detectorA.createGraph(infoA, imageA, graphA, &confidence)) {
    return confidence;
  }
  throw ert_Error("int32 %s::%s:\ndetector (%s) could not create graph",
                  classId().name, kProcess, detectorA.classId().name);
}

double vtr_TrackerBase::advance(double timeStampA, double frameTimeA) {
  // Negative times and NaN mean that there is none: at 10 frames per second the clock goes on by
  // 0.1.
  if (!(timeStampA >= 0)) return clockE.time += frameTimeA;
  // After 5, a time of 3 resets the tracker, but another 5 does not. The reset comes before the
  // new time is stored, as it may set the clock to 0.
  if (clockE.time > timeStampA) reset();
  return clockE.time = timeStampA;
}

bool vtr_TrackerFieldReader::isOptional(const char* labelA) const {
  const std::string_view label(labelA);
  // Compares only the beginning, since labels are padded with blanks. Fields that are not text are
  // read by version alone.
  return in.isText() &&
         (label.find("region =") == 0 || label.find("max tracks =") == 0);
}

FACE_NAMESPACE_END
