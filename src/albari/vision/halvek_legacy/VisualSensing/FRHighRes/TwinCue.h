#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_TWINCUE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_TWINCUE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Cue.h"

FACE_NAMESPACE_BEGIN

// Two cues of the same face, made in different ways. The second one may be
// missing. As a template it has both templates one after the other, or a 0 for
// one that is missing.
class vfh_TwinCue : public ebs_TmplRecord<vfh_TwinCue, evc_Cue> {
 public:
  FACE_CLASS_ID(vfh_TwinCue)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("cue 1 ref = ", selfA.cue1Ref);
    visitA("cue 2 ref = ", selfA.cue2Ref);
  }

  int32 exportSize() const override;
  int32 exportArr(uint32* arrA, int32 arrSizeA) const override;

  // The mean of both similarities.
  float sim(const evc_Cue& cueA) const override;
  using evc_Cue::sim;

  // The first cue. Raises if there is none.
  const evc_Cue& cue1(const char* signatureA) const;
  // Null if there is none.
  const evc_Cue* cue2() const;

  ebs_ObjectRef cue1Ref;
  ebs_ObjectRef cue2Ref;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_TWINCUE_H_
