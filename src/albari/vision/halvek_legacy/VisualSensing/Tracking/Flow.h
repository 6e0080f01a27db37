#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_FLOW_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_FLOW_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Image.h"

FACE_NAMESPACE_BEGIN

// Moves a face along with the picture, without looking for it anew:
//
//   flow.init(frame, face);
//   ...
//   const float confidence = flow.process(nextFrame, face);
class vtr_Flow : public ebs_TmplInterface<vtr_Flow> {
 public:
  FACE_CLASS_ID(vtr_Flow)

  virtual void init(const eim_Image& imageA,
                    const egp_SpatialGraph& graphA) = 0;
  // Returns how sure it is. At 0 and below the face is lost.
  virtual float process(const eim_Image& imageA, egp_SpatialGraph& graphA) = 0;

  // See vde_Detector.
  virtual void setSharedData(ebs_Object*) {}
  virtual void releaseSharedData(ebs_Object*) {}
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_FLOW_H_
