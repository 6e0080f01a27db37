#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_TRACKER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_TRACKER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Image.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/BoxParam.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/TrackInfo.h"

FACE_NAMESPACE_BEGIN

// Follows faces from frame to frame.
//
// Settings that a tracker does not have give false and change nothing. They
// mean what they mean for a vde_Detector.
class vde_Tracker : public ebs_TmplInterface<vde_Tracker> {
 public:
  FACE_CLASS_ID(vde_Tracker)

  // Forgets all faces.
  virtual void reset() = 0;
  // Follows them into the next frame, taken at a time in seconds, or -1 if
  // nobody knows when. Returns how many there are. Some trackers need to know
  // the boxes that follow from the graphs.
  virtual int32 process(const eim_Image& imageA, double timeStampA,
                        vde_TrackInfoArr& infoArrA,
                        const vde_BoxParam& boxParamA = vde_BoxParam()) = 0;

  virtual bool setRegion(const ets_IntRect& regionA);
  virtual bool setRange(float minDistA, float maxDistA);
  virtual bool setRollRange(float startA, float extentA);
  virtual bool setPanRange(float startA, float extentA);
  virtual bool setTiltRange(float startA, float extentA);
  virtual bool setSensitivity(float sensitivityA);
  virtual bool setConfThresh(float threshA);
  // What hardware has found already, in a form that the tracker knows. Null if
  // it has not looked.
  virtual bool setHwResult(const void* resultA);
  virtual bool setEnsembleSsdDetector(bool onA);
  virtual bool setSmoothness(float smoothnessA);
  virtual bool setQuality(float qualityA);
  virtual bool setMaxObjects(float countA);

  // See vde_Detector.
  virtual void setSharedData(ebs_Object* dataA);
  virtual void releaseSharedData(ebs_Object* dataA);
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_TRACKER_H_
