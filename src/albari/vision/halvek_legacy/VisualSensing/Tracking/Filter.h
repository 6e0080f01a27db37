#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_FILTER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_FILTER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"

FACE_NAMESPACE_BEGIN

// Smooths the way that a face takes over time.
class vtr_Filter : public ebs_TmplInterface<vtr_Filter> {
 public:
  FACE_CLASS_ID(vtr_Filter)

  // Begins anew with the next face.
  virtual void reset() {}
  // Both return how sure they are of the second graph.
  virtual float process(float confidenceA, double timeStampA,
                        const egp_SpatialGraph& inGraphA,
                        egp_SpatialGraph& outGraphA) = 0;
  virtual float predict(double timeA, egp_SpatialGraph& outGraphA) const = 0;

  virtual void setSmoothness(float) {}
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_FILTER_H_
