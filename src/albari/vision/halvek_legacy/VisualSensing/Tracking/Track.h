#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_TRACK_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_TRACK_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Image.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/BoxParam.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Detector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/TrackInfo.h"

FACE_NAMESPACE_BEGIN

// One face that a tracker follows. Times are whatever the tracker counts in.
class vtr_Track : public ebs_TmplInterface<vtr_Track> {
 public:
  FACE_CLASS_ID(vtr_Track)

  virtual const egp_SpatialGraph& graph() const = 0;
  // Whether nobody sees the face any more. Then the confidence is 0 or less.
  virtual bool isLost() const = 0;
  virtual float confidence() const = 0;
  virtual int32 trackId() const = 0;
  virtual vde_TrackInfo trackInfo() const = 0;
  // Since when it has been what it is: found, or lost.
  virtual double timestamp() const = 0;
  virtual void setTimestamp(double timeA) = 0;

  // From 0 to 1.
  virtual void setQuality(float qualityA) = 0;
  virtual void setSmoothness(float smoothnessA) = 0;

  // Begins with a face that the detector has found. The second one waits for
  // inject().
  virtual void init(vde_Detector* detectorPtrA, const eim_Image& imageA,
                    const egp_SpatialGraph& graphA, float confidenceA,
                    double timeA, int32 idA) = 0;
  virtual void initDormant(vde_Detector* detectorPtrA, const eim_Image& imageA,
                           const egp_SpatialGraph& graphA, float confidenceA,
                           double timeA, int32 idA) = 0;
  // Follows it into the next image, and returns the confidence. Some look again
  // in each of the first frames, and when the face's box changes.
  virtual float process(const eim_Image& imageA, double timeA,
                        int32 warmUpA = 0,
                        const vde_BoxParam& boxParamA = vde_BoxParam()) = 0;
  // The detector has found the face again.
  virtual void inject(const eim_Image& imageA, const egp_SpatialGraph& graphA,
                      float confidenceA, double timeA) = 0;
  // Somebody else has seen the face where it is.
  virtual void confirm() {}

  // See vde_Detector.
  virtual void setSharedData(ebs_Object*) {}
  virtual void releaseSharedData(ebs_Object*) {}
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_TRACK_H_
