#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_TRACERREVISOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_TRACERREVISOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/Revisor.h"

FACE_NAMESPACE_BEGIN

// Finds a face again near where it was, with a tracer that looks at it upright.
// A second tracer may then correct the first.
class vlf_TracerRevisor
    : public ebs_TmplRecord<vlf_TracerRevisor, vtr_Revisor> {
 public:
  FACE_CLASS_ID(vlf_TracerRevisor)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("main tracer ref = ", selfA.mainTracerRef);
    visitA("post tracer ref = ", selfA.postTracerRef);
    visitA("min stage =       ", selfA.minStage);
  }

  // -1, and no graph, if the face is not there.
  float process(const eim_Image& imageA, const egp_SpatialGraph& inGraphA,
                egp_SpatialGraph& outGraphA) const override;
  void setSharedData(ebs_Object* dataA) override;
  void releaseSharedData(ebs_Object* dataA) override;

  ebs_ObjectRef mainTracerRef;
  ebs_ObjectRef postTracerRef;  // Or none.
  int32 minStage = -1;  // From which even rejected faces count; -1 for never.

 private:
  template <typename Function>
  void forTracers(const Function& functionA);
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_TRACERREVISOR_H_
