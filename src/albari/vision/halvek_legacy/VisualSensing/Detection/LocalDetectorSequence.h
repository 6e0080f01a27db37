#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_LOCALDETECTORSEQUENCE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_LOCALDETECTORSEQUENCE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/LocalDetector.h"

FACE_NAMESPACE_BEGIN

// Local detectors that refine a graph one after the other. The confidence is
// their mean.
class vde_LocalDetectorSequence
    : public ebs_TmplRecord<vde_LocalDetectorSequence, vde_LocalDetector> {
 public:
  FACE_CLASS_ID(vde_LocalDetectorSequence)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("sequence = ", selfA.sequence);
  }

  ets_Float2DVec pose() const override;
  float process(const eim_Image& imageA, const egp_SpatialGraph& inGraphA,
                egp_SpatialGraph& outGraphA) const override;
  using vde_LocalDetector::process;

  ebs_ObjectList sequence;  // Of vde_LocalDetector.
};

// The mean of their poses.
ets_Float2DVec vde_meanPose(const ebs_ObjectCollection& detectorsA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_LOCALDETECTORSEQUENCE_H_
