#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_REVISOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_REVISOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Detector.h"

FACE_NAMESPACE_BEGIN

// Looks again whether a face is where a tracker believes it to be, and where
// exactly.
class vtr_Revisor : public ebs_TmplInterface<vtr_Revisor> {
 public:
  FACE_CLASS_ID(vtr_Revisor)

  // Some use the tracker's detector. They change its settings.
  virtual bool needsDetector() const { return false; }
  virtual vde_Detector* detector() const { return nullptr; }
  virtual void setDetector(vde_Detector*) {}

  // Returns how sure it is. Only above 0 it sets the second graph.
  virtual float process(const eim_Image& imageA,
                        const egp_SpatialGraph& inGraphA,
                        egp_SpatialGraph& outGraphA) const = 0;

  // False if it has no such setting.
  virtual bool setSensitivity(float) { return false; }

  // See vde_Detector.
  virtual void setSharedData(ebs_Object*) {}
  virtual void releaseSharedData(ebs_Object*) {}
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_REVISOR_H_
