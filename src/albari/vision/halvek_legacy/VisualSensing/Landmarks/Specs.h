#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_SPECS_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_SPECS_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/PoseRange.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/RefDistance.h"

FACE_NAMESPACE_BEGIN

// Which faces a feature, a detector or a tracer was made for.
class vlf_Specs : public ebs_TmplRecord<vlf_Specs>, public vbs_PoseRange {
 public:
  FACE_CLASS_ID(vlf_Specs)
  static constexpr ebs_RecordTraits kRecord{101};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    vbs_PoseRange::forFields(selfA, visitA);
    visitA("ref distance = ", selfA.refDistance, 101);
  }

  vlf_Specs() { scaleDev = -1; }

  vde_RefDistance refDistance;  // Of a face in the size that it was made for.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_SPECS_H_
