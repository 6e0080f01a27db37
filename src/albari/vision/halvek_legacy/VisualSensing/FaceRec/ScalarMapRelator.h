#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_SCALARMAPRELATOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_SCALARMAPRELATOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Relator.h"

FACE_NAMESPACE_BEGIN

// Has a map tell how similar two cues are from what their features have in
// common. Without a map, it is another relator or the cues that tell.
class vfr_ScalarMapRelator
    : public ebs_TmplRecord<vfr_ScalarMapRelator, evc_Relator> {
 public:
  FACE_CLASS_ID(vfr_ScalarMapRelator)
  static constexpr ebs_RecordTraits kRecord{101};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("relator = ", selfA.relator);
    visitA("scl map = ", selfA.scalarMap);
    visitA("sim offset = ", selfA.simOffset, 101);
    visitA("sim factor = ", selfA.simFactor, 101);
  }

  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override;
  using evc_Relator::sim;

  ebs_ObjectRef relator;    // May be empty,
  ebs_ObjectRef scalarMap;  // and so may this.
  float simOffset = 0;
  float simFactor = 1;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_SCALARMAPRELATOR_H_
