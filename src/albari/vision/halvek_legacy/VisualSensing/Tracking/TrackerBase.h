#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_TRACKERBASE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_TRACKERBASE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/OptionalField.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Command.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Detector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Tracker.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/Range.h"

FACE_NAMESPACE_BEGIN

// What all trackers have in common: a detector, how it should look for faces,
// and their clock.
class vtr_TrackerBase : public vde_Tracker {
 public:
  bool setRegion(const ets_IntRect& regionA) override;
  bool setRange(float minDistA, float maxDistA) override;
  bool setRollRange(float startA, float extentA) override;
  bool setPanRange(float startA, float extentA) override;
  bool setTiltRange(float startA, float extentA) override;
  bool setSensitivity(float sensitivityA) override;
  // From 0 to 1. Others raise.
  bool setSmoothness(float smoothnessA) override;
  bool setQuality(float qualityA) override;

  ebs_ObjectRef detector;  // A vde_Detector.
  ets_IntRect region;      // Where to look. Everywhere if it is empty.
  vtr_Range scaleRange;    // See vde_Detector.
  vtr_Range rollRange;
  vtr_Range panRange;
  vtr_Range tiltRange;
  float sensitivity = 0;
  float quality = 1;
  float smoothness = 0;
  float frameRate = 30;  // Of frames that come without a time.

 protected:
  // Null if there is none. Raises for other objects.
  vde_Detector* findDetector() const;
  // Tells it all of the above.
  void prepareDetector(vde_Detector& detectorA, float sensitivityOffsetA) const;
  // Before a revisor looks for a face again. If it cannot measure the face, any
  // size counts, not that of the one before.
  void prepareRevision(vde_Detector& detectorA) const;
  // The landmarks of a face that the detector has found, and how sure it is.
  // Raises if it places none.
  float placeFace(const vde_Detector& detectorA, const vde_DetInfo& infoA,
                  const eim_Image& imageA, egp_SpatialGraph& graphA) const;
  // The time of the next frame. Starts anew when it goes back.
  double advance(double timeStampA, double frameTimeA);
  void restartClock() { clockE.time = 0; }
  // In errors.
  virtual const char* qualityName() const {
    return vde_isForTracking ? "quality" : "smoothness";
  }

 private:
  struct Clock {
    double time = 0;
  };

  ebs_Temporary<Clock> clockE;
};

// Reads the fields of trackers. Text has some of them or not, whatever its
// version.
struct vtr_TrackerFieldReader : ebs_FieldReader {
  template <typename T>
  void operator()(const char* labelA, T& fieldA, int32 sinceA = 0) const {
    if (!isOptional(labelA)) {
      ebs_FieldReader::operator()(labelA, fieldA, sinceA);
    } else if (ebs_hasField(in, labelA)) {
      ebs_FieldReader::operator()(labelA, fieldA);
    }
  }
  bool isOptional(const char* labelA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_TRACKERBASE_H_
